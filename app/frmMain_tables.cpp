// The tables that the main window shows of a machine: its figures by period, its failures, and who came and
// went.
#include "app/frmMain.h"
#include "app/gridColors.h"
#include "app/inOutLists.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "data/machine/Mtbf.h"
#include "data/machine/Oces.h"
#include "data/machine/indicators.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;
using modMain::writtenOn;

namespace {

constexpr int storedPeriods = 6; // of Oees and Oces

struct Figures {
    bool isKnown = false;
    Oees oee;
    Oces oce;
    Targets targets;
};

Figures readFigures(const QString &machine, const QString &product) {
    Figures figures;
    figures.isKnown = figures.oee.GetRecord(machine);
    figures.oce.GetRecord(machine);
    modMain::GetMachineTargets(machine, product, figures.targets);
    return figures;
}

// A figure and what it should be, in percent.
struct FigureColumn {
    QString title;
    std::function<double(int period)> value;
    double objective = 0;
};

QList<FigureColumn> columnsOf(const Figures &figures, bool withConsumption) {
    const Targets &targets = figures.targets;
    const auto factors = [&figures](int period) { return figures.oee.GetOEEByPeriod(period); };
    const auto text = [](const char *key) { return VarnekLan::TranslateText(QString::fromLatin1(key)); };
    const Targets::Together good = targets.green();
    QList<FigureColumn> columns{
        {text("lblOEE"), [=](int k) { return 100.0 * factors(k).P * factors(k).A * factors(k).Q; }, good.OEE},
        {text("lblOEEOperative"), [=](int k) { return 100.0 * factors(k).P * factors(k).O * factors(k).Q; },
         good.operativeOEE},
        {text("lblOEEDisp"), [=](int k) { return 100.0 * factors(k).A; }, targets.G0},
        {text("lblOEEDP"), [=](int k) { return 100.0 * factors(k).O; }, targets.G3},
        {text("lblOEEEfic"), [=](int k) { return 100.0 * factors(k).P; }, targets.G1},
        {text("lblOEECal"), [=](int k) { return 100.0 * factors(k).Q; }, targets.G2}};
    if (!withConsumption)
        return columns;
    const Oces &oce = figures.oce;
    const std::array oces{oce.OCE0, oce.OCE1, oce.OCE2, oce.OCE3, oce.OCE4, oce.OCE5};
    const std::array opces{oce.OPCE0, oce.OPCE1, oce.OPCE2, oce.OPCE3, oce.OPCE4, oce.OPCE5};
    columns.append({u"OCE"_s, [=](int k) { return double(oces[size_t(k)]); }, targets.G7});
    columns.append({u"OPCE"_s, [=](int k) { return double(opces[size_t(k)]); }, good.OPCE});
    return columns;
}

QString oneDecimal(double value) {
    return Regional::SafeFormatNumber(float(value), 1);
}

// As people read the two numbers: 84.6 is not below 85.
bool isBelow(double value, double objective) {
    const auto whole = [](double number) { return std::nearbyint(std::round(number * 10) / 10); };
    return whole(value) < whole(objective);
}

modMain::CellColors colorsOf(int backRole) {
    return writtenOn(modCommon::PresentColor(backRole));
}

// A row for each period, and each figure beside what it should be.
DataTable oeeTable(const Figures &figures, const QStringList &periods, const ui::DrawGrid &grid) {
    const modMain::CellColors title = writtenOn(modMain::headColor(grid));
    const QList<FigureColumn> columns = columnsOf(figures, CurrentPerson().HasRole(Pers::SeesConsumption));
    DataTable table;
    QStringList titles{{}};
    QList<modMain::CellColors> titleColors{title};
    table.samples << periods;
    for (const FigureColumn &column : columns) {
        titles << column.title << column.title;
        titleColors << title << colorsOf(modCommon::GREEN);
        const QStringList samples{column.title, u"000,00"_s};
        table.samples << samples << samples;
    }
    table.rows << titles.join(u'\t');
    table.colors << titleColors;
    modMain::CellColors bad = writtenOn(grid.backColor()), good = bad;
    bad.fore = ui::fromQColor(
        ui::clearOn(ui::toQColor(modCommon::PresentColor(modCommon::RED)), ui::toQColor(bad.back)));
    for (int period = 0; period < periods.size(); ++period) {
        const bool isStored = figures.isKnown && period < storedPeriods;
        QStringList cells{periods[period]};
        QList<modMain::CellColors> colors{title};
        for (const FigureColumn &column : columns) {
            const double value = isStored ? column.value(period) : 0;
            cells << (isStored ? oneDecimal(value) : QString())
                  << (figures.isKnown ? oneDecimal(column.objective) : QString());
            colors << (isStored && isBelow(value, column.objective) ? bad : good) << good;
        }
        table.rows << cells.join(u'\t');
        table.colors << colors;
    }
    return table;
}

struct FailureRows {
    QStringList rows;
    QString updated;
    bool isKnown = false;
};

DataTable failureTable(const FailureRows &failures) {
    const auto text = [](const char *key) { return VarnekLan::TranslateText(QString::fromLatin1(key)); };
    const QStringList titles{text("TimeUsage"), text("Qt"), u"MTBF"_s, u"MTTR"_s, text("Next"), text("Last")};
    DataTable table;
    table.rows << titles.join(u'\t') << failures.rows;
    table.samples << QStringList(QString(15, u'M'));
    for (int column = 1; column < titles.size(); ++column)
        table.samples << QStringList{titles[column], column < 4 ? u"999999"_s : QString(18, u'1')};
    const QList<modMain::CellColors> title(titles.size(), colorsOf(modCommon::GREY));
    const QList<modMain::CellColors> data(titles.size(), colorsOf(modCommon::WHITE));
    table.colors = modMain::CellColorTable(table.rows.size(), data);
    table.colors[0] = title;
    return table;
}

} // namespace

// Keeps the place that somebody has scrolled to.
void frmMain::showTable(const DataTable &table) {
    const int topRow = grdData->topRow(), leftCol = grdData->leftCol();
    {
        const ui::RedrawOff still(*grdData);
        grdData->setRows(0);
        setColumns(table.samples);
        m_cellColors = table.colors;
        grdData->addItems(table.rows);
        grdData->setTopRow(topRow);
        grdData->setLeftCol(leftCol);
    }
    grdData->drawCells();
}

// What is left of the grid's width is shared.
void frmMain::setColumns(const QList<QStringList> &samples) {
    const double margins = 2 * grdData->cellMargin() + 4;
    QList<double> widths;
    double free = grdData->width();
    for (const QStringList &texts : samples) {
        double widest = 0;
        for (const QString &text : texts)
            widest = std::max(widest, grdData->textWidth(text));
        widths << widest + margins;
        free -= widths.last();
    }
    grdData->setCols(int(widths.size()));
    for (int column = 0; column < widths.size(); ++column)
        grdData->setColWidth(column, widths[column] + std::max(0.0, free / double(widths.size()) - 1));
}

void frmMain::ShowOEETable() {
    QStringList periods;
    for (int i = ShownPeriod::Shift; i < cmbPeriod->listCount(); ++i)
        periods << cmbPeriod->list(i);
    m_viewReader.ask([machine = m_machine, product = m_product] { return readFigures(machine, product); },
                     [this, periods](const Figures &figures) {
                         showTable(oeeTable(figures, periods, *grdData));
                         if (figures.isKnown)
                             showInfo(figures.oee.OEELastUpdate);
                         else
                             lblInfo->setCaption(VarnekLan::TranslateText(u"NoData"_s));
                     });
}

// Beside the chart that the server draws.
void frmMain::showOeeAge() {
    m_viewReader.ask(
        [machine = m_machine] {
            Oees figures;
            return figures.GetRecord(machine) ? figures.OEELastUpdate : QString();
        },
        [this](const QString &updated) { showInfo(updated); });
}

void frmMain::ShowMtbfTable(bool ofProduct) {
    m_viewReader.ask(
        [machine = m_machine, product = m_product, ofProduct] {
            FailureRows failures;
            failures.isKnown = !Mtbf::EmptyTable(machine);
            if (failures.isKnown)
                failures.rows = Mtbf::GetRecord(machine, product, ofProduct, failures.updated);
            return failures;
        },
        [this](const FailureRows &failures) {
            showTable(failureTable(failures));
            if (failures.isKnown)
                showInfo(failures.updated);
        });
}

void frmMain::ShowInOutGrid(bool ofTeams) {
    const QStringList titles =
        VarnekLan::TranslateText(ofTeams ? u"grtInOutTeam"_s : u"grtInOut"_s).split(u',');
    const QString date = u"00/00/0000 00:00:00"_s, id = QString(8, u'N');
    const QStringList contents =
        ofTeams ? QStringList{{}, date, id + id, id, date} : QStringList{{}, date, id, id + id, id, date};
    QList<QStringList> samples;
    for (qsizetype column = 0; column < contents.size(); ++column)
        samples << QStringList{contents[column], titles.value(column)};
    const int topRow = grdData->topRow();
    const ui::RedrawOff still(*grdData);
    grdData->setRows(0);
    setColumns(samples);
    grdData->addItem(titles.join(u'\t'));
    if (ofTeams)
        modMain::FillTeamInOutGrid(grdData, m_machine, m_from, m_to, m_cellColors);
    else
        modMain::FillPersonInOutGrid(grdData, m_machine, m_from, m_to, m_cellColors);
    grdData->setTopRow(topRow);
}

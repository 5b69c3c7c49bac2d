// The search of the locate window.
#include "app/frmLocate.h"
#include "app/gridColors.h"
#include "app/inOutLists.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/grids.h"
#include "data/people/Shif.h"
#include "data/record/periodRows.h"

using namespace Qt::StringLiterals;

namespace {

QString endOf(const QString &lastStamp) {
    return VarnekUtiCommon::StampAfter(lastStamp, 1); // the readers leave the end out
}

} // namespace

void frmLocate::search() {
    if (!maySearch())
        return;
    const ui::WaitCursor wait(this);
    if (!m_fields.IsFieldsPanelVisible())
        m_fields.ResetFieldSet(); // values of a record that was shown before
    graRecommendation->hide();
    lblStatus->setCaption({});
    m_searched = view();
    if (takeFilter())
        read();
}

// False: a value of a field is wrong, and the person knows.
bool frmLocate::takeFilter() {
    m_filter = {.orderNumber = txtPN->text()};
    if (m_machine.isEmpty() || (m_searched != Data && m_searched != Results))
        return true;
    if (m_fields.ValidateFieldValue())
        return false;
    for (const Field &field : std::as_const(modFields::fields())) {
        for (const QString &value : field.ValueTexts) {
            if (!value.isEmpty())
                m_filter.fields.append({field.Var, value});
        }
    }
    return true;
}

// Where the records were edited they may have become others, and more.
void frmLocate::readEdited() {
    if (!visible() || !std::exchange(m_hasEdited, false))
        return;
    const ui::WaitCursor wait(this);
    const int product = mshProducts->topRow(), state = mshTimeUsages->topRow();
    m_fields.BindFieldsPanel();
    prepareFields();
    read();
    mshProducts->setTopRow(product);
    mshTimeUsages->setTopRow(state);
}

void frmLocate::read() {
    mshProducts->clear();
    mshTimeUsages->clear();
    switch (m_searched) {
    case Data:
        searchData();
        break;
    case Results:
        findProduction();
        break;
    case States:
        findStates(period());
        break;
    case InOut:
        findInOut();
        break;
    default:
        m_path.Reset();
        drawChart();
    }
}

// With filters the time usages are those of the shifts in which something was found.
void frmLocate::searchData() {
    const Found found = findProduction();
    if (found.failed)
        return;
    Period states = period();
    if (found.isFiltered) {
        const Period records = foundPeriod();
        states = {Shif::PeriodAt(m_machine, VarnekUtiCommon::StampToDate(records.from)).from(),
                  Shif::PeriodAt(m_machine, VarnekUtiCommon::StampToDate(records.to)).to()};
    }
    if (!found.isFiltered || mshProducts->rows() > 1)
        findStates(states);
    lblStatus->setCaption(u"%1: %2, %3"_s.arg(VarnekLan::TranslateText(u"Records"_s))
                              .arg(mshProducts->rows() - 1)
                              .arg(mshTimeUsages->rows() - 1));
}

QStringList frmLocate::searchedMachines() const {
    if (!m_machine.isEmpty())
        return {m_machine};
    return m_machineList.isEmpty() ? m_machineIds : m_machineList;
}

frmLocate::Found frmLocate::findProduction() {
    const Period asked = period();
    const QStringList machines = searchedMachines();
    QStringList rows;
    if (!machines.isEmpty())
        modMain::LoadProductionRows({.machine = machines.join(u','),
                                     .from = asked.from,
                                     .to = endOf(asked.to),
                                     .withMachine = true,
                                     .withHistory = true},
                                    m_filter, rows);
    if (!machines.isEmpty() && VarnekUti::TellUnanswered(rows))
        return {.failed = true};
    show(mshProducts, rows);
    return {.isFiltered = !m_filter.fields.isEmpty()};
}

void frmLocate::findStates(const Period &wanted) {
    const QStringList machines = searchedMachines();
    const bool onlyOpen = chkOpened->value() == ui::CheckTicked;
    QStringList rows;
    if (!machines.isEmpty())
        modMain::LoadTimeUsageRows(u"TSTU"_s,
                                   {.machine = machines.join(u','),
                                    .from = wanted.from,
                                    .to = endOf(wanted.to),
                                    .withMachine = true,
                                    .lookBack = true,
                                    .withHistory = true},
                                   onlyOpen, rows);
    if (machines.isEmpty() || !VarnekUti::TellUnanswered(rows))
        show(mshTimeUsages, rows);
}

void frmLocate::findInOut() {
    const Period asked = period();
    modMain::FillTeamInOutList(mshProducts, m_machine, asked.from, asked.to);
    modMain::FillPersonInOutList(mshTimeUsages, m_machine, asked.from, asked.to);
    if (mshTimeUsages->rows() < 2)
        VarnekUti::TellUnanswered({});
    for (ui::FlexGrid *grid : {mshProducts, mshTimeUsages})
        VarnekUti::AutoFitGridColumns(grid, {}, 0);
}

// Also when the window appears or has another size.
void frmLocate::drawChart() {
    const Period asked = period();
    if (!isChart() || m_machine.isEmpty() || asked.from.isEmpty() || asked.to.isEmpty())
        return;
    picPath->clear();
    m_path.Request({.process = m_machine,
                    .from = asked.from,
                    .to = asked.to,
                    .view = view(),
                    .consumptionType = cmbConsType->visible() ? cmbConsType->text() : QString()});
}

void frmLocate::show(ui::FlexGrid *grid, const QStringList &rows) {
    VarnekUti::FillGridFromRowsWithProgress(this, rows, grid);
    if (grid == mshProducts)
        modMain::ColourProductionGrid(
            grid, grid->row(), {.name = 6, .type = 20, .selected = 24, .paused = 21, .sync = 23, .link = 0});
    else
        modMain::ColourTimeUsageGrid(grid, {.timeUsage = 3, .type = 15, .end = 7, .link = 0});
    VarnekUti::AutoFitGridColumns(grid, {0}, 0); // the marks need their room, too
}

// What was found: the list of values, which can be deleted and lead to messages, or a chart.
#include "app/gridCells.h"
#include "app/gridColors.h"
#include "app/periodEntries.h"
#include "app/recordLinks.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/confirmDeletion.h"
#include "core/ui/gridBars.h"
#include "data/people/Pers.h"
#include "data/quality/MeasSet.h"
#include "data/record/Regi.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"
#include "platform/regional.h"
#include "quality/SampleSheet.h"
#include "quality/frmLocateSPC.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int LinkColumn = 0;

} // namespace

bool frmLocateSPC::maySearch() {
    const QString today = localform::shortDate(Regional::SafeNow());
    for (ui::TextBox *date : {txtStart, txtEnd}) {
        if (date->text().isEmpty())
            date->setText(today);
    }
    if (!m_entries.check())
        return false;
    const auto refuse = [](ui::Widget *entry, const QString &message) {
        entry->setFocus();
        VarnekLan::ShowMessage(message);
        return false;
    };
    QString from, to;
    modMain::SetPeriodDayBounds(true, {txtStart, txtEnd, txtStartTime, txtEndTime}, from, to);
    if (to < from)
        return refuse(txtStart, u"DatesGreater"_s);
    if (cmbMachine->listIndex() <= 0)
        return refuseMissing(cmbMachine);
    productEntered(); // there may have been no answer
    if (m_product.isEmpty())
        return VarnekUti::TellUnanswered({}) ? false : refuseMissing(txtProductId);
    if (view() != Data && chosenMeasures().isEmpty())
        return refuseMissing(cmbProgram->listIndex() > 0 ? static_cast<ui::Widget *>(lstMeasure)
                                                         : cmbProgram);
    m_from = from;
    m_to = to;
    return true;
}

void frmLocateSPC::search() {
    if (!maySearch())
        return;
    const ui::WaitCursor wait(this);
    m_isMeasureListOpen = false;
    placeMeasureList();
    showResult(view() == Data);
    view() == Data ? listValues() : readChart();
}

void frmLocateSPC::showResult(bool isList) {
    mshSPCData->setVisible(isList);
    grdSPCData->setVisible(!isList);
    for (ui::Widget *tool : std::initializer_list<ui::Widget *>{cmdContext, cmdDelete, lblStatus})
        tool->setVisible(isList);
}

// List and chart belong to the machine and the product that stand above them.
void frmLocateSPC::forgetFound() {
    m_values.clear();
    showValues();
    m_chart = {};
    grdSPCData->drawCells();
}

// --- The list

RecordColumns<frmLocateSPC::Listed> frmLocateSPC::columns() const {
    const auto measureOf = [this](const Listed &value) {
        return m_measured.value(value.part(2) + u'-' + value.part(3));
    };
    const auto statistic = [measureOf](float Spcd::Sample::*figure) {
        return [=](const Listed &value) {
            return value.sample ? countedText(measureOf(value), (*value.sample).*figure, value.Value)
                                : QString();
        };
    };
    const auto part = [](int place) { return [place](const Listed &value) { return value.part(place); }; };
    return {
        "grtSPCData",
        {{"1AL", [](const Listed &value) { return value.Link.isEmpty() ? QString() : u"*"_s; }},
         {"0AL", part(0)},
         {"0AL", part(1)},
         {"15AL", part(2)},
         {"5AL", part(3)},
         {"0NL", &Listed::SubGroup},
         {"9NC", [measureOf](const Listed &value) { return measuredText(measureOf(value), value.Value); }},
         {"9NC", statistic(&Spcd::Sample::average)},
         {"9NC", statistic(&Spcd::Sample::range)},
         {"11AL",
          [](const Listed &value) {
              return localform::dateText(VarnekUtiCommon::StampToDate(VarnekUtiCommon::StampOf(value.Id2)));
          }},
         {"0NL", &Listed::Id},
         {"30AL", &Listed::issue},
         {"8AL", &Listed::Id_Author},
         {"0AL", [](const Listed &value) { return value.isMarked ? u"1"_s : u"0"_s; }}}};
}

void frmLocateSPC::listValues() {
    QStringList key{machine(), m_product};
    if (cmbProgram->listIndex() > 0)
        key << program() << chosenMeasures().mid(0, 1);
    m_values.clear();
    for (const Spcd::Row &value : Spcd::GetData(key.join(u'-'), m_from, VarnekUtiCommon::StampAfter(m_to, 1)))
        m_values.append({value});
    if (m_values.isEmpty() && !wasAnswered())
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    m_measured.clear();
    for (const Meas &measure : MeasSet::LoadByProdProgForCombos(m_product, {}, {}, {}))
        m_measured.insert(measure.Id_Prog() + u'-' + measure.Id_Meas(), measure);
    addStatistics();
    showValues();
}

// The latest samples of one measure have their average and range beside the last value.
void frmLocateSPC::addStatistics() {
    for (Listed &value : m_values)
        value.sample.reset();
    Meas measure;
    const QString code = chosenMeasures().value(0);
    if (m_values.isEmpty() || cmbProgram->listIndex() <= 0 || code.isEmpty() ||
        !MeasSet::LoadById(m_product, program(), code, m_to, measure))
        return;
    constexpr int most = 20;
    const QList<Spcd::Sample> samples =
        Spcd::LoadDataCount({.key = QStringList{machine(), m_product, program(), code}.join(u'-'),
                             .from = m_from,
                             .to = m_to,
                             .size = measure.SizeSb},
                            most);
    qsizetype next = 0;
    QString subGroup;
    for (auto value = m_values.rbegin(); value != m_values.rend() && next < samples.size(); ++value) {
        if (value == m_values.rbegin() || value->SubGroup != subGroup)
            value->sample = samples[next++];
        subGroup = value->SubGroup;
    }
}

void frmLocateSPC::showValues() {
    const ui::RedrawOff quiet(*mshSPCData);
    const RecordColumns<Listed> shown = columns();
    QStringList rows;
    rows.reserve(m_values.size());
    for (const Listed &value : std::as_const(m_values))
        rows << shown.row(value);
    mshSPCData->clear();
    mshSPCData->addItems(rows);
    if (!rows.isEmpty())
        mshSPCData->setFixedRows(1);
    VarnekUti::AutoFitGridColumns(mshSPCData, {LinkColumn}, 0);
    for (int row = 1; row <= m_values.size(); ++row) {
        if (!m_values[row - 1].Link.isEmpty())
            mshSPCData->setCellFont(row, LinkColumn, u"Wingdings"_s, 8);
    }
    mshSPCData->setRow(0);
    mshSPCData->showFound(0);
    showCount();
}

void frmLocateSPC::showCount() {
    lblStatus->setCaption(VarnekLan::TranslateText(u"Records"_s) + u": "_s +
                          QString::number(m_values.size()));
}

const frmLocateSPC::Listed *frmLocateSPC::current() const {
    const int row = mshSPCData->row();
    return row > 0 && row <= m_values.size() ? &m_values[row - 1] : nullptr;
}

bool frmLocateSPC::choose(const QString &id) {
    const auto found = std::ranges::find(m_values, id, &Listed::Id);
    if (found == m_values.end())
        return false;
    const int row = int(found - m_values.begin()) + 1;
    modGUI_Uti::SelectGridRow(mshSPCData, row);
    mshSPCData->showFound(row);
    return true;
}

void frmLocateSPC::markRow() {
    const int row = mshSPCData->mouseRow();
    if (row < 1 || row > m_values.size())
        return;
    VarnekUti::KeepGridRowInView(mshSPCData);
    mshSPCData->showFound(0);
    Listed &value = m_values[row - 1];
    value.isMarked = !value.isMarked;
    mshSPCData->setCellText(row, MarkColumn, value.isMarked ? u"1"_s : u"0"_s);
    modMain::ColourCheckedRow(mshSPCData, row, MarkColumn);
}

// Those that can't be deleted stay, with their mark.
void frmLocateSPC::deleteMarked() {
    if (std::ranges::any_of(m_values, [](const Listed &value) { return value.isMarked && value.isOld; })) {
        VarnekLan::ShowMessage(u"RecordArchived"_s);
        return;
    }
    QStringList names;
    for (const Listed &value : std::as_const(m_values)) {
        if (value.isMarked)
            names << u"%1-%2, %3, %4"_s.arg(value.part(2), value.part(3),
                                            modMain::DateWithMidnight(value.part(4)),
                                            modCommon::FormatNumberText(double(value.Value)));
    }
    if (names.isEmpty() || !VarnekLan::ConfirmsDeletion(names))
        return;
    const ui::WaitCursor wait(this);
    bool isRefused = false, isChanged = false;
    const auto remove = [&](const Listed &value) {
        std::optional<bool> isAsRead; // nobody knows without an answer
        const bool isDeleted = runInTransaction([&] {
            isAsRead = record::holdAsRead<Spcd>(value).has_value();
            return *isAsRead && record::sendRemoval<Spcd>(value.Id);
        });
        (isAsRead == false ? isChanged : isRefused) |= !isDeleted;
        return isDeleted;
    };
    const int top = mshSPCData->topRow();
    if (m_values.removeIf([&](const Listed &value) { return value.isMarked && remove(value); }) > 0) {
        addStatistics();
        showValues();
        mshSPCData->setTopRow(top);
        modMain::ColourCheckedRows(mshSPCData, MarkColumn);
    }
    if (isRefused)
        record::tellRefused(QLatin1StringView(Spcd::table));
    if (isChanged) {
        VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
        listValues();
    }
}

// --- Messages

void frmLocateSPC::showContext() {
    const Listed *value = current();
    if (!value)
        return;
    const ui::WaitCursor wait(this);
    if (!Regi::SPCContextJump(VarnekUtiCommon::StampOf(value->Id2), value->part(0)))
        VarnekLan::ShowMessage(u"SPCContextNotFound"_s);
}

void frmLocateSPC::showMessages() {
    const Listed *value = current();
    if (!value || mshSPCData->mouseRow() < 1)
        return;
    const auto linked = [this, id = value->Id](const QString &link) {
        const auto found = std::ranges::find(m_values, id, &Listed::Id);
        if (found == m_values.end())
            return;
        found->Link = link;
        const int row = int(found - m_values.begin()) + 1;
        mshSPCData->setCellText(row, LinkColumn, u"*"_s);
        mshSPCData->setCellFont(row, LinkColumn, u"Wingdings"_s, 8);
    };
    modMain::ShowLinkedRegisters(value->Link.isEmpty() ? QString() : u'*' + value->Link,
                                 {QString::fromLatin1(Spcd::table), value->Id,
                                  VarnekUtiCommon::StampOf(value->Id2), value->Id_Author, value->part(0),
                                  linked},
                                 this, mshSPCData);
}

// --- The chart

void frmLocateSPC::readChart() {
    m_isHistogram = view() == Histogram;
    const int most = m_isHistogram ? spcDraw::histogramSamples : spcDraw::columns;
    m_chart = {.machine = machine(), .product = m_product};
    for (const QString &code : chosenMeasures()) {
        MeasureSeries series{.machine = machine(), .product = m_product, .program = program(), .code = code};
        series.load(m_from, m_to, most);
        if (m_isHistogram) // its limits are those of the beginning
            MeasSet::LoadById(series.product, series.program, series.code, m_from, series.measure);
        m_chart.series.append(series);
    }
    fitChart();
    grdSPCData->drawCells();
}

// One cell for the whole picture.
void frmLocateSPC::fitChart() {
    grdSPCData->setCols(1);
    grdSPCData->setRows(1);
    grdSPCData->setColWidth(0, grdSPCData->width());
    grdSPCData->setDefaultRowHeight(grdSPCData->height());
}

void frmLocateSPC::paintChart(ui::Surface &surface, int width, int height) {
    modMain::GridMainPaintGraph(
        {.grid = grdSPCData, .surface = surface, .width = width, .height = height},
        m_isHistogram ? modMain::DataView::Histogram : modMain::DataView::ControlChart, m_chart, m_drawing);
}

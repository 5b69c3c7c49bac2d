/*
 * Sets up Gantt charts and keeps their rows in step with the state and selection of orders.
 * Initialize() prepares a chart with a box of results beside its load, GanttResources() one that
 * shows the load for resources; both get their columns and texts from GanttColumnsInitialize().
 * That one switches the load off, so the callers switch it on afterwards. The selection methods
 * share BolPreventLoops, so that changing the selection doesn't lead back into them.
 */
#include "scheduling/Gantt.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"

using namespace Qt::StringLiterals;
using ui::GanttChart;

namespace {

// Cells are reached by column number, so the order here has to agree with the numbers used for
// them. The captions are missing because they depend on the language; the key serves to look them
// up.
const QList<GanttChart::Column> &columns() {
    using C = GanttChart;
    static const QList<C::Column> list{
        {.key = u"ColGanttId"_s, .width = 80},
        {.key = u"ColGanttName"_s, .width = 200, .editor = C::TextEditor},
        {.key = u"ColGanttOrderId"_s, .width = 80, .namesRow = true},
        {.key = u"ColGanttDuration"_s,
         .width = 80,
         .kind = C::DaysCell,
         .shows = C::BarDuration,
         .editor = C::TextEditor},
        {.key = u"ColGanttStart"_s, .kind = C::MomentCell, .shows = C::BarStart, .editor = C::DateEditor},
        {.key = u"ColGanttFinish"_s, .kind = C::MomentCell, .shows = C::BarEnd, .editor = C::DateEditor},
        {.key = u"ColGanttPred"_s, .shows = C::BarPredecessors},
        {.key = u"ColGanttResources"_s, .shows = C::BarResources},
        {.key = u"ColGanttWBS"_s, .width = 30},
        {.key = u"ColGanttPlanning"_s, .width = 30},
        {.key = u"ColGanttProcesses"_s, .width = 30},
        {.key = u"ColGanttDueDate"_s, .width = 30, .kind = C::MomentCell, .shows = C::BarDueDate},
        {.key = u"ColGanttWork"_s, .width = 30, .kind = C::DaysCell},
        {.key = u"ColGanttStatus"_s, .width = 30},
    };
    return list;
}

// The marks %1, %2 and %3 stay open in the tip; only the words around them are translated here.
GanttChart::Texts texts() {
    const auto text = [](const char *key) { return VarnekLan::TranslateText(QString::fromLatin1(key)); };
    return {.days = text("days"),
            .today = text("Today"),
            .barTip = u"<b>%1</b><br>"_s + text("ColGanttDuration") + u": %2 "_s + text("days") + u"<br>"_s +
                      text("Progress") + u": %3%"_s,
            .units = {text("YYYY"), text("MM"), text("DD"), text("H")}};
}

// The products stand beside the load.
void placeResults(ui::GanttChart *chart, ui::ComboBox *results, const QRectF &place) {
    const QPoint corner = chart->pos();
    const double gap = 8 * chart->em() / 16;
    // Sizes are meant for an em of 16 and grow with it: the box is at most 44 high there and 88 at
    // an em of 32. In a load area only 40 high it gets 40 - 2 * 8 = 24.
    results->moveTo(corner.x() + place.left() + gap, corner.y() + place.top() + gap, place.width() * 0.9,
                    std::min(place.height() - 2 * gap, 44 * chart->em() / 16));
}

} // namespace

void Gantt::Initialize(ui::Form *form, ui::GanttChart *chart, ui::ComboBox *results, bool moveAndResize,
                       int unitScale) {
    // Also keeps the connections below from being made a second time for the same chart.
    if (chart->columnCount() == 0) { // the window opens again and again
        GanttColumnsInitialize(chart, moveAndResize, unitScale);
        // Keeps the last place the chart reported, because a resized form brings none with it.
        // Both handlers hold a share, so it outlives this call.
        const auto place = std::make_shared<QRectF>();
        QObject::connect(chart, &GanttChart::histogramRect, results,
                         [=](double left, double top, double width, double height) {
                             *place = {left, top, width, height};
                             placeResults(chart, results, *place);
                         });
        QObject::connect(form, &ui::Form::resized, results, [=] { placeResults(chart, results, *place); });
    }
    chart->showLoad(true);
    form->repaintNow();
}

void Gantt::GanttColumnsInitialize(ui::GanttChart *chart, bool moveAndResize, int unitScale) {
    chart->beginUpdate();
    try {
        chart->removeAllColumns();
        chart->setLocale(QLocale(program().language.CurrentLanguage));
        chart->setClock(Regional::SafeNow);
        chart->setTexts(texts());
        chart->setEditable(moveAndResize);
        chart->setTimeUnit(unitScale);
        chart->showLoad(false);
        // A copy, since the caption is filled in and the list is shared by all charts.
        for (GanttChart::Column column : columns()) {
            column.caption = VarnekLan::TranslateText(column.key);
            chart->addColumn(column);
        }
    } catch (const RunTimeError &error) {
        VarnekLan::ShowMessage(u"79"_s, error.description() + u'-' + QString::number(error.number()));
    }
    // Reached after a RunTimeError too, as that is shown above and goes no further; beginUpdate()
    // gets its counterpart either way.
    chart->endUpdate();
}

void Gantt::GanttResources(ui::GanttChart *resources) {
    constexpr double loadHeight = 128;
    const QString unit = VarnecPDB::PdbGetValue(u"Opti"_s, u"SchedullingUnitScale"_s, u"4096"_s);
    // Text that is no number becomes a scale of 0.
    GanttColumnsInitialize(resources, false, unit.toInt());
    resources->setLoadHeight(loadHeight);
    resources->showLoad(true);
}

// Colours the cells of the row by the state, and the bar by the colour of the same state meant for
// bars. State 3 marks the bar as paused; 5 and above mark it as over.
void Gantt::ShowStatus(ui::GanttChart *chart, int row, int status) {
    enum { Paused = 3, Ended = 5 };
    const int plain = modCommon::PresentColor(0);
    const int color = modCommon::PresentColor(modCommon::ScheduleStateColorRole(status, false));
    for (int col = 0; col < chart->columnCount(); ++col)
        chart->setCellBackColor(row, col, color == plain ? -1 : color);
    chart->setBarValue(row, GanttChart::BarColor,
                       modCommon::PresentColor(modCommon::ScheduleStateColorRole(status, true)));
    chart->setBarValue(row, GanttChart::BarIsPaused, status == Paused);
    chart->setBarValue(row, GanttChart::BarIsOver, status >= Ended);
}

// Selection

void Gantt::SelectItemById_Sche(ui::GanttChart *chart, const QString &order, bool select, bool scrollTo) {
    // While rows are loading, or when a change of selection made here calls back, nothing is done.
    if (m_isLoading || BolPreventLoops)
        return;
    // Holds until the method is left, also by the early return below, and then puts the former
    // value back.
    const ScopedValue guard(BolPreventLoops, true);
    const int row = chart->findRow(order);
    // Row 0 means that the order isn't in this chart, so nothing is selected or scrolled.
    if (!row)
        return;
    chart->setSelected(row, select);
    if (scrollTo) {
        // Two directions: first down to the row, then along the time to where the order starts.
        chart->ensureRowVisible(row);
        chart->scrollToDate(chart->cell(row, ColStart).toDateTime());
    }
}

void Gantt::UnselectItems(ui::GanttChart *chart) {
    if (m_isLoading || BolPreventLoops)
        return;
    // Clearing may report changes as selecting does, so the same flag is held here.
    const ScopedValue guard(BolPreventLoops, true);
    chart->unselectAll();
}

QString Gantt::GetItemName(const ui::GanttChart *chart, int row) {
    return chart->cell(row, ColName).toString();
}

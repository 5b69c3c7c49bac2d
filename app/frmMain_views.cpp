// Keeps what the main window shows up to date, and shows one view of the machine at a time.
#include "app/areaTree.h"
#include "app/choices.h"
#include "app/frmMain.h"
#include "app/gridCells.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/display.h"
#include "core/ui/gridBars.h"
#include "core/ui/lists.h"
#include "core/ui/modTooltips.h"
#include "data/area/plantTree.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/record/Regi.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

// --- Reading again

// What is on the screen stays until the answer is there.
void frmMain::RefreshView(bool reset, bool autoEnter, const QString &key) {
    // The clock is set before the check for a person, so it also runs while nobody is known. Each
    // space becomes a line break, which puts the parts of the date under each other.
    lblNow->setCaption(modCommon::DateToShortText(Regional::SafeNow()).replace(u' ', u"\r\n"_s));
    if (program().person.Id.isEmpty())
        return;
    // Both are set when the question goes out, not when its answer comes.
    m_isOutOfDate = false;
    m_loadedAt = clockwork::tickCount();
    RefreshAlertButtons();
    // Each argument serves one branch: reset the machine panel, key the tree, autoEnter the tiles.
    if (m_showsMachine) {
        RefreshProcessPanel(reset);
    } else if (m_choices == AsTree) {
        LoadTree(key);
    } else {
        // showLevel is handed over as a callback and may run later than this call, so it takes
        // autoEnter by value.
        LoadAreaView([this, autoEnter] { showLevel(autoEnter); });
    }
}

// A level with a single choice is passed, unless the person may add to it.
void frmMain::showLevel(bool autoEnter) {
    // A machine may have been opened while the areas were being read; its view must not be covered
    // by tiles.
    if (m_showsMachine)
        return;
    if (PictureHasObjects()) {
        HideChoices(false);
        EnablePaging();
        modTooltips::ResumeTooltips(this);
        return;
    }
    noteEmpty(m_walk.items().isEmpty());
    PaintSelectionButtons({});
    if (!autoEnter || m_walk.items().size() != 1)
        return;
    // A single machine is entered by everybody. A single area is entered only by those who are not
    // its administrator; an administrator stays on this level.
    const QString area = m_walk.items().first().id;
    if (m_walk.areMachines() || !modMain::UserHasLineRole(Pers::Administrator, area))
        tilePressed(0);
}

void frmMain::readAgain() {
    m_refreshedAt.reset();
    RefreshMe();
}

void frmMain::RefreshAlertButtons() {
    // At equal stamps the time of ignoring is over and the alert is checked again.
    const bool isIgnored = StrAlertsIgnoreUntil > VarnekUtiCommon::GetNowStamp();
    if (isIgnored)
        endSpcAlert();
    else
        CheckSpcAlert();
}

void frmMain::AlertCheck(bool alsoForUsers) {
    // One question at a time: a call during a running one is dropped, together with its
    // alsoForUsers.
    if (m_alertReader.isAsking())
        return;
    m_alertReader.ask([alsoForUsers] { return Regi::PendingLogRec(alsoForUsers); },
                      [this](const QString &message) {
                          // A message starts the alert. An empty answer ends it, and the flag is
                          // cleared before the icon is told to stop blinking.
                          if (!message.isEmpty())
                              return AlertActivate();
                          BolAlertVisible = false;
                          BlinkAlertIcon(activeScreen(), false); // a question may have been in front before
                      });
}

// --- What is chosen

void frmMain::periodChosen() {
    // This stands before the check for filling, so the chart type follows the period even when
    // code sets the list. What comes after it is for a choice made by a person.
    cmbType->setVisible(cmbPeriod->listIndex() > ShownPeriod::Present);
    if (m_isFilling)
        return;
    // The limits in m_from and m_to have to be renewed first, because the views read by the
    // refresh use them.
    SetGraphPeriod();
    RefreshView(true, true, m_chosenKey);
    keepOwnChoice(u"PeriodShownInMain"_s, QString::number(cmbPeriod->listIndex()));
}

void frmMain::viewChosen() {
    cmbGrdType->setToolTipText(cmbGrdType->text());
    if (m_isFilling)
        return;
    m_chosenView = cmbGrdType->listIndex();
    // A view chosen by hand counts from now on, so the one remembered from before an alert is
    // given up.
    m_viewBeforeAlert.reset();
    ShowMainView();
}

void frmMain::machineChosen() {
    // The key is the part before the first hyphen: "12-Press" gives "12". A text without a hyphen
    // is taken whole.
    const QString machine = cmbMachId->text().section(u'-', 0, 0);
    if (m_isFilling || cmbMachId->listIndex() < 0 || machine == m_machine)
        return;
    SelectProcess(machine);
}

void frmMain::consumptionTypeChosen() {
    if (m_isFilling || cmbConsType->listIndex() < 0 || cmbConsType->text().isEmpty())
        return;
    m_consumptionType = cmbConsType->text();
    ShowConsumption();
}

// --- Which view it is

frmMain::ShownView frmMain::GetGridType() const {
    // Entries after m_lastFixedView are web tabs. If that is 7, index 8 gives FirstWebTab and
    // index 9 the one after it. An index of -1, with nothing chosen, falls back to ProductionPath.
    const int index = cmbGrdType->listIndex();
    ShownView shown;
    if (index > m_lastFixedView)
        shown.view = FirstWebTab + index - m_lastFixedView - 1;
    else
        shown.view = m_views.value(index, ProductionPath);
    // The test from Failures to TeamsInOut relies on the order of the enum values: a view put
    // between them becomes a grid as well. Views that match neither test keep the mode they start
    // with.
    if (shown.view == Dashboard)
        shown.mode = AsDashboard;
    else if ((shown.view == OeeFigures && m_showsOeeTable) ||
             (shown.view >= Failures && shown.view <= TeamsInOut))
        shown.mode = AsGrid;
    return shown;
}

int frmMain::FindGridTypeIndex(int view) const {
    // A view that is not in the list gives 0, the first entry, instead of the -1 of indexOf.
    return std::max<int>(0, int(m_views.indexOf(view)));
}

frmMain::ShownView frmMain::ApplyGridType() {
    const ShownView shown = GetGridType();
    const bool isDrawnHere =
        shown.view == SpcChart || shown.view == SpcHistogram || showsConsumption(shown.view);
    cmdDataToGraph->setVisible(m_showsMachine && shown.view == OeeFigures);
    // The icon shows what a press leads to, not what is on the screen.
    cmdDataToGraph->setIcon(m_showsOeeTable ? IC_Graphic : IC_Table);
    picPath->setVisible(m_showsMachine && shown.mode == AsPicture && !isDrawnHere &&
                        shown.view < FirstWebTab);
    if (shown.mode != AsDashboard)
        hideDashboard();
    return shown;
}

// --- Showing it

void frmMain::ShowMainView() {
    if (!m_showsMachine)
        return;
    // An answer still under way belongs to the former view and must not fill the new one.
    m_viewReader.cancel();
    // The old rows, colours and figures go before the new view is set up, so that nothing of them
    // is painted in it.
    grdData->setVisible(false);
    grdData->setRows(0);
    m_cellColors.clear();
    m_consumption = {};
    lblInfo->setCaption({});
    if (m_from.isEmpty() || m_to.isEmpty())
        SetGraphPeriod();
    const ShownView shown = ApplyGridType();
    const bool isSpc = shown.view == SpcChart || shown.view == SpcHistogram;
    showViewSelectors(shown.view);
    wbrMain->setVisible(shown.view >= FirstWebTab);
    AFWidget->setVisible(isSpc);
    const bool isDrawnHere = isSpc || showsConsumption(shown.view);
    // This needs the grid already emptied, and comes before it is made visible again.
    if (isDrawnHere)
        ResetGridForPicture();
    // The distance from FirstWebTab is the place in the list of dashboards. Beyond its end,
    // value() gives a default entry instead of failing.
    if (shown.view >= FirstWebTab)
        showWebTab(m_status.dashboards.value(shown.view - FirstWebTab).id);
    grdData->setVisible(shown.mode == AsGrid || isDrawnHere);
    refreshFigures();
}

// Reads only the figures of the present view and leaves the layout alone, so it relies on what
// ShowMainView has set up.
void frmMain::refreshFigures() {
    const ShownView shown = GetGridType();
    if (shown.view == SpcChart || shown.view == SpcHistogram)
        ShowMeasures();
    else if (showsConsumption(shown.view))
        ShowConsumption();
    else if (shown.view == OeeFigures && m_showsOeeTable)
        ShowOEETable();
    else if (shown.view == Failures || shown.view == FailuresOfProduct)
        ShowMtbfTable(shown.view == FailuresOfProduct);
    else if (shown.view == PersonsInOut || shown.view == TeamsInOut)
        ShowInOutGrid(shown.view == TeamsInOut);
    else if (shown.mode == AsDashboard)
        ShowDashboard();
    // ApplyGridType decided whether the picture is seen. The OEE figures come here when they are
    // not shown as a table.
    if (!picPath->visible())
        return;
    resetPath();
    askForPath();
    if (shown.view == OeeFigures)
        showOeeAge();
}

void frmMain::showViewSelectors(int view) {
    const bool hasTypes = showsConsumption(view);
    const bool hasMeasures = view == SpcChart || view == SpcHistogram;
    cmbConsType->setVisible(hasTypes);
    lstMeasure->setVisible(hasMeasures);
    cmdMeasureMore->setVisible(hasMeasures);
    // The chart type gives way to the selectors for consumption and measures, and has no use for
    // the present period.
    cmbType->setVisible(!hasTypes && !hasMeasures && cmbPeriod->listIndex() > ShownPeriod::Present);
    if (hasTypes)
        fillConsumptionTypes(view >= AllConsumption);
    if (!hasMeasures)
        return;
    m_isMeasureListOpen &= view != SpcHistogram; // which shows one
    placeMeasureList();
}

void frmMain::fillConsumptionTypes(bool withAll) {
    // While the flag is set, consumptionTypeChosen returns at once, so filling the list does not
    // start a reading. The type is therefore taken over by hand below.
    const ScopedValue filling(m_isFilling, true);
    modGUI_Uti::FillConsumptionTypesCombo(withAll, cmbConsType, m_machine);
    m_consumptionType = cmbConsType->text();
}

// One cell covers the whole grid; the chart is drawn into it.
void frmMain::ResetGridForPicture() {
    grdData->setRows(1);
    grdData->setCols(1);
    // The cell gets the size that the grid has now; it does not follow a later change by itself.
    grdData->setRowHeight(0, grdData->height());
    grdData->setColWidth(0, grdData->width());
}

void frmMain::showInfo(const QString &updated) {
    lblInfo->setCaption(updated.isEmpty()
                            ? QString()
                            : VarnekLan::TranslateText(u"Upd"_s) + u": "_s +
                                  modCommon::DateToShortText(VarnekUtiCommon::StampToDate(updated)));
}

void frmMain::drawDataCell(ui::Surface &surface, int row, int col, int left, int top, int width, int height) {
    // The view is worked out anew for each cell, so painting follows the list even before new
    // figures are there. A view that is neither a grid nor drawn here paints nothing.
    const ShownView shown = GetGridType();
    const modMain::Cell cell{grdData, surface, row, col, left, top, width, height};
    const modMain::DataView view{.graph = shown.view,
                                 .chart = std::max(0, cmbType->listIndex()),
                                 .from = m_from,
                                 .to = m_to,
                                 .machine = m_machine};
    if (shown.mode == AsGrid)
        m_cellPainter.PaintDataGridCell(cell, view, m_cellColors, true);
    else if (shown.view == SpcChart || shown.view == SpcHistogram)
        modMain::GridMainPaintGraph(cell, shown.view, m_measures, m_measureChart);
    else if (showsConsumption(shown.view))
        modMain::GridMainPaintGraph(cell, m_consumption);
}

// Which controls show, and where: the usual arrangement, and the one with a larger list.
#include "app/screens.h"
#include "core/common/modCommon.h"
#include "core/ui/colors.h"
#include "scheduling/frmViewSchedule.h"
#include "scheduling/orderStates.h"

using namespace layout;

// Visibility is derived afresh from m_periods, m_showsChart and m_isEnlarged, so whoever changes
// one of these calls this afterwards. Open periods win over both list and chart, and m_showsChart
// decides between those two.
void frmViewSchedule::showControls() {
    const bool showsList = !m_periods && !m_showsChart;
    const bool showsChart = !m_periods && m_showsChart;
    m_orders.setVisible(showsList);
    g2aGantt1->setVisible(showsChart);
    g2aGantt2->setVisible(showsChart && chkHistogram->isTicked() && g2aGantt2->listCount() > 0);
    mshSchePeriods->setVisible(m_periods.has_value());

    for (ui::Widget *control : std::initializer_list<ui::Widget *>{
             lblMach, cmbMachine, lblStatus, cmbStatus, lblSince, txtDateFrom, txtTimeFrom, lblTo, txtDateTo,
             txtTimeTo, lblFilter, txtFilter, cmdInsert, cmdScheUpdQT, chkMultiselect})
        control->setVisible(!m_isEnlarged);
    chkCurrentShift->setVisible(showsList && !m_isEnlarged);
    chkHistogram->setVisible(showsChart && !m_isEnlarged);
    // The enlarged list has no room for the plate: there the button that reads it again says so.
    const int alert = modCommon::PresentColor(modCommon::YELLOW);
    // A copy of the filter last loaded, with the machine, line and status as they stand now. Only
    // these three can make the comparison below differ; edited dates or search text don't.
    ScheSet::Filter chosen = m_listed;
    chosen.machine = m_machine;
    chosen.line = m_line;
    orderStates::limit(chosen, orderStates::chosen(cmbStatus));
    // An empty list isn't called old for a changed choice, only when m_isOutOfDate says so.
    const bool isOld = m_isOutOfDate || (m_orders.grid()->rows() > 0 && chosen != m_listed);
    lblRefresh->setVisible(isOld && !m_isEnlarged && !m_periods);
    lblRefresh->setBackColor(alert);
    modGUI_Uti::SetContrastForeColor(lblRefresh);
    cmdSearch->setBackColor(isOld && m_isEnlarged ? alert : cmdClose->backColor());
    cmdViewType->setIcon(m_showsChart ? IC_Table : IC_Gantt);
    cmdGraphExpand->setIcon(m_isEnlarged ? IC_Minimize : IC_Maximize);

    const int row = m_orders.singleMarkedRow();
    cmdURL->setVisible(!m_periods && row >= 0 && !m_orders.order(row).Url.isEmpty());
}

// The filters give their room to the list, whose lower edge stays.
void frmViewSchedule::enlarge(bool on) {
    // A call with the present state ends here, so openPeriods can ask for the usual arrangement
    // without checking.
    if (std::exchange(m_isEnlarged, on) == on)
        return;
    constexpr double entry = 68, side = 200, searchWidth = 128, tools = 72;
    const Item list = layers({
        placedOrderList(m_orders),
        placed(g2aGantt1),
        placed(mshSchePeriods),
    });
    const Item search = column({space(24), placed(cmdSearch)}).spacing(0).width(searchWidth);
    const Item left = on ? list : column({row({space(), search}), space(44), list}).spacing(12);
    // The strip above keeps its 68 and the tools below their 72 in both arrangements, so only the
    // upper edge of the list moves. Enlarged, the search button goes up into the strip.
    const Item top = on ? row({space(240), search, space()}) : space(entry);
    arrange(
        column({Item(top).height(entry), row({left, space(side)}).spacing(16), space(tools)}).spacing(12));
    showControls();
}

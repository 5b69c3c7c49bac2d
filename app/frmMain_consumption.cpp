// What a machine consumed, as a chart: rates between their limits, and how CO2 and cost have grown. It is
// read beside the window; until it is there, the former chart of the machine stays.
#include "app/frmMain.h"
#include "core/common/VarnekUtiCommon.h"

// The last two views show all types together until one is chosen.
void frmMain::ShowConsumption() {
    const int view = GetGridType().view;
    const bool isAll = view >= AllConsumption && cmbConsType->listIndex() <= 0;
    const ConsumptionPeriod period{.machine = m_machine,
                                   .type = isAll ? QString() : m_consumptionType.section(u'-', 0, 0),
                                   .from = m_from,
                                   .to = m_to,
                                   .withHistory = true};
    m_viewReader.ask(
        [view, period] {
            return view < AllConsumption
                       ? modCons::LoadConsRates(period)
                       : modCons::LoadGrowth(
                             view == AllConsumption ? modCons::Growth::CO2 : modCons::Growth::Cost, period);
        },
        [this](const modCons::ConsGraph &graph) { takeConsumption(graph); });
}

void frmMain::takeConsumption(const modCons::ConsGraph &graph) {
    m_consumption = graph;
    showInfo(VarnekUtiCommon::GetNowStamp());
    grdData->drawCells();
}

void frmMain::fitDrawing() {
    if (lstMeasure->visible())
        fitMeasures();
    else if (m_showsMachine && showsConsumption(GetGridType().view))
        ResetGridForPicture();
}

// Charts of measured values: which ones are chosen, and where a press on them leads. What is drawn is read
// beside the window; until it is there, the former chart of the machine stays.
#include "app/frmMain.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/ui/gridBars.h"
#include "data/record/Regi.h"

using namespace Qt::StringLiterals;

// Those that were touched last; a histogram has one.
void frmMain::ShowMeasures() {
    const int most = GetGridType().view == SpcHistogram ? 1 : 2;
    modGUI_Uti::LimitListSelection(lstMeasure, most, m_measuresChosen);
    if (lstMeasure->listCount() > 0)
        m_measures.chosen = modGUI_Uti::SelectedListTexts(lstMeasure, most);
    m_viewReader.ask(
        [question = MeasureView::Question{.machine = m_machine,
                                          .to = m_to,
                                          .chosen = m_measures.chosen,
                                          .preferred = m_alertMeasure}] {
            return MeasureView::read(question);
        },
        [this](const MeasureView &measures) { takeMeasures(measures); });
}

void frmMain::takeMeasures(const MeasureView &measures) {
    const bool isOtherList = m_measures.offered != measures.offered || lstMeasure->listCount() == 0;
    m_measures = measures;
    if (isOtherList) {
        lstMeasure->clear();
        lstMeasure->addItems(measures.offered);
        m_measuresChosen = QStringList(measures.offered.size());
    }
    for (int i = 0; i < lstMeasure->listCount(); ++i)
        lstMeasure->setSelected(i, measures.chosen.contains(measures.offered[i]));
    // What is chosen now is older than what is touched next.
    modGUI_Uti::LimitListSelection(lstMeasure, int(measures.chosen.size()), m_measuresChosen);
    placeMeasureList();
    showInfo(VarnekUtiCommon::GetNowStamp());
    grdData->drawCells();
}

void frmMain::placeMeasureList() {
    modGUI_Uti::PlaceFoldingList(lstMeasure, cmdMeasureMore, cmbGrdType, shaRemark->top(),
                                 m_isMeasureListOpen);
}

// Into the place that the window has now.
void frmMain::fitMeasures() {
    ResetGridForPicture();
    placeMeasureList();
}

void frmMain::toggleMeasureList() {
    m_isMeasureListOpen = !m_isMeasureListOpen;
    placeMeasureList();
    if (m_isMeasureListOpen)
        modGUI_Uti::SafeSetFocus(lstMeasure);
}

// To a sample, or to the reason why there is none. Beside them the chart is read again.
void frmMain::chartPressed(double x, double y) {
    if (GetGridType().view != SpcChart)
        return;
    const spcDraw::Hit hit = m_measureChart.Navigate(x, y);
    const MeasureSeries measure = m_measures.series.value(hit.measure);
    const bool mayOpen = (hit.kind == spcDraw::Hit::Gap ? cmdRegistry : cmdSPCCapture)->enabled();
    if (hit.kind == spcDraw::Hit::Nothing)
        return ShowMeasures();
    if (!mayOpen)
        return;
    if (hit.kind == spcDraw::Hit::Gap) {
        Regi::windows.openViewer(hit.reference);
        return;
    }
    const QString taken = VarnekUtiCommon::StampOf(hit.reference);
    const ShowRequest request{
        .machine = m_machine, .from = taken, .to = taken, .refresh = true, .returnTo = this};
    if (hit.kind == spcDraw::Hit::ToJustify)
        screens().justifyMeasure(request, hit.reference, hit.subGroup);
    else
        screens().locateMeasures(request, measure.product, measure.program + u'-' + measure.code);
}

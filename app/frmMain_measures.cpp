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

// At rest it shows one entry. Open it reaches up over the chart, as far as it has entries.
void frmMain::placeMeasureList() {
    constexpr int frame = 4;
    const int resting = cmbGrdType->height(), row = resting - frame;
    const int bottom = cmbGrdType->top() + resting;
    const int rows = m_isMeasureListOpen ? std::max(1, lstMeasure->listCount()) : 1;
    const int height = std::min(row * rows + frame, bottom - shaRemark->top());
    lstMeasure->setRowHeight(row);
    lstMeasure->moveTo(lstMeasure->left(), bottom - height, lstMeasure->width(), height);
    lstMeasure->bringToFront();
    cmdMeasureMore->setCaption(m_isMeasureListOpen ? u"-"_s : u"+"_s);
    int first = 0;
    while (first < lstMeasure->listCount() && !lstMeasure->isSelected(first))
        ++first;
    if (!m_isMeasureListOpen && first < lstMeasure->listCount())
        lstMeasure->setTopIndex(first);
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

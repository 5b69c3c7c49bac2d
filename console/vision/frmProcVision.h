// Draws detection areas on a snapshot, and tells for the chosen one which value it has and from which on it
// counts. The snapshot stays as it was when the window opened.
#pragma once
#include "console/vision/ProcessedPicture.h"
#include "console/vision/VisionSource.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Label.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/TextBox.h"

namespace console {

class frmProcVision : public ConsoleWindow {
    Q_OBJECT
public:
    // The source outlives the window.
    frmProcVision(VisionSource &source, QSize processing);

private:
    void connectControls();
    void showSnapshot();
    void RefreshAreas();
    void showValues(const DetectionArea &area);
    // The controls hold for the chosen area, and for the next one that is drawn.
    void ApplyToSelectedArea();
    void takeEntries(DetectionArea &area) const;
    void press(double x, double y);
    void addArea(QPointF first, QPointF second);
    void remove();
    void removeAll();

    VisionSource &m_source;
    AreaSet &m_areas;
    ProcessedPicture m_picture;
    std::optional<QPointF> m_firstCorner; // the next press is the second one
    bool m_isUpdating = false;

    ui::PictureBox *picProc = nullptr;
    ui::Label *lblAreas = nullptr;
    ui::Label *lblFirm = nullptr;
    ui::TextBox *txtFirm = nullptr;
    ui::Label *lblThreshold = nullptr;
    TarskButton *cmdLowGreat = nullptr;
    ui::TextBox *txtThreshold = nullptr;
    ui::CheckBox *chkAndOr = nullptr;
    ui::CheckBox *chkPulse = nullptr;
    TarskButton *cmdRefresh = nullptr;
    TarskButton *cmdDel = nullptr;
    TarskButton *cmdDelAll = nullptr;
};

} // namespace console

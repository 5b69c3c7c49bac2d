// Which camera of this computer watches for a monitor.
#pragma once
#include "console/vision/VisionSource.h"
#include "platform/ui/Camera.h"
#include "platform/ui/ListBox.h"

namespace console {

// Stores the camera as its position in lstDrivers, so the same text means another camera once the
// order of the list changes.
class frmConfVision : public VisionSource {
    Q_OBJECT
public:
    explicit frmConfVision(std::shared_ptr<ServerSession> session = {}, int monitor = 0);

private:
    bool findSources() override;
    void showSource(const QString &stored) override;
    // The third camera gives "2"; showSource turns that text back into a position.
    QString source() const override { return QString::number(lstDrivers->listIndex()); }
    bool mayUseSource() override;
    SnapShot *makePreview(const Visi &entered) override;
    bool startCamera(const Visi &entered) override;
    void WindowDestroyed() override;
    void selectSource();

    // The preview holds only a const reference to it, so it must outlive the preview.
    ui::Camera m_camera;

    ui::Label *lblDrivers = nullptr;
    ui::ListBox *lstDrivers = nullptr;
    TarskButton *cmdSelSource = nullptr;
};

} // namespace console

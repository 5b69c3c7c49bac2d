// The preview of a camera of this computer.
#pragma once
#include "console/vision/SnapShot.h"
#include "platform/ui/Camera.h"

namespace console {

class frmSnapShot : public SnapShot {
    Q_OBJECT
public:
    frmSnapShot(VisionSource &source, const Visi &sizes, const ui::Camera &camera)
        : SnapShot(QStringLiteral("frmSnapShot"), source, sizes), m_camera(camera) {}

private:
    QByteArray takePicture() override;

    const ui::Camera &m_camera;
    qint64 m_shown = 0; // a camera that hangs shows the same picture for ever
};

} // namespace console

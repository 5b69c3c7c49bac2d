// The preview of a camera in the network. Each time it takes the answer to the last question and asks the
// next, so a slow camera shows fewer pictures.
#pragma once
#include "console/vision/SnapShot.h"
#include "platform/http.h"

namespace console {

class frmSnapShotIP : public SnapShot {
    Q_OBJECT
public:
    // The sizes name its address, too.
    frmSnapShotIP(VisionSource &source, const Visi &camera);

private:
    QByteArray takePicture() override;
    void stop() override { m_answer.abort(); }

    QString m_address;
    http::BackgroundGet m_answer;
};

} // namespace console

/*
 * Fetches JPEG stills from a network camera over HTTP without blocking. The address is put
 * together once, so another IP or capture size needs a new preview.
 */
#include "console/vision/frmSnapShotIP.h"

#include "platform/ui/Camera.h"

using namespace Qt::StringLiterals;

namespace console {

frmSnapShotIP::frmSnapShotIP(VisionSource &source, const Visi &camera)
    : SnapShot(u"frmSnapShotIP"_s, source, camera),
      m_address(u"http://%1/axis-cgi/jpg/image.cgi?resolution=%2x%3"_s.arg(camera.DriverIP)
                    .arg(camera.CapWidth)
                    .arg(camera.CapHeight)) {}

QByteArray frmSnapShotIP::takePicture() {
    constexpr int patience = 15;
    if (m_answer.state() == http::BackgroundGet::UnderWay)
        return {};
    // Read before send reuses the same object for the next request. Any status but 200 counts as
    // no picture.
    const QByteArray picture = m_answer.status() == 200 ? m_answer.body() : QByteArray();
    m_answer.send(m_address, patience);
    return ui::wholePicture(picture).isNull() ? QByteArray() : picture;
}

} // namespace console

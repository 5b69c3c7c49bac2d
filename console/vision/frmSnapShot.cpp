/*
 * Hands on each new camera picture as BMP bytes, or nothing if there is none or it hasn't changed.
 */
#include "console/vision/frmSnapShot.h"

#include <QBuffer>

namespace console {

QByteArray frmSnapShot::takePicture() {
    const QImage seen = m_camera.picture();
    if (seen.isNull() || std::exchange(m_shown, seen.cacheKey()) == seen.cacheKey())
        return {};
    QByteArray content;
    QBuffer buffer(&content);
    seen.save(&buffer, "BMP");
    return content;
}

} // namespace console

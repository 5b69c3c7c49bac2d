/*
 * Converts between QImage, whose rows run from the top, and a bottom-up bitmap buffer with padded
 * lines.
 */
#include "console/vision/imaging/ImageBits.h"
#include "console/vision/imaging/mGDI.h"
#include "platform/RunTimeError.h"

namespace console {

ImageBits::ImageBits(int width, int height) {
    // A null QImage has the size 0 x 0 and so ends here, too.
    if (width < 1 || height < 1)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, QStringLiteral("Subscript out of range"));
    m_width = width;
    m_height = height;
    m_lineBytes = mGDI::ScanLineBytes(width);
    m_bytes.resize(size_t(m_lineBytes) * size_t(height));
}

ImageBits::ImageBits(const QImage &picture) : ImageBits(picture.width(), picture.height()) {
    const QImage rows = picture.convertToFormat(QImage::Format_BGR888);
    for (int y = 0; y < m_height; ++y)
        std::copy_n(rows.constScanLine(m_height - 1 - y), 3 * m_width, line(y));
}

QImage ImageBits::toImage() const {
    QImage picture(m_width, m_height, QImage::Format_BGR888);
    for (int y = 0; y < m_height; ++y)
        std::copy_n(line(y), 3 * m_width, picture.scanLine(m_height - 1 - y));
    return picture;
}

} // namespace console

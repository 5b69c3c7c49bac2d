#include "platform/ui/VideoPlayer.h"

#include "platform/parts/VideoSource.h"
#include "platform/parts/part.h"

namespace ui {

VideoPlayer::VideoPlayer(PictureBox *place)
    : QObject(place), m_place(place), m_source(parts::make<VideoSource>(m_error)) {
    if (!m_source)
        return;
    m_source->seen = [this](const QImage &image) { draw(image); };
    m_source->failed = [this](const QString &reason) { emit failed(reason); };
}

VideoPlayer::~VideoPlayer() = default;

void VideoPlayer::play(const QString &file, qint64 fromSecond) {
    if (m_source)
        m_source->play(file, fromSecond);
    else
        emit failed(m_error);
}

bool VideoPlayer::showCamera(int number) {
    return m_source && m_source->showCamera(number);
}

void VideoPlayer::stop() {
    if (m_source)
        m_source->stop();
}

// As large as it fits, in the middle.
void VideoPlayer::draw(const QImage &frame) {
    if (frame.isNull())
        return;
    const QSize size = frame.size().scaled(m_place->size(), Qt::KeepAspectRatio);
    const QPointF corner((m_place->width() - size.width()) / 2.0, (m_place->height() - size.height()) / 2.0);
    m_place->drawPicture(QPixmap::fromImage(frame), {}, QRectF(corner, size));
}

} // namespace ui

/*
 * Shows the frames of a video source or a camera in a picture box. The source hands its frames to
 * draw through a callback, and its failures become the failed signal. Without a source, play
 * reports the stored reason, while showCamera falls back to a still picture.
 */
#include "platform/ui/VideoPlayer.h"

#include "platform/parts/VideoSource.h"
#include "platform/parts/part.h"
#include "platform/ui/Camera.h"

namespace ui {

// m_error must stay declared before m_source, because make gets it while m_source is being built.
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
    if (m_source && m_source->showCamera(number))
        return true;
    Camera file; // a picture that stands in for one
    const bool isThere = file.connectTo(number);
    draw(file.picture());
    return isThere;
}

void VideoPlayer::stop() {
    if (m_source)
        m_source->stop();
}

void VideoPlayer::draw(const QImage &frame) {
    if (!frame.isNull())
        m_place->drawPicture(QPixmap::fromImage(frame), {}, fitted(frame.size(), m_place->size()));
}

QRectF VideoPlayer::fitted(QSize picture, QSize place) {
    // A 640 by 480 picture in a 300 by 300 place becomes 300 by 225 and starts at 0, 37.5.
    const QSize size = picture.scaled(place, Qt::KeepAspectRatio);
    return {(place.width() - size.width()) / 2.0, (place.height() - size.height()) / 2.0,
            double(size.width()), double(size.height())};
}

} // namespace ui

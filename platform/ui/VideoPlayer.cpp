#include "platform/ui/VideoPlayer.h"

#include <QCamera>
#include <QMediaCaptureSession>
#include <QMediaDevices>
#include <QMediaPlayer>
#include <QUrl>
#include <QVideoFrame>
#include <QVideoSink>

namespace ui {

VideoPlayer::VideoPlayer(PictureBox *place) : QObject(place), m_place(place) {
    // Qt would take another one, whose codecs may be missing.
    if (qEnvironmentVariableIsEmpty("QT_MEDIA_BACKEND"))
        qputenv("QT_MEDIA_BACKEND", "ffmpeg");
    m_sink = std::make_unique<QVideoSink>();
    connect(m_sink.get(), &QVideoSink::videoFrameChanged, this,
            [this](const QVideoFrame &frame) { draw(frame.toImage()); });
}

VideoPlayer::~VideoPlayer() {
    stop();
}

void VideoPlayer::play(const QString &file, qint64 fromSecond) {
    stop();
    m_player = std::make_unique<QMediaPlayer>();
    m_player->setVideoSink(m_sink.get());
    connect(m_player.get(), &QMediaPlayer::errorOccurred, this,
            [this](QMediaPlayer::Error, const QString &reason) { emit failed(reason); });
    // Its length is known when it has been opened; it is opened again for each turn.
    connect(m_player.get(), &QMediaPlayer::mediaStatusChanged, this,
            [this, fromSecond](QMediaPlayer::MediaStatus status) mutable {
                constexpr qint64 second = 1000;
                if (status == QMediaPlayer::EndOfMedia) {
                    m_player->setPosition(0);
                    m_player->play();
                }
                if (status != QMediaPlayer::LoadedMedia)
                    return;
                const qint64 last = std::max<qint64>(0, m_player->duration() - second);
                m_player->setPosition(std::clamp<qint64>(std::exchange(fromSecond, 0) * second, 0, last));
                m_player->play();
            });
    m_player->setSource(QUrl::fromLocalFile(file));
}

bool VideoPlayer::showCamera(int number) {
    stop();
    const auto cameras = QMediaDevices::videoInputs();
    if (number < 0 || number >= cameras.size())
        return false;
    m_camera = std::make_unique<QCamera>(cameras[number]);
    m_session = std::make_unique<QMediaCaptureSession>();
    m_session->setCamera(m_camera.get());
    m_session->setVideoSink(m_sink.get());
    m_camera->start();
    return true;
}

void VideoPlayer::stop() {
    m_player.reset();
    m_session.reset();
    m_camera.reset();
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

#include "platform/parts/VideoSource.h"
#include "platform/parts/part.h"

#include <QCamera>
#include <QMediaCaptureSession>
#include <QMediaDevices>
#include <QMediaPlayer>
#include <QUrl>
#include <QVideoFrame>
#include <QVideoSink>

namespace {

class QtVideo : public VideoSource {
public:
    QtVideo() {
        QObject::connect(&m_sink, &QVideoSink::videoFrameChanged,
                         [this](const QVideoFrame &frame) { seen(frame.toImage()); });
    }

    void play(const QString &file, qint64 fromSecond) override;
    bool showCamera(int number) override;
    void stop() override {
        m_player.reset();
        m_session.reset();
        m_camera.reset();
    }

private:
    QVideoSink m_sink;
    std::unique_ptr<QMediaPlayer> m_player;
    std::unique_ptr<QCamera> m_camera;
    std::unique_ptr<QMediaCaptureSession> m_session;
};

void QtVideo::play(const QString &file, qint64 fromSecond) {
    stop();
    m_player = std::make_unique<QMediaPlayer>();
    m_player->setVideoSink(&m_sink);
    QObject::connect(m_player.get(), &QMediaPlayer::errorOccurred,
                     [this](QMediaPlayer::Error, const QString &reason) { failed(reason); });
    // Its length is known when it has been opened; it is opened again for each turn.
    QObject::connect(m_player.get(), &QMediaPlayer::mediaStatusChanged,
                     [this, fromSecond](QMediaPlayer::MediaStatus status) mutable {
                         constexpr qint64 second = 1000;
                         if (status == QMediaPlayer::EndOfMedia) {
                             m_player->setPosition(0);
                             m_player->play();
                         }
                         if (status != QMediaPlayer::LoadedMedia)
                             return;
                         const qint64 last = std::max<qint64>(0, m_player->duration() - second);
                         m_player->setPosition(
                             std::clamp<qint64>(std::exchange(fromSecond, 0) * second, 0, last));
                         m_player->play();
                     });
    m_player->setSource(QUrl::fromLocalFile(file));
}

bool QtVideo::showCamera(int number) {
    stop();
    const auto cameras = QMediaDevices::videoInputs();
    if (number < 0 || number >= cameras.size())
        return false;
    m_camera = std::make_unique<QCamera>(cameras[number]);
    m_session = std::make_unique<QMediaCaptureSession>();
    m_session->setCamera(m_camera.get());
    m_session->setVideoSink(&m_sink);
    m_camera->start();
    return true;
}

} // namespace

PART_MAKER(VideoSource) {
    // Qt would take another one, whose codecs may be missing.
    if (qEnvironmentVariableIsEmpty("QT_MEDIA_BACKEND"))
        qputenv("QT_MEDIA_BACKEND", "ffmpeg");
    return new QtVideo;
}

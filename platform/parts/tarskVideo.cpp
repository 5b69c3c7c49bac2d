#include "platform/parts/VideoSource.h"
#include "platform/parts/part.h"

#include <QCamera>
#include <QCameraDevice>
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
    QStringList cameras() override;
    bool showCamera(int number, QSize wanted) override;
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

QStringList QtVideo::cameras() {
    QStringList names;
    for (const QCameraDevice &camera : QMediaDevices::videoInputs())
        names << camera.description() + u' ' + QString::fromUtf8(camera.id());
    return names;
}

// Anything is nearer than what is smaller than wanted.
QCameraFormat formatFor(const QCameraDevice &camera, QSize wanted) {
    const auto distance = [&](const QCameraFormat &format) {
        const QSize size = format.resolution();
        const bool isSmaller = size.width() < wanted.width() || size.height() < wanted.height();
        const int difference = std::abs(size.width() * size.height() - wanted.width() * wanted.height());
        return std::pair(isSmaller, difference);
    };
    const auto formats = camera.videoFormats();
    const auto nearest = std::min_element(formats.begin(), formats.end(), [&](const auto &a, const auto &b) {
        return distance(a) < distance(b);
    });
    return nearest == formats.end() ? QCameraFormat() : *nearest;
}

bool QtVideo::showCamera(int number, QSize wanted) {
    stop();
    const auto cameras = QMediaDevices::videoInputs();
    if (number < 0 || number >= cameras.size())
        return false;
    m_camera = std::make_unique<QCamera>(cameras[number]);
    if (const QCameraFormat format = formatFor(cameras[number], wanted);
        !wanted.isEmpty() && !format.isNull())
        m_camera->setCameraFormat(format);
    QObject::connect(m_camera.get(), &QCamera::errorOccurred,
                     [this](QCamera::Error, const QString &reason) { failed(reason); });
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

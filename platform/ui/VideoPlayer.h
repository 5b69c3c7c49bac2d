// Plays a video file again and again, or shows what a camera sees, inside a picture box. Whatever stands
// above the box stays there.
#pragma once
#include "platform/ui/PictureBox.h"

class QCamera;
class QMediaCaptureSession;
class QMediaPlayer;
class QVideoSink;

namespace ui {

class VideoPlayer : public QObject {
    Q_OBJECT
public:
    explicit VideoPlayer(PictureBox *place);
    ~VideoPlayer() override;

    // From a second on; from the last one when the video is shorter.
    void play(const QString &file, qint64 fromSecond);
    // By its place in the system's list. False when there is none.
    bool showCamera(int number);
    void stop();

signals:
    void failed(const QString &reason);

private:
    void draw(const QImage &frame);

    PictureBox *m_place;
    std::unique_ptr<QVideoSink> m_sink;
    std::unique_ptr<QMediaPlayer> m_player;
    std::unique_ptr<QCamera> m_camera;
    std::unique_ptr<QMediaCaptureSession> m_session;
};

} // namespace ui

// Plays a video file again and again, or shows what a camera sees, inside a picture box. Whatever stands
// above the box stays there.
#pragma once
#include "platform/ui/PictureBox.h"

class VideoSource;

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

    // Where a picture of that size stands: as large as it fits, in the middle.
    static QRectF fitted(QSize picture, QSize place);

signals:
    void failed(const QString &reason);

private:
    void draw(const QImage &frame);

    PictureBox *m_place;
    QString m_error; // why there is no source
    std::unique_ptr<VideoSource> m_source;
};

} // namespace ui

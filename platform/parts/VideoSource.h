// What plays videos and reads cameras for ui::VideoPlayer, in a part of its own.
#pragma once
#include <QImage>
#include <QStringList>
#include <functional>

class VideoSource {
public:
    static constexpr char part[] = "tarskVideo";
    virtual ~VideoSource() = default;

    // Again and again; the first time from a second on, or from the last one of a shorter video.
    virtual void play(const QString &file, qint64 fromSecond) = 0;
    // With their devices, which tell two of a kind apart.
    virtual QStringList cameras() = 0;
    // By its place in that list, at the size that comes nearest to the wanted one. False when there is none.
    virtual bool showCamera(int number, QSize wanted = {}) = 0;
    virtual void stop() = 0;

    std::function<void(const QImage &image)> seen;
    std::function<void(const QString &reason)> failed;
};

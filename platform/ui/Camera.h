// A camera of this computer. Picture files in the folder `cameras` of the client folder are cameras, too:
// they come after the real ones and are read anew for each picture.
#pragma once
#include <QImage>
#include <QObject>
#include <QSize>
#include <QStringList>
#include <memory>

class VideoSource;

namespace ui {

class Camera : public QObject {
    Q_OBJECT
public:
    explicit Camera(QObject *parent = nullptr);
    ~Camera() override;

    // The number of a camera is its place in this list.
    static QStringList names();

    // At the size that comes nearest to the wanted one. False when it can't be connected.
    bool connectTo(int number, QSize wanted = {});
    void close();
    bool isConnected() const { return m_isConnected; }
    // The latest one; null until the first has come.
    QImage picture() const;

signals:
    void seen();
    void failed(const QString &reason);

private:
    std::unique_ptr<VideoSource> m_source;
    QString m_file;
    QImage m_latest;
    bool m_isConnected = false;
};

// A picture as a camera sends it; null when a part of it is missing, which decoders would fill with grey.
QImage wholePicture(const QByteArray &content);
// Puts it in the place of the former one, which others may just be reading. For pictures that are renewed all
// the time: unlike paths::write it doesn't wait for the disk.
bool replacePicture(const QString &file, const QByteArray &content);

} // namespace ui

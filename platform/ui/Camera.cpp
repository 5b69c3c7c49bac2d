/*
 * Shows pictures from a video source or from picture files under one numbering: the real cameras
 * come first, then the files in the order of their names. connectTo() turns a number into one of
 * the two kinds, and picture() then returns the latest frame that came in or reads the file again.
 * A filled m_file marks the second kind, so close() clears it before each new connection. The free
 * functions below turn away pictures that are cut off and exchange a picture file in one step.
 */
#include "platform/ui/Camera.h"
#include "platform/parts/VideoSource.h"
#include "platform/parts/part.h"
#include "platform/paths.h"

#include <QDir>
#include <QImageReader>
#include <QtEndian>
#include <filesystem>

namespace ui {

namespace {

QDir pictureFolder() {
    return QDir(paths::clientPlace() + QStringLiteral("/cameras"));
}

// The order must be the same for each call, since names() and connectTo() both count in this list.
// A file that is added or removed in between shifts the numbers after it.
QStringList pictureFiles() {
    return pictureFolder().entryList(
        {QStringLiteral("*.jpg"), QStringLiteral("*.jpeg"), QStringLiteral("*.png"), QStringLiteral("*.bmp")},
        QDir::Files, QDir::Name | QDir::IgnoreCase);
}

QStringList realCameras() {
    QString error;
    const auto source = parts::make<VideoSource>(error);
    return source ? source->cameras() : QStringList();
}

} // namespace

Camera::Camera(QObject *parent) : QObject(parent) {}

Camera::~Camera() = default;

QStringList Camera::names() {
    return realCameras() + pictureFiles();
}

bool Camera::connectTo(int number, QSize wanted) {
    close();
    QString error;
    m_source = parts::make<VideoSource>(error);
    const int real = m_source ? int(m_source->cameras().size()) : 0;
    if (number < real && m_source) {
        // The frame is stored before the signal goes out, so a slot that calls picture() already
        // gets the new one.
        m_source->seen = [this](const QImage &image) {
            m_latest = image;
            emit seen();
        };
        m_source->failed = [this](const QString &reason) { emit failed(reason); };
        m_isConnected = m_source->showCamera(number, wanted);
        return m_isConnected;
    }
    m_source.reset();
    // With two real cameras, number 3 is file 1, the second one. A number beyond the last file
    // gives an empty name, and so false.
    const QString name = pictureFiles().value(number - real);
    if (name.isEmpty())
        return false;
    m_file = pictureFolder().filePath(name);
    // This only checks that the beginning looks like a known format; the pixels are decoded in
    // picture().
    m_isConnected = QImageReader(m_file).canRead();
    return m_isConnected;
}

void Camera::close() {
    m_source.reset();
    m_file.clear();
    m_latest = {};
    m_isConnected = false;
}

QImage Camera::picture() const {
    QFile file(m_file);
    return m_file.isEmpty()                 ? m_latest
           : file.open(QIODevice::ReadOnly) ? wholePicture(file.readAll())
                                            : QImage();
}

// What follows the picture itself doesn't count.
static bool isWholeJpeg(const QByteArray &content) {
    // An embedded preview has an end mark of its own, so the last end must lie behind the last
    // begin of pixels. With neither mark found, both places are -1 and the picture counts as cut
    // off.
    static const QByteArray beginOfPixels("\xFF\xDA"), end("\xFF\xD9");
    return content.lastIndexOf(end) > content.lastIndexOf(beginOfPixels);
}

static bool isWholeBitmap(const QByteArray &content) {
    // The file states its own length in four bytes from byte 2. The check against the header comes
    // first, so that these bytes exist when they are read.
    constexpr int sizePlace = 2, header = 14;
    return content.size() > header &&
           content.size() >= qFromLittleEndian<quint32>(content.constData() + sizePlace);
}

QImage wholePicture(const QByteArray &content) {
    // Formats other than these two go to the decoder unchecked.
    if ((content.startsWith("\xFF\xD8") && !isWholeJpeg(content)) ||
        (content.startsWith("BM") && !isWholeBitmap(content)))
        return {};
    return QImage::fromData(content);
}

bool replacePicture(const QString &file, const QByteArray &content) {
    const QString fresh = file + QStringLiteral(".new");
    QFile written(fresh);
    std::error_code refused;
    // write() may only fill a buffer, so a full disk can show as late as flush(). Until the rename
    // the former picture is untouched, and after a failure only the new file is removed.
    if (written.open(QIODevice::WriteOnly) && written.write(content) == content.size() && written.flush()) {
        written.close();
        std::filesystem::rename(fresh.toStdString(), file.toStdString(), refused);
        if (!refused)
            return true;
    }
    written.remove();
    return false;
}

} // namespace ui

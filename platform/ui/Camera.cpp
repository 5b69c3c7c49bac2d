#include "platform/ui/Camera.h"
#include "platform/parts/VideoSource.h"
#include "platform/parts/part.h"
#include "platform/paths.h"

#include <QDir>
#include <QImageReader>

namespace ui {

namespace {

QDir pictureFolder() {
    return QDir(paths::clientPlace() + QStringLiteral("/cameras"));
}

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
        m_source->seen = [this](const QImage &image) {
            m_latest = image;
            emit seen();
        };
        m_source->failed = [this](const QString &reason) { emit failed(reason); };
        m_isConnected = m_source->showCamera(number, wanted);
        return m_isConnected;
    }
    m_source.reset();
    const QString name = pictureFiles().value(number - real);
    if (name.isEmpty())
        return false;
    m_file = pictureFolder().filePath(name);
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
    return m_file.isEmpty() ? m_latest : QImage(m_file);
}

} // namespace ui

#include "graphics/PictureLoader.h"

#include "core/system/upload.h"

#include <QBuffer>
#include <QImageReader>

PictureLoader::PictureLoader(QObject *parent) : QObject(parent) {
    constexpr int milliseconds = 20;
    m_look.setInterval(milliseconds);
    connect(&m_look, &QTimer::timeout, this, &PictureLoader::look);
}

const QPixmap *PictureLoader::find(const QString &name) {
    if (const auto known = m_pictures.constFind(name); known != m_pictures.constEnd())
        return &*known;
    if (name != m_coming) {
        m_waiting.removeAll(name);
        m_waiting << name;
        fetchNext();
    }
    return nullptr;
}

void PictureLoader::clear() {
    m_pictures.clear();
    m_waiting.clear();
    m_coming.clear();
    m_get.abort();
    m_look.stop();
}

void PictureLoader::retryMissing() {
    m_pictures.removeIf([](const auto &picture) { return picture.value().isNull(); });
}

void PictureLoader::fetchNext() {
    if (!m_coming.isEmpty() || m_waiting.isEmpty())
        return;
    m_coming = m_waiting.takeLast();
    m_get.send(modMain::ImageAddress(m_coming));
    m_look.start();
}

void PictureLoader::look() {
    if (m_get.state() != http::BackgroundGet::Complete)
        return;
    m_look.stop();
    QPixmap picture;
    constexpr int found = 200;
    if (m_get.status() == found) {
        QByteArray body = m_get.body();
        QBuffer buffer(&body);
        QImageReader reader(&buffer);
        reader.setAutoTransform(true);
        picture = QPixmap::fromImage(reader.read());
    }
    const QString name = std::exchange(m_coming, {});
    m_pictures.insert(name, picture);
    fetchNext();
    emit arrived(name);
}

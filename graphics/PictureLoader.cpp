/*
 * Keeps a queue with one request at a time: find() puts a name at its end, fetchNext() sends the
 * last one, and a timer has look() check for the answer, store it, start the next request and tell
 * the listeners. Pictures come from the disk first and are replaced when the server answers.
 */
#include "graphics/PictureLoader.h"

#include "core/system/upload.h"
#include "platform/ui/PictureBox.h"

#include <QBuffer>
#include <QImageReader>
#include <QSaveFile>

PictureLoader::PictureLoader(QObject *parent) : QObject(parent) {
    constexpr int milliseconds = 20;
    m_look.setInterval(milliseconds);
    connect(&m_look, &QTimer::timeout, this, &PictureLoader::look);
}

const QPixmap *PictureLoader::find(const QString &name) {
    auto picture = m_pictures.constFind(name);
    const bool isNew = picture == m_pictures.cend();
    if (isNew)
        picture = m_pictures.insert(name, ui::loadPixmap(modMain::ImageFile(name)));
    // A name still waiting moves to the end and so comes next; one already answered isn't asked
    // for again.
    if (m_waiting.removeOne(name) || isNew) {
        m_waiting << name;
        fetchNext();
    }
    const bool isComing = name == m_coming || m_waiting.contains(name);
    // The pointer leads into the hash, so use it before the hash changes.
    return isComing && picture->isNull() ? nullptr : &*picture;
}

void PictureLoader::clear() {
    m_pictures.clear();
    m_waiting.clear();
    m_missing.clear();
    m_coming.clear();
    m_get.abort();
    m_look.stop();
}

void PictureLoader::retryMissing() {
    // They go to the front, behind all that is waiting now.
    m_waiting = std::exchange(m_missing, {}) + m_waiting;
    fetchNext();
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
    constexpr int found = 200, none = 404;
    // Emptied here, as fetchNext() does nothing while a name is coming.
    const QString name = std::exchange(m_coming, {});
    if (m_get.status() == found) {
        QByteArray body = m_get.body();
        QBuffer buffer(&body);
        QImageReader reader(&buffer);
        reader.setAutoTransform(true);
        m_pictures.insert(name, QPixmap::fromImage(reader.read()));
        if (QSaveFile file(modMain::ImageFile(name)); file.open(QIODevice::WriteOnly)) {
            file.write(body);
            file.commit();
        }
    } else {
        m_missing << name;
        // Only a clear "none" removes the old picture; after other failures it stays.
        if (m_get.status() == none)
            m_pictures.insert(name, {});
    }
    fetchNext();
    emit arrived(name);
}

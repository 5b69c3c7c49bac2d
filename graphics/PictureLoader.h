// Fetches pictures of records from the web server while the windows go on, each one once. Until the server
// answers, and while it is away, the one that came last time is there:
//     const QPixmap *picture = m_pictures.find(name); // nullptr: it is on its way, and `arrived` tells
#pragma once
#include "platform/http.h"

#include <QHash>
#include <QPixmap>
#include <QTimer>

class PictureLoader : public QObject {
    Q_OBJECT
public:
    explicit PictureLoader(QObject *parent = nullptr);

    // By its stored name (JoinKeyParts); null: there is none. What is asked for last is fetched first.
    const QPixmap *find(const QString &name);
    void clear();        // they may be others now
    void retryMissing(); // also what the server didn't answer for

signals:
    void arrived(const QString &name);

private:
    void fetchNext();
    void look();

    QHash<QString, QPixmap> m_pictures;
    QStringList m_waiting; // the next one at the end
    QStringList m_missing;
    QString m_coming;
    http::BackgroundGet m_get;
    QTimer m_look;
};

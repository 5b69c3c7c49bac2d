// Reads the log a piece at a time, from the oldest row on, so that a million rows hold up nobody.
#pragma once
#include <QSet>
#include <QString>
#include <QVariant>

#include <vector>

namespace console {

struct LogRow {
    qint64 id = 0;
    QString host;
    int pid = 0;
    QString device;
    QString procedure;
    QString stamp;
    int type = 0;
    QString text;
};

// Empty: whatever stands there. In texts "%" stands for anything.
struct LogFilter {
    QString from;  // stamp
    QString until; // the first one that is not meant any more
    QString device;
    QString procedure;
    QString text;
    int level = 0; // as listed: normal, high detail, very high detail, warnings, errors; -1: what is wrong
};

class LogSearch {
public:
    explicit LogSearch(const LogFilter &filter);

    // The rows of the next piece, often none. Throws when the database doesn't answer.
    std::vector<LogRow> next();
    bool isAtEnd() const { return m_isAtEnd; }

private:
    struct Place {
        QString stamp;
        qint64 id = 0;
    };
    std::optional<Place> endOfPiece() const;
    QString shared(const QString &text);

    QString m_conditions;
    QVariantList m_values;
    QString m_until;
    Place m_after; // the last row that was looked at
    bool m_isAtEnd = false;
    QSet<QString> m_names; // of hosts, devices and procedures: kept once
};

} // namespace console

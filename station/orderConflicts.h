// Terminals that were off line may have changed the status of orders that somebody else has changed
// meanwhile. What was entered last holds, and whoever is overruled reads so.
#pragma once
#include "core/common/Change.h"

#include <QStringList>

class OrderConflicts {
public:
    // After the change was carried out.
    void note(const Change &change, const QString &terminal);
    // An on-line terminal has made it before: an off-line one that started another order since couldn't know.
    void noteLate(const Change &change);
    // The persons who have something to read.
    QStringList settle();

private:
    struct Entry {
        QString period; // Scst.Id
        QString terminal;
        bool isNew = true;
    };
    QList<Entry> m_entries;
    QStringList m_late; // Scst.Id
};

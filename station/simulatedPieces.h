// What simulated machines make (table TSPR). It counts since the last record of its kind: what can't be
// stored now, or was made just before the station ended, is stored with the next ones. What people correct or
// delete meanwhile isn't made once more.
#pragma once
#include "data/machine/Mach.h"

#include <QRandomGenerator>

// The same for the same machine and moment.
inline QRandomGenerator chanceOf(const QString &machine, const QString &stamp) {
    quint32 seed = 17;
    for (const QChar c : machine + stamp)
        seed = seed * 31 + c.unicode();
    return QRandomGenerator(seed);
}

namespace simulatedPieces {

// The station starts: before, nothing was made but for what it had still to record.
void begin(const QDateTime &now);

// People record what the others make.
bool areCounted(const Mach &machine);
// Up to that moment: 0 good, 1 scrap, 2 rework. False: there are none.
bool record(const Mach &machine, int slot, const QDateTime &now);
// Is all recorded that was made until that moment?
bool areCountedUntil(const QString &machine, const QString &stamp);
// All of them; an order that is complete makes way for the next one.
bool recordAll(const Mach &machine, const QDateTime &now);

} // namespace simulatedPieces

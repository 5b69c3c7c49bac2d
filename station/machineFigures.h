// What a machine made, and how well it worked, in any time.
#pragma once
#include "data/machine/Mach.h"
#include "data/record/Tstu.h"

namespace machineFigures {

// The factors are fractions.
struct Figures {
    double base = 0; // seconds that count
    double availability = 0;
    double operativeAvailability = 0;
    double performance = 0;
    double quality = 0;
    int failures = 0;
    double failureSeconds = 0;
    double pieces = 0;         // all that were made; scrap and rework were recorded as good before
    double goodPieces = 0;     // what is still good of them, as orders count it
    double possiblePieces = 0; // in the time that counts
    double speed = 0;          // pieces in an hour of production

    double oee() const { return availability * performance * quality; }
};

struct Record {
    QDateTime when;
    double quantity = 0;
    QString product;
    bool isGood = false;
    double secondsPerPiece = 0; // by the standard that the product had then; 0: not asked for
};
// In the order of their time. From and to are stamps.
QList<Record> records(const QString &machine, const QString &from, const QString &to = {});
QList<Record> records(const Mach &machine, const QString &from, const QString &to = {}); // with standards

struct Standard {
    explicit Standard(const Mach &machine); // of the present product
    double cycleT = 0;                      // seconds for
    double cycleQ = 0;                      // so many pieces
    double piecesIn(double seconds) const { return cycleT > 0 ? seconds * cycleQ / cycleT : 0; }
};
// What the machine could have made, with the standards of what it made then.
double possibleIn(const Mach &machine, const QList<Record> &records, const QDateTime &begin,
                  const QDateTime &end);

// types: of the time usages. The periods and records may reach further than the time. Quantities belong to
// the moment of their record, as in all lists.
Figures of(const Mach &machine, const QList<Tstu> &periods, const QHash<QString, int> &types,
           const QList<Record> &records, const QDateTime &begin, const QDateTime &end);

} // namespace machineFigures

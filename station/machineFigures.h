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
    double pieces = 0;
    double goodPieces = 0;

    double oee() const { return availability * performance * quality; }
};

struct Record {
    QDateTime when;
    double quantity = 0;
    QString product;
    bool isGood = false;
};
QList<Record> records(const QString &machine, const QString &from, const QString &to = {}); // stamps

// A record stands for the time since the one before: what of it was made in that time.
double piecesIn(const Record &record, const QDateTime &begin, const QDateTime &end);

struct Standard {
    explicit Standard(const Mach &machine); // of the present product
    double cycleT = 0;                      // seconds for
    double cycleQ = 0;                      // so many pieces
    double piecesIn(double seconds) const { return cycleT > 0 ? seconds * cycleQ / cycleT : 0; }
};

// types: of the time usages. The periods and records may reach further than the time.
Figures of(const Mach &machine, const QList<Tstu> &periods, const QHash<QString, int> &types,
           const QList<Record> &records, const QDateTime &begin, const QDateTime &end);

} // namespace machineFigures

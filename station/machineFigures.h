// What a machine made, and how well it worked, in any time.
#pragma once
#include "data/machine/Mach.h"
#include "data/record/Tstu.h"

namespace machineFigures {

// What can be added up, also over several times.
struct Sums {
    std::array<double, 5> seconds = {}; // by type of the time usage
    int failures = 0;
    double made = 0;           // good pieces, as far as they were made in that time
    double secondsNeeded = 0;  // for these, by their standards
    double pieces = 0;         // all that were recorded; scrap and rework were recorded as good before
    double goodPieces = 0;     // what is still good of them, as orders count it
    double possiblePieces = 0; // in the time for which they stand, and while the machine stood
    double expectedPieces = 0; // of them, by the limits of the products
    // Failures at the borders of the time: the same one may go on there.
    QString failureBefore;
    QString failureAfter;

    Sums &operator+=(const Sums &next); // what followed
};

// The factors are fractions.
struct Figures {
    Figures() = default;
    explicit Figures(const Sums &sums);

    double base = 0;          // seconds that count
    double operativeBase = 0; // of them without line stops
    double availability = 0;
    double operativeAvailability = 0;
    double performance = 0;
    double quality = 0;
    int failures = 0;
    double failureSeconds = 0;
    double pieces = 0;
    double goodPieces = 0;
    double possiblePieces = 0;
    double expectedPieces = 0; // 0: not asked for
    double speed = 0;          // pieces in an hour of production

    double oee() const { return availability * performance * quality; }
    double production() const { return base * availability; } // seconds
};
// Of machines together: what each of them made in its time counts, so that the product is the area's, too.
Figures together(const QList<Figures> &machines);

struct Record {
    QDateTime when;
    double quantity = 0;
    QString product;
    QString order; // its number, in capitals
    QString id;
    bool isGood = false;
    double secondsPerPiece = 0; // 0: not asked for
    double expected = 0;        // which part of what is possible; 0: not asked for
    // An order begins with a record of none.
    bool hasGoodPieces() const { return isGood && quantity != 0; }
    // Good pieces were made between these seconds of the machine's production clock.
    double begun = 0;
    double done = 0;
    double sinceLast = 0; // seconds in production since the good pieces before
};

// With its state, and the cycle of what it makes now: that of its order goes before the standard.
bool load(const QString &id, Mach &machine);
// Of the product on the machine, or else its own.
Targets targetsOf(const Mach &machine, const QString &product);

// Both in the order of their time, also from history. From and to are stamps. The next good records after the
// time belong to them, too: they tell what was made at its end.
QList<Tstu> periods(const QString &machine, const QString &from, const QString &to);
QList<Record> records(const QString &machine, const QString &from, const QString &to = {});
// Adds what is expected of each product on the machine.
void expect(const Mach &machine, QList<Record> &records);

struct Standard {
    explicit Standard(const Mach &machine); // of the present product
    double cycleT = 0;                      // seconds for
    double cycleQ = 0;                      // so many pieces
};

// Goes while the machine produces, and stands while it doesn't.
class ProductionClock {
public:
    ProductionClock() = default;
    ProductionClock(const QList<Tstu> &periods, const QHash<QString, int> &types);
    double at(const QDateTime &moment) const; // seconds

private:
    struct Run {
        QDateTime begin;
        QDateTime end; // none: it goes on
        double before = 0;
    };
    QList<Run> m_runs;
};

// What one machine has recorded in a time: tells the figures of any part of it. Quantities belong to the
// moment of their record, as in all lists.
struct Recorded {
    Recorded() = default;
    Recorded(const Mach &machine, const QHash<QString, int> &types, const QDateTime &from,
             const QDateTime &to);

    Sums sums(const QDateTime &begin, const QDateTime &end) const;
    Figures figures(const QDateTime &begin, const QDateTime &end) const { return Figures(sums(begin, end)); }
    // The records of the time itself.
    QList<Record> made() const;

    QHash<QString, int> types; // of the time usages
    QList<Tstu> periods;
    // With the seconds that each good piece may take: by its order, or by the standard that the product had
    // in the state of that moment, or else by the machine. A standard's formula goes before them. What the
    // machine makes now stands behind all, as if it were recorded one day, and the last ones once more.
    QList<Record> records;
    ProductionClock clock;
    QDateTime until;
    double nextWithin = 0; // seconds in production: a later record is late
    double lateFrom = 0;   // since that second of the clock the next record is
};

} // namespace machineFigures

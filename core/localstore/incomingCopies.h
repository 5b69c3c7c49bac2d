// While somebody hands tables over to this terminal, they grow in a folder of their own. They take the places
// of the local copies together, when the last record is there: a terminal that loses its network or its power
// in between goes on with the copies that it had.
#pragma once
#include <QString>

namespace incomingCopies {

// Both take the stamp of the message that tells of it. What was handed over before and never came to its end
// is dropped.
void begin(const QString &stamp);
// The last record is there. Does nothing for the end of an earlier one, which a broken exchange brings again.
void finish(const QString &stamp);
// After a start: goes on with a finish() that was cut off.
void resume();

// Is that table among the growing ones?
bool has(const QString &table);
// Leads a change into the growing tables, as long as it lives.
class Target {
public:
    // Empties: the change begins the table anew. Otherwise it needs the records that the copy has.
    Target(const QString &table, bool empties);
    ~Target();
    Target(const Target &) = delete;
    Target &operator=(const Target &) = delete;
};
// Where the files of the change at hand stand; empty: at their usual place.
QString folder();

} // namespace incomingCopies

// What several have recorded on one machine fits together, whoever was away meanwhile: its periods touch each
// other, issues of one consumption don't overlap, each clock-in lists everybody who is there, and who works
// on one machine at a time has left it for the next one. A terminal that works on copies gives what stands
// beside its own records values that were right when it was away; and copies hear of others' changes after
// the database.
#pragma once
#include "core/common/Change.h"

#include <map>
#include <set>
#include <vector>

namespace timeLine {

// What the messages of one transaction have changed.
class Touched {
public:
    // Before the change is carried out: afterwards nobody knows where a record was. Holds the time line when
    // the station is the one who writes.
    void note(const Change &change, bool writes, const QString &terminal);
    // Mends what stands around those places. Terminals with copies get the ends of periods that count, also
    // where the database is right already.
    void mend(bool haveCopies) const;

private:
    // Stamps by machine, table, and the condition for what belongs together there.
    std::map<std::tuple<QString, QString, QString>, std::set<QString>> m_places;
    struct Arrival {
        QString person;
        QString place; // machine and stamp
        bool isOwn;    // nobody else has placed them there
        QString terminal;
    };
    std::vector<Arrival> m_arrivals;
};

// Ends what is open before the stamp where the next period begins.
void closeOpen(const QString &machine, const QString &stamp);

} // namespace timeLine

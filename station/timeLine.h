// The periods of a machine touch each other, whoever has recorded them. A terminal that works on copies gives
// neighbours ends that were right when it was away; and copies hear of others' changes after the database.
#pragma once
#include <QString>
#include <set>

namespace timeLine {

// What the messages of one transaction have changed.
class Touched {
public:
    // Before the change is carried out: afterwards nobody knows where a period was. Holds the time line when
    // the station is the one who writes.
    void note(const QString &change, bool writes);
    // Lets the periods around those places meet. Terminals with copies get the ends that count, also where
    // the database is right already.
    void mend(bool haveCopies) const;

private:
    std::set<std::pair<QString, QString>> m_places; // machine and stamp
};

// Ends what is open before the stamp where the next period begins.
void closeOpen(const QString &machine, const QString &stamp);

} // namespace timeLine

// What a session brings along of the program's state. Only Session changes it.
#pragma once
#include <QString>

class EDB;

// nullptr: the program's own. Both answer with the one before.
EDB *exchangeDatabase(EDB *other);

// Why nothing may be changed in its database, nor logged there; empty: it may.
const QString *exchangeRefusal(const QString *other);
QString refusalOfChanges();
constexpr int readOnlyServer = 1290; // the database's number of that error

namespace VarnekLogWin {

// What no database has taken yet.
struct WaitingText {
    QString text;
    QString company;        // no other one may read it
    qint64 nextAttempt = 0; // no connection of its own before this tick count
};
WaitingText *exchangeWaitingText(WaitingText *other);

} // namespace VarnekLogWin

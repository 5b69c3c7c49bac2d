// Hands shared tables to terminals that work on copies of them.
#pragma once
#include <QStringList>

namespace TableFeed {

// What to send: an entry of the synchronisation window, and the period for recorded data.
struct Request {
    int group = 0;
    QString from; // empty: everything
    QString to;
    bool deleteFirst = false;
};
// The messages wait for the terminals. Throws when they can't be stored.
void send(const QStringList &terminals, const Request &request);

} // namespace TableFeed

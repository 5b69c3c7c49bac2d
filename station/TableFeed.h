// Hands shared tables to terminals that work on copies of them.
#pragma once
#include <QStringList>

namespace TableFeed {

// What a synchronisation window asks for: one of its entries, and the period for recorded data.
struct Request {
    int group = 0;
    QString from; // empty: everything
    QString to;
    bool deleteFirst = false;
};
// The messages wait for the terminals. Throws when they can't be stored.
void send(const QStringList &terminals, const Request &request);

// Sends a terminal the tables in which its copies differ from the shared database. The sums are what it says
// about them; a missing one counts as different.
void update(const QString &terminal, const QString &from, const QString &to, const QStringList &sums);

// Sends them all copies whole. Also what was recorded long ago, or is planned for next month, may have
// changed.
void renew(const QStringList &terminals, bool withRecords = true);

// Changes that put every row of the table in place.
QStringList rows(const QString &table);

} // namespace TableFeed

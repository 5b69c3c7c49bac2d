// Ready-made dashboards of machines, and those of persons.
#pragma once
#include <QStringList>

namespace dashboards {

struct Request {
    QString language; // of the texts on it
    QString person;   // whose it will be
    QString area;
    QString machine;
    QString panel;         // terminal whose settings the panel with data follows
    QStringList terminals; // that show it
};

// Four reports of what the machine does and did. It takes the place of the person's former one for the
// machine. False: there is no such machine. Throws when the server refuses, and belongs into a transaction.
bool create(const Request &request);

enum Copied { Nothing, WithoutPrivateReports, Everything };
// A person gets the dashboards of another one in place of the own ones. Reports that are the other one's
// alone stay there. Throws as well.
Copied copy(const QString &from, const QString &to);

} // namespace dashboards

namespace modCentralWin {

// The same in a transaction of its own, noted in the log.
bool Dashboard_Create_For_Process(const dashboards::Request &request, QString &error);

// The favourite with this address, whatever its period begins with; else a new one for the machine, whose id
// follows the last one. The address has a place for the id of its own. -1 when there is none, and the log
// tells why.
int Favourite_Select_Or_Create(const QString &address, const QString &title, int period,
                               const QString &machine, int &lastId);
// 0 for an empty table.
int MaxColumnValue(const QString &column, const QString &table);

} // namespace modCentralWin

// Ready-made dashboards of machines.
#pragma once
#include <QStringList>

namespace dashboards {

// A dashboard with what the machine does, for these terminals. It takes the place of the person's former one
// for the machine. False: there is no such machine.
bool create(const QString &person, const QString &area, const QString &machine, const QStringList &terminals);

} // namespace dashboards

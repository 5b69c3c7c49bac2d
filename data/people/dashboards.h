// Ready-made dashboards of machines.
#pragma once
#include "core/common/ChangeRecord.h"

#include <functional>

namespace dashboards {

// Writes one change, or throws: who makes the dashboard knows who else has to hear of it.
using Write = std::function<void(const ChangeRecord &change)>;

// A dashboard with what the machine does, for these terminals. It takes the place of the person's former one
// for the machine. False: there is no such machine. Belongs into a transaction.
bool create(const QString &person, const QString &area, const QString &machine, const QStringList &terminals,
            const Write &write);

} // namespace dashboards

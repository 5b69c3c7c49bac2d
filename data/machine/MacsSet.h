// The states of many machines.
#pragma once
#include "data/machine/Macs.h"

namespace MacsSet {

inline QList<Macs> LoadByIds(const QStringList &machines) {
    return record::load<Macs>(
        {.table = QStringLiteral("Macs"), .where = QStringLiteral("Id IN (") + sqlTextList(machines) + u')'});
}

} // namespace MacsSet

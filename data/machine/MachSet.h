// Sets of machines, read in a few queries however many they are.
#pragma once
#include "data/machine/Mach.h"

namespace MachSet {

// In the order of machine lists. What isn't loaded, or has no row, stays empty.
QList<Mach> LoadByIds(const QStringList &ids, bool loadOee, bool loadState);

// A choice of machines: three lists that go together.
struct Assignment {
    QStringList ids;
    QStringList descriptions;
    QStringList orders; // numbers of the orders that run, where wanted
};
Assignment LoadForAssignment(const QString &line, bool withOrders);

} // namespace MachSet

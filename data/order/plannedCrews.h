// Who is planned to come for work orders, and to leave when they end (table TsPF).
#pragma once
#include "data/order/sche.h"

namespace plannedCrews {

struct Crew { // ids of the planned records
    QStringList coming;
    QStringList leaving;
    QString arrival; // when the last of them comes
};
// By order, upper case, as long as all of these orders stand where they are stored: who comes at its planned
// start, or at the real one when they were planned while it was at work. Where one that doesn't move begins
// at the same moment, the persons stay with it; else they go with the first.
QHash<QString, Crew> of(const QStringList &orders, const QStringList &moving);
// They come when and where the order is made now, and leave at its new end.
bool move(const Crew &crew, const sche &before, const sche &order);
// Only the end has changed: they leave then, unless they come for another order before.
bool stay(const Crew &crew, const sche &order);
// They come no more, unless another order begins there at the same moment.
bool remove(const QStringList &orders);

} // namespace plannedCrews

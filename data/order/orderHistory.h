// When an order began, paused and ended, as somebody corrects it. No other one may have worked at the machine
// then, unless both were started together. Every question throws when it could not be asked.
#pragma once
#include "data/order/Scst.h"
#include "data/order/sche.h"

#include <functional>

namespace orderHistory {

QList<Scst> periodsOf(const QString &order);

// A planner's, that nobody has written yet.
struct Correction {
    sche former;
    sche order;
};
// The periods as they will be.
QList<Scst> corrected(QList<Scst> periods, const Correction &correction);

struct Overlap {
    QString orderId;
    QString since;
};
// What worked at the machine in the time that an order gains. Those that wait count as they will be.
std::optional<Overlap> otherAtWork(const QList<Scst> &before, const QList<Scst> &after,
                                   const QList<Correction> &waiting = {});

// Within a transaction: makes the change, and tests what has become of the order's periods. No other order
// starts there meanwhile. False: it has failed, or an other one is in the way.
bool correct(const QString &order, const std::function<bool()> &change, std::optional<Overlap> &other,
             const QList<Correction> &waiting = {});

} // namespace orderHistory

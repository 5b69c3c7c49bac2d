// What a production adds to work orders. Its own order gets its pieces. Orders that were started together are
// made as one product, which groups theirs (Prod::Group): each gets what comes out for it while it works.
#pragma once
#include "data/order/sche.h"

struct Tspr;

namespace orderQuantities {

using Quantities = QList<sche::Quantity>;

// As the production and its outputs are stored now: for steps of a transaction that changes them.
Quantities of(const Tspr &production, int prodType);
bool add(const Quantities &made, QString &complete); // complete: one that may end now
bool takeAway(const Quantities &made);
bool change(Quantities before, Quantities after, QString &complete); // what stays is left alone
// The central station adds them up instead.
bool countLater(const Quantities &made);
// An order of that number works there from, or until, another one of these moments than before: it shares its
// pieces with others of its number, and with those that were started together with it.
bool countLater(const QString &orderId, const QString &machine, const QString &before, const QString &now);

// What came out for an order while it worked at a machine, from one moment to another (empty: now). It isn't
// in the productions that have the order's number. Throws when it could not be asked.
double outOfGroups(const sche &order, const QString &machine, const QString &from, const QString &to);

} // namespace orderQuantities

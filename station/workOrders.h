// What work orders have from production: their quantities (tables Sche and Scst).
#pragma once
#include <QString>

namespace workOrders {

// Good, scrap and rework of the order. What turned out to be scrap or needs rework was recorded as good
// before.
struct Quantities {
    double good = 0;
    double scrap = 0;
    double rework = 0;
    double stillGood() const { return good - scrap - rework; }
    bool operator==(const Quantities &) const = default;
};
// Adds up what was recorded while the order was worked on, and writes it.
Quantities recompute(const QString &order);
// Terminals that work on copies add to totals that may be old: counts the order anew when one of their
// changes sets a quantity.
void correct(const QString &change);
// When the order leaves the working state at that moment: the terminals ask for its good quantity.
void askForGoodQuantity(const QString &order, int newStatus, const QString &stamp);

} // namespace workOrders

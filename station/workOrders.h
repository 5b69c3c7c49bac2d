// What work orders have from production: their quantities (tables Sche and Scst).
#pragma once
#include "core/common/Change.h"

#include <QSet>
#include <set>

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
// When the order leaves the working state at that moment: the terminals ask for its good quantity.
void askForGoodQuantity(const QString &order, int newStatus, const QString &stamp);

// Terminals that work on copies add to totals that may be old, and to the orders that they know to work.
// The orders that their records and changes concern are counted anew.
class Touched {
public:
    // Before the change is carried out, and after it.
    void note(const Change &change);
    void recount() const;

private:
    QSet<QString> m_orders;                        // whose totals were set
    QSet<QString> m_numbers;                       // Sche.OrderId
    std::set<std::pair<QString, QString>> m_times; // first and last moment at a machine, as in MachDate
};

} // namespace workOrders

// What a machine was producing at a moment.
#pragma once
#include "data/order/productTypes.h"

namespace modMain {

constexpr int AnyPause = 255;

struct ActiveProduction {
    QString Id; // of the production record; empty: there is none
    QString Id_Prod;
    QString PN; // order number
    QString start;
    QString Id_Paused;
    QString Modified;
    quint8 Paused = 0;
    double QT = 0; // not known of what the machine is producing now
};
// The latest record of a product of that type (NoProduct: of any) up to the moment, as far as live records
// reach back. pause: one of the values of Paused; 2 also finds 3.
ActiveProduction GetMachineActiveProduction(const QString &machine, const QString &dateTime,
                                            int prodType = GoodProduct, int pause = AnyPause);

// Has the machine begun another product or order since that moment, or left one? What was asked for before,
// and is entered only now, belongs to that moment: its order has ended, or the machine would go back to it.
bool HasGoneOn(const QString &machine, const QString &since);

} // namespace modMain

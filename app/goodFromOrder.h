// When an order stops, the operator tells how much of what was counted for it is good; the rest becomes scrap
// or rework.
#pragma once
#include "core/ui/Window.h"

namespace modMain {

struct GoodQuestion {
    ui::Form *returnTo = nullptr;
    QString stamp; // when the order worked
    QString order; // id
    QString machine;
    QString product;
    QString orderId;
    bool atShiftEnd = false; // what is missing is recorded there
};
// True: the quantity is settled. With atShiftEnd periodEnd becomes the end of the shift. The question comes
// once: a further press while it waits is lost.
bool RequireGoodFromOrderAndInsertBadProduction(const GoodQuestion &question, QString &periodEnd,
                                                bool &cancelled);

// What can be recorded for a product on a machine, added up: 1 scrap, 2 rework.
int GetScrapReworkKinds(const QString &machine, const QString &product);

} // namespace modMain

#include "production/onePiece.h"

#include "core/system/PlantChanges.h"
#include "data/order/Prod.h"
#include "data/order/orderOfPieces.h"
#include "data/people/responsible.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"

using namespace Qt::StringLiterals;

static QStringList ofOne(const Calcs &calculation) {
    QStringList quantities;
    for (const double value : VariablesFor(1, calculation))
        quantities << VarnekUtiCommon::FieldToText(value);
    return quantities;
}

StoredProduction recordOnePiece(const QString &machine) {
    ProductionPlace place;
    if (!place.machine.GetRecord(machine) || !modMain::GetShiftPeriod(machine, place.from, place.to))
        return {};
    place.calculation.GetRecord(place.machine.Id_Calc);
    const QString now = modMain::PresentStamp(machine);
    try {
        QString product = modMain::GetMachineActiveProduction(machine, now).Id_Prod;
        const orderOfPieces::Found order = orderOfPieces::find({machine, place.needsOrder(), product, now});
        const bool isGrouper = !product.isEmpty() && product == Prod::GetGrouper(machine, u"0"_s, now);
        if (place.needsOrder() && !isGrouper && !order.Id_Prod.isEmpty())
            product = order.Id_Prod;
        const ProductionEntries entries{.product = product,
                                        .prodType = modMain::GetProdType(product),
                                        .orderId = order.OrderId,
                                        .quantities = ofOne(place.calculation)};
        PreparedProduction prepared;
        if (!PrepareProduction(place, entries,
                               {.orderId = order.OrderId,
                                .link = place.needsOrder() ? order.Id : QString(),
                                .isGrouper = isGrouper,
                                .ignoresLink = true,
                                .asksForFields = false},
                               prepared))
            return {};
        prepared.entry.isReported &= Mach::IsLinkedWithErp(machine);
        constexpr bool isAutomatic = true;
        const StoredProduction stored = StoreProduction(prepared.entry, isAutomatic);
        if (stored.isStored)
            emit plantChanges().changed(PlantChanges::Production, machine, stored.stamp);
        return stored;
    } catch (const RunTimeError &failure) {
        tellNoAnswer(failure);
        return {};
    }
}

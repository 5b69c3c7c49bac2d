/*
 * Fills the same structures that a production window would and passes them through
 * PrepareProduction and StoreProduction. The machine, its shift and its calculation are read
 * first, then what it was making at the present stamp, which gives product, order and quantities.
 * An empty result stands for each way of not storing.
 */
#include "production/onePiece.h"

#include "data/people/responsible.h"
#include "data/record/presentStamp.h"

using namespace Qt::StringLiterals;

// The count of 1 is turned into the variables of the machine's calculation, as texts like those
// that are typed.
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
    try {
        const MadeThen made = madeAt(place.machine, modMain::PresentStamp(machine));
        const ProductionEntries entries{.product = made.product,
                                        .prodType = modMain::GetProdType(made.product),
                                        .orderId = made.order.OrderId,
                                        .quantities = ofOne(place.calculation)};
        PreparedProduction prepared;
        if (!PrepareProduction(place, entries,
                               {.made = &made,
                                .orderId = made.order.OrderId,
                                .link = place.needsOrder() ? made.order.Id : QString(),
                                .isGrouper = made.isGrouper,
                                .ignoresLink = true,
                                .asksForFields = false},
                               prepared))
            return {};
        // Can only switch the report off: a machine without a link to the ERP system is never
        // reported, whatever was prepared.
        prepared.entry.isReported &= Mach::IsLinkedWithErp(machine);
        constexpr bool isAutomatic = true;
        return StoreProduction(prepared.entry, isAutomatic);
    } catch (const RunTimeError &failure) {
        // Failures of the reads end here, so callers get an empty result and no exception of this
        // type.
        tellNoAnswer(failure);
        return {};
    }
}

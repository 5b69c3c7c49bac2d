/*
 * Records a production of quantity 0 for a product, which is how a machine changes to it when an
 * order starts. The shift period and the entries are put together first, PrepareProduction
 * completes them, and the entry is stored last. A result is returned only if it was really stored.
 */
#include "scheduling/newProduct.h"

#include "comm/trace.h"
#include "core/lang/VarnekLan.h"
#include "data/people/responsible.h"

using namespace Qt::StringLiterals;

std::optional<StoredProduction> recordNewProduct(const Mach &machine, const QString &product,
                                                 const ProductionRequest &request) {
    ProductionPlace place{.machine = machine, .calculation = {}, .from = {}, .to = {}};
    place.calculation.GetRecord(machine.Id_Calc);
    if (!modMain::GetShiftPeriod(machine.Id, place.from, place.to)) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return {};
    }
    const ProductionEntries entries{.product = product,
                                    .prodType = modMain::GetProdType(product),
                                    .orderId = request.orderId,
                                    .quantities = {u"0"_s, u"0"_s, u"0"_s}};
    PreparedProduction prepared;
    std::optional<StoredProduction> stored;
    // The other orders are stopped between preparing and storing: an operator who leaves the
    // preparation has stopped none, and a failed stop stores nothing.
    if (PrepareProduction(place, entries, request, prepared) &&
        (!request.stopOthers || request.stopOthers())) {
        constexpr bool asksAboutEnd = false; // of an order that only begins
        stored = StoreProduction(prepared.entry, !asksAboutEnd);
        if (!stored->isStored)
            stored.reset();
    }
    VarnekCom::SendTrace(u"ResultChange_GUI"_s, stored ? u"ProdChange succeed"_s : u"ProdChange failed"_s);
    return stored;
}

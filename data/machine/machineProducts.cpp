/*
 * Keeps answers about a machine's products in a list that is searched from the front. Finding
 * gives the place of an answer, through which it can be replaced, and first empties the list when
 * one of the tables behind the answers has changed.
 */
#include "data/machine/machineProducts.h"

#include "core/localstore/VarnecPDB.h"
#include "core/system/sides.h"

using namespace Qt::StringLiterals;

namespace {

struct Entry {
    modGUI_Uti::MachineProductsKey key;
    MachineProducts products;

    // Stamps are compared as text, so they must share one form with the largest unit first. The
    // end is exclusive: at until itself the next standard holds.
    bool holdsAt(const QString &dateTime) const {
        return dateTime >= products.from && (products.until.isEmpty() || dateTime < products.until);
    }
};

QList<Entry> &entries() {
    static sides::Own<QList<Entry>> kept;
    return *kept;
}

} // namespace

std::optional<int> modGUI_Uti::FindMachineProductsEntry(const MachineProductsKey &key,
                                                        const QString &dateTime, MachineProducts &products) {
    static VarnecPDB::Watch tables({u"MTP1"_s, u"MTP2"_s, u"Prod"_s, u"TiUs"_s});
    if (tables.haveChanged())
        ClearMachineProductsCache();
    const QList<Entry> &kept = entries();
    for (int i = 0; i < kept.size(); ++i) {
        if (kept[i].key == key && kept[i].holdsAt(dateTime)) {
            products = kept[i].products;
            return i;
        }
    }
    return {};
}

void modGUI_Uti::AddMachineProductsEntry(const MachineProductsKey &key, const MachineProducts &products) {
    entries().append({key, products});
}

// The index must come from a find after which the list has not been cleared.
void modGUI_Uti::UpdateMachineProductsEntry(int index, const MachineProducts &products) {
    entries()[index].products = products;
}

void modGUI_Uti::ClearMachineProductsCache() {
    entries().clear();
}

int modGUI_Uti::MachineProductsCacheCount() {
    return int(entries().size());
}

/*
 * Hands out one shared signal object, made at the first call.
 */
#include "core/system/PlantChanges.h"

PlantChanges &plantChanges() {
    static PlantChanges changes;
    return changes;
}

// The cells that the rows of movements and of product relations share.
#pragma once
#include "data/record/modIO.h"

namespace movementCells {

QStringList make(const modIO::Material &material);

// Products without a usable equivalence count as they are.
double usedEquivalence(double equivalence);

} // namespace movementCells

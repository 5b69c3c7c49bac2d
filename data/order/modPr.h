// Product relations as materials of one piece, and the rows that show them: those of inputs and outputs
// without the date and the last four columns.
#pragma once
#include "data/order/Prpr.h"
#include "data/record/modIO.h"

namespace modPr {

modIO::Material materialOf(const Prpr &relation);
QString BuildRelationRow(const modIO::Material &relation);

} // namespace modPr

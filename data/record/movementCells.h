// The cells that the rows of movements and of product relations share.
#pragma once
#include "data/record/modIO.h"

namespace movementCells {

constexpr int count = 13;
QStringList make(const tsio &movement, const modIO::RowUnit &unit);
std::optional<modIO::ParsedRow> parse(const QStringList &cells);

// Products without a usable equivalence count as they are.
double usedEquivalence(double equivalence);

// Puts a row before the first one that isn't smaller than its product.
void insertRow(const QString &row, const QString &product, QStringList &rows);

} // namespace movementCells

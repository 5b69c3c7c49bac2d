// Product relations as the rows of grids: those of inputs and outputs without the date and the last four
// columns.
#pragma once
#include "data/order/Prpr.h"
#include "data/record/modIO.h"

namespace modPr {

constexpr int rowCells = 13;
QString BuildRelationRow(const Prpr &relation, const modIO::RowUnit &unit);
std::optional<modIO::ParsedRow> ParseRelationRow(const QString &row); // nothing for a row that is none
QStringList BuildSortedRelationRows(const QList<Prpr> &relations, const QString &language, bool inPercent);

} // namespace modPr

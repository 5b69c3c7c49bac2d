#include "data/order/modPr.h"

#include "data/record/movementCells.h"

QString modPr::BuildRelationRow(const Prpr &relation, const modIO::RowUnit &unit) {
    tsio movement;
    movement.Qt = relation.Qt;
    movement.Target = relation.Qt;
    movement.Id_Prod = relation.Id_Prod2;
    movement.Confirm = relation.Confirm;
    movement.Produce = relation.Produce;
    return movementCells::make(movement, unit).join(u'\t');
}

std::optional<modIO::ParsedRow> modPr::ParseRelationRow(const QString &row) {
    const QStringList cells = row.split(u'\t');
    return cells.size() < rowCells ? std::nullopt : movementCells::parse(cells);
}

QStringList modPr::BuildSortedRelationRows(const QList<Prpr> &relations, const QString &language,
                                           bool inPercent) {
    QStringList rows;
    for (const Prpr &relation : relations) {
        const modIO::RowUnit unit = modIO::unitOf(relation.Id_Prod2, language, inPercent);
        movementCells::insertRow(BuildRelationRow(relation, unit), relation.Id_Prod2, rows);
    }
    return rows;
}

#include "data/record/modIO.h"

#include "core/common/Descriptions.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/localstore/VarnecPDB.h"
#include "data/record/movementCells.h"
#include "data/recordTexts.h"
#include "platform/regional.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace movementCells {

static double rounded(double value) {
    return std::nearbyint(value * 1000) / 1000;
}

double usedEquivalence(double equivalence) {
    return rounded(equivalence) == 0 ? 1 : equivalence;
}

QStringList make(const tsio &movement, const modIO::RowUnit &unit) {
    const double equivalence = usedEquivalence(unit.equivalence);
    const auto quantity = [&](double value) {
        return modCommon::FormatNumberText(value / equivalence, unit.inPercent);
    };
    const auto weight = [&](double value) { return localform::numberText(rounded(value * unit.weight)); };
    return {quantity(movement.Qt),
            weight(movement.Qt),
            quantity(movement.Target),
            weight(movement.Target),
            movement.Id_Prod,
            unit.description,
            movement.Id,
            movement.Id2,
            movement.Ref,
            localform::numberText(movement.QTPrev / equivalence),
            movement.Id_Sync,
            QString::number(movement.Confirm),
            QString::number(movement.Produce)};
}

std::optional<modIO::ParsedRow> parse(const QStringList &cells) {
    const std::optional<double> previous = localform::toNumber(cells[9]);
    bool hasConfirm = false;
    bool hasProduce = false;
    modIO::ParsedRow parsed;
    parsed.Confirm = quint8(cells[11].toUShort(&hasConfirm));
    parsed.Produce = quint8(cells[12].toUShort(&hasProduce));
    if (!previous || !hasConfirm || !hasProduce)
        return {};
    parsed.Qt = modCommon::ParseNumberText(cells[0]);
    parsed.Target = modCommon::ParseNumberText(cells[2]);
    parsed.Id_Prod = cells[4];
    parsed.description = cells[5];
    parsed.Id = cells[6];
    parsed.Id2 = cells[7];
    parsed.Ref = cells[8];
    parsed.QTPrev = *previous;
    parsed.Id_Sync = cells[10];
    return parsed;
}

void insertRow(const QString &row, const QString &product, QStringList &rows) {
    const auto place =
        std::find_if(rows.begin(), rows.end(), [&](const QString &other) { return other >= product; });
    rows.insert(place, row);
}

} // namespace movementCells

QString modIO::BuildIORow(const tsio &movement, const RowUnit &unit) {
    const QStringList changes{movement.Id_Author, modMain::DateWithMidnight(movement.Created),
                              movement.Id_Mod, modMain::DateWithMidnight(movement.Modified)};
    const QString date = localform::dateText(VarnekUtiCommon::StampToDate(movement.DateTime()));
    return (QStringList(date) + movementCells::make(movement, unit) + changes).join(u'\t');
}

std::optional<modIO::ParsedRow> modIO::ParseIORow(const QString &row) {
    const QStringList cells = row.split(u'\t');
    if (cells.size() < rowCells)
        return {};
    std::optional<ParsedRow> parsed = movementCells::parse(cells.sliced(1));
    if (parsed) {
        parsed->dateText = cells[0];
        parsed->Id_Author = cells[14];
        parsed->Created = cells[15];
        parsed->Id_Mod = cells[16];
        parsed->Modified = cells[17];
    }
    return parsed;
}

modIO::RowUnit modIO::unitOf(const QString &product, const QString &language, bool inPercent,
                             double equivalence) {
    const auto column = [&](const QString &name) {
        return VarnecPDB::LookupFieldValue(u"Prod"_s, u"Id="_s + product, name);
    };
    const QString percent = inPercent ? column(u"InPct"_s) : QString();
    return {column(descColumn(language)), Regional::CSafeDbl(column(u"Weight"_s)), equivalence,
            !percent.isEmpty() && percent != u"0"};
}

void modIO::BuildSortedIORows(const QList<tsio> &movements, const QList<double> &equivalences,
                              const QString &language, bool inPercent, QStringList &rows) {
    for (qsizetype i = 0; i < movements.size(); ++i) {
        const RowUnit unit = unitOf(movements[i].Id_Prod, language, inPercent, equivalences.value(i, 1));
        movementCells::insertRow(BuildIORow(movements[i], unit), movements[i].Id_Prod, rows);
    }
}

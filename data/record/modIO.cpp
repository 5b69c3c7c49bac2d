/*
 * Turns a material into the tab-separated row that shows it, and looks up the unit data for that.
 * Quantities are kept in base units; counted divides them by the equivalence to get what the
 * machine counts. BuildIORow joins the date, the shared cells from make and the data on who
 * created and changed the record.
 */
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

// Keeps three decimals: 1.23456 becomes 1.235. For weights in kilograms these are whole grams.
static double rounded(double value) {
    return std::nearbyint(value * 1000) / 1000;
}

double usedEquivalence(double equivalence) {
    return equivalence == 0 ? 1 : equivalence; // however small: a piece may be grams of a tonne
}

QStringList make(const modIO::Material &material) {
    const modIO::RowUnit &unit = material.unit;
    const auto quantity = [&](double value) {
        return modCommon::FormatNumberText(material.counted(value), unit.inPercent);
    };
    // Weighs the base units, not what the machine counts: 2000 stored, with equivalence 1000 and
    // weight 0.5, show as quantity 2 and weight 1000.
    const auto weight = [&](double value) { return localform::numberText(rounded(value * unit.weight)); };
    return {quantity(material.Qt),
            weight(material.Qt),
            quantity(material.Target),
            weight(material.Target),
            material.Id_Prod,
            unit.description,
            material.Id,
            material.Id2,
            material.Ref,
            localform::numberText(material.counted(material.QTPrev)),
            material.Id_Sync,
            QString::number(material.Confirm),
            QString::number(material.Produce)};
}

} // namespace movementCells

double modIO::Material::counted(double baseUnits) const {
    return baseUnits / movementCells::usedEquivalence(unit.equivalence);
}

double modIO::Material::ofOnePiece() const {
    // A Target of 6000 with equivalence 1000 for 3 pieces gives 2. With 0 pieces the whole counted
    // target comes back.
    return counted(Target) / (pieces == 0 ? 1 : pieces);
}

QString modIO::BuildIORow(const Material &material) {
    const QStringList changes{material.Id_Author, modMain::DateWithMidnight(material.Created),
                              material.Id_Mod, modMain::DateWithMidnight(material.Modified)};
    const QString date = localform::dateText(VarnekUtiCommon::StampToDate(material.DateTime()));
    // One date, 13 shared cells and 4 for the changes make the 18 of rowCells; whoever adds a cell
    // must change both.
    return (QStringList(date) + movementCells::make(material) + changes).join(u'\t');
}

modIO::RowUnit modIO::unitOf(const QString &product, const QString &language, double equivalence) {
    const auto column = [&](const QString &name) {
        return VarnecPDB::LookupFieldValue(u"Prod"_s, u"Id="_s + product, name);
    };
    // An empty text and 0 both mean that the product isn't counted in percent.
    const QString percent = column(u"InPct"_s);
    return {column(descColumn(language)), Regional::CSafeDbl(column(u"Weight"_s)), equivalence,
            !percent.isEmpty() && percent != u"0"};
}

/*
 * Looks up what a product changes on a machine, under the key machine-product: weight and
 * equivalence in one joined question, the limits by loading the pair's row.
 */
#include "data/machine/Mapr.h"

#include "data/fields/fieldCalculations.h"
#include "data/fields/fieldTexts.h"

using namespace Qt::StringLiterals;

double Mapr::GetWeightAndEquiv(const QString &machine, const QString &product, double &equiv,
                               const QString &fieldOwner) {
    // The one-row SELECT 1 keeps a result row even when none of the joined tables has a match.
    const auto found = edb().query(
        u"SELECT m.Id,m.Equiv,m.Weight,p.Equiv,p.Weight,d.Id,v.Val FROM (SELECT 1) one LEFT JOIN z9mapr m ON "
        "m.Id=? LEFT JOIN z9prod p ON p.Id=? LEFT JOIN z9prof d ON d.Id2=? AND d.FClass=%1 LEFT JOIN z9prfi "
        "v ON v.Id_Field=d.Id AND v.Id2=? LIMIT 1"_s.arg(int(modFields::EquivalenceFactor)),
        {machine + u'-' + product, product, product, fieldOwner});
    equiv = 1;
    if (!found || found->rowCount() == 0)
        return 0;
    // In double precision: they multiply whole stocks.
    enum Column { PairId, OfPair, OfProduct = 3, FieldId = 5, FieldValue };
    // The pair's row counts as a whole, even where a value in it is NULL. With it the equivalence
    // is column 1 and the weight column 2; without it they are 3 and 4.
    const int own = found->isNull(0, PairId) ? OfProduct : OfPair;
    if (!found->isNull(0, own))
        equiv = found->utf8(0, own).toDouble();
    if (!fieldOwner.isEmpty() && !found->isNull(0, FieldId))
        equiv = modFields::withFactor(equiv, found->text(0, FieldValue));
    return found->utf8(0, own + 1).toDouble();
}

bool Mapr::hasTargets() const {
    return std::ranges::any_of(std::array{Y0, G0, y1, G1, y2, G2, Y3, G3, Y7, G7},
                               [](float limit) { return limit != 0; });
}

bool Mapr::GetTargets(const QString &machine, const QString &product, Targets &targets) {
    Mapr pair;
    record::loadById(machine + u'-' + product, pair);
    // Copies just the limits out of the pair, also when the answer is false.
    targets = pair;
    return pair.hasTargets();
}

// What a corrected production used.
#include "core/db/requireAnswer.h"
#include "core/system/ProgramState.h"
#include "data/fields/fieldChanges.h"
#include "data/fields/newFieldValues.h"
#include "data/machine/productStandards.h"
#include "data/order/productTypes.h"
#include "data/record/Tspr.h"
#include "data/record/erpLedger.h"
#include "data/record/movementCells.h"
#include "data/record/usedMaterials.h"
#include "data/recordChanges.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace modIO {
namespace {

bool isSame(double a, double b) {
    return std::abs(a - b) <= 1e-9 * std::max(std::abs(a), std::abs(b));
}

// Did nobody say how much it really was?
bool followsItsTarget(const tsio &movement, const Tspr &owner) {
    return isSame(movement.Qt, owner.Qt == 0 ? 0 : movement.Target);
}

// Neither did whoever has only told of which lots it was.
bool isDivided(const tsio &movement, const QList<tsio> &movements) {
    double used = 0, target = 0;
    for (const tsio &lot : movements) {
        if (lot.IO != movement.IO || lot.Id_Prod != movement.Id_Prod)
            continue;
        used += lot.Qt;
        target += lot.Target;
    }
    return isSame(used, target);
}

bool isOwnOutput(const tsio &movement, const Tspr &owner) {
    return movement.IO != tsio::Input && movement.Id_Prod == owner.Id_Prod;
}

// Whoever has a list from before is told.
ChangeRecord modification() {
    return ChangeRecord::update(u"TSIO"_s)
        .setKey(u"Id_Mod"_s, program().person.Id)
        .set(u"Modified"_s, VarnekUtiCommon::GetNowStamp());
}

bool change(const tsio &movement, const Tspr &after, double target, double quantity) {
    if (quantity == movement.Qt && target == movement.Target)
        return true;
    ChangeRecord change = modification().set(u"Target"_s, target);
    if (quantity != movement.Qt)
        change.set(u"QT"_s, quantity);
    return record::sendUpdate<tsio>(movement.Id, change) &&
           (quantity == movement.Qt || Consumption::UpdateByLink({.table = u"TSIO"_s,
                                                                  .record = movement.Id,
                                                                  .product = movement.Id_Prod,
                                                                  .quantity = quantity,
                                                                  .machDate = after.MachDate,
                                                                  .kind = movement.IO}));
}

bool setTarget(const tsio &movement, const Tspr &before, const Tspr &after, double target) {
    double quantity = movement.Qt;
    if (isOwnOutput(movement, before))
        quantity = after.Qt;
    else if (followsItsTarget(movement, before))
        quantity = after.Qt == 0 || (before.Qt == 0 && program().options.SetQtToZero) ? 0 : target;
    return change(movement, after, target, quantity);
}

// Of a divided material the lot that was entered last changes first, which the next pieces go on with. What
// it lacks, the others give back.
bool changeQuantities(const Tspr &before, const Tspr &after, QList<tsio> movements) {
    const double factor =
        (after.Qt == 0 ? 1 : after.Qt) / (before.Qt == 0 ? 1 : before.Qt); // of none: of one piece
    QHash<std::pair<int, QString>, double> lacking;
    for (const tsio &movement : std::as_const(movements)) {
        if (!followsItsTarget(movement, before))
            lacking[{movement.IO, movement.Id_Prod}] += movement.Target * (factor - 1);
    }
    std::ranges::sort(movements, std::ranges::greater(), &tsio::Id);
    return std::ranges::all_of(movements, [&](const tsio &movement) {
        const double target = movement.Target * factor;
        if (followsItsTarget(movement, before) || !isDivided(movement, movements))
            return setTarget(movement, before, after, target);
        double &rest = lacking[{movement.IO, movement.Id_Prod}];
        rest += movement.Qt;
        const double quantity = after.Qt == 0 ? 0 : std::max(rest, 0.0);
        rest = std::min(rest, 0.0);
        return change(movement, after, target, quantity);
    });
}

bool remove(const tsio &movement) {
    erpLedger::settleGone(u"TSIO"_s, movement.Id);
    return modFields::DeleteOwnerFieldValues(u"PrFi"_s, movement.Id) &&
           record::sendRemoval(u"TSIO"_s, movement.Id) && Consumption::DeleteByLink(movement.Id, u"TSIO"_s);
}

FieldSet fieldsOf(const QString &record) {
    FieldSet fields;
    modFields::ReadFieldValuesInto(fields, u"ProF"_s, u"PrFi"_s, record);
    return fields;
}

// What a material takes from its pieces, such as their lot, when it had the same as the former ones, or none.
FieldAnswers takenFrom(const FieldSet &pieces, const FieldSet &former, const FieldSet &material) {
    FieldAnswers taken;
    for (const Field &field : material) {
        const auto theirs = std::ranges::find(pieces, field.Var, &Field::Var);
        if (field.Inherits != 0 && theirs != pieces.end() && !modFieldsGen::hasOwnValue(field, former))
            taken.append({field.Id, field.Var, theirs->ValueTexts});
    }
    return taken;
}

// Bad pieces are those that were recorded as good, or that another kind of scrap was of.
GoodPieces goodOf(const Tspr &before, const QList<tsio> &movements) {
    if (modMain::GetProdType(before.Id_Prod) == modMain::GoodProduct)
        return {before.Id_Prod, before.Id};
    const auto pieces = std::ranges::find(movements, tsio::Input, &tsio::IO);
    return pieces == movements.end() ? GoodPieces() : GoodPieces{pieces->Id_Prod, pieces->Id};
}

// Another product uses other materials; those of both stay as records, with their lots.
bool replaceMaterials(const Tspr &before, const Tspr &after, QList<tsio> movements, const GoodPieces &good) {
    const auto used = MaterialsOf({.machine = after.Machine(),
                                   .product = after.Id_Prod,
                                   .stamp = after.DateTime(),
                                   .orderId = after.PN,
                                   .good = good.product.isEmpty() ? goodOf(before, movements) : good,
                                   .except = after.Id});
    if (!used)
        return false;
    MaterialLists missing;
    for (const auto &[needed, added, side] : {std::tuple(&used->inputs, &missing.inputs, tsio::Input),
                                              std::tuple(&used->outputs, &missing.outputs, tsio::Output)}) {
        for (const IORecordWithFieldValues &material : *needed) {
            const auto present =
                std::find_if(movements.begin(), movements.end(), [&, side = side](const tsio &movement) {
                    return movement.IO == side && movement.Id_Prod == material.IORecord.Id_Prod;
                });
            if (present == movements.end()) {
                *added << material;
                continue;
            }
            double weight = 0, equivalence = 1;
            if (!modMain::GetProductWeightAndEquiv(after.Machine(), present->Id_Prod, present->Id, weight,
                                                   equivalence))
                return false;
            const double target = material.IORecord.ofOnePiece() *
                                  movementCells::usedEquivalence(equivalence) *
                                  (after.Qt == 0 ? 1 : after.Qt);
            if (!setTarget(*present, before, after, target))
                return false;
            movements.erase(present);
        }
    }
    for (const tsio &movement : std::as_const(movements)) {
        const bool isOfProduct = movement.Qt == 0 || followsItsTarget(movement, before) ||
                                 isDivided(movement, movements) || isOwnOutput(movement, before);
        constexpr double nothing = 0; // what stays is of these pieces alone: the next ones don't take it
        if (!(isOfProduct ? remove(movement) : setTarget(movement, before, after, nothing)))
            return false;
    }
    for (IORecordWithFieldValues &material : missing.inputs)
        material.FieldValues = TakenFromPieces(after.Id, material.IORecord);
    return wasAnswered() &&
           CreateIORecords({.owner = after.Id, .machDate = after.MachDate, .pieces = after.Qt},
                           missing.inputs, missing.outputs);
}

// To the moment of the production, with what they consumed.
bool moveMaterials(const Tspr &after) {
    if (!VarnekCom::SendChange(
            u"Upd TSIO"_s, modification().setKey(u"MachDate"_s, after.MachDate).where(u"Id2"_s, after.Id)))
        return false;
    const QStringList moved =
        columnTexts({.table = u"TSIO"_s, .fields = u"Id"_s, .where = u"Id2="_s + sqlText(after.Id)});
    return wasAnswered() && std::ranges::all_of(moved, [&](const QString &movement) {
               return Consumption::MoveByLink(movement, u"TSIO"_s, after.MachDate);
           });
}

// What was made comes out with the fields of the production.
bool copyFieldsToOutput(const Tspr &after) {
    const QString output = tsio::GetOutputID(after.Id, after.Id_Prod);
    if (output.isEmpty())
        return true;
    const modFields::KeepFieldSet callers;
    modFields::LoadOwnerFieldDefs(u"ProF"_s, after.Id_Prod, {}, modFields::OrderAndOutputFields,
                                  after.Machine());
    return !modFields::CopyFieldValuesFromOwner(after.Id, output) ||
           modFields::SaveFieldValues(u"PrFi"_s, after.Machine(), {}, output);
}

} // namespace

FieldAnswers TakenFromPieces(const QString &production, const tsio &source) {
    FieldSet fields = modFields::ownerFieldDefs(u"ProF"_s, source.Id_Prod, {}, modFields::InputFields);
    modFields::ReadFieldValuesInto(fields, u"ProF"_s, u"PrFi"_s, source.Id, {.matching = true});
    FieldAnswers taken = takenFrom(fieldsOf(production), fieldsOf(source.Id2), fields);
    taken.removeIf([](const FieldAnswer &answer) { return answer.values.value(0).isEmpty(); });
    return taken;
}

bool PassOnFields(const QString &owner, const QString &machine, const FieldSet &formerFields) {
    if (formerFields.isEmpty())
        return true;
    const modFields::KeepFieldSet callers;
    FieldSet present = fieldsOf(owner);
    present.removeIf([&](const Field &field) { // nobody has corrected it
        const auto was = std::ranges::find(formerFields, field.Var, &Field::Var);
        return was != formerFields.end() &&
               modFields::comparable(was->ValueTexts) == modFields::comparable(field.ValueTexts);
    });
    const QList<tsio> inputs =
        record::load<tsio>({.table = u"TSIO"_s, .where = u"IO=1 AND Id2="_s + sqlText(owner)});
    return wasAnswered() && std::ranges::all_of(inputs, [&](const tsio &input) {
               modFields::PrepareOwnerFields({.owner = input.Id_Prod,
                                              .record = input.Id,
                                              .kind = modFields::InputFields,
                                              .machine = machine});
               const FieldAnswers taken = takenFrom(present, formerFields, modFields::fields());
               for (int i = 0; i < modFields::fields().size(); ++i) {
                   if (const auto texts = modFields::answerFor(modFields::fields()[i], taken))
                       modFields::SetFieldValues(i, *texts);
               }
               return modFields::enteredAnswers().isEmpty() ||
                      (modFields::SaveFieldValues(u"PrFi"_s, machine, {}, input.Id) &&
                       record::sendUpdate<tsio>(input.Id, modification()));
           });
}

bool CorrectMaterials(const Tspr &before, const Tspr &after, const FieldSet &formerFields,
                      const GoodPieces &good) {
    if (before.MachDate != after.MachDate && !moveMaterials(after))
        return false;
    if (!PassOnFields(after.Id, after.Machine(), formerFields))
        return false;
    const bool isOther = before.Id_Prod != after.Id_Prod || !good.product.isEmpty();
    if (before.Qt != after.Qt || isOther) {
        const QList<tsio> movements = record::load<tsio>(
            {.table = u"TSIO"_s, .where = u"Id2="_s + sqlText(after.Id), .orderBy = u"Target DESC,Id"_s});
        if (!wasAnswered())
            return false;
        const bool isCounted = movements.isEmpty() && before.Id_Prod == after.Id_Prod; // it tells nothing
        if (!isCounted && !(isOther ? replaceMaterials(before, after, movements, good)
                                    : changeQuantities(before, after, movements)))
            return false;
    }
    return copyFieldsToOutput(after);
}

} // namespace modIO

// What a corrected production used.
#include "core/db/requireAnswer.h"
#include "core/system/ProgramState.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/productStandards.h"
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

// Of a divided material the lot with the target changes first, which the next pieces go on with. What it
// lacks, the others give back.
bool changeQuantities(const Tspr &before, const Tspr &after, const QList<tsio> &movements) {
    const double factor =
        (after.Qt == 0 ? 1 : after.Qt) / (before.Qt == 0 ? 1 : before.Qt); // of none: of one piece
    QHash<std::pair<int, QString>, double> lacking;
    return std::ranges::all_of(movements, [&](const tsio &movement) {
        const double target = movement.Target * factor;
        if (followsItsTarget(movement, before) || !isDivided(movement, movements))
            return setTarget(movement, before, after, target);
        double &rest = lacking[{movement.IO, movement.Id_Prod}];
        rest += movement.Qt + target - movement.Target;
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

// Another product uses other materials; those of both stay as records, with their lots.
bool replaceMaterials(const Tspr &before, const Tspr &after, QList<tsio> movements) {
    const auto used = MaterialsOf({.machine = after.Machine(),
                                   .product = after.Id_Prod,
                                   .stamp = after.DateTime(),
                                   .orderId = after.PN,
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
    return CreateIORecords({.owner = after.Id, .machDate = after.MachDate, .pieces = after.Qt},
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

// What went in has taken a value from the pieces, such as their lot, and nobody has said otherwise since.
bool passOnFields(const FieldSet &former, const Tspr &after) {
    if (former.isEmpty())
        return true;
    const modFields::KeepFieldSet callers;
    FieldSet present;
    modFields::ReadFieldValuesInto(present, u"ProF"_s, u"PrFi"_s, after.Id);
    const QList<tsio> inputs =
        record::load<tsio>({.table = u"TSIO"_s, .where = u"IO=1 AND Id2="_s + sqlText(after.Id)});
    return wasAnswered() && std::ranges::all_of(inputs, [&](const tsio &input) {
               modFields::PrepareOwnerFields({.owner = input.Id_Prod,
                                              .record = input.Id,
                                              .kind = modFields::InputFields,
                                              .machine = after.Machine()});
               for (int i = 0; i < modFields::fields().size(); ++i) {
                   const Field &field = modFields::fields()[i];
                   const auto was = std::ranges::find(former, field.Var, &Field::Var);
                   const auto is = std::ranges::find(present, field.Var, &Field::Var);
                   if (field.Inherits != 0 && was != former.end() && is != present.end() &&
                       modFields::comparable(field.ValueTexts) == modFields::comparable(was->ValueTexts))
                       modFields::SetFieldValues(i, is->ValueTexts);
               }
               return modFields::enteredAnswers().isEmpty() ||
                      (modFields::SaveFieldValues(u"PrFi"_s, after.Machine(), {}, input.Id) &&
                       record::sendUpdate<tsio>(input.Id, modification()));
           });
}

} // namespace

bool CorrectMaterials(const Tspr &before, const Tspr &after, const FieldSet &formerFields) {
    if (before.MachDate != after.MachDate && !moveMaterials(after))
        return false;
    if (before.Qt != after.Qt || before.Id_Prod != after.Id_Prod) {
        const QList<tsio> movements = record::load<tsio>(
            {.table = u"TSIO"_s, .where = u"Id2="_s + sqlText(after.Id), .orderBy = u"Target DESC,Id"_s});
        if (!wasAnswered())
            return false;
        if (!(before.Id_Prod != after.Id_Prod ? replaceMaterials(before, after, movements)
                                              : changeQuantities(before, after, movements)))
            return false;
    }
    return passOnFields(formerFields, after) && copyFieldsToOutput(after);
}

} // namespace modIO

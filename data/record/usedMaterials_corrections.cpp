// What a corrected production used.
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/fields/fieldChanges.h"
#include "data/fields/newFieldValues.h"
#include "data/machine/productStandards.h"
#include "data/order/productTypes.h"
#include "data/record/Tspr.h"
#include "data/record/erpLedger.h"
#include "data/record/movementCells.h"
#include "data/record/movementChange.h"
#include "data/record/usedMaterials.h"
#include "data/recordChanges.h"

#include <cmath>
#include <numeric>

using namespace Qt::StringLiterals;

namespace modIO {
namespace {

// The tolerance is relative, so amounts that went through a factor still match despite rounding:
// 0.1 * 3 and 0.3 are the same. Zero matches nothing but zero, however small the other amount is.
bool isSame(double a, double b) {
    return std::abs(a - b) <= 1e-9 * std::max(std::abs(a), std::abs(b));
}

bool isGood(const Tspr &pieces) {
    return modMain::GetProdType(pieces.Id_Prod) == modMain::GoodProduct;
}

// Whoever has a list from before is told.
ChangeRecord modification() {
    return ChangeRecord::update(u"TSIO"_s)
        .setKey(u"Id_Mod"_s, program().person.Id)
        .set(u"Modified"_s, VarnekUtiCommon::GetNowStamp());
}

// Writes need and amount of one movement and keeps its consumption in step. The material may also
// be one that was laid aside, which this brings back to the pieces.
bool change(const tsio &movement, const Tspr &after, double target, double quantity) {
    const bool isBack = movement.Id2 != after.Id; // see layAside
    // A returning material goes on even with equal numbers, because its record still has to be
    // hung back on the pieces.
    if (!isBack && quantity == movement.Qt && target == movement.Target)
        return true;
    ChangeRecord change = modification().set(u"Target"_s, target);
    // moveMaterials reaches only what hangs on the production itself, so a material laid aside may
    // still have an old moment and gets the present one here.
    if (isBack)
        change.setKey(u"Id2"_s, after.Id).setKey(u"MachDate"_s, after.MachDate).set(u"QTPrev"_s, 0);
    // laidAside has put the former amount into movement.Qt, while the stored QT is 0. Comparing
    // the two would miss that, so a returning material has its amount written in any case.
    if (isBack || quantity != movement.Qt)
        change.set(u"QT"_s, quantity);
    const Consumption::Cause cause{.table = u"TSIO"_s,
                                   .record = movement.Id,
                                   .product = movement.Id_Prod,
                                   .quantity = quantity,
                                   .machDate = after.MachDate,
                                   .kind = movement.IO};
    // layAside deleted the consumption, so a returning material needs a new one. For the others it
    // is updated when the amount differs; a changed need alone leaves it as it is.
    return record::sendUpdate<tsio>(movement.Id, change) &&
           (isBack                    ? Consumption::CreateByLink(cause)
            : quantity != movement.Qt ? Consumption::UpdateByLink(cause)
                                      : true);
}

bool remove(const tsio &movement) {
    // Called while the movement and its field values still exist; they are removed right after it.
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
        // With a former lot A and a present lot B, a material that has A takes B, and one that has
        // X gives no answer here and keeps X. Fields that don't inherit, or that the pieces don't
        // have, give none either.
        if (field.Inherits != 0 && theirs != pieces.end() && !modFieldsGen::hasOwnValue(field, former))
            taken.append({field.Id, field.Var, theirs->ValueTexts});
    }
    return taken;
}

// Scrap that belongs to an order for another product is of that one's pieces. Else it stays of the same, with
// their lot.
GoodPieces ofOtherOrder(const Tspr &before, const Tspr &after) {
    // Answers only for pieces that were bad and still are, and whose order has changed. An empty
    // product tells CorrectMaterials that they stay of the same pieces.
    if (before.PN == after.PN || isGood(before) || isGood(after))
        return {};
    // The last good production of the new order on this machine, up to the moment of the scrap.
    // When there is none, the product stays empty, which counts as no other pieces.
    const Tspr good = record::load<Tspr>({.table = u"TSPR"_s,
                                          .where = machineUntil(after.Machine(), after.DateTime()) +
                                                   u" AND PN=%1 AND "_s.arg(sqlText(after.PN)) +
                                                   modMain::IsOfProdType(u"TSPR"_s, modMain::GoodProduct),
                                          .orderBy = u"MachDate DESC,Id DESC"_s,
                                          .limit = 1})
                          .value(0);
    // Scrap that already has this product among its inputs keeps that input, with the lot it has.
    const QStringList same = columnTexts(
        {.table = u"TSIO"_s,
         .fields = u"Id"_s,
         .where = u"IO=1 AND Id2=%1 AND Id_Prod=%2"_s.arg(sqlText(after.Id), sqlText(good.Id_Prod))});
    return same.isEmpty() ? GoodPieces{good.Id_Prod, good.Id} : GoodPieces();
}

// Bad pieces are those that were recorded as good, or that another kind of scrap was of.
GoodPieces goodOf(const Tspr &before, const QList<tsio> &movements) {
    if (isGood(before))
        return {before.Id_Prod, before.Id};
    // The input's own record is named as the one with the lot, not the production it came from:
    // the field values that the scrap has for these pieces belong to that input.
    const auto pieces = std::ranges::find_if(movements, [](const tsio &movement) {
        return movement.IO == tsio::Input && movement.Target != 0; // else somebody has added it
    });
    return pieces == movements.end() ? GoodPieces() : GoodPieces{pieces->Id_Prod, pieces->Id};
}

using Lots = QList<tsio>; // of one material, in the order in which they were entered

// Takes the lots out of the list as well as returning them. The loops that run until their list is
// empty rely on that.
Lots takeLots(QList<tsio> &movements, quint8 side, const QString &product) {
    // The product is captured as a copy because callers pass a reference into this very list.
    // Partitioning moves the elements, and a reference would then name the product of another one.
    const auto taken = std::ranges::stable_partition(movements, [side, product](const tsio &movement) {
        return movement.IO != side || movement.Id_Prod != product;
    });
    const Lots lots(taken.begin(), taken.end());
    movements.erase(taken.begin(), taken.end());
    return lots;
}

double sumOf(const Lots &lots, double tsio::*amount) {
    return std::accumulate(lots.begin(), lots.end(), 0.0,
                           [&](double sum, const tsio &lot) { return sum + lot.*amount; });
}

// What good pieces used, and what came out with them, stays beside them: somebody may take the correction
// back. Of none it tells what one piece needs.
bool layAside(const Tspr &pieces, const tsio &material) {
    // Scrap and rework keep nothing beside them: their materials are removed for good, with field
    // values and consumption.
    if (!isGood(pieces))
        return remove(material);
    erpLedger::settleGone(u"TSIO"_s, material.Id);
    // The amount moves to QTPrev and QT becomes 0, so the record stays with its lot and need but
    // counts for nothing. Hanging it on tsio::Former keeps it out of queries for the production's
    // own materials; laidAside finds it there again.
    return record::sendUpdate<tsio>(material.Id,
                                    modification()
                                        .setKey(u"Id2"_s, tsio::Former(pieces.Id))
                                        .set(u"QT"_s, 0)
                                        .set(u"QTPrev"_s, pieces.Qt == 0 ? material.Target : material.Qt)
                                        .set(u"Target"_s, material.Target)
                                        .setKey(u"Id_Sync"_s, {})) &&
           Consumption::DeleteByLink(material.Id, u"TSIO"_s);
}

QList<tsio> laidAside(const Tspr &pieces) {
    QList<tsio> former = record::load<tsio>(
        {.table = u"TSIO"_s, .where = u"Id2="_s + sqlText(tsio::Former(pieces.Id)), .orderBy = u"Id"_s});
    // Restores the amount in memory only, so that correctAmounts can tell a typed amount from a
    // needed one. For a production of none it is 0, since QTPrev then held the need of one piece.
    for (tsio &material : former)
        material.Qt = pieces.Qt == 0 ? 0 : material.QTPrev;
    return former;
}

// Pieces have used what they need (target), until somebody has typed another amount. Who has only divided it
// over lots hasn't: they were used up one after the other. target: nothing when these pieces don't need it;
// what was typed stays, but the next ones don't take it.
bool correctAmounts(const Tspr &before, const Tspr &after, const Lots &lots, std::optional<double> target) {
    // The lots of one material share one need, whichever of them has it stored: targets of 20 and
    // 0 make a former need of 20.
    const double former = sumOf(lots, &tsio::Target);
    // For a production of none the target is that of one piece, while the amount that goes with it
    // is 0. Any other amount was typed.
    const auto isAsNeeded = [&](double quantity, double needed) {
        return isSame(quantity, before.Qt == 0 ? 0 : needed);
    };
    // The product itself as output is counted by the pieces, so its amount follows them even when
    // it differed from the target.
    const bool isOwnOutput = lots.first().IO != tsio::Input && lots.first().Id_Prod == before.Id_Prod;
    // Each has its own need where orders were started together.
    const bool isForSeveral = lots.size() > 1 && std::ranges::all_of(lots, [&](const tsio &lot) {
                                  return lot.Target != 0 && isAsNeeded(lot.Qt, lot.Target);
                              });
    // Lots that each match a target of their own are scaled one by one: 6 and 4 with a new need of
    // 20 become 12 and 8. Filled one after the other, they would become 6 and 14, and one order
    // would take the share of another.
    const bool isSumAsNeeded = !isForSeveral && (isOwnOutput || isAsNeeded(sumOf(lots, &tsio::Qt), former));
    const bool usesNone = !target || after.Qt == 0 || (before.Qt == 0 && program().options->SetQtToZero);
    // What is still to be divided over the lots. Own output starts from the number of pieces, not
    // from the target, which for a production of none is that of one piece.
    double left = isOwnOutput && target ? after.Qt : usesNone ? 0 : *target;
    // Materials that had no need keep a target of 0, which marks them as added by somebody.
    const double factor = former == 0 ? 0 : target.value_or(0) / former;
    return std::ranges::all_of(lots, [&](const tsio &lot) {
        double quantity = lot.Qt;
        // Lots of 12 and 8 with a need of 20: when 30 are needed, the first stays at 12 and the
        // last takes the remaining 18. When 10 are needed, the first gets 10 and the last 0.
        if (isSumAsNeeded)
            quantity = lot.Id == lots.last().Id ? left : std::min(left, quantity);
        else if (isAsNeeded(quantity, lot.Target))
            quantity = usesNone ? 0 : lot.Target * factor;
        // Read again only where the sum is divided; lots with amounts of their own don't depend on
        // it.
        left -= quantity;
        // Without a target, a lot of 20 that needed 20 comes to 0 and is laid aside. Had somebody
        // typed 25, it stays with 25 and a target of 0.
        return target || quantity != 0 ? change(lot, after, lot.Target * factor, quantity)
                                       : layAside(before, lot);
    });
}

// The same pieces, but more or less of them.
bool changeQuantities(const Tspr &before, const Tspr &after, QList<tsio> movements) {
    // The targets are for the whole production, but for one piece when there are none. So from 10
    // pieces to 15 the factor is 1.5, from 10 to 0 it is 0.1, and from 0 to 5 it is 5.
    const double factor =
        (after.Qt == 0 ? 1 : after.Qt) / (before.Qt == 0 ? 1 : before.Qt); // of none: of one piece
    // Each round takes out all lots of one material on one side, so they are divided together and
    // the list gets shorter until it is empty.
    while (!movements.isEmpty()) {
        const Lots lots = takeLots(movements, movements.first().IO, movements.first().Id_Prod);
        if (!correctAmounts(before, after, lots, sumOf(lots, &tsio::Target) * factor))
            return false;
    }
    return true;
}

// Takes what somebody has corrected for the pieces (owner), such as their lot.
bool followPieces(const QList<tsio> &inputs, const QString &owner, const QString &machine,
                  const FieldSet &formerFields) {
    if (inputs.isEmpty() || formerFields.isEmpty())
        return true;
    // The loop below loads every input into the shared set behind modFields::fields(), which the
    // caller may be using itself.
    const modFields::KeepFieldSet callers;
    FieldSet present = fieldsOf(owner);
    // What is left are the fields with a new value and those that had none before. Without this,
    // an input with an empty field would also be filled from values that nobody has touched.
    present.removeIf([&](const Field &field) { // nobody has corrected it
        const auto was = std::ranges::find(formerFields, field.Var, &Field::Var);
        return was != formerFields.end() &&
               modFields::comparable(was->ValueTexts) == modFields::comparable(field.ValueTexts);
    });
    return std::ranges::all_of(inputs, [&](const tsio &input) {
        modFields::PrepareOwnerFields(
            {.owner = input.Id_Prod, .record = input.Id, .kind = modFields::InputFields, .machine = machine});
        // Has to come after PrepareOwnerFields, because it reads the fields of this input from the
        // shared set.
        const FieldAnswers taken = takenFrom(present, formerFields, modFields::fields());
        for (int i = 0; i < modFields::fields().size(); ++i) {
            if (const auto texts = modFields::answerFor(modFields::fields()[i], taken))
                modFields::SetFieldValues(i, *texts);
        }
        // An input that takes nothing is not written at all, so it doesn't count as modified
        // either.
        return modFields::enteredAnswers().isEmpty() ||
               (modFields::SaveFieldValues(u"PrFi"_s, machine, {}, input.Id) &&
                record::sendUpdate<tsio>(input.Id, modification()));
    });
}

// Another product uses other materials; those of both stay as records, with their lots.
bool replaceMaterials(const Tspr &before, const Tspr &after, QList<tsio> movements, const GoodPieces &good) {
    // Asks as if the pieces were recorded now. The record itself is excepted, or its former
    // materials could be the answer. Unless the caller names the good pieces, they come from what
    // the production was before.
    auto used = MaterialsOf({.machine = after.Machine(),
                             .product = after.Id_Prod,
                             .stamp = after.DateTime(),
                             .orderId = after.PN,
                             .good = good.product.isEmpty() ? goodOf(before, movements) : good,
                             .except = after.Id});
    // Good pieces that were laid out differently for a while get their former materials back, with
    // the lots they had.
    QList<tsio> former = isGood(after) ? laidAside(before) : QList<tsio>();
    // An empty list of former materials may also mean a failed query, hence the check before
    // anything is written.
    if (!used || !wasAnswered())
        return false;
    MaterialLists missing;
    for (const auto &[needed, added, side] : {std::tuple(&used->inputs, &missing.inputs, tsio::Input),
                                              std::tuple(&used->outputs, &missing.outputs, tsio::Output)}) {
        // Each round handles all needs of one product on this side. There are several when orders
        // were started together.
        while (!needed->isEmpty()) {
            const QString product = needed->first().IORecord.Id_Prod;
            const auto others = std::ranges::stable_partition(
                *needed, [&](const auto &material) { return material.IORecord.Id_Prod == product; });
            const QList<IORecordWithFieldValues> needs(needed->begin(), others.begin());
            needed->erase(needed->begin(), others.begin());
            // Materials that were laid aside come first, so they are also used up first when the
            // need is divided.
            const Lots lots = takeLots(former, side, product) + takeLots(movements, side, product);
            // Where orders were started together, each has a need of its own: other pieces have other lots.
            const auto hadNeeds =
                std::ranges::count_if(lots, [](const tsio &lot) { return lot.Target != 0; });
            // Two former needs can't be matched with one new one. The needs are then added as new
            // materials, and the present lots are treated as not needed. Lots without any need
            // count as one, so material that was only added by hand can take over a single need.
            if (lots.isEmpty() || std::max(hadNeeds, qsizetype(1)) != needs.size()) {
                *added << needs;
                if (!lots.isEmpty() && !correctAmounts(before, after, lots, {}))
                    return false;
                continue;
            }
            double weight = 0, equivalence = 1;
            if (!modMain::GetProductWeightAndEquiv(after.Machine(), product, lots.first().Id, weight,
                                                   equivalence))
                return false;
            // The sum for all pieces, or for one when there are none, as everywhere in Target.
            // With needs of 2 and 1 for one piece and an equivalence factor of 1, 5 pieces give 15
            // and none give 3.
            double target = 0;
            for (const IORecordWithFieldValues &need : needs)
                target += need.IORecord.ofOnePiece() * movementCells::usedEquivalence(equivalence) *
                          (after.Qt == 0 ? 1 : after.Qt);
            if (!correctAmounts(before, after, lots, target))
                return false;
        }
    }
    // What the new product doesn't need: laid aside or removed, unless somebody has typed an
    // amount.
    while (!movements.isEmpty()) {
        const Lots lots = takeLots(movements, movements.first().IO, movements.first().Id_Prod);
        if (!correctAmounts(before, after, lots, {}))
            return false;
    }
    // The values have to be there before the records are created. IORecord still points to the
    // record it was taken from, and that tells a lot of its own from one of the former pieces.
    for (IORecordWithFieldValues &material : missing.inputs)
        material.FieldValues = TakenFromPieces(after.Id, material.IORecord);
    // TakenFromPieces can't report a failed query, so this check keeps materials from being stored
    // without their lots.
    return wasAnswered() &&
           CreateIORecords({.owner = after.Id, .machDate = after.MachDate, .pieces = after.Qt},
                           missing.inputs, missing.outputs);
}

// To the moment of the production, with what they consumed.
bool moveMaterials(const Tspr &after) {
    // Those laid aside don't hang on this Id; they get the moment when they come back.
    if (!VarnekCom::SendChange(
            u"Upd TSIO"_s, modification().setKey(u"MachDate"_s, after.MachDate).where(u"Id2"_s, after.Id)))
        return false;
    // Consumption is linked to the single movements, so each is moved by its Id. An empty list is
    // fine as long as there was an answer.
    const QStringList moved =
        columnTexts({.table = u"TSIO"_s, .fields = u"Id"_s, .where = u"Id2="_s + sqlText(after.Id)});
    return wasAnswered() && std::ranges::all_of(moved, [&](const QString &movement) {
               return Consumption::MoveByLink(movement, u"TSIO"_s, after.MachDate);
           });
}

// Has somebody said that the material has another lot than these pieces, or the like?
bool isOfItsOwn(const tsio &material, const FieldSet &pieces) {
    // The definitions come from the product and the values from the record, so a field without a
    // stored value is compared as well.
    FieldSet fields = modFields::ownerFieldDefs(u"ProF"_s, material.Id_Prod, {}, modFields::InputFields);
    modFields::ReadFieldValuesInto(fields, u"ProF"_s, u"PrFi"_s, material.Id, {.matching = true});
    return std::ranges::any_of(fields, [&](const Field &field) {
        return field.Inherits != 0 && modFieldsGen::hasOwnValue(field, pieces);
    });
}

// Scrap and rework is of the good pieces before it, and follows them.
bool correctBadPieces(const Tspr &before, const Tspr &after, const FieldSet &formerFields) {
    const bool isOther = before.Id_Prod != after.Id_Prod && isGood(after);
    // Bad pieces have none of their own that follow. CorrectMaterials below calls this again for
    // scrap, and here that recursion ends.
    if (!isGood(before) || (!isOther && formerFields.isEmpty()))
        return true;
    const FieldSet present = isOther ? fieldsOf(after.Id) : FieldSet();
    // Looks for scrap of the former product, which still has that as its input at this point.
    const QList<Tspr> bad = BadPiecesOf(before);
    return wasAnswered() && std::ranges::all_of(bad, [&](const Tspr &pieces) {
               const QList<tsio> used =
                   record::load<tsio>({.table = u"TSIO"_s,
                                       .where = u"IO=1 AND Id2=%1 AND Id_Prod=%2"_s.arg(
                                           sqlText(pieces.Id), sqlText(before.Id_Prod))});
               // The corrected values go first. If lot A became B, the scrap's A is B by now and
               // matches the pieces in isOfItsOwn; in the other order it would look like a lot
               // that somebody had entered.
               if (!wasAnswered() || !followPieces(used, after.Id, after.Machine(), formerFields))
                   return false;
               // Scrap with a lot of its own stays as it is, of the former product. For the rest
               // the same record is passed twice, and only the good pieces named here make
               // CorrectMaterials replace the materials.
               return !isOther ||
                      std::ranges::any_of(used, [&](const tsio &one) { return isOfItsOwn(one, present); }) ||
                      CorrectMaterials(pieces, pieces, {}, {after.Id_Prod, after.Id});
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
    // When the copy returns false nothing is saved, and that counts as success.
    return !modFields::CopyFieldValuesFromOwner(after.Id, output) ||
           modFields::SaveFieldValues(u"PrFi"_s, after.Machine(), {}, output);
}

} // namespace

FieldAnswers TakenFromPieces(const QString &production, const tsio &source) {
    FieldSet fields = modFields::ownerFieldDefs(u"ProF"_s, source.Id_Prod, {}, modFields::InputFields);
    modFields::ReadFieldValuesInto(fields, u"ProF"_s, u"PrFi"_s, source.Id, {.matching = true});
    // The source is compared with the record it belonged to (Id2), not with the new pieces. If it
    // had lot A like its own pieces, it takes the lot of these; a different one gives no answer.
    FieldAnswers taken = takenFrom(fieldsOf(production), fieldsOf(source.Id2), fields);
    // An empty value of the pieces is no answer and must not take the place of one.
    taken.removeIf([](const FieldAnswer &answer) { return answer.values.value(0).isEmpty(); });
    return taken;
}

std::optional<DeletedProduction> ReadBeforeDeletion(const Tspr &record) {
    // Covers all queries from here on, including those in the loops; a single failed one makes the
    // result empty at the end. Deleting after an incomplete reading would lose values.
    const Answers answers;
    auto used = MaterialsOfProduction(record);
    if (!used)
        return {};
    // What scrap has of its own is left from when it was good.
    const FieldSet pieces = isGood(record) ? fieldsOf(record.Id) : FieldSet();
    for (const auto &[side, kind] : {std::pair(&used->inputs, modFields::InputFields),
                                     std::pair(&used->outputs, modFields::OutputFields)}) {
        for (IORecordWithFieldValues &material : *side) {
            FieldSet fields = modFields::ownerFieldDefs(u"ProF"_s, material.IORecord.Id_Prod, {}, kind);
            modFields::ReadFieldValuesInto(fields, u"ProF"_s, u"PrFi"_s, material.IORecord.Id,
                                           {.matching = true});
            for (const Field &field : std::as_const(fields)) {
                // Values equal to those of the pieces are left out, so that the new production can
                // supply its own.
                if (modFieldsGen::hasOwnValue(field, pieces))
                    material.FieldValues.append({field.Id, field.Var, field.ValueTexts});
            }
        }
    }
    return answers.areAll() ? std::optional(DeletedProduction{record, pieces, *used}) : std::nullopt;
}

// Expects the new production to be stored already, with the deleted amounts. It scales these to
// the new number of pieces, then lets the scrap of the deleted pieces follow.
bool CorrectReplacement(const DeletedProduction &deleted, const Tspr &made) {
    if (!deleted.materials.isEmpty()) {
        // Only the number differs from the new record, so changeQuantities sees the same product:
        // 10 deleted and 8 entered give a factor of 0.8.
        Tspr before = made;
        before.Qt = deleted.record.Qt;
        const QList<tsio> used = record::load<tsio>(
            {.table = u"TSIO"_s, .where = u"Id2="_s + sqlText(made.Id), .orderBy = u"Id"_s});
        if (!wasAnswered() || !changeQuantities(before, made, used))
            return false;
        QStringList told;
        const auto former = deleted.materials.inputs + deleted.materials.outputs;
        // Stored and former materials are paired by position, which relies on the new ones having
        // been stored inputs first and in the same order. A change to that order would mark the
        // wrong ones as told.
        for (qsizetype i = 0; i < std::min(used.size(), former.size()); ++i) {
            if (!former[i].IORecord.Id_Sync.isEmpty())
                told << used[i].Id;
        }
        SettleMovements(made, told);
    }
    if (!correctBadPieces(deleted.record, made, deleted.fields))
        return false;
    // Comes after the scrap has been corrected, so its final materials are settled.
    for (const Tspr &bad : BadPiecesOf(made))
        SettleMovements(bad);
    return true;
}

QList<Tspr> BadPiecesOf(const Tspr &good) {
    // The next good production ends the range. At the same moment the Id decides: after good
    // pieces with Id 7, those with Id 9 are the next.
    const Tspr next =
        record::load<Tspr>(
            {.table = u"TSPR"_s,
             .where = machineRange(good.Machine(), good.DateTime()) +
                      u" AND (MachDate>%1 OR Id>%2) AND "_s.arg(sqlText(good.MachDate), sqlText(good.Id)) +
                      modMain::IsOfProdType(u"TSPR"_s, modMain::GoodProduct),
             .orderBy = u"MachDate,Id"_s,
             .limit = 1})
            .value(0);
    // Scrap counts when it has the good product as input. It doesn't when it has values for that
    // product's fields on its own record, since those are left from when it was recorded as good.
    return record::load<Tspr>(
        {.table = u"TSPR"_s,
         .where = machineRange(good.Machine(), good.DateTime(), next.DateTime()) +
                  u" AND NOT %1 AND EXISTS (SELECT 1 FROM z9tsio t WHERE t.Id2=z9tspr.Id AND t.IO=1 AND "
                  "t.Id_Prod=%2) AND NOT EXISTS (SELECT 1 FROM z9prfi v JOIN z9prof f ON f.Id=v.Id_Field "
                  "WHERE v.Id2=z9tspr.Id AND f.Id2=%2)"_s.arg(
                      modMain::IsOfProdType(u"TSPR"_s, modMain::GoodProduct), sqlText(good.Id_Prod))});
}

bool PassOnFields(const QString &owner, const QString &machine, const FieldSet &formerFields) {
    if (formerFields.isEmpty())
        return true;
    // Includes what was laid aside, so that it has the corrected lot if it ever comes back.
    const QList<tsio> inputs = record::load<tsio>(
        {.table = u"TSIO"_s,
         .where = u"IO=1 AND Id2 IN (%1)"_s.arg(sqlTextList({owner, tsio::Former(owner)}))});
    return wasAnswered() && followPieces(inputs, owner, machine, formerFields);
}

bool CorrectMaterials(const Tspr &before, const Tspr &after, const FieldSet &formerFields,
                      const GoodPieces &good) {
    // The steps build on each other: moment and fields first, then amounts and materials, then the
    // scrap, and the output's fields last. A false from any step ends it, and the steps before it
    // are already written, so the caller's transaction has to take them back.
    if (before.MachDate != after.MachDate && !moveMaterials(after))
        return false;
    if (!PassOnFields(after.Id, after.Machine(), formerFields))
        return false;
    const GoodPieces pieces = good.product.isEmpty() ? ofOtherOrder(before, after) : good;
    const bool isOther = before.Id_Prod != after.Id_Prod || !pieces.product.isEmpty();
    // A correction of only the moment or the fields leaves amounts and materials alone.
    if (before.Qt != after.Qt || isOther) {
        const auto used = MaterialsOfProduction(before);
        if (!used)
            return false;
        QList<tsio> movements;
        for (const IORecordWithFieldValues &material : used->inputs + used->outputs)
            movements << material.IORecord;
        // With another product and no materials it still goes on, because replaceMaterials can add
        // those of the new one.
        const bool isCounted = movements.isEmpty() && before.Id_Prod == after.Id_Prod; // it tells nothing
        if (!isCounted && !(isOther ? replaceMaterials(before, after, movements, pieces)
                                    : changeQuantities(before, after, movements)))
            return false;
    }
    // The output record may have been created or brought back just above, so its fields can't be
    // copied earlier.
    return correctBadPieces(before, after, formerFields) && copyFieldsToOutput(after);
}

} // namespace modIO

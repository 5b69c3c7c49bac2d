/*
 * Loads, looks up, moves and deletes the material movements of an owner, which is a work order or
 * a production record. The lists come from one joined query that also finds each movement's
 * equivalence and pieces; sortMovements then parts them into inputs and outputs. Moving an order
 * and deleting an owner's movements each run in one transaction, since the field values (PrFi)
 * hang on the movement's id and have to change together with its row.
 */
#include "data/record/tsio.h"

#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/fields/fieldCalculations.h"
#include "data/fields/fieldChanges.h"
#include "data/fields/fieldTexts.h"
#include "data/record/modIO.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// Matches the owner's id as it is, so what was put under tsio::Former is not among the rows.
EdbQuery ofOwner(const QString &owner, const QString &fields = u"*"_s) {
    return {.table = u"TSIO"_s, .fields = fields, .where = u"Id2="_s + sqlText(owner)};
}

// Of some owners, with how the machine (else their own ones) counts the products, as
// modMain::GetProductWeightAndEquiv does, for all in one question. Nothing when there was no answer.
std::optional<modIO::Materials> countedMovements(const QString &owners, const QString &machine) {
    // MachDate ends with a stamp of 14 characters, and what stands before it is the machine. This
    // is an SQL expression for each row, while a given machine is one literal for all.
    const QString counting =
        machine.isEmpty() ? u"SUBSTRING(t.MachDate,1,CHAR_LENGTH(t.MachDate)-14)"_s : sqlText(machine);
    // The owners come as a whole comparison, IN with a list or = with a subquery. COALESCE prefers
    // the machine's equivalence to the product's and takes 1 without either. The joins with fields
    // and their values can repeat a movement; sorting by t.Id keeps its rows together, which the
    // loop below needs.
    const auto rows = edb().query(
        u"SELECT t.*,COALESCE(m.Equiv,p.Equiv,1),f.Id,v.Val,r.QT,s.Target FROM z9tsio t "
        "LEFT JOIN z9tspr r ON r.Id=t.Id2 LEFT JOIN z9sche s ON s.Id=t.Id2 "
        "LEFT JOIN z9mapr m ON m.Id=CONCAT(%3,'-',t.Id_Prod) "
        "LEFT JOIN z9prod p ON p.Id=t.Id_Prod LEFT JOIN z9prof f ON f.Id2=t.Id_Prod AND f.FClass=%1 "
        "LEFT JOIN z9prfi v ON v.Id2=t.Id AND v.Id_Field=f.Id WHERE t.Id2 %2 AND t.Id_Prod<>'' "
        "ORDER BY t.MachDate,t.Id,v.Id"_s.arg(QString::number(modFields::EquivalenceFactor), owners,
                                              counting));
    if (!rows)
        return {};
    // Positions behind t.*, in the order of the SELECT. The table has to deliver just the columns
    // that tsio lists: with these 16, the equivalence is at 16 and the planned quantity at 20.
    constexpr int equivalence = int(record::columnCount<tsio>);
    constexpr int field = equivalence + 1;
    constexpr int value = equivalence + 2;
    constexpr int made = equivalence + 3;
    constexpr int planned = equivalence + 4;
    modIO::Materials movements;
    for (int row = 0; row < rows->rowCount(); ++row) {
        modIO::Material next;
        // Of a repeated movement the first row counts; a row that can't be read is passed over.
        if (!record::readJoined(*rows, row, 0, static_cast<tsio &>(next)) ||
            (!movements.isEmpty() && movements.last().Id == next.Id))
            continue;
        next.unit.equivalence = rows->utf8(row, equivalence).toDouble();
        // The product having the field is enough, even when this movement has no value in it.
        next.hasOwnFactor = !rows->text(row, field).isEmpty();
        if (next.hasOwnFactor)
            next.unit.equivalence = modFields::withFactor(next.unit.equivalence, rows->text(row, value));
        // What a production made goes first, then the target of an order. With neither, pieces
        // keeps the default of Material.
        const double pieces = rows->utf8(row, made).toDouble();
        if (pieces != 0)
            next.pieces = pieces;
        else if (!rows->isNull(row, planned))
            next.pieces = rows->utf8(row, planned).toDouble();
        movements << next;
    }
    return movements;
}

} // namespace

void tsio::FillRecord() {
    Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
}

bool tsio::GetRecord(const QString &id) {
    return record::loadById(id, *this);
}

// Without append the lists are emptied even when there was no answer, so a caller never keeps old
// rows by mistake. Target and reference are replaced in copies only; the database keeps its own.
static bool sortMovements(const std::optional<modIO::Materials> &movements, tsio::Materials &inputs,
                          tsio::Materials &outputs, const tsio::LoadOptions &options) {
    if (!options.append) {
        inputs.clear();
        outputs.clear();
    }
    for (modIO::Material movement : movements.value_or(modIO::Materials())) {
        if (options.withoutTargets)
            movement.Target = 0;
        if (!options.reference.isEmpty())
            movement.Ref = options.reference;
        (movement.IO == tsio::Input ? inputs : outputs) << movement;
    }
    return movements.has_value();
}

bool tsio::Load(const QStringList &owners, Materials &inputs, Materials &outputs,
                const LoadOptions &options) {
    // No owners would make an empty IN (), which is no valid SQL; the result is then empty, but
    // counts as answered.
    auto movements = owners.isEmpty()
                         ? modIO::Materials()
                         : countedMovements(u"IN ("_s + sqlTextList(owners) + u')', options.machine);
    if (movements) // the database doesn't tell letter cases apart
        movements->removeIf([&](const modIO::Material &movement) { return !owners.contains(movement.Id2); });
    return sortMovements(movements, inputs, outputs, options);
}

// The selection goes into the statement as it is and may find one id at most, since it is compared
// with =. When it finds none, the lists get nothing and the result is still true.
bool tsio::LoadOfFound(const QString &selection, Materials &inputs, Materials &outputs,
                       const LoadOptions &options) {
    return sortMovements(countedMovements(u"=("_s + selection + u')', options.machine), inputs, outputs,
                         options);
}

// The flag is only ever cleared here, so the caller has to set it to true before.
bool tsio::CheckQT_IO(const QString &owner, bool &noneFound) {
    for (EdbRows rows(ofOwner(owner, u"QT"_s)); rows; rows.next()) {
        noneFound = false;
        if (rows.real("QT") == 0)
            return false;
    }
    return true;
}

QString tsio::GetOutputID(const QString &owner, const QString &product) {
    EdbQuery query = ofOwner(owner, u"Id"_s);
    query.where += u" AND IO="_s + QString::number(Output) + u" AND Id_Prod="_s + sqlText(product);
    query.limit = 1;
    return columnTexts(query).value(0);
}

// Both lists run in parallel: the same index is the same movement, and a product that was moved
// twice stands there twice.
void tsio::LoadIdProd2s(const QString &owner, QStringList &products, QStringList &ids) {
    products.clear();
    ids.clear();
    for (EdbRows rows(ofOwner(owner, u"Id,Id_Prod"_s)); rows; rows.next()) {
        products << rows.text("Id_Prod");
        ids << rows.text("Id");
    }
}

QString tsio::GetProd(const QString &id, double &quantity) {
    const EdbRows rows(
        {.table = u"TSIO"_s, .fields = u"Id_Prod,QT"_s, .where = u"Id="_s + sqlText(id), .limit = 1});
    if (!rows)
        return {};
    quantity = rows.real("QT");
    return rows.text("Id_Prod");
}

// --- Changes

bool tsio::RSchedule(const QString &order, double oldTarget, const QString &newMachine, double newTarget) {
    const QList<tsio> movements = record::load<tsio>(ofOwner(order));
    const auto move = [&](const tsio &movement) {
        modFields::PrepareOwnerFields({.owner = movement.Id_Prod,
                                       .record = movement.Id,
                                       .kind = modFields::AllKinds,
                                       .machine = newMachine});
        modFields::PushFieldSet();
        if (!modFields::SaveFieldValues(u"PrFi"_s, newMachine, {}, movement.Id))
            return false;
        // The target keeps its share of the order's: 100 of 1000 becomes 150 when the order goes
        // to 1500. An order that had no target gives no ratio, so the movement's stays.
        const double target = oldTarget == 0 ? movement.Target : movement.Target * newTarget / oldTarget;
        return record::sendUpdate<tsio>(movement.Id,
                                        ChangeRecord::update(u"TSIO"_s)
                                            .setKey(u"MachDate"_s, newMachine + movement.DateTime())
                                            .set(u"Target"_s, target));
    };
    // Has to live until the transaction is over, because each move pushes a field set.
    const modFields::KeepFieldSet callers;
    // The first move that fails ends the loop, and its false refuses the whole transaction.
    if (runInTransaction([&] { return std::all_of(movements.begin(), movements.end(), move); }))
        return true;
    record::tellRefused(VarnekLan::TranslateText(u"Schedule"_s));
    return false;
}

bool tsio::Delete(const QString &owner) {
    return runInTransaction([&] {
        // The ids are read before the rows go, since the field values can be found only by them.
        // An unanswered question looks like an owner without movements, hence wasAnswered before
        // anything is deleted.
        const QStringList movements = columnTexts(ofOwner(owner, u"Id"_s));
        return wasAnswered() &&
               std::all_of(movements.begin(), movements.end(),
                           [](const QString &movement) {
                               return modFields::DeleteOwnerFieldValues(u"PrFi"_s, movement);
                           }) &&
               VarnekCom::SendChange(u"Del TSIO"_s, ChangeRecord::remove(u"TSIO"_s).where(u"Id2"_s, owner));
    });
}

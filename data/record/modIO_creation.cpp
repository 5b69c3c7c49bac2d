// Makes the movements of a new order or production.
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/fields/newFieldValues.h"
#include "data/machine/productStandards.h"
#include "data/record/modIO.h"
#include "data/record/movementCells.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// Stores the field values of a new movement. Entered ones win; the source record fills just those
// fields that have no answer yet and hold a text there. The definitions are loaded first, for the
// new movement's product, direction and machine, because the source's values are read into that
// shared field set.
bool createFieldValues(const tsio &movement, const QString &source, bool forceDefaults,
                       modFieldsGen::EnteredValues values) {
    const modFields::KeepFieldSet callers;
    modFieldsGen::NewValuesRequest request;
    request.owner = movement.Id_Prod;
    request.record = movement.Id;
    request.kind = movement.IO;
    request.machDate = movement.MachDate;
    request.reload = false;
    modFields::LoadOwnerFieldDefs(u"ProF"_s, movement.Id_Prod, {}, movement.IO, movement.Machine());
    if (!source.isEmpty() && !forceDefaults) {
        modFields::LoadFieldValues(u"ProF"_s, u"PrFi"_s, source, {.matching = true});
        for (const Field &field : std::as_const(modFields::fields())) {
            if (!field.ValueTexts.isEmpty() && !modFields::answerFor(field, values))
                values.append({field.Id, field.Var, field.ValueTexts});
        }
    }
    return modFieldsGen::InsertFieldValues(request, values);
}

// The results are in the machine's units, since InsertIORecord multiplies them back into base
// units.
void setQuantities(const modIO::NewMovements &request, const modIO::Material &material, tsio &made) {
    if (request.areKept) {
        made.Target = material.counted(material.Target);
        made.Qt = material.counted(material.Qt);
        return;
    }
    // With 2 for one piece and 50 pieces, a plan gets Target 100 and Qt 0; a production gets 100
    // for both, or Qt 0 under SetQtToZero. A production without pieces gets the 2 as its Target
    // and Qt 0.
    const double ofOne = material.ofOnePiece();
    const bool areMade = !request.arePlanned && request.pieces != 0;
    made.Target = request.arePlanned || areMade ? ofOne * request.pieces : ofOne;
    made.Qt = areMade && !program().options->SetQtToZero ? made.Target : 0;
}

} // namespace

bool modIO::InsertIORecord(tsio &movement, const QString &source, bool forceDefaults,
                           const FieldAnswers &fieldValues, QString *error,
                           std::optional<double> knownEquivalence) {
    // Has to come before the field values, which are stored under movement.Id.
    movement.FillRecord();
    double weight = 0;
    double equivalence = knownEquivalence.value_or(1);
    // A factor among the new values counts for this quantity.
    if (!createFieldValues(movement, source, forceDefaults, fieldValues) ||
        (!knownEquivalence && !modMain::GetProductWeightAndEquiv(movement.Machine(), movement.Id_Prod,
                                                                 movement.Id, weight, equivalence)))
        return false;
    // An equivalence of 1000 turns 2 into 2000, and one of 0 counts as 1. From here on the
    // caller's movement holds the quantities as stored, even if sending it fails below.
    for (double *quantity : {&movement.Qt, &movement.Target, &movement.QTPrev})
        *quantity *= movementCells::usedEquivalence(equivalence);
    movement.Id_Sync.clear();
    movement.Id_Author = program().person.Id;
    movement.Created = VarnekUtiCommon::GetNowStamp();
    if (record::sendNew(movement, error))
        return true;
    record::tellRefused(VarnekLan::TranslateText(u"TheIO"_s).toLower());
    return false;
}

bool modIO::CreateIORecords(const NewMovements &request, const QList<IORecordWithFieldValues> &inputs,
                            const QList<IORecordWithFieldValues> &outputs, QString *error) {
    // Collected over both lists and booked once at the end, so that a movement that fails returns
    // before any consumption is booked.
    QList<Consumption::Cause> consumption = request.alsoConsumes;
    const auto create = [&](const IORecordWithFieldValues &source, tsio::Side side) {
        const Material &material = source.IORecord;
        tsio made;
        made.MachDate = request.machDate;
        made.Id2 = request.owner;
        made.IO = side;
        made.Id_Prod = material.Id_Prod;
        made.Ref = material.Ref;
        made.Confirm = material.Confirm;
        made.Produce = material.Produce;
        setQuantities(request, material, made);
        // Another product than the stored one has no id.
        const bool isKnown =
            !material.hasOwnFactor && !material.Id.isEmpty() && material.Machine() == made.Machine();
        // A known equivalence spares InsertIORecord the lookup. It is reused only if the material
        // has no factor of its own, still has its Id and stays on the same machine.
        if (!InsertIORecord(made, material.Id, request.forceDefaults, source.FieldValues, error,
                            isKnown ? std::optional(material.unit.equivalence) : std::nullopt))
            return false;
        if (request.arePlanned)
            return true; // and uses up nothing
        // InsertIORecord has converted made.Qt by now, so the consumption is booked in base units.
        consumption.append({.table = u"TSIO"_s,
                            .record = made.Id,
                            .product = made.Id_Prod,
                            .quantity = made.Qt,
                            .machDate = made.MachDate,
                            .kind = side});
        return true;
    };
    for (const auto &[materials, side] :
         {std::pair(&inputs, tsio::Input), std::pair(&outputs, tsio::Output)}) {
        if (request.clearFields)
            modFieldsGen::ResetGenericFields();
        for (const IORecordWithFieldValues &material : *materials) {
            if (!create(material, side))
                return false;
        }
    }
    // A failure here neither undoes the movements nor changes the result. The flag is only ever
    // set to true, so the caller must start it as false.
    if (!Consumption::CreateByLink(consumption) && request.isConsumptionMissing)
        *request.isConsumptionMissing = true;
    return true;
}

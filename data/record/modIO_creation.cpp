// Makes the movements of a new order or production from rows.
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/fields/newFieldValues.h"
#include "data/machine/productStandards.h"
#include "data/order/modPr.h"
#include "data/record/modIO.h"
#include "data/record/movementCells.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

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
        const FieldSet &fields = modFields::fields();
        for (qsizetype i = values.size(); i < fields.size(); ++i)
            values << (fields[i].ValueTexts.isEmpty() ? QStringList(fields[i].Values) : fields[i].ValueTexts);
    }
    return modFieldsGen::InsertFieldValues(request, values);
}

double divisor(double value) {
    return value == 0 ? 1 : value;
}

// What a row becomes: see the table in the header.
void setQuantities(const modIO::NewMovements &request, bool isRelation, const modIO::ParsedRow &row,
                   tsio &made) {
    const double perRow = row.Target;
    if (request.scale && request.byTarget) {
        made.Target = perRow * request.target / (isRelation ? 1 : divisor(request.sourceTarget));
    } else if (request.asIs && request.scale) {
        made.Target = perRow / divisor(request.target);
    } else if (request.asIs) {
        made.Target = perRow;
        made.Qt = isRelation ? 0 : row.Qt;
    } else {
        made.Target =
            perRow * request.quantity / divisor(request.scale ? request.target : request.sourceTarget);
        made.Qt = request.blockQuantities && program().options.SetQtToZero ? 0 : made.Target;
    }
}

} // namespace

bool modIO::InsertIORecord(tsio &movement, const QString &source, bool forceDefaults,
                           const QList<QStringList> &fieldValues, QString *error) {
    movement.FillRecord();
    double weight = 0;
    double equivalence = 1;
    if (!createFieldValues(movement, source, forceDefaults, fieldValues) ||
        !modMain::GetProductWeightAndEquiv(movement.Machine(), movement.Id_Prod, source, weight, equivalence))
        return false;
    tsio stored = movement;
    for (double *quantity : {&stored.Qt, &stored.Target, &stored.QTPrev})
        *quantity *= movementCells::usedEquivalence(equivalence);
    stored.Id_Sync.clear();
    stored.Id_Author = program().person.Id;
    stored.Created = VarnekUtiCommon::GetNowStamp();
    if (record::sendNew(stored, error))
        return true;
    record::tellRefused(VarnekLan::TranslateText(u"TheIO"_s).toLower());
    return false;
}

bool modIO::CreateIORecords(const NewMovements &request, const QList<IORecordWithFieldValues> &inputs,
                            const QList<IORecordWithFieldValues> &outputs, QString *error) {
    bool areRelations = false; // from the first row on that is no movement
    QList<Consumption::Cause> consumption = request.alsoConsumes;
    const auto create = [&](const IORecordWithFieldValues &source, tsio::Side side) {
        std::optional<ParsedRow> row = areRelations ? std::nullopt : ParseIORow(source.IORecord);
        if (!row) {
            areRelations = true;
            row = modPr::ParseRelationRow(source.IORecord);
        }
        if (!row)
            return true;
        tsio made;
        made.MachDate = request.machDate;
        made.Id2 = request.owner;
        made.IO = side;
        made.Id_Prod = row->Id_Prod;
        made.Ref = row->Ref;
        made.Confirm = row->Confirm;
        made.Produce = row->Produce;
        setQuantities(request, areRelations, *row, made);
        if (!InsertIORecord(made, row->Id, request.forceDefaults, source.FieldValues, error))
            return false;
        consumption.append({.table = u"TSIO"_s,
                            .record = made.Id,
                            .product = made.Id_Prod,
                            .quantity = made.Qt,
                            .machDate = made.MachDate,
                            .kind = side});
        return true;
    };
    for (const auto &[rows, side] : {std::pair(&inputs, tsio::Input), std::pair(&outputs, tsio::Output)}) {
        if (request.clearFields)
            modFieldsGen::ResetGenericFields();
        for (const IORecordWithFieldValues &row : *rows) {
            if (!create(row, side))
                return false;
        }
    }
    Consumption::CreateByLink(consumption);
    return true;
}

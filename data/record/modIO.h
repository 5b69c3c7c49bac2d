// Inputs and outputs: how machines count them, the rows that show them, and new ones made after others.
#pragma once
#include "data/consumption/Consumption.h"
#include "data/fields/FieldAnswer.h"
#include "data/record/tsio.h"

namespace modIO {

// What rows show beside the record; all but the equivalence is for people alone.
struct RowUnit {
    QString description;
    double weight = 0;      // kilograms of one base unit
    double equivalence = 1; // base units in one of the machine's
    bool inPercent = false;
};
RowUnit unitOf(const QString &product, const QString &language, double equivalence = 1);

// What went into a product or came out with it, is planned to, or belongs to each piece of it (a relation).
struct Material : tsio {
    RowUnit unit;
    double pieces = 1;        // that the target is for; 0: it doesn't tell what one piece takes
    bool hasOwnFactor = true; // else all movements of the product at the machine have this equivalence
    bool isNextLot = false;   // the pieces before began with another one

    double counted(double baseUnits) const; // as the machine counts
    double ofOnePiece() const;              // as the machine counts
};
using Materials = QList<Material>;

// The cells of a row: date and time, quantity, its weight, target, its weight, product, description, Id, Id2,
// Ref, QTPrev and the other columns from Id_Sync on. Quantities are shown as the machine counts.
constexpr int rowCells = 18;
QString BuildIORow(const Material &material);

// --- New records

// Stores one movement under a new id. Its quantities come in as the machine counts, and leave as they are
// stored. Fields without an entered value take that of the source record, unless the defaults are forced. The
// user is told when the movement can't be sent.
bool InsertIORecord(tsio &movement, const QString &source, bool forceDefaults,
                    const FieldAnswers &fieldValues, QString *error = nullptr,
                    std::optional<double> knownEquivalence = {});

// What an owner needs, after what one piece takes. A production that has made nothing yet tells the next ones
// what one piece takes.
struct NewMovements {
    QString owner; // work order or production record
    QString machDate;
    double pieces = 0;                           // made or planned
    bool arePlanned = false;                     // nothing is used up yet
    bool areKept = false;                        // amounts as they are, with what somebody has entered
    bool forceDefaults = false;                  // see InsertIORecord
    bool clearFields = false;                    // forget the generic fields before each list
    QList<Consumption::Cause> alsoConsumes = {}; // what else is looked up with the movements' consumption
    bool *isConsumptionMissing = nullptr; // set when it could not be booked: the movements stay all the same
};

} // namespace modIO

// A material with the values that were entered for its fields.
struct IORecordWithFieldValues {
    modIO::Material IORecord;
    FieldAnswers FieldValues;
};

namespace modIO {

// Stops at the first that can't be created.
bool CreateIORecords(const NewMovements &request, const QList<IORecordWithFieldValues> &inputs,
                     const QList<IORecordWithFieldValues> &outputs, QString *error = nullptr);

} // namespace modIO

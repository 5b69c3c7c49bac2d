// Inputs and outputs as the rows of grids, and back into records.
#pragma once
#include "data/consumption/Consumption.h"
#include "data/record/tsio.h"

#include <optional>

// A row of an input or output, or of a product relation, with the values that were entered for its fields.
struct IORecordWithFieldValues {
    QString IORecord;
    QList<QStringList> FieldValues; // as modFieldsGen::AskFields hands them out
};

namespace modIO {

// One row: date and time, quantity, its weight, target, its weight, product, description, Id, Id2, Ref,
// QTPrev and the other columns from Id_Sync on. Quantities are in the product's unit on the machine.
constexpr int rowCells = 18;
struct RowUnit {
    QString description;
    double weight = 0;
    double equivalence = 1;
    bool inPercent = false;
};
QString BuildIORow(const tsio &movement, const RowUnit &unit);
struct ParsedRow : tsio { // quantities and dates as the row has them
    QString dateText;
    QString description;
};
std::optional<ParsedRow> ParseIORow(const QString &row); // nothing for a row that is none

// Puts the rows of movements into a list of rows. equivalences: how many base units one unit is, for each.
void BuildSortedIORows(const QList<tsio> &movements, const QList<double> &equivalences,
                       const QString &language, bool inPercent, QStringList &rows);
RowUnit unitOf(const QString &product, const QString &language, bool inPercent, double equivalence = 1);

// --- New records

// Stores one movement, whose quantities are in the product's unit on the machine, under a new id. Fields
// without an entered value take that of the source record, unless the defaults are forced. The user is told
// when the movement can't be sent.
bool InsertIORecord(tsio &movement, const QString &source, bool forceDefaults,
                    const QList<QStringList> &fieldValues, QString *error = nullptr);

// Gives an owner the movements of the rows.
//
//  scale  byTarget  asIs    quantity         target
//  yes    yes       -       0                row's target * target / sourceTarget
//  yes    no        yes     0                row's target / target
//  yes    no        no      as the target    row's target * quantity / target
//  no     -         yes     the row's own    the row's own
//  no     -         no      as the target    row's target * quantity / sourceTarget
//
// Relations are for one piece: the first line doesn't divide them, and their own quantity is 0. A divisor of
// 0 counts as 1.
struct NewMovements {
    QString owner; // work order or production record
    QString machDate;
    double sourceTarget = 0; // for how many pieces the rows are
    double quantity = 0;     // pieces made
    double target = 0;       // pieces to be made
    bool scale = false;
    bool byTarget = false;
    bool asIs = false;
    bool blockQuantities = false; // 0 in place of what was made, where the option SetQtToZero says so
    bool forceDefaults = false;   // see InsertIORecord
    bool clearFields = false;     // forget the generic fields before each list
    QList<Consumption::Cause> alsoConsumes = {}; // what else is looked up with the movements' consumption
};
// Stops at the first that can't be created.
bool CreateIORecords(const NewMovements &request, const QList<IORecordWithFieldValues> &inputs,
                     const QList<IORecordWithFieldValues> &outputs, QString *error = nullptr);

} // namespace modIO

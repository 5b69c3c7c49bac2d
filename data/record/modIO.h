// Inputs and outputs as the rows of grids, and back into records.
#pragma once
#include "data/record/tsio.h"

#include <optional>

// A row of an input or output, or of a product relation, with the values that were entered for its fields.
struct IORecordWithFieldValues {
    QString IORecord;
    QList<QStringList> FieldValues; // as modFieldsGen::AskFields hands them out
};

namespace modIO {

// One row: date and time, quantity, its weight, target, its weight, product, description, and the other
// columns of tsio from Id on, with QTPrev behind Ref. Quantities are in the unit of the product on the
// machine.
constexpr int rowCells = 18;
struct RowUnit {
    QString description;
    double weight = 0;
    double equivalence = 1;
    bool inPercent = false;
};
QString BuildIORow(const tsio &movement, const RowUnit &unit);
struct ParsedRow : tsio { // quantities as the row has them
    QString dateText;
    QString description;
};
std::optional<ParsedRow> ParseIORow(const QString &row); // nothing for a row that is none
// Puts the rows of the movements, each counted in so many base units, into a list of rows.
void BuildSortedIORows(const QList<tsio> &movements, const QList<double> &equivalences,
                       const QString &language, bool inPercent, QStringList &rows);

// --- New records

// Stores one movement with its fields; it gets a new id. Its quantities are in the product's unit on the
// machine. source: the record whose field values count where none were entered. The user is told when it
// can't be sent.
bool InsertIORecord(tsio &movement, const QString &source, bool forceFields,
                    const QList<QStringList> &fieldValues);

// Gives an owner the movements of the rows.
//
//  scale  byTarget  asIs   quantity                               target
//  yes    yes              0                                      row's × target / sourceTarget
//  yes    no        yes    0                                      row's / target
//  yes    no        no     as the target                          row's × quantity / target
//  no               yes    the row's own                          the row's own
//  no               no     as the target                          row's × quantity / sourceTarget
//
// Relations are for one piece: sourceTarget doesn't divide them in the first line, and none has a quantity of
// its own. A divisor of 0 counts as 1.
struct NewMovements {
    QString owner; // work order or production record
    QString machDate;
    double sourceTarget = 0; // for how many pieces the rows are
    double quantity = 0;     // how many were made
    double target = 0;       // how many are to be made
    bool scale = false;
    bool byTarget = false;
    bool asIs = false;
    bool blockQuantities = false; // 0 instead of what was made, where the option SetQtToZero says so
    bool forceFields = false;
    bool clearFields = false; // forget the generic fields before each list
};
// Stops at the first that can't be created.
bool CreateIORecords(const NewMovements &request, const QList<IORecordWithFieldValues> &inputs,
                     const QList<IORecordWithFieldValues> &outputs);

} // namespace modIO

// Adds, changes and deletes materials of a production record or a work order: the record, its user-defined
// fields, the consumption that follows it, its order and the ERP system agree afterwards, whatever fails. The
// user was told when something did.
#pragma once
#include "data/fields/newFieldValues.h"
#include "data/record/tsio.h"

struct Tspr;

namespace modIO {

struct MovementChange {
    QString orderId;             // number of the owner's order
    bool isRecorded = false;     // with a production, which must still be there
    bool isReported = false;     // to the ERP system
    bool isWeighed = false;      // quantities are told in kilograms
    double weight = 1;           // of one base unit
    double equivalence = 1;      // base units in one of the machine's
    bool countsForOrder = false; // the owner groups other products: what comes out is made for their orders
};

// The values of a record that has no fields of its product yet, as they were asked for.
struct NewFields {
    modFieldsGen::NewValuesRequest request;
    modFieldsGen::EnteredValues answers;
};
// A new record; gives it its ERP id. completeOrder: has all that it is to make, and may end.
bool AddMovement(tsio &movement, const MovementChange &how, const NewFields &fields, QString &completeOrder);

// The fields are those of the current set; another product has new ones.
bool ChangeMovement(const tsio &before, tsio &after, const MovementChange &how, QString &completeOrder,
                    const std::optional<NewFields> &newFields = {});

enum class DeletedMovement {
    Failed,
    Kept, // the ERP system has it and takes no changes now
    Deleted,
};
DeletedMovement DeleteMovement(const tsio &movement, const MovementChange &how);

// The production was corrected: what the ERP system knows of its materials follows them. It hears of the
// others that are named, too.
void SettleMovements(const Tspr &production, const QStringList &also = {});

} // namespace modIO

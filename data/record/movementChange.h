// Adds, changes and deletes materials of a production record or a work order: the record, its user-defined
// fields, the consumption that follows it, its order and the ERP system agree afterwards, whatever fails. The
// user was told when something did.
#pragma once
#include "data/fields/newFieldValues.h"
#include "data/record/tsio.h"

namespace modIO {

struct MovementChange {
    QString orderId;             // number of the owner's order
    bool isReported = false;     // to the ERP system
    bool isWeighed = false;      // quantities are told in kilograms
    double weight = 1;           // of one base unit
    double equivalence = 1;      // base units in one of the machine's
    bool countsForOrder = false; // what the owner groups is what its order has made
};

// A new record with the answers for its fields; gives it its ERP id.
bool AddMovement(tsio &movement, const MovementChange &how, const modFieldsGen::NewValuesRequest &fields,
                 const modFieldsGen::EnteredValues &answers);

// The fields are those of the current set. targetReached: the order has all that it is to make.
bool ChangeMovement(const tsio &before, tsio &after, const MovementChange &how, bool &targetReached);

enum class DeletedMovement {
    Failed,
    Kept, // the ERP system has it and takes no changes now
    Deleted,
};
DeletedMovement DeleteMovement(const tsio &movement, const MovementChange &how);

} // namespace modIO

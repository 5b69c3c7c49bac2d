// Writes what a person has changed on the picture of an area, and only this: elements that this person
// doesn't see, and those that others have drawn meanwhile, stay.
#pragma once
#include "data/area/GrLi.h"

struct LayoutChange {
    std::optional<GrLi> former; // as it was read; nothing: it is new
    std::optional<GrLi> now;    // nothing: it is deleted
};

namespace layoutChanges {

// Has somebody else done something else to one of them since? In a transaction nobody does any more before it
// ends. Throws when the database doesn't answer.
bool areContradicted(const QList<LayoutChange> &changes);
// In a transaction.
bool store(const QList<LayoutChange> &changes, QString *reason);

} // namespace layoutChanges

// Changes of what a machine consumed (table TsCo) and of why it was too much (TsTc), with all that follows.
// Each is stored as a whole or not at all; whoever calls tells the person how it ended.
#pragma once
#include "data/consumption/Consumption.h"
#include "data/record/tstc.h"

namespace consumptionChange {

struct Outcome {
    bool isStored = false;
    bool isChangedElsewhere = false; // so nothing was stored
    QString reason = {};             // of a failure, if there is one to tell
    // Of an issue: a neighbour stays as it was, since it is somebody else's or leaves no other way.
    bool hasForeignNeighbour = false;
    bool hasUnmatched = false;
};

// --- Entries. `since` is the start of the period that the central station counts anew.
Outcome insert(const Consumption &entry, const QString &since);
Outcome change(const Consumption &former, const Consumption &now, const QString &since);
Outcome remove(const Consumption &entry, const QString &since);

// --- Issues. Those of one type at a machine follow each other without a gap, and the last one is open: where
// one has ended and none has followed, "No issue" stands, its code is 0. Whatever begins or ends at another
// time lets the others make room for it: what held there goes on behind it. Without an end, it goes on until
// the next one begins.
Outcome insert(const tstc &issue);
Outcome change(const tstc &former, const tstc &now);
Outcome remove(const tstc &issue, const QString &since);
// From then on nobody knows the reason yet.
Outcome divide(const tstc &issue, const QString &at);

} // namespace consumptionChange

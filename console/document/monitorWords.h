// The words for what stands as numbers in the row of a monitor, in the order of their lists.
#pragma once
#include "data/machine/Moni.h"

namespace console {

const QStringList &vendorNames();
// Of a driver in that list; the first place for those that are no longer offered.
int GetVendorIndex(int code);
Moni::Vendor vendorAt(int place);

const QStringList &signalKinds(); // from Moni::Counter on
const QStringList &signalTypes(); // from Moni::Production on

// What a signal type asks of the other entries.
bool isPulse(int type);
bool isCounter(int type);
bool hasIndicator(int type); // counts one of several quantities
bool hasThreshold(int type); // tells by its speed whether the machine works
bool isMeasure(int type);
bool needsMachine(int type);

} // namespace console

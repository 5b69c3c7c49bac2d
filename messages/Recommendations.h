// Tells who has just recorded a stop or another product how long it took before: in the register, where the
// record's badge leads, and once for each kind in the message window.
#pragma once
#include "data/record/Tstu.h"

namespace Recommendations {

void plugIn(); // once at the start of the program

// On a period of a machine, when it waits or has a failure.
void StatusManual(const QString &id, QList<quint8> &shown);
// On a change of product: how long until it was produced.
void ResultManual(const QString &id, const QString &machDate, const QString &product, QList<quint8> &shown);

} // namespace Recommendations

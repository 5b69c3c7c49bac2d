// What a machine was doing at a moment.
#pragma once
#include <QString>

namespace modMain {

// The time usage of a machine at a moment; with a type the last one of that type. Empty when nothing is known
// in the days that live records reach back.
constexpr int AnyTimeUsage = 255;
QString GetMachineTimeUsageAt(const QString &machine, const QString &dateTime, int type,
                              QString *start = nullptr);

} // namespace modMain

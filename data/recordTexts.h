// How screens write what records hold.
#pragma once
#include <QString>

namespace modMain {

QString InOutText(double inOut); // IN or OUT
// A stamp as people read it, always with its time; empty for an empty one.
QString DateWithMidnight(const QString &stamp);
// A stamp as people read it, always with its time; empty for an empty one.
QString DateWithMidnight(const QString &stamp);
// A time of day (hh:mm:ss) within a period becomes a stamp: of its first day, or of the last one behind
// midnight.
QString TimeOfDayToStamp(const QString &start, const QString &end, const QString &time);
QString GetOrderActiveText(int state);
QString GetSPCItemTypeText(int type);

} // namespace modMain

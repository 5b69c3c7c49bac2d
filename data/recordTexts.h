// How screens write what records hold.
#pragma once
#include <QString>

namespace modMain {

QString InOutText(double inOut); // IN or OUT
// A stamp as people read it, always with its time; empty for an empty one.
QString DateWithMidnight(const QString &stamp);
QString NormaliseDateText(const QString &stamp); // the same without a time at midnight
QString FormatDateText(const QString &date);     // a typed date as a stamp; empty for what is none
QString DateToTimeKey(const QString &date);      // its time as hhmmss
// A time of day (hh:mm:ss) within a period becomes a stamp: of its first day, or of the last one behind
// midnight.
QString TimeOfDayToStamp(const QString &start, const QString &end, const QString &time);
QString GetOrderActiveText(int state);
QString GetSPCItemTypeText(int type);

// Flags in grids are crosses.
QString OneToX(const QString &flag);
QString BoolToX(const QString &flag); // True, False or a number; throws for anything else
quint8 XToOne(const QString &cross);

// Links in grids begin with "*", and searches for what contains a text.
QString LikePattern(const QString &text);
QString ExpandStarPrefix(const QString &text);

} // namespace modMain

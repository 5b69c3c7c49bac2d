// The stamps that dashboards get their period in.
#pragma once
#include <QDateTime>

namespace dashboardTime {

// Fourteen digits, or eight for midnight; month 13 is January of the next year. Without a text no date;
// throws when it is no number.
QDateTime ToDate(const QString &stamp);
QString FormatYYYYMMDDhhmmss(const QDateTime &time);

} // namespace dashboardTime

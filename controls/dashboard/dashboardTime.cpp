/*
 * Converts between the digit stamps of a period and date-times, which are in UTC so that no clock
 * change shifts or skips an hour.
 */
#include "controls/dashboard/dashboardTime.h"

#include "platform/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace dashboardTime {

QDateTime ToDate(const QString &stamp) {
    if (stamp.isEmpty())
        return {};
    const auto part = [&](int from, int length) {
        bool ok = false;
        const int number = stamp.mid(from, length).toInt(&ok);
        if (!ok)
            throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
        return number;
    };
    // Counts on from 1 January, so that days and months past the end roll over: "20240230" is 1
    // March 2024.
    const QDate day = QDate(part(0, 4), 1, 1).addMonths(part(4, 2) - 1).addDays(part(6, 2) - 1);
    const QDateTime midnight(day, QTime(0, 0), Qt::UTC);
    constexpr int withTime = 14;
    // With any length but 14, digits after the day are ignored.
    return stamp.size() == withTime ? midnight.addSecs(part(8, 2) * 3600 + part(10, 2) * 60 + part(12, 2))
                                    : midnight;
}

QString FormatYYYYMMDDhhmmss(const QDateTime &time) {
    return QString::number(time.date().year()) + time.toString(u"MMddHHmmss"_s);
}

} // namespace dashboardTime

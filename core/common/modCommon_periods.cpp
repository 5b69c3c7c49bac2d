// When periodic tasks come due.
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "platform/clock.h"
#include <cmath>

namespace modCommon {
namespace {

constexpr int minutesOfDay = 1440;
constexpr int minutesOfWeek = 7 * minutesOfDay;
constexpr int minutesOfMonth = 30 * minutesOfDay;
constexpr int minutesOfYear = 365 * minutesOfDay;

double minutesToMake(double pieces, double rate) {
    return pieces / rate / 60;
}

} // namespace

QDateTime PeriodStart(const QDateTime &date, int minutes, QStringView timeOfDay, int weekday) {
    if (minutes < minutesOfDay)
        return Regional::SafeNow().addSecs(-60 * qint64(minutes));
    // Before the time of day at which it begins, it is still yesterday.
    QDate day = date.date().addDays(date < VarnekUtiCommon::DateWithTimeText(date, timeOfDay) ? -1 : 0);
    if (minutes >= minutesOfYear) {
        day = QDate(day.year(), 1, 1);
    } else if (minutes >= minutesOfMonth) {
        day = QDate(day.year(), day.month(), 1);
    } else if (minutes >= minutesOfWeek) {
        if (weekday < 1 || weekday > 7)
            return clockwork::emptyDate();
        const int todaysWeekday = day.dayOfWeek() % 7 + 1;
        day = day.addDays(-((todaysWeekday - weekday + 7) % 7));
    }
    return VarnekUtiCommon::DateWithTimeText(QDateTime(day, QTime(0, 0), Qt::UTC), timeOfDay);
}

int GetWeekNumber(const QDate &date, int firstDay) {
    const int startsAt = QDate(date.year(), 1, 1).dayOfWeek() % 7;
    const int before = (startsAt - firstDay + 7) % 7; // days of week 1 in the old year
    return 1 + (date.dayOfYear() - 1 + before) / 7;
}

int IntervalClass(float rate, const TaskInterval &interval, bool isLaunchedOnEvents) {
    if (isLaunchedOnEvents)
        return 1;
    const double ofQuantity = rate != 0 ? minutesToMake(interval.quantity, rate) : interval.quantity;
    double shortest = 0;
    for (const double minutes : {ofQuantity, interval.minutes, interval.productionMinutes}) {
        if (minutes > 0 && (shortest == 0 || minutes < shortest))
            shortest = minutes;
    }
    if (shortest == 0)
        return 0;
    if (shortest < minutesOfWeek)
        return 2;
    if (shortest < 2 * minutesOfWeek)
        return 3;
    if (shortest < minutesOfMonth)
        return 4;
    if (shortest < 2 * minutesOfMonth)
        return 5;
    return int(std::min(std::floor(shortest / minutesOfMonth) + 4, 255.0));
}

DueState TaskDueState(const QDateTime &now, double rate, const DueTask &task) {
    double interval = task.interval.minutes != 0 ? task.interval.minutes : task.interval.productionMinutes;
    if (task.interval.quantity != 0) {
        if (rate == 0)
            return {WHITE};
        interval = minutesToMake(task.interval.quantity, rate);
    }
    if (interval == 0)
        return {task.due >= now ? YELLOW : RED};

    const double toleranceSeconds = task.toleranceAfter / 100.0 * interval * 60;
    const QDateTime limit = task.due.addSecs(std::llround(toleranceSeconds));
    if (now > limit)
        return {WHITE};
    const int minutesLeft = int(now.secsTo(limit) / 60);
    if (now > task.due.addSecs(std::llround(toleranceSeconds / 2)))
        return {RED, minutesLeft};
    const bool isForUser = !task.userTeams.isEmpty() && task.userTeams.split(u',').contains(task.team);
    const bool isInShift = now >= task.shiftStart && now < task.shiftEnd;
    return {isForUser && isInShift ? GREEN : YELLOW, minutesLeft};
}

} // namespace modCommon

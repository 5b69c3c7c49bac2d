#include "platform/clock.h"

#include <QHash>
#include <atomic>
#include <chrono>
#include <ctime>
#include <thread>

namespace clockwork {
namespace {

// Threads that read for screens look at the clock, too.
std::atomic<bool> frozen = false;
std::atomic<qint64> frozenWallClock = 0; // milliseconds
std::atomic<qint64> frozenTicks = 0;

qint64 realTicks() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// Of the computer's zone at a wall-clock time, in seconds: the former one in the hour that comes twice, and
// in the one that is skipped.
qint64 offsetAt(const QDateTime &wallClock) {
    constexpr int halfHour = 1800;
    thread_local QHash<qint64, qint64> known; // to find it out reads a file each time
    const qint64 begin = wallClock.toSecsSinceEpoch() / halfHour * halfHour;
    if (const auto kept = known.constFind(begin); kept != known.cend())
        return *kept;
    const auto offsetOf = [](qint64 moment) {
        return qint64(QDateTime::fromSecsSinceEpoch(moment).offsetFromUtc());
    };
    constexpr int day = 24 * 3600;
    const qint64 before = offsetOf(begin - day), after = offsetOf(begin + day);
    const bool hasChanged = offsetOf(begin - before) != before && offsetOf(begin - after) == after;
    return known[begin] = hasChanged ? after : before;
}

} // namespace

QDateTime localNow() {
    if (frozen)
        return QDateTime::fromMSecsSinceEpoch(frozenWallClock, Qt::UTC);
    // To find out the zone's offset reads a file each time; within a second it stays.
    thread_local qint64 knownSecond = -1;
    thread_local qint64 offset = 0;
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    if (now / 1000 != knownSecond) {
        knownSecond = now / 1000;
        offset = qint64(QDateTime::fromMSecsSinceEpoch(now).offsetFromUtc()) * 1000;
    }
    return QDateTime::fromMSecsSinceEpoch(now + offset, Qt::UTC);
}

bool isTimeRepeated(const QDateTime &moment) {
    constexpr int hour = 3600;
    const QDateTime local = moment.toLocalTime();
    return !frozen && local.addSecs(-hour).offsetFromUtc() > local.offsetFromUtc();
}

qint64 secondsBetween(const QDateTime &from, const QDateTime &to) {
    return from.secsTo(to) - (offsetAt(to) - offsetAt(from));
}

int millisecondsToday() {
    return localNow().time().msecsSinceStartOfDay();
}

qint64 tickCount() {
    return frozen ? frozenTicks.load() : realTicks();
}

qint64 secondsSince(qint64 ticks) {
    return (tickCount() - ticks) / 1000;
}

qint64 clockLead() {
    if (frozen)
        return frozenWallClock - frozenTicks;
    timespec sinceStart{};
    clock_gettime(CLOCK_BOOTTIME, &sinceStart);
    return QDateTime::currentMSecsSinceEpoch() -
           (qint64(sinceStart.tv_sec) * 1000 + sinceStart.tv_nsec / 1'000'000);
}

void sleep(qint64 milliseconds) {
    if (frozen)
        step(milliseconds);
    else
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

QDateTime emptyDate() {
    static const QDateTime date(QDate(1899, 12, 30), QTime(0, 0), Qt::UTC);
    return date;
}

void freezeAt(const QDateTime &wallClock) {
    if (!frozen)
        frozenTicks = realTicks();
    frozenWallClock = QDateTime(wallClock.date(), wallClock.time(), Qt::UTC).toMSecsSinceEpoch();
    frozen = true;
}

void step(qint64 milliseconds) {
    if (!frozen)
        freezeAt(localNow());
    frozenWallClock += milliseconds;
    frozenTicks += milliseconds;
}

void unfreeze() {
    frozen = false;
}

} // namespace clockwork

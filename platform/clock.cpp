#include "platform/clock.h"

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

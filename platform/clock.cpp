#include "platform/clock.h"

#include <chrono>
#include <ctime>
#include <thread>

namespace clockwork {
namespace {

struct Frozen {
    QDateTime wallClock;
    qint64 ticks = 0;
};
std::optional<Frozen> frozen;

qint64 realTicks() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

} // namespace

QDateTime localNow() {
    if (frozen)
        return frozen->wallClock;
    const QDateTime now = QDateTime::currentDateTime();
    return QDateTime(now.date(), now.time(), Qt::UTC);
}

int millisecondsToday() {
    return localNow().time().msecsSinceStartOfDay();
}

qint64 tickCount() {
    return frozen ? frozen->ticks : realTicks();
}

qint64 secondsSince(qint64 ticks) {
    return (tickCount() - ticks) / 1000;
}

qint64 clockLead() {
    if (frozen)
        return frozen->wallClock.toMSecsSinceEpoch() - frozen->ticks;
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
    frozen =
        Frozen{QDateTime(wallClock.date(), wallClock.time(), Qt::UTC), frozen ? frozen->ticks : realTicks()};
}

void step(qint64 milliseconds) {
    if (!frozen)
        freezeAt(localNow());
    frozen->wallClock = frozen->wallClock.addMSecs(milliseconds);
    frozen->ticks += milliseconds;
}

void unfreeze() {
    frozen.reset();
}

} // namespace clockwork

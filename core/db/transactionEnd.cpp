/*
 * Holds the start and the fate of the latest transaction and decides from them whether its steps
 * may run again. begin resets both, note gathers errors, and runInTransaction asks mayTryAgain
 * after a failure.
 */
#include "core/db/transactionEnd.h"

#include "core/db/EDB.h"
#include "core/system/sides.h"
#include "platform/clock.h"

#include <QRandomGenerator>
#include <QThread>

namespace transactionEnd {
namespace {

struct Latest {
    qint64 begun = 0; // tick count
    bool wasEnded = false;
};
Latest &latest() {
    static sides::Own<Latest> transaction;
    return *transaction;
}

} // namespace

void begin() {
    latest() = {clockwork::tickCount(), false};
}

void note(const odbc::Error &error) {
    // A later harmless error must not wipe out the one that ended the transaction.
    latest().wasEnded |= error.endsTransaction();
}

bool mayTryAgain(int attempts) {
    constexpr int most = 3;
    // A server that keeps silent would hold up whoever waits each time.
    const bool wasSilent = 2 * clockwork::secondsSince(latest().begun) >= edb().patience();
    if (!latest().wasEnded || attempts >= most || wasSilent || edb().inTransaction())
        return false;
    // 0 to 19 ms after the first attempt, 0 to 39 after the second.
    QThread::msleep(QRandomGenerator::global()->bounded(20U * unsigned(attempts)));
    return true;
}

} // namespace transactionEnd

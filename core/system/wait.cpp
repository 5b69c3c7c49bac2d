/*
 * Pauses the caller, either asleep or in a nested event loop that a timer ends.
 */
#include "core/system/wait.h"
#include "core/db/EDB.h"
#include "platform/clock.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>

namespace VarnekUti {

void WaitSeconds(double seconds, bool letEvents) {
    const auto milliseconds = qRound64(seconds * 1000);
    if (!letEvents) {
        clockwork::sleep(milliseconds);
        return;
    }
    // Handlers that the loop runs could otherwise use the database in the middle of the caller's
    // transaction.
    Q_ASSERT_X(!edb().inTransaction(), "VarnekUti", "Events would run inside a transaction");
    QEventLoop loop;
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, &loop, &QEventLoop::quit);
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

} // namespace VarnekUti

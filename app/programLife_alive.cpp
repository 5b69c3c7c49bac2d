/*
 * Lets one program at a time hold a terminal through a lock file, and keeps up the mark that tells
 * it is alive. A second program that may not wait leaves an order to show the window, which the
 * first one finds when it polls the marker.
 */
#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "app/loginWays.h"
#include "app/programLife.h"
#include "core/system/AliveMarker.h"
#include "data/machine/notifications.h"
#include "platform/clock.h"
#include "platform/paths.h"

using namespace Qt::StringLiterals;

namespace modMain {

std::unique_ptr<QLockFile> TakeTerminal(bool waits) {
    constexpr int longestEnd = 20'000; // milliseconds
    auto lock = std::make_unique<QLockFile>(terminalLock());
    // Zero switches off the age limit; otherwise the lock of a program that runs for long could
    // pass for a stale one.
    lock->setStaleLockTime(0);
    // Only a lock held by someone else is a refusal. After another error, such as a folder without
    // write access, the program goes on with a lock it does not hold.
    if (lock->tryLock(waits ? longestEnd : 0) || lock->error() != QLockFile::LockFailedError)
        return lock;
    if (!waits)
        AliveMarker().order(AliveMarker::ShowWindow);
    return nullptr;
}

void CheckPendingUpdate(bool withAlerts) {
    constexpr qint64 refreshEvery = 5000;
    static AliveMarker marker;
    static std::optional<qint64> lastMark;
    const qint64 now = clockwork::tickCount();
    const bool isDue = !lastMark || now - *lastMark > refreshEvery;
    if (isDue)
        lastMark = now;
    QList<int> colours;
    if (withAlerts) {
        static auto *notifications =
            new modGUI_Uti::DeviceNotifications; // its thread may outlive static ones
        const modGUI_Uti::NotificationColours &all = notifications->colours();
        colours = QList<int>(all.begin(), all.end());
        notifications->readAgain();
    }
    // Polled on each call, so orders are met at once, while the mark is due only at the first call
    // and after more than 5000 milliseconds.
    switch (marker.poll(isDue, colours)) {
    case AliveMarker::ShowWindow:
        frmMain::ShowMax();
        break;
    case AliveMarker::Quit:
        modGUI_Uti::QuitApplication(false, false);
        break;
    case AliveMarker::UpdateInstalls:
        the<frmMain>().exitSoon(false);
        the<frmMessage>().ShowMessage(u"UpdateInProcess"_s, {}, {.seconds = 30, .holdsCaller = false});
        break;
    default:
        break;
    }
}

} // namespace modMain

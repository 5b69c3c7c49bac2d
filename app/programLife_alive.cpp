#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "app/loginWays.h"
#include "app/programLife.h"
#include "data/machine/notifications.h"
#include "platform/clock.h"
#include "platform/paths.h"

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

QString markerFile() {
    return paths::clientFolder() + u"/Z9Restart.txt"_s;
}

// The readers expect this very form: a command is one digit alone, and a blank on both sides of it is none.
bool writeAliveMarker(bool withAlerts) {
    QStringList colours;
    for (const int colour :
         withAlerts ? modGUI_Uti::GetDeviceNotificationColours() : modGUI_Uti::NotificationColours{})
        colours << QString::number(colour);
    const QByteArray text = " 0 \r\n" + colours.join(u';').toLatin1() + "\r\n";
    // In place and in one go: readers never find half a file, and nobody waits for the disk every few
    // seconds.
    QFile marker(markerFile());
    return marker.open(QIODevice::ReadWrite | QIODevice::Unbuffered) && marker.write(text) == text.size() &&
           marker.resize(text.size());
}

int commandIn(QByteArray line) {
    while (line.endsWith('\n') || line.endsWith('\r'))
        line.chop(1);
    return line.size() == 1 && line[0] >= '0' && line[0] <= '9' ? line[0] - '0' : NoCommand;
}

} // namespace

std::unique_ptr<QLockFile> TakeTerminal(bool waits) {
    constexpr int longestEnd = 20'000; // milliseconds
    auto lock = std::make_unique<QLockFile>(paths::clientFolder() + u"/tarskZ9.lock"_s);
    lock->setStaleLockTime(0);
    if (lock->tryLock(waits ? longestEnd : 0) || lock->error() != QLockFile::LockFailedError)
        return lock;
    QFile marker(markerFile());
    if (marker.open(QIODevice::WriteOnly))
        marker.write(QByteArray::number(ShowWindow) + "\r\n");
    return nullptr;
}

int PollAliveMarker(bool due, bool withAlerts) {
    static bool hadAlerts = false;
    const bool clearAlerts = std::exchange(hadAlerts, withAlerts);
    QFile marker(markerFile());
    if (!marker.exists()) {
        writeAliveMarker(withAlerts);
        return NoCommand;
    }
    if (!marker.open(QIODevice::ReadOnly))
        return NoCommand;
    const int command = commandIn(marker.readLine());
    marker.close();
    if (command == NoCommand && !due && !withAlerts && !clearAlerts)
        return NoCommand;
    return writeAliveMarker(withAlerts) ? command : NoCommand;
}

void CheckPendingUpdate(bool withAlerts) {
    constexpr qint64 refreshEvery = 5000;
    static std::optional<qint64> lastMark;
    const qint64 now = clockwork::tickCount();
    const bool due = !lastMark || now - *lastMark > refreshEvery;
    if (due)
        lastMark = now;
    switch (PollAliveMarker(due, withAlerts)) {
    case ShowWindow:
        frmMain::ShowMax();
        break;
    case Quit:
        modGUI_Uti::QuitApplication(false, false);
        break;
    case UpdateInstalls:
        the<frmMain>().exitSoon(false);
        the<frmMessage>().ShowMessage(u"UpdateInProcess"_s, {}, {.seconds = 30, .holdsCaller = false});
        break;
    default:
        break;
    }
}

} // namespace modMain

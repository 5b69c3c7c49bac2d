/*
 * Starts, restarts, shows and ends the main program through process calls and orders left in the
 * alive marker. restart and AppShow pass through begin, which refuses while one of them is under
 * way, and close with finish, at once or after a timer. SendTermination goes past that gate, makes
 * begin refuse from then on, and looks every second until the program is gone.
 */
#include "restarter/Companion.h"

#include "core/system/VarnekProcWin.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "restarter/Watch.h"

#include <QFileInfo>
#include <QLockFile>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace restarter {

static const QString updater = u"Z9UPDATER.EXE"_s;

// 0 when it doesn't run. Others may work on this computer with the same program from the same folder.
static qint64 mainProgram() {
    qint64 id = 0;
    QString host, name;
    const bool isHeld = QLockFile(terminalLock()).getLockInfo(&id, &host, &name);
    // The id in the lock file isn't enough: the file can outlive its program and the system can
    // give the id to another process, so the name has to match too.
    return isHeld && process::isRunning(id, u"TARSKZ9.EXE"_s) ? id : 0;
}

bool Companion::begin(const QString &text) {
    if (m_isEnding || std::exchange(m_isBusy, true))
        return false;
    emit says(text);
    return true;
}

void Companion::finish() {
    m_isBusy = false;
    emit finished();
}

void Companion::restart() {
    const qint64 hanging = mainProgram();
    if (!begin(hanging ? u"Restarting..."_s : u"Starting..."_s))
        return;
    VarnekProcWin::KillProcessByName(updater);
    if (!hanging)
        return start();
    VarnekProcWin::KillProcess(hanging);
    QTimer::singleShot(5000, this, &Companion::start);
}

void Companion::AppShow() {
    const bool runs = mainProgram() != 0;
    if (!begin(runs ? u"Showing..."_s : u"Starting..."_s))
        return;
    if (!runs)
        return start();
    order(AliveMarker::ShowWindow, u"AppShow"_s);
    QTimer::singleShot(2000, this, &Companion::finish);
}

void Companion::order(AliveMarker::Command command, const QString &procedure) const {
    if (!m_marker.order(command))
        logError(procedure, paths::clientFolder());
}

// It may have come back by itself, or not have ended: there is never a second one.
void Companion::start() {
    const QString program = paths::programFolder() + u"/tarskZ9"_s;
    if (!mainProgram()) {
        order(AliveMarker::NoCommand, u"Restart"_s); // what the last one was to do isn't meant for the next
        if (!QFileInfo(program).isExecutable()) {
            emit missing();
        } else if (!process::start(program, {u"R"_s}, paths::programFolder())) {
            emit says(logError(u"Restart"_s, program));
            QTimer::singleShot(3000, this, &Companion::finish);
            return;
        }
    }
    finish();
}

void Companion::SendTermination() {
    if (std::exchange(m_isEnding, true))
        return;
    if (!mainProgram()) {
        emit ended();
        return;
    }
    order(AliveMarker::Quit, u"SendTermination"_s);
    waitForEnd(30);
}

void Companion::waitForEnd(int seconds) {
    const qint64 left = mainProgram();
    // Counts down from 30 with a second between calls; at 0 a program that still runs is killed.
    if (left && seconds > 0) {
        QTimer::singleShot(1000, this, [this, seconds] { waitForEnd(seconds - 1); });
        return;
    }
    // A killed program may not have taken up the order to quit, so it is withdrawn instead of
    // waiting in the marker for the next one.
    if (left && VarnekProcWin::KillProcess(left))
        order(AliveMarker::NoCommand, u"SendTermination"_s);
    VarnekProcWin::KillProcessByName(updater);
    emit ended();
}

} // namespace restarter

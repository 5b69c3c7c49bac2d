#include "restarter/Companion.h"

#include "core/system/VarnekProcWin.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "restarter/Watch.h"

#include <QFileInfo>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace restarter {

static const QString mainProgram = u"TARSKZ9.EXE"_s;
static const QString updater = u"Z9UPDATER.EXE"_s;

static bool isRunning() {
    return VarnekProcWin::FindProcessId(mainProgram) != 0;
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
    const bool runs = isRunning();
    if (!begin(runs ? u"Restarting..."_s : u"Starting..."_s))
        return;
    VarnekProcWin::KillProcessByName(updater);
    if (!runs)
        return start();
    VarnekProcWin::KillProcessByName(mainProgram);
    QTimer::singleShot(5000, this, &Companion::start);
}

void Companion::AppShow() {
    const bool runs = isRunning();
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
    if (!isRunning()) {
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
    if (!isRunning()) {
        emit ended();
        return;
    }
    order(AliveMarker::Quit, u"SendTermination"_s);
    waitForEnd(30);
}

void Companion::waitForEnd(int seconds) {
    if (isRunning() && seconds > 0) {
        QTimer::singleShot(1000, this, [this, seconds] { waitForEnd(seconds - 1); });
        return;
    }
    if (VarnekProcWin::KillProcessByName(mainProgram))
        order(AliveMarker::NoCommand, u"SendTermination"_s); // else the next one ends at once
    VarnekProcWin::KillProcessByName(updater);
    emit ended();
}

} // namespace restarter

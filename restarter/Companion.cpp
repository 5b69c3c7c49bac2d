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
    if (std::exchange(m_isBusy, true))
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
    m_marker.order(AliveMarker::ShowWindow);
    QTimer::singleShot(2000, this, &Companion::finish);
}

// It may have come back by itself, or not have ended: there is never a second one.
void Companion::start() {
    const QString program = paths::programFolder() + u"/tarskZ9"_s;
    if (!isRunning()) {
        if (!QFileInfo(program).isExecutable())
            emit missing();
        else if (!process::start(program, {u"R"_s}, paths::programFolder()))
            logError(u"Restart"_s, program);
    }
    finish();
}

void Companion::SendTermination() {
    if (!isRunning())
        return finish();
    m_marker.order(AliveMarker::Quit);
    m_isBusy = true;
    waitForEnd(30);
}

void Companion::waitForEnd(int seconds) {
    if (isRunning() && seconds > 0) {
        QTimer::singleShot(1000, this, [this, seconds] { waitForEnd(seconds - 1); });
        return;
    }
    if (VarnekProcWin::KillProcessByName(mainProgram))
        m_marker.order(AliveMarker::NoCommand); // else the next one ends at once
    VarnekProcWin::KillProcessByName(updater);
    finish();
}

} // namespace restarter

/*
 * Turns the age of the main program's marker and the colours of its alerts into the notice to
 * show. Seven flags, one for each area, decide what counts; they are read from a single line of
 * settings at the start and written back after each change. tick() has to be called at intervals
 * with what is shown now, because a restart is proposed only at the second stale look.
 */
#include "restarter/Watch.h"

#include "core/system/RunTimeError.h"
#include "platform/paths.h"
#include "platform/ui/Dialogs.h"

#include <QDateTime>
#include <QFile>

using namespace Qt::StringLiterals;

namespace restarter {

static QString settingsFile() {
    return paths::clientFolder() + u"/Z9Restart.ini"_s;
}

QString logError(const QString &procedure, const QString &file) {
    const QString error = u"%1-Path/file access error"_s.arg(RunTimeError::PathAccess);
    const QString now = QLocale().toString(QDateTime::currentDateTime(), QLocale::ShortFormat);
    const QString line = now + u';' + procedure + u';' + error + u": "_s + file + u"\r\n"_s;
    if (!paths::write(paths::recordFolder() + u"/Z9Restart.err"_s, line.toUtf8()))
        ui::messageBox(u"Error in DebugToFile: "_s + error, ui::StopIcon, u"tarsk Z9 Task Bar"_s);
    return error;
}

Watch::Watch() {
    if (!m_marker.age() && !m_marker.order(AliveMarker::NoCommand))
        logError(u"CheckAndCreateRestartFile"_s, paths::clientFolder());
    if (!INI_Read())
        INI_Write();
}

bool Watch::INI_Read() {
    QFile file(settingsFile());
    const QByteArrayList fields =
        file.open(QIODevice::ReadOnly) ? file.readLine().trimmed().split(';') : QByteArrayList();
    // Without a file, or with too few fields, the flags stay as the class sets them: the first on,
    // the others off. Text that is no number counts as 0.
    if (fields.size() < areas)
        return false;
    for (int area = 0; area < areas; ++area)
        m_flags[area] = fields[area].trimmed().toDouble() != 0;
    return true;
}

void Watch::INI_Write() const {
    QByteArrayList fields;
    for (const bool flag : m_flags)
        fields.append(flag ? "1" : "0");
    if (!paths::write(settingsFile(), fields.join(';') + "\r\n"))
        logError(u"INI_Write"_s, settingsFile());
}

bool Watch::ignoresAll() const {
    return std::none_of(m_flags.begin(), m_flags.end(), [](bool flag) { return flag; });
}

void Watch::toggle(Area area) {
    const bool watchesAlerts =
        std::any_of(m_flags.begin() + 1, m_flags.end(), [](bool flag) { return flag; });
    if (area == Application && m_flags[Application] && watchesAlerts)
        return;
    m_flags[area] = !m_flags[area];
    // From all off, toggle(Results) saves 1;0;1;0;0;0;0.
    if (m_flags[area])
        m_flags[Application] = true;
    INI_Write();
}

void Watch::ignoreAll() {
    m_flags.fill(false);
    INI_Write();
}

Watch::Notice Watch::tick(Notice shown) {
    constexpr int stale = 20; // seconds
    if (!m_flags[Application])
        return Notice::None;
    // No age counts as 20 seconds, so as stale; an age below 0 is stale too, as after the clock
    // was set back.
    const qint64 age = m_marker.age().value_or(stale);
    if (age >= stale || age < 0) {
        // The first stale look keeps what is shown, the second asks for the restart. Once that is
        // shown it stays, without counting on.
        if (shown == Notice::Restart || ++m_staleTicks < 2)
            return shown;
        m_staleTicks = 0;
        return Notice::Restart;
    }
    m_colours = m_marker.alertColours();
    // The colours have no entry for the program itself: Schedule is area 1 and has colour 0. A
    // list that is too short gives 0, so no alert.
    for (int area = Schedule; area < areas; ++area) {
        if (m_flags[area] && m_colours.value(area - 1) != 0)
            return Notice::Alerts;
    }
    m_staleTicks = 0;
    return Notice::None;
}

} // namespace restarter

// Starts the tasks of the server: programs that work for a while and then end. With a session of the server
// API the server starts them, else they stand beside the console.
#pragma once
#include "console/ServerSession.h"

#include <optional>

namespace modLaunch {

// With the task's own values, if it has any.
console::ServerAnswer RequestTask(console::ServerSession &session, const QString &task, const QString &host,
                                  const QString &port, const std::optional<QStringList> &values = {});
// On this computer. Throws when it can't be started.
void StartTask(const QString &task, const QStringList &arguments);

// Which failure a machine is going to have; the log tells what comes of it.
struct Forecast {
    bool includeIdle = false;
    bool includeResults = false;
    QString excludedFailures; // ids, parted by commas
    QString moment;           // stamp
    QString machine;
    int limit = 0; // changes that count
};
// On this computer always. False when it can't be started, or one is at work.
bool LaunchEnvision(const console::ServerSession &session, const Forecast &forecast);

} // namespace modLaunch

namespace modLaunchBigData {

// What to condense into the data that forecasts learn from.
struct Preparation {
    int realTimeDays = 0;
    QString machine; // empty: all
    QString from;    // stamps
    QString to;
    bool breaksOnNewShift = false;
    bool generatesStates = false;
    bool checksStates = false;
};
// False when the same is being prepared already, or with the reason.
bool LaunchBigData(console::ServerSession &session, const Preparation &what, bool &isRunning, QString &error);

} // namespace modLaunchBigData

namespace modReportsCacheCommon {

// The server that the session knows renews its cache of reports every minute; without one this computer does.
// The message comes from the server, or tells why not.
bool ReportsCacheSchedule(console::ServerSession &session, const QString &host, int port, QString &message);

} // namespace modReportsCacheCommon

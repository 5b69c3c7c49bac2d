#include "console/server/taskLaunch.h"

#include "comm/modReportsCacheCommon.h"
#include "console/server/VarnecStaWin.h"
#include "core/db/VarnekLogWin.h"
#include "core/system/RunTimeError.h"
#include "platform/paths.h"
#include "platform/process.h"

using namespace Qt::StringLiterals;
using console::ServerAnswer;
using console::ServerSession;

static const QString mostDetail = u"0"_s; // of what the task writes to the log

static QString digit(bool value) {
    return value ? u"1"_s : u"0"_s;
}

static QStringList placeOf(const ServerSession &session) {
    return {session.account.host, QString::number(session.account.port), session.companyId()};
}

static void noteLaunch(const QString &procedure, const QString &task, const QStringList &arguments) {
    VarnekLogWin::WriteLogRecord(VarnekLogWin::VeryHighDetail, procedure,
                                 u"Launching %1 (%2)"_s.arg(task, arguments.join(u' ')));
}

ServerAnswer modLaunch::RequestTask(ServerSession &session, const QString &task, const QString &host,
                                    const QString &port, const std::optional<QStringList> &values) {
    console::ServerValues request{{u"taskName"_s, task},
                                  {u"host"_s, host},
                                  {u"port"_s, port},
                                  {u"directory"_s, paths::programFolder()}};
    if (values)
        request.append({u"extParams"_s, values->join(u',')});
    return session.post(u"console/TaskHandler"_s, request);
}

void modLaunch::StartTask(const QString &task, const QStringList &arguments) {
    const QString folder = paths::programFolder();
    const QString program = paths::toOpen(folder + u"/tarskZ9_"_s + task);
    if (!process::start(program, arguments, folder))
        throw RunTimeError(RunTimeError::PathAccess, u"%1 can't be started"_s.arg(program));
}

bool modLaunch::LaunchEnvision(const ServerSession &session, const Forecast &forecast) {
    const QString task = u"ENVISION"_s;
    try {
        if (!VarnecStaWin::StatusTaskNotRunning(task))
            return false;
        const QString isTest = digit(true), isOfOneMachine = digit(true);
        const QStringList arguments = placeOf(session) + QStringList{mostDetail,
                                                                     digit(forecast.includeIdle),
                                                                     digit(forecast.includeResults),
                                                                     isTest,
                                                                     forecast.excludedFailures,
                                                                     forecast.moment,
                                                                     forecast.machine,
                                                                     isOfOneMachine,
                                                                     QString::number(forecast.limit)};
        noteLaunch(u"LaunchEnvision"_s, task, arguments);
        StartTask(task, arguments);
        return true;
    } catch (const RunTimeError &) {
        return false;
    }
}

bool modLaunchBigData::LaunchBigData(ServerSession &session, const Preparation &what, bool &isRunning,
                                     QString &error) {
    const QString task = u"BIGDATA"_s;
    const QString byPerson = digit(true);
    try {
        isRunning = !VarnecStaWin::StatusTaskNotRunning(
            task, QStringList{what.machine, what.from, what.to, byPerson}.join(u' '));
        if (isRunning)
            return false;
        const QStringList arguments = placeOf(session) + QStringList{mostDetail,
                                                                     QString::number(what.realTimeDays),
                                                                     what.machine,
                                                                     what.from,
                                                                     what.to,
                                                                     digit(what.breaksOnNewShift),
                                                                     digit(what.generatesStates),
                                                                     digit(what.checksStates),
                                                                     byPerson};
        noteLaunch(u"LaunchBigData"_s, task, arguments);
        if (!session.usesApi()) {
            modLaunch::StartTask(task, arguments);
            return true;
        }
        const ServerAnswer answer =
            modLaunch::RequestTask(session, task, arguments[0], arguments[1], arguments);
        if (!answer.isDone())
            error = u"Error from API: "_s + answer.reason();
        return answer.isDone();
    } catch (const RunTimeError &failure) {
        error = QString::fromUtf8(failure.what());
        return false;
    }
}

bool modReportsCacheCommon::ReportsCacheSchedule(ServerSession &session, const QString &host, int port,
                                                 QString &message) {
    if (!session.hasApi())
        return ReportsCacheSchedule(session.companyId(), port, paths::programFolder(), message);
    const ServerAnswer answer =
        modLaunch::RequestTask(session, u"ReportsCache"_s, host, QString::number(port), QStringList());
    message = answer.isDone() ? answer.data : answer.reason();
    return answer.isDone();
}

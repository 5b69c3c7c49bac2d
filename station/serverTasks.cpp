/*
 * Starts the programs that work beside the station, in two ways. start() serves a request: it
 * makes the program's arguments from the task's name and the values sent, and starts it or throws.
 * EveryMinute::tick() has to be called again and again; it keeps one process for each task and
 * starts it anew when it has ended and the minute is over.
 */
#include "station/serverTasks.h"

#include "comm/modReportsCacheCommon.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "platform/paths.h"
#include "platform/process.h"

using namespace Qt::StringLiterals;

namespace serverTasks {

void EveryMinute::tick() {
    constexpr int minute = 60'000;
    for (const auto &[name, task] : tasks.asKeyValueRange()) {
        Run &run = m_runs[name];
        // A run that outlasts the minute isn't doubled: the task waits until its program has
        // ended.
        if (run.program.state() != QProcess::NotRunning || !run.start.hasPassed(minute))
            continue;
        process::endWithUs(run.program);
        run.program.start(task.program, task.arguments);
        if (!run.program.waitForStarted())
            qWarning().noquote() << task.program << "can't be started";
    }
}

// As the task's program takes them; `values` are those that the console sends along.
static QStringList argumentsOf(const QString &task, const QStringList &values) {
    const CompanyState &company = program().company;
    const QStringList place{company.CurrentDBIP, QString::number(company.CurrentDBPort),
                            company.CurrentCompanyId};
    if (task ==
        "AUTOCALENDAR"_L1) { // the log's detail comes as the place in a list that begins with the least
        constexpr int mostDetail = 2;
        // The detail is counted from the other end: 0 becomes 2, 1 stays 1 and 2 becomes 0. A
        // missing value reads as 0 and becomes 2.
        return place + QStringList{QString::number(mostDetail - values.value(0).toInt())} + values.mid(1);
    }
    if (task == "OPTIMIZER"_L1)
        return place + QStringList{u"1"_s};
    // The first three values sent stand where server, port and company belong; the station's own
    // take their place.
    if (task == "BIGDATA"_L1)
        return place + values.mid(place.size());
    if (task == "UPDATESERVER"_L1) {
        const QStringList paths{{}, values.mid(3).join(u','), {}}; // backup, new versions, database programs
        // All goes as a single argument, which the task's main() takes apart at each #. The
        // request was split at commas, so what follows the third value is joined by them again.
        return {
            (place + QStringList{u"1"_s, {}, values.value(1), values.value(2), u"1"_s} + paths).join(u'#')};
    }
    throw RunTimeError(RunTimeError::InvalidArgument, u"task unknown"_s);
}

QString start(const HttpRequest &request) {
    const QString task = request[u"taskName"_s];
    if (task == "ReportsCache"_L1) {
        const CompanyState &company = program().company;
        QString message;
        if (!modReportsCacheCommon::ReportsCacheSchedule(company.CurrentCompanyId, company.CurrentDBPort,
                                                         paths::programFolder(), message))
            throw RunTimeError(RunTimeError::PathAccess, message);
        return u"The cache of reports is renewed every minute"_s;
    }
    const QStringList arguments = argumentsOf(task, request[u"extParams"_s].split(u','));
    // argumentsOf() has thrown for a name it doesn't know, so only names listed there become part
    // of a path.
    if (!process::start(paths::programFolder() + u"/tarskZ9_"_s + task, arguments, paths::programFolder()))
        throw RunTimeError(RunTimeError::PathAccess,
                           u"The program of the task %1 can't be started"_s.arg(task));
    return {};
}

} // namespace serverTasks

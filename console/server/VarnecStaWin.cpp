/*
 * Decides whether a task may start, by the rows that running tasks keep in the table z9stat.
 * StatusTaskNotRunning() reads the rows with the same name and parameters and has isOver() judge
 * them one by one. For this computer the process itself is looked up and may be ended; for another
 * host only its latest sign of life counts. Rows of this host are deleted once their process is
 * gone.
 */
#include "console/server/VarnecStaWin.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/db/requireAnswer.h"
#include "platform/clock.h"
#include "platform/identity.h"
#include "platform/process.h"

using namespace Qt::StringLiterals;

namespace VarnecStaWin {
namespace {

const QString programs = u"tarskZ9"_s; // begins the names of all tasks

// After so many minutes without a sign of life a task hangs. One that isn't listed has to give a sign in
// each.
int longestSilence(const QString &name) {
    static const QHash<QString, int> minutes{
        {u"CENTRALMPORT"_s, 2},    {u"RESTARTSERVICE"_s, 2},  {u"ALERTSUPDATE"_s, 10},
        {u"EXCHANGED1"_s, 30},     {u"SCHEEXCH"_s, 30},       {u"SCHEUPDQT"_s, 30},
        {u"SENDER"_s, 30},         {u"RECALC"_s, 60},         {u"AUTOCHANGES"_s, 120},
        {u"AUTOCTRL"_s, 120},      {u"AUTOCONS"_s, 120},      {u"BIGDATA"_s, 120},
        {u"CALCMTBF"_s, 120},      {u"CALCOEE"_s, 120},       {u"CALCOCE"_s, 120},
        {u"CALCSPCLIMITS"_s, 120}, {u"PRODSYNC"_s, 120},      {u"AUTOCALENDAR"_s, 480},
        {u"STOCKPACK"_s, 1430},    {u"OPTIMIZER"_s, 1430},    {u"UPDATESERVER"_s, 1430},
        {u"ENVISION"_s, 2880},     {u"REPORTSCACHE"_s, 10080}};
    // The value for a name that isn't listed is 0, and the names have to match in upper and lower
    // case.
    return minutes.value(name);
}

// As the clock shows them: from 10:00:59 to 10:01:00 it is one.
qint64 minutesSince(const QString &stamp) {
    const auto minute = [](const QDateTime &moment) { return moment.toSecsSinceEpoch() / 60; };
    // Both moments are cut to whole minutes before the subtraction, not after it; the difference
    // of the seconds would give 0 in the example above.
    return minute(VarnekUtiCommon::StampToDate(VarnekUtiCommon::GetNowStamp())) -
           minute(VarnekUtiCommon::StampToDate(stamp));
}

void note(int level, const QString &text) {
    VarnekLogWin::WriteLogRecord(level, u"StatusTaskNotRunning"_s, text);
}

// It may end by itself when it is asked to; the system needs a moment for the others. False: it goes on.
bool end(qint64 pid) {
    constexpr int patience = 5000, look = 100; // milliseconds
    // Looks up to 50 times, 100 ms apart, and once more at the end, so that an end during the last
    // pause counts too.
    const auto waitForEnd = [pid] {
        for (int waited = 0; waited < patience && process::isRunning(pid, programs); waited += look)
            clockwork::sleep(look);
        return !process::isRunning(pid, programs);
    };
    RequestProcessEnd(pid);
    // The process is ended by force only after the first wait has failed, and then gets a second
    // one. This can hold up the caller for about ten seconds.
    return waitForEnd() || (process::endWithChildren(pid) && waitForEnd());
}

struct Run {
    QString task;
    qint64 pid;
    QString host;
    QString alive; // stamp of the latest sign
};

// Nothing holds back another one; the log tells why.
bool isOver(const Run &run, bool kill) {
    const int threshold = longestSilence(run.task);
    const bool isHere = run.host.compare(GetHostName(), Qt::CaseInsensitive) == 0;
    // A row without a stamp is not silent, as there is nothing to measure from; the cases below
    // treat it separately. With a threshold of 30, a silence of 30 minutes is still allowed and 31
    // is too long.
    const bool isSilent = !run.alive.isEmpty() && minutesSince(run.alive) > threshold;
    const QString program = u"process with PID %1 "_s.arg(run.pid);
    const auto over = [&](const QString &reason) {
        note(VarnekLogWin::Warning, u"Task %1 not running: "_s.arg(run.task) + reason);
        return true;
    };
    const auto running = [&](int level, const QString &reason) {
        note(level, u"Task %1 running: "_s.arg(run.task) + reason);
        return false;
    };
    // Comes before any look at the stamp: a process that is gone is over, however fresh its last
    // sign.
    if (isHere && !process::isRunning(run.pid, programs)) {
        DeleteStatRow(run.task, run.pid);
        return over(program + u"was in stat but was not running"_s);
    }
    const QString silence = u"not alive for more than %1 minutes"_s.arg(threshold);
    // A process elsewhere can't be looked up, so a missing or old stamp is enough. Its row stays,
    // because DeleteStatRow() deletes only rows of this host.
    if (!isHere && (run.alive.isEmpty() || isSilent))
        return over(program + u"of %1 was "_s.arg(run.host) + silence);
    // Here go the tasks that are left alone: those elsewhere with a recent sign, even if the
    // caller wants to kill, and those here that are neither silent nor to be killed. From here on
    // the process is on this computer and has to end.
    if (!isHere || !(kill || isSilent))
        return run.alive.isEmpty()
                   ? running(VarnekLogWin::Warning, program + u"is in stat but alive update is null"_s)
                   : running(VarnekLogWin::VeryHighDetail,
                             u"alive updated in less than %1 minutes"_s.arg(threshold));
    if (!end(run.pid))
        return running(VarnekLogWin::Warning, program + u"could not be ended"_s);
    // Only after the end is certain; a row deleted earlier would let a second run start beside the
    // first.
    DeleteStatRow(run.task, run.pid);
    return over(isSilent ? u"process was killed because it was "_s + silence
                         : u"process was killed as requested by caller"_s);
}

} // namespace

QString GetHostName() {
    static const QString name = identity::computerName();
    return name;
}

bool DeleteStatRow(const QString &name, qint64 pid) {
    // No matching row is a success as well, since the count is then 0.
    return edb().execute(u"DELETE FROM z9stat WHERE Name=? AND Host=? AND PID=?"_s,
                         {name, GetHostName(), pid}) >= 0;
}

void RequestProcessEnd(qint64 pid, const QString &host) {
    QString error;
    if (edb().execute(u"UPDATE z9stat SET ReqEnd=1 WHERE PID=? AND Host=?"_s, {pid, host}, &error) < 0)
        throw RunTimeError(edb().writeError().number, error);
}

bool StatusTaskNotRunning(const QString &name, const QString &parameters, bool kill) {
    const auto rows =
        edb().query(u"SELECT PID,Host,Alive FROM z9stat WHERE Name=? AND ParamsUni=?"_s, {name, parameters});
    // Has to stand before the first use of rows, which is not checked for null below.
    requireAnswer();
    if (rows->rowCount() == 0)
        note(VarnekLogWin::VeryHighDetail, u"Task %1 not running: not found in stat"_s.arg(name));
    for (int row = 0; row < rows->rowCount(); ++row) {
        // The first run that goes on settles the answer, and later rows aren't looked at. Runs
        // before it may already have been ended and their rows deleted.
        if (!isOver({name, rows->text(row, 0).toLongLong(), rows->text(row, 1), rows->text(row, 2)}, kill))
            return false;
    }
    return true;
}

} // namespace VarnecStaWin

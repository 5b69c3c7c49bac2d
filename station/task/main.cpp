// A task of the server. The program stands under the name of each task, works for a moment in each second, so
// that nobody at a machine waits for it, and ends when it is done or asked to.
#include "core/common/VarnekUtiCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/db/keyRange.h"
#include "data/record/Envi.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "station/FailureCauses.h"
#include "station/PlannedCalendar.h"
#include "station/ProgramRow.h"
#include "station/Settings.h"
#include "station/TerminalQueue.h"
#include "station/company.h"
#include "station/database.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QTimer>
#include <iostream>

using namespace Qt::StringLiterals;

namespace {

// Works for a moment and tells how many percent are done.
using Work = std::function<int()>;
constexpr int done = 100;
constexpr int moment = 200; // milliseconds

// All of them begin with server, port and company.
struct Task {
    const char *name;
    Work (*begin)(const QStringList &arguments);
    // Two runs with different ones may work at the same time.
    QString (*parameters)(const QStringList &arguments) = [](const QStringList &) { return QString(); };
};

void log(int level, const QString &text) {
    VarnekLogWin::WriteLogRecord(level, u"Task"_s, text);
}

Work planCalendar(const QStringList &arguments) {
    constexpr int from = 8;
    const auto calendar = std::make_shared<PlannedCalendar>(arguments.value(from));
    calendar->ask({});
    return [calendar] {
        try {
            calendar->tick();
        } catch (const RunTimeError &failure) {
            if (!database::isHopeless(failure))
                throw;
            log(VarnekLogWin::Error, QString::fromUtf8(failure.what())); // the other machines get theirs
        }
        return calendar->percentDone();
    };
}

// Of one machine or all, from one stamp to another
enum BigDataArgument { BigDataMachine = 5, BigDataFrom, BigDataTo, BigDataKind = 11 };

// Changes may belong to no machine.
void prepareMachine(const QString &machine, const QString &from, const QString &to) {
    DbTransaction transaction;
    if (!machine.isEmpty())
        database::execute(u"INSERT IGNORE INTO z9bigd (DateTime,Mach_Id) SELECT RIGHT(MachDate,14),? FROM "
                          "z9tspr_h WHERE "_s +
                              machineRange(machine, from, VarnekUtiCommon::StampAfter(to, 1)),
                          {machine});
    database::execute(
        u"UPDATE z9chan SET BIGDATA=1 WHERE Id_Mach=? AND DateTimeStart>=? AND DateTimeStart<=?"_s,
        {machine, from, to});
    transaction.commit();
}

Work prepareBigData(const QStringList &arguments) {
    QStringList machines{arguments.value(BigDataMachine)};
    if (machines.first().isEmpty())
        machines << database::query(u"SELECT Id FROM z9mach"_s)->texts(0);
    return [=, ready = qsizetype(0)]() mutable {
        QElapsedTimer used;
        used.start();
        for (; ready < machines.size() && used.elapsed() < moment; ++ready)
            prepareMachine(machines[ready], arguments.value(BigDataFrom), arguments.value(BigDataTo));
        return int(done * ready / machines.size());
    };
}

QString bigDataParameters(const QStringList &arguments) {
    return QStringList{arguments.value(BigDataMachine), arguments.value(BigDataFrom),
                       arguments.value(BigDataTo), arguments.value(BigDataKind)}
        .join(u' ');
}

// At a moment, for a machine; or what is known of all is learnt anew
enum ForecastArgument { ForecastMoment = 8, ForecastMachine, ForecastOfOne };

bool isRetraining(const QStringList &arguments) {
    return arguments.value(ForecastOfOne) == "0"_L1;
}

void foreseeOne(const QString &machine, const QString &moment) {
    FailureCauses::foresee(machine, VarnekUtiCommon::StampToDate(moment));
    Envi failure;
    const QString expected =
        failure.GetTU(machine, moment)
            ? u"%1 at %2, probability %3 %"_s.arg(failure.Id_TU,
                                                  localform::dateText(VarnekUtiCommon::StampToDate(
                                                      VarnekUtiCommon::StampOf(failure.MachDate))),
                                                  localform::fixedText(100 * failure.Prob, 0))
            : u"no failure"_s;
    log(VarnekLogWin::VeryHighDetail, u"Machine %1: %2 expected"_s.arg(machine, expected));
}

Work foresee(const QStringList &arguments) {
    return [=] {
        if (!isRetraining(arguments))
            foreseeOne(arguments.value(ForecastMachine), arguments.value(ForecastMoment));
        return done;
    };
}

QString forecastParameters(const QStringList &arguments) {
    return isRetraining(arguments) ? u"RETRAINING"_s : QString();
}

// The log tells that they were called; there is nothing to do here.
Work onlyLog(const QStringList &) {
    return [] { return done; };
}

const Task tasks[] = {{"AUTOCALENDAR", planCalendar},
                      {"BIGDATA", prepareBigData, bigDataParameters},
                      {"ENVISION", foresee, forecastParameters},
                      {"OPTIMIZER", onlyLog},
                      {"UPDATESERVER", onlyLog},
                      {"REPORTSCACHE", onlyLog}};

// Terminals that work on copies of the tables get the changes from the central station.
void tellCopies() {
    const QStringList terminals = database::query(u"SELECT Id FROM z9devi WHERE KI<>0"_s)->texts(0);
    database::copyHolders().keep = [terminals](const QString &change) {
        TerminalQueue::add(terminals, {{VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, {}, change}});
    };
}

class Run : public QObject {
public:
    Run(const Task &task, QStringList arguments)
        : m_task(task), m_arguments(std::move(arguments)),
          m_row(u"Task"_s, QString::fromLatin1(task.name), task.parameters(m_arguments)) {
        m_row.begin();
        connect(&m_timer, &QTimer::timeout, this, [this] { tick(); });
        m_timer.start(1000);
    }

private:
    // What the database refuses now is done again in a second. One that stays away has been ended.
    void tick() {
        constexpr int patience = 300; // seconds
        int percent = 0;
        try {
            if (!edb().ConRead())
                company::reopen();
            if (!m_work) {
                tellCopies();
                m_work = m_task.begin(m_arguments);
            }
            percent = m_work();
            m_lastAnswer = clockwork::tickCount();
        } catch (const RunTimeError &failure) {
            if (!database::isHopeless(failure) && clockwork::secondsSince(m_lastAnswer) < patience)
                return;
            log(VarnekLogWin::Error, QString::fromUtf8(failure.what()));
            return end(1);
        }
        m_row.renew(percent);
        if (percent == done)
            return end(0);
        if (!m_row.isWanted()) {
            log(VarnekLogWin::Warning, u"Ended as requested, %1 % done"_s.arg(percent));
            end(0);
        }
    }
    void end(int code) {
        m_timer.stop();
        m_row.end();
        QCoreApplication::exit(code);
    }

    const Task &m_task;
    QStringList m_arguments;
    ProgramRow m_row;
    Work m_work;
    qint64 m_lastAnswer = clockwork::tickCount();
    QTimer m_timer;
};

// What the program is called after its first part.
const Task *ownTask() {
    const QString name =
        QFileInfo(QCoreApplication::applicationFilePath()).fileName().section(u'_', 1).toUpper();
    const auto found =
        std::ranges::find_if(tasks, [&](const Task &task) { return name == QLatin1String(task.name); });
    return found == std::end(tasks) ? nullptr : found;
}

} // namespace

int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    const Task *task = ownTask();
    QStringList arguments = QCoreApplication::arguments().mid(1);
    if (arguments.size() == 1) // those of an update come as one
        arguments = arguments.first().split(u'#');
    if (!task || arguments.size() < 3) {
        std::cerr
            << "It is started by the console, under the name of a task: tarskZ9_AUTOCALENDAR and the like."
            << std::endl;
        return 2;
    }
    const QString error = company::open(arguments[0], arguments[1].toInt(), arguments[2]);
    if (!error.isEmpty() || !settings().read()) {
        std::cerr << "The company's database can't be opened. " << error.toStdString() << std::endl;
        return 1;
    }
    const bool isEveryMinute = task->name == "REPORTSCACHE"_L1;
    log(isEveryMinute ? VarnekLogWin::VeryHighDetail : VarnekLogWin::Normal,
        u"Started: "_s + arguments.mid(3).join(u' '));
    const Run run(*task, arguments);
    return QCoreApplication::exec();
}

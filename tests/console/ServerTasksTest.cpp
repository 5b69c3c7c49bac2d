// The buttons that start tasks of the server, and what tells whether one is at work.
#include "console/document/frmDocument.h"
#include "console/document/predictions.h"
#include "console/document/settings.h"
#include "console/server/VarnecStaWin.h"
#include "platform/clock.h"
#include "platform/process.h"
#include "platform/services.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Label.h"
#include "platform/ui/TextBox.h"
#include "tests/console/ConsoleTest.h"
#include "tests/support/StationProgram.h"

#include <QInputDialog>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <csignal>

using namespace Qt::StringLiterals;
using namespace console;
using settings::at;

// Covers how tasks are started from the document and how the console decides whether one is
// already at work. A task shows itself by a row in z9stat with its host, process id and last sign
// of life; the first tests set such rows beside a real process and ask for the verdict. Later ones
// press buttons, answer the dialogs and compare the command lines noted down instead of run. The
// last ones use a server API, where a real station does the work and the tests wait for its traces
// in the database.
class TaskSupervisionTest : public ConsoleTest {
protected:
    TaskSupervisionTest() {
        // The age of a sign of life is measured against this moment, so the limits in the cases
        // below hold to the second.
        clockwork::freezeAt(QDateTime(QDate(2026, 3, 1), QTime(10, 0, 30), Qt::UTC));
        // A harmless program under a task's name: its process id passes for a task's, while that
        // of the test program itself does not. The copy keeps the permission to execute.
        QFile::copy(QStandardPaths::findExecutable(u"sleep"_s), folder.filePath(u"tarskZ9_SLEEP"_s));
        task.start(folder.filePath(u"tarskZ9_SLEEP"_s), {u"600"_s});
        EXPECT_TRUE(task.waitForStarted());
    }
    ~TaskSupervisionTest() override {
        // On Unix this is SIGKILL, which also ends a process that a test left stopped. Waiting for
        // the end comes before the folder with its program is removed.
        task.kill();
        task.waitForFinished();
        clockwork::unfreeze();
    }
    // Leaves exactly one row, so the queries for ReqEnd need no condition. The values are put in
    // by one call of arg with several strings, which doesn't replace a %1 that stands inside a
    // value.
    void list(const QString &name, qint64 pid, const QString &host, const QString &alive) {
        database().run(
            u"DELETE FROM z9stat;INSERT INTO z9stat (Name,PID,Host,Alive) VALUES ('%1',%2,'%3','%4')"_s.arg(
                name, QString::number(pid), host, alive));
    }
    QTemporaryDir folder;
    QProcess task;
};

TEST_F(TaskSupervisionTest, TellsWhichTasksAreAtWork) {
    const auto session = sessionOf(database());
    const Session::Turn turn(*session);
    EXPECT_TRUE(VarnecStaWin::StatusTaskNotRunning(u"OPTIMIZER"_s));
    const QString here = VarnecStaWin::GetHostName(), other = u"other-"_s + here;
    // 1073741824 lies above the highest process id that Linux gives out, so no process can have
    // it.
    constexpr qint64 gone = 1 << 30;
    // On this host the process decides first: if it is gone or isn't a task's, the row is removed
    // and a start allowed. Otherwise the last sign counts. At 10:00:30 one of 09:00:00 still
    // passes and one of 08:59:59 doesn't, so the limit is sixty minutes with the seconds of the
    // clock left out. An empty sign belongs to a task that is just beginning. The row of another
    // host stays even when its task is silent, as its process can't be looked at from here.
    const struct {
        const char *what;
        QString name;
        qint64 pid;
        QString host;
        QString alive;
        bool mayStart;
        bool isListed;
    } cases[] = {
        {"its program has gone", u"OPTIMIZER"_s, gone, here, u"20260301100000"_s, true, false},
        {"the id belongs to another program", u"OPTIMIZER"_s, QCoreApplication::applicationPid(), here,
         u"20260301100000"_s, true, false},
        {"a sign just in time", u"RECALC"_s, task.processId(), here, u"20260301090000"_s, false, true},
        {"it begins", u"RECALC"_s, task.processId(), here, u""_s, false, true},
        {"works elsewhere", u"RECALC"_s, gone, other, u"20260301090000"_s, false, true},
        {"silent elsewhere", u"RECALC"_s, gone, other, u"20260301085959"_s, true, true},
    };
    for (const auto &one : cases) {
        list(one.name, one.pid, one.host, one.alive);
        EXPECT_EQ(VarnecStaWin::StatusTaskNotRunning(one.name), one.mayStart) << one.what;
        EXPECT_EQ(database().run(u"SELECT ReqEnd FROM z9stat"_s), one.isListed ? u"0\n"_s : u""_s)
            << one.what;
    }
    EXPECT_TRUE(VarnecStaWin::StatusTaskNotRunning(u"RECALC"_s, u"RETRAINING"_s)) << "another kind of run";
}

TEST_F(TaskSupervisionTest, EndsTheSilentAndStartsNoSecondOneBesideThem) {
    const auto session = sessionOf(database());
    const Session::Turn turn(*session);
    // The last sign is one second too old, so the task is to be ended.
    list(u"RECALC"_s, task.processId(), VarnecStaWin::GetHostName(), u"20260301085959"_s);
    ::kill(pid_t(task.processId()), SIGSTOP); // it takes no notice of anything
    // A stopped process keeps the signal to end pending. As long as it exists the answer stays no,
    // although it was silent for too long, and ReqEnd is set to 1 in its row.
    EXPECT_FALSE(VarnecStaWin::StatusTaskNotRunning(u"RECALC"_s));
    EXPECT_EQ(database().run(u"SELECT ReqEnd FROM z9stat"_s), u"1\n"_s);
    ::kill(pid_t(task.processId()), SIGCONT);
    // Once it continues, the pending signal ends it long before its 600 seconds are over. Only
    // then does the next question remove the row and allow a start.
    EXPECT_TRUE(task.waitForFinished());
    EXPECT_TRUE(VarnecStaWin::StatusTaskNotRunning(u"RECALC"_s));
    EXPECT_EQ(database().run(u"SELECT * FROM z9stat"_s), u""_s);
}

// A document of a company of this computer, or with a server API. Programs are only noted down.
class ServerTasksTest : public ConsoleTest {
protected:
    ServerTasksTest() {
        company.run(u"REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','ClientInfo_Name','ACME'),"
                    "('CENTRAL','MoniRemotePass','x'),('CENTRAL','LogDetail','2')"_s);
        paths::setProgramFolder(folder.path());
        // Replaces the start of programs for the whole process. The name without its folder and
        // the arguments joined by | are noted, and true tells the document that the start
        // succeeded.
        process::setStarter([this](const QString &program, const QStringList &arguments) {
            started << QFileInfo(program).fileName() + u' ' + arguments.join(u'|');
            return true;
        });
    }
    ~ServerTasksTest() override {
        // The starter holds a pointer to this fixture, so it must not outlive it. The folder and
        // the services are global too and would leak into the next test.
        process::setStarter({});
        paths::setProgramFolder({});
        services::use({});
    }
    // Answers the boxes that come: a text is typed where one is asked for, else it names the button. "="
    // leaves the proposal.
    void press(frmDocument &document, const char *button, QStringList answers) {
        // A modal box runs its own event loop inside the click and doesn't return until it is
        // closed. The timer fires in that loop, finds the box on top and answers it; one answer is
        // used up for each box.
        QTimer look;
        QObject::connect(&look, &QTimer::timeout, [&] {
            QWidget *box = QApplication::activeModalWidget();
            if (auto *input = qobject_cast<QInputDialog *>(box); input && !answers.isEmpty()) {
                messages << input->labelText();
                proposals << input->textValue();
                // "=" accepts what the box proposes, so a test can show that the proposal itself
                // is usable. An empty answer is typed as an empty text.
                if (const QString answer = answers.takeFirst(); answer != "="_L1)
                    input->setTextValue(answer);
                input->accept();
            } else if (auto *question = qobject_cast<QMessageBox *>(box)) {
                messages << question->text();
                const QString answer = answers.isEmpty() ? QString() : answers.takeFirst();
                for (QAbstractButton *one : question->buttons()) {
                    if (one->text() == answer)
                        return one->click();
                }
                // A question without a fitting button is reported and closed; left open, it would
                // keep the click from ever returning.
                ADD_FAILURE() << "unexpected: " << question->text().toStdString();
                question->reject();
            }
        });
        look.start(0);
        auto &command = at<TarskButton>(document, button);
        // The signal is emitted directly and would reach the document even from a grey button, so
        // that is checked first.
        EXPECT_TRUE(command.enabled()) << button;
        emit command.clicked();
        // Answers left over mean that a box didn't come, which is as wrong as one too many.
        EXPECT_EQ(answers, QStringList()) << button;
    }
    // Host, port and number of the company, with which the arguments of each task noted here
    // begin.
    QString place() const { return u"127.0.0.1|%1|0000000001"_s.arg(ownServer().port()); }
    QString status(const frmDocument &document) { return at<ui::Label>(document, "staBar").caption(); }

    ScratchDatabase company{ownServer()};
    QTemporaryDir folder;
    QStringList started;
    QStringList proposals;
};

TEST_F(ServerTasksTest, StartsTheProgramsOfThisComputer) {
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    // Dates are typed with the day first: 02/03/2026 08:15:00 reaches the program as
    // 20260302081500.
    press(document, "cmdAutoCalendarNow", {u"02/03/2026 08:15:00"_s, u"OK"_s});
    EXPECT_EQ(messages.last(), u"Auto Calendar launched correctly."_s);
    // An empty date gives up: no message follows, as the single answer shows, and nothing is
    // started.
    press(document, "cmdAutoCalendarNow", {u""_s});
    press(document, "cmdAutoCalendarNow", {u"soon"_s, u"OK"_s});
    EXPECT_EQ(messages.last(), u"13-Type mismatch"_s);
    press(document, "cmdOptimizeNow", {u"No"_s});
    EXPECT_EQ(status(document), u"Optimization cancelled"_s);
    press(document, "cmdOptimizeNow", {u"Yes"_s});
    press(document, "cmdEnvisionVerify(2)", {u"02/03/2026 08:15:00"_s, u"IM01"_s, u"OK"_s});
    // Three starts out of six presses: the empty date, the one that is no date and the No have
    // left nothing behind.
    EXPECT_EQ(started,
              (QStringList{u"tarskZ9_AUTOCALENDAR "_s + place() + u"|2|90|1|1|0|20260302081500"_s,
                           u"tarskZ9_OPTIMIZER "_s + place() + u"|1"_s,
                           u"tarskZ9_ENVISION "_s + place() + u"|0|1|1|1||20260302081500|IM01|1|180"_s}));

    // The row is of another host, so its process isn't looked up and only the sign of life counts.
    // It has to be of this very moment, or the row would pass for a silent task and the start be
    // allowed.
    company.run(u"INSERT INTO z9stat (Name,Host,PID,Alive) VALUES ('OPTIMIZER','elsewhere',1,'%1')"_s.arg(
        clockwork::localNow().toString(u"yyyyMMddHHmmss"_s)));
    press(document, "cmdOptimizeNow", {u"OK"_s});
    EXPECT_EQ(messages.last(),
              u"Another update is in process. Please wait for it to finish before starting another one."_s);
    EXPECT_EQ(started.size(), 3);
}

TEST_F(ServerTasksTest, PreparesTheHistoryThatIsStillMissing) {
    // MachDate is the machine followed by 14 digits of time. M10 is there because its rows begin
    // with M1 as well: a search by the bare prefix would propose its date of 2023 for M1.
    company.run(u"INSERT INTO z9mach (Id,ProcessType) VALUES ('M1',0),('M10',0),('OFF',1);"
                "INSERT INTO z9tspr_h (Id,MachDate) VALUES ('A','M120240101080000'),('B','M120240301080000'),"
                "('C','M1020230101080000');"
                "INSERT INTO z9bigd (DateTime,Mach_Id) VALUES ('20240201000000','M1')"_s);
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    // OFF is in z9mach but has ProcessType 1, and is refused like a machine that doesn't exist.
    press(document, "cmdEnvisionVerify(1)", {u"OFF"_s, u"OK"_s});
    EXPECT_EQ(messages.last(), u"Process id not found."_s);
    // The machine is found in small letters too and handed on as M1. The end is typed without
    // seconds, which makes it invalid.
    press(document, "cmdEnvisionVerify(1)", {u"m1"_s, u"="_s, u"01/03/2024 08:00"_s, u"OK"_s});
    EXPECT_EQ(messages.last(), u"Date time entered is not valid."_s);
    press(document, "cmdEnvisionVerify(1)", {u"m1"_s, u"="_s, u"="_s, u"OK"_s});
    // The first and the last row of M1 in z9tspr_h. The row that z9bigd already has between them
    // doesn't move the proposed start.
    EXPECT_EQ(proposals.mid(proposals.size() - 2),
              (QStringList{u"01/01/2024 08:00:00"_s, u"01/03/2024 08:00:00"_s}));
    EXPECT_EQ(started, QStringList(u"tarskZ9_BIGDATA "_s + place() +
                                   u"|0|90|M1|20240101080000|20240301080000|1|0|1|1"_s));
    // Without a machine the oldest row of all counts, which is that of M10. The second empty
    // answer gives up.
    press(document, "cmdEnvisionVerify(1)", {u""_s, u""_s});
    EXPECT_EQ(proposals.last(), u"01/01/2023 08:00:00"_s) << "of all machines";
}

TEST_F(ServerTasksTest, ComparesPredictionsWithWhatHappened) {
    company.run(
        u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2');INSERT INTO z9tius (Id,TUType) VALUES "
        "('JAM',3),('OIL',3),('PRO',0);"
        "INSERT INTO z9tstu_h (Id,MachDate,Id_TU) VALUES ('A','M120240105100000','JAM'),"
        "('B','M220240105120000','OIL');INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES "
        "('C','M120240105130000','PRO'),('D','M220240301000000','OIL');"
        // Two find the same failure; one is foreseen twice and never comes; one comes too early; one was
        // told.
        "INSERT INTO z9envi_h (Id,MachDate,Id_TU,Created,Notify) VALUES "
        "('1','M120240105103000','JAM','20240105080000',0),('2','M120240105110000','JAM','20240105080000',0),"
        "('3','M120240105140000','OIL','20240105080000',0),('4','M120240105140000','OIL','20240105090000',0),"
        "('5','M220240105170001','OIL','20240105080000',0),('6','M220240105121000','OIL','20240105080000',1)"_s);
    const auto session = sessionOf(company, ownServer());
    const Session::Turn turn(*session);
    // The last argument is the margin in minutes. Predictions 1 and 2 both find the JAM of 10:00
    // and count once, as do 3 and 4, which foresee the same OIL at 14:00. Prediction 5 lies 5
    // hours and one second after the OIL of 12:00, just beyond 300 minutes, and counts as missed.
    // Number 6 has Notify 1 and is left out. That makes three predicted and one success.
    const PredictionReport report = verifyPredictions(u"20240105000000"_s, u"20240106000000"_s, 300);
    EXPECT_EQ(report.predicted, 3);
    EXPECT_EQ(report.successes, 1);
    // The period judged begins with the first prediction, at 10:30. The JAM of 10:00 lies before
    // it and PRO has TUType 0, so only the OIL of 12:00 is left.
    EXPECT_EQ(report.failures, 1) << "from the first predicted moment on";
    EXPECT_EQ(report.from + u' ' + report.to, u"20240105103000 20240105170001"_s);
    EXPECT_EQ(verifyPredictions(u"20240106000000"_s, u"20250106000000"_s, 300).predicted, 0);

    // Of the last months
    company.run(u"INSERT INTO z9envi (Id,MachDate,Id_TU,Created,Notify) VALUES "
                "('7','M220240301010000','OIL','20240229230000',0)"_s);
    // Prediction 7 is in z9envi and the OIL it foresees in z9tstu, not in the tables ending in _h,
    // so both kinds have to be read. The failure came at midnight, one hour before the moment
    // foreseen, and is within the margin.
    const PredictionReport latest = verifyPredictions(u"20240201000000"_s, u"20240302000000"_s, 300);
    EXPECT_EQ(latest.predicted, 1);
    EXPECT_EQ(latest.successes, 1);
}

TEST_F(ServerTasksTest, BringsTheNewestUpdaterIntoTheInstallation) {
    const QDir files(folder.path());
    const auto write = [&](const QString &path, const QByteArray &content) {
        QDir().mkpath(QFileInfo(files.filePath(path)).path());
        QFile file(files.filePath(path));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) > 0);
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    };
    const auto content = [&](const QString &path) {
        QFile file(files.filePath(path));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    // Each program contains the name of its version, which tells later where a copy came from.
    // v209901_test and verify would sort after v202501 but aren't names of versions.
    for (const char *version : {"v202501", "v202412", "v202406", "v209901_test", "verify"}) {
        for (const char *program : {"tarskZ9_UpdateServer", "tarskZ9_UpdateServerUpd"})
            write(u"new/%1/server/%2"_s.arg(QLatin1StringView(version), QLatin1StringView(program)), version);
    }
    // Tasks may share one file.
    write(u"tarskZ9_OPTIMIZER"_s, "task");
    // Two names for one file: writing into tarskZ9_UPDATESERVER in place would change the
    // optimizer as well. The new program must therefore take the place of the name, which the
    // unchanged content "task" proves further down.
    ASSERT_EQ(::link(qPrintable(files.filePath(u"tarskZ9_OPTIMIZER"_s)),
                     qPrintable(files.filePath(u"tarskZ9_UPDATESERVER"_s))),
              0);
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    // The last answer gives up, yet the /db/bin typed before it is kept: the next presses accept
    // it with "=" and it ends the command line.
    press(document, "cmdUpdateNow", {u"="_s, u"/db/bin"_s, u""_s});
    EXPECT_EQ(started, QStringList());
    press(document, "cmdUpdateNow", {u"/old"_s, u"="_s, files.filePath(u"none"_s), u"OK"_s});
    EXPECT_EQ(messages.last(), u"Could not find new versions on path "_s + files.filePath(u"none"_s));
    press(document, "cmdUpdateNow", {u"/old"_s, u"="_s, files.filePath(u"new"_s)});
    // This program gets its arguments separated by #, those of the place included.
    EXPECT_EQ(started, QStringList(u"tarskZ9_UPDATESERVER "_s + place().replace(u'|', u'#') +
                                   u"#1##0#1#1#/old#%1#/db/bin"_s.arg(files.filePath(u"new"_s))));
    EXPECT_EQ(content(u"tarskZ9_UPDATESERVER"_s), "v202501");
    EXPECT_EQ(content(u"tarskZ9_UpdateServerUpd"_s), "v202501");
    EXPECT_EQ(content(u"tarskZ9_OPTIMIZER"_s), "task");
    EXPECT_TRUE(QFileInfo(files.filePath(u"tarskZ9_UPDATESERVER"_s)).isExecutable());

    // With one of the two programs missing in the newest version, the update stops with an error
    // and doesn't start the updater.
    QFile::remove(files.filePath(u"new/v202501/server/tarskZ9_UpdateServerUpd"_s));
    press(document, "cmdUpdateNow", {u"/old"_s, u"="_s, files.filePath(u"new"_s), u"OK"_s});
    EXPECT_TRUE(messages.last().startsWith("Error in line 110: 53-File not found"_L1))
        << messages.last().toStdString();
    EXPECT_EQ(started.size(), 1);
}

TEST_F(ServerTasksTest, HasTheCacheOfReportsRenewedEveryMinute) {
    company.run(u"INSERT INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','ReportsCacheFavorites','1'),"
                "('CENTRAL','MultiServerPort','3307')"_s);
    const auto system = services::inMemory();
    services::use(system);
    // A task under the plain name, without the number of the company. Scheduling must replace it,
    // since only the name with the number may be left.
    system->tasks.insert(u"tarskZ9_Reports_Cache"_s, {});
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    press(document, "cmdTaskSchedule(0)", {u"OK"_s});
    EXPECT_EQ(messages.last(), u"Task tarskZ9_Reports_Cache was scheduled correctly."_s);
    EXPECT_EQ(system->tasks.keys(), QStringList(u"tarskZ9_Reports_Cache_0000000001"_s));
    EXPECT_EQ(system->tasks.first().program, folder.path() + u"/tarskZ9_ReportsCache"_s);
    // The port is that of MultiServerPort, not the one this session is connected to.
    EXPECT_EQ(system->tasks.first().arguments, (QStringList{u"127.0.0.1"_s, u"3307"_s, u"0000000001"_s}));
    system->refusal = services::AccessDenied;
    press(document, "cmdTaskSchedule(0)", {u"OK"_s});
    EXPECT_TRUE(messages.last().startsWith("Task tarskZ9_Reports_Cache could not be scheduled. Message: "_L1))
        << messages.last().toStdString();
}

// With a server API the server starts them: its own programs, at work on its own database.
class TasksOfAServerTest : public ServerTasksTest {
protected:
    // The order matters: the station has to run before its port is known, and the port has to
    // stand in the directory of companies before the session opens its API.
    TasksOfAServerTest() {
        company.clear();
        company.fillWithExamplePlant();
        company.run(u"DELETE FROM z9tstf;REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES "
                    "('CENTRAL','ClientInfo_Name','ACME'),('CENTRAL','MoniRemotePass','x')"_s);
        company.open();
        station = std::make_unique<StationProgram>(QStringList(u"--only=http"_s));
        company.run(u"UPDATE %1.comp SET APIHost='http://127.0.0.1:%2'"_s.arg(company.directorySchema())
                        .arg(station->httpPort()));
        edb().TerminateWin();
        session = sessionOf(company, ownServer());
        session->openApi();
        EXPECT_TRUE(session->usesApi());
    }
    // The server works on its own time, so the query is repeated until it gives 1. Queries are
    // therefore written as a yes or no, or as a count of exactly one row.
    bool comes(const QString &query) {
        return hand::waitUntil([&] { return company.run(query).trimmed() == "1"_L1; });
    }
    std::unique_ptr<StationProgram> station;
    std::shared_ptr<ServerSession> session;
};

TEST_F(TasksOfAServerTest, PlansTheCalendarAndEndsWhenAskedTo) {
    // This holds before the task has begun as well, so a test first waits for a trace of the task
    // and only then for this.
    const QString hasEnded = u"SELECT COUNT(*)=0 FROM z9stat WHERE Name='AUTOCALENDAR'"_s;
    frmDocument document(session);
    document.showModeless();
    press(document, "cmdAutoCalendarNow", {u"="_s, u"OK"_s});
    EXPECT_EQ(messages.last(), u"Auto Calendar launched correctly."_s);
    EXPECT_TRUE(comes(u"SELECT Type='Task' AND ParamsUni='' FROM z9stat WHERE Name='AUTOCALENDAR'"_s));
    // Cutting the 14 digits of time from MachDate leaves the machine: each one in z9mach must have
    // got a plan.
    EXPECT_TRUE(comes(u"SELECT COUNT(DISTINCT LEFT(MachDate,CHAR_LENGTH(MachDate)-14))=(SELECT COUNT(*) FROM "
                      "z9mach) FROM z9tstf"_s));
    EXPECT_TRUE(comes(hasEnded));
    EXPECT_EQ(started, QStringList()) << "nothing here";

    // From a day to come on: until then the plan stays.
    const QString start = company.run(u"SELECT MIN(MachDate) FROM z9tstf"_s).trimmed();
    const QDateTime later = QDateTime(clockwork::localNow().date().addDays(5), QTime(6, 0), Qt::UTC);
    press(document, "cmdAutoCalendarNow", {settings::withSeconds(later), u"OK"_s});
    // The lowest EndTime being 90 days after the new start means that no row ends earlier. The
    // lowest MachDate is still the old one, so what lies before the start was kept.
    EXPECT_TRUE(comes(u"SELECT MIN(EndTime)='%1' AND MIN(MachDate)='%2' FROM z9tstf"_s.arg(
        later.addDays(90).toString(u"yyyyMMddHHmmss"_s), start)));
    EXPECT_TRUE(comes(hasEnded));

    // Half a plant later somebody asks it to end.
    company.run(u"DELETE FROM z9tstf;INSERT INTO z9mach (Id) SELECT CONCAT('X',seq) FROM seq_1_to_1000"_s);
    press(document, "cmdAutoCalendarNow", {u"="_s, u"OK"_s});
    // With a thousand more machines the run takes long enough to be met halfway. A share above
    // zero shows that it is planning and hasn't merely been entered.
    EXPECT_TRUE(comes(u"SELECT Pct>0 FROM z9stat WHERE Name='AUTOCALENDAR'"_s));
    // The only answer is for the message: no date is asked for while another run is at work.
    press(document, "cmdAutoCalendarNow", {u"OK"_s});
    EXPECT_TRUE(messages.last().startsWith("Another Auto Calendar is in process."_L1));
    company.run(u"UPDATE z9stat SET ReqEnd=1 WHERE Name='AUTOCALENDAR'"_s);
    EXPECT_TRUE(comes(hasEnded));
    EXPECT_TRUE(comes(u"SELECT COUNT(*) FROM z9logs WHERE Text LIKE 'Ended as requested,%'"_s));

    // The name comes from the request, and a path in it must not lead to a program outside.
    EXPECT_FALSE(session->post(u"console/TaskHandler"_s, {{u"taskName"_s, u"../../bin/sh"_s}}).isDone());
}

TEST_F(TasksOfAServerTest, RenewsItsCacheOfReports) {
    company.run(u"REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','ReportsCacheFavorites','1'),"
                "('CENTRAL','LogDetail','2')"_s);
    frmDocument document(session);
    document.showModeless();
    press(document, "cmdTaskSchedule(0)", {u"OK"_s});
    EXPECT_EQ(messages.last(), u"Task tarskZ9_Reports_Cache was scheduled correctly."_s);
    // The message tells only that the task was scheduled; the row in z9logs shows that the server
    // has started it.
    EXPECT_TRUE(comes(u"SELECT COUNT(*) FROM z9logs WHERE Proc LIKE '%Task%' AND Text LIKE 'Started: %'"_s));
}

TEST_F(TasksOfAServerTest, PreparesTheHistoryOfAMachine) {
    company.run(
        u"INSERT INTO z9tspr_h (Id,MachDate) VALUES ('A','IM0120240101080000'),('B','IM0120240301080000'),"
        "('C','IM0220240101080000');INSERT INTO z9chan (Id_Mach,DateTimeStart) VALUES "
        "('IM01','20240201000000'),('IM01','20240401000000'),('IM02','20240201000000')"_s);
    frmDocument document(session);
    document.showModeless();
    press(document, "cmdEnvisionVerify(1)", {u"IM01"_s, u"="_s, u"="_s, u"OK"_s});
    EXPECT_EQ(messages.last(), u"Big Data preparation task was launched correctly."_s);
    EXPECT_TRUE(comes(u"SELECT GROUP_CONCAT(Mach_Id,DateTime ORDER BY DateTime)="
                      "'IM0120240101080000,IM0120240301080000' FROM z9bigd"_s));
    // Of three rows in z9chan only one is marked: the second of IM01 lies after the chosen end of
    // 20240301080000, and the third belongs to IM02.
    EXPECT_TRUE(comes(u"SELECT COUNT(*)=1 AND MAX(Id_Mach)='IM01' FROM z9chan WHERE BIGDATA=1"_s));
}

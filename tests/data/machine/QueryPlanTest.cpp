// The questions that screens ask all day stay quick with years of records: each is one statement that the
// indexes answer.
#include "core/db/keyRange.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/people/Tspe.h"
#include "data/record/Envi.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"
#include "data/record/activeProduction.h"
#include "data/record/lastValue.h"
#include "data/record/modIO.h"
#include "data/record/periodRows.h"
#include "data/record/timeUsageAt.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// A server of its own: the log of statements can only be switched for a whole server.
class QueryPlanTest : public testing::Test {
protected:
    // Eight-hour periods of 20 machines over a month, and a hundred products with three versions each.
    static void SetUpTestSuite() {
        // The server is made first because the scratch database is built on it.
        s_server = std::make_unique<TestServer>();
        s_database = std::make_unique<ScratchDatabase>(*s_server);
        // One batch builds data whose answers can be worked out by hand. Every machine has 91
        // periods, numbers 0 to 90, each starting number times 8 hours after 2024-01-01: number 28
        // starts 224 hours later, at 2024-01-10 08:00. Numbers divisible by 3 are PRO, so the
        // period from midnight is the productive one of each day, and number 90 has an empty
        // EndTime and stays open. Standards begin in 2021, 2022 and 2023, under PRO for odd
        // products and under 0 for even ones. ANALYZE TABLE refreshes the statistics from which
        // the optimizer picks its indexes.
        s_database->run(
            u"INSERT INTO z9mach (Id,`Order`) SELECT CONCAT('M',seq),seq FROM seq_1_to_20;"
            "INSERT INTO z9macs (Id,PN) SELECT Id,Id FROM z9mach;"
            "INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0),('IDL',1);"
            "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) SELECT CONCAT(m.seq,'-',t.seq),"
            "CONCAT('M',m.seq,DATE_FORMAT('2024-01-01'+INTERVAL t.seq*8 HOUR,'%Y%m%d%H%i%S')),"
            "IF(t.seq%3=0,'PRO','IDL'),"
            "IF(t.seq=90,'',DATE_FORMAT('2024-01-01'+INTERVAL (t.seq+1)*8 HOUR,'%Y%m%d%H%i%S')) "
            "FROM seq_1_to_20 m,seq_0_to_90 t;"
            "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) SELECT "
            "CONCAT('M',m.seq,'-',IF(p.seq%2,'PRO','0'),'-P',p.seq,"
            "'-202',v.seq,'0101000000'),v.seq,1 FROM seq_1_to_20 m,seq_1_to_100 p,seq_1_to_3 v;"
            "INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) SELECT Id,MachDate,'P1',1,'P1' "
            "FROM z9tstu;"
            "INSERT INTO z9prod (Id) SELECT CONCAT('P',seq) FROM seq_1_to_100;"
            "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) SELECT "
            "Id,MachDate,CONCAT('A',MOD(RIGHT(Id,2),7)),"
            "CONCAT('P',1+MOD(RIGHT(Id,1),9)),1 FROM z9tstu;"
            "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT) SELECT Id,MachDate,Id,1,Id_Prod,1 FROM "
            "z9tspr;"
            "INSERT INTO z9prof (Id,Id2,Var,FClass) SELECT Id,Id,'FACTOR',19 FROM z9prod;"
            "INSERT INTO z9prfi (Id,MachDate,Id2,Id_Field,Val) SELECT Id,MachDate,Id,Id_Prod,'2' FROM z9tsio;"
            "ANALYZE TABLE z9mach,z9macs,z9tstu,z9mtp2,z9tspe,z9prod,z9prof,z9prfi,z9tspr,z9tsio;"
            "SET GLOBAL log_output='TABLE';SET GLOBAL general_log=1"_s);
    }
    static void TearDownTestSuite() {
        // Teardown runs against the order of the set-up: edb() ends while its server still exists,
        // then the database goes, and last the server that it was built on.
        edb().TerminateWin();
        s_database.reset();
        s_server.reset();
    }
    // Runs before each test, whereas the rows come from SetUpTestSuite, once for all tests of the
    // class.
    QueryPlanTest() { s_database->open(); }

    // What the program asks the server in the meantime.
    template <typename Questions>
    QStringList statementsOf(const Questions &questions, odbc::Connection *over = edb().ConRead()) {
        // The general log records the connection of each statement as thread_id, so this number
        // separates the watched connection from the others. It is fetched before the log is
        // emptied, which keeps this question itself out of the result.
        const QString connection = over->query(u"SELECT CONNECTION_ID()"_s)->text(0, 0);
        s_database->run(u"TRUNCATE mysql.general_log"_s);
        questions();
        // Line breaks inside a statement become blanks, since the result is split into one
        // statement per line. Only Query and Execute are taken: a prepared statement is also
        // logged when it is prepared and would otherwise count twice.
        return s_database
            ->run(u"SELECT REPLACE(argument,'\n',' ') FROM mysql.general_log WHERE thread_id=%1 AND "
                  u"command_type IN "
                  "('Query','Execute') ORDER BY event_time"_s.arg(connection))
            .split(u'\n', Qt::SkipEmptyParts);
    }

    // Rows that the server reads from a table, and the index that it takes.
    struct Step {
        QString table;
        QString access;
        // Empty when the server reads the table without an index.
        QString index;
        // Measured rows for one pass over the table, rounded. In a join this is the average for
        // each row of the tables before it, not the sum.
        int rows = 0;
    };
    // ANALYZE in front of a statement makes MariaDB execute it and report in r_rows what was
    // really read, next to its estimates. A statement that cannot be run gives no plan and so an
    // empty list, which expectFewRows treats as a failure.
    QList<Step> planOf(const QString &statement) {
        const auto plan = edb().ConRead()->query(u"ANALYZE "_s + statement);
        QList<Step> steps;
        for (int row = 0; plan && row < plan->rowCount(); ++row) {
            const auto field = [&](const char *name) { return plan->text(row, plan->columnIndex(name)); };
            steps.append({field("table"), field("type"), field("key"), qRound(field("r_rows").toDouble())});
        }
        return steps;
    }

    // The statement must be the only one that was logged. A failing ASSERT leaves just this
    // helper, so the calling test goes on with its next line.
    void expectIndexed(const QStringList &statements, int mostRows) {
        ASSERT_EQ(statements.size(), 1) << statements.join(u'\n').toStdString();
        expectFewRows(statements.first(), mostRows);
    }
    void expectFewRows(const QString &statement, int mostRows) {
        const QList<Step> steps = planOf(statement);
        ASSERT_FALSE(steps.isEmpty()) << statement.toStdString();
        for (const Step &step : steps) {
            // Plan lines without a table, or with a name such as <derived2>, stand for constants
            // and intermediate results, which have no index of their own to demand.
            if (!step.table.isEmpty() && !step.table.startsWith(u'<')) {
                EXPECT_FALSE(step.index.isEmpty())
                    << step.table.toStdString() << ": " << statement.toStdString();
                // The limit holds for every step by itself; the rows of several steps are not
                // added up.
                EXPECT_LE(step.rows, mostRows) << step.table.toStdString() << ": " << statement.toStdString();
            }
        }
    }

private:
    static inline std::unique_ptr<TestServer> s_server;
    static inline std::unique_ptr<ScratchDatabase> s_database;
    LocalFolder m_folder;
};

TEST_F(QueryPlanTest, StateAtAMoment) {
    Tstu period;
    // Noon on 10 January lies in the period from 08:00 to 16:00, so the record found must start at
    // 08:00.
    expectIndexed(statementsOf([&] { EXPECT_TRUE(period.GetStatusByTime(u"M1"_s, u"20240110120000"_s)); }),
                  2);
    EXPECT_EQ(period.MachDate, u"M120240110080000"_s);
    // Asked for 08:00 sharp with 0 as the last argument, the answer is the period that began at
    // midnight, not the one that begins at that very moment.
    EXPECT_TRUE(period.GetStatusByTime(u"M1"_s, u"20240110080000"_s, 0));
    EXPECT_EQ(period.MachDate, u"M120240110000000"_s);
    // M is the beginning of every machine's id but no machine itself, so nothing may be found for
    // it. The next line asks one second before the first period of all.
    EXPECT_FALSE(period.GetStatusByTime(u"M"_s, u"20240110120000"_s));
    EXPECT_FALSE(period.GetStatusByTime(u"M1"_s, u"20231231235959"_s));
}

TEST_F(QueryPlanTest, ProductionsOfAShift) {
    const auto shift = [] {
        // M1 has a record every eight hours, here at 08:00 and 16:00, exactly on the two bounds of
        // the shift; two are expected.
        EXPECT_EQ(Tspr::LoadByPeriod(u"M1"_s, u"20240110080000"_s, u"20240110160000"_s, true).size(), 2);
    };
    expectIndexed(statementsOf(shift), 2);
    const auto order = [] { EXPECT_FALSE(Tspr::LoadByOrderId(u"M1"_s, {}, u"A3"_s, true).isEmpty()); };
    // For an order the server may go through all 91 records of M1, but not through the 1820 of the
    // whole plant. Order A3 belongs to periods such as 10 and 17, as 10 MOD 7 is 3.
    expectIndexed(statementsOf(order), 91);
    QList<modIO::Material> inputs, outputs;
    // Only the first statement is measured, because first(1) drops whatever Load asks after it.
    // Record 1-5 is period 5 of M1 and has a single row in z9tsio, with IO 1.
    expectIndexed(statementsOf([&] { tsio::Load(u"1-5"_s, inputs, outputs, {}); }).first(1), 1);
    EXPECT_EQ(inputs.size(), 1);
}

TEST_F(QueryPlanTest, StandardAtAMoment) {
    Mtp2::Rate rate;
    const auto ask = [&](const QString &product) {
        return statementsOf(
            [&] { EXPECT_TRUE(Mtp2::GetNPC(u"M1"_s, u"PRO"_s, product, u"20220601000000"_s, rate)); });
    };
    // In June 2022 the version of 2022 is in force, between those of 2021 and 2023. P1 is odd and
    // has it under PRO.
    expectIndexed(ask(u"P1"_s), 1);
    EXPECT_EQ(rate.Id, u"M1-PRO-P1-20220101000000"_s);
    // P2 is even and exists only under 0. The fallback from PRO to 0 must still fit into one
    // statement.
    expectIndexed(ask(u"P2"_s), 1);
    EXPECT_EQ(rate.Id, u"M1-0-P2-20220101000000"_s);
    // An answer ends where the next version begins, here that of 2023.
    EXPECT_EQ(rate.until, u"20230101000000"_s);
}

TEST_F(QueryPlanTest, PeriodOfAMachine) {
    QList<Tstu> periods;
    // The limit of 2 applies to each step of the plan, so it can lie below the three periods that
    // come back.
    expectIndexed(
        statementsOf([&] { periods = Tstu::LoadPeriod(u"M1"_s, u"20240110120000"_s, u"20240111080000"_s); }),
        2);
    // From noon to 08:00 of the next day the periods of 08:00, 16:00 and 00:00 overlap. The one
    // that starts exactly at the end is left out.
    ASSERT_EQ(periods.size(), 3);
    EXPECT_EQ(periods.first().StartTime(), u"20240110080000"_s);
    EXPECT_EQ(periods.last().StartTime(), u"20240111000000"_s);
    EXPECT_EQ(Tstu::LoadPeriod(u"M2"_s, u"20250101000000"_s, u"20250102000000"_s).size(), 1); // still open
    // The end lies one second after the very first period begins, which is enough of an overlap to
    // find it.
    EXPECT_EQ(Tstu::LoadPeriod(u"M2"_s, u"20230101000000"_s, u"20240101000001"_s).size(), 1);
}

// A new stop reads a week of the machine's periods at most, to end those that are open; its neighbours are
// found directly.
TEST_F(QueryPlanTest, NewStopAndItsNeighbours) {
    program().device.CurrentDeviceId = u"T1"_s;
    // The new stop lies inside the period of M3 that runs from 08:00 to 16:00.
    const Tstu::Place place{u"M3"_s, u"20240110100000"_s, u"20240110110000"_s, u"IDL"_s, u"A"_s};
    QString id;
    const auto change = [&] {
        id = Tstu::Insert(place.start, place, {.showMessage = false});
        Tstu placed;
        placed.FillRecord(id, place);
        placed.TimeUsagesAdjust({});
    };
    // statementsOf watches one connection at a time, so the change is made twice: once to see what
    // is asked over the writing connection and once for the reading one.
    const QStringList statements = statementsOf(change, edb().ConWrite()) + statementsOf(change);
    EXPECT_FALSE(id.isEmpty());
    int questions = 0;
    for (const QString &statement : statements) {
        // Only questions about periods are measured; inserts, updates and other tables are passed
        // over.
        if (!statement.startsWith(u"SELECT"_s) || !statement.contains(u"z9tstu"_s))
            continue;
        ++questions;
        // A week has 7 days of 3 periods, and with two rows to spare that makes 23, well below the
        // machine's 91. A statement with LIMIT looks for a neighbour and may read 8.
        expectFewRows(statement, statement.contains(u"LIMIT"_s) ? 8 : 7 * 3 + 2);
    }
    // Without a lower bound the test would pass if the filter above let nothing through.
    EXPECT_GE(questions, 3);
    EXPECT_LE(questions, 8) << statements.join(u'\n').toStdString();
}

TEST_F(QueryPlanTest, QuestionsAboutAMachine) {
    const QString machine = u"M4"_s;
    const QString moment = u"20240110120000"_s;
    const QString nextDay = u"20240111120000"_s;
    struct Case {
        const char *name;
        std::function<void()> ask;
        int mostRows; // of the machine's 91 periods
    };
    Tstu period;
    QStringList rows;
    modMain::TypeSeconds sums;
    QString last;
    const Case cases[] = {
        {"ended before", [&] { EXPECT_TRUE(period.GetStatusByEndTime(machine, moment)); }, 2},
        {"began before", [&] { EXPECT_TRUE(period.DateTimeBefore(machine, moment)); }, 1},
        {"open failure", [&] { EXPECT_FALSE(period.LastTUIsFAI(machine)); }, 1},
        {"following",
         [&] { EXPECT_FALSE(modMain::GetFollowingRecord(u"TSTU"_s, machine, moment).isEmpty()); }, 2},
        {"sums", [&] { EXPECT_TRUE(modMain::SumTimeUsageSecs(machine, nextDay, {.from = moment}, sums)); },
         4},
        {"rows",
         [&] {
             modMain::LoadTimeUsageRows(u"TSTU"_s, {machine, moment, nextDay}, false, rows);
         },
         4},
        {"production", [&] { EXPECT_FALSE(Tstu::DateTimeToProduction(machine, moment).isEmpty()); }, 4},
        {"intervals",
         [&] { EXPECT_EQ(Tstu::MachGetStatusIntervals(u"TSTU"_s, machine, moment, nextDay, 255).size(), 4); },
         4},
        {"active production",
         [&] { modMain::GetMachineActiveProduction(machine, moment, modMain::NoProduct); }, 1},
        {"last value",
         [&] {
             modMain::FieldChangedSince({machine, moment, u"X"_s, u"TSTU"_s, u"Id_TU"_s}, last);
         },
         1},
        // Not the rows of M10 to M19 either.
        {"nothing after the last",
         [&] {
             // Keys join machine and date without a separator, so M1220240101000000 of M12 sorts
             // after M120250101 of M1. The range therefore needs an upper end within M1, or it
             // would run on into other machines.
             EXPECT_TRUE(
                 record::load<Tstu>({.table = u"TSTU"_s, .where = machineRange(u"M1"_s, u"20250101"_s)})
                     .isEmpty());
         },
         1},
        {"nothing since ever",
         [&] {
             // The interval ends at the moment when the first period starts, so there is nothing
             // to find although the lower bound lies before all dates.
             EXPECT_EQ(Tstu::MachFindFirstFAI(u"M1"_s, u"00000000000000"_s, u"20240101000000"_s), QString());
         },
         1},
        {"forecast", [&] { Envi().GetTU(machine, moment); }, 1}};
    for (const Case &one : cases) {
        SCOPED_TRACE(one.name);
        int questions = 0;
        for (const QString &statement : statementsOf(one.ask)) {
            // Look-ups in other tables, such as those of time usages, are neither counted nor
            // measured. The name z9ts covers z9tstu, z9tspr, z9tspe and z9tsio.
            if (!statement.contains(u"z9ts"_s) && !statement.contains(u"z9envi"_s))
                continue;
            ++questions;
            expectFewRows(statement, one.mostRows);
        }
        // At least one question must have been caught, otherwise expectFewRows was not called and
        // the case proves nothing.
        EXPECT_GT(questions, 0);
        EXPECT_LE(questions, 2);
    }
}

TEST_F(QueryPlanTest, MachinesWithStates) {
    QList<Mach> machines;
    const QStringList statements = statementsOf([&] { machines = Mach::LoadWithStates(); });
    ASSERT_EQ(machines.size(), 20);
    // Machines come by their Order, which is their number, so index 9 is M10. Sorted by Id, M18
    // would stand there.
    EXPECT_EQ(machines[9].State.PN, u"M10"_s);
    ASSERT_EQ(statements.size(), 1);
    const QList<Step> steps = planOf(statements.first());
    ASSERT_EQ(steps.size(), 2);
    // With eq_ref the second table gives at most one row, by a unique key, for each row of the
    // first. All states are thus joined in one statement instead of one per machine.
    EXPECT_EQ(steps[1].access, u"eq_ref"_s);
    EXPECT_EQ(Mach::LoadWithStates({u"M2"_s, u"M10"_s}).size(), 2);
}

// A view of the whole plant asks no more often than that of one machine.
TEST_F(QueryPlanTest, ViewsOfMachines) {
    QList<Mach> machines = Mach::LoadWithStates();
    Mach one = machines.first();
    program().person.Roles = 1 << 3;
    for (const auto &[period, type] : {std::pair(0, 0), {1, 0}, {1, 2}, {1, 3}, {1, 4}}) {
        // The count for a single machine is the measure for all 20 below: a question asked once
        // per machine would break the equality.
        const qsizetype asked = statementsOf([&] { one.MachineColorForPeriod(period, type); }).size();
        EXPECT_LE(asked, 7);
        EXPECT_EQ(statementsOf([&] { Mach::ColorMachines(machines, period, type); }).size(), asked);
    }
}

TEST_F(QueryPlanTest, PersonsOfAllMachines) {
    QStringList machines;
    for (int number = 1; number <= 20; ++number)
        machines << u'M' + QString::number(number);
    // One row per step is enough even for 20 machines, since r_rows is an average per look-up and
    // each machine has one entry for its current period.
    expectIndexed(
        statementsOf([&] { EXPECT_EQ(Tspe().PersonsOfMachines(u"20240110120000"_s, machines).size(), 20); }),
        1);
}

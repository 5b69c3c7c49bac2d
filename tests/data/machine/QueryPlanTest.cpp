// The questions that screens ask all day stay quick with years of records: each is one statement that the
// indexes answer.
#include "core/db/keyRange.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/record/Tstu.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class QueryPlanTest : public DatabaseTest {
protected:
    // Eight-hour periods of 20 machines over a month, and a hundred products with three versions each.
    QueryPlanTest() {
        database().run(u"INSERT INTO z9mach (Id,`Order`) SELECT CONCAT('M',seq),seq FROM seq_1_to_20;"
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
                       "ANALYZE TABLE z9mach,z9macs,z9tstu,z9mtp2"_s);
    }

    // What the program asks the server in the meantime.
    template <typename Questions>
    QStringList statementsOf(const Questions &questions) {
        const QString connection = edb().ConRead()->query(u"SELECT CONNECTION_ID()"_s)->text(0, 0);
        database().run(
            u"SET GLOBAL log_output='TABLE';TRUNCATE mysql.general_log;SET GLOBAL general_log=1"_s);
        questions();
        database().run(u"SET GLOBAL general_log=0"_s);
        return database()
            .run(u"SELECT REPLACE(argument,'\\n',' ') FROM mysql.general_log WHERE thread_id=%1 AND "
                 u"command_type IN "
                 "('Query','Execute') ORDER BY event_time"_s.arg(connection))
            .split(u'\n', Qt::SkipEmptyParts);
    }

    // Rows that the server reads from a table, and the index that it takes.
    struct Step {
        QString table;
        QString access;
        QString index;
        int rows = 0;
    };
    QList<Step> planOf(const QString &statement) {
        const auto plan = edb().ConRead()->query(u"ANALYZE "_s + statement);
        QList<Step> steps;
        for (int row = 0; plan && row < plan->rowCount(); ++row) {
            const auto field = [&](const char *name) { return plan->text(row, plan->columnIndex(name)); };
            steps.append({field("table"), field("type"), field("key"), qRound(field("r_rows").toDouble())});
        }
        return steps;
    }

    void expectIndexed(const QStringList &statements, int mostRows) {
        ASSERT_EQ(statements.size(), 1) << statements.join(u'\n').toStdString();
        const QList<Step> steps = planOf(statements.first());
        ASSERT_FALSE(steps.isEmpty());
        for (const Step &step : steps) {
            if (!step.table.isEmpty() && !step.table.startsWith(u'<')) {
                EXPECT_FALSE(step.index.isEmpty())
                    << step.table.toStdString() << ": " << statements[0].toStdString();
                EXPECT_LE(step.rows, mostRows)
                    << step.table.toStdString() << ": " << statements[0].toStdString();
            }
        }
    }
};

TEST_F(QueryPlanTest, StateAtAMoment) {
    Tstu period;
    expectIndexed(statementsOf([&] { EXPECT_TRUE(period.GetStatusByTime(u"M1"_s, u"20240110120000"_s)); }),
                  2);
    EXPECT_EQ(period.MachDate, u"M120240110080000"_s);
    EXPECT_TRUE(period.GetStatusByTime(u"M1"_s, u"20240110080000"_s, 0));
    EXPECT_EQ(period.MachDate, u"M120240110000000"_s);
    EXPECT_FALSE(period.GetStatusByTime(u"M"_s, u"20240110120000"_s));
    EXPECT_FALSE(period.GetStatusByTime(u"M1"_s, u"20231231235959"_s));
}

TEST_F(QueryPlanTest, StandardAtAMoment) {
    Mtp2::Rate rate;
    const auto ask = [&](const QString &product) {
        return statementsOf(
            [&] { EXPECT_TRUE(Mtp2::GetNPC(u"M1"_s, u"PRO"_s, product, u"20220601000000"_s, rate)); });
    };
    expectIndexed(ask(u"P1"_s), 1);
    EXPECT_EQ(rate.Id, u"M1-PRO-P1-20220101000000"_s);
    expectIndexed(ask(u"P2"_s), 1);
    EXPECT_EQ(rate.Id, u"M1-0-P2-20220101000000"_s);
    EXPECT_EQ(rate.until, u"20230101000000"_s);
}

TEST_F(QueryPlanTest, PeriodOfAMachine) {
    QList<Tstu> periods;
    expectIndexed(
        statementsOf([&] { periods = Tstu::LoadPeriod(u"M1"_s, u"20240110120000"_s, u"20240111080000"_s); }),
        2);
    ASSERT_EQ(periods.size(), 3);
    EXPECT_EQ(periods.first().StartTime(), u"20240110080000"_s);
    EXPECT_EQ(periods.last().StartTime(), u"20240111000000"_s);
    EXPECT_EQ(Tstu::LoadPeriod(u"M2"_s, u"20250101000000"_s, u"20250102000000"_s).size(), 1); // still open
    EXPECT_EQ(Tstu::LoadPeriod(u"M2"_s, u"20230101000000"_s, u"20240101000001"_s).size(), 1);
}

TEST_F(QueryPlanTest, MachinesWithStates) {
    QList<Mach> machines;
    const QStringList statements = statementsOf([&] { machines = Mach::LoadWithStates(); });
    ASSERT_EQ(machines.size(), 20);
    EXPECT_EQ(machines[9].State.PN, u"M10"_s);
    ASSERT_EQ(statements.size(), 1);
    const QList<Step> steps = planOf(statements.first());
    ASSERT_EQ(steps.size(), 2);
    EXPECT_EQ(steps[1].access, u"eq_ref"_s);
    EXPECT_EQ(Mach::LoadWithStates({u"M2"_s, u"M10"_s}).size(), 2);
}

// Ids that begin alike, hold wildcards, accents or quotes.
TEST_F(QueryPlanTest, KeepsIdsApart) {
    database().clear();
    database().run(
        u"INSERT INTO z9tstu (Id,MachDate) VALUES ('1','M120240101000000'),('2','M1020240101000000'),"
        "('3','CAÑÓN20240101000000'),('4','O''M20240101000000'),('5','M120240102000000');"
        "INSERT INTO z9mtp1 (Id) VALUES ('K_1-A'),('KA1-A'),('K%-A'),('K!-A')"_s);
    const auto count = [](const QString &table, const QString &where) {
        return EdbRows({.table = table, .where = where}).count();
    };
    EXPECT_EQ(count(u"TSTU"_s, machineRange(u"M1"_s)), 2);
    EXPECT_EQ(count(u"TSTU"_s, machineRange(u"M1"_s, u"20240101"_s, u"20240102000000"_s)), 1);
    EXPECT_EQ(count(u"TSTU"_s, machineUntil(u"M1"_s, u"20240102000000"_s)), 2);
    EXPECT_EQ(count(u"TSTU"_s, machineRange(u"CAÑÓN"_s)), 1);
    EXPECT_EQ(count(u"TSTU"_s, machineRange(u"O'M"_s)), 1);
    EXPECT_EQ(count(u"TSTU"_s, machineRange({})), 0);
    for (const char *id : {"K_1-", "K%-", "K!-"})
        EXPECT_EQ(count(u"MTP1"_s, keyBegins(QString::fromLatin1(id))), 1) << id;
}

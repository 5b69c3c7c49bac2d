// A work order from its start to its end: two operators work on it, the central station counts along, and
// programs are killed. The order's quantity is that of its records at every moment.
#include "core/db/EDB.h"
#include "core/system/ProgramState.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "tests/support/OtherProgram.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/StationProgram.h"
#include "tests/support/waitUntil.h"

using namespace Qt::StringLiterals;

namespace {

// Drives one test_operator program over its standard input and output: a command goes in as a
// line, and answers are read back line by line. The terminal and port are kept, so begin() can
// start the same operator again after kill().
class Operator {
public:
    Operator(const QString &terminal, int stationPort) : m_arguments{terminal, QString::number(stationPort)} {
        begin();
    }
    ~Operator() { kill(); }

    void begin() {
        shareCompany(m_process, m_folder.path());
        m_process.start(QCoreApplication::applicationDirPath() + u"/test_operator"_s, m_arguments);
    }
    // This is a hard kill, so the program gets no chance to finish what it is doing. Waiting for
    // its end matters because QProcess refuses to start again while the old process still runs.
    void kill() {
        m_process.kill();
        m_process.waitForFinished();
    }
    // Does not wait for an answer, so two operators can be given work at the same time. Each
    // answer still has to be fetched with answer(), or a later ask() would get the old one.
    void tell(const QString &command) { m_process.write(command.toUtf8() + '\n'); }
    // Returns one line per call and leaves further lines buffered for the next. If the program
    // ends or is silent for 20 seconds, the result is an empty string, which fails the comparison
    // in the test instead of hanging it.
    QString answer() {
        while (!m_process.canReadLine() && m_process.waitForReadyRead(20'000)) {
        }
        return QString::fromUtf8(m_process.readLine()).trimmed();
    }
    QString ask(const QString &command) {
        tell(command);
        return answer();
    }

private:
    QStringList m_arguments;
    // Lives as long as the Operator, not the process, so a program begun again after a kill finds
    // the folder of its predecessor.
    QTemporaryDir m_folder{LocalFolder::place()};
    QProcess m_process;
};

// GoogleTest builds this fixture anew for each test, so each one starts from order O1 for A-10 on
// M1, with a target of 1000 and neither periods nor records. The tests add their own rows to that.
class OrderLifeTest : public DatabaseTest {
protected:
    OrderLifeTest() {
        database().run(u"INSERT INTO z9devi (Id) VALUES ('T1'),('T2');"
                       "INSERT INTO z9pers (Id,Roles) VALUES ('ANA',4294967296);"
                       "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('ANA','M1'),('ANA','M10');"
                       "INSERT INTO z9mach (Id,`Order`,CycleT,CycleQ) VALUES ('M1',1,1,1),('M10',2,1,1);"
                       "INSERT INTO z9prod (Id,ProdType) VALUES ('P1',0),('SCRAP',1);"
                       "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',1,1),"
                       "('M10-0-P1-20240101000000',1,1);"
                       "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Status) VALUES "
                       "('O1','M120240105080000','A-10','P1',1000,1)"_s);
    }
    // The order, the sum of its periods and that of its records, as one question sees them.
    QStringList quantities() {
        return database()
            .run(u"SELECT QT,(SELECT IFNULL(SUM(Qt-Qt_Scrap-Qt_Rework),0) FROM z9scst WHERE Id2='O1'),"
                 "(SELECT IFNULL(SUM(IF(p.ProdType=0,r.QT,-r.QT)),0) FROM z9tspr r JOIN z9prod p ON "
                 "p.Id=r.Id_Prod WHERE r.PN='A-10') FROM z9sche WHERE Id='O1'"_s)
            .trimmed()
            .split(u'\t');
    }
    // The comparison is between texts, and QString::number gives at most six significant digits:
    // 13.5 stays 13.5, but 12345.67 would become 12345.7 and not match. Keep the quantities in
    // tests short enough.
    void expect(double quantity) {
        const QString text = QString::number(quantity);
        EXPECT_EQ(quantities(), QStringList({text, text, text}));
    }
    // Sorted by status and not by time, so the result shows which periods exist but not their
    // sequence.
    QString statuses() {
        return database()
            .run(u"SELECT GROUP_CONCAT(Status ORDER BY Status) FROM z9scst WHERE Id2='O1'"_s)
            .trimmed();
    }
};

TEST_F(OrderLifeTest, TheQuantityIsRightAtEveryMoment) {
    StationProgram station({u"--only=central"_s});
    Operator one(u"T1"_s, station.port()), two(u"T2"_s, station.port());

    one.tell(u"start"_s);
    two.tell(u"start"_s);
    QStringList answers{one.answer(), two.answer()};
    // Either operator may win the race, but just one may start the order. removeAll takes out the
    // "done" and returns how many there were, so a failure message shows the other answers.
    EXPECT_EQ(answers.removeAll(u"done"_s), 1) << answers.join(u", "_s).toStdString();
    EXPECT_EQ(statuses(), u"2"_s);

    EXPECT_EQ(one.ask(u"make 10"_s), u"done"_s);
    expect(10);
    EXPECT_EQ(two.ask(u"make 5.5"_s), u"done"_s);
    EXPECT_EQ(two.ask(u"scrap 2"_s), u"done"_s);
    expect(13.5);

    // Both at once, while the station counts again and again, and one is killed in the middle.
    database().run(u"INSERT INTO z9msgs (Id_Dest,Subject) SELECT 'CENTRAL','[SU]|M1|O1||ANA|1|' FROM "
                   "seq_1_to_200"_s);
    one.tell(u"run 150"_s);
    two.tell(u"run 1000"_s);
    for (int i = 0; i < 150; ++i) {
        EXPECT_EQ(one.answer(), u"made"_s);
        // Checked after each piece, while the other operator and the station are writing too. The
        // total cannot be predicted here, only that order, periods and records agree.
        const QStringList seen = quantities();
        EXPECT_TRUE(seen[0] == seen[1] && seen[0] == seen[2]) << seen.join(u' ').toStdString();
        if (i == 120) {
            // Reading one "made" first proves that the second operator had really begun its run
            // before it is killed.
            EXPECT_EQ(two.answer(), u"made"_s);
            two.kill();
        }
    }
    EXPECT_EQ(one.answer(), u"done"_s);
    // How far the second operator got differs from run to run, so the total is read here and later
    // checks build on it. It must exceed 163.5, the earlier 13.5 plus 150 for the first operator's
    // run, or the second one contributed nothing.
    const double made = quantities()[0].toDouble();
    EXPECT_GT(made, 13.5 + 150);
    expect(made);

    // Paused, moved, and worked on by the other operator, while the station is away.
    EXPECT_EQ(one.ask(u"stop 3"_s), u"done"_s);
    two.begin();
    station.kill();
    EXPECT_EQ(two.ask(u"move M10"_s), u"done"_s);
    EXPECT_EQ(two.ask(u"start"_s), u"done"_s);
    EXPECT_EQ(two.ask(u"make 4"_s), u"done"_s);
    expect(made + 4);
    EXPECT_EQ(two.ask(u"stop 5"_s), u"done"_s);
    // Two starts give the 2s, "stop 3" a 3 and "stop 5" the 5; the list also holds a second 3.
    EXPECT_EQ(statuses(), u"2,2,3,3,5"_s);

    // The station counts anew what it hears of now.
    database().run(u"UPDATE z9sche SET QT=0"_s);
    station.start();
    for (Operator *each : {&one, &two}) {
        each->kill();
        each->begin();
    }
    EXPECT_TRUE(waitUntil([&] { return quantities()[0].toDouble() != 0; }));
    expect(made + 4);
}

// A terminal that works on copies sends totals that know nothing of others' quantities.
TEST_F(OrderLifeTest, OldTotalsDoNotCount) {
    // The records add up to 15, while both messages claim 5. The period has no quantity yet, so
    // expect(15) also requires that it was counted from the records.
    database().run(u"INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
                   "('S1','O1','M1',2,'20240105080000');"
                   "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES "
                   "('R1','M120240105090000','A-10','P1',10),('R2','M120240105100000','A-10','P1',5);"
                   "INSERT INTO z9msgs (Id_Dest,Subject,DbOper) VALUES "
                   "('CENTRAL','Upd Sche O1','Sche\tUO\tQT=5\tId=O1'),"
                   "('CENTRAL','Upd Scst O1','Scst\tUO\tQt=5\tId=S1')"_s);
    const StationProgram station({u"--only=central"_s});
    // Both messages must be dealt with before the check, since the second could still overwrite a
    // right result with its 5.
    EXPECT_TRUE(waitUntil(
        [&] { return database().run(u"SELECT COUNT(*) FROM z9msgs WHERE Processed=''"_s) == u"0\n"_s; }));
    expect(15);
}

// Operators report the last pieces after they have paused or ended the order.
TEST_F(OrderLifeTest, WhatIsReportedLateCounts) {
    // Work runs from 8:00 and 10:00, with a pause at 9:00 and the end at 11:00. R2, made at 9:10
    // in the pause, goes to the work before it: 10 + 5 = 15 for S1. R3 bears the very second in
    // which S3 starts and belongs to S3, as does R4 from after the end: 1 + 2 = 3.
    database().run(u"INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
                   "('S1','O1','M1',2,'20240105080000'),('S2','O1','M1',3,'20240105090000'),"
                   "('S3','O1','M1',2,'20240105100000'),('S4','O1','M1',5,'20240105110000');"
                   "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES "
                   "('R1','M120240105083000','A-10','P1',10),('R2','M120240105091000','A-10','P1',5),"
                   "('R3','M120240105100000','A-10','P1',1),('R4','M120240105113000','A-10','P1',2);"
                   "UPDATE z9sche SET IFlag=1;" // mended by the person who has it counted
                   "INSERT INTO z9msgs (Id_Dest,Subject) VALUES ('CENTRAL','[SU]|M1|O1||ANA|1|')"_s);
    const StationProgram station({u"--only=central"_s});
    EXPECT_TRUE(waitUntil([&] { return database().run(u"SELECT Processed FROM z9msgs"_s) != u"\n"_s; }));
    expect(18);
    EXPECT_EQ(database().run(u"SELECT IFlag FROM z9sche"_s), u"0\n"_s);
    // The pause and the end keep 0, as late pieces are credited to the working period before them.
    EXPECT_EQ(database().run(u"SELECT Qt FROM z9scst ORDER BY Id"_s), u"15\n0\n3\n0\n"_s);
}

// Two orders were started together: what comes out of their group is made for them, as long as each works.
TEST_F(OrderLifeTest, WhatTheirGroupMadeCountsForEachOrder) {
    // R1 lists its outputs, so O1 gets 10 and O2 29.5; the row for W with IO 1 adds to neither.
    // The later records have no such rows and are shared by the targets 10 and 30 of R1, not by
    // the orders' 1000 and 100.
    database().run(u"INSERT INTO z9prod (Id,`Group`) VALUES ('P2',0),('G',1);"
                   "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Status) VALUES "
                   "('O2','M120240105080000','B-10','P2',100,5);"
                   "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
                   "('S1','O1','M1',2,'20240105080000'),('S2','O2','M1',2,'20240105080001'),"
                   "('S3','O2','M1',5,'20240105110000'),('S4','O1','M1',3,'20240105120000'),"
                   "('S5','O1','M1',2,'20240105130000');"
                   "INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('R1','M120240105090000','G',40),"
                   "('R2','M120240105100000','G',8),('R3','M120240105110001','G',4),"
                   "('R4','M120240105140000','G',2);" // but for the first one, the machine has counted
                   "INSERT INTO z9tsio (Id,Id2,MachDate,IO,Id_Prod,QT,Target) VALUES "
                   "('1','R1','M120240105090000',2,'P1',10,10),('2','R1','M120240105090000',2,'P2',29.5,30),"
                   "('3','R1','M120240105090000',1,'W',40,40);"
                   "INSERT INTO z9msgs (Id_Dest,Subject) VALUES ('CENTRAL','[SU]|M1|O1||ANA|1|'),"
                   "('CENTRAL','[SU]|M1|O2||ANA|1|')"_s);
    const StationProgram station({u"--only=central"_s});
    EXPECT_TRUE(waitUntil(
        [&] { return database().run(u"SELECT COUNT(*) FROM z9msgs WHERE Processed=''"_s) == u"0\n"_s; }));
    // O1 gets a quarter of each later record: 10 + 2 + 1 + 0.5 = 13.5. O2 gets three quarters of
    // R2, 29.5 + 6 = 35.5, and nothing of R3, one second after its end. Its share of R3 and R4
    // does not pass to O1.
    EXPECT_EQ(database().run(u"SELECT QT FROM z9sche ORDER BY Id"_s), u"13.5\n35.5\n"_s);
}

// Both are for the same product; a part of one was split off since.
TEST_F(OrderLifeTest, PiecesOfOrdersThatShareThemStayAfterASplit) {
    database().run(u"INSERT INTO z9prod (Id,`Group`) VALUES ('G',1);"
                   "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Status) VALUES "
                   "('O2','M120240105080000','B-10','P1',3000,3);"
                   "INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('R1','M120240105090000','G',8);"
                   "INSERT INTO z9tsio (Id,Id2,MachDate,IO,Id_Prod,QT) VALUES "
                   "('1','R1','M120240105090000',2,'P1',8)"_s);
    for (const QString &order : {u"O1"_s, u"O2"_s}) {
        // Inserted through Scst and not by plain SQL, while the targets are still 1000 and 3000:
        // the expected result depends on the shares as they were at this moment.
        Scst work{.Id2 = order, .Id_Mach = u"M1"_s, .Status = Scst::Working, .Created = u"20240105080000"_s};
        EXPECT_TRUE(work.Insert());
    }
    database().run(u"UPDATE z9sche SET Target=1 WHERE Id='O2';"
                   "INSERT INTO z9msgs (Id_Dest,Subject) VALUES ('CENTRAL','[SU]|M1|O1||ANA|1|'),"
                   "('CENTRAL','[SU]|M1|O2||ANA|1|')"_s);
    const StationProgram station({u"--only=central"_s});
    EXPECT_TRUE(waitUntil(
        [&] { return database().run(u"SELECT COUNT(*) FROM z9msgs WHERE Processed=''"_s) == u"0\n"_s; }));
    // The 8 pieces are split 1000 to 3000, which gives 2 and 6. With the targets as they are by
    // now, 1000 and 1, nearly all would go to O1.
    EXPECT_EQ(database().run(u"SELECT QT FROM z9sche ORDER BY Id"_s), u"2\n6\n"_s);
}

// The station begins to count while a terminal is just about to add to the order.
TEST_F(OrderLifeTest, TheStationCountsWhatIsBeingRecorded) {
    const StationProgram station({u"--only=central"_s});
    // The stored 9 is wrong on purpose: it matches neither the 10 recorded so far nor the 15 after
    // the commit.
    database().run(u"UPDATE z9sche SET Status=2,Started='20240105080000',QT=9 WHERE Id='O1';"
                   "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Qt,Created) VALUES "
                   "('S1','O1','M1',2,9,'20240105080000');"
                   "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES "
                   "('R1','M120240105090000','A-10','P1',10)"_s);
    // Plays the terminal: the record and both totals stay uncommitted, and the changed rows
    // locked, until commit().
    DbTransaction recording;
    edb().execute(u"INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES "
                  "('R2','M120240105100000','A-10','P1',5)"_s);
    edb().execute(u"UPDATE z9sche SET QT=15 WHERE Id='O1'"_s);
    edb().execute(u"UPDATE z9scst SET Qt=15 WHERE Id='S1'"_s);
    // Sent outside the open transaction, so the station can see it before the commit.
    database().run(u"INSERT INTO z9msgs (Id_Dest,Subject) VALUES ('CENTRAL','[SU]|M1|O1||ANA|1|')"_s);
    // Looks for a statement on the order or period table that has been running for over 200 ms,
    // which means it is held up by the locks. The query's own connection is left out because its
    // text contains z9sc as well.
    EXPECT_TRUE(waitUntil([&] { // it waits for the terminal
        return database().run(
                   u"SELECT COUNT(*) FROM information_schema.PROCESSLIST WHERE INFO LIKE '%z9sc%' AND "
                   "TIME_MS>200 AND ID<>CONNECTION_ID()"_s) != u"0\n"_s;
    }));
    recording.commit();
    EXPECT_TRUE(waitUntil([&] { return database().run(u"SELECT Processed FROM z9msgs"_s) != u"\n"_s; }));
    // A station that had summed the records before the commit and stored the result afterwards
    // would leave 10 here.
    expect(15);
}

} // namespace

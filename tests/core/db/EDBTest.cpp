/*
 * Runs the database layer against a scratch database. Rows are mostly prepared through
 * database().run, which works on a connection of its own, and then read or changed through edb(),
 * so that each side shows what the other has really stored. Selections are opened by number and
 * closed with EDBClose, or held by an EdbRows. The transaction tests add a follower that counts
 * commits and rollbacks and can refuse a commit. Several tests kill the connection on purpose to
 * see what is repeated, refused or reported.
 */
#include "core/db/EDB.h"
#include "core/db/SqlNames.h"
#include "core/db/runInTransaction.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/projectFile.h"

#include <QTemporaryFile>

using namespace Qt::StringLiterals;

class EDBTest : public DatabaseTest {
protected:
    // A query that fails gives an empty list, just as one without rows does; where the difference
    // matters, ask failed().
    static QStringList column(const EdbQuery &query, const char *name = "Id") {
        QStringList values;
        for (EdbRows rows(query); rows; rows.next())
            values << rows.text(name);
        return values;
    }
};

TEST(SqlNames, PreparesNamesAndLeavesValuesAlone) {
    // Table names become lower case and may be exchanged for others, here z9mach for z9mach_0.
    // Columns named like SQL words get backquotes, but not twice, and not behind the dot of a
    // table. The same word stays bare where it is SQL, as DESC after a column or Left before a
    // parenthesis. Quoted values are left alone, and neither '' nor \' ends them.
    const std::pair<const char *, const char *> cases[] = {
        {"Z9Mach.Id='Z9MACH.Order' AND Order=1", "z9mach_0.Id='Z9MACH.Order' AND `Order`=1"},
        {"Order DESC, Desc DESC,Z9PeLi.Order", "`Order` DESC, `Desc` DESC,z9peli.Order"},
        {"Id,Desc, MAX(Order) AS Order", "Id,`Desc`, MAX(`Order`) AS `Order`"},
        {"Values='it''s \\' To' AND To>'' AND Group=Limit",
         "`Values`='it''s \\' To' AND `To`>'' AND `Group`=`Limit`"},
        {"`Order` IN (SELECT `Order` FROM Z9TiUs GROUP BY Desc ORDER BY Order DESC LIMIT 1)",
         "`Order` IN (SELECT `Order` FROM z9tius GROUP BY `Desc` ORDER BY `Order` DESC LIMIT 1)"},
        {"Left(MachDate,3) desc", "Left(MachDate,3) desc"},
    };
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(sqlnames::prepared(QString::fromUtf8(text), {{u"z9mach"_s, u"z9mach_0"_s}}).toStdString(),
                  expected);
}

// Rows come in the table's order, inner selections leave outer ones alone, and numbers stay valid until
// their own close in whatever order that happens.
TEST_F(EDBTest, NestsSelections) {
    // M2 has the lower Order and must come first although it is inserted second; M3 belongs to Q
    // and must not appear.
    database().run(u"INSERT INTO z9mach (Id,`Order`) VALUES ('M1',2),('M2',1),('M3',3);"
                   "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('P','M1'),('P','M2'),('Q','M3');"
                   "INSERT INTO z9macs (Id,PN) VALUES ('M1','one')"_s);
    int machines = 0;
    ASSERT_TRUE(edb().OpenDatabase(machines, {.table = u"Mach"_s,
                                              .fields = u"Z9Mach.Id,Order"_s,
                                              .join1 = u"PeMa"_s,
                                              .whereJoin1 = u"z9Mach.Id=Z9PEMA.Id_Mach AND Id_Pers='P'"_s}));
    EXPECT_EQ(edb().NumRecords(machines), 2);
    QStringList seen;
    for (; !edb().Eof(machines); edb().MoveNext(machines)) {
        const QString id = edb().GetFieldByName(machines, "id");
        // The 7 is no open selection; it shows whether the call touches the variable.
        int state = 7;
        const bool found = edb().OpenDatabase(state, {.table = u"Macs"_s, .where = u"Id="_s + sqlText(id)});
        EXPECT_EQ(found, id == u"M1"_s);
        // A selection opened inside another gets the next lower number. Without a row the variable
        // keeps its 7, and closing that number below must do no harm.
        EXPECT_EQ(state, found ? machines - 1 : 7);
        seen << id + (found ? edb().GetFieldByName(state, "PN") : QString());
        edb().EDBClose(state);
    }
    EXPECT_EQ(seen, QStringList({u"M2"_s, u"M1one"_s}));

    int later = 0;
    ASSERT_TRUE(edb().OpenDatabase(later, {.table = u"Macs"_s}));
    // The outer selection is closed before the later one, which must still answer under its
    // number.
    edb().EDBClose(machines);
    EXPECT_EQ(edb().GetFieldByName(later, "PN"), u"one"_s);
    edb().EDBClose(later);
}

TEST_F(EDBTest, TellsNoRowFromNoAnswer) {
    // An empty result and a failed query are both false; only failed() tells them apart.
    EdbRows none({.table = u"Mach"_s});
    EXPECT_FALSE(none);
    EXPECT_FALSE(none.failed());
    EdbRows unknown({.table = u"Mach"_s, .where = u"Nothing=1"_s});
    EXPECT_TRUE(unknown.failed());
    // The answer counts, however it came.
    database().run(u"KILL "_s + edb().query(u"SELECT CONNECTION_ID()"_s)->text(0, 0));
    // The connection was killed just before, so the answer can only come over a new one, and that
    // must not count as a failure.
    EXPECT_FALSE(EdbRows({.table = u"Mach"_s}).failed());
    database().run(u"INSERT INTO z9unit VALUES ('m',1)"_s);
    EdbRows rows({.table = u"Unit"_s});
    // An unknown column gives an empty text. The reason has to be asked for by the selection's
    // number.
    EXPECT_EQ(rows.text("Nothing"), QString());
    EXPECT_EQ(edb().GetLastError(rows.number()), EDB::UnknownColumn);
}

// The order lists name columns: all must exist in the schema.
TEST_F(EDBTest, OpensEveryTableInItsOwnOrder) {
    QFile schema(projectFile(u"schema/tables.tsv"_s));
    ASSERT_TRUE(schema.open(QIODevice::ReadOnly));
    QStringList tables;
    // The first line holds the headings. Tables repeat from line to line, so each name is taken
    // once; names with a dot are left out.
    for (const QByteArray &line : schema.readAll().split('\n').mid(1)) {
        const QString table = QString::fromUtf8(line.left(line.indexOf('\t')));
        if (!table.isEmpty() && !table.contains(u'.') && !tables.contains(table))
            tables << table;
    }
    // If the file were read wrongly, the loop below would have nothing to open and would pass.
    EXPECT_GT(tables.size(), 100);
    for (const QString &table : tables)
        EXPECT_FALSE(EdbRows({.table = table}).failed()) << table.toStdString();
}

TEST_F(EDBTest, StandsOnTheEqualOrNearestRow) {
    // MachDate is the machine's Id followed by a stamp. Row d belongs to M10, whose Id also begins
    // with M1. As text it sorts before all rows of M1, so a search backwards from 20231231 would
    // end on it if the machine were not checked.
    database().run(
        u"INSERT INTO z9tstu (Id,MachDate) VALUES ('a','M120240101000000'),('b','M120240102000000'),"
        "('c','M120240102000000'),('d','M1020240103000000'),('e','M120240109000000')"_s);
    // Condition 1 takes the last row at or before the stamp, 2 the first at or after it, 0 only an
    // equal one. With b and c on the same stamp, 1 finds c and 2 finds b. An empty text means no
    // row.
    const struct {
        const char *stamp;
        int condition;
        const char *found;
    } cases[] = {
        {"20240102000000", 1, "c"}, {"20240102000000", 2, "b"}, {"20240105000000", 1, "c"},
        {"20240105000000", 2, "e"}, {"20231231000000", 1, ""},  {"20240110000000", 2, ""},
        {"20240105000000", 0, ""},
    };
    for (const auto &[stamp, condition, found] : cases) {
        // The prefix is in small letters on purpose: m1 must find the rows of M1.
        EdbRows rows({.table = u"TSTU"_s,
                      .prefix = u"m1"_s,
                      .suffix = QString::fromLatin1(stamp),
                      .field = u"MachDate"_s,
                      .condition = condition});
        EXPECT_EQ(rows.text("Id").toStdString(), found) << stamp << ' ' << condition;
    }
}

TEST_F(EDBTest, LooksUpRecordsAndRelations) {
    EXPECT_EQ(edb().CheckOne(u"Unit"_s), 0);
    database().run(
        u"INSERT INTO z9unit VALUES ('O''Neil',1);"
        "INSERT INTO z9devi (Id) VALUES ('D');"
        "INSERT INTO z9mach (Id,Id_Unit,Resps) VALUES ('M1','kg','ana-bob'),('M2','kg','bobby-ana')"_s);
    EXPECT_EQ(edb().CheckOne(u"Unit"_s), 1);
    EXPECT_EQ(edb().CheckOne(u"Mach"_s), 2);
    // The apostrophe in the Id must reach the database as part of the value.
    EXPECT_TRUE(edb().ExistsRecordById(u"Unit"_s, u"O'Neil"_s));
    EXPECT_FALSE(edb().ExistsRecordById(u"Unit"_s, u"O"_s));
    // A text that is no number throws when the Id is said to be an int, instead of being looked
    // up.
    EXPECT_THROW(edb().ExistsRecordById(u"Unit"_s, u"x"_s, u"int"_s), RunTimeError);

    QString message;
    // The field is a list with - between its entries. Only whole entries count, so bob is found in
    // M1 but not in the bobby of M2. Each hit is written with a comma behind it.
    EXPECT_TRUE(edb().CheckIfInRel(u"Mach"_s, u"Resps"_s, u"Id"_s, u"bob"_s, -1, u"-"_s, message));
    EXPECT_EQ(message, u"M1,"_s);
    EXPECT_FALSE(edb().CheckIfInRel(u"Mach"_s, u"Resps"_s, u"Id"_s, u"bob"_s, 0, u"-"_s, message));
    EXPECT_TRUE(edb().CheckIfInRel(u"Mach"_s, u"Id_Unit"_s, u"Id_Unit"_s, u"kg"_s, -1, u"-"_s, message));
    // One entry for each row found, repeated values included.
    EXPECT_EQ(message, u"kg,kg,"_s);
}

TEST_F(EDBTest, DeletesExactlyTheCurrentRow) {
    // Each value of the row to be deleted, except its Id_Mach, also occurs in another row, so
    // deleting by Id_Pers alone would take M1 of P along.
    database().run(u"INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('P','M1'),('P','M2'),('Q','M1')"_s);
    {
        EdbRows rows({.table = u"PeMa"_s});
        edb().FindRecordByFieldName(rows.number(), u"Id_Mach"_s, u"M2"_s);
        // Without this check, a search that failed could lead to another row being deleted.
        ASSERT_EQ(edb().GetLastError(rows.number()), EDB::Success);
        edb().DeleteRecord(rows.number());
        EXPECT_EQ(edb().GetLastError(rows.number()), EDB::Success);
        edb().FindRecordByFieldName(rows.number(), u"Id_Mach"_s, u"M9"_s);
        EXPECT_EQ(edb().GetLastError(rows.number()), EDB::RecordNotFound);
    }
    EXPECT_EQ(column({.table = u"PeMa"_s}, "Id_Pers"), QStringList({u"P"_s, u"Q"_s}));
}

TEST_F(EDBTest, SavesImagesOnlyWhenTheFileCanBeRead) {
    database().run(u"INSERT INTO z9mach (Id,Img) VALUES ('M1','old'),('M2','old')"_s);
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    file.write("it's");
    // Closing writes out the buffer; the file itself stays until the object goes.
    file.close();
    EXPECT_FALSE(edb().SaveImage(u"/nowhere"_s, u"Mach"_s, u"Id='M1'"_s, u"Img"_s));
    EXPECT_TRUE(edb().SaveImage(file.fileName(), u"Mach"_s, u"Id='M1'"_s, u"Img"_s));
    // The content holds an apostrophe and must arrive unchanged, and only in the row that the
    // condition names.
    EXPECT_EQ(column({.table = u"Mach"_s, .orderBy = u"Id"_s}, "Img"), QStringList({u"it's"_s, u"old"_s}));
}

TEST_F(EDBTest, CopiesIntoABaselineAndReadsItThere) {
    // The Desc of M1 looks like a table's name, but as a value it must survive when the table
    // names are exchanged.
    database().run(
        u"INSERT INTO z9sche (Id,MachDate) VALUES ('S1','M120240101000000'),('S2','M220240101000000');"
        "INSERT INTO z9mach (Id,`Desc`) VALUES ('M1','Z9Sche.x')"_s);
    QString result;
    // The baseline already holds a row of M1, which the copy must replace, and one of M3, which it
    // must leave alone.
    database().run(u"INSERT INTO z9sche_0 (Id,MachDate) VALUES ('GONE','M120240101000000'),"
                   "('OTHER','M320240101000000')"_s);
    ASSERT_TRUE(edb().BaselineCopyTo(u"Sche"_s, u"Left(MachDate,2)"_s, u"M1"_s, 1, result))
        << result.toStdString();
    EXPECT_EQ(database().run(u"SELECT Id FROM z9sche_0 ORDER BY Id"_s), u"OTHER\nS1\n"_s);
    // With the live table empty, S1 below can only come from the baseline.
    database().run(u"DELETE FROM z9sche"_s);
    EXPECT_EQ(column({.table = u"Sche"_s,
                      .fields = u"Z9Sche.Id"_s,
                      .where = u"Z9SCHE.Id>'' AND z9Mach.Desc='Z9Sche.x'"_s,
                      .join1 = u"Mach"_s,
                      .whereJoin1 = u"Left(Z9Sche.MachDate,2)=Z9Mach.Id"_s,
                      .baseline = 1,
                      .baseline1 = 1}),
              QStringList(u"S1"_s));
    EXPECT_FALSE(edb().BaselineCopyTo(u"Sche"_s, u"Nothing"_s, u"M1"_s, 1, result));
    // 1054 is the server's error number for an unknown column; it has to reach the caller's text.
    EXPECT_TRUE(result.contains(u"1054"_s)) << result.toStdString();
}

class TransactionTest : public EDBTest {
protected:
    TransactionTest() {
        // The functions hold this object and look at refuse when a commit comes, so a test can
        // change it between two transactions.
        edb().setTransactionFollower({.beforeCommit =
                                          [this](const TransactionMark &, QString &error) {
                                              if (refuse)
                                                  error = u"disk full"_s;
                                              return !refuse;
                                          },
                                      .committed = [this] { ++commits; },
                                      .rolledBack = [this] { ++rollbacks; }});
    }
    // edb() outlives the test, so the follower must go before the object that its functions point
    // to.
    ~TransactionTest() override { edb().setTransactionFollower({}); }
    static void insert(const QString &unit) {
        // One row must be reported as written, so a failed insert shows here and not only in a
        // later count.
        EXPECT_EQ(edb().execute(u"INSERT INTO z9unit VALUES (?,0)"_s, {unit}), 1);
    }

    bool refuse = false;
    int commits = 0;
    int rollbacks = 0;
};

TEST_F(TransactionTest, SeesItsOwnRowsAndCommitsOnce) {
    DbTransaction outer;
    insert(u"a"_s);
    {
        DbTransaction inner;
        insert(u"b"_s);
        // The inner commit writes nothing yet: the other connection still counts 0 rows until the
        // outer one commits.
        inner.commit();
    }
    EXPECT_EQ(column({.table = u"Unit"_s}), QStringList({u"a"_s, u"b"_s}));
    // edb() sees its own rows before the commit, this separate connection does not.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9unit"_s), u"0\n"_s);
    outer.commit();
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9unit"_s), u"2\n"_s);
    EXPECT_EQ(commits, 1);
    EXPECT_EQ(rollbacks, 0);
}

TEST_F(TransactionTest, RollsBackWholeAfterAnInnerRollbackOrARefusal) {
    // The first round fails by an inner rollback, the second by the follower's refusal.
    for (const bool refused : {false, true}) {
        refuse = refused;
        DbTransaction outer;
        insert(u"a"_s);
        // The inner transaction ends at once without a commit. That rolls it back and leaves the
        // outer one unable to commit.
        if (!refused)
            DbTransaction inner;
        EXPECT_THROW(outer.commit(), RunTimeError);
        // The failed commit has ended the transaction, although outer is still in scope.
        EXPECT_FALSE(edb().inTransaction());
        EXPECT_EQ(edb().CheckOne(u"Unit"_s), 0);
    }
    EXPECT_EQ(commits, 0);
    // One for each outer transaction; the inner one is not reported separately.
    EXPECT_EQ(rollbacks, 2);
}

// What was decided without knowing must not be written, whoever has asked.
TEST_F(TransactionTest, WritesNothingThatAQuestionWithoutAnswerMayHaveDecided) {
    // The column does not exist, so the query fails instead of finding no rows.
    const EdbQuery unanswered{.table = u"Mach"_s, .where = u"Nothing=1"_s};
    {
        DbTransaction transaction;
        insert(u"a"_s);
        EXPECT_TRUE(column(unanswered).isEmpty());
        // Reading still works after the failed question and sees the row; only writing is refused,
        // as the -1 below shows.
        EXPECT_EQ(edb().CheckOne(u"Unit"_s), 1);
        EXPECT_EQ(edb().execute(u"INSERT INTO z9unit VALUES ('b',0)"_s), -1);
        EXPECT_THROW(transaction.commit(), RunTimeError);
    }
    // A database may still have to get a new table. What is taken back needs no answer.
    DbTransaction transaction;
    // Asked through query, a missing table does not spoil the transaction: the insert after it is
    // accepted.
    EXPECT_FALSE(edb().query(u"SELECT 1 FROM z9nothing"_s));
    insert(u"c"_s);
    edb().execute(u"SAVEPOINT part"_s);
    insert(u"d"_s);
    EXPECT_TRUE(column(unanswered).isEmpty());
    // Going back to the savepoint takes back d and the failed question with it, so the commit
    // succeeds and only c is stored.
    edb().RollbackTo(u"part"_s);
    transaction.commit();
    EXPECT_EQ(column({.table = u"Unit"_s}), QStringList(u"c"_s));
}

TEST_F(TransactionTest, KeepsTheConnectionThatWasIdle) {
    insert(u"a"_s);
    const auto connection = [] { return edb().ConWrite()->query(u"SELECT CONNECTION_ID()"_s)->text(0, 0); };
    const QString before = connection();
    // The idle hour is only played: the clock is frozen and moved on by 3,600,000 milliseconds.
    // The insert must then use the old connection, as its unchanged number shows.
    clockwork::freezeAt(clockwork::localNow());
    clockwork::step(60 * 60 * 1000);
    insert(u"b"_s);
    clockwork::unfreeze();
    EXPECT_EQ(connection(), before);
}

// What follows a lost connection must not be written as if nothing had been before it.
TEST_F(TransactionTest, WritesNothingAfterTheConnectionIsLostHalfWay) {
    DbTransaction transaction;
    insert(u"a"_s);
    // The server drops a with the connection.
    database().run(u"KILL "_s + edb().ConWrite()->query(u"SELECT CONNECTION_ID()"_s)->text(0, 0));
    EXPECT_EQ(edb().execute(u"INSERT INTO z9unit VALUES ('b',0)"_s), -1);
    // The second attempt matters: a new connection would accept c and store it without a.
    EXPECT_EQ(edb().execute(u"INSERT INTO z9unit VALUES ('c',0)"_s), -1);
    EXPECT_THROW(transaction.commit(), RunTimeError);
    EXPECT_EQ(rollbacks, 1);
    // Once the failed commit has ended the transaction, writing works again, although the object
    // still exists.
    insert(u"d"_s);
    EXPECT_EQ(column({.table = u"Unit"_s}), QStringList(u"d"_s));
}

// Nothing of it has happened: it is made anew before anybody is told.
TEST_F(TransactionTest, RunsAgainAfterTheConnectionWasLostHalfWay) {
    int attempts = 0;
    // lost is the number of attempts whose connection is killed between the two inserts. It also
    // names the rows, so that the final list shows which call has stored something.
    const auto steps = [&](int lost) {
        attempts = 0;
        return runInTransaction([&, lost] {
            ++attempts;
            if (edb().execute(u"INSERT INTO z9unit VALUES (?,0)"_s, {QString::number(lost)}) != 1)
                return false;
            if (attempts <= lost)
                database().run(u"KILL "_s + edb().ConWrite()->query(u"SELECT CONNECTION_ID()"_s)->text(0, 0));
            return edb().execute(u"INSERT INTO z9unit VALUES (?,1)"_s, {u"x"_s + QString::number(lost)}) == 1;
        });
    };
    EXPECT_TRUE(steps(1));
    // The first attempt loses its connection, the second goes through.
    EXPECT_EQ(attempts, 2);
    EXPECT_FALSE(steps(100));
    // Every attempt loses its connection here, and after the third the call gives up.
    EXPECT_EQ(attempts, 3);
    EXPECT_FALSE(runInTransaction([&] { return ++attempts == 0; })); // refused by the steps themselves
    EXPECT_EQ(attempts, 4);
    // Nothing of the 100 is left, and the row of the first, broken attempt is not there twice.
    EXPECT_EQ(column({.table = u"Unit"_s}), QStringList({u"1"_s, u"x1"_s}));
    EXPECT_EQ(commits, 1);
}

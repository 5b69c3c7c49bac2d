/*
 * Checks how a change record gets into the shared database or into a terminal's local copy, and
 * how lookups, kept values and watches learn of it. Where a record goes depends on
 * program().device.KI, the offline setting and the second argument of ApplyChange. For a terminal
 * without copies that argument tells whether the change still has to be written or its sender has
 * already done so. Looked-up values are kept for a while, so the tests look again after a change
 * to see that the old value is gone.
 */
#include "core/db/EDB.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;
using namespace VarnecPDB;

class ChangesTest : public DatabaseTest {};

TEST_F(ChangesTest, OwnChangesGoToTheDatabaseAndLookupsSeeThem) {
    database().run(u"INSERT INTO z9mach (Id,`Desc`) VALUES ('M1','Press')"_s);
    EXPECT_EQ(LookupFieldValue(u"Mach"_s, u"Id=M1"_s, u"Desc"_s), u"Press"_s);
    const QString change = u"Mach\tUO\tDesc=O'Neil|CycleT=2,5\tId=M1"_s;
    EXPECT_EQ(ApplyChange(change, false), Applied) << "its sender has written it";
    EXPECT_EQ(LookupFieldValue(u"Mach"_s, u"Id=M1"_s, u"Desc"_s), u"Press"_s);
    EXPECT_EQ(ApplyChange(change, true), Applied);
    EXPECT_EQ(LookupFieldValue(u"Mach"_s, u"Id=M1"_s, u"Desc"_s), u"O'Neil"_s);
    EXPECT_EQ(LookupFieldValue(u"Mach"_s, u"Id=M1"_s, u"CycleT"_s), u"2.5"_s);
    EXPECT_EQ(LookupFieldValue(u"Mach"_s, u"Id=M2"_s, u"Desc"_s), QString());
    EXPECT_EQ(ApplyChange(u"Unit\tI\tkg|1\t"_s, true), Applied);
    EXPECT_EQ(ApplyChange(u"Unit\tI\tkg|7\t"_s, true), Applied) << "is there already";
    EXPECT_EQ(ApplyChange(u"Unit\tIU\tkg|2\t"_s, true), Applied);
    // Ends the very connection that ApplyChange writes with, so that the next change meets a dead
    // one and has to get through all the same.
    database().run(u"KILL "_s + edb().ConWrite()->query(u"SELECT CONNECTION_ID()"_s)->text(0, 0));
    EXPECT_EQ(ApplyChange(u"Curr\tI\tEUR|1\t"_s, true), Applied) << "over a new connection";
    EXPECT_EQ(database().run(u"SELECT Id FROM z9curr"_s), u"EUR\n"_s);
}

// A terminal without a link can't tell others, and other programs don't.
TEST_F(ChangesTest, WhatNobodyTellsOfIsSeenAfterAMinute) {
    clockwork::freezeAt(QDateTime({2027, 3, 3}, {10, 0}, Qt::UTC));
    // Moves the clock to the start of a minute. With a tick count of 125,000 the step is 60,000 -
    // 5,000 = 55,000, which gives 180,000. Without it the 59 seconds below could cross into the
    // next minute, and the kept value would be gone too early.
    clockwork::step(60'000 - clockwork::tickCount() % 60'000);
    program().link.connected = true;
    const auto name = [] { return LookupFieldValue(u"Mach"_s, u"Id=M1"_s, u"Desc"_s); };
    database().run(u"INSERT INTO z9mach (Id,`Desc`) VALUES ('M1','Press')"_s);
    EXPECT_EQ(name(), u"Press"_s);
    database().changeUnheard(u"UPDATE z9mach SET `Desc`='Saw'"_s);
    clockwork::step(59'000);
    EXPECT_EQ(name(), u"Press"_s);
    clockwork::step(1000);
    EXPECT_EQ(name(), u"Saw"_s);
    // The clock is shared by all tests of the process, so it has to run again before the next one.
    clockwork::unfreeze();
}

// The minute may end between two questions.
TEST_F(ChangesTest, WhatIsKeptStaysWholeForWhoeverHasIt) {
    Kept<QStringList> kept({u"Unit"_s});
    const auto before = kept.now();
    *before << u"kg"_s;
    const auto same = kept.now();
    // Both calls above gave the same list, since the kg added through the first shows in the
    // second. Forgetting must let go of that list without emptying it: whoever holds it can read
    // on, and the next call to now() gets a new, empty one.
    ForgetLookups(u"Unit"_s);
    const auto after = kept.now();
    EXPECT_TRUE(after->isEmpty());
    EXPECT_EQ(*before, QStringList{u"kg"_s});
    EXPECT_EQ(*same, QStringList{u"kg"_s});
}

// What was read inside a transaction may never have been.
TEST_F(ChangesTest, TellsWhoKeepsSomethingOfATable) {
    Watch watch({u"Unit"_s, u"Mach"_s});
    // The first answer is thrown away, so that the checks below start from a known state.
    watch.haveChanged();
    // Prod is not among the watched tables, so its change must not count.
    EXPECT_EQ(ApplyChange(u"Prod\tDO\t\tId=P1"_s, false), Applied);
    EXPECT_FALSE(watch.haveChanged());
    EXPECT_EQ(ApplyChange(u"Unit\tI\tkg|1\t"_s, false), Applied);
    EXPECT_TRUE(watch.haveChanged());
    // Asking resets the watch: one change is reported once.
    EXPECT_FALSE(watch.haveChanged());
    {
        DbTransaction transaction;
        EXPECT_EQ(ApplyChange(u"Unit\tI\tm|2\t"_s, true), Applied);
        // While the transaction is open the watch keeps saying yes, so nothing read in it is taken
        // as lasting. After the block it says yes once more, which makes the holder read again,
        // and only then falls silent.
        EXPECT_TRUE(watch.haveChanged());
        EXPECT_TRUE(watch.haveChanged());
    }
    EXPECT_TRUE(watch.haveChanged());
    EXPECT_FALSE(watch.haveChanged());
}

TEST_F(ChangesTest, RefusesWhatItDoesNotUnderstand) {
    useTexts();
    ShownMessages messages;
    database().run(u"INSERT INTO z9mach (Id,`Desc`) VALUES ('M1','Press')"_s);
    const QString before = database().run(u"SELECT * FROM z9mach"_s);
    // The same records have to be refused on both ways, first by the shared database and then by a
    // local copy with the same machine in it.
    for (const bool copies : {false, true}) {
        program().device.KI = copies;
        if (copies) {
            RecordFile file;
            ASSERT_TRUE(modDatabases::CreateLocalTable(file, u"Mach"_s));
            ASSERT_TRUE(file.append({u"M1"_s, u"0"_s, u"Press"_s}));
        }
        // Each record is wrong in one way: no condition, an unknown table, a path as table, an
        // unknown column among the values or in the condition, a word for a number, a value
        // without "=", no values, an unknown action. An update without a condition matters most,
        // as it would change every row.
        for (const char *change :
             {"Mach\tUO\tDesc=x", "Nope\tI\ta\t", "../x\tI\ta\t", "Mach\tUO\tDesc=x|Nope=1\tId=M1",
              "Mach\tUO\tDesc=x\tNope=1", "Mach\tUO\tDesc=x|CycleT=fast\tId=M1", "Mach\tUO\tDesc\tId=M1",
              "Mach\tUO\t\tId=M1", "Mach\tZ\tDesc=x\tId=M1"}) {
            QString error;
            // Refusals are the results below Applied; which of them it is stays open here.
            EXPECT_LT(ApplyChange(QString::fromLatin1(change), true, &error), Applied) << change;
            EXPECT_FALSE(error.isEmpty()) << change;
        }
    }
    // Of the nine records only the first has three fields, and it is tried in two rounds.
    EXPECT_EQ(messages.texts.size(), 2) << "one for each record with three fields";
    EXPECT_EQ(database().run(u"SELECT * FROM z9mach"_s), before);
    RecordFile file;
    ASSERT_TRUE(OpenPdbTable(file, u"Mach"_s, false, RecordFile::Read));
    EXPECT_EQ(file.countWhere({{u"Desc"_s, u"="_s, u"Press"_s}}), 1);
}

// A terminal that works without the server keeps copies with the columns of the shared tables.
TEST_F(ChangesTest, KeepsLocalCopies) {
    program().device.KI = true;
    edb().setBolOnlyOffline(true);
    EXPECT_EQ(ApplyChange(u"Unit\tI\tkg|1\t"_s, false), NoLocalFile);
    // X lays down an empty copy. Before that, a change has no file to go to, as the line above
    // shows.
    EXPECT_EQ(ApplyChange(u"Unit\tX\t\t"_s, false), Applied);
    EXPECT_EQ(ApplyChange(u"LiMa\tX\t\t"_s, false), Applied);
    const std::pair<const char *, int> changes[] = {
        {"Unit\tI\tkg|1\t", Applied},         {"Unit\tI\tkg|9\t", Applied},
        {"Unit\tIU\tm|2\t", Applied},         {"Unit\tIU\tm|3\t", Applied},
        {"Unit\tI\tl|4\t", Applied},          {"Unit\tU\tOrder=5\tId=s", Failed},
        {"Unit\tUO\tOrder=5\tId=s", Applied}, {"Unit\tDO\t\tOrder>=4", Applied},
        {"LiMa\tI\tL1|M1\t", Applied},        {"LiMa\tI\tL1|M2\t", Applied},
        {"LiMa\tI\tL1|M2\t", Applied},
    };
    for (const auto &[change, result] : changes)
        EXPECT_EQ(ApplyChange(QString::fromLatin1(change), false), result) << change;
    EXPECT_EQ(LookupFieldValue(u"Unit"_s, u"Id=kg"_s, u"Order"_s), u"1"_s);
    EXPECT_EQ(LookupFieldValue(u"Unit"_s, u"Id=m"_s, u"Order"_s), u"3"_s);
    EXPECT_EQ(LookupFieldValue(u"Unit"_s, u"Id=l"_s, u"Order"_s), QString());
    RecordFile links;
    ASSERT_TRUE(OpenPdbTable(links, u"LiMa"_s, false, RecordFile::Read));
    EXPECT_EQ(links.count(), 2) << "a link is its whole key";
    ShownMessages messages;
    // The first round has copies but no Prod among them, which gives the one message. The second
    // has no copies and must add none, so the count stays at 1.
    for (const bool hasCopies : {true, false}) {
        program().device.KI = hasCopies;
        EXPECT_EQ(LookupFieldValue(u"Prod"_s, u"Id=P1"_s, u"Desc"_s), QString());
        EXPECT_EQ(messages.texts.size(), 1) << "who has no copies misses none while the server is away";
    }
    // The setting sits in the shared edb() and would otherwise reach the tests that follow.
    edb().setBolOnlyOffline(false);
}

TEST_F(ChangesTest, BringsACopyOfAnOlderFormUpToDate) {
    program().device.KI = true;
    {
        RecordFile old;
        // The old copy has Order before Id. The change has to bring the file into today's order
        // first, and the row "1, kg" must come out as "kg, 1", each value still under its own
        // column.
        ASSERT_TRUE(CreatePdbTable(old, u"Unit"_s, u"Order Long, Id String"_s));
        ASSERT_TRUE(old.append({u"1"_s, u"kg"_s}));
    }
    EXPECT_EQ(ApplyChange(u"Unit\tI\tm|2\t"_s, false), Applied);
    RecordFile file;
    ASSERT_TRUE(OpenPdbTable(file, u"Unit"_s, false, RecordFile::Read));
    ASSERT_TRUE(file.first());
    EXPECT_EQ(file.text(0) + file.text(1), u"kg1"_s);
    // Nothing but the table itself may be left, so no helper file of the conversion stays behind.
    EXPECT_EQ(ListPdbTables({}), QStringList(u"Unit"_s));
}

TEST_F(ChangesTest, EqualCopiesHaveEqualChecksums) {
    program().device.KI = true;
    const auto sumOf = [](const QStringList &changes, const QString &to) {
        // Each sum starts from an empty copy, so that rows of the sum before don't count.
        ApplyChange(u"TSTU\tX\t\t"_s, false);
        for (const QString &change : changes)
            EXPECT_EQ(ApplyChange(change, false), Applied);
        return TableChecksum(u"TSTU"_s, u"20240101000000"_s, to);
    };
    const QString first = u"TSTU\tI\tA|M120240101080000|T1\t"_s;
    const QString second = u"TSTU\tI\tB|M120240102080000|T1\t"_s;
    const int sum = sumOf({first, second}, u"20240103000000"_s);
    // 0 is also the answer for an unknown table, so the sum has to be above it for the comparisons
    // below to mean anything.
    EXPECT_GT(sum, 0);
    // Two copies can have received the same rows in a different order, and that must not show in
    // the sum.
    EXPECT_EQ(sumOf({second, first}, u"20240103000000"_s), sum);
    // The second value of a row ends with its time. B carries 20240102080000, so a period up to
    // exactly that time leaves B out, and the sum equals that of A alone.
    EXPECT_EQ(sumOf({first, second}, u"20240102080000"_s), sumOf({first}, u"20240103000000"_s))
        << "until, not with";
    EXPECT_EQ(TableChecksum(u"Nope"_s, {}, {}), 0);
}

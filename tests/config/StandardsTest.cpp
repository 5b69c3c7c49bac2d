/*
 * Works the window of time usages and products per machine, and compares the tables afterwards.
 * The Id of a row joins its parts with hyphens: IM02-BRK is a time usage of a machine,
 * IM02-0-PUMP150-20260105060000 a product in time usage 0 from a start on, and the LIKE patterns
 * pick rows by these parts. A test queues its answers before the press that asks. No to the
 * question about all machines keeps a change to the chosen one; where no answer is queued for it,
 * the change is expected on all.
 */
#include "app/frmEnterNumber.h"
#include "config/frmConfMTP.h"
#include "tests/config/ConfigurationTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

namespace {

// Choices go from machine to time usage to product, and a test makes them in that order.
class StandardsTest : public ConfigurationTest {
protected:
    // The tests start at IM02. What was told while opening is dropped, so that a test can count
    // its own messages.
    StandardsTest() {
        window.load();
        window.ShowIt();
        chooseMachine(u"IM02"_s);
        told.clear();
    }
    // The test emits clicked itself after setting the index, so that the window reacts as to a
    // choice by the user.
    void chooseMachine(const QString &id) {
        auto &machines = hand::control<ui::ComboBox>(window, u"cmbMachine"_s);
        machines.setListIndex(VarnekUti::FindCodeItem(id, &machines, false));
        emit machines.clicked();
    }
    // Only the text before the first hyphen has to match, and it has to match as a whole. Rows
    // count from 1. If nothing fits, the failure is noted but the test runs on with the former
    // selection.
    void chooseIn(const QString &name, const QString &text) {
        const auto &grid = hand::control<ui::GridBase>(window, name);
        for (int row = 1; row < grid.rows(); ++row) {
            if (grid.cellText(row, 0).section(u'-', 0, 0) == text)
                return chooseRow(window, name, row);
        }
        ADD_FAILURE() << text.toStdString();
    }
    void chooseUsage(const QString &id) { chooseIn(u"mshTimeUsages"_s, id); }
    void chooseProduct(const QString &id) { chooseIn(u"mshProducts"_s, id); }
    // Takes the time usage from the combo box, where it can be chosen even if the machine doesn't
    // have it; chooseUsage needs its row in the grid.
    void setUsage(const QString &id) {
        auto &usages = hand::control<ui::ComboBox>(window, u"cmbTimeUsage"_s);
        usages.setListIndex(VarnekUti::FindCodeItem(id, &usages, false));
        emit usages.clicked();
    }
    void set(const QString &box, const QString &text, int index = -1) {
        hand::control<ui::TextBox>(window, box, index).setText(text);
    }
    // This press hides the one of the base class, so the call has to name ConfigurationTest.
    void press(const QString &button) { ConfigurationTest::press(window, button); }
    // The list is the whole set of machines that shall have the time usage, not an addition:
    // whoever is missing from it loses the time usage.
    void assignTo(const QStringList &machines) { tick(window, u"cmdPSRelation"_s, machines); }
    static QString count(const QString &table, const QString &ids) {
        return rows(u"SELECT COUNT(*) FROM %1 WHERE Id LIKE '%2'"_s.arg(table, ids));
    }
    // CONCAT_WS puts a bar between the columns, so a cycle of 12 with 10 gives "12|10"; it leaves
    // out NULL columns together with their bar.
    static QString standard(const QString &columns, const QString &ids) {
        return rows(u"SELECT CONCAT_WS('|',%1) FROM z9mtp2 WHERE Id LIKE '%2'"_s.arg(columns, ids));
    }

    frmConfMTP window;
    // Counted before the body of a test runs; machines that a test adds are not in it.
    const QString machines = rows(u"SELECT COUNT(*) FROM z9mach"_s);
};

} // namespace

TEST_F(StandardsTest, ATimeUsageIsChangedForOneMachineOrForAll) {
    chooseUsage(u"BRK"_s);
    set(u"txtMaxTime"_s, u"25"_s);
    // Cancel must write nothing at all, not even for the chosen machine.
    answers = {VarnekLan::Cancel};
    press(u"cmdTimeMod"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9mtp1 WHERE MaxTime=25"_s), u"0"_s);
    answers = {VarnekLan::No};
    press(u"cmdTimeMod"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id) FROM z9mtp1 WHERE MaxTime=25"_s), u"IM02-BRK"_s);
    EXPECT_TRUE(messagesToCentral().contains(u"[AC]||IM02"_s)) << "its breaks are planned";
    set(u"txtMaxTime"_s, u"26"_s);
    press(u"cmdTimeMod"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9mtp1 WHERE MaxTime=26"_s), machines);

    press(u"cmdTimeDel"_s);
    EXPECT_EQ(count(u"z9mtp1"_s, u"%-BRK"_s), u"0"_s);
    // The row is gone from every machine, so the time usage has to come from the combo box now.
    setUsage(u"BRK"_s);
    press(u"cmdTimeIns"_s);
    EXPECT_EQ(count(u"z9mtp1"_s, u"%-BRK"_s), machines);
    told.clear();
    press(u"cmdTimeIns"_s); // it is there
    EXPECT_EQ(told.size(), 1);

    // One machine still makes something in it: all keep it.
    database().run(u"INSERT INTO z9mtp2 (Id) VALUES ('IM03-BRK-PUMP150-20260101000000')"_s);
    press(u"cmdTimeDel"_s);
    EXPECT_TRUE(lastTold().contains(u"IM03"_s));
    EXPECT_EQ(count(u"z9mtp1"_s, u"%-BRK"_s), machines);
}

TEST_F(StandardsTest, WhatCouldNotBeReadIsNotNothing) {
    chooseMachine(u"IM03"_s);
    for (const QString &table : {u"z9mach"_s, u"z9mtp1"_s, u"z9mtp2"_s}) {
        // A query on the missing table fails. The window has to say so instead of showing an empty
        // list, which would look like a machine that has nothing.
        database().run(u"RENAME TABLE %1 TO away"_s.arg(table));
        chooseMachine(u"IM03"_s);
        // Choosing the machine is not enough to read z9mtp2; its products are read for a time
        // usage.
        if (table == u"z9mtp2")
            chooseUsage(u"0"_s);
        // The name goes back before the check, because the next round needs this table.
        database().run(u"RENAME TABLE away TO %1"_s.arg(table));
        EXPECT_EQ(told, QStringList(VarnekLan::TranslateText(u"DatabaseAway"_s))) << table.toStdString();
        told.clear();
    }
}

TEST_F(StandardsTest, TheMachinesOfATimeUsageAreChosenTogether) {
    const auto users = [] {
        // Machine codes here have four characters, so LEFT(Id,4) makes IM02 of IM02-BRK.
        return rows(u"SELECT GROUP_CONCAT(LEFT(Id,4) ORDER BY Id) FROM z9mtp1 WHERE Id LIKE '%-BRK'"_s);
    };
    chooseMachine({}); // none is needed
    setUsage(u"BRK"_s);
    assignTo({u"IM02"_s, u"IM03"_s});
    EXPECT_EQ(users(), u"IM02,IM03"_s);

    // One that still makes something in it keeps it, and nothing else happens.
    database().run(u"INSERT INTO z9mtp2 (Id) VALUES ('IM03-BRK-PUMP150-20260101000000')"_s);
    setUsage(u"BRK"_s);
    told.clear();
    // IM03 is missing from the list but has a product in BRK. The refusal holds for the whole
    // choice: IM01 doesn't get BRK either, though nothing stands against it.
    assignTo({u"IM01"_s, u"IM02"_s});
    EXPECT_TRUE(lastTold().contains(u"IM03"_s));
    EXPECT_EQ(users(), u"IM02,IM03"_s);
}

TEST_F(StandardsTest, AProductIsMadeAsTypedFromItsStartOn) {
    chooseUsage(u"0"_s);
    EXPECT_FALSE(hand::control<>(window, u"cmdTimeDel"_s).enabled());
    set(u"txtProductId"_s, u"pump150"_s);
    set(u"txtCycleT"_s, u"12"_s);
    set(u"txtCycleOT"_s, u"13"_s);
    // A cycle of 12 with 13 in txtCycleOT is refused with one message; 10 is accepted below.
    press(u"cmdProdIns"_s); // shorter than its operating time
    EXPECT_EQ(told.size(), 1);
    set(u"txtCycleOT"_s, u"10"_s);
    set(u"txtSinceDate"_s, u"05/01/2026 06:00:00"_s);
    answers = {VarnekLan::Yes, VarnekLan::No}; // for scrap and rework, too; only here
    press(u"cmdProdIns"_s);
    // The day comes first in 05/01/2026, so the Id ends in 20260105060000, and pump150 is stored
    // in capitals.
    EXPECT_EQ(standard(u"CycleT,CycleOT"_s, u"%-PUMP150-20260105060000"_s), u"12|10"_s);
    // PUMP150 and four more products get the same start.
    EXPECT_EQ(count(u"z9mtp2"_s, u"IM02-0-%-20260105060000"_s), u"5"_s);

    // Another start takes the fields along, and what held until then: people are asked first.
    database().run(u"INSERT INTO z9prof (Id,Id2) VALUES ('F1','IM02-0-PUMP150-20260105060000')"_s);
    database().run(u"UPDATE z9mtp2 SET Opers=6 WHERE Id LIKE 'IM02-0-PUMP150-%'"_s); // by somebody else
    set(u"txtSinceDate"_s, u"06/01/2026 06:00:00"_s);
    // No to the first question leaves the standard at its old start.
    answers = {VarnekLan::No};
    press(u"cmdProdMod"_s);
    EXPECT_EQ(count(u"z9mtp2"_s, u"IM02-0-PUMP150-20260105060000"_s), u"1"_s);
    answers = {VarnekLan::Yes, VarnekLan::No}; // all the same; only here
    press(u"cmdProdMod"_s);
    // Opers is 6, as somebody else set it, and not the value that the window had read: moving the
    // start carries the stored row along.
    EXPECT_EQ(standard(u"CycleT,Opers"_s, u"IM02-0-PUMP150-%"_s), u"12|6"_s);
    // Fields point to their standard by its whole Id, start included, so Id2 has to change with
    // it.
    EXPECT_EQ(rows(u"SELECT Id2 FROM z9prof WHERE Id='F1'"_s), u"IM02-0-PUMP150-20260106060000"_s);

    // Only what was changed here is written.
    database().run(u"UPDATE z9mtp2 SET Opers=7 WHERE Id LIKE 'IM02-0-PUMP150-%'"_s);
    set(u"txtCycleT"_s, u"20"_s);
    answers = {VarnekLan::No};
    press(u"cmdProdMod"_s);
    // CycleT was typed here, Opers was not. Writing the whole row would put the old number back
    // over the 7.
    EXPECT_EQ(standard(u"CycleT,Opers"_s, u"IM02-0-PUMP150-%"_s), u"20|7"_s);
    database().run(u"DELETE FROM z9mtp2 WHERE Id LIKE 'IM02-0-PUMP150-%'"_s); // by another administrator
    set(u"txtCycleT"_s, u"21"_s);
    answers = {VarnekLan::No};
    // The row to change no longer exists, so the change has to create it again with the 21.
    press(u"cmdProdMod"_s);
    EXPECT_EQ(standard(u"CycleT"_s, u"IM02-0-PUMP150-%"_s), u"21"_s);

    answers = {VarnekLan::No};
    press(u"cmdProdDel"_s);
    EXPECT_TRUE(lastTold().contains(u"PUMP150-"_s)) << "what is to be deleted";
    EXPECT_EQ(count(u"z9mtp2"_s, u"IM02-0-PUMP150-%"_s), u"1"_s);
    answers = {VarnekLan::Yes, VarnekLan::No};
    press(u"cmdProdDel"_s);
    EXPECT_EQ(count(u"z9mtp2"_s, u"IM02-0-PUMP150-%"_s), u"0"_s);
    // The field F1 hung on the deleted standard and must not outlive it.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prof WHERE Id='F1'"_s), u"0"_s);
}

TEST_F(StandardsTest, AllMachinesThatMakeAProductGetItsNewCycle) {
    chooseUsage(u"0"_s);
    chooseProduct(u"HOUS100"_s);
    set(u"txtCycleT"_s, u"40"_s);
    press(u"cmdProdMod"_s);
    // DISTINCT leaves one value only if every machine with HOUS100 got the 40.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(DISTINCT CycleT) FROM z9mtp2 WHERE Id LIKE '%-HOUS100-%'"_s),
              u"40"_s);
    // And nothing else: other machines have operators and cycles of their own, also in a new version.
    database().run(u"UPDATE z9mtp2 SET CycleT=16,Opers=3 WHERE Id LIKE 'IM01-0-HOUS100-%'"_s);
    chooseUsage(u"0"_s);
    chooseProduct(u"HOUS100"_s);
    set(u"txtOperationTime"_s, u"7"_s);
    press(u"cmdProdMod"_s);
    EXPECT_EQ(standard(u"CycleT,Opers,OperationTime"_s, u"IM01-0-HOUS100-%"_s), u"16|3|7"_s);
    chooseProduct(u"IMP060"_s);
    // What lies copied from IMP060 belongs to another product and must not get into the new
    // version of HOUS100.
    press(u"cmdCopy"_s); // of something else
    chooseProduct(u"HOUS100"_s);
    database().run(u"INSERT INTO z9prof (Id,Id2,Var) SELECT 'MOULD',Id,'MOULD' FROM z9mtp2 WHERE Id LIKE "
                   "'IM01-0-HOUS100-%'"_s);
    set(u"txtSinceDate"_s, u"01/01/2099 00:00:00"_s);
    set(u"txtOperationTime"_s, u"8"_s);
    // The new version goes to all machines, and each takes over its own: IM01 keeps 16, 3 and its
    // field MOULD, and only the typed 8 is new.
    press(u"cmdProdIns"_s);
    EXPECT_EQ(rows(u"SELECT Var FROM z9prof WHERE Id2 LIKE 'IM01-0-HOUS100-2099%'"_s), u"MOULD"_s);
    EXPECT_EQ(standard(u"CycleT,Opers,OperationTime"_s, u"IM01-0-HOUS100-2099%"_s), u"16|3|8"_s)
        << lastTold().toStdString();
    // The versions from 2099 go before the present ones are counted, and the window reads the list
    // again.
    database().run(u"DELETE FROM z9mtp2 WHERE Id LIKE '%-2099%'"_s);
    chooseUsage(u"0"_s);
    // An earlier standard stands for those of that time, not for what holds now.
    const QString present = count(u"z9mtp2"_s, u"%-HOUS100-%"_s);
    database().run(u"INSERT INTO z9mtp2 (Id) VALUES ('IM02-0-HOUS100-20200101000000'),"
                   "('IM03-0-HOUS100-20200101000000')"_s);
    chooseUsage(u"0"_s);
    chooseProduct(u"HOUS100"_s);
    // The chosen row is the version from 2020. Those of IM02 and IM03 go, two rows, and the count
    // returns to what it was before them.
    press(u"cmdProdDel"_s);
    EXPECT_EQ(count(u"z9mtp2"_s, u"%-HOUS100-2020%"_s), u"0"_s);
    EXPECT_EQ(count(u"z9mtp2"_s, u"%-HOUS100-%"_s), present);
    set(u"txtProductId"_s, u"hous imp"_s);
    // The words count separately and in either case: a product stays in the list if it fits hous
    // or imp.
    press(u"cmdFilter"_s);
    EXPECT_EQ(column(window, u"mshProducts"_s, 0, 1), u"HOUS100 IMP060"_s);
}

TEST_F(StandardsTest, AMachineTakesOverWhatAnotherHas) {
    // HOUS100 on IM02 gets a field and a limit, DB01 loses everything, and IM02 gets a version
    // that starts in 2099. After pasting, equal counts mean that future versions are copied, too.
    database().run(
        u"INSERT INTO z9prof (Id,Id2,Var) SELECT 'F1',Id,'COLOR' FROM z9mtp2 WHERE Id LIKE "
        "'IM02-0-HOUS100-%';INSERT INTO z9com2 (Id) SELECT CONCAT(Id,'-POWER-20240101000000') FROM z9mtp2 "
        "WHERE "
        "Id LIKE 'IM02-0-HOUS100-%';DELETE FROM z9mtp1 WHERE Id LIKE 'DB01-%';DELETE FROM z9mtp2 WHERE Id "
        "LIKE "
        "'DB01-%';INSERT INTO z9mtp2 (Id) VALUES ('IM02-0-HOUS100-20990101000000')"_s); // holds later
    // No time usage is chosen yet, so this copies the whole machine.
    press(u"cmdCopy"_s);
    chooseMachine(u"DB01"_s);
    press(u"cmdPaste"_s);
    // Pasting twice must not double rows or fail on Ids that exist.
    press(u"cmdPaste"_s); // all is there
    EXPECT_EQ(count(u"z9mtp1"_s, u"DB01-%"_s), count(u"z9mtp1"_s, u"IM02-%"_s));
    EXPECT_EQ(count(u"z9mtp2"_s, u"DB01-%"_s), count(u"z9mtp2"_s, u"IM02-%"_s));
    // A product that happens to be selected is no other target.
    database().run(u"DELETE FROM z9mtp2 WHERE Id LIKE 'DB01-0-%' AND Id NOT LIKE '%-HOUS100-%'"_s);
    chooseUsage(u"0"_s);
    chooseProduct(u"HOUS100"_s);
    // HOUS100 is all that DB01 has left in time usage 0. The copy is still of a whole machine, so
    // pasting has to bring back the other products and not just fill the selected one.
    press(u"cmdPaste"_s);
    EXPECT_EQ(count(u"z9mtp2"_s, u"DB01-%"_s), count(u"z9mtp2"_s, u"IM02-%"_s));
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prof WHERE Id2 LIKE 'DB01-0-HOUS100-%' AND Var='COLOR'"_s),
              u"1"_s);

    // The Id of a limit begins with that of its standard, so the copy needs the new machine in it:
    // IM02-0-HOUS100 becomes DB01-0-HOUS100, and the part from POWER on stays.
    EXPECT_EQ(count(u"z9com2"_s, u"DB01-0-HOUS100-%-POWER-20240101000000"_s), u"1"_s);

    // Products of one time usage go to another, fields and limits of a product to another product.
    chooseUsage(u"0"_s);
    // With a time usage chosen and no product, the copy holds the products of that time usage.
    press(u"cmdCopy"_s);
    chooseUsage(u"TRIA"_s);
    press(u"cmdPaste"_s);
    EXPECT_EQ(count(u"z9mtp2"_s, u"DB01-TRIA-%"_s), count(u"z9mtp2"_s, u"DB01-0-%"_s));
    chooseProduct(u"HOUS100"_s);
    press(u"cmdCopy"_s);
    chooseProduct(u"IMP060"_s);
    press(u"cmdPaste"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prof WHERE Id2 LIKE 'DB01-TRIA-IMP060-%' AND Var='COLOR'"_s),
              u"1"_s);
    EXPECT_EQ(count(u"z9com2"_s, u"DB01-TRIA-IMP060-%-POWER-20240101000000"_s), u"1"_s);
    // Also to a new one.
    chooseProduct(u"IMP060"_s);
    set(u"txtSinceDate"_s, u"01/01/2098 00:00:00"_s);
    answers = {VarnekLan::No, VarnekLan::No};
    press(u"cmdProdIns"_s);
    EXPECT_EQ(count(u"z9com2"_s, u"DB01-TRIA-IMP060-2098%-POWER-20240101000000"_s), u"1"_s)
        << lastTold().toStdString();
    // Copied fields are for products, not for another machine.
    chooseMachine(u"IM02"_s);
    // The copy still holds the fields of a product, but after changing the machine no product is
    // chosen to take them.
    told.clear();
    press(u"cmdPaste"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"FieldsNeedProducts"_s,
                                                          VarnekLan::TranslateText(u"cmdCopy"_s))));
}

TEST_F(StandardsTest, WhatIsDecidedForAllReachesTheOthersAndTakesNothingElse) {
    // What was changed here first goes to all later, also to machines that are new since the window was
    // opened.
    database().run(u"INSERT INTO z9mach (Id) VALUES ('NEW');INSERT INTO z9mtp1 (Id) VALUES ('NEW-BRK')"_s);
    chooseUsage(u"BRK"_s);
    set(u"txtMaxTime"_s, u"25"_s);
    answers = {VarnekLan::No};
    press(u"cmdTimeMod"_s);
    // The 25 is already stored for IM02, so compared with its own row nothing has changed. It
    // still has to reach the others, and NEW makes it one more than counted at the start.
    press(u"cmdTimeMod"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9mtp1 WHERE MaxTime=25"_s).toInt(), machines.toInt() + 1);
    chooseUsage(u"0"_s);
    chooseProduct(u"HOUS100"_s);
    set(u"txtCycleT"_s, u"41"_s);
    answers = {VarnekLan::No};
    press(u"cmdProdMod"_s);
    // The same for a product: the first press stored 41 here only, the second takes it to every
    // machine that makes HOUS100.
    press(u"cmdProdMod"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(DISTINCT CycleT) FROM z9mtp2 WHERE Id LIKE '%-HOUS100-%'"_s),
              u"41"_s);

    // A version that only this machine has takes that of no other along.
    const QString present = count(u"z9mtp2"_s, u"%-HOUS100-%"_s);
    set(u"txtSinceDate"_s, u"01/06/2026 06:00:00"_s);
    answers = {VarnekLan::No, VarnekLan::No};
    press(u"cmdProdIns"_s);
    ASSERT_EQ(count(u"z9mtp2"_s, u"%-HOUS100-20260601060000"_s), u"1"_s) << lastTold().toStdString();
    // No other machine has a version with this start. Deleting for all must not fall back on their
    // present ones, so exactly the one new row goes.
    press(u"cmdProdDel"_s);
    EXPECT_EQ(count(u"z9mtp2"_s, u"%-HOUS100-%"_s), present);

    // A machine for which nobody has chosen any state has all of them, and keeps them.
    database().run(u"DELETE FROM z9mtp1 WHERE Id LIKE 'DB01-%' OR Id LIKE '%-BRK'"_s);
    chooseMachine(u"IM02"_s);
    setUsage(u"BRK"_s);
    // DB01 and NEW have no rows left, which means that they offer everything; a single row BRK
    // would cut them down to it. With NEW there is one machine more than counted, and two get no
    // row: machines + 1 - 2 is machines - 1.
    press(u"cmdTimeIns"_s);
    EXPECT_EQ(count(u"z9mtp1"_s, u"DB01-%"_s), u"0"_s);
    EXPECT_EQ(count(u"z9mtp1"_s, u"%-BRK"_s).toInt(), machines.toInt() - 1);
}

TEST_F(StandardsTest, AMachineThatOffersAllTimeUsagesKeepsThemBesideItsFirstOne) {
    // Asks for what a machine offers, not for its rows: a machine without rows offers all time
    // usages.
    const auto offered = [](const QString &machine) { return Mtp1::OfferedIds(machine).size(); };
    const qsizetype all = rows(u"SELECT COUNT(*) FROM z9tius WHERE TUType<5"_s).toInt();
    // Takes all rows from IM02 and IM03 and chooses IM02 again, so that the window reads the new
    // state before BRK is set.
    const auto begin = [&] {
        database().run(u"DELETE FROM z9mtp1 WHERE Id LIKE 'IM02-%' OR Id LIKE 'IM03-%'"_s);
        chooseMachine(u"IM02"_s);
        setUsage(u"BRK"_s);
        set(u"txtMaxTime"_s, u"25"_s);
    };
    const struct {
        int answer;
        qsizetype offered;
    } cases[] = {{VarnekLan::Cancel, all}, {VarnekLan::No, 1}, {VarnekLan::Yes, all}};
    // Cancel inserts nothing, so all stay offered. No stores BRK alone and leaves 1. Yes stores
    // the others beside BRK, so all stay again, now as rows.
    for (const auto &[answer, left] : cases) {
        begin();
        answers = {answer, VarnekLan::No}; // only here
        press(u"cmdTimeIns"_s);
        EXPECT_EQ(offered(u"IM02"_s), left) << answer;
        begin();
        // One answer is enough for IM02 and IM03 together, and both must end alike.
        answers = {answer};
        assignTo({u"IM01"_s, u"IM02"_s, u"IM03"_s});
        EXPECT_EQ(offered(u"IM02"_s), left) << answer;
        EXPECT_EQ(offered(u"IM03"_s), left) << answer;
    }
    // IM01 had rows from the start, so the answers about the other two must not reduce it.
    EXPECT_GT(offered(u"IM01"_s), 1);

    // Now it has some: nobody is asked about the next one.
    database().run(u"DELETE FROM z9mtp1 WHERE Id='IM02-BRK'"_s);
    chooseMachine(u"IM02"_s);
    setUsage(u"BRK"_s);
    told.clear();
    answers = {VarnekLan::No};
    press(u"cmdTimeIns"_s);
    EXPECT_EQ(told.size(), 1) << "whether all machines shall have it";
}

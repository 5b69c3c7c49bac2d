// What may be consumed, by whom, at which price, and why it was more.
#include "consumption/frmConfCons.h"
#include "consumption/frmConfConsAssign.h"
#include "consumption/frmConfConsIssues.h"
#include "consumption/frmConfConsTypes.h"
#include "consumption/frmConfCurrency.h"
#include "data/usersOf.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

using ConsumptionConfigurationTest = ConfigurationTest;

// Keeps relations of consumption, targets, currencies, types and issue codes through their windows
// and checks the tables after Accept. A relation has its owner, type and start in its id, so
// another start makes another version, and a target has its owner and type. Records that others
// name are refused for deletion, and some rules are checked only when the whole list is saved.
// Messages gather in told, which is emptied between the steps so that each refusal can be counted
// by itself.
static QString text(const QString &key) {
    return VarnekLan::GetMessageText(key);
}

TEST_F(ConsumptionConfigurationTest, ARelationIsKnownByItsOwnerTypeAndStart) {
    // IM030 begins with IM03, so a search by the bare beginning of the id would list two relations
    // for this machine. The start of the first has 30 seconds, which the entry for the time, in
    // hours and minutes, does not show.
    database().run(u"DELETE FROM z9comp; INSERT INTO z9comp (Id,ConsMin,ConsMax,Id_Unit,Seconds) VALUES "
                   "('IM03-POWER-20240101000030',12,24,'h',3600),('IM030-POWER-20240101000000',1,1,'h',1)"_s);
    const auto stored = [] {
        return rows(
            u"SELECT CONCAT_WS(' ',Id,ConsMin,ConsMax) FROM z9comp WHERE Id LIKE 'IM03-%' ORDER BY Id"_s);
    };
    frmConfCons window;
    window.load();
    window.ShowIt(nullptr, {ConsumptionOwner::Machine, u"IM03"_s});
    EXPECT_EQ(column(window, u"grdCons"_s, 0), u"POWER"_s);

    // Its values change, its start keeps the seconds that nobody sees.
    chooseRow(window, u"grdCons"_s, 0);
    // The start is not touched here, so the id must keep its 30 seconds. Built again from the
    // visible entries it would end in 00 and be another relation.
    write(window, u"txtConsMax"_s, u"26"_s);
    press(window, u"cmdModify"_s);
    // A second version; the same start is refused, and so is a maximum below the minimum.
    chooseRow(window, u"grdCons"_s, 0);
    // The day comes first: this is 1 February, and with 06:00 the id ends in 20250201060000.
    write(window, u"txtDateFrom"_s, u"01/02/2025"_s);
    write(window, u"txtTimeFrom"_s, u"06:00"_s);
    press(window, u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    // This gives row 1 the start that the inserted version already has. It is refused, and the
    // last check still finds both ids.
    chooseRow(window, u"grdCons"_s, 1);
    write(window, u"txtDateFrom"_s, u"01/02/2025"_s);
    write(window, u"txtTimeFrom"_s, u"06:00"_s);
    press(window, u"cmdModify"_s);
    EXPECT_EQ(std::exchange(told, {}).size(), 2) << "its limits until then would be lost";
    chooseRow(window, u"grdCons"_s, 0);
    // The minimum is 12, so 1 is refused. Both versions end with 26, as the second was made from
    // the first after its change.
    write(window, u"txtConsMax"_s, u"1"_s);
    press(window, u"cmdModify"_s);
    EXPECT_EQ(std::exchange(told, {}).size(), 1);
    chooseRow(window, u"grdCons"_s, 0);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(stored(), u"IM03-POWER-20240101000030 12 26\nIM03-POWER-20250201060000 12 26"_s);
}

TEST_F(ConsumptionConfigurationTest, ThePresentPriceStaysUntilTheNextOneHolds) {
    database().run(u"DELETE FROM z9comp; INSERT INTO z9comp (Id,ConsMax,Id_Unit,Seconds) VALUES "
                   "('IM03-POWER-20240101000000',24,'h',3600)"_s);
    frmConfCons window;
    window.load();
    window.ShowIt(nullptr, {ConsumptionOwner::Machine, u"IM03"_s});
    chooseRow(window, u"grdCons"_s, 0);
    // A later start would leave the time since 2024 without a relation, so the window asks first,
    // whether the new start is near or far ahead. The answer No leaves the record as it was.
    for (const QString &start : {u"01/02/2025"_s, u"01/02/2999"_s}) {
        write(window, u"txtDateFrom"_s, start);
        answers = {VarnekLan::No};
        press(window, u"cmdModify"_s);
        EXPECT_EQ(std::exchange(told, {}).size(), 1) << start.toStdString();
    }
    // The entries still hold the last start typed, in 2999. Insert makes a second version of it,
    // and the present one stays beside it.
    press(window, u"cmdInsert"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9comp"_s),
              u"IM03-POWER-20240101000000,IM03-POWER-29990201000000"_s);
}

TEST_F(ConsumptionConfigurationTest, EachOwnerHasTargets) {
    database().run(u"DELETE FROM z9cope"_s);
    frmConfConsAssign window;
    window.load();
    window.ShowIt(nullptr, {ConsumptionOwner::Person, u"TWEBER"_s});
    // write takes the number of a line here: 1 is the second type in the list, WATER.
    write(window, u"cmbConsumptions"_s, u"1"_s);
    write(window, u"txtTarget1"_s, u"60"_s);
    write(window, u"txtTarget2"_s, u"-5"_s);
    press(window, u"cmdInsert"_s);
    press(window, u"cmdAccept"_s);
    // The id joins the person and the type. A target may be negative, and -5 is stored as typed.
    EXPECT_EQ(rows(u"SELECT * FROM z9cope"_s), u"TWEBER-WATER\t60\t-5"_s);
}

TEST_F(ConsumptionConfigurationTest, TypesAndCurrenciesInUseStay) {
    frmConfCurrency currencies;
    currencies.load();
    currencies.ShowIt();
    // The id is in column 1 of this grid, while the types below have theirs in column 0.
    chooseId(currencies, u"grdCurrency"_s, u"EUR"_s, 1);
    press(currencies, u"cmdDelete"_s); // types cost something in it
    EXPECT_EQ(std::exchange(told, {}).size(), 1);
    write(currencies, u"txtEquiv"_s, u"2"_s);
    press(currencies, u"cmdModify"_s);
    press(currencies, u"cmdAccept"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(text(u"Equiv"_s)));
    write(currencies, u"txtId"_s, u"USD"_s);
    // Zero is refused as a value, and the message names 0.000001.
    write(currencies, u"txtEquiv"_s, u"0"_s);
    press(currencies, u"cmdInsert"_s);
    EXPECT_TRUE(std::exchange(told, {}).value(0).contains(u"0.000001"_s))
        << "nobody has said what it is worth";

    frmConfConsTypes types;
    types.load();
    types.ShowIt();
    chooseId(types, u"grdConsTypes"_s, u"POWER"_s);
    press(types, u"cmdDelete"_s);
    EXPECT_EQ(std::exchange(told, {}).size(), 1);
    EXPECT_EQ(column(types, u"grdConsTypes"_s, 0), u"POWER WATER"_s);
    // A click with no row chosen has to be endured; there is nothing more to check.
    chooseRow(types, u"grdConsTypes"_s, -1);
}

// The text that comes back is empty as long as nobody uses the type. Monitors, present issues and
// those of the history each have to be enough to keep it.
TEST_F(ConsumptionConfigurationTest, ATypeStaysWhileAMonitorOrAnIssueNamesIt) {
    EXPECT_EQ(usersOf::consumptionType(u"GAS"_s), QString());
    for (const QString &user : {u"moni (Id_CoTy,Id_Mach) VALUES ('GAS','IM03')"_s,
                                u"tstc (Id,MachDate,Id_CoTy) VALUES ('I1','IM0320240506080000','GAS')"_s,
                                u"tstc_h (Id,MachDate,Id_CoTy) VALUES ('I1','IM0320240506080000','GAS')"_s}) {
        database().run(u"INSERT INTO z9"_s + user);
        EXPECT_NE(usersOf::consumptionType(u"GAS"_s), QString()) << user.toStdString();
        // All three tables are emptied after each case, so that a user left from the one before
        // cannot hide that the next is overlooked.
        database().run(u"DELETE FROM z9moni; DELETE FROM z9tstc; DELETE FROM z9tstc_h"_s);
    }
}

TEST_F(ConsumptionConfigurationTest, CodesKeepMachinesThatNobodySees) {
    // HIDDEN is not among the machines the window shows, so it cannot be ticked there. Saving just
    // the ticked ones would lose it.
    database().run(u"UPDATE z9copi SET Id_Process='IM03,HIDDEN' WHERE Id='LEAK'"_s);
    frmConfConsIssues window;
    window.load();
    window.ShowIt();
    chooseId(window, u"mshConsIssues"_s, u"LEAK"_s, 2);
    auto &machines = hand::control<ui::ListBox>(window, u"lstProcess"_s);
    EXPECT_TRUE(machines.isSelected(machines.indexOf(u"IM03"_s)));
    machines.setSelected(machines.indexOf(u"IM03"_s), false);
    machines.setSelected(machines.indexOf(u"IM04"_s), true);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    // IM03 was exchanged for IM04, so two entries remain with HIDDEN. Their order does not matter.
    EXPECT_EQ(rows(u"SELECT Id_Process FROM z9copi WHERE Id='LEAK'"_s).split(u',').size(), 2);
    EXPECT_TRUE(rows(u"SELECT Id_Process FROM z9copi WHERE Id='LEAK'"_s).contains(u"HIDDEN"_s));

    // One code stands for what nobody has explained yet.
    window.ShowIt();
    told.clear();
    write(window, u"txtId"_s, u"fai"_s);
    write(window, u"txtDescription"_s, u"Unknown"_s);
    write(window, u"txtLevel"_s, u"1"_s);
    press(window, u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList(text(u"CodReserved"_s)));

    // What was recorded with a code keeps its cause.
    database().run(u"INSERT INTO z9tstc (Id,Id_ComI) VALUES ('I1','LEAK')"_s);
    window.ShowIt();
    told.clear();
    chooseId(window, u"mshConsIssues"_s, u"LEAK"_s, 2);
    press(window, u"cmdDelete"_s);
    EXPECT_EQ(told.size(), 1);
    // The recorded issue has to go again, as LEAK is deleted at the end of this test.
    database().run(u"DELETE FROM z9tstc WHERE Id='I1'"_s);

    // Without its title nobody could choose a code.
    window.ShowIt();
    told.clear();
    chooseId(window, u"mshConsIssues"_s, u"AIR"_s, 2);
    press(window, u"cmdDelete"_s);
    // AIR is the title above LEAK and VALVE, and the refusal names both.
    EXPECT_TRUE(lastTold().contains(u"LEAK,VALVE"_s));
    chooseId(window, u"mshConsIssues"_s, u"START"_s, 2);
    // On level 3 START would never be offered. The message that names it is the last one after
    // Accept.
    write(window, u"txtLevel"_s, u"3"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"NeverOffered"_s, u"START"_s));

    // A title without codes leads nowhere.
    window.ShowIt();
    told.clear();
    chooseId(window, u"mshConsIssues"_s, u"LEAK"_s, 2);
    press(window, u"cmdDelete"_s);
    chooseId(window, u"mshConsIssues"_s, u"VALVE"_s, 2);
    press(window, u"cmdDelete"_s);
    press(window, u"cmdAccept"_s);
    // Deleting LEAK and VALVE one by one is allowed. Only the save sees that AIR is left without
    // codes, and its message is the only one of the three presses.
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"CI0NotEmptyFolders"_s, u": AIR"_s)));
}

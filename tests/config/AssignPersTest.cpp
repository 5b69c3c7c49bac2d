// Who works where: what the lists show, and what a save changes.
#include "config/frmAssignPers.h"
#include "core/db/ScreenReader.h"
#include "core/system/OptionState.h"
#include "core/system/PlantChanges.h"
#include "core/system/ScopeGuard.h"
#include "data/area/LineSet.h"
#include "data/fields/newFieldValues.h"
#include "data/people/Tste.h"
#include "platform/clock.h"
#include "tests/config/ConfigurationTest.h"
#include "tests/support/waitUntil.h"

using namespace Qt::StringLiterals;

namespace {

// In mid-shift TWEBER works on the machines of hall 1, LMORENO on those of hall 2.
class AssignPersTest : public ConfigurationTest {
protected:
    // Runs before the destructor of ConfigurationTest, so the reader is finished while the base
    // fixture still exists.
    ~AssignPersTest() override { ScreenReader::finish(); }

    void open(const frmAssignPers::Opening &opening) { window.ShowIt(nullptr, opening); }
    // This overload hides the one of the base class, so that one has to be called by its qualified
    // name.
    void press(const QString &button) { ConfigurationTest::press(window, button); }
    CardBox &list(const QString &name) const { return hand::control<CardBox>(window, name); }
    // A failed ASSERT leaves only this function. The calling test goes on with whatever was
    // selected before.
    void choose(const QString &box, const QString &id) const {
        ASSERT_TRUE(VarnekUti::SelectCodeItem(id, &list(box), false)) << id.toStdString();
    }
    // Puts somebody into the list of the window only. The tables change with cmdApply or
    // cmdAccept, so a test can let others write in between.
    void putIn(const QString &person, const QString &share = u"100"_s) {
        write(window, u"txtInOutPct"_s, share);
        choose(u"lstPersonnel"_s, person);
        press(u"cmdInsert"_s);
    }
    void takeOut(const QString &id) {
        choose(u"lstAssigned"_s, id);
        press(u"cmdDelete"_s);
    }
    // Keeps the part of each entry before its first hyphen, which is the id. The ids come in the
    // order of the list, not sorted, so the expected texts depend on that order.
    QString assigned() const {
        QStringList ids;
        for (int i = 0; i < list(u"lstAssigned"_s).listCount(); ++i)
            ids << list(u"lstAssigned"_s).list(i).section(u'-', 0, 0);
        return ids.join(u' ');
    }
    // The newest row of a machine names everybody who is there in OperNames, so this one row is
    // enough. Among rows with the same MachDate the highest Id counts. The result is empty if
    // there is no row or nobody is left. With plan set it reads z9tspf instead of z9tspe.
    static QString on(const QString &machine, bool plan = false) {
        const QStringList last = rows(u"SELECT OperNames FROM %1 WHERE MachDate LIKE '%2%' ORDER BY MachDate "
                                      "DESC,Id DESC LIMIT 1"_s.arg(plan ? u"z9tspf"_s : u"z9tspe"_s, machine))
                                     .split(u',', Qt::SkipEmptyParts);
        return last.join(u' ');
    }
    // InOut holds the share as a fraction, so 0.5 comes back as 50. A row with 0 says that the
    // person has left.
    static QString shareOf(const QString &person, const QString &machine) {
        return rows(
            u"SELECT ROUND(100*`InOut`) FROM z9tspe WHERE Id_Pers='%1' AND MachDate LIKE '%2%' ORDER BY "
            "MachDate DESC,Id DESC LIMIT 1"_s.arg(person, machine));
    }
    // Works on a copy of the current person, so the new line set counts only after
    // SetCurrentPerson. The tests call this before they open the window.
    static void allowAreas() {
        program().options->AllowInOutByArea = true;
        Pers person = CurrentPerson();
        person.LineSet = LineSet::Load({}, true, false); // as who logs on
        SetCurrentPerson(person);
    }

    // Lies before the time of a save that follows, so the saved row is newer than a row that
    // another user is supposed to have written.
    static QString aMinuteAgo() { return VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -60); }

    // The fixture only refers to this window and doesn't own it. Several tests therefore put the
    // view or the plan mark back at their end.
    frmAssignPers &window = the<frmAssignPers>();
};

} // namespace

TEST_F(AssignPersTest, PlacesPersonsOnAMachineAndTakesThemAway) {
    open({.machine = u"IM01"_s});
    ASSERT_EQ(assigned(), u"TWEBER"_s);
    // The filter ignores case and leaves one entry. After the save the list is full again, which
    // the check below cmdApply shows.
    write(window, u"txtFilter"_s, u"gconti"_s);
    ASSERT_EQ(list(u"lstPersonnel"_s).listCount(), 1);
    putIn(u"GCONTI"_s, u"50"_s);
    press(u"cmdApply"_s);
    EXPECT_GT(list(u"lstPersonnel"_s).listCount(), 1) << "the next one is looked for among all";
    EXPECT_EQ(on(u"IM01"_s), u"GCONTI TWEBER"_s);
    EXPECT_EQ(shareOf(u"GCONTI"_s, u"IM01"_s), u"50"_s);
    // The row of IM02 must not change: TWEBER is on several machines, and each has its own list of
    // names.
    EXPECT_EQ(on(u"IM02"_s), u"TWEBER"_s);
    open({.machine = u"IM01"_s});
    EXPECT_EQ(assigned(), u"GCONTI TWEBER"_s);

    takeOut(u"TWEBER"_s);
    EXPECT_EQ(hand::control<ui::TextBox>(window, u"txtInOutPct"_s).text(), u"100"_s) << "not what he had";
    press(u"cmdAccept"_s);
    EXPECT_FALSE(window.visible());
    EXPECT_EQ(on(u"IM01"_s), u"GCONTI"_s);
    EXPECT_EQ(on(u"IM02"_s), u"TWEBER"_s) << "only from that machine";
}

TEST_F(AssignPersTest, LeavesAloneWhomOthersHavePlacedMeanwhile) {
    open({.machine = u"IM01"_s});
    putIn(u"GCONTI"_s);
    // Both rows have the same time, so 0B with the higher Id counts: MLIU has come and TWEBER has
    // left. The save has to add GCONTI to this state, not to the list that the window showed when
    // it was opened.
    database().run(
        u"INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
        "('0A','IM01%1','MLIU',1,'MLIU,TWEBER'),('0B','IM01%1','TWEBER',0,'MLIU')"_s.arg(aMinuteAgo()));
    press(u"cmdApply"_s);
    EXPECT_EQ(on(u"IM01"_s), u"GCONTI MLIU"_s);
}

TEST_F(AssignPersTest, AMachineGetsTheTeamOfWhoComesAndWhoHasSeveralIsAskedForOnce) {
    // MRUIZ is in the teams A and B, so the program has to ask which one counts.
    database().run(u"DELETE FROM z9tepe;DELETE FROM z9tste;INSERT INTO z9tepe (Id_Team,Id_Pers) VALUES "
                   "('C','ADMIN'),('A','MRUIZ'),('B','MRUIZ')"_s);
    int asked = 0;
    // Replaces the question to the user: it counts the calls and picks the last choice, which is
    // B. The second machine has to get B without another call.
    const ScopedValue keypad(modFieldsGen::keypad, decltype(modFieldsGen::keypad)([&](const auto &question) {
                                 ++asked;
                                 return std::optional(QStringList(question.choices.last()));
                             }));
    open({.machine = u"IM01"_s});
    for (const QString &machine : {u"IM01"_s, u"IM02"_s}) {
        choose(u"cmbProcess"_s, machine);
        putIn(u"MRUIZ"_s);
        press(u"cmdApply"_s);
        EXPECT_EQ(Tste::MachineActTeam(machine, VarnekUtiCommon::GetNowStamp()), u"B"_s);
    }
    EXPECT_EQ(asked, 1);
}

TEST_F(AssignPersTest, WhatIsUnsavedGoesToTheMachineThatItWasFor) {
    open({.machine = u"IM01"_s});
    putIn(u"GCONTI"_s);
    // Choosing another machine with unsaved changes raises the question. Yes has to save for IM01,
    // which was shown until then, and not for IM02, which has just been chosen.
    answers = {VarnekLan::Yes};
    choose(u"cmbProcess"_s, u"IM02"_s);
    EXPECT_EQ(told.value(0), VarnekLan::GetMessageText(u"7"_s));
    EXPECT_EQ(on(u"IM01"_s), u"GCONTI TWEBER"_s);
    EXPECT_EQ(on(u"IM02"_s), u"TWEBER"_s);

    putIn(u"GCONTI"_s);
    answers = {VarnekLan::No};
    choose(u"cmbProcess"_s, u"IM03"_s);
    EXPECT_EQ(on(u"IM02"_s), u"TWEBER"_s) << "dropped";
    EXPECT_EQ(assigned(), u"TWEBER"_s);
    // Nothing is left to save after the No. If GCONTI were still waiting, this would put him on
    // IM03.
    press(u"cmdApply"_s);
    EXPECT_EQ(on(u"IM03"_s), u"TWEBER"_s);
}

TEST_F(AssignPersTest, ThePlanStandsInThePlanOnly) {
    const QString tomorrow = VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), 24 * 3600);
    const QString before = rows(u"SELECT COUNT(*) FROM z9tspe"_s);
    open({.purpose = frmAssignPers::Opening::Planning, .machine = u"IM05"_s, .from = tomorrow});
    putIn(u"GCONTI"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(on(u"IM05"_s, true), u"GCONTI"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tspe"_s), before);
    // The last 14 characters of MachDate are the time, and times of equal length compare correctly
    // as text. Planning must not give the machine a team in z9tste either.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tste WHERE RIGHT(MachDate,14)>="_s + sqlText(tomorrow)), u"0"_s);

    // Who only looks at it changes nothing.
    open({.machine = u"IM05"_s});
    // Opened without a purpose, the window still shows the plan from before, and inserting is off
    // until chkPlan is cleared.
    EXPECT_FALSE(hand::control<TarskButton>(window, u"cmdInsert"_s).enabled());
    hand::control<ui::CheckBox>(window, u"chkPlan"_s).setValue(ui::CheckClear);
    EXPECT_TRUE(hand::control<TarskButton>(window, u"cmdInsert"_s).enabled());
    EXPECT_EQ(assigned(), u"TWEBER"_s);

    // Nor does the next person start with it.
    hand::control<ui::CheckBox>(window, u"chkPlan"_s).setValue(ui::CheckTicked);
    Pers next;
    ASSERT_TRUE(next.LoadById(u"SHORVAT"_s));
    SetCurrentPerson(next);
    // The mark was set by the previous person. That inserting is possible shows that the window
    // has dropped it for SHORVAT.
    open({.machine = u"IM05"_s});
    EXPECT_TRUE(hand::control<TarskButton>(window, u"cmdInsert"_s).enabled());
}

TEST_F(AssignPersTest, ThePlanIsForTheDateThatIsShown) {
    const auto date = [](const QString &stamp) { return Regional::ToDateStd(stamp, true); };
    const auto inDays = [](int days) {
        return VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), days * 24 * 3600);
    };
    open({.purpose = frmAssignPers::Opening::Planning,
          .machine = u"IM05"_s,
          .from = inDays(1),
          .to = inDays(2)});
    write(window, u"txtDate"_s, date(inDays(5)));
    // The start is now in five days but the end still in two, so the window complains. The next
    // line moves the end to day six and makes the period valid again.
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"DatesGreater"_s));
    write(window, u"txtDueDate"_s, date(inDays(6)));
    putIn(u"GCONTI"_s);
    press(u"cmdApply"_s);
    // A planned period is two rows: one with InOut 1 at its start and one with 0 at its end. MID
    // skips the four characters of the machine and takes the eight digits of the day.
    EXPECT_EQ(
        rows(
            u"SELECT MID(MachDate,5,8),`InOut` FROM z9tspf WHERE Id_Pers='GCONTI' AND RIGHT(MachDate,14)>"_s +
            sqlText(inDays(1)) + u" ORDER BY MachDate"_s),
        inDays(5).left(8) + u"\t1\n"_s + inDays(6).left(8) + u"\t0"_s);

    // Nobody is there already on a day to come.
    open({.machine = u"IM05"_s});
    write(window, u"txtDate"_s, date(inDays(5)));
    // Without the plan the window goes back to today, as a day to come can only be planned.
    hand::control<ui::CheckBox>(window, u"chkPlan"_s).setValue(ui::CheckClear);
    EXPECT_EQ(hand::control<ui::TextBox>(window, u"txtDate"_s).text(), date(inDays(0)));
}

// MOULD has five machines.
TEST_F(AssignPersTest, AnAreaGetsPersonsAsAWholeOrNotAtAll) {
    allowAreas();
    // Bit 21 of Roles decides whether somebody may work on several machines. GCONTI gets it and
    // MLIU loses it, whatever the test data say.
    database().run(u"UPDATE z9pers SET Roles=Roles|(1<<21) WHERE Id='GCONTI';"
                   "UPDATE z9pers SET Roles=Roles&~(1<<21) WHERE Id='MLIU'"_s);
    // Puts MLIU on one machine of the area only. The area lists those who are on all its machines,
    // so TWEBER is shown and MLIU isn't.
    database().run(u"INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
                   "('0A','IM03%1','MLIU',1,'MLIU,TWEBER')"_s.arg(aMinuteAgo()));
    open({.area = u"MOULD"_s});
    press(u"lblAreaMng"_s);
    EXPECT_EQ(assigned(), u"TWEBER"_s);
    putIn(u"MLIU"_s);
    EXPECT_EQ(assigned(), u"TWEBER"_s) << "may work on one machine only";
    putIn(u"GCONTI"_s);
    told.clear();
    answers = {VarnekLan::No}; // more than the machine needs
    press(u"cmdApply"_s);
    EXPECT_EQ(on(u"IM01"_s), u"TWEBER"_s) << told.join(u'|').toStdString();
    // The No has written nothing but has kept the insertion, so pressing again saves it for the
    // whole area.
    press(u"cmdApply"_s);
    EXPECT_EQ(on(u"IM01"_s), u"GCONTI TWEBER"_s);
    // MLIU wasn't in the list of the area but is on this machine, and the save must not remove
    // him.
    EXPECT_EQ(on(u"IM03"_s), u"GCONTI MLIU TWEBER"_s);
    EXPECT_EQ(on(u"IM05"_s), u"GCONTI TWEBER"_s);

    choose(u"cmbArea"_s, u"HALL1"_s);
    EXPECT_EQ(assigned(), u"TWEBER"_s) << "GCONTI is not in FINISH";

    // One of them has another team.
    ASSERT_TRUE(Tste::MngTeams(u"IM02"_s, VarnekUtiCommon::GetNowStamp(), u"C"_s));
    open({.area = u"MOULD"_s});
    takeOut(u"TWEBER"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(on(u"IM02"_s), u"GCONTI"_s);
    EXPECT_EQ(Tste::MachineActTeam(u"IM02"_s, VarnekUtiCommon::GetNowStamp()), u"C"_s);
}

TEST_F(AssignPersTest, APersonGetsMachines) {
    open({});
    press(u"lblByPerson"_s);
    choose(u"cmbPerson"_s, u"TWEBER"_s);
    ASSERT_EQ(assigned(), u"IM01 IM02 IM03 IM04 IM05 DB01 DB02"_s);
    // In this view the lists hold machines, so takeOut gets the id of a machine and the person
    // stays the same.
    takeOut(u"IM02"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(on(u"IM02"_s), QString());
    EXPECT_EQ(on(u"IM01"_s), u"TWEBER"_s);
    choose(u"lstProcesses"_s, u"IM02"_s);
    write(window, u"txtInOutPct"_s, u"30"_s);
    press(u"cmdInsert"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(on(u"IM02"_s), u"TWEBER"_s);
    EXPECT_EQ(shareOf(u"TWEBER"_s, u"IM02"_s), u"30"_s);

    database().run(u"UPDATE z9pers SET Roles=Roles&~(1<<21) WHERE Id='MLIU'"_s);
    choose(u"cmbPerson"_s, u"MLIU"_s);
    // The first machine isn't saved yet when the second is tried, so the limit has to count
    // insertions that are still waiting.
    for (const QString &machine : {u"IM01"_s, u"IM02"_s}) {
        choose(u"lstProcesses"_s, machine);
        press(u"cmdInsert"_s);
    }
    EXPECT_EQ(assigned(), u"IM01"_s) << "may work on one machine only";
    press(u"cmdApply"_s);
    told.clear();
    // Leaving IM01 and going to IM02 are saved together. The check for a single machine has to
    // take the removal into account, or it would refuse IM02.
    takeOut(u"IM01"_s);
    choose(u"lstProcesses"_s, u"IM02"_s);
    press(u"cmdInsert"_s);
    press(u"cmdApply"_s);
    EXPECT_EQ(on(u"IM02"_s), u"MLIU TWEBER"_s);
    EXPECT_FALSE(told.join(u'|').contains(u"MLIU"_s)) << told.join(u'|').toStdString();
    press(u"lblByProcess"_s);
}

TEST_F(AssignPersTest, WithoutATypedTimeItIsAlwaysNow) {
    // With the clock standing still, time passes only through step, and the times in the rows can
    // be compared exactly. A step of 60'000 is one minute.
    clockwork::freezeAt(clockwork::localNow());
    open({.machine = u"IM01"_s});
    clockwork::step(60'000);
    database().run(u"INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
                   "('0A','IM01%1','MLIU',1,'MLIU,TWEBER')"_s.arg(VarnekUtiCommon::GetNowStamp()));
    // Stands for changes that the window wasn't told about one by one. The list may be read again
    // later, so the test waits for it instead of comparing at once.
    emit plantChanges().missed();
    EXPECT_TRUE(waitUntil([&] { return assigned() == u"MLIU TWEBER"; })) << assigned().toStdString();
    putIn(u"GCONTI"_s);
    clockwork::step(60'000);
    press(u"cmdApply"_s);
    // The time has to be that of cmdApply, a minute after the insertion and two after the opening.
    // The three names show that MLIU, who came in between, is kept.
    EXPECT_EQ(rows(u"SELECT RIGHT(MachDate,14) FROM z9tspe WHERE Id_Pers='GCONTI' AND OperNames='"
                   "GCONTI,MLIU,TWEBER'"_s),
              VarnekUtiCommon::GetNowStamp());
    // The clock isn't part of the fixture, so without this the tests that follow would run with a
    // time that stands still.
    clockwork::unfreeze();
}

// MOULD is a part of HALL1.
TEST_F(AssignPersTest, APersonLeavesAnAreaThatIsPartOfAnother) {
    allowAreas();
    open({});
    press(u"lblByPerson"_s);
    press(u"lblAreaMng"_s);
    choose(u"cmbPerson"_s, u"TWEBER"_s);
    choose(u"lstAssignedAreas"_s, u"MOULD"_s);
    press(u"cmdDelete"_s);
    press(u"cmdApply"_s);
    // IM01 is in MOULD and loses TWEBER, although he keeps HALL1, which contains MOULD. DB01 is in
    // HALL1 but not in MOULD and keeps him.
    EXPECT_EQ(on(u"IM01"_s), QString());
    EXPECT_EQ(on(u"DB01"_s), u"TWEBER"_s);

    // IM01 belongs to both areas, so the save meets it twice but may write only one arrival.
    for (const QString &area : {u"HALL1"_s, u"MOULD"_s}) {
        choose(u"lstAreas"_s, area);
        press(u"cmdInsert"_s);
    }
    press(u"cmdApply"_s);
    // Leaves out rows with InOut 0, because the departure saved above is also less than a minute
    // old.
    const QString stays = u"SELECT COUNT(*) FROM z9tspe WHERE Id_Pers='TWEBER' AND `InOut`<>0 AND MachDate "
                          "LIKE 'IM01%' AND RIGHT(MachDate,14)>="_s;
    EXPECT_EQ(rows(stays + sqlText(aMinuteAgo())), u"1"_s);
    press(u"lblByProcess"_s);
}

TEST_F(AssignPersTest, AMachineGetsTheTeamOfWhoIsPlacedThere) {
    // Everybody has exactly one team here, so no question comes up. The machine takes the team of
    // whoever was placed last: B with MRUIZ, then C with GCONTI.
    database().run(u"DELETE FROM z9tepe;DELETE FROM z9tste;INSERT INTO z9tepe (Id_Team,Id_Pers) VALUES "
                   "('A','ADMIN'),('B','MRUIZ'),('C','GCONTI')"_s);
    open({});
    press(u"lblByPerson"_s);
    for (const auto &[person, team] : {std::pair(u"MRUIZ"_s, u"B"_s), std::pair(u"GCONTI"_s, u"C"_s)}) {
        choose(u"cmbPerson"_s, person);
        choose(u"lstProcesses"_s, u"IM01"_s);
        press(u"cmdInsert"_s);
        press(u"cmdApply"_s);
        EXPECT_EQ(Tste::MachineActTeam(u"IM01"_s, VarnekUtiCommon::GetNowStamp()), team);
    }
    press(u"lblByProcess"_s);
}

TEST_F(AssignPersTest, APlanEndsWhenItIsTyped) {
    const auto inDays = [](int days) {
        return VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), days * 24 * 3600);
    };
    const auto ends = [] {
        return rows(u"SELECT MID(MachDate,5,8) FROM z9tspf WHERE Id_Pers='GCONTI' AND `InOut`=0"_s);
    };
    database().run(u"DELETE FROM z9tspf"_s);
    open({.purpose = frmAssignPers::Opening::Planning, .machine = u"IM05"_s, .from = inDays(1)});
    putIn(u"GCONTI"_s);
    const QString day = Regional::ToDateStd(inDays(3), true);
    // Types the date one character at a time and stops before the last one. None of these
    // incomplete texts may raise a message.
    for (qsizetype typed = 1; typed < day.size(); ++typed)
        write(window, u"txtDueDate"_s, day.first(typed));
    EXPECT_EQ(told, QStringList());
    // The first text is no complete date, and the second is today, which is before the start
    // tomorrow. Typing may already raise a message, so told is cleared before cmdApply, which has
    // to complain exactly once and plan nothing.
    for (const QString &wrong : {u"02/01/"_s, Regional::ToDateStd(inDays(0), true)}) {
        write(window, u"txtDueDate"_s, wrong);
        told.clear();
        press(u"cmdApply"_s);
        EXPECT_EQ(told.size(), 1) << wrong.toStdString();
        EXPECT_EQ(on(u"IM05"_s, true), QString());
    }
    for (const int last : {3, 5}) { // who is put in again gets the new end
        write(window, u"txtDueDate"_s, Regional::ToDateStd(inDays(last), true));
        putIn(u"GCONTI"_s);
        press(u"cmdApply"_s);
        // In the second round GCONTI is already planned until day three. That end has to go: if
        // both stayed, the query would give two days instead of one.
        EXPECT_EQ(ends(), inDays(last).left(8));
    }
    hand::control<ui::CheckBox>(window, u"chkPlan"_s).setValue(ui::CheckClear);
}

TEST_F(AssignPersTest, WhoMayNotAssignOthersSeesOnlyTheirOwnPlaces) {
    logOn(u"TWEBER"_s);
    open({.machine = u"IM01"_s});
    // The window was asked for a machine but shows the view by person, with TWEBER as the only
    // choice. The machine from the opening is still selected in the list of machines.
    EXPECT_TRUE(list(u"cmbPerson"_s).visible());
    EXPECT_EQ(list(u"cmbPerson"_s).listCount(), 1);
    EXPECT_FALSE(hand::control<TarskButton>(window, u"lblByProcess"_s).enabled());
    EXPECT_FALSE(hand::control<ui::TextBox>(window, u"txtDate"_s).enabled());
    EXPECT_TRUE(list(u"lstProcesses"_s).text().startsWith(u"IM01-"));
    logOn(u"ADMIN"_s);
    open({.machine = u"IM01"_s});
    EXPECT_TRUE(list(u"cmbProcess"_s).visible()) << "as before";
    press(u"lblByPerson"_s);
    // ADMIN finds the view by person that he has just chosen, while SHORVAT starts with the view
    // by machine.
    for (const auto &[person, view] :
         {std::pair{u"ADMIN"_s, u"cmbPerson"_s}, {u"SHORVAT"_s, u"cmbProcess"_s}}) {
        logOn(person);
        open({.machine = u"IM01"_s});
        EXPECT_TRUE(list(view).visible()) << "nobody goes on with the view of somebody else";
    }
}

TEST_F(AssignPersTest, AMomentIsCheckedWhenItIsComplete) {
    open({.machine = u"IM01"_s});
    write(window, u"txtTime"_s, u"0"_s);
    EXPECT_TRUE(told.isEmpty());
    // A date in the future isn't refused while the time is only "0". The check comes as soon as
    // the time is complete too.
    write(window, u"txtDate"_s, u"01/01/2099"_s);
    EXPECT_TRUE(told.isEmpty()) << "the time is not complete";
    write(window, u"txtTime"_s, u"06:00:00"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"TimeNotGreaterNow"_s));
    write(window, u"txtDate"_s, u"01/01/2020"_s);
    EXPECT_EQ(assigned(), QString()) << "nobody was there then";
}

TEST_F(AssignPersTest, ATaskHasTheSamePersonsOnAllItsMachines) {
    // PNOVAK has two of the tasks and IM03-T has nobody. The list joins the persons of all tasks
    // and names each once, in the order of the tasks: GCONTI, PNOVAK, MLIU.
    database().run(u"INSERT INTO z9caut (Id) VALUES ('IM01-T'),('IM02-T'),('IM03-T');INSERT INTO z9caup "
                   "(Id_Task,Id_Pers) VALUES ('IM01-T','GCONTI'),('IM02-T','MLIU'),('IM01-T','PNOVAK'),"
                   "('IM02-T','PNOVAK')"_s);
    open({.purpose = frmAssignPers::Opening::Responsibles,
          .machine = u"IM01,IM02,IM03"_s,
          .tasks = {u"IM01-T"_s, u"IM02-T"_s, u"IM03-T"_s}});
    EXPECT_EQ(assigned(), u"GCONTI PNOVAK MLIU"_s);
    takeOut(u"GCONTI"_s);
    putIn(u"TWEBER"_s, u"x"_s); // shares don't matter here
    // Somebody else is at work, too.
    database().run(u"DELETE FROM z9caup WHERE Id_Pers='PNOVAK';DELETE FROM z9caut WHERE Id='IM03-T'"_s);
    // The save must not bring back PNOVAK or write rows for the deleted IM03-T. MLIU had only
    // IM02-T and now gets IM01-T as well, because all tasks end up with the same persons.
    press(u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id_Task,Id_Pers ORDER BY Id_Task,Id_Pers) FROM z9caup "
                   "WHERE Id_Task LIKE '%-T'"_s),
              u"IM01-TMLIU,IM01-TTWEBER,IM02-TMLIU,IM02-TTWEBER"_s);
}

/*
 * Edits areas through the entries and buttons of frmConfLines and checks in the tables what
 * follows from it. cmdInsert and cmdModify change only what the window holds, and cmdAccept writes
 * it all, so SQL between the two plays the part of another user. An area holds either machines,
 * kept in z9lima, or other areas, kept in z9lili, where '*' stands above the topmost. People,
 * terminals, layouts, formulas and planned orders hang on the areas and have to follow them.
 * save() opens the window again, so the steps after it begin with what was stored.
 */
#include "config/frmConfLines.h"
#include "data/area/DeLi.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "tests/config/ConfigurationTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

class LinesTest : public ConfigurationTest {
protected:
    // The window is already open when a test begins, so tests that first change the tables call
    // ShowIt() again.
    LinesTest() {
        window.load();
        window.ShowIt();
    }
    void chooseArea(const QString &id) { chooseId(window, u"mshLines"_s, id); }
    // Sets the value and also sends the signal that a real click would send, since setting it is
    // not a click.
    void mark(const QString &entry, bool on) {
        auto &check = hand::control<ui::CheckBox>(window, entry);
        check.setValue(on ? ui::CheckTicked : ui::CheckClear);
        emit check.clicked();
    }
    // The kind is marked before the members are written, because it decides which of the two boxes
    // holds them.
    void fill(const QString &id, bool holdsAreas, const QString &members) {
        write(window, u"txtId"_s, id);
        write(window, u"txtDescription"_s, u"Area "_s + id);
        mark(u"chkeType"_s, holdsAreas);
        write(window, holdsAreas ? u"txtLines"_s : u"txtMachines"_s, members);
    }
    // Expects no message at all, so it can only be used while none is left over from an earlier
    // step.
    void add(const QString &id, bool holdsAreas, const QString &members) {
        fill(id, holdsAreas, members);
        press(window, u"cmdInsert"_s);
        EXPECT_EQ(told, QStringList());
    }
    void save() {
        press(window, u"cmdAccept"_s);
        EXPECT_FALSE(window.visible()) << lastTold().toStdString();
        told.clear();
        window.ShowIt();
    }
    // The areas that stand in no other one, sorted by their code.
    static QString top() {
        return rows(u"SELECT GROUP_CONCAT(Id_Line2 ORDER BY Id_Line2) FROM z9lili WHERE Id_Line1='*'"_s);
    }
    static QString formula(const QString &id) {
        return rows(u"SELECT Alg FROM z9line WHERE Id='%1'"_s.arg(id));
    }

    frmConfLines window;
};

TEST_F(LinesTest, ANewLineAndItsAreaAreThereAtOnce) {
    // Codes are trimmed and put in capital letters, and members are sorted and taken once: "im02,
    // IM01,im02" becomes IM01 and IM02.
    add(u" robots "_s, false, u"im02, IM01,im02"_s);
    // ROBOTS is not stored yet, so the members have to be looked up among the areas in the window,
    // too.
    add(u"HALL3"_s, true, u"robots"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9line WHERE Id IN ('ROBOTS','HALL3')"_s), u"0"_s);
    save();
    EXPECT_EQ(formula(u"ROBOTS"_s), u"\"IM01\"+\"IM02\""_s);
    EXPECT_EQ(formula(u"HALL3"_s), u"\"ROBOTS\""_s);
    EXPECT_EQ(LiMa::LoadByLine(u"ROBOTS"_s), (QStringList{u"IM01"_s, u"IM02"_s}));
    // ROBOTS is missing here because it stands in HALL3.
    EXPECT_EQ(top(), u"HALL1,HALL2,HALL3"_s);
    // Each text is the first half of a condition, completed by ='HALL3' below.
    for (const QString &row : {u"z9lins WHERE Id_Line"_s, u"z9oeel WHERE Id"_s})
        EXPECT_EQ(rows(u"SELECT COUNT(*) FROM %1='HALL3'"_s.arg(row)), u"1"_s) << row.toStdString();
    // Whoever works there sees it, and no other machines than before.
    const QString person =
        rows(u"SELECT Id_Pers FROM z9pema WHERE Id_Mach='IM01' AND Id_Pers<>'ADMIN' LIMIT 1"_s);
    for (const QString &area : {u"ROBOTS"_s, u"HALL3"_s}) {
        EXPECT_TRUE(peli::LinesByPerson(person).value(person).contains(area));
        EXPECT_TRUE(peli::LinesByPerson(u"ADMIN"_s).value(u"ADMIN"_s).contains(area));
        EXPECT_TRUE(DeLi::LoadLines(program().device.CurrentDeviceId).contains(area));
    }
    // Both codes are empty for new areas. A renamed one is reported with its former and its new
    // code, as in AnotherCodeTakesPeopleAndLayoutAlong.
    EXPECT_TRUE(messagesToCentral().contains(u"[A2]||"_s));
}

// In whichever order the areas are written.
TEST_F(LinesTest, WhatIsStillToMakeGoesWithItsMachine) {
    // MachDate begins with the machine: O1 and O2 are on IM02, O3 is on IM01. O2 has status 5 and
    // is the one that must not move.
    database().run(u"DELETE FROM z9sche;INSERT INTO z9sche (Id,MachDate,Id_Line,Status) VALUES "
                   "('O1','IM0220260101060000','MOULD',1),('O2','IM0220260101070000','MOULD',5),"
                   "('O3','IM0120260101080000','MOULD',0)"_s);
    // The comma is removed along with the code, so this needs IM02 to stand before another machine
    // in the list.
    const QString stay = LiMa::LoadByLine(u"MOULD"_s).join(u',').remove(u"IM02,"_s);
    const auto change = [&](const QString &area, const QString &machines) {
        chooseArea(area);
        write(window, u"txtMachines"_s, machines);
        press(window, u"cmdModify"_s);
    };
    const auto areas = [] { return rows(u"SELECT GROUP_CONCAT(Id_Line ORDER BY Id) FROM z9sche"_s); };
    change(u"MOULD"_s, stay);
    add(u"ROBOTS"_s, false, u"IM02"_s);
    save();
    // Only O1 went to ROBOTS. O2 stays because of its status, and O3 because IM01 is still in
    // MOULD.
    EXPECT_EQ(areas(), u"ROBOTS,MOULD,MOULD"_s);
    // ROBOTS gives up IM02 before MOULD takes it, the reverse of the order above as far as the new
    // area is concerned. O1 must come back all the same. IM01 is then in both areas, and O3 stays
    // where it was.
    change(u"ROBOTS"_s, u"IM01"_s); // both moves at once
    change(u"MOULD"_s, stay + u",IM02"_s);
    save();
    EXPECT_EQ(areas(), u"MOULD,MOULD,MOULD"_s);
}

TEST_F(LinesTest, RefusesWhatAreasCannotBe) {
    struct Case {
        const char *id;
        bool holdsAreas;
        const char *members;
        const char *message;
    };
    // All of these are refused, so NEW is still free in each round. "mould" and "new" show that
    // small letters make no other code.
    for (const Case &wrong : {Case{"", false, "IM01", "NOTEMPTY"},
                              {"A-1", false, "IM01", "CharactersForCertainIds"},
                              {"mould", false, "IM01", "REPE"},
                              {"NEW", false, "", "NOTEMPTY"},
                              {"NEW", false, "IM01,NONE", "NOTMACHINE"},
                              {"NEW", true, "NONE", "NOTAREA"},
                              {"NEW", true, "new", "NOSELFCHILD"}}) {
        fill(QString::fromLatin1(wrong.id), wrong.holdsAreas, QString::fromLatin1(wrong.members));
        told.clear();
        press(window, u"cmdInsert"_s);
        EXPECT_EQ(told.size(), 1) << wrong.id << wrong.members;
        // The tab is put where the message names something. Only the text before it is compared,
        // so the case need not know what is named there.
        const QString text = VarnekLan::GetMessageText(QString::fromLatin1(wrong.message), u"\t"_s);
        EXPECT_TRUE(lastTold().contains(text.section(u'\t', 0, 0))) << wrong.message;
    }
    // The entries of MOULD are taken over with its machines, and IM01 represents MOULD, so it
    // cannot go into another area that way.
    chooseArea(u"MOULD"_s); // a new one begins with its entries
    write(window, u"txtId"_s, u"NEW"_s);
    press(window, u"cmdInsert"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"ProcessIsRepresentantOf"_s, u"IM01"_s, u"MOULD"_s));
    // Also not on the way over others.
    chooseArea(u"HALL1"_s);
    // This first change is accepted. It makes the second one a circle, HALL1 to HALL2 to HALL1,
    // though neither is in the tables yet.
    write(window, u"txtLines"_s, u"MOULD,HALL2"_s);
    press(window, u"cmdModify"_s);
    chooseArea(u"HALL2"_s);
    write(window, u"txtLines"_s, u"HALL1"_s);
    press(window, u"cmdModify"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"NOSELFCHILD"_s));
}

TEST_F(LinesTest, WhatIsUsedStays) {
    for (const QString &id : {u"MOULD"_s, u"HALL1"_s}) { // one stands in an area, the other holds some
        chooseArea(id);
        press(window, u"cmdDelete"_s);
        EXPECT_TRUE(lastTold().contains(VarnekLan::TranslateText(u"TheLine"_s))) << id.toStdString();
    }
    // Both deletions were refused, so there is nothing to save.
    EXPECT_FALSE(hand::control<>(window, u"cmdAccept"_s).enabled());
}

TEST_F(LinesTest, AnotherCodeTakesPeopleAndLayoutAlong) {
    add(u"OLD"_s, false, u"IM01"_s);
    save();
    // An unusual value, by which one can tell that the row was taken along and not made anew with
    // the defaults.
    database().run(u"UPDATE z9peli SET Roles=4096 WHERE Id_Line='OLD' AND Id_Pers='ADMIN'"_s);
    database().run(u"INSERT INTO z9grli (Id,Id_Line) VALUES ('OLD-IM01','OLD')"_s);
    // Someone who works on the machine no longer has the area. Another code must not give it back,
    // hence the count of persons before and after.
    database().run(u"DELETE FROM z9peli WHERE Id_Line='OLD' AND Id_Pers='TWEBER'"_s); // though he works there
    const QString persons = rows(u"SELECT COUNT(*) FROM z9peli WHERE Id_Line='OLD'"_s);
    chooseArea(u"OLD"_s);
    write(window, u"txtId"_s, u"NEW"_s);
    press(window, u"cmdModify"_s);
    // This row still has the old code and was unknown to the window. It must follow to NEW and not
    // be left without an area.
    database().run(u"INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('OLD','IM02')"_s); // by another
    save();
    EXPECT_EQ(LiMa::LoadByLine(u"NEW"_s), (QStringList{u"IM01"_s, u"IM02"_s}));
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9peli WHERE Id_Line='NEW'"_s), persons);
    EXPECT_EQ(rows(u"SELECT Roles FROM z9peli WHERE Id_Line='NEW' AND Id_Pers='ADMIN'"_s), u"4096"_s);
    // The element's Id begins with the code of its area, so it changes, too.
    EXPECT_EQ(rows(u"SELECT Id FROM z9grli WHERE Id_Line='NEW'"_s), u"NEW-IM01"_s);
    EXPECT_EQ(top(), u"HALL1,HALL2,NEW"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9line WHERE Id='OLD'"_s), u"0"_s);
    EXPECT_TRUE(messagesToCentral().contains(u"[A2]|OLD|NEW"_s));

    chooseArea(u"NEW"_s);
    press(window, u"cmdDelete"_s);
    save();
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9grli WHERE Id_Line='NEW'"_s), u"0"_s);
    EXPECT_EQ(top(), u"HALL1,HALL2"_s);
}

TEST_F(LinesTest, AnAreaOfMachinesCanBecomeOneOfAreas) {
    // From here on IM01 is the code of a machine and of an area. Which one is meant depends only
    // on the kind of the area that holds it.
    add(u"IM01"_s, false, u"IM01"_s); // the line has the code of its only machine
    add(u"NEW"_s, false, u"IM01"_s);
    save();
    chooseArea(u"NEW"_s);
    fill(u"NEW"_s, true, u"IM01"_s);
    press(window, u"cmdModify"_s);
    save();
    EXPECT_EQ(LiLi::AllChildren(u"NEW"_s), QStringList{u"IM01"_s});
    // The machines of the former kind must go, or NEW would hold both.
    EXPECT_EQ(LiMa::LoadByLine(u"NEW"_s), QStringList());
}

TEST_F(LinesTest, ChangesOfOthersStay) {
    // What this person doesn't see stays where it is.
    database().run(u"INSERT INTO z9line (Id,eType) VALUES ('HIDDEN',0)"_s);
    database().run(u"INSERT INTO z9lili (Id_Line1,Id_Line2) VALUES ('*','HIDDEN')"_s);
    window.ShowIt();
    const QString before = formula(u"MOULD"_s);
    chooseArea(u"MOULD"_s);
    const QString members = hand::control<ui::TextBox>(window, u"txtMachines"_s).text();
    // Leaves out the first machine and adds PK01, so the change has one of each kind.
    write(window, u"txtMachines"_s, members.section(u',', 1) + u",PK01"_s);
    press(window, u"cmdModify"_s);
    // Saving applies only the differences made in the window: AS01 stays though the window never
    // saw it, and the description by another stays because it was not touched here.
    database().run(u"INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('MOULD','AS01')"_s);
    database().run(u"UPDATE z9line SET `Desc`='By another' WHERE Id='MOULD'"_s);
    save();
    const QStringList machines = LiMa::LoadByLine(u"MOULD"_s);
    EXPECT_TRUE(machines.contains(u"AS01"_s) && machines.contains(u"PK01"_s));
    EXPECT_FALSE(machines.contains(members.section(u',', 0, 0)));
    EXPECT_EQ(rows(u"SELECT `Desc` FROM z9line WHERE Id='MOULD'"_s), u"By another"_s);
    EXPECT_TRUE(formula(u"MOULD"_s).contains(u"\"PK01\""_s)) << before.toStdString();
    // HIDDEN is not shown to this person, but rewriting the top level must not drop it.
    EXPECT_EQ(top(), u"HALL1,HALL2,HIDDEN"_s);
}

TEST_F(LinesTest, ARefusedSaveLeavesEverythingAsItWas) {
    add(u"NEW"_s, false, u"IM01"_s);
    chooseArea(u"MOULD"_s);
    write(window, u"txtDescription"_s, u"Other"_s);
    press(window, u"cmdModify"_s);
    // Takes the code that waits in the window. The change of MOULD is fine by itself, but it may
    // not be written either when NEW fails, and the button stays enabled for another attempt.
    database().run(u"INSERT INTO z9line (Id) VALUES ('NEW')"_s); // by another administrator
    press(window, u"cmdAccept"_s);
    EXPECT_TRUE(window.visible());
    EXPECT_TRUE(lastTold().contains(u"NEW"_s));
    EXPECT_NE(rows(u"SELECT `Desc` FROM z9line WHERE Id='MOULD'"_s), u"Other"_s);
    EXPECT_TRUE(hand::control<>(window, u"cmdAccept"_s).enabled());
}

// A new level comes above the hall, and a machine moves there: who works on it finds the way from the top.
TEST_F(LinesTest, NobodyLosesAMachineThatMovesWhileItsNewHallMoves) {
    // This person keeps the right to IM01 but none to the areas on the new way to it, so each one
    // found below was given by the saving.
    database().run(u"DELETE FROM z9peli WHERE Id_Pers='TWEBER' AND Id_Line IN ('HALL2','ASSY','PACK');"
                   "REPLACE INTO z9pema (Id_Pers,Id_Mach) VALUES ('TWEBER','IM01')"_s);
    // The way becomes SITE, HALL2, ASSY. The upper link and the machine's move are saved together,
    // so people have to be passed up along the new tree, not the former one.
    add(u"SITE"_s, true, u"HALL2"_s);
    chooseArea(u"ASSY"_s);
    write(window, u"txtMachines"_s, u"AS01,AS02,AS03,IM01"_s);
    press(window, u"cmdModify"_s);
    save();
    const QStringList areas = peli::LinesByPerson(u"TWEBER"_s).value(u"TWEBER"_s);
    for (const QString &area : {u"SITE"_s, u"HALL2"_s, u"ASSY"_s})
        EXPECT_TRUE(areas.contains(area)) << area.toStdString();
}

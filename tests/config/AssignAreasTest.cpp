/*
 * Operates the area window as a user would and then reads the tables to see what the save has
 * done. A typical test prepares rows, calls ShowIt with a machine or an area and the areas it is
 * assigned to, ticks nodes and presses cmdAccept. SQL that runs between ShowIt and cmdAccept plays
 * a second user, whose changes the save has to respect. With onlyContents the window moves what is
 * in an area instead of the area itself.
 */
#include "app/frmAssignAreas.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

class AssignAreasTest : public ConfigurationTest {
protected:
    AssignAreasTest() { window.load(); }
    // Tree items are counted from 1. The sorted result doesn't depend on the order in the tree.
    QStringList offered() {
        QStringList areas;
        for (int i = 1; i <= tree().count(); ++i)
            areas << tree().item(i)->tag();
        areas.sort();
        return areas;
    }
    // Emits nodeChecked after setting the mark, so that the listeners of the tree hear of it. An
    // area that isn't in the tree changes nothing and doesn't fail the test.
    void tick(const QString &area, bool on = true) {
        for (int i = 1; i <= tree().count(); ++i) {
            if (tree().item(i)->tag() == area) {
                tree().item(i)->setChecked(on);
                emit tree().nodeChecked(tree().item(i));
            }
        }
    }
    ui::Tree &tree() { return hand::control<ui::Tree>(window, u"treMain"_s); }
    static QString areasOf(const QString &machine) {
        return rows(u"SELECT Id_Line FROM z9lima WHERE Id_Mach='%1' ORDER BY Id_Line"_s.arg(machine));
    }

    frmAssignAreas window;
};

TEST_F(AssignAreasTest, WhoWorksInAnAreaWorksOnItsNewMachine) {
    database().run(u"INSERT INTO z9mach (Id,`Desc`) VALUES ('NEW','Press')"_s);
    // HIDDEN isn't among the areas that the tree offers, so the user can't decide about it. The
    // save has to keep its row, while the row of PACK goes because PACK is unticked.
    database().run(u"INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('HIDDEN','NEW'),('PACK','NEW')"_s);
    const QStringList persons = peli::LoadIdPersByLine(u"MOULD"_s);
    // With an empty list the loop at the end would check nothing, and the test would pass without
    // any proof.
    ASSERT_FALSE(persons.isEmpty());
    window.ShowIt(nullptr, {.machine = u"NEW"_s, .assigned = {u"PACK"_s}});
    EXPECT_EQ(offered().join(u' '), u"ASSY FINISH MOULD PACK"_s);
    tick(u"MOULD"_s);
    tick(u"PACK"_s, false);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(areasOf(u"NEW"_s).split(u'\n').join(u' '), u"HIDDEN MOULD"_s);
    for (const QString &person : persons)
        EXPECT_TRUE(PeMa::RelationExists(person, u"NEW"_s)) << person.toStdString();
}

// The list of a machine shows the orders of its areas.
TEST_F(AssignAreasTest, WhatIsStillToMakeGoesWithItsMachine) {
    // MachDate is the machine followed by a 14-digit time. Only O1 moves to ASSY: it is on IM01,
    // in the area that is taken away, with Status 1. O2 has Status 5, O3 is in PACK, which IM01
    // keeps, and O4 is on IM02.
    database().run(u"DELETE FROM z9sche;INSERT INTO z9sche (Id,MachDate,Id_Line,Status) VALUES "
                   "('O1','IM0120260101060000','MOULD',1),('O2','IM0120260101070000','MOULD',5),"
                   "('O3','IM0120260101080000','PACK',0),('O4','IM0220260101060000','MOULD',1);"
                   "INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('PACK','IM01')"_s);
    window.ShowIt(nullptr, {.machine = u"IM01"_s, .assigned = {u"MOULD"_s}});
    tick(u"ASSY"_s);
    tick(u"MOULD"_s, false);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id_Line ORDER BY Id) FROM z9sche"_s), u"ASSY,MOULD,PACK,MOULD"_s);
}

TEST_F(AssignAreasTest, AnAreaGoesBelowOthersButNotBelowItself) {
    database().run(u"INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('ZOE','HALL2')"_s);
    // The parent '*' means that no area is above. Unticking HALL2 further down brings this value
    // back.
    window.ShowIt(nullptr, {.area = u"HALL1"_s, .assigned = {u"*"_s}});
    EXPECT_EQ(offered().join(u' '), u"HALL2"_s);
    tick(u"HALL2"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(LiLi::AllParents(u"HALL1"_s), QStringList{u"HALL2"_s});
    EXPECT_TRUE(peli::LoadIdPersByLine(u"HALL1"_s).contains(u"ZOE"_s)) << "who works in the hall above";
    window.ShowIt(nullptr, {.area = u"HALL1"_s, .assigned = {u"HALL2"_s}});
    tick(u"HALL2"_s, false);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(LiLi::AllParents(u"HALL1"_s), QStringList{u"*"_s});
}

TEST_F(AssignAreasTest, LeavesWhatOthersHaveAssignedMeanwhile) {
    window.ShowIt(nullptr, {.machine = u"IM01"_s, .assigned = {u"MOULD"_s}});
    // The save writes only what the user has changed since ShowIt. ASSY is added, PACK stays, and
    // MOULD isn't put back although the user never unticked it.
    database().run(u"INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('PACK','IM01');"
                   "DELETE FROM z9lima WHERE Id_Line='MOULD' AND Id_Mach='IM01'"_s);
    tick(u"ASSY"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(areasOf(u"IM01"_s), u"ASSY\nPACK"_s);

    window.ShowIt(nullptr, {.area = u"MOULD"_s, .assigned = {u"HALL1"_s}});
    database().run(u"UPDATE z9lili SET Id_Line1='HALL2' WHERE Id_Line2='MOULD'"_s);
    // Accepted without a tick, the window must not write HALL1 over the new parent.
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(LiLi::AllParents(u"MOULD"_s), QStringList{u"HALL2"_s});
}

TEST_F(AssignAreasTest, AnEmptyAreaGetsTheRepresentativeFirst) {
    // The comparison gives 1 for IM03 and 0 for the others, so MOULD has exactly one
    // representative, and EMPTY has to get the same one.
    database().run(u"INSERT INTO z9line (Id) VALUES ('EMPTY');INSERT INTO z9peli (Id_Pers,Id_Line) VALUES "
                   "('ADMIN','EMPTY');INSERT INTO z9lili (Id_Line1,Id_Line2) VALUES ('*','EMPTY');"
                   "UPDATE z9lima SET IsRepresent=(Id_Mach='IM03') WHERE Id_Line='MOULD'"_s);
    window.ShowIt(nullptr, {.area = u"MOULD"_s, .onlyContents = true, .assigned = {u"HALL1"_s}});
    tick(u"EMPTY"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(rows(u"SELECT Id_Mach FROM z9lima WHERE Id_Line='EMPTY' AND IsRepresent<>0"_s), u"IM03"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9lima WHERE Id_Line='EMPTY'"_s), u"5"_s);
}

TEST_F(AssignAreasTest, AnAreaIsEmptiedIntoAnother) {
    database().run(u"INSERT INTO z9sche (Id,MachDate,Id_Line) VALUES ('O1','IM0120260101060000','MOULD')"_s);
    database().run(u"INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('ZOE','FINISH')"_s);
    // Counted over both areas before the move, because FINISH has to hold all these machines
    // afterwards.
    const QString machines = rows(u"SELECT COUNT(*) FROM z9lima WHERE Id_Line IN ('MOULD','FINISH')"_s);
    window.ShowIt(nullptr, {.area = u"MOULD"_s, .onlyContents = true, .assigned = {u"HALL1"_s}});
    EXPECT_EQ(offered().join(u' '), u"ASSY FINISH PACK"_s);
    tick(u"PACK"_s);
    // The area that is ticked last gets the contents: O1 ends up in FINISH, not in PACK.
    tick(u"FINISH"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9lima WHERE Id_Line='FINISH'"_s), machines);
    EXPECT_TRUE(PeMa::RelationExists(u"ZOE"_s, u"IM01"_s)) << "who works in the other area";
    EXPECT_EQ(rows(u"SELECT Id_Line FROM z9sche WHERE Id='O1'"_s), u"FINISH"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9line WHERE Id='MOULD'"_s), u"0"_s);
}

// Its machines and orders would be nowhere.
TEST_F(AssignAreasTest, NoAreaIsEmptiedIntoOneThatIsGone) {
    window.ShowIt(nullptr, {.area = u"MOULD"_s, .onlyContents = true, .assigned = {u"HALL1"_s}});
    tick(u"FINISH"_s);
    // After the renaming no row has the Id FINISH, so the save has to stop before IM01 leaves
    // MOULD.
    database().run(u"UPDATE z9line SET Id='RENAMED' WHERE Id='FINISH'"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_TRUE(lastTold().contains(VarnekLan::GetMessageText(u"NamedIsDeleted"_s, u"FINISH"_s)));
    EXPECT_EQ(areasOf(u"IM01"_s), u"MOULD"_s);
}

// Areas with their machines for terminals and persons, and filters by them.
#include "data/area/assignments.h"
#include "core/system/ProgramState.h"
#include "data/area/DeLi.h"
#include "data/area/DeMa.h"
#include "data/area/LiMa.h"
#include "data/area/Line.h"
#include "data/area/VisiblePlant.h"
#include "data/area/idFilters.h"
#include "data/area/peli.h"
#include "data/people/Pers.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;
using namespace modMain;

// The areas form a circle on purpose: A holds B and B holds A, so whatever walks down from A has
// to notice where it has been. '*' stands above the areas at the top, here A and C. M2 belongs to
// both B and C, which matters when one of them is taken away.
class AssignmentsTest : public DatabaseTest {
protected:
    AssignmentsTest() {
        useTexts();
        database().run(
            u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2'),('M3');"
            "INSERT INTO z9line (Id) VALUES ('A'),('B'),('C');"
            "INSERT INTO z9lili VALUES ('*','A'),('A','B'),('B','A'),('*','C');"
            "INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('A','M1'),('B','M2'),('C','M2'),('C','M3');"
            "INSERT INTO z9pers (Id) VALUES ('P'),('Q')"_s);
        Pers person;
        person.Id = u"P"_s;
        // Roles is a set of bits, one for each role; the shift is done in 64 bits so that high
        // positions fit.
        person.Roles = qint64(1) << Pers::SuperAdministrator;
        SetCurrentPerson(person);
    }
    // Reduces the link rows of one person or terminal to the ids at the other end. The rows "D1 A"
    // and "D1 B" become "A B": the own id and columns holding 0 are cut out, then line ends turn
    // into spaces. Roles other than 0 would stay in the text. The own id is cut out with exact
    // case, although the database may compare without it.
    static QString linked(const QString &table, const QString &id) {
        return database()
            .run(u"SELECT * FROM %1 WHERE %2='%3' ORDER BY 2"_s.arg(
                table, table.startsWith(u"z9pe"_s) ? u"Id_Pers"_s : u"Id_Devi"_s, id))
            .remove(id + u'\t')
            .remove(u"\t0"_s)
            .simplified();
    }
};

TEST_F(AssignmentsTest, BringTheAreasBelowAndTheirMachines) {
    const QStringList terminals{u"D1"_s, u"D2"_s};
    // The three lists are who is offered, who was chosen before and who is chosen now. The
    // difference between the last two is what gets saved.
    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Devices, {terminals, {}, terminals}, u"A"_s));
    // A brings B from below it, and the two bring M1 and M2. One list is read for each terminal,
    // so both must have been served.
    EXPECT_EQ(linked(u"z9deli"_s, u"D1"_s) + u'|' + linked(u"z9dema"_s, u"D2"_s), u"A B|M1 M2"_s);
    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Devices, {terminals, {}, terminals}, u"C"_s));

    // M2 stays: area C has it, too.
    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Devices, {terminals, terminals, {u"D2"_s}}, u"A"_s));
    EXPECT_EQ(linked(u"z9deli"_s, u"D1"_s) + u'|' + linked(u"z9dema"_s, u"D1"_s), u"C|M2 M3"_s);
    EXPECT_EQ(linked(u"z9dema"_s, u"D2"_s), u"M1 M2 M3"_s);

    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Persons, {{u"Q"_s}, {}, {u"Q"_s}}, u"C"_s));
    EXPECT_EQ(linked(u"z9peli"_s, u"Q"_s) + u'|' + linked(u"z9pema"_s, u"Q"_s), u"C|M2 M3"_s);
    // With the area the machines go as well, as no other area of Q holds them.
    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Persons, {{u"Q"_s}, {u"Q"_s}, {}}, u"C"_s));
    EXPECT_EQ(linked(u"z9peli"_s, u"Q"_s) + u'|' + linked(u"z9pema"_s, u"Q"_s), u"|"_s);
}

TEST_F(AssignmentsTest, OnlyWhatWasChosenChanges) {
    // Q has A and B but just M2 of their machines, and HIDDEN has M2 without being among those
    // offered below. Saving a choice that hasn't changed must not fill up the one or clear out the
    // other.
    database().run(
        u"INSERT INTO z9peli (Id_Pers,Id_Line,Roles) VALUES ('Q','A',1),('Q','B',6);"
        "INSERT INTO z9pema VALUES ('Q','M2'),('HIDDEN','M2');INSERT INTO z9dema VALUES ('D1','M2')"_s);
    // Two counts in one row; "2 2" afterwards means that no link was added and none was lost.
    const QString links = u"SELECT (SELECT COUNT(*) FROM z9peli),(SELECT COUNT(*) FROM z9pema)"_s;
    // Confirmed as it was: who has only some of it, or isn't offered, keeps exactly that.
    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Persons, {{u"P"_s, u"Q"_s}, {u"Q"_s}, {u"Q"_s}}, u"A"_s));
    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Persons, {{u"P"_s, u"Q"_s}, {}, {}}, u"C"_s));
    // HIDDEN is in the list from before and missing in the new one, which looks like a removal. As
    // it isn't offered, its link stays.
    EXPECT_TRUE(
        SaveMachineAssignments(AssignedTo::Persons, {{u"Q"_s}, {u"Q"_s, u"HIDDEN"_s}, {u"Q"_s}}, u"M2"_s));
    EXPECT_EQ(database().run(links), u"2\t2\n"_s);
    // One role is given in the area and below, beside those that the person has there.
    EXPECT_TRUE(peli::UpdateRoles(u"Q"_s, u"A"_s, 1, 9));
    EXPECT_EQ(database().run(u"SELECT Roles FROM z9peli ORDER BY Id_Line"_s), u"9\n14\n"_s);
}

// What an operator sees at another terminal than the one where the plant is built.
TEST_F(AssignmentsTest, NobodyLosesSightOfWhatMoves) {
    // Q and the terminal D2 both have A and M1, while P is in C and has no machine. Each step
    // below moves something and then looks again through the eyes of Q at D2.
    database().run(u"DELETE FROM z9lili;INSERT INTO z9lili VALUES ('*','A');"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('Q','A'),('P','C');INSERT INTO z9pema "
                   "VALUES ('Q','M1');"
                   "INSERT INTO z9deli VALUES ('D2','A');INSERT INTO z9dema VALUES ('D2','M1')"_s);
    // Signs out the super administrator of the fixture, so that no role helps the changes along.
    SetCurrentPerson({});
    // The ids come in the order of the entries, an area before what it holds, so the text also
    // shows where a machine hangs.
    const auto seen = [] {
        QStringList ids;
        const VisiblePlant plant({}, true, u"Q"_s, u"D2"_s);
        for (const VisiblePlant::Entry &entry : plant.entries())
            ids << entry.id;
        return ids.join(u' ');
    };
    EXPECT_EQ(seen(), u"A M1"_s);
    // The link to the machine stays when the one to the area goes.
    database().run(u"DELETE FROM z9peli WHERE Id_Pers='Q'"_s);
    EXPECT_EQ(seen(), u"M1"_s) << "who was given the machine alone finds it at the top";
    database().run(u"INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('Q','A')"_s);
    QString error;
    // A level above.
    Line level;
    // A now hangs below TOP and no longer at the top itself. Nobody is given TOP here, so Insert
    // has to pass it to those who have A, or Q would lose A from the top.
    level.Id = u"TOP"_s;
    level.eType = Line::OfAreas;
    level.Elements = u"A"_s;
    database().run(u"DELETE FROM z9lili;INSERT INTO z9lili VALUES ('*','TOP')"_s);
    ASSERT_TRUE(level.Insert(error)) << error.toStdString();
    EXPECT_EQ(seen(), u"TOP A M1"_s);
    // A line below another area takes the machine over.
    database().run(u"INSERT INTO z9lili VALUES ('*','B'),('B','C')"_s);
    // C now holds M1, and the grant passes C and B above it to whoever has M1. Q sees M1 below C,
    // but not M2 and M3, which Q was never given.
    ASSERT_TRUE(LiMa::UpdateByProcess(u"C"_s, u"M1"_s, false, error));
    ASSERT_TRUE(Line::AccessGrantToProcesses(u"C"_s, u"M1"_s, &error));
    EXPECT_EQ(seen(), u"B C M1 TOP A"_s) << "and no other machine of the line";
    EXPECT_EQ(linked(u"z9pema"_s, u"P"_s), u"M1"_s) << "who works in the line";
    // One from nothing.
    program().device.CurrentDeviceId = u"D3"_s;
    ASSERT_TRUE(DeLi::AddHere(u"A"_s) && DeMa::AddHere(u"M1"_s));
    EXPECT_EQ(linked(u"z9deli"_s, u"D3"_s) + linked(u"z9dema"_s, u"D3"_s), u"AM1"_s);
}

// A terminal for one machine doesn't lead to pages without any.
TEST_F(AssignmentsTest, AreasWhoseMachinesNobodySeesThereAreLeftOut) {
    // Q may use every area and machine, but the terminal D1 has just M1. So what is missing below
    // is missing because of the terminal.
    database().run(u"INSERT INTO z9line (Id) VALUES ('NEW');INSERT INTO z9lili VALUES ('*','NEW');"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) SELECT 'Q',Id FROM z9line;"
                   "INSERT INTO z9pema SELECT 'Q',Id FROM z9mach;"
                   "INSERT INTO z9deli SELECT 'D1',Id FROM z9line;INSERT INTO z9dema VALUES ('D1','M1')"_s);
    // Signs in somebody with the given roles but looks as Q at D1. The ids are sorted, as their
    // order doesn't matter here.
    const auto areas = [](qint64 roles) {
        Pers person;
        person.Roles = roles;
        SetCurrentPerson(person);
        QStringList ids;
        const VisiblePlant plant({}, false, u"Q"_s, u"D1"_s);
        for (const VisiblePlant::Entry &entry : plant.entries())
            ids << entry.id;
        ids.sort();
        return ids.join(u' ');
    };
    // C drops out because D1 has neither M2 nor M3, while A is kept by M1.
    EXPECT_EQ(areas(0), u"A NEW"_s) << "also without any machine yet";
    EXPECT_EQ(areas(qint64(1) << Pers::Administrator), u"A C NEW"_s) << "who fills them";
    // One machine of C at the terminal is enough to bring C back for everybody.
    database().run(u"INSERT INTO z9dema VALUES ('D1','M3')"_s);
    EXPECT_EQ(areas(0), u"A C NEW"_s);
}

TEST_F(AssignmentsTest, AnAreaMovesWithAllThatIsInIt) {
    // 'R' and 'r' are the same person to the database, which compares ids without case, but not to
    // a comparison of strings in the program.
    database().run(u"DELETE FROM z9lili;INSERT INTO z9lili VALUES ('*','A'),('A','B'),('B','C');"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('P','B'),('Q','A'),('R','A'),('r','B')"_s);
    QString error;
    // Puts B, with C in it, among what the people of A have. Q gets B and C with M2 and M3. P, who
    // had B, gets A above it, but no machines.
    ASSERT_TRUE(ShareAreas(u"A"_s, {u"B"_s}, &error)) << error.toStdString();
    const auto all = [](const QString &id) {
        return linked(u"z9peli"_s, id) + u'|' + linked(u"z9pema"_s, id);
    };
    EXPECT_EQ(all(u"P"_s), u"A B|"_s);
    EXPECT_EQ(all(u"Q"_s), u"A B C|M2 M3"_s);
    // The row written as 'r' keeps its id in the text of linked(), hence "A R B" after toUpper().
    // There is no C and no machine, as B was already chosen for R.
    EXPECT_EQ(all(u"R"_s).toUpper(), u"A R B|"_s) << "somebody has chosen what the person has there";
}

TEST_F(AssignmentsTest, FiltersNameIdsOrAll) {
    using namespace modGUI_Uti;
    // An empty filter and the word ALL in either case give every id; an area narrows the machines
    // to its own, here M2 and M3 of C.
    EXPECT_EQ(ResolveIdFilter(FilterLines, {}, {}), u"A,B,C"_s);
    EXPECT_EQ(ResolveIdFilter(FilterMachines, {}, u"ALL"_s), u"M1,M2,M3"_s);
    EXPECT_EQ(ResolveIdFilter(FilterMachines, u"C"_s, u"all"_s), u"M2,M3"_s);
    // An id that doesn't exist is passed on as it is and not replaced by all.
    EXPECT_EQ(ResolveIdFilter(FilterLines, {}, u"X"_s), u"X"_s);
    // Naming all the areas counts as "All" in any order. For an empty filter the last argument
    // decides between no caption and "All".
    EXPECT_EQ(IdFilterCaption(FilterLines, {}, u"C,A,B"_s, false), u"All"_s);
    EXPECT_EQ(IdFilterCaption(FilterLines, {}, u"A"_s, false), u"A"_s);
    EXPECT_EQ(IdFilterCaption(FilterLines, {}, {}, false), QString());
    EXPECT_EQ(IdFilterCaption(FilterLines, {}, {}, true), u"All"_s);
}

// Areas with their machines for terminals and persons, and filters by them.
#include "data/area/assignments.h"
#include "core/system/ProgramState.h"
#include "data/area/idFilters.h"
#include "data/people/Pers.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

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
        person.Roles = qint64(1) << Pers::SuperAdministrator;
        SetCurrentPerson(person);
    }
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
    using modMain::AssignedTo;
    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Devices, {}, {u"D1"_s, u"D2"_s}, u"A"_s));
    EXPECT_EQ(linked(u"z9deli"_s, u"D1"_s) + u'|' + linked(u"z9dema"_s, u"D2"_s), u"A B|M1 M2"_s);
    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Devices, {u"D1"_s, u"D2"_s}, {u"D1"_s, u"D2"_s}, u"C"_s));

    // M2 stays: area C has it, too.
    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Devices, {u"D1"_s, u"D2"_s}, {u"D2"_s}, u"A"_s));
    EXPECT_EQ(linked(u"z9deli"_s, u"D1"_s) + u'|' + linked(u"z9dema"_s, u"D1"_s), u"C|M2 M3"_s);
    EXPECT_EQ(linked(u"z9dema"_s, u"D2"_s), u"M1 M2 M3"_s);

    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Persons, {}, {u"Q"_s}, u"C"_s));
    EXPECT_EQ(linked(u"z9peli"_s, u"Q"_s) + u'|' + linked(u"z9pema"_s, u"Q"_s), u"C|M2 M3"_s);
    EXPECT_TRUE(SaveDeviceLines(AssignedTo::Persons, {u"Q"_s}, {}, u"C"_s));
    EXPECT_EQ(linked(u"z9peli"_s, u"Q"_s) + u'|' + linked(u"z9pema"_s, u"Q"_s), u"|"_s);
}

TEST_F(AssignmentsTest, FiltersNameIdsOrAll) {
    using namespace modGUI_Uti;
    EXPECT_EQ(ResolveIdFilter(FilterLines, {}, {}), u"A,B,C"_s);
    EXPECT_EQ(ResolveIdFilter(FilterMachines, {}, u"ALL"_s), u"M1,M2,M3"_s);
    EXPECT_EQ(ResolveIdFilter(FilterMachines, u"C"_s, u"all"_s), u"M2,M3"_s);
    EXPECT_EQ(ResolveIdFilter(FilterLines, {}, u"X"_s), u"X"_s);
    EXPECT_EQ(IdFilterCaption(FilterLines, {}, u"C,A,B"_s, false), u"All"_s);
    EXPECT_EQ(IdFilterCaption(FilterLines, {}, u"A"_s, false), u"A"_s);
    EXPECT_EQ(IdFilterCaption(FilterLines, {}, {}, false), QString());
    EXPECT_EQ(IdFilterCaption(FilterLines, {}, {}, true), u"All"_s);
}

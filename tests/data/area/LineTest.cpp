/*
 * Runs areas through the database: saving and deleting them, the formula over their members, text
 * and JSON, colours, lists for a person and the OEE. Each test starts from the small plant that
 * the fixture writes, changes it with plain SQL and then asks Line, LineSet, MachSet or Oees.
 * Rights are part of nearly every answer, so become() sets who is signed in and the z9peli and
 * z9pema rows say what that person may see. The lists are kept in caches which outlive a test and
 * are therefore cleared at the start.
 */
#include "data/area/Line.h"

#include "comm/JsonBag.h"
#include "core/common/modCommon.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/area/DeLi.h"
#include "data/area/LiLi.h"
#include "data/area/LineSet.h"
#include "data/area/peli.h"
#include "data/listCaches.h"
#include "data/machine/MachSet.h"
#include "data/machine/Tius.h"
#include "data/machine/indicators.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "platform/regional.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

// Areas of the tests: TOP holds A and B, which hold machines; P may use them all.
class LineTest : public DatabaseTest {
protected:
    // The caches go first: ids such as A and M1 return in every test, and an answer kept from an
    // earlier one would look right.
    LineTest() {
        modMain::ClearAreaListCache();
        modMain::ClearMachineListCache();
        peli::ForgetOwnRoles();
        VarnecPDB::ForgetAllLookups();
        program().device.CurrentDeviceId = u"T1"_s;
        become(u"P"_s);
        // B is archived, M2 comes before M1 by its `Order`, and M3 has another ProcessType than
        // the rest. Several tests depend on just these differences.
        database().run(
            u"INSERT INTO z9line (Id,`Desc`,eType,Archived) VALUES ('A','Hall',0,0),('B','Yard',0,1),"
            "('TOP','Plant',1,0);INSERT INTO z9lili VALUES ('*','TOP'),('TOP','A'),('TOP','B');"
            "INSERT INTO z9mach (Id,`Order`,`Desc`,ProcessType) VALUES ('M1',2,'One',0),('M2',1,'A-B-C',0),"
            "('M3',3,'',1);INSERT INTO z9lima VALUES ('A','M1',1),('A','M3',0),('B','M2',0);"
            "INSERT INTO z9pema SELECT 'P',Id FROM z9mach;"
            "INSERT INTO z9peli (Id_Pers,Id_Line) SELECT 'P',Id FROM z9line"_s);
    }
    // Turns the listed roles into bits. Without a list the person has no role and depends on the
    // links in the database.
    static void become(const QString &id, std::initializer_list<int> roles = {}) {
        Pers person;
        person.Id = id;
        for (const int role : roles)
            person.Roles |= qint64(1) << role;
        SetCurrentPerson(person);
    }
    // Tabs and line ends become single spaces, so a result of several rows reads as one line, and
    // empty columns leave no trace.
    static QString ask(const QString &question) { return database().run(question).simplified(); }
    static QString idsOf(const QList<Line> &lines) {
        QStringList ids;
        for (const Line &line : lines)
            ids << line.Id;
        return ids.join(u' ');
    }
    // Goes through the rights of the person signed in, so it fails for an area which that person
    // may not see.
    static Line read(const QString &id) {
        Line line;
        EXPECT_TRUE(line.LoadRecord(id));
        return line;
    }
};

TEST_F(LineTest, ComesWithMembersRightsAndRows) {
    // Q and the terminal T2 are linked to NEW before it exists. Insert has to find them and give
    // them the machines of the area, too.
    database().run(u"INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('Q','NEW');"
                   "INSERT INTO z9deli VALUES ('T2','NEW')"_s);
    Line line;
    line.Id = u"NEW"_s;
    line.Desc = u"a|b"_s;
    line.Elements = u"M1, M2"_s;
    line.Represent = u"M2"_s;
    line.Y3 = 0.1F;
    QString error;
    ASSERT_TRUE(line.Insert(error));
    EXPECT_TRUE(line.LoadRecord(u"NEW"_s)) << "who works on a machine in it";
    line = read(u"NEW"_s);
    // The members come back by the `Order` of the machines, M2 before M1, and without the space
    // that was typed.
    EXPECT_EQ(line.Elements, u"M2,M1"_s);
    EXPECT_EQ(line.Represent, u"M2"_s);
    // The bar separates the arguments of messages, so it can't stay in a text.
    EXPECT_EQ(line.Desc, u"a b"_s);
    // Exactly equal, not nearly: a float must survive the way through the database.
    EXPECT_EQ(line.Y3, 0.1F);
    EXPECT_EQ(ask(u"SELECT Id_Mach FROM z9pema WHERE Id_Pers='Q'"_s), u"M1 M2"_s);
    EXPECT_EQ(ask(u"SELECT Id_Mach FROM z9dema WHERE Id_Devi='T2'"_s), u"M1 M2"_s);
    // The join finds NEW just if Insert has made both companion rows, in z9lins and in z9oeel.
    EXPECT_EQ(ask(u"SELECT l.Id_Line FROM z9lins l JOIN z9oeel o ON o.Id=l.Id_Line"_s), u"NEW"_s);

    line.Id = u"NEW2"_s;
    // One unusable member id makes the whole Insert fail. The description is still "a b" from the
    // record read above, so an empty answer below means that no row was left behind.
    line.Elements = u"M1,M|2"_s;
    EXPECT_FALSE(line.Insert(error));
    EXPECT_FALSE(error.isEmpty());
    EXPECT_EQ(Line::GetDescById(u"NEW2"_s), QString());

    line.Id = u"NEW"_s;
    line.Scheduled = 1;
    // The # comes back as %23, while the rest of the address is unchanged.
    line.DriverIP = u"http://x/#1"_s;
    EXPECT_TRUE(line.Update());
    line.Alg = QString(2100, u'1');
    EXPECT_FALSE(line.Update(&error)); // too long for a message
    // Read again to see that the first Update was kept and the refused one did no harm.
    line = read(u"NEW"_s);
    EXPECT_EQ(line.Scheduled, 1);
    EXPECT_EQ(line.DriverIP, u"http://x/%231"_s);
    Line::UpdateType(u"NEW"_s, 1);
    EXPECT_EQ(Line::GetTypeById(u"NEW"_s), 1);
    EXPECT_EQ(Line::GetTypeById(u"none"_s), 0);

    // The same name a second time replaces the value: one row with blue, not two.
    EXPECT_TRUE(line.CreateField(3, u"Colour"_s, u"red"_s));
    EXPECT_TRUE(line.CreateField(3, u"Colour"_s, u"blue"_s));
    EXPECT_EQ(ask(u"SELECT Id2,`Order`,Var,`Desc`,`Values`,FType,Mandat,MaxLength FROM z9prof"_s),
              u"NEW 3 Colour Colour blue 4 2 255"_s);
}

TEST_F(LineTest, GoesWithAllThatRefersToIt) {
    // All counts in one row, so that a single comparison shows whether anything is gone. A is
    // counted in z9lili on either side, as a member and as a holder.
    const QString everything = u"SELECT (SELECT COUNT(*) FROM z9lima WHERE Id_Line='A'),"
                               "(SELECT COUNT(*) FROM z9peli WHERE Id_Line='A'),"
                               "(SELECT COUNT(*) FROM z9lili WHERE 'A' IN (Id_Line1,Id_Line2)),"
                               "(SELECT COUNT(*) FROM z9lins),(SELECT COUNT(*) FROM z9oeel),"
                               "(SELECT COUNT(*) FROM z9deli),(SELECT COUNT(*) FROM z9line)"_s;
    // Gives A a row in each of the tables, and in z9lili both TOP above it and X below it.
    database().run(u"INSERT INTO z9lins (Id_Line) VALUES ('A');INSERT INTO z9oeel (Id) VALUES ('A');"
                   "INSERT INTO z9deli VALUES ('T1','A');INSERT INTO z9lili VALUES ('A','X');"
                   "INSERT INTO z9prof (Id,Id2) VALUES ('F1','A')"_s);
    useTexts();
    QString error;
    ShownMessages messages;
    // Makes the deletion fail at two different tables. Wherever it stops, what was deleted until
    // then has to come back, so the counts must be the same after both rounds.
    for (const QString &table : {u"z9line"_s, u"z9oeel"_s}) {
        // The trigger raises an error of its own for every row about to be deleted, which makes
        // the statement fail.
        database().run(
            u"CREATE TRIGGER keep BEFORE DELETE ON %1 FOR EACH ROW SIGNAL SQLSTATE '45000'"_s.arg(table));
        EXPECT_FALSE(Line::Delete(u"A"_s, error));
        database().run(u"DROP TRIGGER keep"_s);
        EXPECT_FALSE(error.isEmpty());
        EXPECT_EQ(ask(everything), u"2 1 2 1 1 1 3"_s);
    }
    // Both failures fill error, but just one of them is also shown as a message.
    EXPECT_EQ(messages.texts, QStringList(u"The change could not be saved. Update: Areas"_s));
    EXPECT_TRUE(Line::Delete(u"A"_s, error));
    // Of the three areas B and TOP remain, and nothing refers to A any longer.
    EXPECT_EQ(ask(everything), u"0 0 0 0 0 0 2"_s);
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9prof"_s), u"0"_s);
}

TEST_F(LineTest, KnowsItsMembers) {
    // Gives what the new text has beyond the old list, in the order of the text. C, which has
    // gone, isn't mentioned.
    EXPECT_EQ(Line::AddedElements({u"A"_s, u"C"_s}, u"D,A,B"_s), u"D,B"_s);
    EXPECT_EQ(Line::AddedElements({u"A"_s}, {}), QString());

    // Starts with the other value, so that Member below must have been set by the call.
    Line::Reference kind = Line::Order;
    QString text;
    // TOP has members and an order, and the members are what is reported. A has machines but no
    // areas below it, so its order 4711 is found.
    database().run(u"DELETE FROM z9peli WHERE Id_Line IN ('A','B');"
                   "INSERT INTO z9sche (Id,OrderId,Id_Line) VALUES ('1','4711','A'),('2','','TOP')"_s);
    EXPECT_TRUE(Line::CheckIfInRel(u"TOP"_s, kind, text)); // also by areas that this person doesn't see
    EXPECT_EQ(kind, Line::Member);
    EXPECT_EQ(text, u"A"_s);
    EXPECT_TRUE(Line::CheckIfInRel(u"A"_s, kind, text));
    EXPECT_EQ(kind, Line::Order);
    EXPECT_EQ(text, u"4711"_s);
    // B holds M2, so a machine alone is no reason to report the area as used.
    EXPECT_FALSE(Line::CheckIfInRel(u"B"_s, kind, text));

    EXPECT_TRUE(Line::AlgAndeTypeUpdateByLines(u"TOP"_s, {}));
    // The formula of an area of areas adds up the quoted ids of its members.
    EXPECT_EQ(ask(u"SELECT Alg FROM z9line WHERE Id='TOP'"_s), u"\"A\"+\"B\""_s);
    EXPECT_FALSE(Line::AlgAndeTypeUpdateByProcesses(u"A"_s, {u"M1"_s})); // no longer this person's
    EXPECT_TRUE(peli::Create(u"P"_s, u"A,B"_s));
    EXPECT_TRUE(Line::AlgAndeTypeUpdateByProcesses(u"A"_s, {u"M1"_s}));
    EXPECT_EQ(read(u"A"_s).Alg, u"\"M1\""_s); // M3 is not productive
    // This formula isn't the one that would have been built from the members, so it stays, and the
    // call still succeeds.
    database().run(u"UPDATE z9line SET Alg='(\"M1\"+\"M2\")/2' WHERE Id='A'"_s);
    EXPECT_TRUE(Line::AlgAndeTypeUpdateByProcesses(u"A"_s, {u"M1"_s}));
    EXPECT_EQ(read(u"A"_s).Alg, u"(\"M1\"+\"M2\")/2"_s) << "somebody has typed it";
    database().run(u"UPDATE z9line SET Alg='\"M1\"' WHERE Id='A'"_s);
    // No machine is productive now. The call reports that and leaves the old formula instead of
    // writing an empty one.
    database().run(u"UPDATE z9mach SET ProcessType=1"_s);
    EXPECT_FALSE(Line::AlgAndeTypeUpdateByProcesses(u"A"_s, {u"M1"_s}));
    EXPECT_EQ(read(u"A"_s).Alg, u"\"M1\""_s);
    // With no former machines given, the formula is built anew whatever it held. M3 is part of it
    // this time, as its ProcessType is now 0.
    database().run(u"UPDATE z9mach SET ProcessType=0;UPDATE z9line SET Alg='\"M9\"' WHERE Id='A'"_s);
    EXPECT_TRUE(Line::AlgAndeTypeUpdateByProcesses(u"A"_s, {}));
    EXPECT_EQ(read(u"A"_s).Alg, u"\"M1\"+\"M3\""_s) << "M9 was there before the area was empty";

    const QList<Mach> machines = read(u"A"_s).GetMachs();
    ASSERT_EQ(machines.size(), 2);
    EXPECT_EQ(machines[0].Id, u"M1"_s);
    // Just direct machines count; those of A and B aren't collected for TOP.
    EXPECT_TRUE(read(u"TOP"_s).GetMachs().isEmpty());
}

TEST_F(LineTest, TravelsAsTextAndJson) {
    Line line = read(u"A"_s);
    // 0.1 has no exact float, so a careless conversion would show as a longer number in the text.
    line.G7 = 0.1F;
    line.OEE.OEE3Q = 0.98F;
    line.State.Pro_Col = 2;
    line.Graphic.Id_Line = u"A"_s;
    line.Graphic.GrLi = {{u"A-M1"_s, u"A"_s, 0, 4, u"\"x\""_s, u"0.1,0.2"_s, true}};
    const QStringList texts = line.ToStr().split(u'\t');
    // The text has no names, so the position alone tells what a field is. A field put in the
    // middle would shift all behind it.
    ASSERT_EQ(texts.size(), 29);
    EXPECT_EQ(texts.mid(0, 6), QStringList({u"A"_s, u"Hall"_s, u"0"_s, u"M1,M3"_s, QString(), u"0"_s}));
    // Two fields in one comparison: 0.1 from G7, and M1 as the last field.
    EXPECT_EQ(texts[20] + texts.last(), u"0.1M1"_s);

    const QString json = line.ExportToJSON();
    JsonBag document;
    document.setJSON(json);
    ASSERT_EQ(document.Count(), 33);
    EXPECT_EQ(document.Name(4).toString(), u"elements"_s);
    // The state is a JSON text inside a string and not a nested object.
    EXPECT_TRUE(document.Item("state").toString().startsWith(u"{\"Id\":\"\",\"Video\":\"\""));
    Line copy;
    copy.ImportFromJSON(json);
    // Exporting the copy must give the same text, which covers all that the JSON holds without
    // naming each field.
    EXPECT_EQ(copy.ExportToJSON(), json);
    // Represent isn't carried by the JSON, so it stays empty in the copy.
    EXPECT_EQ(copy.Represent, QString());
    ASSERT_EQ(copy.Graphic.GrLi.size(), 1);
    EXPECT_TRUE(copy.Graphic.GrLi[0].TextMiddleShow);

    // Import changes what the text names and leaves the rest: Desc remains, and an empty state or
    // a graphic without usable content doesn't wipe out what was there.
    copy.ImportFromJSON(uR"({"id":"X","width":99999,"state":"{}","graphic":"{\"\":\"[]\"}"})"_s);
    EXPECT_EQ(copy.Id, u"X"_s);
    EXPECT_EQ(copy.Desc, u"Hall"_s);
    EXPECT_EQ(copy.State.Pro_Col, 2);
    EXPECT_EQ(copy.Graphic.GrLi.size(), 1);
}

TEST_F(LineTest, ColoursTheStatesOfItsMachines) {
    // TOP is also entered as its own member, which must not send the colouring round in circles. B
    // is taken out of the archive so that M2 counts.
    database().run(u"INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0),('IDL',1),('DEP',2),('BRK',3),('UNS',4),"
                   "('FAI',3);INSERT INTO z9lili VALUES ('TOP','TOP');"
                   "INSERT INTO z9macs (Id) VALUES ('M1'),('M2'),('M3');UPDATE z9line SET Archived=0"_s);
    // The states have a ranking. UNS beside PRO changes nothing, DEP outweighs PRO, IDL outweighs
    // DEP, and BRK outweighs them all. BRK and FAI share the TUType 3 but give red and white, so
    // the type alone doesn't decide. In the fourth case A is light orange through M3, while TOP
    // turns yellow through M2 in B.
    struct {
        const char *m1;
        const char *m3;
        const char *m2;
        int area; // A: M1 and M3
        int top;  // and M2 in B
    } const cases[] = {
        {"", "", "", modCommon::GREY_MID, modCommon::GREY_MID},
        {"PRO", "UNS", "", modCommon::GREEN, modCommon::GREEN},
        {"PRO", "DEP", "PRO", modCommon::LIGHT_ORANGE, modCommon::LIGHT_ORANGE},
        {"PRO", "DEP", "IDL", modCommon::LIGHT_ORANGE, modCommon::YELLOW},
        {"BRK", "PRO", "IDL", modCommon::RED, modCommon::RED},
        {"FAI", "PRO", "IDL", modCommon::WHITE, modCommon::WHITE},
    };
    for (const auto &c : cases) {
        database().run(
            u"UPDATE z9macs SET Id_TU=CASE Id WHEN 'M1' THEN '%1' WHEN 'M3' THEN '%2' ELSE '%3' END"_s.arg(
                QLatin1String(c.m1), QLatin1String(c.m3), QLatin1String(c.m2)));
        // The checks below rely on A coming before TOP.
        QList<Line> lines = LineSet::LoadByIds({u"A"_s, u"TOP"_s}, false, false);
        Line::ColorLines(lines, 0, 0);
        EXPECT_EQ(lines[0].VisColor, modCommon::GetThemeColor(0, c.area)) << c.m1 << c.m3;
        EXPECT_EQ(lines[1].VisColor, modCommon::GetThemeColor(0, c.top)) << c.m1 << c.m3 << c.m2;
        EXPECT_EQ(lines[1].VisLabel, u"TOP-Plant"_s);
    }

    // Nobody finds there what was archived.
    database().run(
        u"UPDATE z9macs SET Id_TU=IF(Id='M2','BRK','PRO');UPDATE z9line SET Archived=1 WHERE Id='B'"_s);
    // M2 in B has BRK, which would make TOP red if the archived area still counted.
    QList<Line> top = LineSet::LoadByIds({u"TOP"_s}, false, false);
    Line::ColorLines(top, 0, 0);
    EXPECT_EQ(top[0].VisColor, modCommon::GetThemeColor(0, modCommon::GREEN));
    database().run(u"UPDATE z9line SET Archived=0"_s);

    // An area that works on orders: a machine counts while its order is the area's.
    database().run(u"UPDATE z9macs SET Id_TU='PRO';INSERT INTO z9sche (Id,MachDate,Status,Id_Line) VALUES "
                   "('1','M120240101000000',2,'A'),('2','M320240101000000',2,'B'),"
                   "('3','M220240101000000',1,'B')"_s);
    // M1 has an order of A with Status 2, so its PRO makes the area green. M3 is in A too, but its
    // order belongs to B.
    Line line = read(u"A"_s);
    line.Scheduled = 1;
    line.LineColorView(0, 0);
    EXPECT_EQ(line.VisColor, modCommon::GetThemeColor(0, modCommon::GREEN));
    // B stays grey although M2 has PRO: its order is B's but has Status 1, and the order of B with
    // Status 2 is on M3, which isn't in B.
    line = read(u"B"_s);
    line.Scheduled = 1;
    line.LineColorView(0, 0);
    EXPECT_EQ(line.VisColor, modCommon::GetThemeColor(0, modCommon::GREY_MID));
}

TEST_F(LineTest, ColoursItsFigures) {
    // Kind 0 is measured against Y0=50 and G0=90, kind 1 against Y3=10 and G3=20. The bounds of
    // 100 between them would give other colours if they were taken by mistake.
    database().run(
        u"UPDATE z9line SET Y0=50,G0=90,Y1=100,G1=100,Y2=100,G2=100,Y3=10,G3=20 WHERE Id='A';"
        "INSERT INTO z9oeel "
        "(Id,OEE0TT,OEE0A,OEE0O,OEE0P,OEE0Q,OEE1TT,OEE1A,OEE1P,OEE1Q,OEE3TT,OEE3A,OEE3P,OEE3Q) VALUES "
        "('A',9,0.9,0.15,1,1,9,0.6,1,1,9,0.8991,1,1)"_s);
    // Period 1 has 0.9*1*1=90%, which reaches the bound and is green; 60% lies between 50 and 90
    // and is yellow. Period 3 has no time recorded, so it is N/A and not 0%. In period 4, 89.91%
    // would round to "90%<90%", so both figures get a decimal. Kind 1 in period 2 has time but no
    // value, which does count as 0% and gives red.
    struct {
        int period;
        int kind;
        int role;
        QString label;
    } const cases[] = {
        {1, 0, modCommon::GREEN, u":\r\n90%>=90%"_s},
        {2, 0, modCommon::YELLOW, u":\r\n60%<90%"_s},
        {1, 1, modCommon::YELLOW, u":\r\n15%<20%"_s},
        {2, 1, modCommon::RED, u":\r\n0%<20%"_s},
        {3, 0, modCommon::GREY_MID, u":\r\nN/A<90%"_s},
        {7, 0, modCommon::GREY_MID, u":\r\nN/A<90%"_s},
        {4, 0, modCommon::YELLOW, u":\r\n89.9%<90.0%"_s},
        {-1, 0, modCommon::WHITE, QString()},
        {1, 2, modCommon::WHITE, QString()}, // costs
    };
    // The area is read anew for each case, so no colour or label is left from the one before.
    for (const auto &c : cases) {
        Line line = read(u"A"_s);
        line.LineColorView(c.period, c.kind);
        EXPECT_EQ(line.VisColor, modCommon::GetThemeColor(0, c.role)) << c.period << c.kind;
        EXPECT_EQ(line.VisLabel, u"A-Hall"_s + c.label);
    }
}

TEST_F(LineTest, ListsAreas) {
    EXPECT_EQ(LineSet::LoadIds(false), QStringList({u"A"_s, u"B"_s, u"TOP"_s}));
    EXPECT_EQ(LineSet::Load({}, true, true).size(), 1);
    EXPECT_EQ(LineSet::Load({}, false, true).size(), 2);
    // Q has no link to any area, so there is nothing to load.
    EXPECT_EQ(LineSet::Load(u"Q"_s, false, false).size(), 0);
    database().run(u"INSERT INTO z9oeel (Id,OEE0TT) VALUES ('TOP',5);"
                   "INSERT INTO z9lins (Id_Line,Video) VALUES ('TOP','v')"_s);
    // Unknown ids are left out without an error, and the order of the result isn't that of the
    // request.
    const QList<Line> lines = LineSet::LoadByIds({u"TOP"_s, u"none"_s, u"A"_s}, true, true);
    ASSERT_EQ(idsOf(lines), u"A TOP"_s);
    EXPECT_EQ(lines[1].Elements, u"A,B"_s);
    EXPECT_EQ(lines[1].OEE.OEE0TT, 5);
    EXPECT_EQ(lines[1].State.Video, u"v"_s);
    // An empty list means no areas and not all of them.
    EXPECT_TRUE(LineSet::LoadByIds({}, true, true).isEmpty());

    become(u"Q"_s, {Pers::SuperAdministrator});
    // Even the highest role sees no area without a link; just the call with true disregards the
    // links.
    EXPECT_TRUE(LineSet::LoadIds(false).isEmpty());
    EXPECT_EQ(LineSet::LoadIds(true).size(), 3);
    Line line;
    EXPECT_FALSE(line.LoadRecord(u"A"_s)); // no role lifts that
}

// However many areas and machines, also in a state that is gone: the number of questions stays the same.
TEST_F(LineTest, LoadsALargePlantInAFewQueries) {
    // L1 to L30 are areas of areas, and each is held by the next one, with L30 in L1, so they form
    // a circle of 30. The 500 machines are spread over L31 to L300. 'GONE' has no row in z9tius,
    // and looking for it must not cost a question per machine.
    database().run(u"INSERT INTO z9line (Id,eType) SELECT CONCAT('L',seq),seq<=30 FROM seq_1_to_300;"
                   "INSERT INTO z9lili SELECT CONCAT('L',1+seq%30),CONCAT('L',seq) FROM seq_1_to_300;"
                   "INSERT INTO z9mach (Id) SELECT CONCAT('N',seq) FROM seq_1_to_500;"
                   "INSERT INTO z9macs (Id,Id_TU) SELECT Id,'GONE' FROM z9mach;"
                   "INSERT INTO z9lima SELECT CONCAT('L',31+seq%270),CONCAT('N',seq),0 FROM seq_1_to_500;"
                   "INSERT INTO z9pema SELECT 'P',Id FROM z9mach WHERE Id LIKE 'N%';"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) SELECT 'P',Id FROM z9line WHERE Id LIKE 'L%'"_s);
    // The server counts the SELECTs of this connection. SHOW STATUS isn't one of them, so asking
    // doesn't change the count.
    const auto questions = [] {
        return edb().ConRead()->query(u"SHOW SESSION STATUS LIKE 'Com_select'"_s)->text(0, 1).toInt();
    };
    const int before = questions();
    QList<Line> lines = LineSet::LoadByIds(LineSet::LoadIds(false), true, true);
    Line::ColorLines(lines, 0, 0);
    EXPECT_EQ(lines.size(), 303);
    // 303 questions about roles, which have to be answered from what was read once.
    for (const Line &line : lines)
        modMain::UserHasLineRole(Pers::Administrator, line.Id);
    // The bound covers loading, colouring and the roles together. A single query inside a loop
    // over areas would exceed it at once.
    EXPECT_LE(questions() - before, 12);
}

TEST_F(LineTest, OffersAreasToAPerson) {
    program().link.connected = true; // changes are told
    QString message;
    // message is shared by all calls, so the check after the failing one reads what that call has
    // left there.
    const auto offered = [&](const QString &line, const LineSet::Allowed &allowed = {},
                             bool refresh = false) {
        return idsOf(LineSet::LoadFiltered(line, refresh, message, allowed));
    };
    // Without an area the list starts at the top, with one it shows what is directly below.
    EXPECT_EQ(offered({}), u"TOP"_s);
    EXPECT_EQ(offered(u"TOP"_s), u"A B"_s);
    // Whole ids count, and what is in no common list narrows nothing.
    EXPECT_EQ(offered(u"TOP"_s, {.userLines = u"XA,B"_s, .deviceLines = u"XA,B"_s}), u"B"_s);
    EXPECT_EQ(offered(u"TOP"_s, {.userLines = u"A"_s, .deviceLines = u"B"_s}), u"A B"_s);
    // B is offered for its machine: M2 is the one that both machine lists name.
    EXPECT_EQ(offered(u"TOP"_s, {u"X"_s, u"M2"_s, u"X"_s, u"M2,M1"_s}), u"B"_s);
    EXPECT_EQ(idsOf(LineSet::ViewLoadLines({{}, u"M2"_s, {}, u"M2"_s})), u"B"_s);
    become(u"P"_s, {Pers::Supervisor});
    // For a supervisor the person's own list is enough. For the person without roles above, the
    // same two lists had nothing in common and narrowed nothing.
    EXPECT_EQ(offered(u"TOP"_s, {.userLines = u"A"_s, .deviceLines = u"B"_s}), u"A"_s);
    EXPECT_EQ(idsOf(LineSet::ViewLoadLines({.userLines = u"A,TOP"_s})), u"A TOP"_s);
    become(u"P"_s, {Pers::SuperAdministrator});
    EXPECT_EQ(offered(u"TOP"_s, {.userLines = u"A"_s}), u"A B"_s);

    // Kept until it is asked anew, for each person; no answer is not kept.
    become(u"P"_s);
    // Changes the table without the cache being told, so the next answer still has B.
    database().changeUnheard(u"DELETE FROM z9lili WHERE Id_Line2='B'"_s);
    EXPECT_EQ(offered(u"TOP"_s), u"A B"_s);
    edb().setBolOnlyOffline(true);
    // The refresh can't reach the database and gives an empty list with an error text. That must
    // not be kept as the answer: the next call asks again without being told to and finds just A.
    EXPECT_EQ(offered(u"TOP"_s, {}, true), QString());
    EXPECT_TRUE(message.startsWith(u"Error in LoadFiltered_Internal: "_s)) << message.toStdString();
    edb().setBolOnlyOffline(false);
    EXPECT_EQ(offered(u"TOP"_s), u"A"_s);
    become(u"Q"_s);
    // Q has no areas, so an answer kept for P must not turn up here.
    EXPECT_EQ(offered(u"TOP"_s), QString());

    // Nothing at the top: what stands below no other area of one's own.
    database().run(u"INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('Q','A'),('Q','B');"
                   "INSERT INTO z9lili VALUES ('A','B')"_s);
    // Q doesn't have TOP, so A takes its place at the top. B is left out because it now hangs
    // below A.
    EXPECT_EQ(offered({}), u"A"_s);
    modMain::ClearAreaListCache({});
    database().run(u"DELETE FROM z9lili"_s);
    EXPECT_EQ(offered({}), u"A B"_s);
}

TEST_F(LineTest, ComputesTheOeeOfAnArea) {
    // The decimal comma is for display; the formula and the figures from the database have to be
    // computed the same with it.
    localform::setDecimalSymbol(u","_s);
    database().run(u"UPDATE z9line SET Alg='(\"M1\"+\"M3\")/2' WHERE Id='A';"
                   "INSERT INTO z9oees (Id,OEE0A,OEE0P,OEE0Q,OEE0O,OEELastUpdate) VALUES "
                   "('M1',0.9,1.05,0.98,0.8,'20240101100000'),('M3',0.5,1,1,1,'')"_s);
    // M1 has 0.9*1.05*0.98=92.61% and M3 has 50%, so the formula gives (92.61+50)/2=71.305.
    EXPECT_NEAR(Oees::Lines(u"A"_s, 0, Oees::OEE), 71.305, 1e-4);
    database().run(u"DELETE FROM z9pema WHERE Id_Mach='M3'"_s);
    // Here OEE0O takes the place of OEE0A: M1 has 0.8*1.05*0.98=82.32% and M3 100%, together
    // 91.16. M3 counts although P has just lost it.
    EXPECT_NEAR(Oees::Lines(u"A"_s, 0, Oees::OperativeOEE), 91.16, 1e-4); // all of the area's machines
    EXPECT_EQ(Oees::Lines(u"B"_s, 0, Oees::OEE), 0);                      // no formula

    useTexts();
    EXPECT_EQ(Oees::GetData(u"M1"_s, 0, 0, u"20240101060000"_s).value, u"92,6"_s);
    // The figures were last updated at 10:00. Asked from 06:00 on they count, from 11:00 on they
    // are too old and give 0.
    EXPECT_EQ(Oees::GetData(u"M1"_s, 0, 0, u"20240101110000"_s).value, u"0,0"_s);
    EXPECT_TRUE(Oees::GetData(u"M1"_s, 0, 0, {}).info.endsWith(u": 01/01/2024 10:00:00"_s));
    EXPECT_TRUE(Oees::GetData(u"none"_s, 1, 0, {}).info.endsWith(u": No data"_s));
    // The symbol is a setting for the whole process and would change how later tests write
    // numbers.
    localform::setDecimalSymbol({});
}

TEST_F(LineTest, OffersMachinesForAChoice) {
    // Both the person and the terminal allow all three machines, so neither narrows the choice.
    program().person.Processes = u"M1,M2,M3"_s;
    program().device.Processes = u"M1,M2,M3"_s;
    database().run(u"INSERT INTO z9macs (Id,PN) VALUES ('M1','4711');INSERT INTO z9lima VALUES ('A','M2',0);"
                   "INSERT INTO z9oees (Id,OEE0TT) VALUES ('M1',5)"_s);
    const MachSet::Assignment choice = MachSet::LoadForAssignment(u"A"_s, true);
    // The three lists belong together by position, sorted by the `Order` of the machines. A
    // machine without a description or an order has an empty entry, as leaving it out would shift
    // the others.
    EXPECT_EQ(choice.ids, QStringList({u"M2"_s, u"M1"_s, u"M3"_s}));
    EXPECT_EQ(choice.descriptions, QStringList({u"A-B-C"_s, u"One"_s, QString()}));
    EXPECT_EQ(choice.orders, QStringList({QString(), u"4711"_s, QString()}));
    // Without orders the list is still as long as the ids.
    EXPECT_EQ(MachSet::LoadForAssignment(u"A"_s, false).orders,
              QStringList({QString(), QString(), QString()}));

    // M1 is asked for twice but comes once, and second, as M2 precedes it by `Order`.
    const QList<Mach> machines = MachSet::LoadByIds({u"M1"_s, u"M2"_s, u"M1"_s}, true, false);
    ASSERT_EQ(machines.size(), 2);
    EXPECT_EQ(machines[1].OEE.OEE0TT, 5);
    // M1 has a row with 4711 in z9macs, but the state wasn't asked for and stays empty.
    EXPECT_EQ(machines[1].State.PN, QString());
}

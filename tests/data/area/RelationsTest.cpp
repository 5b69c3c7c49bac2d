// Who and what belongs together: areas, machines, persons and terminals.
#include "core/system/ProgramState.h"
#include "data/area/DeLi.h"
#include "data/area/DeMa.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

// Each test starts with P as the current person. The machines' Order runs M2, M1, M10, and the
// expected lists follow it. Relation classes may narrow their results to the current person, while
// ask() reads the tables directly.
class RelationsTest : public DatabaseTest {
protected:
    RelationsTest() {
        peli::ForgetOwnRoles();
        database().run(u"INSERT INTO z9mach (Id,`Order`,`Desc`) VALUES ('M1',2,'One'),('M2',1,'Two'),"
                       "('M10',3,'Ten');INSERT INTO z9line (Id) VALUES ('A'),('B'),('C')"_s);
        become(u"P"_s);
    }
    // The role is a bit number: 12 gives 1 << 12, and a negative one means no roles. The shift is
    // done in 64 bits, so a number from 31 up doesn't overflow an int.
    static void become(const QString &id, int role = -1, const QString &machine = {}) {
        Pers person;
        person.Id = id;
        person.Id_Proc = machine;
        person.Roles = role < 0 ? 0 : qint64(1) << role;
        SetCurrentPerson(person);
    }
    // Tabs and line ends become single spaces, so two rows of two columns read as one line.
    static QString ask(const QString &question) { return database().run(question).simplified(); }
};

// P is assigned to A and C but not to B. Load() filters the children by this, whereas LoadParent()
// filters by the area asked about: C yields both parents, B itself yields none. AllChildren() and
// AllParents() don't look at the person.
TEST_F(RelationsTest, AreasStandBelowAreas) {
    database().run(u"INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('P','A'),('P','C')"_s);
    EXPECT_TRUE(LiLi::Update(u"*"_s, u"A, B"_s, false));
    EXPECT_TRUE(LiLi::Update(u"A"_s, u"B,C"_s, false));
    EXPECT_TRUE(LiLi::Create(u"B"_s, u"C"_s));
    EXPECT_EQ(LiLi::Load(u"*"_s), QStringList(u"A"_s)); // not assigned to B
    EXPECT_EQ(LiLi::AllChildren(u"*"_s), QStringList({u"A"_s, u"B"_s}));
    EXPECT_EQ(LiLi::LoadParent(u"C"_s), QStringList({u"A"_s, u"B"_s}));
    EXPECT_EQ(LiLi::LoadParent(u"A"_s), QStringList(u"*"_s));
    EXPECT_EQ(LiLi::LoadParent(u"B"_s), QStringList());
    EXPECT_EQ(LiLi::AllParents(u"B"_s), QStringList({u"*"_s, u"A"_s}));
    become(u"S"_s, Pers::SuperAdministrator);
    EXPECT_EQ(LiLi::Load(u"*"_s), QStringList({u"A"_s, u"B"_s}));
    // S has no row in z9peli, and for LoadParent() the role doesn't make up for that.
    EXPECT_EQ(LiLi::LoadParent(u"A"_s), QStringList());

    // To another parent; the others below "*" stay there.
    EXPECT_TRUE(LiLi::Update(u"*"_s, u"C"_s, true));
    EXPECT_EQ(LiLi::AllParents(u"C"_s), QStringList(u"*"_s));
    EXPECT_EQ(LiLi::AllChildren(u"*"_s).size(), 3);
    // With false the row that has A as the parent survives; with true it goes as well.
    EXPECT_TRUE(LiLi::DeleteByLine(u"A"_s, false));
    EXPECT_EQ(LiLi::AllChildren(u"A"_s), QStringList(u"B"_s));
    EXPECT_TRUE(LiLi::DeleteByLine(u"A"_s, true));
    EXPECT_TRUE(LiLi::Update(u"*"_s, {}, false));
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9lili"_s), u"0"_s);

    QString error;
    EXPECT_TRUE(LiLi::Update(u"A"_s, u"B"_s, false));
    // One bad entry refuses the whole list: C is not added, and B is not removed.
    EXPECT_FALSE(LiLi::Update(u"A"_s, u"C,x|y"_s, false, &error));
    EXPECT_FALSE(error.isEmpty());
    EXPECT_EQ(LiLi::AllChildren(u"A"_s), QStringList(u"B"_s));
}

TEST_F(RelationsTest, AMachineRepresentsOneArea) {
    useTexts();
    database().run(u"INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('P','M1'),('P','M2');"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('P','B')"_s);
    QString message;
    QString represent = u"kept"_s;
    // Blanks around the ids are dropped. P has no relation to M10, so Load() leaves it out and
    // doesn't touch the output argument either.
    EXPECT_TRUE(LiMa::UpdateByArea(u"B"_s, u"M1, M2 ,M10"_s, u"M10"_s, false, message));
    EXPECT_EQ(LiMa::Load(u"B"_s, false, represent), QStringList({u"M2"_s, u"M1"_s}));
    EXPECT_EQ(represent, u"kept"_s); // hidden from this person
    EXPECT_TRUE(LiMa::UpdateByArea(u"B"_s, u"M1,M2"_s, u"M1"_s, true, message));
    EXPECT_EQ(LiMa::Load(u"B"_s, true, represent), QStringList({u"M2\tTwo"_s, u"M1\tOne"_s}));
    EXPECT_EQ(represent, u"M1\tOne"_s);

    // The rule holds in both directions: a machine represents at most one area, and an area has at
    // most one representing machine. Repeating the existing pair, B and M1, is accepted.
    const QString representsB = u"Machine M1 already represents area B."_s;
    EXPECT_FALSE(LiMa::UpdateByArea(u"C"_s, u"M1"_s, u"M1"_s, false, message));
    EXPECT_EQ(message, representsB);
    EXPECT_FALSE(LiMa::Create(u"B"_s, u"M10"_s, true, message));
    EXPECT_EQ(message, u"Area B is already represented by machine M1."_s);
    EXPECT_FALSE(LiMa::UpdateOne(u" C "_s, u" M1 "_s, true, message));
    EXPECT_EQ(message, representsB);
    EXPECT_TRUE(LiMa::UpdateOne(u"B"_s, u"M1"_s, true, message));
    EXPECT_TRUE(LiMa::Create(u"C"_s, u"M2"_s, false, message));
    // M2 is in B and C by now, but P is assigned only to B. Nothing follows the hyphen because the
    // areas were inserted without a description.
    EXPECT_EQ(LiMa::MachineGetLines(u"M2"_s), QStringList(u"B"_s));
    EXPECT_EQ(LiMa::MachineGetLineAndDesc(u"M2"_s), u"B-"_s);
    EXPECT_TRUE(LiMa::UpdateByProcess(u"A"_s, u"M2"_s, false, message));
    EXPECT_EQ(ask(u"SELECT Id_Line FROM z9lima WHERE Id_Mach='M2'"_s), u"A"_s);

    // One match in the list is enough, whatever the case of its letters. P passes through his
    // relation to the machine, as z9peli gives him only B. Q has none and passes only when the
    // first argument is true; an empty list fails even then.
    EXPECT_TRUE(LiMa::MachineBelongsToLine(false, u"M2"_s, u"c,a"_s));
    EXPECT_FALSE(LiMa::MachineBelongsToLine(true, u"M2"_s, {}));
    become(u"Q"_s);
    EXPECT_FALSE(LiMa::MachineBelongsToLine(false, u"M2"_s, u"A"_s));
    EXPECT_TRUE(LiMa::MachineBelongsToLine(true, u"M2"_s, u"A"_s));
}

TEST_F(RelationsTest, PersonsWorkOnMachines) {
    // An empty Expire means no end, and Q ran out in 2000. LoadByProc() therefore skips Q, but
    // RelationExists() doesn't look at the date.
    database().run(
        u"INSERT INTO z9pers (Id,Expire) VALUES ('P',''),('Q','20000101000000'),('R','29990101000000');"
        "INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('A','M1'),('B','M2')"_s);
    EXPECT_TRUE(PeMa::Create(u"P,Q,R"_s, u"M1,GONE"_s));
    EXPECT_TRUE(PeMa::Create({}, u"M1"_s));
    EXPECT_EQ(PeMa::LoadByProc(u"M1"_s), QStringList({u"P"_s, u"R"_s}));
    EXPECT_TRUE(PeMa::RelationExists(u"Q"_s, u"M1"_s));
    EXPECT_FALSE(PeMa::RelationExists(u"Q"_s, u"GONE"_s));
    // Their own machines are what is asked for.
    EXPECT_TRUE(PeMa::Update(u"P"_s, u"A"_s, {}));
    EXPECT_EQ(PeMa::Load(u"P"_s), QStringList(u"M1"_s));
    // An empty person succeeds without deleting P's row, which the final query still finds. All
    // machines of a person have to be asked for with "*".
    EXPECT_TRUE(PeMa::DeleteByPers({}, u"*"_s));
    EXPECT_TRUE(PeMa::DeleteByPers(u"Q"_s, u"*"_s));
    EXPECT_TRUE(PeMa::DeleteByMach(u"GONE"_s));
    EXPECT_TRUE(PeMa::Update(u"R"_s, {}, {}));
    EXPECT_EQ(ask(u"SELECT Id_Pers,Id_Mach FROM z9pema"_s), u"P M1"_s);
}

TEST_F(RelationsTest, PersonsHoldRolesInAreas) {
    database().run(u"INSERT INTO z9pers (Id,Id_Proc) VALUES ('P','M1'),('Q','M1');"
                   "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('P','M1')"_s);
    become(u"P"_s, -1, u"M1"_s);
    EXPECT_TRUE(peli::Create(u"P,Q"_s, u"A,B,C"_s));
    // Asked before the roles are granted, so that an outdated answer kept in memory would show
    // when the question is repeated.
    EXPECT_FALSE(modMain::UserHasLineRole(12, u"A"_s));
    // A contains B, which contains A.
    EXPECT_TRUE(LiLi::Create(u"A"_s, u"B"_s));
    EXPECT_TRUE(LiLi::Create(u"B"_s, u"A"_s));
    // 1 << 12 | 1 << 16 is 4096 + 65536 = 69632. The roles pass from A down to B, and the walk has
    // to end in spite of the circle. C is not part of it and keeps 0.
    EXPECT_TRUE(peli::UpdateRoles(u"P"_s, u"A"_s, 0, 1 << 12 | 1 << 16));
    EXPECT_FALSE(peli::UpdateRoles(u"P"_s, {}, 0, 1));
    EXPECT_EQ(ask(u"SELECT Id_Line,Roles FROM z9peli WHERE Roles<>0"_s), u"A 69632 B 69632"_s);
    EXPECT_TRUE(modMain::UserHasLineRole(12, u"a"_s));
    EXPECT_FALSE(modMain::UserHasLineRole(12, u"C"_s));
    EXPECT_FALSE(modMain::UserHasLineRole(12, {}));

    // P sees Q in A, where he now holds roles, but not in C, where he sees only himself.
    EXPECT_EQ(peli::LoadIdPersByLine(u"A"_s), QStringList({u"P"_s, u"Q"_s})); // administers it
    EXPECT_EQ(peli::LoadIdPersByLine(u"C"_s), QStringList(u"P"_s));
    EXPECT_EQ(peli::LoadLineByPers(u"Q"_s), QStringList());
    EXPECT_EQ(peli::LoadByPers(u"P"_s).size(), 3);
    EXPECT_EQ(peli::LoadIdPersByLine({}), QStringList());
    peli relation;
    relation.Roles = 5;
    EXPECT_FALSE(relation.LoadLineRolesForPersId(u"P"_s, u"X"_s));
    EXPECT_EQ(relation.Roles, 5);

    // Who has the relation keeps the roles in it.
    EXPECT_TRUE(peli::Create(u"P"_s, u"a,B"_s));
    EXPECT_FALSE(edb().query(u"SELECT Nothing"_s)); // an earlier failure
    // The result has to come from this update, not from the error just left on the connection. C
    // is dropped, while A and B keep their rows and roles, even with A written in lower case.
    EXPECT_TRUE(peli::UpdateLines(u"P"_s, u"a,B"_s));
    EXPECT_TRUE(relation.LoadLineRolesForPersId(u"P"_s, u"A"_s));
    EXPECT_EQ(relation.Roles, 69632);
    EXPECT_EQ(peli::LoadLineByPers(u"P"_s), QStringList({u"A"_s, u"B"_s}));
    EXPECT_TRUE(peli::UpdateLines(u"Q"_s, {})); // hidden relations are never deleted
    EXPECT_EQ(peli::LinesByPerson(u"Q"_s).value(u"Q"_s).size(), 3);
    EXPECT_TRUE(peli::Delete(u"*"_s, u"B"_s));
    EXPECT_FALSE(modMain::UserHasLineRole(12, u"B"_s));
    EXPECT_TRUE(peli::Delete(u"*"_s, u"*"_s));
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9peli"_s), u"0"_s);
}

TEST_F(RelationsTest, TerminalsServeAreasAndMachines) {
    database().run(u"INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('P','A'),('P','B');"
                   "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('P','M1'),('P','M2');"
                   "INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('B','M2')"_s);
    EXPECT_TRUE(DeLi::Create(u"T1,T2"_s, u"C"_s));
    EXPECT_TRUE(DeLi::Create({}, u"C"_s));
    // No areas given means those of the current person: A and B replace C.
    EXPECT_TRUE(DeLi::Update(u"T1"_s, {}, false));
    EXPECT_EQ(DeLi::LoadLines(u"T1"_s), QStringList({u"A"_s, u"B"_s}));
    // With true T1 takes C away from T2 and keeps its own A and B.
    EXPECT_TRUE(DeLi::Update(u"T1"_s, u"C"_s, true));
    EXPECT_EQ(DeLi::LoadByLine(u"C"_s), QStringList(u"T1"_s));
    EXPECT_EQ(DeLi::LoadLines(u"T1"_s).size(), 3);
    EXPECT_TRUE(DeLi::Update(u"T2"_s, {}, true)); // nothing to take over
    EXPECT_TRUE(DeLi::UpdateLines(u"T1"_s, u"A,C"_s));
    EXPECT_EQ(DeLi::LinesByDevice(), (QHash<QString, QStringList>{{u"T1"_s, {u"A"_s, u"C"_s}}}));
    EXPECT_TRUE(DeLi::Delete({}, u"A"_s));
    EXPECT_TRUE(DeLi::DeleteByLine(u"A"_s));
    EXPECT_TRUE(DeLi::Delete(u"T1"_s, u"*"_s));
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9deli"_s), u"0"_s);

    // With areas and machines both empty, T1 gets P's own machines, M1 and M2. Area B gives T2 the
    // machine in it, M2.
    EXPECT_TRUE(DeMa::Update(u"T1"_s, {}, {}, false));
    EXPECT_TRUE(DeMa::Update(u"T2"_s, u"B"_s, {}, false));
    EXPECT_EQ(DeMa::GetDevices(u"M2"_s), QStringList({u"T1"_s, u"T2"_s}));
    EXPECT_TRUE(DeMa::Update(u"T1"_s, {}, u"M2"_s, true));
    EXPECT_EQ(DeMa::GetDevices(u"M2"_s), QStringList(u"T1"_s));

    // Without an answer nothing is replaced by nothing.
    edb().setBolOnlyOffline(true);
    // P's own machines can't be asked for offline. Taking that for an empty list would wipe T1's
    // machines, so the update fails and both are still there afterwards.
    EXPECT_FALSE(DeMa::Update(u"T1"_s, {}, {}, false));
    edb().setBolOnlyOffline(false);
    EXPECT_EQ(DeMa::Load(u"T1"_s), QStringList({u"M1"_s, u"M2"_s}));
}

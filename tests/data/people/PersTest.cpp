/*
 * Checks how persons are stored, changed and deleted, whom they may see, how the computer's
 * account logs them on and who has to validate a change. Most tests write short descriptions of
 * persons straight into the tables with addPersons, call Pers and then read back either the object
 * or the raw rows. Ids, codes and passwords are derived from one another, so a result shows whose
 * data it holds. Changes that concern the central station are also checked by the messages waiting
 * for it, which must appear only when the database has accepted the change.
 */
#include "data/people/Pers.h"
#include "core/system/CSHA256.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/SystemInfo.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

class PersTest : public DatabaseTest {
protected:
    PersTest() { program().device.CurrentDeviceId = u"T1"_s; }

    // Each: id, roles, own machine ("-" for none), end of the account.
    static void addPersons(const QStringList &persons) {
        // "GONE 1 M1 20010101000000" gives role set 1, own machine M1, an account that ended in
        // 2001, code cGONE and password pGONE. value(3) yields an empty text where no end is
        // given; f[3] would reach past the list.
        for (const QString &person : persons) {
            const QStringList f = person.split(u' ');
            database().run(u"INSERT INTO z9pers (Id,Roles,Id_Proc,Expire,Name,Code,Pass) VALUES "
                           "('%1',%2,'%3','%4','Name','c%1','p%1')"_s.arg(
                               f[0], f[1], f[2] == u"-" ? QString() : f[2], f.value(3)));
        }
    }
    static Pers person(const QString &id) {
        Pers found;
        // A failed load is reported here but doesn't stop the test, which goes on with whatever
        // the object holds.
        EXPECT_TRUE(found.LoadById(id));
        return found;
    }
    static QString ask(const QString &question) { return database().run(question).simplified(); }
    // Turns role numbers into the stored set: {0, 12} gives 1 + 4096 = 4097. The shift is done in
    // 64 bits because roles such as 41 don't fit into an int.
    static qint64 bits(std::initializer_list<int> roles) {
        qint64 set = 0;
        for (const int role : roles)
            set |= qint64(1) << role;
        return set;
    }
};

TEST_F(PersTest, AdministratorsComeAndGoWithAllThatBelongsToThem) {
    // The order runs against the names, so the machines given as "M1,M2" must be read back as
    // "M2,M1".
    database().run(u"INSERT INTO z9mach (Id,`Order`) VALUES ('M2',1),('M1',2)"_s);
    Pers added;
    added.Id = u"P7"_s;
    added.Name = u"Ana|x"_s;
    added.Roles = bits({0, 12, 41});
    added.Pass = CSHA256::SHA256(u"secret"_s);
    added.MaxTime = 1.5F;
    added.ScheduleAtStart = 2;
    ASSERT_TRUE(added.Insert(u"A1"_s, u"M1,M2"_s, u"secret"_s, false));
    const Pers read = person(u"P7"_s);
    EXPECT_EQ(read.Roles, added.Roles);
    EXPECT_EQ(read.MaxTime, 1.5F);
    EXPECT_EQ(read.ScheduleAtStart, 2);
    EXPECT_EQ(read.Lines, u"A1"_s);
    EXPECT_EQ(read.Processes, u"M2,M1"_s);
    EXPECT_EQ(ask(u"SELECT Id FROM z9gamp"_s), u"P7"_s);
    const QStringList told = messagesToCentral();
    // Stops the test unless there is exactly one message, since the next lines index into the
    // list.
    ASSERT_EQ(told.size(), 1);
    // The bar separates the fields of a message, so the one in the name "Ana|x" has to arrive as a
    // space.
    EXPECT_TRUE(told[0].startsWith(u"[A4]|P7|"_s) && told[0].endsWith(u"|Ana x|||-99999"_s));
    EXPECT_FALSE(told[0].contains(u"secret"_s));

    EXPECT_TRUE(Pers::Delete(u"P7"_s));
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9pers,z9gamp,z9peli,z9pema"_s), u"0"_s);
    EXPECT_EQ(messagesToCentral().last(), u"[A3]|P7"_s);
}

TEST_F(PersTest, ARefusedChangeLeavesEverythingAsItWas) {
    addPersons({u"P1 1 -"_s});
    database().run(u"INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('P1','A1')"_s);
    // Makes the database refuse to delete the person. The area must then still be there and the
    // central station must not have been told.
    database().run(u"CREATE TRIGGER keep BEFORE DELETE ON z9pers FOR EACH ROW SIGNAL SQLSTATE '45000'"_s);
    EXPECT_FALSE(Pers::Delete(u"P1"_s));
    database().run(u"DROP TRIGGER keep"_s);
    EXPECT_EQ(person(u"P1"_s).Lines, u"A1"_s);
    EXPECT_TRUE(messagesToCentral().isEmpty()) << "the station still knows the person";

    Pers bad;
    // An id with the separator of the messages is refused, and the caller gets a reason.
    bad.Id = u"P|2"_s;
    QString error;
    EXPECT_FALSE(bad.Insert({}, {}, {}, false, &error));
    EXPECT_FALSE(error.isEmpty());

    Pers again;
    again.Id = u"P1"_s;
    // The last argument decides about an id that exists: with false the insert fails and area A1
    // stays, with true the person is replaced and has A2.
    EXPECT_FALSE(again.Insert(u"A2"_s, {}, {}, false));
    EXPECT_EQ(person(u"P1"_s).Lines, u"A1"_s);
    EXPECT_TRUE(again.Insert(u"A2"_s, {}, {}, true));
    EXPECT_EQ(person(u"P1"_s).Lines, u"A2"_s);
}

TEST_F(PersTest, AnEditKeepsWhatIsNotGiven) {
    addPersons({u"P1 5 M1"_s});
    database().run(
        u"UPDATE z9pers SET SSO='s',ScheduleAtStart=2;"
        "INSERT INTO z9pefp VALUES ('P1','b'),('P1','a'),('P10','c');INSERT INTO z9pefa VALUES ('P1','d')"_s);
    Pers edited = person(u"P1"_s);
    // The fields come back sorted, though b was stored first, and those of P10 must not slip in
    // with those of P1.
    EXPECT_EQ(edited.Fields_Production + u'-' + edited.Fields_Autocontrol, u"a|b-d"_s);
    Pers typed;
    typed.Name = u"New"_s;
    // Only the name is set in typed. Password, roles and SSO stay as they were, while
    // ScheduleAtStart is taken over from typed and so drops from 2 to 0.
    edited.FillRecord(typed, false);
    ASSERT_TRUE(edited.UpdateRecord());
    const Pers read = person(u"P1"_s);
    EXPECT_EQ(read.Name, u"New"_s);
    EXPECT_EQ(read.Pass, u"pP1"_s);
    EXPECT_EQ(read.Roles, 5);
    EXPECT_EQ(read.SSO, u"s"_s);
    EXPECT_EQ(read.ScheduleAtStart, 0);
    EXPECT_TRUE(Pers::UpdatePassOnLine(u"P1"_s, u"new"_s));
    EXPECT_EQ(person(u"P1"_s).Pass, u"new"_s);
    QString error;
    // The quotes in this password must be stored as plain characters; unescaped, they would end
    // the text within the statement.
    EXPECT_TRUE(Pers::UpdatePassOnLineWithNewConnection(*edb().ConWrite(), u"P1"_s, u"x' OR '1"_s, &error));
    EXPECT_EQ(person(u"P1"_s).Pass, u"x' OR '1"_s);
}

TEST_F(PersTest, WhoBelongsToAMachineSeesThePersonsOfTheirMachines) {
    // Role set 4096 is bit 12, which makes BOSS the administrator. OPER and GONE share the own
    // machine M1 with BOSS, and ALL has none.
    addPersons(
        {u"ALL 1 -"_s, u"BOSS 4096 M1"_s, u"OPER 1 M1"_s, u"OTHER 1 M2"_s, u"GONE 1 M1 20010101000000"_s});
    database().run(u"INSERT INTO z9pema VALUES ('OPER','M1'),('OTHER','M1')"_s);
    // Both see all five: BOSS as administrator in spite of having an own machine, ALL because no
    // machine binds them.
    EXPECT_EQ(person(u"BOSS"_s).LoadId().size(), 5);
    EXPECT_EQ(person(u"ALL"_s).LoadId().size(), 5);
    const Pers oper = person(u"OPER"_s);
    // What counts is the own machine of the others. OTHER is left out although z9pema links them
    // to M1, and so is ALL.
    EXPECT_EQ(oper.LoadId(), QStringList({u"BOSS"_s, u"GONE"_s, u"OPER"_s}));
    EXPECT_EQ(oper.LoadId_ByRole(Pers::Administrator), QStringList(u"BOSS"_s));
    // With true, those whose account has ended are dropped, here GONE.
    EXPECT_EQ(oper.LoadId_NameAndLastName(true), QStringList({u"BOSS-Name"_s, u"OPER-Name"_s}));
    EXPECT_EQ(oper.CheckUserProcessRelation(u"M2"_s), QStringList());
    // The list is changed in place, and an id that isn't found stays as it is.
    QStringList ids{u"BOSS"_s, u"nobody"_s};
    oper.AddNameAndLastNameToList(ids);
    EXPECT_EQ(ids, QStringList({u"BOSS-Name"_s, u"nobody"_s}));

    // Asked for by id, a person is found even if the lists of OPER leave them out. The columns are
    // joined by tabs.
    EXPECT_EQ(oper.Load(u"OTHER"_s, u"Id,Code"_s), QStringList(u"OTHER\tcOTHER"_s));
    // The rows are BOSS, GONE and OPER in this order, so rows[1] is GONE. Password and end of the
    // account are known by position, 14 and 18, and a column put in before them would shift both.
    const QStringList rows = oper.Load();
    ASSERT_EQ(rows.size(), 3);
    const QStringList fields = rows[1].split(u'\t');
    ASSERT_EQ(fields.size(), 33);
    EXPECT_EQ(fields[18], u"20010101000000"_s);
    EXPECT_EQ(fields[14], u"pGONE"_s);

    database().run(u"UPDATE z9pers SET Roles=1<<14 WHERE Id IN ('GONE','OPER')"_s);
    EXPECT_EQ(oper.SPCGetResp(), u"OPER"_s) << "who has left reads no comments";
}

TEST_F(PersTest, TheAccountOfTheComputerLogsOnWhoIsActive) {
    const QString digest = CSHA256::SHA256(systemInfo().GetCurrentUserSid());
    // P1 has left and P0 has no role at all, so of the three only P2 can be logged on, even when
    // all of them carry the same digest.
    addPersons({u"P1 1 - 20010101000000"_s, u"P2 1 -"_s, u"P0 0 -"_s});
    EXPECT_EQ(Pers::SSOLogin(), QString());
    database().run(u"UPDATE z9pers SET SSO='%1'"_s.arg(digest));
    EXPECT_EQ(Pers::SSOLogin(), u"P2"_s);
    database().run(u"UPDATE z9pers SET Expire='20010101000000'"_s);
    EXPECT_EQ(Pers::SSOLogin(), QString());
    EXPECT_FALSE(Pers().LoadById(u"Pá"_s));
    database().run(u"RENAME TABLE z9peli TO away"_s);
    EXPECT_FALSE(Pers().LoadById(u"P2"_s)) << "without areas the person would be bound to none";
    database().run(u"RENAME TABLE away TO z9peli"_s);
}

TEST_F(PersTest, OffersThoseWhoWorkInTheAreas) {
    // 4294967296 is bit 32. SUPER has neither an area nor a valid account and must still be
    // offered when super administrators are asked for.
    addPersons({u"GONE 1 - 20010101000000"_s, u"HERE 1 M1"_s, u"NOROLE 2 -"_s, u"OTHER 1 -"_s,
                u"SUPER 4294967296 - 20010101000000"_s});
    // Each of the others fails for one reason: GONE has left, NOROLE has bit 1 instead of bit 0,
    // and OTHER works in A2 only.
    database().run(u"INSERT INTO z9peli (Id_Pers,Id_Line) VALUES "
                   "('GONE','A1'),('HERE','A1'),('NOROLE','A1'),('OTHER','A2')"_s);
    SetCurrentPerson(person(u"HERE"_s)); // whose rights must not count
    const auto offered = [](bool addSuperAdmins) {
        QStringList ids;
        for (const auto &candidate : Pers::LoadByLines({u"A1"_s, u"A3"_s}, addSuperAdmins))
            ids << candidate.id + u' ' + candidate.code + u' ' + candidate.pass;
        return ids;
    };
    EXPECT_EQ(offered(false), QStringList(u"HERE cHERE pHERE"_s));
    EXPECT_EQ(offered(true), QStringList({u"HERE cHERE pHERE"_s, u"SUPER cSUPER pSUPER"_s}));
    EXPECT_EQ(Pers::LoadIdPass().size(), 2);
}

TEST_F(PersTest, FindsWhoMustValidateAChange) {
    addPersons({u"P1 0 M1"_s, u"P2 0 M1"_s, u"P3 0 -"_s, u"P4 0 -"_s, u"P5 0 -"_s, u"P6 0 -"_s,
                u"GONE 0 M1 20010101000000"_s});
    // P1 and P3 answer for the machine, P4 and P5 belong to area A1 with 4 and 1, and P6 answers
    // for the shift. P1 is the one who asks, and must not be found.
    database().run(u"INSERT INTO z9mach (Id,Resps) VALUES ('M1','P1,P3');"
                   "INSERT INTO z9peli VALUES ('P4','A1',4),('P5','A1',1);"
                   "INSERT INTO z9shif VALUES ('S','','00:00','00:00','P6')"_s);
    const auto found = [](const QString &line = u"A1"_s) {
        QStringList persons;
        const bool any = Pers::ResponsiblesActive(u"M1"_s, line, u"P1"_s, 2, persons);
        EXPECT_EQ(any, !persons.isEmpty());
        return persons.join(u',');
    };
    // The search goes from group to group and stops at the first that has somebody: own machine,
    // persons named at the machine, area, shift. Each update below empties the group just found,
    // so the next one answers. In the area P4 is found with 4, but not P5, whose 1 is below the 2
    // asked for.
    EXPECT_EQ(found(), u"P2"_s);
    database().run(u"UPDATE z9pers SET Id_Proc='' WHERE Id='P2'"_s);
    EXPECT_EQ(found(), u"P3"_s);
    database().run(u"DELETE FROM z9pers WHERE Id='P3'"_s);
    EXPECT_EQ(found(), u"P4"_s);
    EXPECT_EQ(found({}), u"P6"_s) << "a machine without a team: the shift's";
    database().run(u"UPDATE z9pers SET Expire='20010101000000' WHERE Id='P6'"_s);
    EXPECT_EQ(found({}), QString());
}

TEST_F(PersTest, WhoRecordsMayHaveToClockIn) {
    EXPECT_FALSE(Pers::CheckIfUserMustBeIn(u"M1"_s, u"P1"_s, 0));
    // Nobody has clocked in here, so the option alone turns the answer, and the role of supervisor
    // turns it back.
    program().options->ForceInOut = 1;
    EXPECT_TRUE(Pers::CheckIfUserMustBeIn(u"M1"_s, u"P1"_s, 0));
    EXPECT_FALSE(Pers::CheckIfUserMustBeIn(u"M1"_s, u"P1"_s, bits({Pers::Supervisor})));
}

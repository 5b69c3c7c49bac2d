/*
 * Checks what changes when somebody logs on or off: the state kept for the person, remembered
 * values of the company, the binding to the computer's account and the web session.
 * ChangeSessionPerson is the way in throughout. An empty id logs off, a new id replaces whoever
 * was there, and the id of the person already logged on reads their record anew. The tests compare
 * the program's state with the rows and the notes that the change leaves in the database.
 */
#include "data/people/session.h"
#include "comm/typedNames.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/machine/Tius.h"
#include "data/order/productTypes.h"
#include "data/people/Pers.h"
#include "data/people/logOn.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

class SessionTest : public DatabaseTest {
protected:
    SessionTest() {
        program().device.CurrentDeviceId = u"PRESS1"_s;
        database().run(
            u"INSERT INTO z9pers (Id,Roles,Tooltips,Id_Proc) VALUES ('P1',3,1,'M1'),('P2',0,0,'')"_s);
        database().run(u"INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('P1','A1');"
                       "INSERT INTO z9line (Id) VALUES ('A1'),('A2')"_s);
    }
    ~SessionTest() override { VarnekUti::sessionWindows = {}; }
    // Only the ends are trimmed, so the line breaks between the notes remain and each note can be
    // compared by itself.
    static QString notes() {
        return database().run(u"SELECT Subject FROM z9regi WHERE Level=2 ORDER BY Id"_s).trimmed();
    }
};

TEST_F(SessionTest, NothingOfAPersonIsLeftForTheNext) {
    int shown = 0;
    bool quit = false;
    // Counts real logons. Reading P1 anew must not add to it, so the count ends at 2, for P1 and
    // P2.
    VarnekUti::sessionWindows.loggedOn = [&] { ++shown; };
    VarnekUti::sessionWindows.quit = [&] { quit = true; };
    EXPECT_FALSE(VarnekUti::ChangeSessionPerson(u"nobody"_s, u"x"_s));
    EXPECT_EQ(notes(), QString());

    EXPECT_TRUE(VarnekUti::ChangeSessionPerson(u"P1"_s, u"secret"_s));
    // A reference, so the expectations below see each later change of the state.
    const PersonState &state = program().person;
    EXPECT_EQ(state.Roles, 3);
    EXPECT_TRUE(state.Tooltips);
    EXPECT_EQ(state.SessionPassword, u"secret"_s);
    EXPECT_FALSE(CurrentPerson().CanSeeAllResources());
    EXPECT_EQ(modGUI_Uti::UserLineIds(), QStringList(u"A1"_s));
    // Set by hand so that its removal at log-off can be seen.
    program().person.SessionHash = u"hash"_s;

    database().run(u"UPDATE z9pers SET Roles=7"_s);
    // Without a password the one typed earlier is kept, while roles come from the database again:
    // 3 has become 7.
    EXPECT_TRUE(VarnekUti::ChangeSessionPerson(u"P1"_s, {}));
    EXPECT_EQ(state.Roles, 7) << "read anew";
    EXPECT_EQ(state.Lines, u"A1"_s);
    EXPECT_EQ(state.SessionPassword, u"secret"_s);

    // P1 is logged off and the program asked to quit, but P2 isn't logged on, although the call
    // succeeds. Nobody's data may be left.
    EXPECT_TRUE(VarnekUti::ChangeSessionPerson(u"P2"_s, u"other"_s, {.quitAfterLogOff = true}));
    EXPECT_TRUE(quit);
    EXPECT_EQ(state.Id + state.Lines + state.SessionPassword + state.SessionHash, QString());
    EXPECT_EQ(state.Roles, 0);
    EXPECT_EQ(CurrentPerson().Id, QString());
    EXPECT_TRUE(VarnekUti::ChangeSessionPerson(u"P2"_s, u"other"_s));
    EXPECT_EQ(shown, 2);
    EXPECT_EQ(notes(), u"P1 logs on PRESS1\nP1 exits from PRESS1\nP2 logs on PRESS1"_s);
}

// Who logs on next may work for another company, where the same ids mean other things.
TEST_F(SessionTest, NothingOfACompanyIsLeftForTheNext) {
    database().run(u"INSERT INTO z9mach (Id,`Desc`) VALUES ('M1','A');"
                   "INSERT INTO z9tius (Id,Desc_en) VALUES ('RUN','A');"
                   "INSERT INTO z9prod (Id,ProdType) VALUES ('X',1)"_s);
    // Joins a field of a machine, a description and a product type, so "AA1" shows all three
    // answers in one text.
    const auto known = [] {
        return VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id=M1"_s, u"Desc"_s) +
               Tius::GetDescription(u"RUN"_s) + QString::number(modMain::GetProdType(u"X"_s));
    };
    EXPECT_EQ(known(), u"AA1"_s);
    // Changes the rows behind the program's back. After the change of person the new values must
    // be read, not those looked up before.
    database().run(
        u"UPDATE z9mach SET `Desc`='B';UPDATE z9tius SET Desc_en='B';UPDATE z9prod SET ProdType=2"_s);
    EXPECT_TRUE(VarnekUti::ChangeSessionPerson(u"P2"_s, u"x"_s));
    EXPECT_EQ(known(), u"BB2"_s);
}

TEST_F(SessionTest, AnAccountBelongsToWhoWasBoundLast) {
    const auto bound = [] { return database().run(u"SELECT Id FROM z9pers WHERE SSO<>''"_s).simplified(); };
    for (const QString &person : {u"P1"_s, u"P2"_s}) {
        ASSERT_TRUE(VarnekUti::ChangeSessionPerson(person, u"x"_s));
        modGUI_Uti::UpdatePersonSSO(true);
        // Exactly one person may come back. In the second round P2 takes the binding over, and P1
        // must have lost it.
        EXPECT_EQ(bound(), person);
        ASSERT_TRUE(VarnekUti::ChangeSessionPerson({}, {}));
    }
    // Nobody is logged on any more, so the binding has to be found by the account and not by the
    // person.
    modGUI_Uti::DetachPersonSSO(true);
    EXPECT_EQ(bound(), QString());
}

TEST_F(SessionTest, FindsTheWebSession) {
    // The other one is the console's, whose user has the same name.
    database().run(u"INSERT INTO z9sess VALUES ('account-1','P''1'),('h1','P''1')"_s);
    // The quote is doubled in the SQL text only; the person is called P'1. Both rows carry this
    // name, and the one that doesn't belong to the console has to be chosen.
    EXPECT_EQ(VarnekUti::GetSessionHash(u"P'1"_s), u"h1"_s);
    EXPECT_EQ(VarnekUti::GetSessionHash(u"P1"_s), QString());
}

// With a badge, or a password that has changed since.
TEST_F(SessionTest, WhoHasNoPasswordGetsAWebSession) {
    QString error;
    // The stored password is a digest, so the typed one counts as known when its digest matches.
    database().run(u"UPDATE z9pers SET Pass=SHA2('present',256)"_s);
    ASSERT_TRUE(VarnekUti::ChangeSessionPerson(u"P1"_s, u"present"_s));
    EXPECT_TRUE(modGUI_Uti::IsPasswordKnown());
    ASSERT_TRUE(VarnekUti::ChangeSessionPerson({}, {}));
    // The first round has no password, the second an outdated one. A session must open all the
    // same, and comparing all rows with one hash shows that the second round leaves no older
    // session behind.
    for (const QString &password : {QString(), u"former"_s}) {
        ASSERT_TRUE(VarnekUti::ChangeSessionPerson(u"P1"_s, password));
        EXPECT_TRUE(modGUI_Uti::OpenUserApiSession(error)) << error.toStdString();
        EXPECT_EQ(database().run(u"SELECT Hash FROM z9sess WHERE Id_Pers='P1'"_s).trimmed(),
                  program().person.SessionHash);
        ASSERT_TRUE(VarnekUti::ChangeSessionPerson({}, {}));
    }
}

TEST_F(SessionTest, NamesHaveNoCharactersOfTheProtocol) {
    // Besides separators, a digit in front and the name CENTRAL are refused. Case matters there:
    // "central" is accepted below, and so is "A7", where the digit comes last.
    for (const QString &name : {QString(), u"  "_s, u"PRESS 1"_s, u"a[b"_s, u"a.b"_s, u"a,b"_s, u"a-b"_s,
                                u"7A"_s, u"CENTRAL"_s, u"a~b"_s, u"a]"_s})
        EXPECT_TRUE(VarnekUti::IsInvalidDeviceName(name)) << name.toStdString();
    for (const QString &name : {u"central"_s, u"A7"_s, u"PRESS_1"_s})
        EXPECT_FALSE(VarnekUti::IsInvalidDeviceName(name)) << name.toStdString();
}

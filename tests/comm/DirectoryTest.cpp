#include "comm/comp.h"
#include "comm/user.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"
#include "platform/clock.h"
#include "tests/support/LocalFolder.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

class DirectoryTest : public DatabaseTest {
protected:
    DirectoryTest() { useTexts(); }
    static QString directory(const QString &statement) {
        return database().run(u"USE `%1`;"_s.arg(database().directorySchema()) + statement);
    }
    const QString server = u"127.0.0.1"_s;
    const int port = program().company.CurrentDBPort;
    QString error;
    CompanyInfo info;
};

TEST_F(DirectoryTest, FindsCompaniesByNameAndId) {
    directory(u"UPDATE comp SET Name='PLANT Ñ',SrvIP='10.0.0.1',SrvPort=1001,APIHostClient='x',Status=2"_s);
    EXPECT_EQ(comp::CompanyNameToCompanyId(server, port, u"plant ñ"_s, info, error), u"0000000001"_s);
    EXPECT_EQ(error, u"Server not available: in maintenance"_s);
    EXPECT_EQ(info.APIHostClient, u"x/"_s);
    EXPECT_TRUE(comp::CompanyInfoById(server, port, u"0000000001"_s, info, error));
    EXPECT_EQ(info.Name, u"PLANT Ñ"_s);
    EXPECT_EQ(info.DBPort, port);

    bool isSilent = true;
    EXPECT_EQ(comp::CompanyNameToCompanyId(server, port, u"none"_s, info, error, &isSilent), QString());
    EXPECT_FALSE(isSilent);
    EXPECT_EQ(error, u"Company name not found in server 127.0.0.1:%1"_s.arg(port));
    EXPECT_FALSE(comp::CompanyInfoById(server, port, u"' OR ''='"_s, info, error));
    EXPECT_EQ(error, u"Company not found"_s);
    EXPECT_TRUE(comp::CompanyNameToCompanyId(server, 1, u"none"_s, info, error, &isSilent).isEmpty());
    EXPECT_TRUE(isSilent);
    EXPECT_TRUE(error.startsWith(u"Company name not found in server 127.0.0.1:1, 08S01 "_s))
        << error.toStdString();

    directory(u"UPDATE comp SET SrvIP='',APIHostClient=''"_s);
    EXPECT_FALSE(comp::CompanyInfoById(server, port, u"0000000001"_s, info, error));
    EXPECT_EQ(error + info.APIHostClient, QString());
}

TEST_F(DirectoryTest, KeepsOneRowAPersonAndCompany) {
    EXPECT_TRUE(user::InsertUpdate(server, port, u"1"_s, u"ANA"_s, u"ana@x"_s, u"aa"_s, error));
    EXPECT_TRUE(user::InsertUpdate(server, port, u"1"_s, u"ANA"_s, u"ana@y"_s, u"bb"_s, error));
    EXPECT_EQ(directory(u"SELECT Id_User,Pass FROM user"_s), u"ana@y\tbb\n"_s);
    EXPECT_EQ(user::GetId_User(server, port, u"1"_s, u"ANA"_s), u"ana@y"_s);
    EXPECT_TRUE(user::Remove(server, port, u"1"_s, u"ANA"_s, error));
    EXPECT_TRUE(user::Remove(server, port, u"1"_s, u"ANA"_s, error));
    EXPECT_EQ(user::GetId_User(server, port, u"1"_s, u"ANA"_s), QString());
    EXPECT_FALSE(user::Remove(server, 1, u"1"_s, u"ANA"_s, error));
    EXPECT_TRUE(error.startsWith(u"08S01 "_s));
}

// The login exists in this company (2), in one whose database answers (1) and in one whose server is away
// (3).
TEST_F(DirectoryTest, ChangesThePasswordWhereverTheLoginExists) {
    useTexts();
    ShownMessages messages;
    directory(u"UPDATE comp SET SrvIP='s';"
              "INSERT INTO comp (Id,Name,DBIP,DBPort,SrvIP) VALUES ('0000000003','AWAY','127.0.0.1',1,'s');"
              "INSERT INTO user (Id_Comp,Id,Id_User,Pass) VALUES ('0000000002','ANA','ana@x','old'),"
              "('0000000003','A3','ana@x','old'),('0000000001','A1','Ana@x','old'),('0000000001','B1','ána@x'"
              ",'old'),"
              "('0000000001','C1','','old')"_s);
    database().run(u"INSERT INTO z9pers (Id,Pass) VALUES ('A1','old'),('B1','old'),('C1','old')"_s);
    EXPECT_TRUE(user::UpdatePassOnlyOnline(server, port, u"ANA"_s, u"ana@x"_s, u"new"_s, u"0000000002"_s,
                                           error, u"old"_s));
    EXPECT_TRUE(
        user::UpdatePassOnlyOnline(server, port, u"C1"_s, {}, u"new"_s, u"0000000002"_s, error, u"old"_s));
    EXPECT_EQ(directory(u"SELECT Id FROM user WHERE Pass='new' ORDER BY Id"_s), u"A1\nANA\n"_s);
    EXPECT_EQ(database().run(u"SELECT Id FROM z9pers WHERE Pass='new'"_s), u"A1\n"_s);
    ASSERT_EQ(messages.texts.size(), 1);
    EXPECT_TRUE(messages.texts[0].contains(u"ANA"_s) && messages.texts[0].contains(u"127.0.0.1:1"_s));

    // Accounts of other companies that have another password are somebody else's, also with the same code.
    database().run(u"UPDATE z9pers SET Pass='own',Id='ANA' WHERE Id='A1'"_s);
    directory(u"UPDATE user SET Pass='own',Id='ANA' WHERE Id='A1'"_s);
    EXPECT_TRUE(user::UpdatePassOnlyOnline(server, port, u"ANA"_s, u"ana@x"_s, u"reset"_s, u"0000000002"_s,
                                           error, u"new"_s));
    EXPECT_EQ(directory(u"SELECT Id_Comp FROM user WHERE Pass='reset'"_s), u"0000000002\n"_s);
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9pers WHERE Pass='reset'"_s), u"0\n"_s);
}

// The main server is down: the recovery server becomes the main one, for this run and for the next start.
TEST(RecoveryTest, MakesTheRecoveryServerTheMainOne) {
    LocalFolder folder;
    TestServer main;
    const ScratchDatabase first(main);
    ScratchDatabase second(TestServer::shared(), first.directorySchema());
    second.run(u"UPDATE `%1`.comp SET SrvIP='10.0.0.2',SrvPort=1002"_s.arg(second.directorySchema()));
    first.open();
    CompanyState &company = program().company;
    modDatabases::CheckOptions(false);
    company.LocalFolder = company.CurrentCompanyId;
    modDatabases::CheckOptions(true);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBIP"_s, u"127.0.0.1"_s);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBPort"_s, QString::number(main.port()));
    VarnecPDB::PdbSetValue(u"Opti"_s, u"RecoveryIP"_s, u"127.0.0.1"_s);
    VarnecPDB::PdbSetValue(u"Opti"_s, u"RecoveryPort"_s, QString::number(TestServer::shared().port()));
    main.stop();
    clockwork::freezeAt(clockwork::localNow()); // nobody waits for the main server

    edb().setRecoveryServices(comp::recoveryServices());
    QString version, error;
    int build = 0;
    bool forceUpdate = false;
    edb().InitializeWin(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId, version, build,
                        forceUpdate, error);
    EXPECT_EQ(error, QString());
    EXPECT_EQ(version, u"202407"_s);
    EXPECT_TRUE(edb().BolOnline());
    EXPECT_EQ(company.CurrentDBPort, TestServer::shared().port());
    EXPECT_EQ(company.CurrentSrvIP, u"10.0.0.2"_s);
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opt0"_s, u"MainDBPort"_s).toInt(), TestServer::shared().port());
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"RecoveryPort"_s).toInt(), main.port());
    edb().setRecoveryServices({});
    edb().TerminateWin();
    clockwork::unfreeze();
}

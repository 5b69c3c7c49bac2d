// Making and removing companies.
#include "tests/console/CompanyTest.h"
#include "console/server/GetAdaptsInfo.h"
#include "core/system/CSHA256.h"
#include "core/system/RunTimeError.h"
#include "data/machine/Mtp2.h"
#include "data/people/Pers.h"
#include "data/people/logOn.h"
#include "data/record/Tspr.h"
#include "data/record/productionRegistration.h"

using namespace Qt::StringLiterals;
using namespace console;

namespace {

// As a terminal does, with the account of the client programs.
void openCompany(const ServerAddress &server, const QString &company) {
    // These are the values that CompanyTest's constructor writes into database.ini, so a change
    // there has to be made here, too. The quote and the backslash in the password show whether it
    // is escaped properly on its way to the server.
    DatabaseAccount &account = program().account;
    account.user = u"clients"_s;
    account.password = u"it's\\open"_s;
    program().company = {
        .CurrentCompanyId = company, .CurrentDBIP = server.host, .CurrentDBPort = server.port};
    program().device.CurrentDeviceId = u"INIT"_s;
    QString version, error;
    int build = 0;
    bool forceUpdate = false;
    edb().InitializeWin(server.host, server.port, company, version, build, forceUpdate, error);
    // An empty error means that the session is open. A failing ASSERT leaves only this function,
    // so the calling test goes on without a session and fails further down.
    ASSERT_EQ(error, QString());
    EXPECT_FALSE(forceUpdate);
}

} // namespace

// Whatever the company is made of: its administrator logs in and records.
TEST_F(CompanyTest, SomebodyCanLogInAndRecord) {
    for (const QString &name :
         {u"Manual monitoring 1 process"_s, u"SIMULATION 4 PROCESSES"_s, u"COMMUNITY SIMULATION 1 PROCESS"_s,
          u"WORK MANAGEMENT"_s, u"PHTBOX"_s, u"1TBOX"_s, u"OPC"_s, u"LOCAL"_s}) {
        SCOPED_TRACE(name.toStdString());
        // Each round starts from a fresh order and removes its company at the end, so nothing of
        // one template can help or hinder the next.
        NewCompany order = wanted();
        order.name = name;
        order.templateName = name;
        order.opc = {u"10.0.0.3"_s, 4840};
        Company company;
        ASSERT_TRUE(company.Create(order)) << company.Result().toStdString();
        openCompany(order.database, company.Identifier());
        if (name == "OPC"_L1)
            EXPECT_EQ(columnTexts({.table = u"Moni"_s}, "OpcServer"), QStringList(2, u"10.0.0.3:4840"_s));
        if (name == "Manual monitoring 1 process"_L1)
            EXPECT_EQ(columnTexts({.table = u"Mach"_s}, "Man"), QStringList(u"72"_s)) << "by hand";
        if (name == "1TBOX"_L1)
            EXPECT_EQ(columnTexts({.table = u"Moni"_s}, "DCOM"),
                      QStringList(2, order.folder + u"\\auto\\%1\\1TBOX.fcs"_s.arg(company.Identifier())));
        // The condition finds monitors without a server or an item, and those of vendor 8 without
        // a DCOM path. No row may match, whichever template was used.
        EXPECT_EQ(columnTexts({.table = u"Moni"_s,
                               .where = u"OpcServer='' OR Item='' OR (Id_Vendor=8 AND DCOM='')"_s}),
                  QStringList())
            << "monitors that can't be changed as they are";
        EXPECT_EQ(columnTexts({.table = u"PrPr"_s}), QStringList()) << "scrap is that of any product to come";
        // Only the two templates with SIMULATION in their name bring rows in MTP1; for the other
        // six the table has to be empty. The comparison minds upper and lower case.
        EXPECT_EQ(columnTexts({.table = u"MTP1"_s}).isEmpty(), !name.contains(u"SIMULATION"_s))
            << "states to come are for the first machine, too";
        // The order says " ann " with spaces, but the row is found as ANN: the identifier is
        // trimmed and put in capitals before it is stored. Without such a row value(0) gives an
        // empty string, and the comparison below fails instead of the program.
        const QString pass = columnTexts({.table = u"Pers"_s, .where = u"Id='ANN'"_s}, "Pass").value(0);
        EXPECT_EQ(pass, CSHA256::SHA256(u"Sesam0pen"_s));
        // Pers holds the hash of the password, and no value in Conf may contain the password as it
        // was typed. The query returns the names of offending entries, so a failure shows which
        // they are.
        EXPECT_EQ(columnTexts({.table = u"Conf"_s, .where = u"INSTR(Val,'Sesam0pen')"_s}, "Var"),
                  QStringList());
        // Logging in comes before recording, because the machine used below is read from the
        // processes of the person who is logged in.
        ASSERT_TRUE(VarnekUti::ChangeSessionPerson(u"ANN"_s, u"Sesam0pen"_s));
        EXPECT_TRUE(CurrentPerson().IsAdmin());
        // Takes the first entry of a list separated by commas: "0001,0002" would give 0001. The
        // company for work management starts with AB0000 instead.
        const QString machine = program().person.Processes.section(u',', 0, 0);
        EXPECT_EQ(machine, name == "WORK MANAGEMENT"_L1 ? u"AB0000"_s : u"0001"_s);
        modScheOperations::ProductionEntry entry;
        entry.machine = machine;
        entry.product = u"PRODUCT"_s;
        entry.quantity = 5;
        entry.record = u"R1"_s;
        entry.stamp = VarnekUtiCommon::GetNowStamp();
        const auto result = modScheOperations::RegisterProduction(entry);
        EXPECT_EQ(result.code, modScheOperations::Registration::Stored) << result.text.toStdString();
        // The key is the machine followed directly by the stamp, and exactly one row may have come
        // of the one entry.
        EXPECT_EQ(columnTexts({.table = u"TSPR"_s}, "MachDate"), QStringList(machine + entry.stamp));
        // The session ends before the database under it is dropped, and the next round opens one
        // of its own.
        edb().TerminateWin();
        EXPECT_TRUE(company.Destroy(order.database, company.Identifier(), order.folder))
            << company.Result().toStdString();
    }
    EXPECT_EQ(traces(), QString());
    EXPECT_TRUE(m_services->installed.isEmpty());
    EXPECT_TRUE(m_services->tasks.isEmpty());
}

// The template of a company lacks something that a later step needs, or the system refuses a command.
class FailingCompanyTest : public CompanyTest {
protected:
    // Compares the traces with those from before the attempt instead of expecting none, so that it
    // also serves tests in which a company or a database is already there. The reason is only the
    // beginning of the message, as what follows can vary with the server. Neither the
    // administrator's password nor the server's may show up in the message.
    void expectNothing(const NewCompany &order, const QString &reason) {
        const QString before = traces();
        Company company;
        EXPECT_FALSE(company.Create(order));
        EXPECT_TRUE(company.Result().startsWith(reason)) << company.Result().toStdString();
        EXPECT_EQ(traces(), before) << reason.toStdString();
        EXPECT_FALSE(company.Result().contains(order.administrator.password));
        EXPECT_FALSE(company.Result().contains(m_server.password()));
    }
    // Makes a template out of LOCAL.sql with further statements at its end, so that a company is
    // filled as usual until those run. The original is read through m_templates, which still names
    // the real folder after the installation has moved.
    void writeTemplate(const QString &name, const QString &end) {
        QFile original(m_templates + u"/LOCAL.sql"_s);
        ASSERT_TRUE(original.open(QIODevice::ReadOnly));
        // The constructor made _template a link to the real templates. Only the link is removed
        // here, and a folder takes its place; otherwise the write below would land among the real
        // ones. On later calls the folder is already there, removing and making it both fail
        // without harm, and the file is written again.
        QFile::remove(m_installation.path() + u"/_template"_s);
        QDir(m_installation.path()).mkdir(u"_template"_s);
        ASSERT_TRUE(paths::write(m_installation.path() + u"/_template/%1.sql"_s.arg(name),
                                 original.readAll() + end.toUtf8()));
    }
};

TEST_F(FailingCompanyTest, LeavesNothingWhicheverStepFails) {
    NewCompany order = wanted();
    order.templateName = u"none"_s;
    expectNothing(order, u"Company database could not be created due to: Template NONE not found"_s);
    // The template is still "none", yet the complaint is about the identifier: 33 characters are
    // refused before the template is looked for. A valid identifier has to be set again before the
    // later steps can be reached.
    order.administrator.id = QString(33, u'A');
    expectNothing(order, u"The administrator's identifier can have 32 characters at most."_s);
    order.administrator.id = u"ann"_s;
    const QString failed = u"Company database could not be created due to: "_s;
    // Changes the order it captured by reference, and writes the template under the name in
    // capitals, the form in which the message above also reports NONE.
    const auto withTemplate = [&](const QString &end, const QString &reason) {
        order.templateName = u"MANUAL MONITORING 1 PROCESS"_s;
        writeTemplate(order.templateName, end);
        expectNothing(order, failed + reason);
    };
    // From here on the failures move to later and later steps: first the template's own
    // statements, then the permissions, then what is written into single tables, and last the
    // dashboards.
    withTemplate(u"DELETE FROM nowhere;"_s, u"Could not execute query: DELETE FROM nowhere ("_s);
    withTemplate(u"DROP TABLE z9reca;"_s, u"Could not grant permissions to database due to (1): "_s);
    // Each table is dropped from a new copy of LOCAL.sql, so the four cases don't add up: the
    // first runs DROP TABLE z9conf, the second DROP TABLE z9opcs with z9conf in place.
    for (const QString &table : {u"conf"_s, u"opcs"_s, u"lima"_s, u"devi"_s})
        withTemplate(u"DROP TABLE z9%1;"_s.arg(table), u"Error in Company.DatabaseCreate: "_s);
    withTemplate(u"DELETE FROM z9mach;"_s, u"Could not grant permissions to database due to (2): Could not "
                                           "create dashboard for process 0001"_s);
}

// The server ends in the middle, and comes back while the console waits for it.
TEST_F(FailingCompanyTest, LeavesNothingWhenTheServerWasAway) {
    NewCompany order = wanted();
    // SHUTDOWN stops the server from within the template, so the DELETE after it finds nobody to
    // talk to.
    writeTemplate(order.templateName.toUpper(), u"SHUTDOWN;\r\nDELETE FROM z9conf;"_s);
    // The timer can fire only once events are processed, and the test itself does not do so before
    // Create is called. The server has to be running again afterwards, since expectNothing asks it
    // for the traces.
    QTimer::singleShot(0, qApp, [this] {
        m_server.stop();
        m_server.start();
    });
    expectNothing(order, u"Company database could not be created due to: "_s);
}

TEST_F(FailingCompanyTest, LeavesNothingWhenTheSystemRefuses) {
    // The number says how many commands of that kind succeed first. With install and 2, two
    // services are installed and the third, the Supervisor, is refused; with start and 1, the
    // second to start, the Monitor, is refused.
    const std::tuple<QString, int, QString> cases[] = {
        {u"install"_s, 2,
         u"Company database and files could be created but services could not be registered: Error in "
         "Company.Services: service tarskZ9_Supervisor_"_s},
        {u"schedule"_s, 0, u"Company was created ok but Reports Cache task could not be scheduled: "_s},
        {u"start"_s, 1,
         u"Error in Company.Create: services could not be started (Error in Company.Services: "
         "service tarskZ9_Monitor_"_s}};
    for (const auto &[command, after, reason] : cases) {
        // Refusing counts down as it is used, so each case needs a new one. It takes the place of
        // m_services, which is why the checks below look at this object: services installed before
        // the refusal must be gone again.
        const auto system = std::make_shared<Refusing>(command, after);
        services::use(system);
        expectNothing(wanted(), reason);
        EXPECT_TRUE(system->installed.isEmpty()) << command.toStdString();
        EXPECT_TRUE(system->tasks.isEmpty()) << command.toStdString();
    }
}

// The accounts of the server were made by the console of another computer.
TEST_F(FailingCompanyTest, ASecondConsoleNeedsTheAccountsOfTheFirst) {
    // An empty settings folder stands for the other computer. The accounts on the server were made
    // in the constructor, while the first folder was in use, so their passwords are not known
    // here.
    QTemporaryDir second;
    registry::useFolder(second.path());
    expectNothing(wanted(), u"Company database could not be created due to: Could not grant permissions to "
                            "database due to (1): The server's accounts have other passwords than this "
                            "computer. Please copy the lines with \"reports\""_s);
}

TEST_F(FailingCompanyTest, WhatWasThereBeforeStays) {
    // A database with the name of a company that the directory doesn't list. It must neither be
    // taken over nor be dropped when the attempt is undone.
    m_server.run(u"CREATE DATABASE tz9_0000000007;CREATE TABLE tz9_0000000007.kept (Id int)"_s);
    NewCompany order = wanted();
    order.identifier = u"0000000007"_s;
    expectNothing(order, u"Company database could not be created due to: There is a database "_s);
    // Without an identifier Create chooses one itself. The attempts that follow show that neither
    // the name nor the identifier may occur twice: first Acme again, then another name with the
    // identifier just given.
    order.identifier.clear();
    Company company;
    ASSERT_TRUE(company.Create(order)) << company.Result().toStdString();
    expectNothing(order, u"Error in Company.CreateInCompDirectory trying to create company (main server "_s);
    order.name = u"Another"_s;
    order.identifier = company.Identifier();
    expectNothing(order, u"Error in Company.CreateInCompDirectory trying to create company (main server "_s);
    // The identifier becomes part of a database name, a folder and the names of services, so path
    // parts, quoting characters and a line break are refused, and so are eleven characters. The
    // last one would slip through a pattern whose $ also matches before a final line break.
    for (const QString &identifier : {u"../../etc"_s, u"a`;DROP"_s, u"01234567890"_s, u"ACME\n"_s}) {
        order.identifier = identifier;
        expectNothing(order, u"Invalid company identifier"_s);
    }
    order = wanted();
    order.administrator.id = u"  "_s;
    expectNothing(order, u"Nobody could log in"_s);
    order = wanted();
    order.database.host = u"10.0.0.1"_s;
    GetAdaptsInfo::use(
        [](GetAdaptsInfo::Step) { return GetAdaptsInfo::Answer{GetAdaptsInfo::NotSupported}; });
    expectNothing(order, u"Error in IPto127: "_s);
    GetAdaptsInfo::use({});
}

TEST_F(CompanyTest, IsRemovedAsAWhole) {
    Company company;
    ASSERT_TRUE(company.Create(wanted())) << company.Result().toStdString();
    const QString id = company.Identifier(), folder = m_installation.path();
    bool told = false;
    EXPECT_EQ(id.size(), 10);
    const services::Service central = m_services->installed.value(u"tarskZ9_Central_"_s + id);
    EXPECT_EQ(central.program, folder + u"/tarskZ9_Central"_s);
    EXPECT_EQ(central.arguments, QStringList(u"127.0.0.1*%1*%2*%3"_s.arg(m_server.port()).arg(id, folder)));
    EXPECT_EQ(m_services->states.value(central.name), services::State::Running);
    EXPECT_TRUE(company.getNameByIdentifier(addressOf(m_server), id));
    EXPECT_EQ(company.Name(), u"Acme"_s);

    // What others have put there.
    QTemporaryDir elsewhere;
    QFile(elsewhere.path() + u"/kept"_s).open(QIODevice::WriteOnly);
    // A nested folder with a dot in its name, a hidden file and a link to a folder outside: the
    // first two have to go with the company, while the link must be removed without following it,
    // or the file "kept" would be lost.
    ASSERT_TRUE(QDir().mkpath(folder + u"/auto/%1/a.b/c"_s.arg(id)));
    QFile(folder + u"/auto/%1/a.b/.hidden"_s.arg(id)).open(QIODevice::WriteOnly);
    QFile::link(elsewhere.path(), folder + u"/auto/%1/link"_s.arg(id));
    // Only the row with the company's identifier may go. BOB belongs to 0 and is all that the
    // traces show after the removal.
    m_server.run(u"INSERT INTO tz9.user (Id_Comp,Id) VALUES ('%1','ANN'),('0','BOB')"_s.arg(id));

    // Windows live on during the pauses.
    QTimer::singleShot(0, qApp, [&] {
        // Runs inside Destroy, while that lets events through. It is another object, so the
        // refusal holds for the whole program and not just for one Company; "told" proves that
        // this was reached at all.
        Company other;
        EXPECT_FALSE(other.Create(wanted()));
        EXPECT_EQ(other.Result(), u"Another company is being made or removed."_s);
        told = true;
    });
    // The two refused calls must leave the company whole, because the removal after them is
    // expected to find and remove everything.
    EXPECT_FALSE(company.Destroy(addressOf(m_server), u"12345"_s, folder));
    EXPECT_EQ(company.Result(), u"Invalid company identifier"_s);
    EXPECT_FALSE(company.Destroy({u"10.0.0.1"_s, 3306}, id, folder));
    EXPECT_EQ(company.Result(),
              u"Could not read from tarskZ9Wizard.ini root user and password for 10.0.0.1:3306"_s);
    EXPECT_TRUE(company.Destroy(addressOf(m_server), id, folder)) << company.Result().toStdString();
    EXPECT_TRUE(told);
    EXPECT_EQ(traces(), u"BOB\n"_s);
    EXPECT_TRUE(m_services->installed.isEmpty());
    EXPECT_TRUE(m_services->tasks.isEmpty());
    EXPECT_FALSE(QFile::exists(folder + u"/auto/"_s + id));
    EXPECT_TRUE(QFile::exists(elsewhere.path() + u"/kept"_s));
    // The folder may be a link to a larger disk.
    QFile::link(elsewhere.path(), folder + u"/auto/"_s + id);
    // Removing a company that is already gone succeeds, so an interrupted removal can be repeated.
    // Here its folder is itself a link: the link goes, and what it points to stays.
    EXPECT_TRUE(company.Destroy(addressOf(m_server), id, folder)) << "little is left to do";
    EXPECT_FALSE(QFileInfo(folder + u"/auto/"_s + id).isSymLink());
    EXPECT_TRUE(QFile::exists(elsewhere.path() + u"/kept"_s));
}

// The main server of the installation sees the rows that stand on the company's.
TEST_F(CompanyTest, HasALinkedCopyOnTheMainServer) {
    // This server outlives the test, and the fixture's destructor clears only m_server. That does
    // no harm, as prepare() begins by dropping what an earlier run left.
    static TestServer mainServer;
    prepare(mainServer);
    NewCompany order = wanted();
    order.mainDatabase = addressOf(mainServer);
    Company company;
    ASSERT_TRUE(company.Create(order)) << company.Result().toStdString();
    const QString schema = u"tz9_"_s + company.Identifier();
    const QString question = u"SELECT Id FROM %1.z9pers ORDER BY Id"_s.arg(schema);
    EXPECT_EQ(mainServer.run(question), u"ANN\nZREPORTS_CACHE\n"_s);
    // BOB is written on the company's server only and appears on the main one without a further
    // call, which a copied table could not do.
    m_server.run(u"INSERT INTO %1.z9pers (Id) VALUES ('BOB')"_s.arg(schema));
    EXPECT_EQ(mainServer.run(question), u"ANN\nBOB\nZREPORTS_CACHE\n"_s);
    EXPECT_EQ(mainServer.run(
                  u"SELECT COUNT(*) FROM information_schema.tables WHERE table_schema='%1'"_s.arg(schema)),
              m_server.run(
                  u"SELECT COUNT(*) FROM information_schema.tables WHERE table_schema='%1'"_s.arg(schema)));

    // With true as last argument, DatabaseCreate makes the linked copy anew for a company that
    // exists. BOB is still there afterwards, so the company's own database was not filled again.
    mainServer.run(u"DROP DATABASE "_s + schema);
    EXPECT_TRUE(company.DatabaseCreate(company.Identifier(), order, true)) << company.Result().toStdString();
    EXPECT_EQ(mainServer.run(question), u"ANN\nBOB\nZREPORTS_CACHE\n"_s);
    // A database of the same name whose table is not a linked one is refused, and its table is
    // left alone.
    mainServer.run(u"DROP DATABASE %1;CREATE DATABASE %1;CREATE TABLE %1.own (Id int)"_s.arg(schema));
    EXPECT_FALSE(company.DatabaseCreate(company.Identifier(), order, true));
    EXPECT_TRUE(company.Result().startsWith(u"The main server has a database"_s));
    EXPECT_EQ(mainServer.run(u"SHOW TABLES"_s, schema), u"own\n"_s);

    order.mainDatabase.host = u"LocalHost"_s;
    order.mainDatabase.port = order.database.port;
    EXPECT_FALSE(company.DatabaseCreate(company.Identifier(), order, true));
    EXPECT_TRUE(company.Result().startsWith(u"Update of federated has been requested"_s));

    // A failure takes the copy back, too.
    order = wanted();
    order.mainDatabase = addressOf(mainServer);
    order.name = u"Another"_s;
    services::use(std::make_shared<Refusing>(u"install"_s, 0));
    EXPECT_FALSE(company.Create(order));
    // The backslash makes the underscore an ordinary character, so the directory tz9 itself is not
    // listed. Only the database from the steps above remains, and none of the company that failed.
    EXPECT_EQ(mainServer.run(u"SHOW DATABASES LIKE 'tz9\\_%'"_s), schema + u'\n');
}

// A database server that is ready for companies, and an installation that knows its administrator.
#pragma once
#include "console/company/Company.h"
#include "console/company/newServer.h"
#include "console/server/serverLogins.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/services.h"
#include "tests/console/ConsoleTest.h"

// Refuses one command of the system, after so many others of that kind.
class Refusing : public services::Memory {
public:
    explicit Refusing(QString command, int after) : m_command(std::move(command)), m_left(after) {}
    // A refused command never reaches Memory, so it leaves no entry in the lists that the tests
    // look at.
    int install(const services::Service &service, const QString &password) override {
        return isRefused(QLatin1StringView("install")) ? services::AccessDenied
                                                       : Memory::install(service, password);
    }
    int start(const QString &name) override {
        return isRefused(QLatin1StringView("start")) ? services::AccessDenied : Memory::start(name);
    }
    int schedule(const QString &task, const QString &program, const QStringList &arguments) override {
        return isRefused(QLatin1StringView("schedule")) ? services::AccessDenied
                                                        : Memory::schedule(task, program, arguments);
    }

private:
    // The count goes down only for the chosen command, because && stops before it otherwise. With
    // 1 the first call finds 1 and passes, the second finds 0 and is refused, and later ones find
    // negative numbers and pass, so exactly one is refused.
    bool isRefused(QLatin1StringView command) { return command == m_command && m_left-- == 0; }
    QString m_command;
    int m_left;
};

// Gives each test an empty directory of companies on a server that all these tests share, an
// installation in a temporary folder, and services that exist in memory only. Tests change the
// order from wanted() and judge what is left by traces().
class CompanyTest : public ConsoleTest {
protected:
    const QString schema = QStringLiteral("tz9");

    CompanyTest() {
        services::use(m_services);
        clockwork::freezeAt(clockwork::localNow()); // pauses take no time
        // The real folder has to be noted before setProgramFolder points the programs at the
        // temporary one. The link lets the installation use the real templates without copying
        // them.
        m_templates = paths::programFolder() + QStringLiteral("/_template");
        QFile::link(m_templates, m_installation.path() + QStringLiteral("/_template"));
        paths::setProgramFolder(m_installation.path());
        QFile account(paths::clientFolder() + QStringLiteral("/database.ini"));
        EXPECT_TRUE(account.open(QIODevice::WriteOnly));
        // openCompany logs in with this same name and password, so both places have to agree.
        account.write("user=clients\npassword=it's\\open\n");
        account.close();
        program().account.directorySchema = schema;
        prepare(m_server);
    }
    ~CompanyTest() override {
        drop(m_server);
        paths::setProgramFolder({});
        clockwork::unfreeze();
        services::use({});
    }

    static console::ServerLogin administratorOf(const TestServer &server) {
        return {QStringLiteral("127.0.0.1"), server.port(), server.user(), server.password()};
    }
    static console::ServerAddress addressOf(const TestServer &server) {
        return {QStringLiteral("127.0.0.1"), server.port()};
    }
    void prepare(TestServer &server) const {
        // Dropping comes first, as the server may still hold the remains of an earlier test. The
        // login is stored because an order names servers only by host and port; without it there
        // would be no user and password for them. The directory is made before the permissions are
        // granted.
        drop(server);
        modCentralWin::WriteWizardServerLogin(administratorOf(server));
        console::ServerConnection connection(administratorOf(server));
        console::CreateMultiCompanyDatabase(connection, addressOf(server));
        console::GrantPermissions(connection);
    }
    // All companies, and the accounts that were made for them.
    void drop(TestServer &server) const {
        QString statements;
        const QString schemas = QStringLiteral("SHOW DATABASES LIKE '%1%'").arg(schema);
        for (const QString &name : server.run(schemas).split(u'\n', Qt::SkipEmptyParts))
            statements += QStringLiteral("DROP DATABASE `%1`;").arg(name);
        // QUOTE makes each line ready for use in DROP USER, for example 'clients'@'%'. Accounts
        // belong to the server and not to a database, so dropping the databases would leave them
        // behind.
        const QString accounts = QStringLiteral("SELECT CONCAT(QUOTE(User),'@',QUOTE(Host)) FROM mysql.user "
                                                "WHERE User LIKE 'Z9%' OR User='clients'");
        for (const QString &account : server.run(accounts).split(u'\n', Qt::SkipEmptyParts))
            statements += QStringLiteral("DROP USER %1;").arg(account);
        if (!statements.isEmpty())
            server.run(statements);
    }

    // The main server and the company's are the same here, so no linked copy is asked for, and the
    // identifier stays empty for Create to choose. The spaces and small letters in " ann " are
    // intended: tests expect ANN.
    console::NewCompany wanted() const {
        const console::ServerAddress here = addressOf(m_server);
        return {.mainDatabase = here,
                .database = here,
                .central = {here.host, 1001},
                .web = {here.host, 80},
                .opc = {},
                .apiHostClient = QStringLiteral("http://127.0.0.1:8080/api"),
                .name = QStringLiteral("Acme"),
                .subdomain = QStringLiteral("http://127.0.0.1"),
                .templateName = QStringLiteral("Manual monitoring 1 process"),
                .folder = m_installation.path(),
                .email = QStringLiteral("ann@example.com"),
                .administrator = {.id = QStringLiteral(" ann "),
                                  .password = QStringLiteral("Sesam0pen"),
                                  .firstName = QStringLiteral("Ann"),
                                  .lastName = QStringLiteral("Bee")}};
    }
    // What the server has of companies.
    QString traces() const {
        // The escaped underscore leaves out the directory tz9 and lists only databases such as
        // tz9_0000000007. The rows of comp and user follow, so the result is empty only if all
        // three are.
        return m_server.run(QStringLiteral("SHOW DATABASES LIKE '%1\\_%';SELECT Id,Name FROM %1.comp;"
                                           "SELECT Id FROM %1.user")
                                .arg(schema));
    }

    // Refers to a static server that lives on between tests, unlike the members below, which are
    // new for each one.
    TestServer &m_server = ownServer();
    std::shared_ptr<services::Memory> m_services = services::inMemory();
    QTemporaryDir m_installation;
    QString m_templates;

private:
};

/*
 * Gives tests a directory schema and a company schema of their own on a test server. DatabaseTest
 * shares one such database among all tests of a process: before each test it empties the tables,
 * puts the basic rows back and points the program's state and edb() at it. Example plants are made
 * in schemas apart and copied in from there, as making one takes a script run. Everything is
 * dropped with the ScratchDatabase.
 */
#include "tests/support/ScratchDatabase.h"

#include "core/common/Regional.h"
#include "core/db/EDB.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "platform/clock.h"
#include "tests/support/OtherProgram.h"
#include "tests/support/projectFile.h"

#include <stdexcept>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

QString readText(const QString &path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw std::runtime_error("cannot read " + path.toStdString());
    return QString::fromUtf8(file.readAll());
}

// Schemas are called "t", process id, "_" and a number. Those of dead processes were left by crashed tests.
void dropLeftovers(const TestServer &server) {
    QString drops;
    const QStringList schemas = server.run(u"SHOW DATABASES LIKE 't%'"_s).split(u'\n', Qt::SkipEmptyParts);
    for (const QString &schema : schemas) {
        // "t1234_2" gives "1234". A name without a number there converts to 0 and is left alone.
        const QString process = schema.mid(1, schema.indexOf(u'_') - 1);
        if (process.toInt() > 0 && !QFileInfo::exists(u"/proc/"_s + process))
            drops += u"DROP DATABASE IF EXISTS `%1`;"_s.arg(schema);
    }
    if (!drops.isEmpty())
        server.run(drops);
}

QString newSchemaName() {
    static int number = 0;
    // The process id keeps test programs that run at the same time apart, the number the schemas
    // within one.
    return u"t%1_%2"_s.arg(getpid()).arg(++number);
}

// Being static, it would outlive main(), so database() registers a routine that empties it when
// the application object goes.
std::unique_ptr<ScratchDatabase> &sharedDatabase() {
    static std::unique_ptr<ScratchDatabase> database;
    return database;
}

// Returns a question, not the tables: it has one branch for each table, which yields the table's
// quoted name if there is a row in it. It can be asked again whenever the rows have changed, but
// knows only the tables that existed when it was built.
QString fullTables(const TestServer &server, const QStringList &schemas) {
    const QString tables =
        server.run(u"SELECT CONCAT('`', table_schema, '`.`', table_name, '`') FROM "
                   "information_schema.tables WHERE table_schema IN ('%1')"_s.arg(schemas.join(u"','"_s)));
    QStringList questions;
    for (const QString &table : tables.split(u'\n', Qt::SkipEmptyParts))
        questions += u"(SELECT '%1' FROM %1 LIMIT 1)"_s.arg(table);
    return questions.join(u" UNION ALL "_s);
}

QString truncateAll(const QString &tables) {
    QString statements;
    for (const QString &table : tables.split(u'\n', Qt::SkipEmptyParts))
        statements += u"TRUNCATE %1;"_s.arg(table);
    return statements;
}

} // namespace

// A schema with the example plant's rows, from which the tests' own are filled. Its history ends when it was
// made, so it serves for some seconds.
class ScratchDatabase::KeptPlant {
public:
    KeptPlant(TestServer &server, int days) : m_server(server), m_days(days), m_schema(newSchemaName()) {
        server.run(u"CREATE DATABASE `%1`; USE `%1`; %2"_s.arg(m_schema,
                                                               readText(databaseScript(u"company.sql"_s))));
        m_findFullTables = fullTables(server, {m_schema});
    }
    const QString &schema() const { return m_schema; }

    // Statements that bring its rows into the current schema.
    const QString &copies() {
        constexpr int oldest = 20; // seconds
        const QDateTime now = QDateTime::currentDateTime();
        // On the first call m_made is invalid, so the plant is made. After 20 seconds the copies
        // still serve, after 21 they are made anew.
        if (m_made.isValid() && m_made.secsTo(now) <= oldest)
            return m_copies;
        // Taken before the script runs, so that its running time counts towards the age.
        m_made = now;
        // The old rows must go first, as the script's statements fill the same tables again.
        m_server.run(truncateAll(m_server.run(m_findFullTables)) +
                         runProgram(projectFile(u"example/make_plant.py"_s),
                                    {u"--password"_s, u"test"_s, u"--days"_s, QString::number(m_days)}),
                     m_schema);
        m_copies.clear();
        // section() cuts the schema off the target: "`t1234_3`.`z9unit`" is copied into "`z9unit`"
        // of whichever schema is current when the statements run.
        for (const QString &table : m_server.run(m_findFullTables).split(u'\n', Qt::SkipEmptyParts))
            m_copies += u"INSERT INTO %1 SELECT * FROM %2;"_s.arg(table.section(u'.', 1), table);
        return m_copies;
    }

private:
    TestServer &m_server;
    int m_days;
    QString m_schema;
    QString m_findFullTables;
    QString m_copies;
    QDateTime m_made;
};

ScratchDatabase::ScratchDatabase(TestServer &server, const QString &directorySchema)
    : m_server(server), m_directorySchema(directorySchema.isEmpty() ? newSchemaName() : directorySchema) {
    // A static is initialised once, so leftovers are dropped only for the first database of a
    // process, before its schemas are created.
    static const bool cleaned = (dropLeftovers(TestServer::shared()), true);
    Q_UNUSED(cleaned);
    // The company schema is the current one at the end, which is why companySql() names the
    // directory schema itself.
    server.run(u"CREATE DATABASE `%1`; USE `%1`; %2 CREATE DATABASE `%3`; USE `%3`; %4"_s.arg(
                   m_directorySchema, readText(databaseScript(u"directory.sql"_s)), companySchema(),
                   readText(databaseScript(u"company.sql"_s))) +
               companySql());
}

ScratchDatabase::~ScratchDatabase() {
    // An exception must not leave a destructor, as that would end the whole test program.
    try {
        QString drops = u"DROP DATABASE `%1`; DROP DATABASE `%2`;"_s.arg(companySchema(), m_directorySchema);
        // KeptPlant doesn't drop its schema itself.
        for (const auto &[days, plant] : m_plants)
            drops += u"DROP DATABASE `%1`;"_s.arg(plant->schema());
        m_server.run(drops);
    } catch (const std::runtime_error &) {
        // The test ended the server; its schemas went with it.
    }
}

// Its server API is where nobody listens: that of an example plant on this machine would lock its people out
// for wrong passwords.
QString ScratchDatabase::companySql() const {
    return u"INSERT INTO `%1`.comp (Id, Name, DBIP, DBPort, APIHost, APIHostClient) VALUES ('0000000001', "
           "'Test plant', '127.0.0.1', %2, 'http://127.0.0.1:1/', 'http://127.0.0.1:1/');"_s
               .arg(m_directorySchema)
               .arg(m_server.port());
}

// The state is filled first, since connectToCompany() opens what it names.
void ScratchDatabase::open() const {
    DatabaseAccount &account = program().account;
    account.port = m_server.port();
    account.user = m_server.user();
    account.password = m_server.password();
    account.directorySchema = m_directorySchema;
    CompanyState &company = program().company;
    company.CurrentCompanyId = u"0000000001"_s;
    company.CurrentCompanyName = u"Test plant"_s;
    company.CurrentDBIP = u"127.0.0.1"_s;
    company.CurrentDBPort = m_server.port();
    connectToCompany();
}

QString ScratchDatabase::run(const QString &statements) const {
    const QString answer = m_server.run(statements, companySchema());
    // The statements may have changed rows that lookups were read from.
    VarnecPDB::ForgetAllLookups();
    return answer;
}

void ScratchDatabase::clear() {
    // Built once and kept, so a table created after the first clear() isn't emptied by later ones.
    if (m_findFullTables.isEmpty())
        m_findFullTables = fullTables(m_server, {m_directorySchema, companySchema()});
    // Only tables with rows are truncated, which spares the many that a test never touched.
    const QString statements = truncateAll(run(m_findFullTables));
    const QString schema = projectFile(u"schema"_s);
    // run() starts in the company schema, so the company's rows come first; USE then switches to
    // the directory for the rest.
    run(statements + readText(schema + u"/company_rows.sql"_s) + u"USE `%1`;"_s.arg(m_directorySchema) +
        readText(schema + u"/directory_rows.sql"_s) + companySql());
}

// One plant is kept for each number of days. Its rows are added to those already there, so the
// tables should have been cleared before.
void ScratchDatabase::fillWithExamplePlant(int days) {
    std::unique_ptr<KeptPlant> &plant = m_plants[days];
    if (!plant)
        plant = std::make_unique<KeptPlant>(m_server, days);
    run(plant->copies());
    // Where nobody listens: an installed example plant may be running on this machine, and would take what
    // the tests send.
    run(u"UPDATE z9conf SET Val='1' WHERE Var='PortBase'"_s);
}

void DatabaseTest::TearDownTestSuite() {
    edb().TerminateWin();
    resetProgram();
}

DatabaseTest::DatabaseTest() {
    Regional::SetNow(clockwork::localNow()); // the test before may have corrected it
    // clear() works through the test server and not through edb(), so it needs no open connection.
    database().clear();
    database().open();
}

ScratchDatabase &DatabaseTest::database() {
    if (!sharedDatabase()) {
        sharedDatabase() = std::make_unique<ScratchDatabase>();
        qAddPostRoutine([] { sharedDatabase().reset(); }); // while child processes can still be started
    }
    return *sharedDatabase();
}

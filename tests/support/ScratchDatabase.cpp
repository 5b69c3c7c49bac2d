#include "tests/support/ScratchDatabase.h"

#include "core/db/EDB.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "tests/support/OtherProgram.h"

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
        const QString process = schema.mid(1, schema.indexOf(u'_') - 1);
        if (process.toInt() > 0 && !QFileInfo::exists(u"/proc/"_s + process))
            drops += u"DROP DATABASE IF EXISTS `%1`;"_s.arg(schema);
    }
    if (!drops.isEmpty())
        server.run(drops);
}

QString newSchemaName() {
    static int number = 0;
    return u"t%1_%2"_s.arg(getpid()).arg(++number);
}

std::unique_ptr<ScratchDatabase> &sharedDatabase() {
    static std::unique_ptr<ScratchDatabase> database;
    return database;
}

// Its history ends when it was made: it serves the tests of some seconds, and none after the full hour, when
// another shift or day may have begun.
QString examplePlant(int days) {
    struct Plant {
        QDateTime made;
        QString sql;
    };
    static QHash<int, Plant> plants;
    Plant &plant = plants[days];
    const QDateTime now = QDateTime::currentDateTime();
    constexpr int oldest = 20; // seconds
    if (plant.sql.isEmpty() || plant.made.secsTo(now) > oldest ||
        plant.made.time().hour() != now.time().hour())
        plant = {now, runProgram(QStringLiteral(TARSK_SOURCE_DIR "/example/make_plant.py"),
                                 {u"--password"_s, u"test"_s, u"--days"_s, QString::number(days)})};
    return plant.sql;
}

} // namespace

ScratchDatabase::ScratchDatabase(TestServer &server, const QString &directorySchema)
    : m_server(server), m_directorySchema(directorySchema.isEmpty() ? newSchemaName() : directorySchema) {
    static const bool cleaned = (dropLeftovers(TestServer::shared()), true);
    Q_UNUSED(cleaned);
    const QString sql = QStringLiteral(TARSK_SCHEMA_DIR);
    server.run(u"CREATE DATABASE `%1`; USE `%1`; %2 CREATE DATABASE `%3`; USE `%3`; %4"_s.arg(
                   m_directorySchema, readText(sql + u"/directory.sql"_s), companySchema(),
                   readText(sql + u"/company.sql"_s)) +
               companySql());
}

ScratchDatabase::~ScratchDatabase() {
    try {
        m_server.run(u"DROP DATABASE `%1`; DROP DATABASE `%2`"_s.arg(companySchema(), m_directorySchema));
    } catch (const std::runtime_error &) {
        // The test ended the server; its schemas went with it.
    }
}

QString ScratchDatabase::companySql() const {
    return u"INSERT INTO `%1`.comp (Id, Name, DBIP, DBPort) VALUES ('0000000001', 'Test plant', '127.0.0.1', %2);"_s
        .arg(m_directorySchema)
        .arg(m_server.port());
}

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
    VarnecPDB::ForgetAllLookups();
    return answer;
}

void ScratchDatabase::clear() {
    if (m_findFullTables.isEmpty()) {
        const QString tables = run(u"SELECT CONCAT('`', table_schema, '`.`', table_name, '`') FROM "
                                   "information_schema.tables WHERE table_schema IN ('%1', '%2')"_s.arg(
                                       m_directorySchema, companySchema()));
        QStringList questions;
        for (const QString &table : tables.split(u'\n', Qt::SkipEmptyParts))
            questions += u"(SELECT '%1' FROM %1 LIMIT 1)"_s.arg(table);
        m_findFullTables = questions.join(u" UNION ALL "_s);
    }
    QString statements;
    for (const QString &table : run(m_findFullTables).split(u'\n', Qt::SkipEmptyParts))
        statements += u"TRUNCATE %1;"_s.arg(table);
    const QString schema = QStringLiteral(TARSK_SOURCE_DIR "/schema");
    run(statements + readText(schema + u"/company_rows.sql"_s) + u"USE `%1`;"_s.arg(m_directorySchema) +
        readText(schema + u"/directory_rows.sql"_s) + companySql());
}

void ScratchDatabase::fillWithExamplePlant(int days) {
    run(examplePlant(days));
    // Where nobody listens: an installed example plant may be running on this machine, and would take what
    // the tests send.
    run(u"UPDATE z9conf SET Val='1' WHERE Var='PortBase'"_s);
}

void DatabaseTest::TearDownTestSuite() {
    edb().TerminateWin();
    resetProgram();
}

DatabaseTest::DatabaseTest() {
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

// A company database and a central directory of the test's own.
#pragma once
#include "tests/support/LocalFolder.h"
#include "tests/support/TestServer.h"
#include "tests/support/print.h"

#include <gtest/gtest.h>

class ScratchDatabase {
public:
    // Creates both schemas in about a tenth of a second; they vanish with the object. A copy on a recovery
    // server takes the directory's name from the first one.
    explicit ScratchDatabase(TestServer &server = TestServer::shared(), const QString &directorySchema = {});
    ~ScratchDatabase();
    ScratchDatabase(const ScratchDatabase &) = delete;
    ScratchDatabase &operator=(const ScratchDatabase &) = delete;

    // Makes it the database that the program works with: program().account and program().company, and edb()
    // connected to it.
    void open() const;
    // The two halls and twelve machines of example/, with some days of history; everybody's password is
    // "test".
    void fillWithExamplePlant(int days = 2);
    // Empties every table, as after creation.
    void clear();

    // Statements in the company's schema, in the way of TestServer::run. For the program they are others'
    // changes: it has heard of them, or nobody has told it.
    QString run(const QString &statements) const;
    void changeUnheard(const QString &statements) const { m_server.run(statements, companySchema()); }

    QString directorySchema() const { return m_directorySchema; }
    QString companySchema() const { return m_directorySchema + QStringLiteral("_0000000001"); }

private:
    class KeptPlant;
    QString companySql() const;

    TestServer &m_server;
    QString m_directorySchema;
    QString m_findFullTables; // a query whose rows are the tables that hold something
    std::map<int, std::unique_ptr<KeptPlant>> m_plants; // by days of history
};

// Base of the tests that need the database: each begins with empty tables, no record files and a fresh
// program state. All tests of a program share one scratch database.
class DatabaseTest : public testing::Test {
protected:
    DatabaseTest();
    // Tests that come after them in the same program work without a database again.
    static void TearDownTestSuite();
    static ScratchDatabase &database();

private:
    LocalFolder m_localFolder;
};

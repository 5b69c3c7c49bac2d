#include "tests/support/ScratchDatabase.h"
#include "platform/odbc.h"

#include "core/system/ProgramState.h"
#include "core/system/ProgramVersion.h"
#include <thread>

using namespace Qt::StringLiterals;

class ScratchDatabaseTest : public DatabaseTest {};

TEST_F(ScratchDatabaseTest, HasTheVersionThatProgramsAskFor) {
    EXPECT_EQ(database().run(u"SELECT * FROM control"_s),
              u"%1\t%2\t0\t\n"_s.arg(programversion::version).arg(programversion::build));
}

TEST_F(ScratchDatabaseTest, KeepsEveryWriteOfATaskInItsAuditTable) {
    database().run(u"INSERT INTO z9caut (Id, Operation) VALUES ('M1-A', 'I');"
                   "UPDATE z9caut SET Operation = 'D'; DELETE FROM z9caut"_s);
    EXPECT_EQ(database().run(u"SELECT Operation FROM z9caut_a ORDER BY Operation DESC"_s), u"I\nD\n"_s);
}

TEST_F(ScratchDatabaseTest, FillsMissingValuesAndKnowsTablesInAnyLetterCase) {
    database().run(u"INSERT INTO Z9Mach (Id) VALUES ('M1')"_s);
    EXPECT_EQ(database().run(u"SELECT CONCAT(`Desc`, '|', CycleT, '|', URL) FROM z9MACH"_s), u"|0|\n"_s);
    database().clear();
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9mach"_s), u"0\n"_s);
}

// The server dies while rows are being written: every row whose commit was confirmed is there afterwards.
TEST_F(ScratchDatabaseTest, LosesNoCommittedRowWhenTheServerIsKilled) {
    TestServer server(TestServer::Durable);
    const int port = server.port();
    ScratchDatabase copy(server, database().directorySchema());
    odbc::Connection connection;
    ASSERT_TRUE(connection.open({program().account.driver, u"127.0.0.1"_s, port, copy.companySchema(),
                                 server.user(), server.password()}))
        << connection.lastError().text.toStdString();
    int confirmed = 0;
    std::thread killer;
    while (connection.execute(u"INSERT INTO z9mach (Id) VALUES (?)"_s, {QString::number(confirmed)}) == 1)
        if (++confirmed == 100)
            killer = std::thread([&] { server.kill(); });
    ASSERT_GE(confirmed, 100) << connection.lastError().text.toStdString();
    killer.join();
    EXPECT_THROW(copy.run(u"SELECT 1"_s), std::runtime_error);

    server.start();
    EXPECT_EQ(server.port(), port);
    EXPECT_GE(copy.run(u"SELECT COUNT(*) FROM z9mach"_s).toInt(), confirmed);
}

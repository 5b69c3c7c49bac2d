#include "tests/support/ScratchDatabase.h"
#include "core/system/ProgramState.h"
#include "core/system/ProgramVersion.h"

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

TEST_F(ScratchDatabaseTest, CommittedRowsSurviveAKilledServer) {
    TestServer server;
    const int port = server.port();
    ScratchDatabase copy(server, database().directorySchema());
    copy.run(u"INSERT INTO z9mach (Id) VALUES ('M1')"_s);
    server.kill();
    EXPECT_THROW(copy.run(u"SELECT 1"_s), std::runtime_error);
    server.start();
    EXPECT_EQ(server.port(), port);
    EXPECT_EQ(copy.run(u"SELECT Id FROM z9mach"_s), u"M1\n"_s);
    EXPECT_EQ(program().account.password, server.password());
}

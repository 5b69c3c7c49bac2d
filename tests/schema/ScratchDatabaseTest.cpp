/*
 * Tests the scratch database that other tests work on, and the scripts that bring a database of an
 * earlier version up to date. Statements go through run(), which returns rows as text, with a tab
 * between columns and a newline after each row, so expectations are plain strings. The test that
 * kills a server starts one of its own and leaves the shared one alone.
 */
#include "tests/support/ScratchDatabase.h"
#include "platform/odbc.h"

#include "core/system/ProgramState.h"
#include "core/system/ProgramVersion.h"
#include "tests/support/projectFile.h"
#include <QFile>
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
    // CONCAT gives NULL as soon as one part is NULL, so |0| also shows that the columns left out
    // were filled with empty text or zero.
    EXPECT_EQ(database().run(u"SELECT CONCAT(`Desc`, '|', CycleT, '|', URL) FROM z9MACH"_s), u"|0|\n"_s);
    database().clear();
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9mach"_s), u"0\n"_s);
}

// What a plant has made with an earlier version works on with this one, and keeps what it has written itself.
TEST_F(ScratchDatabaseTest, DatabasesOfEarlierVersionsAreBroughtUpToDate) {
    const auto read = [](const QString &name) {
        QFile file(databaseScript(name));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return QString::fromUtf8(file.readAll());
    };
    // The fixed order makes two readings comparable as text. Both queries get the same list of
    // schemas, so a column, a type, a default or an index that differs in either schema shows up.
    const auto structure = [&] {
        const QString schemas = u"TABLE_SCHEMA IN ('%1','%2') ORDER BY 1,2,3"_s.arg(
            database().companySchema(), database().directorySchema());
        return database().run(
            u"SELECT TABLE_SCHEMA,TABLE_NAME,ORDINAL_POSITION,COLUMN_NAME,COLUMN_TYPE,IS_NULLABLE,"
            "COLUMN_DEFAULT FROM information_schema.COLUMNS WHERE %1;"
            "SELECT DISTINCT TABLE_SCHEMA,TABLE_NAME,INDEX_NAME FROM information_schema.STATISTICS WHERE %1"_s
                .arg(schemas));
    };
    const QString present = structure();
    // Takes the database back: columns, a table and a key go, one column type changes, and a
    // trigger gets a definer that doesn't exist. The row M1 and the German text Eigenes stand for
    // what the plant has written and must keep.
    database().run(u"ALTER TABLE z9mach DROP COLUMN Man; ALTER TABLE z9tspr_h DROP COLUMN Id_Sync;"
                   "ALTER TABLE z9sche_3 DROP COLUMN EstiMethod; ALTER TABLE z9caut_a DROP COLUMN LastUpdate;"
                   "DROP TABLE z9erpl; ALTER TABLE z9spca DROP KEY IX4; ALTER TABLE `%1`.comp MODIFY DBPort "
                   "int unsigned NOT NULL DEFAULT 0;"
                   "INSERT INTO z9mach (Id) VALUES ('M1');"
                   "CREATE OR REPLACE DEFINER=gone@localhost TRIGGER z9caut_insert AFTER INSERT ON z9caut "
                   "FOR EACH ROW DELETE FROM z9caut_a;"
                   "INSERT INTO z9lang (Id,Type,en,de) VALUES ('ForceToUpdate',36,'',''),"
                   "('chkPropagateRes',0,'Propagate to scrap and rework','Eigenes'),"
                   "('8',0,'NO ACCESS. Please check the user and the password.','')"_s.arg(
                       database().directorySchema()));
    // Without this the loop could pass although the statements above had changed nothing.
    ASSERT_NE(structure(), present);
    // The second round shows that the scripts can run again on a database that is already up to
    // date.
    for (int run = 0; run < 2; ++run) {
        database().run(u"SET NAMES latin1;"_s + read(u"additions.sql"_s)); // as from a console without UTF-8
        database().run(u"USE `%1`; "_s.arg(database().directorySchema()) +
                       read(u"directory_additions.sql"_s));
        EXPECT_EQ(structure(), present);
    }
    EXPECT_EQ(database().run(u"SELECT Id FROM z9mach"_s), u"M1\n"_s);
    EXPECT_EQ(database().run(u"INSERT INTO z9caut (Id) VALUES ('M1-A'); SELECT Id FROM z9caut_a"_s),
              u"M1-A\n"_s)
        << "who had made the trigger is no more, as after a restore on another server";
    EXPECT_EQ(database().run(u"SELECT DISTINCT CHARACTER_SET_CLIENT FROM information_schema.TRIGGERS WHERE "
                             "TRIGGER_SCHEMA=DATABASE()"_s),
              u"utf8mb4\n"_s);
    const QString texts = database().run(u"SELECT en,de FROM z9lang WHERE Id='chkPropagateRes'"_s);
    EXPECT_FALSE(texts.startsWith(u"Propagate to scrap and rework"_s));
    EXPECT_TRUE(texts.endsWith(u"\tEigenes\n"_s));
    EXPECT_EQ(database().run(u"SELECT LEFT(en,9) FROM z9lang WHERE Id='8'"_s), u"NO ACCESS\n"_s);
    // The umlaut has to survive although the connection was set to latin1 before the script ran.
    EXPECT_EQ(database().run(u"SELECT de FROM z9lang WHERE Id='AutoCtrlDaily'"_s), u"Täglich\n"_s);
    EXPECT_EQ(database().run(u"SELECT Type FROM z9lang WHERE Id='ForceToUpdate'"_s), u"292\n"_s)
        << "No is first";
    database().run(u"DELETE FROM z9lang"_s);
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
    // The ids count up from 0, so no insert meets an existing key. The kill runs in a second
    // thread from the 100th confirmed row on, while this loop goes on inserting until a statement
    // no longer reports one row.
    while (connection.execute(u"INSERT INTO z9mach (Id) VALUES (?)"_s, {QString::number(confirmed)}) == 1)
        if (++confirmed == 100)
            killer = std::thread([&] { server.kill(); });
    // Has to come before join(): the thread is started when the count reaches 100, and joining one
    // that never started throws.
    ASSERT_GE(confirmed, 100) << connection.lastError().text.toStdString();
    killer.join();
    EXPECT_THROW(copy.run(u"SELECT 1"_s), std::runtime_error);

    server.start();
    EXPECT_EQ(server.port(), port);
    // There may be more rows than confirmed ones, as a commit can be stored while its answer is
    // lost: with 140 confirmed, 141 rows are right and 139 are not.
    EXPECT_GE(copy.run(u"SELECT COUNT(*) FROM z9mach"_s).toInt(), confirmed);
}

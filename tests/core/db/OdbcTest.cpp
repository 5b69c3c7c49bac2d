/*
 * Sends statements, bound values and log-ins through the ODBC layer and compares what comes back
 * with values built in the test. Most tests use the program's own write connection. Those that
 * expect a failed log-in or need another account open an odbc::Connection of their own, so that
 * the failure stays out of the shared one. One test puts a socket thread in the server's place to
 * play a hostile log-in, since a real server would not ask for the password that way.
 */
#include "core/db/EDB.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/SocketThread.h"

#include <atomic>

using namespace Qt::StringLiterals;

class OdbcTest : public DatabaseTest {
protected:
    // Temporary tables and lastError() belong to this one connection, so a test has to go on using
    // it to see what its earlier statements left there.
    odbc::Connection &connection() { return *edb().ConWrite(); }
};

// Accents, other scripts, characters outside the basic plane, and marks that mean something to drivers.
static const QString hard = u"áéñ 漢字 😀 {d '2020'} {x} ? \\ \" ' %1 `"_s;

// The same text takes both ways in: written into the statement by sqlText() and bound as a
// parameter. In the literal its question mark must not count as a parameter marker, nor {d '2020'}
// as an ODBC escape.
TEST_F(OdbcTest, KeepsEveryCharacterInStatementsAndInValues) {
    ASSERT_EQ(connection().execute(u"INSERT INTO z9unit VALUES ("_s + sqlText(hard) + u",1)"_s), 1);
    ASSERT_EQ(connection().execute(u"INSERT INTO z9unit VALUES (?,?)"_s, {QString(hard + u'2'), 2}), 1);
    // The bound value finds the first row and the order number the second, so this also compares a
    // bound text with one that was stored from a literal.
    const auto rows =
        connection().query(u"SELECT * FROM z9unit WHERE Id=? OR `Order`=2 ORDER BY `Order`"_s, {hard});
    ASSERT_TRUE(rows);
    ASSERT_EQ(rows->rowCount(), 2);
    EXPECT_EQ(rows->text(0, 0), hard);
    // The column is asked for as ID while the query writes Id, so the lookup has to ignore case.
    EXPECT_EQ(rows->text(1, rows->columnIndex("ID")), hard + u'2');
}

// The driver takes some letters for halves of a pair: what stands in memory behind them is no part of the
// text.
TEST_F(OdbcTest, EndsStatementsWhereTheyEnd) {
    // The first text mixes such letters with others at changing distances from the closing quote,
    // the second is a long run of them.
    for (const QString &letters : {u"Øre Ú 付 Û"_s, u"Ø"_s.repeated(1000)}) {
        QString statement = u"SELECT '%1'"_s.arg(letters);
        const qsizetype end = statement.size();
        // Truncating shortens the string but leaves its buffer as it was. Of the 2000 high
        // surrogates, the first is overwritten by the terminator and 1999 still stand behind it. A
        // reader that steps over the terminator runs into them.
        statement += QString(2000, QChar(0xD800));
        statement.truncate(end);
        const auto rows = connection().query(statement);
        ASSERT_TRUE(rows) << connection().lastError().text.toStdString();
        EXPECT_EQ(rows->text(0, 0), letters);
    }
}

// What the driver copied in vain damaged the memory behind, and a later statement ended the program.
TEST_F(OdbcTest, SurvivesManyStatementsWithSuchLetters) {
    for (int i = 0; i < 10'000; ++i) {
        // The lengths go from 0 to 40 and begin again, so each comes up more than 240 times in the
        // 10,000 statements. Length 0 asks for an empty literal.
        const QString letters = u"Ø"_s.repeated(i % 41);
        const auto rows = connection().query(u"SELECT '%1'"_s.arg(letters));
        ASSERT_TRUE(rows) << connection().lastError().text.toStdString();
        ASSERT_EQ(rows->text(0, 0), letters);
    }
}

// Long cells are fetched apart from the others: they must not end up in a neighbour's place.
TEST_F(OdbcTest, ReadsLongCellsWholeAndInPlace) {
    // Rows divisible by 7 get forty times the length of their neighbours: row 6 repeats its text 6
    // times, row 7 repeats it 280 times. Row 0 is empty. The row number within the text shows from
    // which row a misplaced cell came.
    const auto textOf = [](int row) {
        return QString(hard + QString::number(row)).repeated(row % 7 ? row : row * 40);
    };
    // As 7 and 256 have no common factor, i * 7 runs through every byte value, zeros included. A
    // cell that was cut at a zero byte or converted as text would not compare equal.
    QByteArray bytes(200'000, '\0');
    for (int i = 0; i < bytes.size(); ++i)
        bytes[i] = char(i * 7);
    connection().execute(u"CREATE TEMPORARY TABLE long_cells (n INT, a LONGTEXT, b LONGBLOB, c TEXT NULL)"_s);
    // Only row 280 holds the large block. The others hold a zero byte and an x, whose length is
    // given because the zero would otherwise end the array at once. The last column is NULL in odd
    // rows and empty in even ones, which must stay different.
    for (int row = 0; row < 300; ++row)
        ASSERT_EQ(connection().execute(u"INSERT INTO long_cells VALUES (?,?,?,?)"_s,
                                       {row, textOf(row), row == 280 ? bytes : QByteArray("\0x", 2),
                                        row % 2 ? QVariant() : QVariant(u""_s)}),
                  1);
    const auto rows = connection().query(u"SELECT * FROM long_cells ORDER BY n"_s);
    ASSERT_TRUE(rows);
    ASSERT_EQ(rows->rowCount(), 300);
    for (int row = 0; row < 300; ++row) {
        ASSERT_EQ(rows->text(row, 1), textOf(row)) << row;
        ASSERT_EQ(rows->utf8(row, 2), row == 280 ? bytes : QByteArray("\0x", 2)) << row;
        ASSERT_EQ(rows->isNull(row, 3), row % 2 == 1) << row;
    }
}

TEST_F(OdbcTest, TellsErrorsApart) {
    // The result is not looked at: the row only has to exist before the next insert meets its key.
    connection().execute(u"INSERT INTO z9unit VALUES ('m',1)"_s);
    EXPECT_EQ(connection().execute(u"INSERT INTO z9unit VALUES ('m',1)"_s), -1);
    EXPECT_TRUE(connection().lastError().duplicateKey());
    // The error text begins with the SQLSTATE; 23000 stands for a violated constraint.
    EXPECT_TRUE(connection().lastError().text.startsWith(u"23000 "_s));
    EXPECT_FALSE(connection().query(u"SELECT * FROM nowhere"_s));
    EXPECT_FALSE(connection().lastError().connectionLost());
    // Deleting nothing is a success with 0 rows, unlike the -1 of a failure, and it also clears
    // the error left by the query before.
    EXPECT_EQ(connection().execute(u"DELETE FROM z9unit WHERE Id='km'"_s), 0);
    EXPECT_FALSE(connection().lastError());

    odbc::Connection other;
    // Nothing is expected to listen on port 1, so opening fails at the connection and not at the
    // log-in.
    odbc::Target closedPort = databaseTarget(u"127.0.0.1"_s, 1, {});
    EXPECT_FALSE(other.open(closedPort));
    EXPECT_TRUE(other.lastError().connectionLost());
}

// Anybody can type another server's address at the log-in: it must not get the plant's password by asking for
// it.
TEST_F(OdbcTest, NoServerGetsThePasswordInTheClear) {
    // A packet of the MySQL protocol starts with three length bytes, lowest first, and a sequence
    // number. Only the lowest length byte is filled here, so a body must stay below 256 bytes.
    const auto packet = [](int number, const QByteArray &body) {
        return QByteArray(1, char(body.size())) + QByteArray(2, '\0') + QByteArray(1, char(number)) + body;
    };
    const QByteArray greeting =
        QByteArray("\x0A") + "10.11.6-MariaDB" + QByteArray(1, '\0') + QByteArray(4, '\1') + "12345678" +
        QByteArray(1, '\0') + QByteArray("\x09\xA2\x21\x02\x00\x08\x00\x15", 8) + QByteArray(10, '\0') +
        "123456789012" + QByteArray(1, '\0') + "mysql_native_password" + QByteArray(1, '\0');
    // The socket handlers set these while the test waits in open(), hence the atomics.
    std::atomic<bool> isAsked = false, isTold = false;
    const SocketThread server(
        [&](QTcpSocket &client) { client.write(packet(0, greeting)); },
        [&](QTcpSocket &client) {
            // Every answer is searched, the first one as well as the one that follows the request,
            // and a find is kept through later answers.
            const QByteArray answer = client.readAll();
            isTold = isTold || answer.contains("secret-of-the-plant");
            // The first answer is met with a request to change to the clear-text method. Its
            // packet number must follow the client's, which stands in the fourth byte of the
            // header: after packet 1 comes 2. Any further answer ends the connection.
            if (!isAsked.exchange(true))
                client.write(packet(answer.at(3) + 1, "\xFEmysql_clear_password" + QByteArray(1, '\0')));
            else
                client.disconnectFromHost();
        });
    odbc::Target target = databaseTarget(u"127.0.0.1"_s, server.port(), {});
    target.password = u"secret-of-the-plant"_s;
    odbc::Connection connection;
    EXPECT_FALSE(connection.open(target));
    // Without this the next check would prove little: a client that gave up before the request
    // would not have told the password either.
    EXPECT_TRUE(isAsked);
    EXPECT_FALSE(isTold);
}

TEST_F(OdbcTest, AccountsWithASignatureLogIn) {
    // The result is not checked, as the plug-in may be installed already. If it is missing,
    // creating the user fails and tells why.
    connection().execute(u"INSTALL SONAME 'auth_ed25519'"_s);
    ASSERT_GE(connection().execute(
                  u"CREATE OR REPLACE USER signed@'%' IDENTIFIED VIA ed25519 USING PASSWORD('s')"_s),
              0)
        << connection().lastError().text.toStdString();
    connection().execute(u"GRANT SELECT ON *.* TO signed@'%'"_s);
    const CompanyState &company = program().company;
    odbc::Target target = databaseTarget(company.CurrentDBIP, company.CurrentDBPort, {});
    target.user = u"signed"_s;
    target.password = u"s"_s;
    odbc::Connection other;
    // A failure here does not leave the test, so that the user is still dropped below.
    EXPECT_TRUE(other.open(target)) << other.lastError().text.toStdString();
    connection().execute(u"DROP USER signed@'%'"_s);
}

TEST_F(OdbcTest, ConnectsAhead) {
    const CompanyState &company = program().company;
    const odbc::Target target =
        databaseTarget(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId);
    const odbc::Target closedPort = databaseTarget(u"127.0.0.1"_s, 1, {});
    odbc::Connection first, second;
    // The server numbers its connections, so equal numbers mean the same session. A failed query
    // gives an empty string, and two of those would fail the comparison below as well.
    const auto serverId = [](odbc::Connection &connection) {
        const auto row = connection.query(u"SELECT CONNECTION_ID()"_s);
        return row ? row->text(0, 0) : QString();
    };
    {
        const odbc::ConnectionAhead ahead(target);
        // What was opened ahead for one target must not be handed to a request for another.
        EXPECT_FALSE(second.open(closedPort)) << "another server";
        ASSERT_TRUE(first.open(target));
        ASSERT_TRUE(second.open(target));
        EXPECT_NE(serverId(first), serverId(second)) << "only one gets it";
    }
    // A connection that failed ahead of time must still report its error to the one who opens it
    // later.
    const odbc::ConnectionAhead ahead(closedPort);
    EXPECT_FALSE(first.open(closedPort));
    EXPECT_TRUE(first.lastError().connectionLost());
}

TEST_F(OdbcTest, DescribesColumnsInTableOrder) {
    const auto &columns = connection().columns(u"z9pema"_s);
    // Asserted and not just expected, because the first two entries are read next.
    ASSERT_GE(columns.size(), 2u);
    EXPECT_EQ(columns[0].name, u"Id_Pers"_s);
    EXPECT_TRUE(columns[0].key && columns[1].key);
    EXPECT_TRUE(connection().columns(u"z9none"_s).empty());
}

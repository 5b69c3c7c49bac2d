// Main and recovery server change places while a terminal records.
#include "console/server/Recovery.h"
#include "comm/comp.h"
#include "console/document/SettingsPages.h"
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "console/installation.h"
#include "console/shellHelpers.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "platform/clock.h"
#include "platform/registry.h"
#include "platform/services.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Label.h"
#include "platform/ui/TextBox.h"
#include "tests/console/ConsoleTest.h"
#include "tests/support/Texts.h"
#include "tests/support/waitUntil.h"

#include <thread>

using namespace Qt::StringLiterals;
using namespace console;

namespace {

// Records piece after piece. Without success it goes to the other server, as terminals do.
class Terminal {
public:
    // The thread is the last member, so the flag, the counter and the list exist before run()
    // touches them. The servers are copied into the lambda, because the argument is gone once the
    // constructor returns.
    explicit Terminal(std::array<odbc::Target, 2> servers) : m_thread([this, servers] { run(servers); }) {}
    // Destroying a std::thread that is still joinable ends the whole program, so a test that
    // leaves early must join here.
    ~Terminal() { stop(); }
    void stop() {
        // The flag is looked at between pieces, so one that is under way is still committed or
        // given up as a whole.
        m_ends = true;
        // A test may call stop() itself and the destructor calls it again. The second time there
        // is nothing to join.
        if (m_thread.joinable())
            m_thread.join();
    }
    // Waits for 21 further pieces: from 5 the counter has to reach 26. That is enough to show that
    // recording goes on, not that one last piece got through.
    bool recordsMore() const {
        const int before = m_number;
        return waitUntil([&] { return m_number > before + 20; });
    }
    // The list has no lock and the thread appends to it, so read it after stop() has joined the
    // thread.
    const QStringList &recorded() const { return m_recorded; }

private:
    void run(const std::array<odbc::Target, 2> &servers) {
        // The turn goes up with every attempt to connect, so even turns use the first server and
        // odd ones the second. A server that can't be opened just costs a turn.
        for (size_t turn = 0; !m_ends; ++turn) {
            odbc::Connection server;
            if (!server.open(servers[turn % 2]))
                continue;
            // A failed piece keeps its number but gets a new turn: P0_7 becomes P1_7 at the other
            // server. If the first one was stored although its commit seemed to fail, the two
            // don't collide.
            while (!m_ends && record(server, u"P%1_%2"_s.arg(turn).arg(int(m_number))))
                ++m_number;
        }
    }
    bool record(odbc::Connection &server, const QString &id) {
        // The row and the count belong to one transaction. However the connection ends, Qt
        // therefore agrees with the number of rows, which the tests use to find a piece that was
        // applied twice or by half.
        if (!server.begin() || server.execute(u"INSERT INTO z9tspr (Id) VALUES (?)"_s, {id}) < 0 ||
            server.execute(u"UPDATE z9sche SET Qt=Qt+1 WHERE Id='ORDER'"_s) < 0 || !server.commit())
            return false;
        // Noted after the commit has succeeded, so the list holds what a server has confirmed and
        // must not lose.
        m_recorded << id;
        return true;
    }

    std::atomic<bool> m_ends = false;
    std::atomic<int> m_number = 0;
    QStringList m_recorded;
    std::thread m_thread;
};

} // namespace

// Two real servers with a plant database each, and a Recovery object for each that knows its own
// side first and the partner second. Tests change roles through startAsMaster() and
// startAsSlave(), let a Terminal write meanwhile, and compare the databases. Copying takes time,
// so what arrives at a slave is awaited with waitUntil().
class RecoveryTest : public ConsoleTest {
protected:
    struct Side {
        TestServer server{TestServer::Followed};
        // A pointer, because the second database needs the directory name of the first and so is
        // made in the fixture's constructor. Declared after the server, it is dropped while that
        // one still exists.
        std::unique_ptr<ScratchDatabase> plant;
        Recovery recovery;
        ServerLogin administrator;
    };

    RecoveryTest() {
        // The destructor puts the usual services back, so a later test doesn't meet the ones in
        // memory.
        services::use(services::inMemory());
        for (const char *role : {"Recovery", "Replication"}) {
            // The role is the start of the value's name: Recovery gives RecoveryUser and
            // RecoveryPassword, with the account recovery in small letters.
            const QString key = u"HKLM\\SOFTWARE\\tarsk\\tarskZ9\\Console\\"_s + QLatin1StringView(role);
            registry::writePath(key + u"User"_s, QString::fromLatin1(role).toLower());
            registry::writePath(key + u"Password"_s, modCommon::EncryptText(password, {}));
        }
        MakeMissingAccounts();
        QFile client(paths::clientFolder() + u"/database.ini"_s);
        EXPECT_TRUE(client.open(QIODevice::WriteOnly));
        client.write("user=terminal\npassword=" + password.toUtf8() + "\n");
        client.close();
        first.plant = std::make_unique<ScratchDatabase>(first.server);
        // Both servers use the same schema names. Replication carries a change to the schema of
        // the same name, so with different names nothing would arrive in the other plant.
        second.plant = std::make_unique<ScratchDatabase>(second.server, first.plant->directorySchema());
        program().account.directorySchema = first.plant->directorySchema();
        connect(first, second, u"FIRST"_s, u"SECOND"_s);
        connect(second, first, u"SECOND"_s, u"FIRST"_s);
    }
    ~RecoveryTest() override { services::use({}); }

    void connect(Side &side, const Side &other, const QString &name, const QString &otherName) {
        const TestServer &server = side.server;
        // Three layers of escaping: the C++ literal gives it''s\\secret to SQL, and SQL makes
        // it's\secret of that, the same as the password field below. Recovery may log in from this
        // machine, terminals from anywhere.
        for (const char *user : {"recovery@'127.0.0.1'", "terminal@'%'"})
            server.run(u"CREATE USER %1 IDENTIFIED BY 'it''s\\\\secret'; GRANT SELECT,INSERT,UPDATE,DELETE,"
                       "EXECUTE,RELOAD,SUPER ON *.* TO %1"_s.arg(QLatin1StringView(user)));
        // Terminals count in this row. Without it their UPDATE would change no row and still not
        // fail, and the count would stay missing.
        side.plant->run(u"INSERT INTO z9sche (Id) VALUES ('ORDER')"_s);
        side.administrator = {u"127.0.0.1"_s, server.port(), server.user(), server.password()};
        side.recovery.Init(name, u"127.0.0.1"_s, server.port(), u"0000000001"_s, otherName, u"127.0.0.1"_s,
                           other.server.port());
    }
    odbc::Target terminalAt(const Side &side) const {
        return {.driver = program().account.driver,
                .server = u"127.0.0.1"_s,
                .port = side.server.port(),
                .database = side.plant->companySchema(),
                .user = u"terminal"_s,
                .password = password};
    }
    // Else no console document saves anything.
    void storeWhatIsMandatory() {
        // Both servers get the settings, because documents are opened at either one.
        for (const Side *side : {&first, &second})
            side->plant->run(
                u"INSERT INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','ClientInfo_Name','ACME'),"
                "('CENTRAL','MoniRemotePass','x'),('CENTRAL','BigDataReadySince','01/02/2024'),"
                "('CENTRAL','AutoUpdateDBUserPassword','%1')"_s.arg(modCommon::EncryptText(password, {})));
    }
    // Used for a first start, for a takeover and for starting a master again. All of them must end
    // with the same message.
    void startAsMaster(Side &side) {
        EXPECT_TRUE(side.recovery.BecomeMaster(side.administrator)) << side.recovery.Msg().toStdString();
        EXPECT_EQ(side.recovery.Msg(), u"Server started as master successfully."_s);
    }
    // The message goes on with the log position, which differs from run to run, so its beginning
    // is compared. Afterwards terminal@'%' has no right to insert there any more, which drives a
    // recording terminal to the other server.
    void startAsSlave(Side &side) {
        EXPECT_TRUE(side.recovery.BecomeSlave(side.administrator)) << side.recovery.Msg().toStdString();
        EXPECT_TRUE(side.recovery.Msg().startsWith(u"Server started as slave successfully at log: "_s));
        EXPECT_TRUE(side.recovery.UsersDrop(side.administrator, u"localhost"_s));
        EXPECT_TRUE(side.recovery.UsersRevoke(side.administrator)) << side.recovery.Msg().toStdString();
    }
    // Another company of that server, without rows. Gives its database.
    static QString addCompany(const Side &side, const QString &id) {
        // The directory's name, an underscore and the id, as in plant_0000000002 for a directory
        // named plant.
        const QString directory = side.plant->directorySchema(), schema = directory + u'_' + id;
        side.server.run(u"CREATE DATABASE "_s + schema);
        // LIKE takes over columns and keys but no rows, so the new company has every table and no
        // settings.
        for (const QString &table : side.plant->run(u"SHOW TABLES"_s).split(u'\n', Qt::SkipEmptyParts))
            side.server.run(
                u"CREATE TABLE %1.%2 LIKE %3.%2"_s.arg(schema, table, side.plant->companySchema()));
        // Address and port come from a company that is there already, so the new one belongs to
        // the same server. LIMIT 1 keeps it to one row if there are several.
        side.server.run(
            u"INSERT INTO comp (Id,Name,DBIP,DBPort) SELECT '%1','%1',DBIP,DBPort FROM comp LIMIT 1"_s.arg(
                id),
            directory);
        return schema;
    }
    static QString contents(const Side &side) {
        // The order matters to the caller: first the pieces, then the count as the last line but
        // one, and the monitors' host as the last line.
        return side.plant->run(u"SELECT Id FROM z9tspr ORDER BY Id; SELECT Qt FROM z9sche; "
                               "SELECT Host FROM z9moni"_s);
    }

    // A quote and a backslash in the password show whether every statement and file that carries
    // it escapes it properly.
    const QString password = u"it's\\secret"_s;
    Side first, second;
};

TEST_F(RecoveryTest, NothingRecordedIsLostThereAndBack) {
    first.plant->run(u"INSERT INTO z9moni (Host) VALUES ('FIRST')"_s);
    second.plant->run(u"INSERT INTO z9moni (Host) VALUES ('FIRST')"_s);
    startAsMaster(first);
    startAsSlave(second);
    Terminal terminal({terminalAt(first), terminalAt(second)});
    Side *master = &first, *slave = &second;
    for (int change = 0; change < 2; ++change) {
        // Two changes, so each server gives the role away and takes it back, with the terminal
        // writing all the while.
        EXPECT_TRUE(terminal.recordsMore());
        EXPECT_FALSE(master->recovery.BecomeSlave(master->administrator)) << "there would be no master";
        EXPECT_TRUE(terminal.recordsMore());
        // The slave takes over while the former master still runs and is still being written to.
        // Nothing has to be stopped by hand first.
        startAsMaster(*slave);
        EXPECT_FALSE(master->recovery.BecomeMaster(master->administrator)) << "it lacks something already";
        startAsMaster(*slave); // once more, by mistake
        // What it has followed before may have been another server in the same place.
        master->server.run(u"SET GLOBAL gtid_slave_pos='0-%1-999999'"_s.arg(slave->server.port()));
        // In a GTID such as 0-3307-999999 the parts are domain, server id and sequence. The
        // sequence just set is far beyond what the new master has written, so a start that kept it
        // would not fetch the missing pieces.
        startAsSlave(*master);
        EXPECT_EQ(master->recovery.Hint(), QString());
        // From here on the names fit the new roles, and the next round does the same in the other
        // direction.
        std::swap(master, slave);
        // The slave writes first, so the master's row may arrive where that number is taken.
        // Copying has to survive this, which the status asked next shows from both sides.
        for (const Side *side : {slave, master}) // both have the same next number
            side->plant->run(u"INSERT INTO z9logs (Text) VALUES ('%1')"_s.arg(change));
        EXPECT_FALSE(slave->recovery.SlaveStatusFromSlave() != Recovery::SlaveRuns)
            << slave->recovery.Msg().toStdString();
        EXPECT_EQ(master->recovery.SlaveStatusFromMaster(), Recovery::PartnerIsSlave);
    }
    startAsMaster(*master);
    startAsSlave(*slave);
    EXPECT_TRUE(terminal.recordsMore());
    terminal.stop();
    // Taken once, after the terminal has stopped, so it is the final state the slave has to reach.
    const QString recorded = contents(*master);
    EXPECT_TRUE(waitUntil([&] { return contents(*slave) == recorded; }));
    const QStringList rows = recorded.split(u'\n', Qt::SkipEmptyParts);
    const QSet<QString> stored(rows.begin(), rows.end());
    // The set also holds the count and the host. They do no harm, as each recorded piece begins
    // with P.
    const auto isLost = [&](const QString &piece) { return !stored.contains(piece); };
    EXPECT_EQ(std::ranges::count_if(terminal.recorded(), isLost), 0);
    // With 100 pieces there are 102 lines. The line at index 100 is the count and must be 100 as
    // well.
    EXPECT_EQ(rows[rows.size() - 2].toDouble(), double(rows.size() - 2)) << "each piece counts once";
    // Two changes have brought the role back to the first server, so the host must be its name
    // again.
    EXPECT_EQ(rows.last(), u"FIRST"_s) << "the monitors work for the master";

    // A slave that was away when the log began anew is told whether it has missed something.
    slave->plant->run(u"STOP SLAVE"_s);
    startAsMaster(*master);
    // This time nothing was written while the slave was away, so it may follow the new log without
    // a warning.
    startAsSlave(*slave);
    slave->plant->run(u"STOP SLAVE"_s);
    // A master notices a lost slave when it has something to send. Each try therefore writes a
    // row, and at least one row is missed for certain.
    EXPECT_TRUE(waitUntil([&] {
        master->plant->run(u"INSERT INTO z9logs (Text) VALUES ('missed')"_s);
        return master->server.run(u"SHOW STATUS LIKE 'Slaves_connected'"_s) == "Slaves_connected\t0\n"_L1;
    }));
    startAsMaster(*master);
    // The refusal is a warning given once: the same call succeeds right after it, in
    // startAsSlave() below.
    EXPECT_FALSE(slave->recovery.BecomeSlave(slave->administrator));
    EXPECT_TRUE(slave->recovery.Msg().contains(u"lacks what this server needs next"_s))
        << slave->recovery.Msg().toStdString();
    startAsSlave(*slave);

    // Another company gets a second server, too: that goes on following. The directory may know the main one
    // by another name there.
    addCompany(*master, u"0000000002"_s);
    master->server.run(u"UPDATE comp SET DBIP='localhost' WHERE Id='0000000002'"_s,
                       master->plant->directorySchema());
    Recovery another;
    another.Init(u"FIRST"_s, u"127.0.0.1"_s, master->server.port(), u"0000000002"_s, u"SECOND"_s,
                 u"127.0.0.1"_s, slave->server.port());
    EXPECT_TRUE(another.BecomeMaster(master->administrator)) << another.Msg().toStdString();
    startAsSlave(*slave);
}

// What a terminal records at the slave would be lost.
TEST_F(RecoveryTest, AccountsAreNotFollowed) {
    // The other server's program is entered as SECOND. Its row must go when the first becomes
    // master, while the row of first stays although the configured name is FIRST in capitals.
    first.plant->run(
        u"INSERT INTO z9stat (Name,Host,PID) VALUES ('CENTRAL','first',1),('CENTRAL','SECOND',1)"_s);
    first.server.run(u"CREATE USER replication@localhost IDENTIFIED BY 'x'; "
                     "CREATE USER terminal@'unresolved.example' IDENTIFIED BY 'x'; FLUSH PRIVILEGES"_s);
    startAsMaster(first);
    // MIN gives Y when no replication account has an N, because N sorts before Y. So the one at
    // localhost, made above without rights, must have got the right too.
    EXPECT_EQ(first.server.run(u"SELECT MIN(Repl_slave_priv) FROM mysql.user WHERE User='replication'"_s),
              u"Y\n"_s)
        << "the server may know the other one by its name";
    EXPECT_EQ(first.plant->run(u"SELECT Host FROM z9stat"_s), u"first\n"_s) << "its programs go on";
    // The copy has what was written since then, and says so.
    const QString row = u"INSERT INTO z9comv VALUES ('COLOUR','red')"_s;
    // The row goes into both databases before the position is read, so the position covers it.
    // Were the log applied from an earlier place, red would stand there twice.
    first.plant->run(row);
    second.plant->run(row);
    second.server.run(
        u"SET GLOBAL gtid_slave_pos='%1'"_s.arg(first.server.run(u"SELECT @@gtid_binlog_pos"_s).trimmed()));
    startAsSlave(second);
    const auto mayRecord = [](const Side &side) {
        return side.server.run(u"SHOW GRANTS FOR terminal@'%'"_s).contains(u"INSERT"_s);
    };
    ASSERT_FALSE(mayRecord(second));
    QString message;
    EXPECT_TRUE(ReportClientUserResult(first.administrator, false, message)) << message.toStdString();
    // A marker: changes arrive in the order of the log. Once this row is there, the change of the
    // accounts would be there too if it were copied.
    first.plant->run(u"INSERT INTO z9logs (Text) VALUES ('behind')"_s);
    EXPECT_TRUE(waitUntil([&] { return second.plant->run(u"SELECT Text FROM z9logs"_s) == "behind\n"_L1; }));
    EXPECT_EQ(second.plant->run(u"SELECT Val FROM z9comv"_s), u"red\n"_s);
    EXPECT_TRUE(mayRecord(first));
    EXPECT_FALSE(mayRecord(second));

    // With this right the account can hand out rights itself, so it counts as an administrator's.
    // The call must fail, name the reason and leave the account able to record.
    first.server.run(u"GRANT SELECT ON *.* TO terminal@'%' WITH GRANT OPTION"_s);
    EXPECT_FALSE(ReportClientUserResult(first.administrator, true, message))
        << "somebody administrates with it";
    EXPECT_TRUE(message.contains("GRANT OPTION"_L1)) << message.toStdString();
    EXPECT_TRUE(mayRecord(first));
}

// What the administrator of the recovery server does when the main one has died, and later at that one.
TEST_F(RecoveryTest, TheSlaveTakesThePlaceOfADeadMaster) {
    storeWhatIsMandatory();
    addCompany(first, u"0000000002"_s);
    // The schema name is the same on both servers, so this one string later serves for either
    // side.
    const QString other = addCompany(second, u"0000000002"_s);
    // The old copy of one that has moved to a server of its own.
    const QString moved = addCompany(second, u"0000000003"_s);
    second.server.run(u"INSERT INTO z9conf VALUES ('CENTRAL','RecoveryActive','1')"_s, moved);
    startAsMaster(first);
    startAsSlave(second);
    Terminal terminal({terminalAt(first), terminalAt(second)});
    EXPECT_TRUE(terminal.recordsMore());

    // It can't follow any more: the other one stays the master.
    second.plant->run(u"RENAME TABLE z9tspr TO away"_s);
    // The pieces go to a table that the slave no longer has. Its copying stops there, and it
    // really lacks something when it is asked to take over.
    EXPECT_TRUE(terminal.recordsMore());
    EXPECT_FALSE(second.recovery.BecomeMaster(second.administrator));
    EXPECT_TRUE(second.recovery.Msg().contains(u"still lacks something"_s))
        << second.recovery.Msg().toStdString();
    // The error comes from the database and is shown to people, so the password must not appear in
    // it.
    EXPECT_FALSE(second.recovery.Msg().contains(u"secret"_s));
    EXPECT_TRUE(terminal.recordsMore());
    // With its table back the slave goes on where it stopped, and the pieces that failed are
    // applied now.
    second.plant->run(u"RENAME TABLE away TO z9tspr; START SLAVE"_s);
    EXPECT_TRUE(waitUntil([&] { return second.recovery.SlaveStatusFromSlave() == Recovery::SlaveRuns; }));

    // Does what an administrator does by hand: opens the document at that server, picks a role and
    // applies it. The answers must end with the one to the question about saving, and a document
    // without changes shows that it was saved.
    const auto apply = [&](const Side &side, const char *role, const QStringList &answers) {
        frmDocument document(sessionOf(*side.plant, side.server));
        document.showModeless();
        document.showPage(settings::supervisor);
        settings::at<ui::OptionButton>(document, role).setValue(true);
        willPressAll(answers);
        emit settings::at<TarskButton>(document, "cmdRecovery(1)").clicked();
        EXPECT_EQ(messages.last(), u"Save changes?"_s);
        EXPECT_FALSE(document.isChanged())
            << settings::at<ui::Label>(document, "staBar").caption().toStdString();
    };
    // A backup is restored there. The other one gets its settings, too.
    first.plant->run(u"CREATE TABLE backup SELECT * FROM z9conf; DELETE FROM z9conf; "
                     "INSERT INTO z9conf SELECT * FROM backup"_s);
    // The role is 0 for a master and 1 for a slave. The restore is copied like any other change,
    // so the slave now has the master's 0 in its own settings, and the takeover has to cope with
    // that.
    EXPECT_TRUE(waitUntil(
        [&] { return second.plant->run(u"SELECT Val FROM z9conf WHERE Var='RecoveryRole'"_s) == "0\n"_L1; }));
    const QString directory = first.plant->directorySchema();
    second.server.run(
        u"UPDATE comp SET DBIP='main.example',SrvIP='main.example',Subdomain='http://station:80',"
        "APIHostClient='http://main.example:11000/';"
        "UPDATE comp SET DBIP='own.example' WHERE Id='0000000003'"_s,
        directory);
    // It dies while it sends a long transaction, and the slave has a part of that.
    ServerConnection slave(second.administrator);
    // This position tells what has been received, not what has been applied, so it moves in the
    // middle of a transaction.
    const auto received = [&] { return SlaveState(slave).text("Read_Master_Log_Pos").toLongLong(); };
    slave.execute(u"SET GLOBAL read_binlog_speed_limit=100"_s); // KB a second
    const qint64 before = received();
    // 3000 rows of 1000 bytes are about 3 MB, some 30 seconds at 100 KB a second. The server is
    // killed after 200,000 bytes, so the slave is left with a part and no commit.
    first.plant->run(u"INSERT INTO z9logs (Text) SELECT REPEAT('x',1000) FROM seq_1_to_3000"_s);
    EXPECT_TRUE(waitUntil([&] { return received() > before + 200'000; }));
    first.server.kill();
    // Since it was made the programs have got another password.
    second.server.run(u"ALTER USER terminal@'%' IDENTIFIED BY 'former'; "
                      "CREATE USER terminal@'10.0.0.5' IDENTIFIED BY 'former'"_s);
    apply(second, "optRecovery(0)", {u"Yes"_s});
    // Both terminal accounts must have the same password now. That it is the current one and not
    // the former shows in the next line, where the terminal gets in with it.
    EXPECT_EQ(second.server.run(
                  u"SELECT COUNT(DISTINCT authentication_string) FROM mysql.user WHERE User='terminal'"_s),
              u"1\n"_s);
    EXPECT_TRUE(terminal.recordsMore());
    // DISTINCT gives one line only if both companies agree. The host main.example is replaced in
    // each address while the API port 11000 is kept, and the station's own address stays.
    EXPECT_EQ(
        second.server.run(u"SELECT DISTINCT DBIP,DBPort,SrvIP,Subdomain,APIHostClient FROM comp "
                          "WHERE Id<'0000000003'"_s,
                          directory),
        u"127.0.0.1\t%1\t127.0.0.1\thttp://station:80\thttp://127.0.0.1:11000/\n"_s.arg(second.server.port()))
        << "terminals are led there";
    // This company works at a server of its own, so the takeover must not lead its terminals here,
    // although an old copy lies on this server.
    EXPECT_EQ(second.server.run(u"SELECT DBIP FROM comp WHERE Id='0000000003'"_s, directory),
              u"own.example\n"_s);
    EXPECT_NE(second.server.run(u"SELECT User FROM mysql.db WHERE Db='%1'"_s.arg(other)), QString())
        << "the programs of all companies work there now";
    first.server.start();
    // The former master comes back with the transaction that never arrived in full. The first
    // message tells of it, and after OK the role can still be saved.
    apply(first, "optRecovery(1)", {u"OK"_s, u"Yes"_s});
    EXPECT_TRUE(messages[messages.size() - 2].startsWith(u"This server has recorded something that"_s))
        << "the long transaction";
    EXPECT_EQ(first.recovery.SlaveStatusFromSlave(), Recovery::SlaveRuns)
        << first.recovery.Msg().toStdString();
    EXPECT_TRUE(terminal.recordsMore());
    // The roles must be exchanged in both companies, not just in the one whose document was open.
    for (const auto &[side, role] : {std::pair{&first, "1\n"}, std::pair{&second, "0\n"}})
        for (const QString &schema : {side->plant->companySchema(), other})
            EXPECT_EQ(side->server.run(u"SELECT Val FROM z9conf WHERE Var='RecoveryRole'"_s, schema),
                      QLatin1StringView(role));

    // And back, when the dead one had sent all: it lacks nothing.
    terminal.stop();
    // The last thing written before the server is killed. When it has arrived the other one has
    // everything, so the takeover needs no warning.
    second.plant->run(u"INSERT INTO z9comv VALUES ('LAST','piece')"_s);
    EXPECT_TRUE(waitUntil([&] { return first.plant->run(u"SELECT Val FROM z9comv"_s) == "piece\n"_L1; }));
    second.server.kill();
    startAsMaster(first);
    second.server.start();
    startAsSlave(second);
    EXPECT_EQ(second.recovery.Hint(), QString());
}

// The second server has the first one's databases, but can't follow yet.
TEST_F(RecoveryTest, ACopyOfTheMasterBecomesNoSecondOne) {
    storeWhatIsMandatory();
    startAsMaster(first);
    const QString row = u"INSERT INTO z9comv VALUES ('COLOUR','red')"_s; // without a key
    first.plant->run(row);
    second.plant->run(row);
    // QUOTE makes each line two SQL literals with a tab between them, and with a comma instead
    // they fit into VALUES. After this the copy's settings claim that it is the master.
    for (const QString &setting : first.plant
                                      ->run(u"SELECT QUOTE(Var),QUOTE(Val) FROM z9conf WHERE Var LIKE "
                                            "'Recovery%'"_s)
                                      .split(u'\n', Qt::SkipEmptyParts))
        second.plant->run(
            u"REPLACE INTO z9conf VALUES ('CENTRAL',%1)"_s.arg(QString(setting).replace(u'\t', u',')));
    // The position belongs to the state just copied, so following can begin behind the row red.
    second.server.run(
        u"SET GLOBAL gtid_slave_pos='%1'"_s.arg(first.server.run(u"SELECT @@gtid_binlog_pos"_s).trimmed()));
    EXPECT_FALSE(second.recovery.BecomeMaster(second.administrator));
    EXPECT_TRUE(second.recovery.Msg().contains(u"is the master now"_s))
        << second.recovery.Msg().toStdString();

    frmDocument document(sessionOf(*second.plant, second.server));
    document.showModeless();
    document.showPage(settings::supervisor);
    // The copied settings name the second server as the partner, which is this one itself. The
    // port leads to the first instead.
    settings::at<ui::TextBox>(document, "txtRecovery(2)").setText(QString::number(first.server.port()));
    auto &slave = settings::at<ui::OptionButton>(document, "optRecovery(1)");
    slave.setValue(true);
    const auto apply = [&](const QStringList &answers) {
        messages.clear();
        willPressAll(answers);
        emit settings::at<TarskButton>(document, "cmdRecovery(1)").clicked();
        return messages.join(u'\n');
    };
    const QString account = u"ALTER USER replication@'127.0.0.1' IDENTIFIED BY "_s;
    // A wrong password for the replication account: the start as slave fails, but the settings can
    // still be saved and the choice stays for another try.
    first.server.run(account + u"'another'"_s);
    EXPECT_TRUE(apply({u"OK"_s, u"Yes"_s}).startsWith("Could not connect with master."_L1));
    EXPECT_TRUE(slave.value()) << "it is still wanted";
    first.server.run(account + u"'it''s\\\\secret'"_s);
    EXPECT_EQ(apply({u"Yes"_s}), u"Save changes?"_s);
    first.plant->run(u"INSERT INTO z9logs (Text) VALUES ('behind')"_s);
    // The new row shows that the slave follows, and red standing there once shows that it began at
    // the right place.
    EXPECT_TRUE(waitUntil([&] { return second.plant->run(u"SELECT Text FROM z9logs"_s) == "behind\n"_L1; }));
    EXPECT_EQ(second.plant->run(u"SELECT Val FROM z9comv"_s), u"red\n"_s);
}

// Once the former master is a slave, terminals leave it.
TEST_F(RecoveryTest, TerminalsFindTheNewMaster) {
    startAsMaster(first);
    startAsSlave(second);
    // As it is after the whole server was copied.
    second.plant->run(u"UPDATE `%1`.comp SET DBPort=%2,SrvIP='station'"_s.arg(second.plant->directorySchema())
                          .arg(first.server.port()));
    program().account.user = u"terminal"_s;
    program().account.password = password;
    // The state of a terminal that works at the first server and knows the second as its recovery
    // server.
    CompanyState &company = program().company;
    company.CurrentCompanyId = company.LocalFolder = u"0000000001"_s;
    company.CurrentDBIP = company.RecoveryServerIP = u"127.0.0.1"_s;
    company.CurrentDBPort = first.server.port();
    company.RecoveryServerPort = second.server.port();
    useTexts();
    EDB &terminal = edb();
    // Without these the terminal has no means of finding out which server is the master.
    terminal.setRecoveryServices(comp::recoveryServices());
    QString version, error;
    int build = 0;
    bool forceUpdate = false;
    terminal.InitializeWin(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId, version,
                           build, forceUpdate, error);
    EXPECT_EQ(terminal.execute(u"INSERT INTO z9tspr (Id) VALUES ('BEFORE')"_s), 1);
    startAsMaster(second);
    // The terminal is still connected to the first server, which takes no more records once the
    // second is master. The failure shows as -1 and the row must turn up nowhere.
    EXPECT_EQ(terminal.execute(u"INSERT INTO z9tspr (Id) VALUES ('MEANWHILE')"_s), -1);
    startAsSlave(first);
    clockwork::freezeAt(clockwork::localNow()); // nobody waits for the former one
    // The check notices the change and leads the terminal over, so the next INSERT succeeds
    // without a new InitializeWin.
    terminal.CheckOne(u"CONTROL"_s);
    EXPECT_EQ(terminal.execute(u"INSERT INTO z9tspr (Id) VALUES ('AFTER')"_s), 1)
        << terminal.writeError().text.toStdString();
    clockwork::unfreeze();
    EXPECT_EQ(company.CurrentDBPort, second.server.port());
    // BEFORE came by copying and AFTER was written here directly. MEANWHILE is missing because it
    // was refused, not because it was lost.
    EXPECT_EQ(second.plant->run(u"SELECT Id FROM z9tspr"_s), u"AFTER\nBEFORE\n"_s);
    // The connection object is shared by the whole program, so it must not keep these services for
    // the next test.
    terminal.setRecoveryServices({});
    terminal.TerminateWin();
}

// What is changed there is lost, and may end the copying.
TEST_F(RecoveryTest, TheConsoleChangesNothingAtASlave) {
    storeWhatIsMandatory();
    startAsMaster(first);
    startAsSlave(second);
    first.plant->run(u"INSERT INTO z9mach (Id) VALUES ('M1')"_s);
    ASSERT_TRUE(waitUntil([&] { return second.plant->run(u"SELECT Id FROM z9mach"_s) == "M1\n"_L1; }));
    // The slave's own log. It is compared at the end: a logged change by the console would move
    // the position, even one that was saved successfully.
    const QString position = second.server.run(u"SHOW MASTER STATUS"_s);
    frmDocument document(sessionOf(*second.plant, second.server));
    document.showModeless();
    EXPECT_TRUE(document.caption().contains(u" (slave) "_s)) << document.caption().toStdString();
    const auto status = [&] { return settings::at<ui::Label>(document, "staBar").caption(); };
    const auto apply = [&](const char *box, const QString &text) {
        settings::at<ui::TextBox>(document, box).setText(text);
        willPress(u"Yes"_s);
        document.settingsPages().SaveSettings();
    };
    document.showPage(settings::supervisor);
    EXPECT_TRUE(status().startsWith("Database reports:"_L1)) << status().toStdString();
    // Stops the applying alone and not the receiving, so the page has to look at both threads to
    // notice it.
    second.plant->run(u"STOP SLAVE SQL_THREAD"_s);
    document.showPage(settings::supervisor);
    EXPECT_TRUE(status().startsWith("ERROR: Slave server SQL is not running"_L1)) << status().toStdString();
    // An ordinary setting belongs to the master and is refused here, unlike the recovery settings
    // further down.
    apply("txtMaxWait", u"3"_s);
    EXPECT_TRUE(status().contains(u"This server is the slave"_s)) << status().toStdString();
    // Reading the settings again drops the refused value, so the next step starts from an
    // unchanged document.
    document.settingsPages().LoadCentralSettings();
    settings::at<ui::TextBox>(document, "txtServer(9)").setText(u"M1"_s);
    settings::at<ui::TextBox>(document, "txtServer(10)").setText(u"M2"_s);
    // Yes to the question, then OK to the refusal. The machine must still be called M1.
    willPress(u"Yes"_s, {u"OK"_s});
    emit settings::at<TarskButton>(document, "cmdRenameProcessId").clicked();
    EXPECT_TRUE(messages.last().contains(u"This server is the slave"_s)) << messages.last().toStdString();
    EXPECT_EQ(second.plant->run(u"SELECT Id FROM z9mach"_s), u"M1\n"_s);
    document.settingsPages().LoadCentralSettings();
    // The recovery settings are each server's own, so these can be saved at a slave.
    apply("txtRecovery(0)", u"NEW"_s);
    EXPECT_TRUE(status().startsWith("Values saved"_L1)) << status().toStdString();
    EXPECT_EQ(second.plant->run(u"SELECT Val FROM z9conf WHERE Var='RecoveryHost'"_s), u"NEW\n"_s);
    // It follows as long as nobody starts it as master, whatever is chosen.
    settings::at<ui::OptionButton>(document, "optRecovery(0)").setValue(true);
    apply("txtRecovery(0)", u"OTHER"_s);
    EXPECT_TRUE(status().startsWith("Nothing was saved: the role"_L1)) << status().toStdString();
    // Switching recovery off is no way round either: the server still follows, and the reason
    // given is another one. In both cases the host stays NEW.
    settings::at<ui::CheckBox>(document, "chkRecoveryActive").setValue(ui::CheckClear);
    apply("txtRecovery(0)", u"OTHER"_s);
    EXPECT_TRUE(status().startsWith("Nothing was saved: this server follows"_L1)) << status().toStdString();
    EXPECT_EQ(second.plant->run(u"SELECT Val FROM z9conf WHERE Var='RecoveryHost'"_s), u"NEW\n"_s);
    EXPECT_EQ(second.server.run(u"SHOW MASTER STATUS"_s), position);
}

TEST_F(RecoveryTest, ShowsWhetherTheOtherServerCanBeUsed) {
    startAsMaster(first);
    startAsSlave(second);
    Recovery other;
    // No names, and the same address for both sides: the test of the connection needs nothing
    // more.
    other.Init({}, u"127.0.0.1"_s, first.server.port(), u"0000000001"_s, {}, u"127.0.0.1"_s,
               first.server.port());
    EXPECT_TRUE(other.TestConnection(true)) << other.Msg().toStdString();
    // Without the account the check must fail in words that don't give the password away, and the
    // slave's status turns to NoConnection because it asks the master as well.
    first.server.run(u"DROP USER replication@'127.0.0.1'"_s);
    EXPECT_FALSE(other.TestConnection(true));
    EXPECT_TRUE(other.Msg().startsWith(u"Could not check Replication user in master."_s));
    EXPECT_FALSE(other.Msg().contains(u"secret"_s));
    EXPECT_EQ(second.recovery.SlaveStatusFromSlave(), Recovery::NoConnection);

    Recovery known;
    // Reads from the database each time, so what follows tests what was stored and not what the
    // object remembers.
    const auto read = [&] {
        return known.ReadConfiguration({}, u"127.0.0.1"_s, second.server.port(), u"0000000001"_s);
    };
    EXPECT_TRUE(read());
    EXPECT_TRUE(known.Active());
    EXPECT_EQ(known.Role(), Recovery::Slave);
    // Takes back the active flag, which is seen after reading again.
    EXPECT_TRUE(known.WriteConfigurationDisable());
    EXPECT_TRUE(read());
    EXPECT_FALSE(known.Active());

    QString since;
    EXPECT_FALSE(known.TerminalsRequestsExist(since));
    // One request from now and one 400 seconds old. The stamp serves as id too, so the two rows
    // differ.
    for (const int age : {0, 400}) // seconds
        second.plant->run(u"INSERT INTO z9recr (Id,DateTime) VALUES ('%1','%1')"_s.arg(
            VarnekUtiCommon::DateToStamp(clockwork::localNow().addSecs(-age))));
    EXPECT_TRUE(known.TerminalsRequestsExist(since));
    // The value that TerminalsRequestsExist() filled in is handed back here. The old request is
    // not marked, yet it no longer counts as existing, so one row stays open until Purge(0) clears
    // it.
    EXPECT_TRUE(known.TerminalsRequestsMarkAsProcessed(since));
    EXPECT_FALSE(known.TerminalsRequestsExist(since));
    const QString open = u"SELECT COUNT(*) FROM z9recr WHERE Processed=0"_s;
    EXPECT_EQ(second.plant->run(open), u"1\n"_s) << "too old";
    known.Purge(0);
    EXPECT_EQ(second.plant->run(open), u"0\n"_s);
}

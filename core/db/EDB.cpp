/*
 * Opens and renews the connections to a company's database and sends statements and questions over
 * them. Connecting notes server, port and company, and later repairs lead to that same place.
 * Changes go through execute, which has prepareWriting look after the write connection first;
 * questions go through ask, which picks a connection or the local copies and may connect anew. A
 * transaction changes the rules for both: nothing is reconnected or repeated until it has ended.
 * The helpers at the top build the target and the pieces of SQL.
 */
#include "core/db/EDB.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/companyDatabase.h"
#include "core/db/sessionParts.h"
#include "core/db/transactionEnd.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/modDatabases.h"
#include "core/system/DatabaseSettings.h"
#include "core/system/sides.h"
#include "platform/clock.h"
#include "platform/recorddatabase.h"

#include <future>

using namespace Qt::StringLiterals;

namespace {

// A connection that was not used for so long may have been closed by the server or a router.
constexpr qint64 trustedIdle = 30'000;
// How long an attempt that failed answers for further ones, which would block the window each time: at least
// this, and longer when the server kept silent.
constexpr qint64 attemptPause = 1000;
constexpr int defaultBasePort = 1001;
constexpr int tableMissing = 1146; // the server's number

// Hands the object back even when opening failed, so that the caller can read lastError from it.
// It needs nothing but the target and can therefore run on a second thread.
std::unique_ptr<odbc::Connection> connectTo(const odbc::Target &target) {
    auto connection = std::make_unique<odbc::Connection>();
    connection->open(target);
    return connection;
}

// A failed question and a table without a row both give an empty version and build 0.
void readVersion(odbc::Connection &connection, QString &version, int &build) {
    const auto control = connection.query(u"SELECT Version,Terminal_W32_Build FROM control LIMIT 1"_s);
    const bool known = control && control->rowCount() == 1;
    version = known ? control->text(0, 0) : QString();
    build = known ? control->utf8(0, 1).toInt() : 0;
}

} // namespace

static EDB *borrowed = nullptr; // of the session whose turn it is

// Returns the previous pointer so that the caller can put it back afterwards. Nothing is deleted
// here: the object still belongs to whoever lent it.
EDB *exchangeDatabase(EDB *other) {
    return std::exchange(borrowed, other);
}

// Points to a text that is kept elsewhere and must live as long as it is set here.
static const QString *refusal = nullptr;

const QString *exchangeRefusal(const QString *other) {
    return std::exchange(refusal, other);
}

// An empty result means that changes are allowed; execute tests for just that.
QString refusalOfChanges() {
    return !sides::isReader() && refusal ? *refusal : QString();
}

// A reader gets its own object even while another one is borrowed.
EDB &edb() {
    static sides::Own<EDB> database;
    return !sides::isReader() && borrowed ? *borrowed : *database;
}

// The account file, where there is one, is read again for each target, so changed settings count
// from the next connection on. Schema "abc" and company "12" give the database "abc_12".
odbc::Target databaseTarget(const QString &server, int port, const QString &companyId) {
    DatabaseAccount &account = program().account;
    if (!account.file.isEmpty())
        readDatabaseSettings(account.file, account);
    odbc::Target target;
    target.driver = account.driver;
    target.server = server;
    target.port = port;
    target.database =
        companyId.isEmpty() ? account.directorySchema : account.directorySchema + u'_' + companyId;
    target.user = account.user;
    target.password = account.password;
    target.loginTimeout = edb().LngTimeOut();
    target.replyTimeout = edb().patience();
    return target;
}

// Baselines count from 1 but their suffixes from 0: code "Unit" with baseline 3 gives z9unit_2.
// Only "CONTROL" in capitals escapes the prefix.
QString sqlTable(const QString &code, int baseline) {
    const QString name = code == u"CONTROL" ? u"control"_s : u"z9"_s + code.toLower();
    return baseline == 0 ? name : name + u'_' + QString::number(baseline - 1);
}

// Backquotes inside the name are dropped, because one of them would end the quoting early.
QString sqlColumn(const QString &name) {
    return u'`' + QString(name).remove(u'`') + u'`';
}

QString sqlText(QStringView value) {
    return u'\'' + modCommon::EscapeSqlText(value.toString()) + u'\'';
}

QString sqlTextList(const QStringList &values) {
    // An empty pair of brackets after IN would be a syntax error.
    if (values.isEmpty())
        return u"''"_s;
    QStringList literals;
    for (const QString &value : values)
        literals << sqlText(value);
    return literals.join(u',');
}

// Slot 0 has to exist from the start, since ask reports its errors there before any selection is
// open.
EDB::EDB() : m_copies(std::make_unique<RecordDatabase>(modDatabases::CopyPath)), m_slots(1) {}
// Stands here because destroying m_copies needs the complete type from recorddatabase.h.
EDB::~EDB() = default;

void EDB::InitializeWin(const QString &server, int port, const QString &companyId, QString &version,
                        int &build, bool &forceUpdate, QString &error) {
    checkAndConnect(server, port, companyId, version, build, forceUpdate, error);
    if (error.isEmpty() || m_read) // who can read only is not away, and writes when there is room again
        return;
    CompanyState &company = program().company;
    if (company.RecoveryServerIP.isEmpty() && m_recovery.readAddress)
        m_recovery.readAddress();
    // Without a recovery server the caller gets the main server's error, still in the parameter.
    if (company.RecoveryServerIP.isEmpty() || company.RecoveryServerPort == 0)
        return;
    // The main server is tried again after each wait. The recovery server gets its turn only when
    // the time is up.
    while (waitsForMainServer(server)) {
        checkAndConnect(server, port, companyId, version, build, forceUpdate, error);
        if (error.isEmpty() || m_read)
            return;
    }
    checkAndConnect(company.RecoveryServerIP, company.RecoveryServerPort, companyId, version, build,
                    forceUpdate, error);
    if (m_read && m_recovery.makeMainServer)
        m_recovery.makeMainServer(companyId);
}

// The 20 seconds run from the first call after a success, not from each call: after 6 seconds 14
// are left, after 20 the answer is false. It stays false until checkAndConnect reaches a server
// and sets m_awaySince back to 0.
bool EDB::waitsForMainServer(const QString &server) {
    constexpr int patience = 20; // seconds
    if (m_awaySince == 0)
        m_awaySince = clockwork::tickCount();
    const qint64 left = patience - clockwork::secondsSince(m_awaySince);
    if (left <= 0)
        return false;
    showNotice(VarnekLan::GetMessageText(u"WaitingForServer"_s, server, QString::number(left)), 2);
    clockwork::sleep(1000);
    return true;
}

void EDB::checkAndConnect(const QString &server, int port, const QString &companyId, QString &version,
                          int &build, bool &forceUpdate, QString &error) {
    error.clear();
    forceUpdate = false;
    // The empty error makes InitializeWin stop here too, so working offline starts no search for a
    // recovery server.
    if (m_onlyOffline)
        return;
    m_online = false;
    closeConnections();
    // A connection takes several questions and answers: the one to write is made at the same time.
    const odbc::Target target = databaseTarget(server, port, companyId);
    // The target is complete before the second thread starts and is copied into it. The future
    // waits in its destructor, so the early return below also lasts until the second attempt has
    // ended.
    auto writing = std::async(std::launch::async, connectTo, target);
    auto connection = connectTo(target);
    if (!connection->isOpen()) {
        error = u"Could not connect through tarskZ9Connector.DB: "_s + connection->lastError().text;
        return;
    }
    m_read = std::move(connection);
    m_server = server;
    m_port = port;
    m_companyId = companyId;
    readVersion(*m_read, version, build);
    QString portError;
    // Asks over m_read, which must therefore be in place already. A failure here leaves the
    // default port and doesn't spoil the connection.
    program().company.CurrentSrvPort = CentralReadBasePort(companyId, portError);
    // When only writing fails, the error is set but m_read stays and the object counts as online.
    // InitializeWin relies on this to tell a server that can be read from one that is away.
    useToWrite(writing.get(), target, error);
    m_online = true;
    m_awaySince = 0;
}

bool EDB::ConnectToRead(const QString &server, int port, const QString &companyId) {
    m_onlyReads = true;
    // Must be compared before the members take the new values.
    const bool isThere = m_read && server == m_server && port == m_port && companyId == m_companyId;
    m_server = server;
    m_port = port;
    m_companyId = companyId;
    return isThere || reconnect();
}

// Half the patience is the limit, because another attempt may take as long as the last: with 60
// seconds it is reached after 30. Without a function to tell the user the answer is false, and
// attempts go on.
bool EDB::wasSilent(qint64 start) const {
    return m_tellSilence && 2 * clockwork::secondsSince(start) >= m_patience;
}

// Calls m_tellSilence without a test, so it may only follow a wasSilent that answered true.
void EDB::giveUp() {
    closeConnections();
    m_online = false;
    m_tellSilence();
}

bool EDB::reconnect() {
    if (m_onlyReads) {
        m_read = connectTo(databaseTarget(m_server, m_port, m_companyId));
        constexpr int accessDenied = 1045;
        m_online = m_read->isOpen();
        // Has to be read before a failed connection is dropped. A connection that isn't open is
        // not kept, so that a null m_read means "none" everywhere else.
        m_isRefused = m_read->lastError().native == accessDenied;
        if (!m_online)
            m_read.reset();
        return m_online;
    }
    openCompanyDatabase(*this);
    return m_read != nullptr;
}

// With justRequestRecovery a connection that opens serves for one log entry and is closed on
// return; m_write stays untouched. An empty host gives false without an error text.
bool EDB::ConnectToWrite(const QString &server, int port, const QString &companyId, bool justRequestRecovery,
                         bool &forceUpdate, QString &error) {
    forceUpdate = false;
    const CompanyState &company = program().company;
    const QString host = justRequestRecovery ? company.RecoveryServerIP : server;
    const int hostPort = justRequestRecovery ? company.RecoveryServerPort : port;
    if (host.isEmpty())
        return false;
    const odbc::Target target = databaseTarget(host, hostPort, companyId);
    auto connection = connectTo(target);
    if (!justRequestRecovery || !connection->isOpen())
        return useToWrite(std::move(connection), target, error);
    logRecoveryRequest(*connection);
    return true;
}

bool EDB::useToWrite(std::unique_ptr<odbc::Connection> connection, const odbc::Target &target,
                     QString &error) {
    if (!connection->isOpen()) {
        error = u"Could not connect to server %1:%2 company %3 to write through tarskZ9DB.Connector: "_s.arg(
                    target.server, QString::number(target.port), target.database.section(u'_', -1)) +
                connection->lastError().text;
        return false;
    }
    connection->setLockTimeout(m_timeout);
    connection->execute(u"SET SESSION idle_transaction_timeout="_s + QString::number(longestPause));
    // Who has waited for a row sees what the other one made of it.
    connection->execute(u"SET SESSION TRANSACTION ISOLATION LEVEL READ COMMITTED"_s);
    // Replaced only now, when the new connection is open and set up; a failed attempt leaves the
    // old one in place. The fresh tick count spares the next statement the test in prepareWriting.
    m_write = std::move(connection);
    m_lastWritten = clockwork::tickCount();
    // Comes after m_write is set, since the follower may want to use the connection at once.
    if (m_follower.connected)
        m_follower.connected();
    return true;
}

// Tells the recovery server that a terminal needed it.
void EDB::logRecoveryRequest(odbc::Connection &connection) {
    const QString stamp = VarnekUtiCommon::GetNowStamp();
    const QString device = program().device.CurrentDeviceId;
    connection.execute(u"INSERT INTO z9recr (Id,DateTime,Id_Devi) VALUES (?,?,?)"_s,
                       {stamp + VarnekUtiCommon::NextLetterCode() + device, stamp, device});
}

// The default also stands in when there is no connection or no such row; only a question that
// failed fills the error.
int EDB::CentralReadBasePort(const QString &, QString &error) {
    if (!m_read)
        return defaultBasePort;
    const auto setting = m_read->query(u"SELECT Val FROM z9conf WHERE Var='PortBase'"_s);
    if (!setting) {
        const odbc::Error &failure = m_read->lastError();
        error = u"Error in CentralReadBasePort:%1-%2"_s.arg(QString::number(failure.number), failure.text);
        return defaultBasePort;
    }
    return setting->rowCount() > 0 ? setting->text(0, 0).toInt() : defaultBasePort;
}

void EDB::closeConnections() {
    // The server drops an open transaction together with its connection. Dooming it keeps later
    // statements from running on a new connection as if the earlier ones still counted.
    if (inTransaction())
        doom(noConnection());
    m_read.reset();
    m_write.reset();
}

void EDB::TerminateWin() {
    // Ends all selections but keeps slot 0 for errors. checkAndConnect leaves the slots alone
    // instead, so that open selections outlive a change of server.
    m_slots.assign(1, {});
    closeConnections();
    m_online = false;
}

// Leaves the connections as they are. Going back online opens none: it depends on whether m_read
// is still there.
void EDB::setBolOnlyOffline(bool value) {
    m_onlyOffline = value;
    if (value)
        m_online = false;
    else
        m_online = m_read != nullptr;
}

// --- Statements

// Makes sure, outside of transactions, that the write connection stands.
bool EDB::prepareWriting() {
    if (m_onlyOffline || m_onlyReads)
        return false;
    const qint64 now = clockwork::tickCount();
    // No test and no new connection here: another connection would know nothing of what the
    // transaction has done so far.
    if (inTransaction())
        return m_write != nullptr;
    if (m_write && m_lastWritten > 0 && now - m_lastWritten < trustedIdle)
        return true;
    if (m_write && m_write->execute(u"DO 1+1"_s) >= 0) // the driver refuses anything shorter
        return true;
    // The test above may itself have used up the time, which wasSilent finds out from the same
    // start.
    if (!m_read || now < m_nextAttempt || wasSilent(now))
        return false;
    QString error;
    bool forceUpdate = false;
    if (ConnectToWrite(m_server, m_port, m_companyId, false, forceUpdate, error))
        return true;
    const qint64 end = clockwork::tickCount();
    // An attempt of 200 ticks blocks further ones for 1000, one of 5000 ticks for 10000.
    m_nextAttempt = end + std::max(attemptPause, 2 * (end - now));
    return false;
}

// A statement is not repeated when the connection is lost, unlike a question in ask: the server
// may have carried it out before the link broke. Each way through sets m_writeError anew.
qint64 EDB::execute(const QString &statement, const QVariantList &values, QString *error) {
    qint64 changed = -1;
    const qint64 start = clockwork::tickCount();
    if (m_doom) {
        m_writeError = m_doom;
    } else if (const QString reason = refusalOfChanges(); !reason.isEmpty()) {
        m_writeError = {readOnlyServer, reason, u"HY000"_s, 0};
    } else if (!prepareWriting()) {
        m_writeError = noConnection();
    } else {
        changed = m_write->execute(statement, values);
        m_writeError = m_write->lastError();
        // 0 makes the next call test the connection and, if need be, replace it.
        m_lastWritten = m_writeError.connectionLost() ? 0 : clockwork::tickCount();
        if (inTransaction() && m_writeError.endsTransaction())
            doom(m_writeError);
        transactionEnd::note(m_writeError);
    }
    if (changed < 0 && !inTransaction() && m_writeError.connectionLost() && wasSilent(start))
        giveUp();
    if (changed < 0 && error)
        *error = m_writeError.text;
    return changed;
}

std::shared_ptr<const odbc::ResultSet> EDB::query(const QString &statement, const QVariantList &values) {
    return ask(statement, values, false);
}

std::shared_ptr<const odbc::ResultSet> EDB::ask(const QString &statement, const QVariantList &values,
                                                bool overWriteConnection) {
    // Leaves the error in slot 0 and raises the count, so that a caller can compare counts and
    // notice a failure in between, even when later questions succeeded.
    const auto noAnswer = [this](int error) {
        LetLastError(0, error);
        m_unanswered = {m_unanswered.count + 1, error};
        return nullptr;
    };
    if (m_onlyOffline) {
        if (auto result = m_copies->query(statement, values)) {
            LetLastError(0, Success);
            return result;
        }
        return noAnswer(m_copies->lastError().number);
    }
    const bool write = overWriteConnection || inTransaction();
    const qint64 start = clockwork::tickCount();
    for (int attempt = 1;; ++attempt) {
        // Fetched anew in each round, because reconnect may have replaced the connection or left
        // none.
        odbc::Connection *connection = write ? m_write.get() : m_read.get();
        if (!connection)
            return noAnswer(odbc::Error::ConnectionLost);
        if (auto result = connection->query(statement, values)) {
            LetLastError(0, Success); // also when an earlier attempt failed
            return result;
        }
        // A copy, because giveUp and reconnect may destroy the connection that holds the original.
        const odbc::Error error = connection->lastError();
        if (inTransaction() && error.native != tableMissing)
            doom(error);
        transactionEnd::note(error);
        const bool isLost = error.connectionLost() && !inTransaction();
        // Every further attempt would take as long.
        const bool isSilent = isLost && wasSilent(start);
        if (isSilent)
            giveUp();
        // Only a lost connection outside a transaction is worth repeating, with three attempts at
        // most; an error in the statement would come back the same.
        if (!isLost || isSilent || attempt == 3)
            return noAnswer(error.number);
        reconnect();
    }
}

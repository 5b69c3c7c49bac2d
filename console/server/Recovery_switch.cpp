// Main and recovery server change places.
#include "console/company/Company.h"
#include "console/company/linkedCopy.h"
#include "console/installation.h"
#include "console/server/Recovery.h"
#include "console/server/VarnecDbWin.h"
#include "core/db/EDB.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace console {

using VarnecDbWin::AccountAt;

constexpr int longestWait = 30; // seconds

// Settings besides those of the window: how many masters there have been, so that of two the later one is
// right; where the log of a master begins for its slave; and how the master knows its slave.
static const QString termKey = u"RecoveryTerm"_s, positionKey = u"RecoveryPosition"_s,
                     ownIpKey = u"RecoveryOwnIP"_s, ownPortKey = u"RecoveryOwnPort"_s;

static void explained(const QString &what, const std::function<void()> &work) {
    try {
        work();
    } catch (const RunTimeError &error) {
        throw RunTimeError(
            0, what + (error.number() == 0 ? error.description() : QString::fromUtf8(error.what())));
    }
}

namespace {

// The programs of a plant can't record anything on a server that only reads. Unless that is to stay, it takes
// changes again afterwards.
class ReadOnly {
public:
    explicit ReadOnly(ServerConnection &server) : m_server(server) {
        if (server.value(u"SELECT @@GLOBAL.read_only"_s) == "1"_L1)
            return;
        server.execute(u"SET SESSION lock_wait_timeout=10"_s); // for changes that are on their way
        server.execute(u"SET GLOBAL read_only=1"_s);
        m_ends = true;
    }
    ~ReadOnly() {
        if (m_ends)
            m_server.plain().execute(u"SET GLOBAL read_only=0"_s);
    }
    ReadOnly(const ReadOnly &) = delete;
    ReadOnly &operator=(const ReadOnly &) = delete;
    void stay() { m_ends = false; }

private:
    ServerConnection &m_server;
    bool m_ends = false;
};

// What has to be done at the end of a block, unless that comes to be forgotten.
class Otherwise {
public:
    explicit Otherwise(std::function<void()> work) : m_work(std::move(work)) {}
    ~Otherwise() {
        if (!m_work)
            return;
        try {
            m_work();
        } catch (const RunTimeError &) { // the first reason is the one that counts
        }
    }
    Otherwise(const Otherwise &) = delete;
    Otherwise &operator=(const Otherwise &) = delete;
    void forget() { m_work = {}; }

private:
    std::function<void()> m_work;
};

// Begins the log anew. Its positions go on, so that a slave is told when it has missed something.
QString resetLog(ServerConnection &server) {
    server.execute(u"SET SESSION lock_wait_timeout=10"_s);
    server.execute(u"FLUSH TABLES WITH READ LOCK"_s);
    const Otherwise unlock([&] { server.execute(u"UNLOCK TABLES"_s); });
    server.execute(u"SET @state=@@GLOBAL.gtid_binlog_state"_s);
    const QString position = server.value(u"SELECT @@GLOBAL.gtid_binlog_pos"_s);
    server.execute(u"RESET MASTER"_s);
    server.execute(u"SET GLOBAL gtid_binlog_state=@state"_s);
    return position;
}

// The same rows at the other server, whatever statements depend on. Counts for who connects afterwards.
void logRows(ServerConnection &server) {
    server.execute(u"SET GLOBAL binlog_format='ROW'"_s);
}

} // namespace

// The other server, which may have recorded everything so far. Empty while it doesn't answer.
struct Recovery::FormerMaster {
    std::optional<ServerConnection> server;
    std::optional<ReadOnly> readOnly;
    Settings settings = {};
};

static int termOf(const QHash<QString, QString> &settings) {
    return settings.value(termKey).toInt();
}

static bool saysMaster(const QHash<QString, QString> &settings) {
    return settings.value(u"RecoveryActive"_s) == "1"_L1 && settings.value(u"RecoveryRole"_s) == "0"_L1;
}

bool Recovery::namesPartner(const Settings &settings) const {
    return settings.value(u"RecoveryIP"_s) == m_recoveryIP &&
           settings.value(u"RecoveryPort"_s).toInt() == m_recoveryPort;
}

// A mere copy of this server would name itself as the other one.
bool Recovery::isMaster(const Settings &ofPartner) const {
    return saysMaster(ofPartner) && !namesPartner(ofPartner);
}

// Of this company and of the others that the directory leads to the same server, by any of its names: servers
// change places for all of them. Of others there may be old copies. Where the directory is elsewhere, those
// count that have an active recovery.
QStringList Recovery::schemas(ServerConnection &server) const {
    const QString directory = directorySchema();
    QStringList neighbours;
    if (server.hasSchema(directory)) {
        const bool isPartnerMain = SlaveState(server).isSlave();
        const ServerAddress other{m_recoveryIP, m_recoveryPort};
        const auto rows = server.query(u"SELECT o.Id,o.DBIP,o.DBPort,c.DBIP,c.DBPort FROM %1.comp c "
                                       "JOIN %1.comp o WHERE c.Id=?"_s.arg(sqlColumn(directory)),
                                       {m_company});
        for (int row = 0; row < rows->rowCount(); ++row) {
            const ServerAddress its{rows->text(row, 1), rows->text(row, 2).toInt()},
                own{rows->text(row, 3), rows->text(row, 4).toInt()};
            if (isSameServer(its, own) || (isPartnerMain && isSameServer(its, other)))
                neighbours << rows->text(row, 0);
        }
    }
    const auto others =
        server.query(u"SELECT TABLE_SCHEMA FROM information_schema.TABLES WHERE TABLE_NAME='z9conf' "
                     "AND ENGINE='InnoDB' AND TABLE_SCHEMA<>? AND LEFT(TABLE_SCHEMA,?)=?"_s,
                     {schema(), directory.size() + 1, directory + u'_'});
    const auto isActive = [&](const QString &other) {
        return server.value(
                   u"SELECT Val FROM %1.z9conf WHERE Id_Devi='CENTRAL' AND Var='RecoveryActive'"_s.arg(
                       sqlColumn(other))) == "1"_L1;
    };
    QStringList found{schema()};
    for (const QString &other : others->texts(0)) {
        if (neighbours.isEmpty() ? isActive(other) : neighbours.contains(other.sliced(directory.size() + 1)))
            found << other;
    }
    return found;
}

// Accounts

void Recovery::grantPermissions(ServerConnection &server, const CompanyRights &rights) const {
    QString error;
    if (!Company().DatabaseGrantPermissions(server.plain(), rights, error))
        throw RunTimeError(0, u"Could not grant permissions. Error: "_s + error);
}

// For the other server: it looks at this one, reads its log, and stops the recording when it takes over. This
// one may know it by its name, for which the user has another account.
void Recovery::usersCreate(ServerConnection &server) const {
    const auto accountsOf = [&](const ServerLogin &login) {
        VarnecDbWin::CreateAccount(server.plain(), AccountAt(login.user, m_recoveryIP), login.password);
        return VarnecDbWin::AccountsOf(server.plain(), login.user).join(u',');
    };
    const QString followers = accountsOf(follower()), supervisors = accountsOf(supervisor());
    for (const QString &company : schemas(server))
        server.execute(
            u"GRANT SELECT ON %1.`z9conf` TO %2,%3"_s.arg(sqlColumn(company), followers, supervisors));
    server.execute(u"GRANT REPLICATION CLIENT,REPLICATION SLAVE,READ_ONLY ADMIN ON *.* TO "_s + followers);
    server.execute(u"FLUSH PRIVILEGES"_s);
}

bool Recovery::UsersDrop(const ServerLogin &administrator, const QString &slaveHost) {
    return attempt(m_subject, [&] {
        ServerConnection server(administrator, schema());
        keepFromLog(server);
        const QString user = follower().user;
        for (const QString &host : {u"%"_s, slaveHost})
            VarnecDbWin::DropAccount(server.plain(), AccountAt(user, host));
        server.execute(u"FLUSH PRIVILEGES"_s);
    });
}

bool Recovery::UsersRevoke(const ServerLogin &administrator) {
    return attempt(m_subject, [&] {
        ServerConnection server(administrator, schema());
        keepFromLog(server);
        VarnecDbWin::RevokeClientDbUser(server.plain());
        server.execute(u"SET GLOBAL read_only=0"_s); // who looks after the slave has to write there
    });
}

// The master

void Recovery::reach(FormerMaster &former, bool isFollowed) const {
    try {
        former.server.emplace(follower(), schema());
        former.settings = settingsOf(*former.server);
    } catch (const RunTimeError &error) {
        if (isFollowed && error.number() != odbc::Error::ConnectionLost)
            throw; // it is there, and goes on recording
        former.server.reset();
    }
}

// What the other server has recorded comes along, and it records nothing more: that would be lost.
void Recovery::takeOver(ServerConnection &server, FormerMaster &former) const {
    if (!former.server)
        return;
    const SlaveState slave(server);
    if (!slave.isSlave()) {
        // A copy of it that doesn't follow yet has the same term.
        if (isMaster(former.settings) && termOf(former.settings) >= termOf(settingsOf(server)))
            throw RunTimeError(
                0, u"%1 is the master now. Make this server its slave first: it may lack what was "
                   "recorded there."_s.arg(partner()));
        return;
    }
    if (former.server->value(u"SELECT @@server_id"_s) != slave.text("Master_Server_Id"))
        throw RunTimeError(0, u"This server does not follow %1, but another one."_s.arg(partner()));
    explained(u"%1 goes on recording. "_s.arg(partner()), [&] { former.readOnly.emplace(*former.server); });
    const auto end = former.server->query(u"SHOW MASTER STATUS"_s);
    if (end->rowCount() == 0)
        throw RunTimeError(0, u"WARNING: Could not read master status."_s);
    if (!slave.runs()) { // it may only wait for its next attempt
        server.execute(u"STOP SLAVE"_s);
        server.execute(u"START SLAVE"_s);
    }
    const QString wait = u"SELECT MASTER_POS_WAIT(%1,%2,1)"_s.arg(sqlText(end->text(0, 0)), end->text(0, 1));
    QString events;
    const bool isSettled = waitFor(longestWait, [&] {
        events = server.value(wait); // negative as long as there are more
        return (!events.isEmpty() && events != "-1"_L1) || !SlaveState(server).failure().isEmpty();
    });
    if (!isSettled || events.isEmpty() || events == "-1"_L1)
        throw RunTimeError(
            0, u"This server still lacks something that %1 has recorded, which therefore stays the "
               "master. %2"_s.arg(partner(), SlaveState(server).failure()));
}

// Why something that it has received is missing now; usually "".
static QString stopFollowing(ServerConnection &server) {
    server.execute(u"STOP SLAVE IO_THREAD"_s);
    const bool isDone = waitFor(longestWait, [&] {
        const SlaveState slave(server);
        return slave.applies() != "YES"_L1 || slave.isIdle();
    });
    if (!isDone)
        throw RunTimeError(
            0, u"This server is still busy with what it has received from the other one. Please try "
               "again in some minutes."_s);
    const SlaveState slave(server);
    server.execute(u"STOP SLAVE"_s);
    return slave.hasAppliedAll() ? QString() : slave.failure();
}

// The settings of the new master, which tell its slave where the log begins for it.
Recovery::Settings Recovery::beginLog(ServerConnection &server, const FormerMaster &former,
                                      bool wasSlave) const {
    Settings settings = settingsOf(server);
    // For this company the recovery may be new, for its server it is not.
    for (const QString &company : schemas(server)) {
        if (const Settings known = settingsOf(server, company); termOf(known) > termOf(settings))
            settings = known;
    }
    const bool wasMaster = saysMaster(settings);
    if (!wasMaster)
        settings[termKey] = QString::number(std::max(termOf(settings), termOf(former.settings)) + 1);
    // It begins anew, unless there is a slave that may still need the present one: it follows, or was the
    // master before and hasn't come back yet.
    const QString followers = server.value(u"SELECT VARIABLE_VALUE FROM information_schema.GLOBAL_STATUS "
                                           "WHERE VARIABLE_NAME='SLAVES_CONNECTED'"_s);
    const bool isAwaited = former.server ? isMaster(former.settings) : wasMaster;
    if (wasSlave || (followers.toInt() == 0 && !isAwaited))
        settings[positionKey] = resetLog(server);
    logRows(server);
    return settings;
}

// They work for this computer now, and nothing runs at the other one any more; the slave hears of it.
void Recovery::takeMonitors(ServerConnection &server) const {
    server.execute(u"SET SESSION sql_log_bin=1"_s);
    for (const QString &company : schemas(server)) {
        server.execute(u"UPDATE %1.z9moni SET Host=%2 WHERE Host=%3"_s.arg(
            sqlColumn(company), sqlText(m_host), sqlText(m_recoveryHost)));
        server.execute(u"DELETE FROM %1.z9stat WHERE Host<>%2"_s.arg(sqlColumn(company), sqlText(m_host)));
    }
    keepFromLog(server);
}

bool Recovery::BecomeMaster(const ServerLogin &administrator) {
    m_hint.clear();
    return attempt(u"Becoming master"_s, [&] {
        MakeMissingAccounts();
        ServerConnection server(administrator, schema());
        keepFromLog(server);
        std::optional<ReadOnly> readOnly;
        std::optional<Otherwise> otherwise;
        const bool wasSlave = SlaveState(server).isSlave();
        FormerMaster former;
        reach(former, wasSlave);
        if (wasSlave) {
            otherwise.emplace([&] {
                VarnecDbWin::RevokeClientDbUser(server.plain());
                server.execute(u"START SLAVE"_s);
            });
            if (!former.server) // the part that it has sent of its last transaction holds tables
                stopFollowing(server);
            readOnly.emplace(server);
        }
        for (const QString &schema : schemas(server))
            grantPermissions(server, {.company = schema.sliced(directorySchema().size() + 1),
                                      .host = m_server,
                                      .otherHost = m_recoveryIP});
        if (wasSlave) // accounts aren't copied: theirs may have another password by now
            VarnecDbWin::RenewClientPassword(server.plain());
        explained(u"Could not create users. Error: "_s, [&] { usersCreate(server); });
        takeOver(server, former);
        const QString missing = stopFollowing(server);
        const Settings settings = beginLog(server, former, wasSlave);
        m_subject = u"Writting configuration"_s;
        takeMonitors(server);
        writeConfiguration(server, Master, settings);
        if (wasSlave)
            moveCompanies(server, settings);
        // Else it would go on following when it starts next time.
        server.execute(u"RESET SLAVE ALL"_s);
        if (otherwise)
            otherwise->forget();
        if (former.readOnly)
            former.readOnly->stay();
        server.execute(u"SET GLOBAL read_only=0"_s);
        m_message = u"Server started as master successfully."_s;
        if (former.readOnly)
            m_hint = u"Now start %1 as slave: until then, programs that work with it can't record."_s.arg(
                partner());
        else if (!missing.isEmpty())
            m_hint = u"This server lacks the last changes that it had received: "_s + missing;
    });
}

// The slave

static const QString lastFollowed = u"SELECT @@GLOBAL.gtid_slave_pos"_s;

// Positions are domain, server and a number that grows from one transaction to the next.
static qlonglong numberOf(const QString &position) {
    return position.section(u'-', 2).toLongLong();
}

bool Recovery::BecomeSlave(const ServerLogin &administrator) {
    m_hint.clear();
    return attempt(u"Becoming Slave"_s, [&] {
        ServerConnection server(administrator, schema());
        keepFromLog(server);
        grantPermissions(server, {.company = m_company, .onlyFlush = true});
        Settings master;
        QString takenOver; // the other one's last transaction of this server
        explained(u"Could not connect with master. "_s, [&] {
            readMasterStatus(true);
            ServerConnection other(follower(), schema());
            master = settingsOf(other);
            takenOver = other.value(lastFollowed);
        });
        const bool wasSlave = SlaveState(server).isSlave();
        const Settings former = settingsOf(server);
        if (!isMaster(master) || termOf(master) < termOf(former))
            throw RunTimeError(0, u"%1 is no master. Start it as master first."_s.arg(partner()));
        std::optional<ServerConnection> own;
        try {
            own.emplace(supervisor(), schema());
        } catch (const RunTimeError &) {
            throw RunTimeError(0, u"Could not connect local database (%1:%2)"_s.arg(m_server).arg(m_port));
        }
        ReadOnly readOnly(server);
        logRows(server);     // who connects now may stay when it becomes the master
        usersCreate(server); // the master looks at its slave, too
        // A fresh copy of the master tells how far it goes: rows without a key would come twice. It says
        // master, too, in the same term.
        const bool isCopy = saysMaster(former) && termOf(former) == termOf(master);
        const bool hadPartner = namesPartner(former) && !isCopy;
        const QString beginning = master.value(positionKey);
        if (!wasSlave && (hadPartner || numberOf(server.value(lastFollowed)) < numberOf(beginning)))
            server.execute(u"SET GLOBAL gtid_slave_pos="_s + sqlText(beginning));
        follow(*own);
        writeConfiguration(server, Slave,
                           {{termKey, master.value(termKey)},
                            {ownIpKey, master.value(u"RecoveryIP"_s)},
                            {ownPortKey, master.value(u"RecoveryPort"_s)}});
        readOnly.stay(); // until the programs have left it
        if (hadPartner && saysMaster(former) &&
            numberOf(server.value(u"SELECT @@GLOBAL.gtid_binlog_pos"_s)) > numberOf(takenOver))
            m_hint =
                u"This server has recorded something that %1 never got. Copy the databases of that one to "
                "this server: else both differ, also when they change places again."_s.arg(partner());
    });
}

// It goes on from where it was. A former master begins with the log that the new one has begun when it took
// over.
void Recovery::follow(ServerConnection &server) {
    const SlaveState former(server);
    stopFollowing(server);
    Otherwise otherwise([&] {
        server.execute(u"STOP SLAVE"_s);
        server.execute(former.isSlave() ? u"START SLAVE"_s : u"RESET SLAVE ALL"_s);
    });
    const ServerLogin login = follower();
    VarnecDbWin::Execute(server.plain(),
                         u"CHANGE MASTER TO MASTER_HOST=%1,MASTER_PORT=%2,MASTER_USER=%3,MASTER_PASSWORD=%4,"
                         "MASTER_USE_GTID=slave_pos"_s.arg(sqlText(login.host), QString::number(login.port),
                                                           sqlText(login.user), sqlText(login.password)),
                         {login.password});
    // Programs that are busy with the slave itself write into its log: the master's rows take their place.
    server.execute(u"SET GLOBAL slave_exec_mode='IDEMPOTENT'"_s);
    server.execute(u"START SLAVE"_s);
    std::optional<SlaveState> slave;
    const bool isSettled = waitFor(longestWait, [&] {
        slave.emplace(server);
        // Until the master names its log, it may still refuse.
        return (slave->runs() && !slave->text("Master_Log_File").isEmpty()) || !slave->failure().isEmpty();
    });
    if (slave->text("Last_IO_Errno") == "1236"_L1) {
        otherwise.forget();
        server.execute(u"STOP SLAVE"_s);
        server.execute(u"RESET SLAVE ALL"_s);
        throw RunTimeError(
            0, u"The log of %1 lacks what this server needs next. Start that one as master again, "
               "copy its databases to this server, then start this one as slave."_s.arg(partner()));
    }
    if (!isSettled || !slave->runs())
        throw RunTimeError(0, u"This server does not follow %1: %2"_s.arg(partner(), slave->failure()));
    otherwise.forget();
    m_message = u"Server started as slave successfully at log: %1 position: %2"_s.arg(
        slave->text("Master_Log_File"), slave->text("Read_Master_Log_Pos"));
}

bool Recovery::MendRole(const ServerLogin &administrator) {
    return attempt(u"Reading configuration"_s, [&] {
        ServerConnection server(administrator, schema());
        const Settings restored = settingsOf(server);
        const SlaveState slave(server);
        if (!slave.isSlave() || !saysMaster(restored))
            return;
        // The monitors work for the master, and the settings know only the name of this server.
        const QString monitored =
            server.value(u"SELECT Host FROM z9moni WHERE Host NOT IN ('',?) GROUP BY Host ORDER BY COUNT(*) "
                         "DESC LIMIT 1"_s,
                         {restored.value(u"RecoveryHost"_s)});
        m_recoveryIP = slave.text("Master_Host");
        m_recoveryPort = slave.text("Master_Port").toInt();
        m_recoveryHost = monitored.isEmpty() ? m_recoveryIP : monitored;
        keepFromLog(server);
        writeConfiguration(
            server, Slave,
            {{ownIpKey, restored.value(u"RecoveryIP"_s)}, {ownPortKey, restored.value(u"RecoveryPort"_s)}});
    });
}

// The directory may have come from the other server, and lead the programs back there, by any of its names.
// What ran beside the former master runs beside this one now.
void Recovery::moveCompanies(ServerConnection &server, const Settings &settings) const {
    const QString address = settings.value(ownIpKey);
    if (address.isEmpty() || !server.hasSchema(directorySchema()))
        return;
    QStringList companies;
    for (const QString &schema : schemas(server))
        companies << schema.sliced(directorySchema().size() + 1);
    QStringList changes;
    for (const char *host : {"SrvIP", "WebIP"})
        changes << u"%1=IF(%1 IN (DBIP,%2),%3,%1)"_s.arg(QLatin1StringView(host), sqlText(m_recoveryIP),
                                                         sqlText(address));
    for (const char *page : {"Subdomain", "APIHost", "APIHostClient"})
        changes << u"%1=REPLACE(%1,CONCAT('//',DBIP,':'),%2)"_s.arg(QLatin1StringView(page),
                                                                    sqlText(u"//"_s + address + u':'));
    changes << u"DBIP="_s + sqlText(address)
            << u"DBPort="_s + QString::number(settings.value(ownPortKey).toInt());
    server.execute(u"UPDATE %1.comp SET %2 WHERE Id IN (%3)"_s.arg(
        sqlColumn(directorySchema()), changes.join(u','), sqlTextList(companies)));
}

void Recovery::writeConfiguration(ServerConnection &server, RoleNumber role, Settings settings) const {
    settings.insert({{u"RecoveryActive"_s, u"1"_s},
                     {u"RecoveryRole"_s, QString::number(role)},
                     {u"RecoveryHost"_s, m_recoveryHost},
                     {u"RecoveryIP"_s, m_recoveryIP},
                     {u"RecoveryPort"_s, QString::number(m_recoveryPort)}});
    QStringList rows;
    for (const auto &[key, value] : settings.asKeyValueRange())
        rows << u"('CENTRAL',%1,%2)"_s.arg(sqlText(key), sqlText(value));
    for (const QString &company : schemas(server))
        server.execute(
            u"INSERT INTO %1.z9conf (Id_Devi,Var,Val) VALUES %2 ON DUPLICATE KEY UPDATE Val=VALUES(Val)"_s
                .arg(sqlColumn(company), rows.join(u',')));
}

} // namespace console

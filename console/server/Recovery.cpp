#include "console/server/Recovery.h"

#include "console/installation.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/db/VarnekLogWin.h"
#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "core/system/SystemInfo.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace console {

void Recovery::Init(const QString &host, const QString &server, int port, const QString &company,
                    const QString &recoveryHost, const QString &recoveryIP, int recoveryPort) {
    m_host = host.isEmpty() ? systemInfo().ComputerName() : host;
    m_server = server;
    m_port = port;
    m_company = company;
    if (!recoveryHost.isEmpty())
        m_recoveryHost = recoveryHost;
    if (!recoveryIP.isEmpty())
        m_recoveryIP = recoveryIP;
    if (recoveryPort != 0)
        m_recoveryPort = recoveryPort;
}

// Own sentences carry no number.
bool Recovery::attempt(const QString &subject, const std::function<void()> &work) {
    m_subject = subject;
    try {
        work();
        return true;
    } catch (const RunTimeError &error) {
        m_message = error.number() == 0 ? error.description() : QString::fromUtf8(error.what());
        return false;
    }
}

static ServerLogin loginAt(const QString &server, int port, const QString &role) {
    const DatabaseLogin account = InstallationAccount(role);
    return {server, port, account.user, account.password};
}

ServerLogin Recovery::supervisor() const {
    return loginAt(m_server, m_port, u"Recovery"_s);
}

ServerLogin Recovery::follower() const {
    return loginAt(m_recoveryIP, m_recoveryPort, u"Replication"_s);
}

Recovery::Settings Recovery::settingsOf(ServerConnection &server, const QString &company) {
    const QString table = company.isEmpty() ? u"z9conf"_s : sqlColumn(company) + u".z9conf"_s;
    const auto rows =
        server.query(u"SELECT Var,Val FROM %1 WHERE Id_Devi='CENTRAL' AND Var LIKE 'Recovery%'"_s.arg(table));
    Settings settings;
    for (int row = 0; row < rows->rowCount(); ++row)
        settings.insert(rows->text(row, 0), rows->text(row, 1));
    return settings;
}

bool Recovery::ReadConfiguration(const QString &host, const QString &server, int port,
                                 const QString &company) {
    Init(host, server, port, company);
    m_isActive = false;
    m_role = Master;
    m_recoveryHost.clear();
    m_recoveryIP.clear();
    m_recoveryPort = 0;
    m_status = NotKnown;
    return attempt(u"Reading configuration"_s, [this] {
        ServerConnection own(supervisor(), schema());
        const Settings settings = settingsOf(own);
        m_isActive = settings.value(u"RecoveryActive"_s) == "1"_L1;
        m_role = quint8(settings.value(u"RecoveryRole"_s).toUInt());
        m_recoveryHost = settings.value(u"RecoveryHost"_s);
        m_recoveryIP = settings.value(u"RecoveryIP"_s);
        m_recoveryPort = settings.value(u"RecoveryPort"_s).toInt();
    });
}

// Looking at the replication

static QString fallenServer(const QString &error, const char *role, const QString &place) {
    return u"Error: %1. WARNING: It is likely that the connection to the %2 server database has fallen. It "
           u"is "
           "recommended to contact your technical service and check the MySQL service status. If necessary, "
           "start the server recovery procedure available in the User Guide.\nCould not connect with "
           "database "
           "in %3"_s.arg(error, QLatin1StringView(role), place);
}

static QString slaveConfigurationPage() {
    return VarnekLan::helpAddress(u"Recovery_Slave.html"_s);
}

static QString slaveExplanation() {
    return u". This error DOES NOT MEAN that there is a problem in the master server. It is likely that the "
           u"slave "
           "server is not correctly configured. Please re-stablish the slave server by following the "
           "procedure in "
           "the User Guide here "_s +
           slaveConfigurationPage();
}

Recovery::Status Recovery::SlaveStatusFromMaster() {
    std::optional<ServerConnection> slave;
    if (!attempt(u"Checking recovery slave status from master"_s,
                 [&] { slave.emplace(follower(), schema()); })) {
        m_message = fallenServer(m_message, "slave", partner());
        return m_status = NoConnection;
    }
    QString role;
    const bool isRead = attempt(m_subject, [&] {
        role = slave->value(u"SELECT Val FROM z9conf WHERE Id_Devi='CENTRAL' AND Var='RecoveryRole'"_s);
    });
    if (isRead && !role.isEmpty())
        return m_status = role.toInt() == Slave ? PartnerIsSlave : PartnerIsMaster;
    m_message =
        u"ERROR: Cannot verify the slave status from master server as configuration variable could not "
        "be read. Please re-stablish the slave server by following the procedure in the User Guide "
        "here "_s +
        slaveConfigurationPage();
    return m_status = NotKnown;
}

Recovery::MasterStatus Recovery::readMasterStatus(bool ofPartner, int seconds) const {
    std::optional<ServerConnection> server;
    try {
        server.emplace(ofPartner ? follower() : supervisor(), schema(), seconds);
    } catch (const RunTimeError &error) {
        throw RunTimeError(0, ofPartner
                                  ? fallenServer(QString::fromUtf8(error.what()), "master", partner())
                                  : u"WARNING: Supervisor could not connect with database in %1:%2"_s.arg(
                                        m_server, QString::number(m_port)));
    }
    const auto status = server->query(u"SHOW MASTER STATUS"_s);
    if (status->rowCount() == 0)
        throw RunTimeError(0, u"WARNING: Could not read master status."_s);
    const MasterStatus found{status->text(0, status->columnIndex("File"_L1)),
                             status->text(0, status->columnIndex("Position"_L1)).toLongLong()};
    if (found.file.isEmpty() || found.position < 1)
        throw RunTimeError(0, {});
    return found;
}

static QString quoted(const QString &text) {
    return u'"' + text + u'"';
}

// Why a slave does not run. The server tells when an error was, or not.
static QString slaveFailure(const SlaveState &slave) {
    const QString state = u"\nSlave I/O state: "_s + quoted(slave.text("Slave_IO_State"));
    const auto error = [&](const char *number, const char *text, const char *stamp) {
        return u"%1-%2 at %3"_s.arg(slave.text(number), slave.text(text), slave.text(stamp));
    };
    if (slave.receives() == "NO"_L1)
        return u"ERROR: Slave server I/O is not running"_s + slaveExplanation() + state + u"\nIO error: "_s +
               error("Last_IO_Errno", "Last_IO_Error", "Last_IO_Error_Timestamp");
    if (slave.receives() != "YES"_L1)
        return u"ERROR: Slave server I/O is not running (%1)"_s.arg(slave.text("Slave_IO_Running")) +
               slaveExplanation() + state + u"\nStatus is: Trying to connect"_s;
    return u"ERROR: Slave server SQL is not running (%1)"_s.arg(slave.text("Slave_SQL_Running")) +
           slaveExplanation() + state + u"\nOperations error: "_s +
           error("Last_SQL_Errno", "Last_SQL_Error", "Last_SQL_Error_Timestamp");
}

static QString slaveProgress(const SlaveState &slave, const QString &masterFile, qint64 masterPosition) {
    const double position = slave.text("Read_Master_Log_Pos").toDouble();
    const QString progress =
        slave.text("Master_Log_File") != masterFile
            ? u"running and trying to update..."_s
            : u"running and %1% updated."_s.arg(position / double(masterPosition) * 100, 0, 'f', 0);
    return u"Database reports: %1\nStatus is: "_s.arg(quoted(slave.text("Slave_IO_State"))) + progress;
}

Recovery::Status Recovery::SlaveStatusFromSlave() {
    const auto tell = [this](Status status, const QString &message) {
        m_message = message;
        return m_status = status;
    };
    std::optional<SlaveState> slave;
    if (!attempt(u"Checking recovery slave status from slave"_s, [&] {
            ServerConnection own(supervisor(), schema());
            slave.emplace(own);
        }))
        return tell(NoOwnDatabase,
                    u"ERROR: Cannot connect to the slave server local database"_s + slaveExplanation());
    if (!slave->isSlave())
        return tell(SlaveFailed, u"ERROR: Cannot verify the slave status"_s + slaveExplanation());
    constexpr int patience = 5; // somebody waits for this text, also when the master is dead
    MasterStatus master;
    if (!attempt(u"Checking Recovery Status"_s, [&] { master = readMasterStatus(true, patience); }))
        return tell(
            NoConnection,
            u"WARNING: Could not get master status from slave server. It is recommended to wait 1 "
            "minute, as this could be a temporary failure. If the problem gets fixed, you will receive "
            "an email like this indicating that the slave server is \"running and updating\". "
            "Otherwise, asses the failure and, if necessary, initiate the recovery procedure as "
            "indicated in the User Guide here "_s +
                VarnekLan::helpAddress(u"Recovery_Manual.html"_s));
    if (!slave->runs())
        return tell(slave->receives() == "YES"_L1  ? ChangesFail
                    : slave->receives() == "NO"_L1 ? SlaveFailed
                                                   : SlaveConnects,
                    slaveFailure(*slave));
    return tell(SlaveRuns, slaveProgress(*slave, master.file, master.position));
}

bool Recovery::TestConnection(bool isMaster) {
    const QString role = isMaster ? u"master"_s : u"slave"_s;
    m_message = u"Testing Supervisor user in %1: %2"_s.arg(role, m_server);
    const QString testing = m_message;
    if (!attempt(m_subject, [this] { ServerConnection(supervisor(), schema()); })) {
        m_message = u"Could not check Supervisor user in %1. Error: %2\n%3"_s.arg(role, m_message, testing);
        return false;
    }
    m_message = u"Supervisor user is ok in "_s + role;
    if (!isMaster)
        return true;
    const QString next = m_message + u". Testing Replication user in master: "_s + m_recoveryIP;
    const bool isOpen = attempt(m_subject, [this] { ServerConnection(follower(), schema()); });
    m_message = isOpen ? next : u"Could not check Replication user in master.\n"_s + next;
    return isOpen;
}

// What terminals ask for, and the settings

bool Recovery::TerminalsRequestsExist(QString &since) {
    constexpr int patience = 300; // seconds
    since = VarnekUtiCommon::DateToStamp(clockwork::localNow().addSecs(-patience));
    QString request;
    return attempt(m_subject,
                   [&] {
                       request =
                           ServerConnection(supervisor(), schema())
                               .value(
                                   u"SELECT DateTime FROM z9recr WHERE Processed=0 AND DateTime>=? LIMIT 1"_s,
                                   {since});
                   }) &&
           !request.isEmpty();
}

bool Recovery::TerminalsRequestsMarkAsProcessed(const QString &since) {
    return attempt(m_subject, [&] {
        ServerConnection(supervisor(), schema())
            .execute(u"UPDATE z9recr SET Processed=1 WHERE Processed=0 AND DateTime>="_s + sqlText(since));
    });
}

void Recovery::Purge(int days) {
    const QString oldest = VarnekUtiCommon::DateToStamp(clockwork::localNow().addDays(-days));
    if (!attempt(m_subject, [&] {
            ServerConnection(supervisor(), schema())
                .execute(u"DELETE FROM z9recr WHERE DateTime<"_s + sqlText(oldest));
        }))
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"Recovery.Purge"_s, m_message);
}

bool Recovery::WriteConfigurationDisable() {
    return attempt(u"Writting configuration"_s, [this] {
        ServerConnection own(supervisor(), schema());
        keepFromLog(own);
        own.execute(u"UPDATE z9conf SET Val='0' WHERE Var='RecoveryActive'"_s);
    });
}

} // namespace console

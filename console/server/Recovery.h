// A second database server that follows the main one and can take its place. One has the role master, which
// all programs work with; the other one, the slave, copies what the master records.
//
// Two accounts of the installation work here: "Recovery" looks at servers and switches them, and with
// "Replication" one server reads the other. Members that can fail tell why in Msg, without any password.
#pragma once
#include "console/server/replication.h"

namespace console {

struct CompanyRights;

class Recovery {
public:
    enum RoleNumber : quint8 { Master, Slave };
    // Of the last look at the replication.
    enum Status : quint8 {
        SlaveFailed = 0,
        SlaveConnects = 1, // to the master
        NoConnection = 2,
        SlaveRuns = 3,
        NotKnown = 4,
        PartnerIsMaster = 5,
        PartnerIsSlave = 7,
        NoOwnDatabase = 8,
        ChangesFail = 10 // the slave receives them, but can't make them
    };

    // This server and the other one. Without a name this computer is meant; of the other one, what is empty
    // or 0 stays as it was.
    void Init(const QString &host, const QString &server, int port, const QString &company,
              const QString &recoveryHost = {}, const QString &recoveryIP = {}, int recoveryPort = 0);
    // The other server and the role are those that the company's settings name.
    bool ReadConfiguration(const QString &host, const QString &server, int port, const QString &company);

    // A backup that was restored at the master has brought its settings here, which name this server as the
    // other one: it becomes the slave again that it is.
    bool MendRole(const ServerLogin &administrator);

    bool Active() const { return m_isActive; }
    quint8 Role() const { return m_role; }
    QString Subject() const { return m_subject; } // what is being done
    QString Msg() const { return m_message; }
    QString Hint() const { return m_hint; } // what to know or to do after a success; usually ""
    Status LastStatus() const { return m_status; }
    void setLastStatus(Status status) { m_status = status; }

    Status SlaveStatusFromMaster();
    Status SlaveStatusFromSlave();
    // Can both accounts be used there? The second one matters on a master.
    bool TestConnection(bool isMaster);

    // Both need an administrator of this server. While both servers answer, nothing that was recorded is
    // lost: first the slave becomes the master and takes over all there is, then the former master its slave.
    // After a failure the former roles hold.
    bool BecomeMaster(const ServerLogin &administrator);
    bool BecomeSlave(const ServerLogin &administrator);
    // The rest of the latter: nobody follows this server any more, and no program works with it.
    bool UsersDrop(const ServerLogin &administrator, const QString &slaveHost);
    bool UsersRevoke(const ServerLogin &administrator);

    // Terminals that found no main server have asked for this one in the last five minutes. The stamp is for
    // the second one.
    bool TerminalsRequestsExist(QString &since);
    bool TerminalsRequestsMarkAsProcessed(const QString &since);
    void Purge(int days);
    bool WriteConfigurationDisable();

private:
    struct FormerMaster;
    using Settings = QHash<QString, QString>;
    struct MasterStatus {
        QString file;
        qint64 position = 0;
    };

    bool attempt(const QString &subject, const std::function<void()> &work);
    QString schema() const { return companySchema(m_company); }
    QString partner() const { return m_recoveryIP + u':' + QString::number(m_recoveryPort); }
    ServerLogin supervisor() const; // of this server
    ServerLogin follower() const;   // of the other one
    MasterStatus readMasterStatus(bool ofPartner, int seconds = ServerConnection::patience) const;
    static Settings settingsOf(ServerConnection &server, const QString &company = {}); // its schema
    bool namesPartner(const Settings &settings) const;
    bool isMaster(const Settings &ofPartner) const;
    QStringList schemas(ServerConnection &server) const;
    void grantPermissions(ServerConnection &server, const CompanyRights &rights) const;
    void usersCreate(ServerConnection &server) const;
    void reach(FormerMaster &former, bool isFollowed) const;
    void takeOver(ServerConnection &server, FormerMaster &former) const;
    Settings beginLog(ServerConnection &server, const FormerMaster &former, bool wasSlave) const;
    void takeMonitors(ServerConnection &server) const;
    void follow(ServerConnection &server);
    void moveCompanies(ServerConnection &server, const Settings &settings) const;
    void writeConfiguration(ServerConnection &server, RoleNumber role, Settings settings) const;

    QString m_host;
    QString m_server;
    int m_port = 0;
    QString m_company;
    bool m_isActive = false;
    quint8 m_role = Master;
    QString m_recoveryHost;
    QString m_recoveryIP;
    int m_recoveryPort = 0;
    QString m_subject;
    QString m_message;
    QString m_hint;
    Status m_status = NotKnown;
};

} // namespace console

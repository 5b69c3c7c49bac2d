#include "console/company/companySetup.h"

#include "console/company/modAdminUser.h"
#include "console/company/processChanges.h"
#include "console/confValues.h"
#include "console/installation.h"
#include "core/common/modCommon.h"
#include "core/db/Session.h"
#include "core/db/VarnekLogWin.h"
#include "core/db/statements.h"
#include "core/system/CSHA256.h"
#include "data/machine/monitors.h"
#include "data/people/Pers.h"
#include "data/people/dashboards.h"
#include "platform/clock.h"
#include "platform/identity.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace console {
namespace {

const QString firstProcess = u"0001"_s;
const QString reportsPerson = u"ZREPORTS_CACHE"_s;
constexpr int passwordLength = 12; // of those that nobody types
constexpr qint64 allRoles = 4398046511103;
constexpr qint64 centralAccount = qint64(1) << Pers::HasCentralAccount;
constexpr qint64 reportsRole = 524288;

void run(const QStringList &statements) {
    for (const QString &statement : statements)
        database::execute(statement);
}

class Setup {
public:
    Setup(const ServerLogin &administrator, const QString &identifier, const NewCompany &company)
        : m_administrator(administrator), m_identifier(identifier), m_company(company),
          m_template(company.templateName.toUpper()), m_computer(identity::computerName()),
          m_isHosted(IsHostedServer(m_computer)) {}

    void all() {
        writeSettings();
        emptyHistory();
        run({u"UPDATE z9mach SET AllowConf=3,PrShort=3,LockRec=240"_s});
        database::execute(u"UPDATE z9moni SET Host=?,Val=0,Upd='',mls=0,LastRef='',ValSent=0,UpdSent=0,"
                          "mlsSent=0,Since=''"_s,
                          {m_computer});
        adjustToTemplate();
        writePersons();
        if (m_isHosted)
            makeRemoteAdministrator();
        completeRelations();
        makeDashboards();
    }

private:
    using Settings = QList<std::pair<QString, QString>>;

    static void store(const Settings &settings) {
        for (const auto &[key, value] : settings)
            VarnecConfWin::StoreConfValue(u"CENTRAL"_s, key, value);
    }

    void writeSettings() {
        const auto scrambled = [](const QString &text) { return modCommon::EncryptText(text, {}); };
        const auto &person = m_company.administrator;
        const QString pages = m_company.folder + u"\\websrv\\Apache\\htdocs"_s;
        store({{u"LogDetail"_s, u"2"_s},
               {u"AutoUpdateDBUser"_s, scrambled(m_administrator.user)},
               {u"AutoUpdateDBUserPassword"_s, scrambled(m_administrator.password)},
               {u"ClientInfo_Name"_s, m_company.name},
               {u"ClientInfo_ContactPerson"_s, person.firstName + u' ' + person.lastName},
               {u"ClientInfo_ContactEmail"_s, m_company.email},
               {u"GenDif"_s, u"0"_s},
               {u"MoniRemotePass"_s, RandomPassword(passwordLength)}, // in plain text
               {u"MultiServerIP"_s, u"127.0.0.1"_s},
               {u"MultiServerPort"_s, QString::number(m_company.database.port)},
               {u"NotEmailFromName"_s, m_company.name + u" at tarsk Z9"_s},
               {u"PortBase"_s, QString::number(m_company.central.port)},
               {u"ReportsServerRoot"_s, u"C:\\Program Files\\tarsk\\tarskZ9\\Server"_s},
               {u"ReportsDocumentRoot"_s, pages},
               {u"WebServerIP"_s, m_company.web.host},
               {u"WebServerPort"_s, QString::number(m_company.web.port)},
               {u"ReportsWizardConfiguration_Show"_s, u"1"_s},
               {u"AutoCalcBigData"_s, u"1"_s},
               {u"BigDataReadySince"_s, localform::shortDate(clockwork::localNow())},
               {u"NotifyAlerts"_s, u"1"_s},
               {u"NotifyPendAutoCtrl"_s, u"1"_s},
               {u"NotifyNotDoneAutoCtrl"_s, u"1"_s},
               {u"NotifyNotJustifiedTU"_s, u"1"_s},
               {u"BackupsPathSource"_s, pages + u"\\tarskZ9\\backups\\"_s + m_identifier},
               {u"BackupsCompressionPassword"_s, scrambled(person.password)},
               {u"BackupsDeleteOlderThan"_s, u"30"_s}});
        store(m_isHosted ? settingsOfHosted() : settingsOfOthers());
    }
    Settings settingsOfHosted() const {
        return {{u"BackupsPathDestination"_s,
                 u"C:\\tarsk\\OneDrive - TARSK\\Backups_%1\\%2"_s.arg(m_computer, m_identifier)},
                {u"RemoteAppsURL"_s, u"https://%1.%2/RDWeb"_s.arg(
                                         m_computer.toLower(), InstallationSetting(u"RemoteAppsDomain"_s))}};
    }
    // Whoever looks after the installation may want a copy of what is notified.
    static Settings settingsOfOthers() {
        const QString mailbox = InstallationSetting(u"CommunityMailbox"_s);
        return mailbox.isEmpty()
                   ? Settings()
                   : Settings{{u"NotEmailCc"_s, mailbox}, {u"NotEmailCcName"_s, u"Tarsk Community"_s}};
    }

    static void emptyHistory() {
        for (const char *table : {"outb", "logs", "molo", "opcs", "reca", "tspr", "tstu", "tspr_h", "tstu_h",
                                  "stat", "msgs", "regi", "regi_h"})
            database::execute(u"DELETE FROM z9"_s + QLatin1StringView(table));
    }

    void adjustToTemplate() {
        if (m_template == "MANUAL MONITORING 1 PROCESS"_L1) {
            // An hour for those who forget to switch a machine on.
            run({u"DELETE FROM z9lima"_s, u"DELETE FROM z9dema"_s, u"DELETE FROM z9deli"_s,
                 u"DELETE FROM z9pema"_s, u"DELETE FROM z9peli"_s, u"DELETE FROM z9pers"_s,
                 u"UPDATE z9conf SET Val=1 WHERE Var='MoniAutomaticUpdate'"_s,
                 u"UPDATE z9mach SET Man=8,PrShort=3600"_s, u"DELETE FROM z9moni"_s});
            VarnecConfWin::EnsureMoniLogVar();
            modCentralWin::ProcProcessesChanged();
            modCentralWin::RecalcMachineMan();
        } else if (m_template == "WORK MANAGEMENT"_L1) {
            renameFirstProcess();
        } else if (m_template == "PHTBOX"_L1) {
            run({u"UPDATE z9moni SET DCOM=''"_s});
        } else if (m_template == "1TBOX"_L1) {
            database::execute(u"UPDATE z9moni SET DCOM=?"_s,
                              {m_company.folder + u"\\auto\\"_s + m_identifier + u"\\1TBOX.fcs"_s});
        } else if (m_template == "OPC"_L1 || m_template == "LOCAL"_L1) {
            const ServerAddress &opc = m_company.opc;
            database::execute(u"UPDATE z9moni SET OpcServer=?"_s, {opc.port == 0 ? opc.host : opc.text()});
        }
    }

    // A person's work is a process of its own, called by the initials without their accents.
    void renameFirstProcess() {
        const auto initial = [](const QString &name) {
            const QString plain = name.normalized(QString::NormalizationForm_D);
            const auto letter = std::ranges::find_if(
                plain, [](QChar c) { return c.isLetter() && !modCommon::HasInvalidNameChars(QString(c)); });
            return letter == plain.end() ? QString() : QString(letter->toUpper());
        };
        const auto &person = m_company.administrator;
        const QString initials = initial(person.firstName) + initial(person.lastName);
        m_ownProcess = (initials.isEmpty() ? u"P"_s : initials) + u"0000"_s; // alone it is reserved
        QString error;
        if (!modCommon::RenameProcess(
                firstProcess, m_ownProcess, [](int, int) {}, error))
            throw Refusal{error};
        database::execute(u"UPDATE z9mach SET `Desc`=?,Resps=? WHERE Id=?"_s,
                          {m_ownProcess, person.id, m_ownProcess});
        run({u"REPLACE INTO z9gamp (Id) VALUES ('ADMIN')"_s});
    }

    // The cache of reports logs in like a person.
    void writePersons() {
        const QString chosen = InstallationPassword(u"ReportsCachePassword"_s);
        const QString password = chosen.isEmpty() ? RandomPassword(passwordLength) : chosen;
        writePerson({{"Id", reportsPerson},
                     {"Roles", reportsRole},
                     {"Pass", CSHA256::SHA256(password)},
                     {"Lang", m_company.language},
                     {"Name", u"Do not remove this user"_s},
                     {"LastName", u"or the cache of reports will not work"_s}});
        store({{u"ReportsCacheUserName"_s, reportsPerson}, {u"ReportsCachePassword"_s, password}});
        const auto &person = m_company.administrator;
        writePerson({{"Id", person.id},
                     {"Roles", m_company.email.isEmpty() ? allRoles & ~centralAccount : allRoles},
                     {"Pass", CSHA256::SHA256(person.password)},
                     {"Lang", m_company.language},
                     {"Email01", m_company.email},
                     {"Tooltips", 1},
                     {"Name", person.firstName},
                     {"LastName", person.lastName},
                     {"ScheduleFields", 268435455},
                     {"OrderScheFields", 1}});
        for (const char *table : {"shif", "team"}) // until somebody else is chosen
            database::execute(u"UPDATE z9%1 SET Id_Resp=? WHERE Id_Resp=''"_s.arg(QLatin1StringView(table)),
                              {person.id});
        if (!m_ownProcess.isEmpty())
            database::execute(u"UPDATE z9pers SET Id_Proc=? WHERE Id=?"_s, {m_ownProcess, person.id});
    }
    // One that the template has keeps what isn't named.
    static void writePerson(const QList<std::pair<const char *, QVariant>> &values) {
        QStringList columns, places, changes;
        QVariantList bound;
        for (const auto &[name, value] : values) {
            const QString column = QLatin1StringView(name);
            columns << column;
            places << u"?"_s;
            changes << u"%1=VALUES(%1)"_s.arg(column);
            bound << value;
        }
        database::execute(u"INSERT INTO z9pers (%1) VALUES (%2) ON DUPLICATE KEY UPDATE %3"_s.arg(
                              columns.join(u','), places.join(u','), changes.join(u',')),
                          bound);
    }

    void makeRemoteAdministrator() const {
        const auto &person = m_company.administrator;
        ServerConnection server(m_administrator);
        QString error;
        if (!modAdminUser::AdminUser_New(server.plain(), m_company.database.host,
                                         {.company = m_identifier,
                                          .user = person.id,
                                          .password = person.password,
                                          .firstName = person.firstName,
                                          .lastName = person.lastName,
                                          .email = m_company.email},
                                         error))
            VarnekLogWin::WriteLogRecord(VarnekLogWin::Warning, u"AdminUser_New"_s, error);
    }

    // Everybody sees everything, everywhere.
    static void completeRelations() {
        run({u"INSERT IGNORE INTO z9lima (SELECT z9line.Id,z9mach.Id,0 FROM z9line,z9mach)"_s,
             u"INSERT IGNORE INTO z9dema (SELECT z9devi.Id,z9mach.Id FROM z9devi,z9mach)"_s,
             u"INSERT IGNORE INTO z9deli (SELECT z9devi.Id,z9line.Id FROM z9devi,z9line)"_s,
             u"INSERT IGNORE INTO z9pema (SELECT z9pers.Id,z9mach.Id FROM z9pers,z9mach)"_s,
             u"INSERT IGNORE INTO z9peli (SELECT z9pers.Id,z9line.Id,0 FROM z9pers,z9line)"_s});
    }

    void makeDashboards() const {
        for (const char *table : {"reta", "refa", "pefv", "tade"})
            database::execute(u"DELETE FROM z9"_s + QLatin1StringView(table));
        QStringList processes;
        if (m_template == "SIMULATION 4 PROCESSES"_L1)
            processes = {u"0001"_s, u"0002"_s, u"0003"_s, u"0004"_s};
        else if (m_template == "COMMUNITY SIMULATION 1 PROCESS"_L1 ||
                 m_template == "MANUAL MONITORING 1 PROCESS"_L1)
            processes = {firstProcess};
        else if (m_template == "WORK MANAGEMENT"_L1)
            processes = {m_ownProcess};
        QString failed;
        for (const QString &process : std::as_const(processes)) {
            QString error; // the log has it
            if (!modCentralWin::Dashboard_Create_For_Process({m_company.language,
                                                              m_company.administrator.id,
                                                              u"ALL"_s,
                                                              process,
                                                              u"INIT"_s,
                                                              {u"INIT"_s}},
                                                             error))
                failed = process;
        }
        if (!failed.isEmpty())
            throw Refusal{u"Could not create dashboard for process "_s + failed};
    }

    const ServerLogin &m_administrator;
    QString m_identifier;
    const NewCompany &m_company;
    QString m_template;
    QString m_computer;
    bool m_isHosted;
    QString m_ownProcess; // of the administrator
};

} // namespace

void SetUpCompany(const ServerLogin &administrator, const QString &identifier, const NewCompany &company) {
    Session session;
    session.account = program().account; // driver and schema of this installation
    session.account.host = administrator.host;
    session.account.port = administrator.port;
    session.account.user = administrator.user;
    session.account.password = administrator.password;
    session.company.CurrentCompanyId = identifier;
    session.company.CurrentDBIP = administrator.host;
    session.company.CurrentDBPort = administrator.port;
    if (const odbc::Error error = session.open())
        throw RunTimeError(error.number, error.text);
    const Session::Turn turn(session);
    Setup(administrator, identifier, company).all();
}

} // namespace console

// Making a company as a whole, and removing it.
#include "console/company/Company.h"

#include "comm/modReportsCacheCommon.h"
#include "console/company/linkedCopy.h"
#include "console/company/modAdminUser.h"
#include "console/installation.h"
#include "console/server/serverLogins.h"
#include "core/common/capitals.h"
#include "core/system/RunTimeError.h"
#include "platform/identity.h"
#include "platform/paths.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace console {
namespace {

// Windows live on during the pauses: nobody may begin a second time meanwhile.
class OnlyOne {
public:
    OnlyOne() : m_isFirst(!std::exchange(isAtWork, true)) {}
    ~OnlyOne() {
        if (m_isFirst)
            isAtWork = false;
    }
    OnlyOne(const OnlyOne &) = delete;
    OnlyOne &operator=(const OnlyOne &) = delete;
    explicit operator bool() const { return m_isFirst; }

    static constexpr auto reason = "Another company is being made or removed."_L1;

private:
    static inline bool isAtWork = false;
    bool m_isFirst;
};

// Empty: nothing is missing. Identifiers become names of databases, services and folders.
QString faultOf(const NewCompany &wanted) {
    static const QRegularExpression identifier(u"^[0-9A-Za-z]{0,10}\\z"_s);
    if (!identifier.match(wanted.identifier).hasMatch())
        return u"Invalid company identifier"_s;
    if (wanted.administrator.id.isEmpty() || wanted.administrator.password.isEmpty())
        return u"Nobody could log in to the company: its administrator needs an identifier and a password."_s;
    constexpr int longestPerson = 32;
    if (wanted.administrator.id.size() > longestPerson)
        return u"The administrator's identifier can have %1 characters at most."_s.arg(longestPerson);
    return {};
}

constexpr qint64 companyRole = 4096; // administrates the company

// They had accounts of their own on the server.
void removeAdministrators(ServerConnection &server, const QString &identifier) {
    try {
        const auto persons = server.query(
            u"SELECT Id FROM %1.z9pers WHERE Roles & %2"_s.arg(sqlColumn(companySchema(identifier)))
                .arg(companyRole));
        for (const QString &person : persons->texts(0)) {
            // From where it may come besides this computer.
            const auto hosts = server.query(
                u"SELECT Host FROM mysql.user WHERE User=? AND Host NOT IN ('localhost','127.0.0.1','%')"_s,
                {identifier + u'_' + person});
            QString error;
            modAdminUser::AdminUser_Delete(server.plain(), hosts->texts(0).value(0), identifier, person,
                                           error);
            if (!error.isEmpty())
                qWarning().noquote() << error;
        }
    } catch (const RunTimeError &error) { // a half-made company may have no persons yet
        qWarning().noquote() << "Administrators of company" << identifier << "stay:" << error.what();
    }
}

} // namespace

bool Company::Create(const NewCompany &given) {
    m_result.clear();
    m_identifier.clear();
    m_hasDatabase = m_hasCopy = m_hasServices = false;
    NewCompany wanted = given;
    wanted.administrator.id = inCapitals(given.administrator.id.trimmed());
    const OnlyOne turn;
    m_result = turn ? faultOf(wanted) : QString(OnlyOne::reason);
    if (!m_result.isEmpty())
        return false;
    ServerAddress directory = wanted.database;
    if (!attempt(u"Create"_s, [&] { directory.host = IPto127(directory.host); }))
        return false;
    NewCompany stored = wanted;
    stored.database.host = HostResolve(wanted.database.host);
    stored.central.host = HostResolve(wanted.central.host);
    m_identifier = CreateInCompDirectory(directory, stored);
    if (m_identifier.isEmpty())
        return false;
    const QString where = u" (main server %1)"_s.arg(wanted.mainDatabase.text());
    if (attempt(
            u"Create"_s, [&] { make(directory, wanted); }, where))
        return true;
    const QString reason = m_result;
    takeBack(directory, wanted);
    m_result = reason;
    return false;
}

void Company::make(const ServerAddress &directory, const NewCompany &wanted) {
    const auto require = [this](bool isDone, const QString &otherwise) {
        if (!isDone)
            throw Refusal{otherwise.arg(m_result)};
    };
    constexpr int untilAllServe = 5000;
    bool hasChanged = false;
    MakeMissingAccounts();
    require(DatabaseCreate(m_identifier, wanted), u"Company database could not be created due to: %1"_s);
    m_hasServices = true;
    require(Services(m_identifier, AllServices, true, false, directory, wanted.folder, hasChanged),
            u"Company database and files could be created but services could not be registered: %1"_s);
    require(
        modReportsCacheCommon::ReportsCacheSchedule(m_identifier, directory.port, wanted.folder, m_result),
        u"Company was created ok but Reports Cache task could not be scheduled: %1"_s);
    require(Services(m_identifier, AllServices, true, true, wanted.database, wanted.folder, hasChanged),
            u"Error in Company.Create: services could not be started (%1)"_s);
    pause(untilAllServe);
}

// A database that was there before stays.
void Company::takeBack(const ServerAddress &directory, const NewCompany &wanted) {
    const bool isTakenBack = insist([&] {
        return m_hasDatabase ? remove(directory, m_identifier, wanted.folder, m_hasServices)
                             : DeleteFromCompDirectory(directory, m_identifier);
    });
    if (!isTakenBack)
        qWarning().noquote() << "Company" << m_identifier << "could not be taken back:" << m_result;
    if (m_hasCopy)
        insist([&] { return dropLinkedCopy(wanted.mainDatabase, m_identifier); });
}

bool Company::insist(const std::function<bool()> &work) {
    constexpr int mostAttempts = 10;
    constexpr int untilNext = 3000;
    for (int attempt = 1; !work(); ++attempt) {
        if (attempt == mostAttempts)
            return false;
        pause(untilNext);
    }
    return true;
}

bool Company::Destroy(const ServerAddress &server, const QString &identifier, const QString &folder) {
    static const QRegularExpression tenDigits(u"^[0-9]{10}\\z"_s);
    const OnlyOne turn;
    if (!turn || !tenDigits.match(identifier).hasMatch()) {
        m_result = turn ? u"Invalid company identifier"_s : QString(OnlyOne::reason);
        return false;
    }
    return remove(server, identifier, folder, true);
}

bool Company::remove(const ServerAddress &server, const QString &identifier, const QString &folder,
                     bool hasServices) {
    m_result.clear();
    return attempt(u"Destroy"_s, [&] {
        const ServerLogin administrator = administratorOf(server);
        QString message;
        modReportsCacheCommon::ReportsCacheUnschedule(identifier, true, message);
        if (hasServices) { // only they write into the company's folder
            removeServices(server, identifier, folder);
            DirDelete(paths::toOpen(folder + u"\\auto\\"_s + identifier));
        }
        ServerConnection connection(administrator, {}, ServerConnection::patienceToDrop);
        const QString schema = companySchema(identifier);
        if (connection.hasSchema(schema)) {
            if (IsHostedServer(identity::computerName()))
                removeAdministrators(connection, identifier);
            connection.execute(u"DROP DATABASE "_s + sqlColumn(schema));
        }
        const QString directory = sqlColumn(directorySchema());
        connection.execute(u"DELETE FROM %1.comp WHERE Id=?"_s.arg(directory), {identifier});
        connection.execute(u"DELETE FROM %1.user WHERE Id_Comp=?"_s.arg(directory), {identifier});
    });
}

} // namespace console

#include "console/company/modAdminUser.h"

#include "console/installation.h"
#include "console/server/ServerConnection.h"
#include "console/server/VarnecDbWin.h"
#include "core/db/VarnekLogWin.h"
#include "core/system/RunTimeError.h"
#include "platform/process.h"

using namespace Qt::StringLiterals;

namespace modAdminUser {
namespace {

const QString everywhere = u"%"_s;

// Which rules the password breaks.
QStringList weaknesses(const QString &password) {
    constexpr int shortest = 7;
    const auto has = [&](char16_t first, char16_t last) {
        return std::ranges::any_of(password, [&](QChar c) { return c >= first && c <= last; });
    };
    QStringList missing;
    if (password.size() < shortest)
        missing << u"have 7 or more characters"_s;
    if (!has(u'A', u'Z'))
        missing << u"have at least 1 upper letter"_s;
    if (!has(u'a', u'z'))
        missing << u"have at least 1 lower letter"_s;
    if (!has(u'0', u'9'))
        missing << u"have at least 1 number"_s;
    return missing;
}

// A common name may hold signs that mean something in the path to it.
QString escapedName(const QString &name) {
    QString escaped;
    for (const QChar c : name) {
        if (u",\\#+<>;\"="_s.contains(c))
            escaped += u'\\';
        escaped += c;
    }
    return escaped;
}

// False: the tool can't be started. What it answers counts for nobody but the log, which never gets the
// arguments: a password stands there.
bool runTool(const QString &procedure, const QString &tool, const QStringList &arguments, QString &error) {
    const std::optional<int> code = process::runAndWait(tool, arguments);
    if (!code) {
        error = u"Error in %1: ExecCmd returned 0"_s.arg(procedure);
        return false;
    }
    if (*code != 0)
        VarnekLogWin::WriteLogRecord(VarnekLogWin::Warning, procedure,
                                     u"%1 ended with code %2"_s.arg(tool).arg(*code));
    return true;
}

template <typename Work>
bool tell(const QString &procedure, QString &error, const Work &work) {
    try {
        work();
        return true;
    } catch (const RunTimeError &failure) {
        error = u"Error in %1: "_s.arg(procedure) + QString::fromUtf8(failure.what());
        return false;
    }
}

} // namespace

bool AdminUser_New(odbc::Connection &server, const QString &host, const AdminUser &person, QString &error) {
    return AdminWindowsUser_New(person, error) && AdminMySQLUser_New(server, host, person, error);
}

bool AdminUser_Delete(odbc::Connection &server, const QString &host, const QString &company,
                      const QString &user, QString &error) {
    AdminMySQLUser_Delete(server, host, company, user, error);
    AdminWindowsUser_Delete(company, user, error);
    return true;
}

bool AdminWindowsUser_New(const AdminUser &person, QString &error) {
    constexpr int longestName = 20;
    const QString procedure = u"AdminWindowsUser_New"_s;
    const QString firstName = person.firstName.isEmpty() ? person.company : person.firstName;
    const QString lastName = person.lastName.isEmpty() ? person.user : person.lastName;
    if (person.account().size() > longestName) {
        error = u"Error in %1: user id %2 is more than 20 characters"_s.arg(procedure, person.account());
        return false;
    }
    if (const QStringList missing = weaknesses(person.password); !missing.isEmpty()) {
        error = u"Password is not strong enough. Should: "_s + missing.join(u',');
        return false;
    }
    if (firstName.isEmpty() || lastName.isEmpty() || person.email.isEmpty()) {
        error = u"Error in %1: Name (%2), LastName (%3) or email (%4) are empty"_s.arg(
            procedure, firstName, lastName, person.email);
        return false;
    }
    QStringList arguments{u"user"_s,
                          u"CN=%1,%2"_s.arg(escapedName(firstName + u' ' + lastName),
                                            console::InstallationSetting(u"AdministratorsContainer"_s)),
                          u"-samid"_s,
                          person.account(),
                          u"-pwd"_s,
                          person.password,
                          u"-pwdneverexpires"_s,
                          u"yes"_s,
                          u"-email"_s,
                          person.email,
                          u"-desc"_s,
                          u"If you remove this, the corresponding user will not be able to use tarsk Z9 "
                          "remote apps."_s,
                          u"-mustchpwd"_s,
                          u"no"_s,
                          u"-disabled"_s,
                          u"no"_s};
    if (person.expiryDays > AdminUser::never)
        arguments << u"-acctexpires"_s << QString::number(person.expiryDays);
    return runTool(procedure, u"dsadd"_s, arguments, error);
}

bool AdminWindowsUser_Delete(const QString &company, const QString &user, QString &error) {
    return runTool(u"AdminWindowsUser_Delete"_s, u"net"_s, {u"user"_s, company + u'_' + user, u"/delete"_s},
                   error);
}

bool AdminMySQLUser_New(odbc::Connection &server, const QString &host, const AdminUser &person,
                        QString &error) {
    return tell(u"AdminMySQLUser_New"_s, error, [&] {
        const QString schema = sqlColumn(console::companySchema(person.company));
        for (const QString &from : VarnecDbWin::HostsWith({everywhere, host})) {
            const QString account = VarnecDbWin::AccountAt(person.account(), from);
            VarnecDbWin::CreateAccount(server, account, person.password);
            VarnecDbWin::ChangeAccounts(
                server, u"GRANT SELECT,LOCK TABLES,INSERT,UPDATE,DELETE,EXECUTE,CREATE ON %1.* TO %2"_s.arg(
                            schema, account));
        }
    });
}

bool AdminMySQLUser_Delete(odbc::Connection &server, const QString &host, const QString &company,
                           const QString &user, QString &error) {
    return tell(u"AdminMySQLUser_Delete"_s, error, [&] {
        for (const QString &from : VarnecDbWin::HostsWith({everywhere, host}))
            VarnecDbWin::DropAccount(server, VarnecDbWin::AccountAt(company + u'_' + user, from));
    });
}

} // namespace modAdminUser

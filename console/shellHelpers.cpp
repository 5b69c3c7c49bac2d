#include "console/shellHelpers.h"

#include "core/system/DatabaseSettings.h"
#include "core/system/RunTimeError.h"
#include "platform/paths.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace {

DatabaseAccount clientAccount() {
    DatabaseAccount account;
    readDatabaseSettings(paths::clientFolder() + u"/database.ini"_s, account);
    return account;
}

// Errors quote what the server didn't understand: the password may stand there.
void execute(odbc::Connection &server, const QString &statement, const QString &secret) {
    if (server.execute(statement) >= 0)
        return;
    QString text = server.lastError().text;
    if (!secret.isEmpty())
        text.replace(secret, u"*"_s);
    throw RunTimeError(server.lastError().number, text);
}

} // namespace

void VarnecDbWin::CreateClientDbUser(odbc::Connection &server, const QString &otherHost) {
    const DatabaseAccount account = clientAccount();
    if (account.user.isEmpty() || account.password.isEmpty())
        throw RunTimeError(RunTimeError::InvalidArgument,
                           u"This computer has no account of its own in database.ini."_s);
    QStringList hosts{u"localhost"_s, u"127.0.0.1"_s};
    if (!otherHost.isEmpty())
        hosts << otherHost;
    for (const QString &host : std::as_const(hosts)) {
        const QString user = sqlText(account.user) + u'@' + sqlText(host);
        const QString identified = user + u" IDENTIFIED BY "_s + sqlText(account.password);
        execute(server, u"CREATE USER IF NOT EXISTS "_s + identified, account.password);
        execute(server, u"ALTER USER "_s + identified,
                account.password); // it may be that of a former installation
        execute(server,
                u"GRANT CREATE,DROP,SELECT,LOCK TABLES,INSERT,UPDATE,DELETE,EXECUTE ON *.* TO "_s + user, {});
    }
}

namespace console {

void ReportEmailFailure(const QString &reason) {
    ui::messageBox(u"Email could not be sent, reason: "_s + reason, ui::StopIcon);
}

void ReportEmailSent() {
    ui::messageBox(u"eMail sent OK"_s, ui::InformationIcon);
}

bool CheckImagesPath(const ServerSession &session) {
    const QString folder = paths::programFolder() + u"/img/"_s + session.companyId();
    QFile probe(paths::toOpen(folder) + u"/_tmp.txt"_s);
    if (paths::isSafeName(session.companyId()) && probe.open(QIODevice::WriteOnly) &&
        probe.write("A\r\n") == 3 && probe.remove())
        return false;
    ui::messageBox(u"Path for images '%1' not present or not available to write files."_s.arg(folder),
                   ui::StopIcon);
    return true;
}

bool ReportClientUserResult(const ServerLogin &administrator, bool reset, QString &message) {
    constexpr auto everywhere = "%"_L1; // terminals have no fixed address
    try {
        odbc::Connection server;
        if (!server.open({.driver = program().account.driver,
                          .server = administrator.host,
                          .port = administrator.port,
                          .user = administrator.user,
                          .password = administrator.password}))
            throw RunTimeError(server.lastError().number, server.lastError().text);
        const QString user = sqlText(clientAccount().user);
        for (const auto host : {"localhost"_L1, "127.0.0.1"_L1, everywhere}) {
            if (reset)
                execute(server, u"DROP USER IF EXISTS "_s + user + u'@' + sqlText(QString(host)), {});
        }
        VarnecDbWin::CreateClientDbUser(server, everywhere);
        message = u"Client user was created or updated correctly."_s;
        return true;
    } catch (const RunTimeError &error) {
        message = u"Client user could not be created (2). Error: "_s + QString::fromUtf8(error.what());
        return false;
    }
}

} // namespace console

#include "console/shellHelpers.h"

#include "console/server/ServerConnection.h"
#include "console/server/VarnecDbWin.h"
#include "core/system/RunTimeError.h"
#include "platform/paths.h"
#include "platform/ui/Dialogs.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace console {

void ReportEmailFailure(const QString &reason) {
    ui::messageBox(u"Email could not be sent, reason: "_s + reason, ui::StopIcon);
}

void ReportEmailSent() {
    ui::messageBox(u"eMail sent OK"_s, ui::InformationIcon);
}

static bool canWriteTo(const QString &folder) {
    QFile probe(paths::toOpen(folder) + u"/_tmp.txt"_s);
    return probe.open(QIODevice::WriteOnly) && probe.write("A\r\n") == 3 && probe.remove();
}

bool CheckImagesPath(const ServerSession &session) {
    const QString company = session.companyId(), all = ImagesPath(), own = all + u'/' + company;
    const bool isSafe = paths::isSafeName(company) && QDir().mkpath(own);
    if (isSafe && canWriteTo(own) && canWriteTo(all))
        return false;
    ui::messageBox(u"Path for images '%1' not present or not available to write files."_s.arg(own),
                   ui::StopIcon);
    return true;
}

QString ImagesPath() {
    return paths::recordFolder() + u"/img"_s;
}

bool ReportClientUserResult(const ServerLogin &administrator, bool reset, QString &message) {
    const QString everywhere = u"%"_s; // terminals have no fixed address
    try {
        ServerConnection connection(administrator);
        odbc::Connection &server = connection.plain();
        VarnecDbWin::CheckClientAccount(server);
        if (reset) {
            const QString user = VarnecDbWin::ClientAccount().user;
            for (const QString &host : VarnecDbWin::HostsWith({everywhere}))
                VarnecDbWin::DropAccount(server, VarnecDbWin::AccountAt(user, host));
        }
        VarnecDbWin::CreateClientDbUser(server, everywhere);
        VarnecDbWin::RenewClientPassword(server);
        message = u"Client user was created or updated correctly."_s;
        return true;
    } catch (const RunTimeError &error) {
        message = u"Client user could not be created (2). Error: "_s + QString::fromUtf8(error.what());
        return false;
    }
}

} // namespace console

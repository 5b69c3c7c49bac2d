#include "console/server/serverLogins.h"

#include "core/common/modCommon.h"
#include "platform/paths.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace {

const QString fileName = u"/tarskZ9Wizard.ini"_s;

QStringList linesOf(const QString &folder) {
    QFile file(paths::toOpen(folder + fileName));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QStringList lines;
    for (const QString &line : QString::fromUtf8(file.readAll()).split(u'\n'))
        if (!line.trimmed().isEmpty())
            lines << line.trimmed();
    return lines;
}

// Who may not write beside the programs keeps his own file.
QStringList allLines() {
    const QString own = paths::recordFolder(), delivered = paths::programFolder();
    return own == delivered ? linesOf(own) : linesOf(own) + linesOf(delivered);
}

// "localhost" is stored by its address.
QString storedHost(const QString &host) {
    const QString name = host.trimmed().toLower();
    return name == "localhost"_L1 ? u"127.0.0.1"_s : name;
}

bool isOf(const QStringList &fields, const QString &host, int port) {
    return fields.size() == 4 && storedHost(fields[0]) == storedHost(host) &&
           fields[1].trimmed().toInt() == port;
}

} // namespace

std::optional<console::ServerLogin> modCentralWin::ReadWizardServerLogin(const QString &host, int port) {
    for (const QString &line : allLines()) {
        const QStringList fields = line.split(u';');
        if (isOf(fields, host, port))
            return console::ServerLogin{host, port, modCommon::DecryptText(fields[2].trimmed(), {}),
                                        modCommon::DecryptText(fields[3].trimmed(), {})};
    }
    return {};
}

bool modCentralWin::WriteWizardServerLogin(const console::ServerLogin &login) {
    const QString folder = paths::recordFolder();
    QStringList lines = linesOf(folder);
    lines.removeIf([&](const QString &line) { return isOf(line.split(u';'), login.host, login.port); });
    lines.prepend(QStringList{login.host, QString::number(login.port), modCommon::EncryptText(login.user, {}),
                              modCommon::EncryptText(login.password, {})}
                      .join(u';'));
    const QString path = paths::toOpen(folder + fileName);
    if (!QFile::exists(path)) { // nobody else may ever read it
        QFile file(path);
        file.open(QIODevice::WriteOnly, QFile::ReadOwner | QFile::WriteOwner);
    }
    return paths::write(path, (lines.join(u"\r\n"_s) + u"\r\n"_s).toUtf8());
}

console::ServerLogin console::administratorOf(const ServerAddress &server) {
    if (const auto login = modCentralWin::ReadWizardServerLogin(server.host, server.port))
        return *login;
    throw Refusal{u"Could not read from tarskZ9Wizard.ini root user and password for "_s + server.text()};
}

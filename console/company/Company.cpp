#include "console/company/Company.h"

#include "console/installation.h"
#include "console/server/GetAdaptsInfo.h"
#include "console/server/VarnecDbWin.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "platform/identity.h"
#include "platform/paths.h"

#include <QCoreApplication>
#include <QDir>
#include <QHostAddress>
#include <QHostInfo>

using namespace Qt::StringLiterals;

namespace console {

void pause(int milliseconds, const std::function<bool()> &isOver) {
    constexpr int step = 50;
    for (int rest = milliseconds; rest > 0 && !(isOver && isOver()); rest -= step) {
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        clockwork::sleep(std::min(rest, step));
    }
}

void Company::fail(const QString &member, const RunTimeError &error, const QString &where) {
    m_result = u"Error in Company.%1%2: "_s.arg(member, where) + QString::fromUtf8(error.what());
}

bool Company::attempt(const QString &member, const std::function<void()> &work, const QString &where) {
    try {
        work();
        return true;
    } catch (const Refusal &refusal) {
        m_result = refusal.reason;
    } catch (const RunTimeError &error) {
        fail(member, error, where);
    }
    return false;
}

bool Company::getNameByIdentifier(const ServerAddress &server, const QString &identifier) {
    m_result.clear();
    return attempt(u"getNameByIdentifier"_s, [&] {
        ServerConnection company(server, companySchema(identifier));
        const auto rows =
            company.query(u"SELECT Val FROM z9conf WHERE Var='ClientInfo_Name' AND Id_Devi='CENTRAL'"_s);
        if (rows->rowCount() == 0)
            throw Refusal{};
        m_name = rows->text(0, 0);
    });
}

// Two lists in the machine's settings: "name=address" for every computer, "COMPUTER=address" for what that
// computer calls 127.0.0.1.
QString Company::HostResolve(const QString &host) {
    const QString name = host.startsWith(u"www.", Qt::CaseInsensitive) ? host.sliced(4) : host;
    const auto substitute = [](const QString &list, const QString &key) -> QString {
        for (const QString &entry : InstallationList(list))
            if (entry.section(u'=', 0, 0) == key)
                return entry.section(u'=', 1);
        return {};
    };
    QString other = substitute(u"HostSubstitutes"_s, name);
    if (other.isEmpty() && name == "127.0.0.1"_L1)
        other = substitute(u"LocalHostSubstitutes"_s, identity::computerName().toUpper());
    return other.isEmpty() ? name : other;
}

// What terminals call this server may be a name of this computer.
static bool isNameOfThisComputer(const QString &host) {
    return QHostAddress(host).isNull() &&
           std::ranges::any_of(QHostInfo::fromName(host).addresses(), [](const QHostAddress &address) {
               return address.isLoopback() || GetAdaptsInfo::IsLocalAddress(address.toString());
           });
}

QString Company::IPto127(const QString &address) {
    try {
        const bool isHere = InstallationList(u"LocalAddresses"_s).contains(address) ||
                            GetAdaptsInfo::IsLocalAddress(address) || isNameOfThisComputer(address);
        return isHere ? u"127.0.0.1"_s : address;
    } catch (const RunTimeError &error) {
        throw Refusal{u"Error in IPto127: "_s + QString::fromUtf8(error.what())};
    }
}

QString Company::StrTemplatePath() {
    const QString path = paths::programFolder().replace(u'\\', u'/') + u"/_template"_s;
    return path.startsWith(u'/') ? path : u'/' + path;
}

bool Company::DBUserClientRevoke(const ServerLogin &administrator) {
    try {
        VarnecDbWin::RevokeClientDbUser(ServerConnection(administrator).plain());
        return true;
    } catch (const RunTimeError &error) {
        m_result = u"Error in DBUserClientRevoke: "_s + QString::fromUtf8(error.what());
        return false;
    }
}

// The company's folder. Somebody may still be reading there, so each folder gets a minute to become free.
// What a link leads to is somebody else's.
bool Company::DirDelete(const QString &path) {
    m_result.clear();
    constexpr int mostAttempts = 255;
    constexpr int untilNext = 250; // milliseconds
    const auto removeFile = [&](const QString &name) {
        QFile file(name);
        if (file.remove())
            return true;
        m_result = u"Company.DirDelete: Error deleting directory %1 (%2-%3)"_s.arg(
            path, QString::number(file.error()), file.errorString());
        return false;
    };
    if (QFileInfo(path).isSymLink())
        return removeFile(path);
    const QDir folder(path);
    if (!folder.exists())
        return true;
    const auto all = QDir::NoDotAndDotDot | QDir::Hidden | QDir::System;
    for (const QFileInfo &entry : folder.entryInfoList(QDir::AllEntries | all)) {
        const bool isFolder = entry.isDir() && !entry.isSymLink();
        if (isFolder ? DirDelete(entry.filePath()) : removeFile(entry.filePath()))
            continue;
        if (isFolder)
            m_result = u"Company.DirDelete: Could not delete directory %1, error: %2"_s.arg(entry.filePath(),
                                                                                            m_result);
        return false;
    }
    for (int attempt = 1; !QDir().rmdir(path); ++attempt) {
        if (attempt == mostAttempts) {
            m_result = u"Company.DirDelete: could not delete directory "_s + path;
            return false;
        }
        pause(untilNext);
    }
    return true;
}

} // namespace console

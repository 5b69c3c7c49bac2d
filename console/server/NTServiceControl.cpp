#include "console/server/NTServiceControl.h"

#include "platform/RunTimeError.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/services.h"

#include <QFileInfo>
#include <QProcess>

using namespace Qt::StringLiterals;

namespace console::NTServiceControl {
namespace {

constexpr auto SystemAccount = "LocalSystem"_L1;

bool isThisComputer(const QString &computer) {
    return computer.isEmpty() || identity::isThisComputer(computer);
}

void qualify(QString &account) {
    if (account == SystemAccount || account.contains(u'\\'))
        return;
    const QString domain = GetLogonDomain();
    account = (domain.isEmpty() ? u"."_s : domain) + u'\\' + account;
}

// Programs are stored under the names that they have elsewhere.
QString executable(const QString &stored) {
    const QString path = paths::toOpen(stored);
    const bool isElsewhere = path.endsWith(u".exe", Qt::CaseInsensitive) && !QFileInfo::exists(path);
    return isElsewhere ? paths::toOpen(path.chopped(4)) : path;
}

} // namespace

QString ServiceErrorText(int code) {
    static constexpr std::pair<int, QLatin1StringView> texts[] = {
        {2, "The system cannot find the file specified"_L1},
        {3, "Path not found"_L1},
        {5, "Access denied"_L1},
        {6, "Invalid handle"_L1},
        {1053, "Request timeout"_L1},
        {1054, "No thread"_L1},
        {1055, "Database locked"_L1},
        {1056, "Service already running"_L1},
        {1058, "Service disabled"_L1},
        {1060, "Service does not exist"_L1},
        {1068, "Dependency fail"_L1},
        {1069, "Logon failed"_L1},
        {1072, "Marked for delete"_L1},
        {1075, "Dependency deleted"_L1},
        {NoRemoteService, "RPC server is unavailable"_L1},
    };
    const auto text = std::ranges::find(texts, code, &std::pair<int, QLatin1StringView>::first);
    return text == std::end(texts) ? QString() : QString(text->second);
}

int ServiceState(const QString &computer, const QString &service) {
    return isThisComputer(computer) ? int(services::manager().state(service)) : int(StateUnknown);
}

int ServiceAccount(const QString &computer, QString &account, const QString &service) {
    if (!isThisComputer(computer))
        return NoRemoteService;
    services::Service found;
    const int code = services::manager().read(service, found);
    if (code == services::Done)
        account = found.account;
    return code;
}

int ServiceSetStartType(const QString &computer, QString &account, const QString &service, int startType,
                        bool checkFirst) {
    qualify(account);
    if (!isThisComputer(computer))
        return NoRemoteService;
    const auto wanted = services::StartType(startType);
    services::Service found;
    if (checkFirst && services::manager().read(service, found) == services::Done) {
        account = found.account;
        if (found.startType == wanted)
            return services::Done;
    }
    return services::manager().setStartType(service, wanted);
}

int ServiceInstall(const QString &computer, QString &account, const QString &password, const QString &service,
                   const QString &displayName, const QString &commandLine, int startType) {
    qualify(account);
    if (!isThisComputer(computer))
        return NoRemoteService;
    QStringList words = QProcess::splitCommand(commandLine);
    if (words.isEmpty())
        return services::NoProgram;
    const QString program = executable(words.takeFirst());
    return services::manager().install({.name = service,
                                        .displayName = displayName,
                                        .program = program,
                                        .arguments = words,
                                        .account = account,
                                        .startType = services::StartType(startType)},
                                       password);
}

int ServiceUninstall(const QString &computer, const QString &service) {
    if (!isThisComputer(computer))
        return NoRemoteService;
    services::manager().stop(service);
    return services::manager().uninstall(service);
}

int ServiceStart(const QString &computer, const QString &service) {
    return isThisComputer(computer) ? services::manager().start(service) : NoRemoteService;
}

int ServiceStop(const QString &computer, const QString &service) {
    return isThisComputer(computer) ? services::manager().stop(service) : NoRemoteService;
}

bool ServiceCheck(const QString &service, bool &isInstalled, bool &isRunning, QString &message) {
    isInstalled = false;
    isRunning = false;
    try {
        QString account = SystemAccount;
        if (ServiceAccount({}, account, service) == services::Done) {
            const int state = ServiceState({}, service);
            isRunning = state == Running;
            isInstalled = isRunning || state == Stopped;
        }
        return true;
    } catch (const RunTimeError &error) {
        message = u"Error in ServiceCheck: "_s + QString::fromUtf8(error.what());
        return false;
    }
}

QString GetLogonDomain() {
    const QString user = identity::userName(); // those of a domain have it in front
    return user.contains(u'\\') ? user.section(u'\\', 0, 0) : QString();
}

} // namespace console::NTServiceControl

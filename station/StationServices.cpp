/*
 * Imitates a service manager for the console: requests are answered from a list in memory, not by
 * the operating system. The constructor fills that list from the registry, and installing or
 * uninstalling writes back to it, so the choice outlasts a restart. Starting and stopping change
 * only the memory; afterwards the callback switched lets the program follow, and it can ask isOn()
 * for the result.
 */
#include "station/StationServices.h"

#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "platform/identity.h"
#include "platform/registry.h"

using namespace Qt::StringLiterals;

namespace {

using services::StartType;
using services::State;

const QString settingsKey = u"SOFTWARE\\tarsk\\tarskZ9\\Services"_s;
const QString notInstalled = u"0"_s; // in place of its start type
constexpr int otherComputer = 1722;

// The first ones are the halves of this program.
QStringList names() {
    const QString company = u'_' + program().company.CurrentCompanyId;
    return {u"tarskZ9_Central"_s + company, u"tarskZ9_Monitor"_s + company, u"tarskZ9_WebServer"_s};
}

void keep(const QString &name, const QString &startType) {
    if (!registry::write(registry::Root::Machine, settingsKey, name, startType))
        throw RunTimeError(RunTimeError::PathAccess, u"The server's settings can't be written"_s);
}

// Turns a code other than Done into an error for the console, with the code kept in it.
void require(int code, const QString &refusal) {
    if (code != services::Done)
        throw RunTimeError(code, refusal);
}

// A request that names no host is meant for this computer.
bool isForOther(const HttpRequest &request) {
    const QString host = request[u"host"_s];
    return !host.isEmpty() && !identity::isThisComputer(host);
}

} // namespace

StationServices::StationServices(const QList<Half> &halves) : m_halves(halves) {
    const QStringList all = names();
    for (const QString &name : all) {
        const bool isElsewhere = all.indexOf(name) <= Monitor && !has(Half(all.indexOf(name)));
        const QString stored = registry::read(registry::Root::Machine, settingsKey, name);
        if (isElsewhere || stored == notInstalled)
            continue;
        // A missing entry reads as 0 and so counts as installed and automatic: on a fresh computer
        // the services run without any setup.
        const bool isAutomatic = stored.toInt() != int(StartType::OnDemand);
        m_services.installed.insert(
            name, {.name = name, .startType = isAutomatic ? StartType::Automatic : StartType::OnDemand});
        m_services.states.insert(name, isAutomatic ? State::Running : State::Stopped);
    }
}

bool StationServices::isOn(Half half) const {
    return m_services.states.value(names()[half]) == State::Running;
}

QString StationServices::read(const HttpRequest &request) {
    const QString name = request[u"serviceName"_s];
    // Action 1 asks for the state; otherwise the reply is the code that tells whether the service
    // could be read.
    const bool isForState = request[u"action"_s] == "1"_L1;
    if (isForOther(request))
        return QString::number(isForState ? int(State::Unknown) : otherComputer);
    services::Service service;
    return QString::number(isForState ? int(m_services.state(name)) : m_services.read(name, service));
}

QString StationServices::command(const HttpRequest &request) {
    enum Action { Install, Start, Stop, Uninstall };
    const QString name = request[u"serviceName"_s];
    bool isNumber = false;
    const int action = request[u"action"_s].toInt(&isNumber);
    // The check for a number is needed because text that is none converts to 0, which would be
    // Install.
    if (!isNumber || action < Install || action > Uninstall)
        throw RunTimeError(RunTimeError::InvalidArgument, u"action unknown"_s);
    const bool isSwitch = action == Start || action == Stop;
    if (isForOther(request)) {
        // Start and stop report the unreachable computer as a code in the reply, while installing
        // and uninstalling throw.
        require(isSwitch ? services::Done : otherComputer, u"Another computer can't be reached from here"_s);
        return QString::number(otherComputer);
    }
    if (action == Install)
        install(name, request[u"startType"_s] == "3"_L1 ? StartType::OnDemand : StartType::Automatic);
    else if (action == Uninstall)
        uninstall(name);
    const int code = action == Start  ? m_services.start(name)
                     : action == Stop ? m_services.stop(name)
                                      : int(services::Done);
    // Also after a start or stop that gave an error code; a refused installation has thrown before
    // this.
    if (switched)
        switched();
    return isSwitch ? QString::number(code) : QString();
}

void StationServices::install(const QString &name, StartType startType) {
    const qsizetype place = names().indexOf(name);
    if (name.startsWith("tarskZ9_Supervisor"_L1)) // who installs it believes that somebody watches
        throw RunTimeError(services::NoProgram, u"This server has no program that supervises it"_s);
    // A half that this process doesn't run is refused like an unknown name. The web server, at
    // place 2, passes.
    if (place < 0 || (place <= Monitor && !has(Half(place))))
        throw RunTimeError(RunTimeError::InvalidArgument, u"service unknown"_s);
    require(m_services.install({.name = name, .startType = startType}, {}), u"It is installed already"_s);
    // Only once the list has accepted it, so a refusal leaves the registry as it was.
    keep(name, QString::number(int(startType)));
}

void StationServices::uninstall(const QString &name) {
    require(m_services.uninstall(name), u"Service does not exist"_s);
    // The entry is set to "0" and not removed, since a missing one would bring the service back as
    // automatic at the next start.
    keep(name, notInstalled);
}

// The programs that work for one company all day, and the folder where they keep what they need.
#include "console/company/Company.h"

#include "console/installation.h"
#include "console/server/NTServiceControl.h"
#include "core/system/RunTimeError.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace console {
namespace {

struct CompanyService {
    ServiceNumber service;
    int untilItServes; // milliseconds
};
constexpr CompanyService companyServices[] = {
    {CentralService, 5000}, {MonitorService, 0}, {SupervisorService, 0}};

class ServiceWork {
public:
    ServiceWork(const CompanyService &what, const QString &identifier, bool &hasChanged)
        : m_what(what), m_identifier(identifier), m_name(ServiceNameForCompany(what.service, identifier)),
          m_hasChanged(hasChanged) {
        QString message;
        require(NTServiceControl::ServiceCheck(m_name, m_isInstalled, m_isRunning, message), "checked");
    }

    void install(const ServerAddress &server, const QString &folder) {
        if (m_isInstalled)
            return;
        QString account = u"LocalSystem"_s;
        const QString argument = ServiceArgument(server.host, server.port, m_identifier, folder);
        const int code = NTServiceControl::ServiceInstall(
            {}, account, {}, m_name, ServiceDisplayNameForCompany(m_what.service, m_identifier),
            ServiceCommandLine(m_what.service, folder, argument), NTServiceControl::AutomaticStart);
        require(code == 0, "installed");
    }
    void start() {
        if (m_isRunning)
            return;
        require(NTServiceControl::ServiceStart({}, m_name) == 0, "started");
        pause(m_what.untilItServes);
        m_hasChanged = true;
    }
    void stop() {
        if (!m_isRunning)
            return;
        require(NTServiceControl::ServiceStop({}, m_name) == 0, "stopped");
        m_hasChanged = true;
    }
    void uninstall() {
        if (!m_isInstalled)
            return;
        constexpr int untilItHasStopped = 1000;
        stop();
        pause(untilItHasStopped);
        require(NTServiceControl::ServiceUninstall({}, m_name) == 0, "uninstalled");
    }

private:
    void require(bool isDone, const char *what) const {
        if (!isDone)
            throw Refusal{u"Error in Company.Services: service %1 could not be %2"_s.arg(
                m_name, QLatin1StringView(what))};
    }

    const CompanyService &m_what;
    QString m_identifier;
    QString m_name;
    bool &m_hasChanged;
    bool m_isInstalled = false;
    bool m_isRunning = false;
};

} // namespace

// What fails here doesn't keep the rest of the company from being removed.
void Company::removeServices(const ServerAddress &server, const QString &identifier, const QString &folder) {
    constexpr int untilAllHaveStopped = 20'000;
    constexpr int untilAllAreGone = 2000;
    const auto haveStopped = [&] {
        return std::ranges::all_of(companyServices, [&](const CompanyService &each) {
            const int state =
                NTServiceControl::ServiceState({}, ServiceNameForCompany(each.service, identifier));
            return state == NTServiceControl::Stopped || state == NTServiceControl::StateUnknown;
        });
    };
    bool hasStopped = false;
    if (Services(identifier, AllServices, true, false, server, folder, hasStopped) && hasStopped)
        pause(untilAllHaveStopped, haveStopped);
    if (Services(identifier, AllServices, false, false, server, folder, hasStopped))
        pause(untilAllAreGone);
}

bool Company::Services(const QString &identifier, int services, bool install, bool start,
                       const ServerAddress &server, const QString &folder, bool &hasChanged) {
    m_result.clear();
    return attempt(u"Services"_s, [&] {
        for (int bit = 0; bit < int(std::size(companyServices)); ++bit) {
            if (!(services & 1 << bit))
                continue;
            ServiceWork service(companyServices[bit], identifier, hasChanged);
            if (!install) {
                service.uninstall();
                continue;
            }
            service.install(server, folder);
            start ? service.start() : service.stop();
        }
    });
}

} // namespace console

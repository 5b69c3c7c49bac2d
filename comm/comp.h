// The companies of the central directory: where each has its database, servers and server API.
#pragma once
#include "core/db/Record.h"

#include <future>

struct CompanyInfo {
    QString Id;
    QString Name;
    QString DBIP;
    int DBPort = 0;
    QString SrvIP;
    int SrvPort = 0;
    int WebPort = 0;
    QString Subdomain;
    QString DBSlaveIP;
    int DBSlavePort = 0;
    QString APIHost;       // of the server API for the console; ends with "/", empty: there is none
    QString APIHostClient; // the same for terminals
    int Status = 0;        // 0 available, 1 updating version, 2 in maintenance
    QString StatusUpd;

    static constexpr auto columns() {
        return record::columns<CompanyInfo>({{"Id", &CompanyInfo::Id},
                                             {"Name", &CompanyInfo::Name},
                                             {"DBIP", &CompanyInfo::DBIP},
                                             {"DBPort", &CompanyInfo::DBPort},
                                             {"SrvIP", &CompanyInfo::SrvIP},
                                             {"SrvPort", &CompanyInfo::SrvPort},
                                             {"WebPort", &CompanyInfo::WebPort},
                                             {"Subdomain", &CompanyInfo::Subdomain},
                                             {"DBSlaveIP", &CompanyInfo::DBSlaveIP},
                                             {"DBSlavePort", &CompanyInfo::DBSlavePort},
                                             {"APIHost", &CompanyInfo::APIHost},
                                             {"APIHostClient", &CompanyInfo::APIHostClient},
                                             {"Status", &CompanyInfo::Status},
                                             {"StatusUpd", &CompanyInfo::StatusUpd}});
    }
};

namespace comp {

// The id of the company with that name, in any letter case; empty when the server's directory has none. An id
// may come with an error text that says why its server isn't available now. Silent: the directory gave no
// answer.
QString CompanyNameToCompanyId(const QString &server, int port, const QString &name, CompanyInfo &info,
                               QString &error, bool *isSilent = nullptr);
// True when the directory knows the company and where its servers are. The status is the caller's to check.
bool CompanyInfoById(const QString &server, int port, const QString &id, CompanyInfo &info, QString &error,
                     bool *isSilent = nullptr);

// Could the company be opened now? Asked beside the windows, so that none waits for a silent server. Whoever
// drops the question waits for its end.
std::future<bool> IsAvailable(const QString &server, int port, const QString &id);

// Takes the company's servers over into the state of the program.
void useServers(const CompanyInfo &info);

// What the directory said when a terminal that works off-line was started last: it finds the way to the
// central station by it when the network is back. Empty when nothing was kept.
void KeepServers(const CompanyInfo &info);
CompanyInfo KeptServers();

// What the database access needs to change to the recovery server.
EDB::RecoveryServices recoveryServices();

} // namespace comp

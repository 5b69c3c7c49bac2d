#include "console/company/newCompanyCommand.h"

#include "console/company/Company.h"
#include "console/installation.h"
#include "console/server/VarnecDbWin.h"
#include "console/server/serverLogins.h"
#include "platform/paths.h"

using namespace Qt::StringLiterals;

namespace console {

// The station takes its first port for terminals and those above it, one each, and the one below for the web.
static int freePorts(const ServerAddress &directory) {
    constexpr int first = 11001, distance = 1000;
    return std::max(first - distance, Company().SrvPortMax(directory)) + distance;
}

QString NewCompanyCommand(const QString &name, bool &isMade) try {
    constexpr int passwordLength = 12;
    isMade = false;
    const DatabaseAccount installed = VarnecDbWin::ClientAccount();
    const ServerAddress server{installed.host, installed.port};
    if (name.trimmed().isEmpty())
        return u"Please name the company: --new-company \"Birch Valves\""_s;
    if (installed.user.isEmpty())
        return VarnecDbWin::noClientAccount;
    const ServerAddress directory{Company::IPto127(server.host), server.port};
    if (!modCentralWin::ReadWizardServerLogin(directory.host, directory.port))
        return u"The database server is not prepared yet. Start the console without this option, type %1, "
               u"the "
               "server's administrator and the password in its log-in window, and press \"Create\"."_s.arg(
                   directory.text());
    const int terminals = freePorts(directory), web = terminals - 1;
    const QString pages = u"http://%1:%2"_s.arg(server.host).arg(web);
    NewCompany wanted{.mainDatabase = server,
                      .database = server,
                      .central = {server.host, terminals},
                      .web = {server.host, web},
                      .opc = {},
                      .apiHost = pages,
                      .apiHostClient = pages,
                      .name = name.trimmed(),
                      .subdomain = pages,
                      .templateName = u"MANUAL MONITORING 1 PROCESS"_s,
                      .folder = paths::programFolder()};
    wanted.administrator = {.id = u"ADMIN"_s,
                            .password = RandomPassword(passwordLength),
                            .firstName = u"System"_s,
                            .lastName = u"Administrator"_s};
    Company company;
    isMade = company.Create(wanted);
    if (!isMade)
        return company.Result();
    return u"%1 is company %2. Log in to it as:\n\n  user      %3\n  password  %4\n\n"
           "This password is shown only now. The company's station starts with:\n\n"
           "  station --db %5 --company %2 --http %6"_s.arg(
               wanted.name, company.Identifier(), wanted.administrator.id, wanted.administrator.password,
               directory.text(), QString::number(web));
} catch (const Refusal &refusal) {
    return refusal.reason;
}

} // namespace console

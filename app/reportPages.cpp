/*
 * Builds the addresses of report pages and shows a dashboard in a browser. ReportLogin encodes
 * company, user and password as the first part of the query, from the stored report account if no
 * user is given, and BuildDashboardUrl adds the page's arguments behind it.
 */
#include "app/reportPages.h"

#include "core/common/modCommon.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "platform/browser/WebBrowser.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

struct Account {
    QString user;
    QString password;
};

Account reportAccount() {
    return {VarnecPDB::PdbGetValue(u"Opti"_s, u"ReportsCacheUserName"_s),
            program().options->ReportsCachePassword};
}

} // namespace

bool hasReportAccount() {
    const Account account = reportAccount();
    return !account.user.isEmpty() && !account.password.isEmpty();
}

QString ReportLogin(const QString &user, const QString &password) {
    const Account account = user.isEmpty() ? reportAccount() : Account{user, password};
    return modCommon::TextToHexCodes(u"bdd="_s + program().company.CurrentCompanyId + u"&username="_s +
                                     account.user + u"&password="_s + account.password);
}

bool BuildDashboardUrl(const ReportPage &page, ui::WebBrowser *browser) {
    // The server builds its pages anew for another login.
    static QString lastLogin;
    const CompanyState &company = program().company;
    if (company.CurrentSubdomain.isEmpty())
        return false;
    const QString login = ReportLogin(page.user, page.password);
    // True on the first call and whenever the login differs from that of the call before, as
    // exchange stores the new one and hands back the old.
    const bool isOther = std::exchange(lastLogin, login) != login;
    // seq carries the seconds since midnight: 1500 ms give 1.5.
    const std::pair<const char *, QString> arguments[] = {
        {"pres_tab", QString::number(page.dashboard)},
        {"app_width", QString::number(page.size.width())},
        {"app_height", QString::number(page.size.height())},
        {"seq", QString::number(clockwork::millisecondsToday() / 1000.0)},
        {"renew", isOther ? u"1"_s : u"0"_s},
        {"from_dashboard", u"1"_s},
        {"pres_m", u"60"_s}};
    QString address = company.CurrentSubdomain + u"/tarskZ9/client/index.php?"_s + login;
    for (const auto &[name, value] : arguments)
        address += u'&' + QLatin1String(name) + u'=' + value;
    if (browser->busy())
        browser->stop();
    browser->navigate(address);
    return true;
}

// Finds an argument only by its leading &, so one directly behind the question mark stays. Taking
// b out of "p?a=1&b=2&c=3" cuts from "&b" up to "&c" and leaves "p?a=1&c=3"; a last argument is
// cut to the end.
QString RemoveUrlArguments(QString address, const QString &names) {
    for (const QString &name : names.split(u',')) {
        const qsizetype begin = address.indexOf(u'&' + name + u'=');
        if (begin < 0)
            continue;
        const qsizetype end = address.indexOf(u'&', begin + 1);
        address.remove(begin, (end < 0 ? address.size() : end) - begin);
    }
    return address;
}

} // namespace modGUI_Uti

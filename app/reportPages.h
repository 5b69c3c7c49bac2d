// Pages of the web server with the plant's reports, shown in a browser control.
#pragma once
#include <QSize>
#include <QString>

namespace ui {
class WebBrowser;
}

namespace modGUI_Uti {

struct ReportPage {
    QString user; // empty: the account that is kept for reports
    QString password;
    int dashboard = 0;
    QSize size;
};
// False when there is no address to open. The address holds a password: it must reach no log and no message.
bool BuildDashboardUrl(const ReportPage &page, ui::WebBrowser *browser);
bool hasReportAccount();
// The argument of an address that logs in; no user: the account that is kept for reports.
QString ReportLogin(const QString &user, const QString &password);

// Without the named arguments; only those behind "&" count.
QString RemoveUrlArguments(QString address, const QString &names);

} // namespace modGUI_Uti

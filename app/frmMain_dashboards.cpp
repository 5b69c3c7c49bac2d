// Pages of the web server, and the dashboard of a machine.
#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "app/reportPages.h"
#include "controls/dashboard/Dashboard.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "data/people/Pers.h"
#include "data/people/session.h"
#include "platform/addons.h"
#include "platform/process.h"

#include <QRegularExpression>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// The company's own one when it is installed; its id becomes part of a file name.
DashboardControl *makeDashboard(QWidget *parent) {
    static const QRegularExpression plain(u"^[A-Za-z0-9_-]+$"_s);
    const QString company = program().company.CurrentCompanyId;
    const QString library =
        plain.match(company).hasMatch() ? addons::find(u"tarskZ9Dashboard_"_s + company) : QString();
    if (library.isEmpty())
        return new Dashboard(parent);
    QString error;
    const auto make = reinterpret_cast<DashboardControl *(*)(QWidget *)>(
        addons::resolve(library, "CreateDashboard", error));
    if (!make)
        throw RunTimeError(429, error);
    return make(parent);
}

} // namespace

// --- The dashboard

// Whoever has no server API is told once.
bool frmMain::mayShowDashboard() {
    QString error;
    const bool hasApi = !program().company.CurrentAPIHostClient.isEmpty();
    if (hasApi && modGUI_Uti::EnsureApiSession(error))
        return true;
    if (!std::exchange(m_hasToldApi, true))
        the<frmMessage>().ShowMessage(hasApi ? u"79"_s : u"ApiAccessNotFound"_s, {error}, {});
    return false;
}

void frmMain::ShowDashboard() {
    if (!mayShowDashboard())
        return;
    QString step; // tells the log how far it came
    try {
        if (!m_dashboard) {
            m_dashboard = makeDashboard(ctlDashboard);
            auto *whole = new QVBoxLayout(ctlDashboard);
            whole->setContentsMargins({});
            whole->addWidget(m_dashboard);
        }
        ctlDashboard->setVisible(true);
        m_dashboard->setVisible(true);
        step = u".Process <> "_s + m_machine;
        const bool isSame = m_dashboard->setting(u"Process"_s) == m_machine &&
                            m_dashboard->setting(u"Session"_s) == program().person.SessionHash &&
                            m_dashboard->setting(u"StartDate"_s) == m_from &&
                            m_dashboard->setting(u"EndDate"_s) == m_to &&
                            m_dashboard->setting(u"FontSize"_s) == int(lblPN->fontSize());
        if (m_isDashboardSet && isSame) {
            step = u".Refresh(True)"_s;
            m_dashboard->Refresh(true);
            return;
        }
        setUpDashboard(step);
        step = u".Refresh(False)"_s;
        m_dashboard->Refresh(false);
        m_isDashboardSet = true;
    } catch (const RunTimeError &error) {
        qWarning().noquote() << "Dashboard" << step;
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(error.what()));
    }
}

void frmMain::setUpDashboard(QString &step) {
    const CompanyState &company = program().company;
    const auto let = [&](const QString &name, const QVariant &value) {
        step = u'.' + name + u" = "_s + (name == "Session"_L1 ? QString() : value.toString());
        m_dashboard->let(name, value);
    };
    let(u"Device"_s, program().device.CurrentDeviceId);
    let(u"APIHost"_s, company.CurrentAPIHostClient);
    let(u"Area"_s, m_walk.areaId());
    let(u"Company"_s, company.CurrentCompanyId);
    let(u"IP"_s, company.CurrentDBIP);
    let(u"Port"_s, company.CurrentDBPort);
    let(u"Session"_s, program().person.SessionHash);
    let(u"URL"_s, Path::pageAddress());
    let(u"User"_s, program().person.Id);
    let(u"Process"_s, m_machine);
    let(u"StartDate"_s, m_from);
    let(u"EndDate"_s, m_to);
    for (const char *label : {"LabelOEE", "LabelTarget", "LabelGreenTarget", "LabelProduced", "LabelBad",
                              "LabelGood", "LabelTotal", "LabelNoAnswer"}) {
        const QString name = QString::fromLatin1(label);
        let(name, VarnekLan::TranslateText(m_dashboard->setting(name).toString()));
    }
    let(u"FontColor"_s, modCommon::PresentColor(modCommon::WHITE));
    let(u"FontSize"_s, lblPN->fontSize());
}

// Shown again it is set up anew: language and person may be others.
void frmMain::hideDashboard() {
    ctlDashboard->setVisible(false);
    m_isDashboardSet = false;
}

// --- Pages

// Who may open reports sees them as that person if the page accepts the password, others as the account that
// is kept for reports.
void frmMain::showWebTab(int tab) {
    const PersonState &person = program().person;
    const bool asPerson = CurrentPerson().HasRole(Pers::OpensReports) && modGUI_Uti::IsPasswordKnown();
    modGUI_Uti::BuildDashboardUrl({.user = asPerson ? person.Id : QString(),
                                   .password = asPerson ? person.SessionPassword : QString(),
                                   .dashboard = tab,
                                   .size = wbrMain->size()},
                                  wbrMain);
}

// The page is only for looking; a press opens it in the system's browser.
void frmMain::pagePressed() {
    if (wbrMain->tag().isEmpty() || !CurrentPerson().HasRole(Pers::OpensReports))
        return;
    const ui::WaitCursor wait(this);
    process::openDocument(
        modGUI_Uti::RemoveUrlArguments(wbrMain->tag(), u"pres_tab,app_width,app_height,pres_m,terminal"_s));
}

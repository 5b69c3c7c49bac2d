#include "console/document/RecoverySettings.h"

#include "console/document/ServiceCards.h"
#include "console/document/SettingsPages.h"
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "console/server/NTServiceControl.h"
#include "console/server/Recovery.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace console {

static QString entryOf(const frmDocument &document, const char *box) {
    return settings::textIn(document, box).trimmed();
}

void RecoverySettings::connectControls() {
    m_document.addCommand("cmdRecovery(0)", [this] { ValidateRecoverySettings(); });
    m_document.addCommand("cmdRecovery(1)", [this] { ApplyRecoveryRole(); });
}

void RecoverySettings::settingsRead() {
    ApplyRecoveryStartTypes(true);
}

// The role may have been changed elsewhere, but nobody loses what he has just chosen.
void RecoverySettings::pageShown(int page) {
    if (page != settings::supervisor)
        return;
    if (!m_document.isChanged()) {
        const bool wasSlave = m_document.session().isSlave();
        ShowRecoverySettings();
        if (m_document.session().isSlave() != wasSlave) // and the other server is another one
            return m_document.settingsPages().LoadCentralSettings();
    }
    if (m_document.session().isSlave())
        tellWhetherItFollows();
}

void RecoverySettings::ShowRecoverySettings() {
    m_document.readRole();
    m_document.settingsPages().readAgain({u"RecoveryRole"_s, u"RecoveryActive"_s});
}

void RecoverySettings::tellWhetherItFollows() {
    const ServerSession &session = m_document.session();
    Recovery recovery;
    recovery.ReadConfiguration({}, session.account.host, session.account.port, session.companyId());
    recovery.SlaveStatusFromSlave();
    m_document.SetStatusText(recovery.Msg());
}

bool RecoverySettings::isSlave() const {
    return settings::at<ui::OptionButton>(m_document, "optRecovery(1)").value();
}

// Without an answer to wait for there is nothing wrong.
bool RecoverySettings::ValidateRecoverySettings() {
    const QString title = u"Recovery host validation"_s;
    if (!m_document.settingsPages().ValidateSettings(u"txtRecovery"_s))
        return false;
    if (ui::messageBox(u"The system will try to connect to the recovery remote host database. Do you want to "
                       "proceed?"_s,
                       ui::YesNoButtons + ui::QuestionIcon, title) != ui::AnswerYes)
        return true;
    const QString address = entryOf(m_document, "txtRecovery(1)");
    const int port = entryOf(m_document, "txtRecovery(2)").toInt();
    const QString server = u"Connection with %1:%2 "_s.arg(address).arg(port);
    Recovery other;
    other.Init({}, address, port, m_document.session().companyId(), {}, address, port);
    if (other.TestConnection(isSlave())) {
        ui::messageBox(server + u"successful!"_s, ui::InformationIcon, title);
        return true;
    }
    m_document.reveal(settings::placeOf("txtRecovery(1)"_L1));
    ui::messageBox(server + u"is not correct at this moment: "_s + other.Msg(), ui::ExclamationIcon, title);
    return false;
}

// The monitors that move to it carry that name. Empty: this computer.
QString RecoverySettings::nameOfServer() const {
    const auto name = isElsewhere() ? edb().query(u"SELECT @@hostname"_s) : nullptr;
    return name ? name->text(0, 0) : QString();
}

bool RecoverySettings::isElsewhere() const {
    return m_document.session().usesApi() && !m_document.session().apiIsHere();
}

void RecoverySettings::ApplyRecoveryRole() {
    if (entryOf(m_document, "txtUpdateUserInfo(0)").isEmpty() ||
        entryOf(m_document, "txtUpdateUserInfo(1)").isEmpty()) {
        m_document.reveal(settings::placeOf("txtUpdateUserInfo(0)"_L1));
        ui::messageBox(u"Root user and password are mandatory to activate recovery with slave role."_s,
                       ui::ExclamationIcon);
        return;
    }
    if (!m_document.settingsPages().ValidateSettings())
        return;
    const ServerSession &session = m_document.session();
    Recovery recovery;
    recovery.Init(nameOfServer(), session.account.host, session.account.port, session.companyId(),
                  entryOf(m_document, "txtRecovery(0)"), entryOf(m_document, "txtRecovery(1)"),
                  entryOf(m_document, "txtRecovery(2)").toInt());
    auto &chosenRole =
        settings::at<ui::OptionButton>(m_document, isSlave() ? "optRecovery(1)" : "optRecovery(0)");
    const bool isDone = changeRole(recovery, {session.account.host, session.account.port,
                                              session.account.user, session.account.password});
    m_document.readRole();
    if (isDone)
        ApplyRecoveryStartTypes(false);
    else
        ShowRecoverySettings(); // the former role holds
    if (m_document.settingsPages().SaveSettings() && isDone)
        m_document.SetStatusText(recovery.Msg());
    chosenRole.setValue(true); // for another try
}

bool RecoverySettings::changeRole(Recovery &recovery, const ServerLogin &administrator) {
    const auto tell = [&](const QString &title) { ui::messageBox(recovery.Msg(), ui::StopIcon, title); };
    if (!isSlave()) {
        const bool isDone = recovery.BecomeMaster(administrator);
        if (!isDone)
            tell(u"Start server as master"_s);
        else if (!recovery.Hint().isEmpty())
            ui::messageBox(recovery.Hint(), ui::ExclamationIcon, u"Start server as master"_s);
        return isDone;
    }
    if (!recovery.BecomeSlave(administrator)) {
        tell(u"Start server as slave"_s);
        return false;
    }
    if (!recovery.UsersDrop(administrator, administrator.host))
        tell(u"Users drop"_s);
    if (!recovery.UsersRevoke(administrator))
        tell(u"Revoke permissions"_s);
    if (!recovery.Hint().isEmpty())
        ui::messageBox(recovery.Hint(), ui::ExclamationIcon, u"Start server as slave"_s);
    return true;
}

void RecoverySettings::ApplyRecoveryStartTypes(bool checkFirst) {
    const bool runHere = !settings::isTicked(m_document, "chkRecoveryActive") || !isSlave();
    auto &cards = m_document.part<ServiceCards>();
    cards.setServicesRunHere(runHere);
    if (isElsewhere())
        return; // the services of this computer are others
    const ServiceAccess access = cards.access();
    for (const ServiceNumber service : {CentralService, MonitorService, WebServer}) {
        QString account = access.user;
        NTServiceControl::ServiceSetStartType(
            access.computer, account, ServiceNameForCompany(service, m_document.session().companyId()),
            runHere ? NTServiceControl::AutomaticStart : NTServiceControl::StartOnDemand, checkFirst);
    }
}

} // namespace console

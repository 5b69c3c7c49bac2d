// What the cards of the services ask and do.
#include "console/document/ServiceCards.h"
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "console/server/VarnecDbWin.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/secondPress.h"

#include <QDir>
#include <QElapsedTimer>

using namespace Qt::StringLiterals;

namespace console {

using NTServiceControl::ServiceErrorText;

constexpr int serviceCount = int(managedServices.size());

static QByteArray commandOf(const char *buttons, int number) {
    return buttons + ("(" + QByteArray::number(number) + ")");
}

void ServiceCards::connectControls() {
    for (int number = 0; number < serviceCount; ++number) {
        const auto service = ServiceNumber(number);
        m_document.addCommand(commandOf("cmdSrvStart", number), [this, service] { startOrStop(service); });
        m_document.addCommand(commandOf("cmdSrvInstall", number),
                              [this, service] { installOrUninstall(service); });
        for (const TarskButton *button : {cmdSrvStart(number), cmdSrvInstall(number)})
            connect(button, &TarskButton::pressBegan, this,
                    [this, service] { m_pressed[service] = m_services[service]; });
        showCommands(number);
    }
    for (const char *entry : {"txtHost", "txtUserName", "txtPassword"})
        SelectTextOnFocus(&settings::at<ui::TextBox>(m_document, entry));
    settings::at(m_document, "cmbServers").setEnabled(false); // nothing is saved yet that it could offer
}

ServiceAccess ServiceCards::access() const {
    return {settings::textIn(m_document, "txtHost").trimmed(),
            settings::textIn(m_document, "txtUserName").trimmed(),
            settings::textIn(m_document, "txtPassword")};
}

ServerServices ServiceCards::services() const {
    return {m_document.session(), access()};
}

void ServiceCards::setServicesRunHere(bool runHere) {
    m_runHere = runHere;
    for (int number = 0; number < serviceCount && !m_isBarred; ++number)
        showCommands(number);
}

// Looking

void ServiceCards::refreshActivity() {
    if (m_nextLook.hasExpired() || !m_document.session().isSilent())
        CheckServices(true);
    else
        tellSilence();
}

// Whoever isn't answered for one service isn't for the last either.
void ServiceCards::tellSilence() {
    m_hasComplained = true;
    m_document.SetStatusText(u"The services do not answer: "_s + m_services.back().refusal());
}

ServiceCards::Service ServiceCards::check(ServiceNumber number) const {
    Service service{.installed = services().configuration(number)};
    if (service.isInstalled())
        service.state = services().state(number);
    return service;
}

void ServiceCards::CheckServices(bool withPictures) {
    constexpr int barriers[] = {5, 1069, NTServiceControl::NoRemoteService}; // for all services alike
    QElapsedTimer duration;
    duration.start();
    ServiceAnswer missing;
    for (int number = 0; number < serviceCount; ++number) {
        Service &service = m_services[size_t(number)];
        service = missing.isMissing ? Service{.installed = missing} : check(ServiceNumber(number));
        for (const ServiceAnswer &answer : {service.installed, service.state}) {
            if (answer.isMissing)
                missing = answer;
        }
        const int code = service.installed.code;
        if (number == CentralService && std::ranges::count(barriers, code) > 0) {
            EnableServiceControls(false);
            m_hasComplained = true;
            return m_document.SetStatusText(u"Services: "_s + ServiceErrorText(code));
        }
    }
    m_nextLook.setRemainingTime(missing.isMissing ? duration.elapsed() * 4 : 0);
    if (m_isBarred)
        EnableServiceControls(true);
    if (missing.isMissing)
        tellSilence();
    else if (std::exchange(m_hasComplained, false))
        m_document.SetStatusText({});
    for (int number = 0; number < serviceCount; ++number)
        showCommands(number);
    if (withPictures)
        showPictures();
}

void ServiceCards::EnableServiceControls(bool enable) {
    m_isBarred = !enable;
    for (int number = 0; number < serviceCount; ++number) {
        lblServiceName(number)->setEnabled(enable);
        if (enable)
            continue;
        m_services[size_t(number)] = {};
        showCommands(number);
        show(number, Off);
    }
}

void ServiceCards::showCommands(int number) {
    const Service &service = m_services[size_t(number)];
    const bool isWebServer = number == WebServer;
    const bool isOurs = !isWebServer || !IsHostedServer(identity::computerName());
    const bool mayInstall = service.refusal().isEmpty() && (!service.isInstalled() || service.isStopped());
    const bool mayStart = service.isStopped() && (m_runHere || number == SupervisorService);
    const bool mayStop = service.isRunning() && !(isWebServer && m_document.session().usesApi());
    m_document.enable(*cmdSrvInstall(number), isOurs && mayInstall);
    m_document.enable(*cmdSrvStart(number), isOurs && (mayStart || mayStop));
    if (service.refusal().isEmpty())
        setMeaning(*cmdSrvInstall(number), service.isInstalled() ? u"Uninstall"_s : u"Install"_s);
    if (service.isStopped() || service.isRunning())
        setMeaning(*cmdSrvStart(number), service.isStopped() ? u"Start Service"_s : u"Stop Service"_s);
}

// Who presses "Start Service" again while the service starts doesn't mean to stop it.
void ServiceCards::setMeaning(TarskButton &button, const QString &caption) {
    if (button.caption() == caption)
        return;
    button.setCaption(caption);
    ui::tellUnasked(Frame5);
}

void ServiceCards::showPictures() {
    for (int number = 0; number < serviceCount; ++number) {
        const Service &service = m_services[size_t(number)];
        const bool isOff = service.refusal().isEmpty() && !service.isInstalled();
        show(number, isOff ? Off : service.isStopped() ? Stopped : service.isRunning() ? Started : Waiting);
        imgWait(number)->setToolTipText(service.refusal());
    }
}

// Commands do what their button said. Where it is so already, by somebody else, only the state is shown.

void ServiceCards::installOrUninstall(ServiceNumber number) {
    const bool isInstall = !m_pressed[number].isInstalled();
    CheckServices(false);
    if (!cmdSrvInstall(number)->enabled() || m_services[number].isInstalled() == isInstall)
        return tellWhyNot(number);
    finish(isInstall ? services().install(number, m_runHere) : services().uninstall(number));
}

void ServiceCards::startOrStop(ServiceNumber number) {
    const bool isStart = m_pressed[number].isStopped();
    show(number, Waiting);
    Frame5->repaintNow();
    CheckServices(false);
    if (!cmdSrvStart(number)->enabled() || m_services[number].isStopped() != isStart)
        return tellWhyNot(number);
    m_document.SetStatusText(isStart ? u"Starting service..."_s : u"Stopping service..."_s);
    if (isStart && number == WebServer && !tellPort())
        return showPictures();
    finish(isStart ? services().start(number) : services().stop(number));
}

// The web server's pages look the directory of companies up there. Where only the server has that folder, it
// knows the port itself.
bool ServiceCards::tellPort() {
    const QString folder = settings::textIn(m_document, "txtServer(5)") + u"\\tarskZ9\\mod"_s;
    const ServerSession &session = m_document.session();
    if (session.usesApi() && !QDir(paths::toOpen(folder)).exists())
        return true;
    QString error;
    if (VarnecDbWin::SavePortToFile(folder, QString::number(session.account.port), error))
        return true;
    m_document.reveal({u"txtServer"_s, 5});
    ui::messageBox(error, ui::StopIcon);
    return false;
}

void ServiceCards::finish(const ServiceAnswer &answer) {
    if (!answer.isKnown())
        m_document.SetStatusText(u"Error handling service remotely (API): "_s + answer.refusal);
    else if (answer.code != 0)
        m_document.SetStatusText(u"Error: %1-%2"_s.arg(answer.code).arg(ServiceErrorText(answer.code)));
    else
        m_document.SetStatusText({});
    m_hasComplained = answer.isMissing;
    if (!answer.isMissing)
        CheckServices(true);
}

void ServiceCards::tellWhyNot(ServiceNumber number) {
    if (m_isBarred)
        return;
    showPictures();
    const QString refusal = m_services[number].refusal();
    m_hasComplained = !refusal.isEmpty();
    m_document.SetStatusText(refusal.isEmpty() ? QString()
                                               : u"Error handling service remotely (API): "_s + refusal);
}

} // namespace console

#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "app/loginWays.h"
#include "app/programLife.h"
#include "comm/VarnekCom.h"
#include "comm/VarnekDev.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "core/system/ProgramVersion.h"
#include "core/system/SystemInfo.h"
#include "core/ui/VarnekLan_forms.h"
#include "core/ui/formSize.h"
#include "core/ui/forms.h"
#include "core/ui/gridBars.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"
#include "data/record/Subs.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/process.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int soon = 300; // milliseconds: the log-in window is there by then

// Also the one of the web API; why that could not be told to the server.
QString endSession(const VarnekUti::SessionOptions &options) {
    QString error;
    Subs::CancelAllFromUser(program().person.Id);
    const QString session = program().person.SessionHash;
    if (!session.isEmpty())
        VarnekDev::CloseApiSession(session, program().company.CurrentCompanyId, error);
    VarnekUti::ChangeSessionPerson({}, {}, options);
    return error;
}

QString ownAddress() {
    const auto adapters = identity::adapters();
    for (const identity::Adapter &adapter : adapters) {
        if (!adapter.address.isEmpty())
            return adapter.address;
    }
    return u"127.0.0.1"_s;
}

void announceTerminal() {
    const QStringList fields{u"[IM]"_s,
                             programversion::version.toString(),
                             QString::number(programversion::build),
                             ownAddress(),
                             systemInfo().ComputerName(),
                             systemInfo().CurrentUser(),
                             program().device.CurrentDeviceId};
    VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, fields.join(u'|'), {});
}

} // namespace

frmMain::frmMain() : Window(u"frmMain"_s) {
    using namespace layout;
    build(column({
        row({column(
                 {label(lblUserName, "lblUserName", 28).key({}), label(lblTerminal, "lblTerminal").key({})})
                 .spacing(2),
             headerIcons(u"MainWindow.html"_s)}),
        layers({grid(mshMachines, "mshMachines"), verticalBar(scrMachines, "scrMachines")}),
        row({label(lblAge, "lblAge").key({}), button(cmdUser, "cmdUser", IC_Logout, 200).key(u"LogOut"_s)})
            .height(56),
    }));
    setTag(name()); // keeps the border
    lblUserName->setFontSize(18);
    lblUserName->setFontWeight(QFont::DemiBold);

    tmrControl = new ui::Timer(this, u"tmrControl"_s, 3000);
    tmrAutoConn = new ui::Timer(this, u"tmrAutoConn"_s, 60'000);
    tmrExitApp = new ui::Timer(this, u"tmrExitApp"_s, 30'000, false);
    // Storing the message waits for the disk; nobody needs to wait with it.
    m_announcement.setSingleShot(true);
    connect(&m_announcement, &QTimer::timeout, this, &announceTerminal);
    connect(tmrControl, &ui::Timer::ticked, this, &frmMain::controlTick);
    connect(tmrAutoConn, &ui::Timer::ticked, this, &frmMain::lookForDatabase);
    connect(&m_recoveryServer, &tcp::Client::connected, this, &frmMain::reconnect);
    connect(tmrExitApp, &ui::Timer::ticked, this,
            [this] { modGUI_Uti::QuitApplication(false, BolLaunchUpd); });
    connect(cmdUser, &TarskButton::clicked, this, [this] { LogOut(true); });
    connect(this, &ui::Form::resized, this, &frmMain::fitMachines);
    modGUI_Uti::ConnectGridBars(mshMachines, nullptr, nullptr, scrMachines);
    connect(this, &ui::Form::unloading, this, &frmMain::endProgram);
    connect(&m_machineReader, &ScreenReader::ageChanged, lblAge, &ui::Label::setCaption);
    connect(&plantChanges(), &PlantChanges::changed, this,
            [this](PlantChanges::Kind, const QString &machine) {
                m_isOutOfDate |= m_machines.contains(machine);
            });
    connect(&m_link, &CentralLink::optionsChanged, this,
            [this] { tmrControl->setInterval(program().options.CheckMessagesEvery); });
}

frmMain *frmMain::ifLoaded() {
    return qobject_cast<frmMain *>(ui::findForm(u"frmMain"_s));
}

void frmMain::useCompany(const QString &demoDateTime) {
    StrDemoDateTime = demoDateTime;
    m_link.start();
    tmrControl->setInterval(program().options.CheckMessagesEvery);
    m_announcement.start(soon);
}

void frmMain::leaveCompany() {
    m_announcement.stop();
    m_machineReader.cancel();
    m_databaseReader.cancel();
    m_link.PortHardReset();
}

void frmMain::ShowInit(ui::Form *, bool, bool show) {
    VarnekLan::TranslateForm(this);
    program().link.MainWindowShown = true;
    showPerson();
    mshMachines->setRows(1); // those of the person before
    askForMachines();
    if (show) {
        showModeless();
        mshMachines->setFocus();
    }
}

void frmMain::showPerson() {
    lblUserName->setCaption(CurrentPerson().PublicName());
    lblTerminal->setCaption(program().company.shownName() + u"  ·  "_s + program().device.CurrentDeviceId);
    setCaption(modGUI_Uti::WindowCaption(CurrentPerson().PublicName()));
}

// --- Timers

void frmMain::controlTick() {
    modMain::CheckPendingUpdate(isMinimized());
    logOffWhoLeft();
    if (program().isQuitting)
        return;
    m_link.tick();
    if (visible() && !isMinimized())
        refreshMachines();
    if (!program().person.Id.isEmpty())
        modMain::CheckScreenSaver();
    modGUI_Uti::UpdateStatusIcons();
}

// The program starts anew then, so that no window of that person stays open.
void frmMain::logOffWhoLeft() {
    const int minutes = CurrentDevice().AutoLogOut;
    if (minutes > 0 && !program().person.Id.isEmpty() && modMain::idleSeconds() >= minutes * 60)
        endSession({.quitAfterLogOff = true});
}

// To connect blocks the windows as long as a server keeps silent: first see whether one answers at all.
void frmMain::lookForDatabase() {
    const CompanyState &company = program().company;
    if (edb().BolOnline() || program().device.KI || company.CurrentCompanyId.isEmpty())
        return;
    if (!m_databaseReader.isAsking())
        m_databaseReader.ask([] { return edb().CheckOne(u"CONTROL"_s); }, [this](int) { reconnect(); });
    if (!company.RecoveryServerIP.isEmpty())
        m_recoveryServer.open(company.RecoveryServerIP, company.RecoveryServerPort);
}

void frmMain::reconnect() {
    m_databaseReader.cancel();
    m_recoveryServer.close();
    if (edb().BolOnline())
        return;
    const CompanyState company = program().company;
    QString version, error;
    int build = 0;
    bool forceUpdate = false;
    edb().InitializeWin(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId, version, build,
                        forceUpdate, error);
}

void frmMain::ShowMciError(const QString &reason) {
    if (!reason.isEmpty())
        the<frmMessage>().ShowMessage(u"79"_s, {reason}, {.seconds = 3, .wait = true, .holdsCaller = false});
}

void frmMain::exitSoon(bool launchUpdater) {
    BolLaunchUpd = launchUpdater;
    tmrExitApp->setEnabled(true);
}

// --- Coming and going

void frmMain::ShowMax() {
    frmMain *main = ifLoaded();
    if (main && main->isMinimized()) {
        main->showNormal();
        return;
    }
    QWidget *front = QApplication::activeWindow();
    if (!front && main && main->visible())
        front = main;
    if (!front)
        front = modGUI_Uti::loginWindow();
    if (front) {
        front->raise();
        front->activateWindow();
    }
}

void frmMain::LogOut(bool showLogIn) {
    const QString error = endSession({});
    if (!showLogIn)
        return;
    hide();
    program().link.MainWindowShown = false;
    modGUI_Uti::UseTerminalLanguage();
    modGUI_Uti::ShowWhoAmIForm({});
    if (!error.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
}

void frmMain::closeBoxPressed() {
    const Devi &device = CurrentDevice();
    if (!program().company.CurrentCompanyId.isEmpty() && device.AdminExits != 0 &&
        !CurrentPerson().IsAdmin()) {
        if (device.AllowMin != 0)
            showMinimized();
        return;
    }
    if (!program().person.Id.isEmpty())
        LogOut(false);
    modGUI_Uti::QuitApplication(false, false);
}

void frmMain::endProgram() {
    for (ui::Timer *timer : {tmrControl, tmrAutoConn, tmrExitApp})
        timer->setEnabled(false);
    m_link.PortCommClose();
    const QString updateServer = VarnecPDB::PdbGetValue(u"Opt0"_s, u"SrvToUpdateApp"_s);
    if (BolLaunchUpd && modMain::LaunchUpdater(updateServer, program().company.CurrentSubdomain))
        BolNewSession = false;
    if (BolNewSession)
        process::start(QCoreApplication::applicationFilePath(), {u"R"_s}, paths::programFolder());
}

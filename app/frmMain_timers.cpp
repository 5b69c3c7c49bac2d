// The timers of the main window keep the terminal running: its link, what it shows, and who works here.
#include "app/areaDialogs.h"
#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "app/loginWays.h"
#include "app/programLife.h"
#include "comm/VarnekCom.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/db/companyDatabase.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "core/system/ProgramVersion.h"
#include "core/system/SystemInfo.h"
#include "core/ui/forms.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"
#include "data/people/logOn.h"
#include "data/record/popUpWindow.h"
#include "platform/clock.h"
#include "platform/identity.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int soon = 300; // milliseconds: the log-in window is there by then
constexpr int refreshEvery = 60;

QString ownAddress() {
    const auto adapters = identity::adapters();
    for (const identity::Adapter &adapter : adapters) {
        if (!adapter.address.isEmpty())
            return adapter.address;
    }
    return u"127.0.0.1"_s;
}

// Asked beside the window before it reads something by itself: that would wait for a server that keeps
// silent. Off-line terminals have a copy of this table, too.
int doesDatabaseAnswer() {
    return edb().CheckOne(u"Devi"_s);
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

void frmMain::startTimers() {
    tmrControl = new ui::Timer(this, u"tmrControl"_s, 3000);
    tmrAutoConn = new ui::Timer(this, u"tmrAutoConn"_s, 60'000);
    tmrExitApp = new ui::Timer(this, u"tmrExitApp"_s, 30'000, false);
    tmrFlash = new ui::Timer(this, u"tmrFlash"_s, 500, false);
    tmrVideo = new ui::Timer(this, u"tmrVideo"_s, 250, false);
    // Storing the message waits for the disk; nobody needs to wait with it.
    m_announcement.setSingleShot(true);
    connect(&m_announcement, &QTimer::timeout, this, &announceTerminal);
    connect(tmrControl, &ui::Timer::ticked, this, &frmMain::controlTick);
    connect(tmrAutoConn, &ui::Timer::ticked, this, [this] {
        lookForDatabase();
        lookForStation();
        askForIndicators();
        if (!program().person.Id.isEmpty() && modPr::popUpWindow.isVisible && !m_popUpReader.isAsking())
            m_popUpReader.ask(doesDatabaseAnswer, [this](int) {
                if (!program().person.Id.isEmpty())
                    modPr::ShowPopUpWindow(m_isInUse);
            });
    });
    connect(tmrFlash, &ui::Timer::ticked, this, &frmMain::flash);
    connect(&m_recoveryServer, &tcp::Client::connected, this, &frmMain::reconnect);
    connect(tmrExitApp, &ui::Timer::ticked, this,
            [this] { modGUI_Uti::QuitApplication(false, BolLaunchUpd); });
    connect(&plantChanges(), &PlantChanges::changed, this,
            [this](PlantChanges::Kind, const QString &machine) { m_isOutOfDate |= shows(machine); });
    connect(&plantChanges(), &PlantChanges::missed, this, [this] { m_isOutOfDate = true; });
    connect(&m_link, &CentralLink::optionsChanged, this, [this] {
        tmrControl->setInterval(program().options->CheckMessagesEvery);
        FrmMainButtonsStatus();
    });
}

void frmMain::useCompany(const QString &demoDateTime) {
    StrDemoDateTime = demoDateTime;
    m_link.start();
    tmrControl->setInterval(program().options->CheckMessagesEvery);
    m_announcement.start(soon);
}

void frmMain::leaveCompany() {
    m_announcement.stop();
    for (ScreenReader *reader :
         {&m_databaseReader, &m_periodReader, &m_plantReader, &m_machineReader, &m_viewReader, &m_alertReader,
          &m_spcReader, &m_rightsReader, &m_configurationReader, &m_popUpReader})
        reader->cancel();
    m_pictures.clear();
    m_link.PortHardReset();
}

void frmMain::exitSoon(bool launchUpdater) {
    BolLaunchUpd = launchUpdater;
    tmrExitApp->setEnabled(true);
}

void frmMain::controlTick() {
    modMain::CheckPendingUpdate(isMinimized());
    logOffWhoLeft();
    followOwnRights();
    if (program().isQuitting)
        return;
    m_link.tick();
    // Who is told to try again in a moment finds it then. To change servers takes more patience.
    if (program().company.RecoveryServerIP.isEmpty())
        lookForDatabase();
    if (!program().person.Id.isEmpty()) {
        comeBack();
        refreshWhenOld();
        AlertCheck(m_isInUse);
        modMain::CheckScreenSaver();
    }
    modGUI_Uti::UpdateStatusIcons();
}

// Nobody may be left without a window, nor a calendar without the one that it belongs to.
void frmMain::comeBack() {
    if (ui::visibleScreens().isEmpty() && program().link.MainWindowShown)
        showModeless();
    ui::Form *calendar = ui::findForm(u"frmCalendar"_s);
    if (calendar && calendar->visible() && calendar->frmParent() && !calendar->frmParent()->visible())
        calendar->hide();
}

// The program starts anew then, so that no window of that person stays open.
void frmMain::logOffWhoLeft() {
    const int minutes = CurrentDevice().AutoLogOut;
    if (minutes > 0 && !program().person.Id.isEmpty() && modMain::idleSeconds() >= minutes * 60)
        endSessionAndRestart();
}

// An administrator may have taken them away, or the account is over.
void frmMain::followOwnRights() {
    if (m_rightsReader.isAsking())
        return;
    const QString person = program().person.Id;
    const bool isChanged = program().link.connected && m_persons.haveChanged();
    if (person.isEmpty() || (!isChanged && CurrentPerson().IsActive()))
        return;
    m_rightsReader.ask(doesDatabaseAnswer, [this, person](int) {
        if (program().person.Id != person)
            return;
        VarnekUti::ChangeSessionPerson(person, {});
        m_persons.haveChanged(); // that was this terminal
    });
}

// Soon after a change at a machine that is shown; areas change all the time. Else the figures still move with
// the time.
void frmMain::refreshWhenOld() {
    constexpr int pauseOfAreas = 10;
    const qint64 age = m_loadedAt ? clockwork::secondsSince(*m_loadedAt) : refreshEvery;
    followConfiguration();
    if (age >= pauseOfAreas)
        followPeriods();
    const bool showsMachines = m_showsMachine || (m_choices == AsTiles && m_walk.areMachines());
    const bool isDue = age >= refreshEvery || (m_isOutOfDate && (showsMachines || age >= pauseOfAreas));
    if (!isDue || !visible() || isMinimized() || m_plantReader.isAsking() || m_machineReader.isAsking())
        return;
    if (ui::Form *active = activeScreen(); active && active != this)
        return;
    RefreshView(true, false, m_chosenKey);
}

// Others have configured areas and machines, or who may see them.
void frmMain::followConfiguration() {
    if (!program().link.connected || !visible() || m_configurationReader.isAsking() ||
        !m_plantTables.haveChanged())
        return;
    m_configurationReader.ask(doesDatabaseAnswer, [this](int) {
        if (program().person.Id.isEmpty())
            return;
        modGUI_Uti::ReadAreasAgain({});
        m_plantTables.haveChanged(); // that was this terminal
        m_persons.haveChanged();
        m_pictures.clear(); // machines may have others now
        m_isOutOfDate = true;
        if (m_showsMachine) // the next one to choose may be new
            LoadAreaView([this] {
                if (m_showsMachine)
                    FillMachineCombo();
            });
        refreshWhenOld();
    });
}

bool frmMain::shows(const QString &machine) const {
    if (m_showsMachine)
        return machine == m_machine;
    const auto &items = m_walk.items();
    return m_choices == AsTree || !m_walk.areMachines() ||
           std::any_of(items.begin(), items.end(), [&](const auto &item) { return item.id == machine; });
}

// To connect blocks the windows as long as a server keeps silent: first see whether one answers at all.
void frmMain::lookForDatabase() {
    const CompanyState &company = program().company;
    const bool isRead = edb().BolOnline() && lblAge->caption().isEmpty();
    if (isRead || program().device.KI || company.CurrentCompanyId.isEmpty())
        return;
    if (!m_databaseReader.isAsking())
        m_databaseReader.ask(doesDatabaseAnswer, [this](int) { reconnect(); });
    if (!company.RecoveryServerIP.isEmpty())
        m_recoveryServer.open(company.RecoveryServerIP, company.RecoveryServerPort);
}

// An administrator may have given it another port.
void frmMain::lookForStation() {
    if (program().link.connected || !edb().BolOnline() || m_databaseReader.isAsking())
        return;
    m_databaseReader.ask(
        [] {
            const QStringList found = columnTexts(
                {.table = u"Conf"_s, .fields = u"Val"_s, .where = u"Id_Devi='CENTRAL' AND Var='PortBase'"_s},
                "Val");
            return found.value(0).toInt();
        },
        [](int port) {
            if (port > 0)
                program().company.CurrentSrvPort = port;
        });
}

// What a window could not read when it opened, such as the machine's name, it would go on without.
bool frmMain::tellDatabaseAway() {
    if (edb().BolOnlyOffline())
        return false;
    doesDatabaseAnswer(); // it may have gone unnoticed
    if (edb().BolOnline())
        return false;
    lookForDatabase();
    VarnekLan::ShowMessage(u"DatabaseAway"_s);
    return true;
}

void frmMain::reconnect() {
    m_databaseReader.cancel();
    m_recoveryServer.close();
    if (edb().BolOnline())
        doesDatabaseAnswer(); // else it is opened anew: where nobody works, it may have gone unnoticed
    else
        openCompanyDatabase(edb());
}

// A terminal with local copies gets the figures only when it asks for them.
void frmMain::askForIndicators() {
    if (!program().device.KI)
        return;
    const LinkState &link = program().link;
    const std::pair<const char *, int> requests[] = {{"[UO]", link.OeeRefreshMinutes},
                                                     {"[MB]", link.MtbfRefreshMinutes},
                                                     {"[UE]", link.EnviRefreshMinutes}};
    for (const auto &[code, minutes] : requests) {
        const QString request = QString::fromLatin1(code);
        const auto asked = m_indicatorsAsked.constFind(request);
        const bool isDue =
            asked == m_indicatorsAsked.cend() || clockwork::secondsSince(*asked) >= minutes * 60;
        if (minutes != 0 && isDue)
            AskForIndicators(request);
    }
}

void frmMain::AskForIndicators(const QString &request) {
    if (VarnekCom::SendDirectMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, request))
        m_indicatorsAsked.insert(request, clockwork::tickCount());
}

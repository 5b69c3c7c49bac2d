#include "app/frmMain.h"
#include "app/choices.h"
#include "app/frmCommunicate.h"
#include "app/frmEnterNumber.h"
#include "app/frmMessage.h"
#include "app/loginWays.h"
#include "app/programLife.h"
#include "app/screens.h"
#include "comm/VarnekCom.h"
#include "comm/VarnekDev.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/VarnekLan_forms.h"
#include "core/ui/Visited.h"
#include "core/ui/forms.h"
#include "core/ui/gridFonts.h"
#include "core/ui/lists.h"
#include "core/ui/modTooltips.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"
#include "data/record/Peri.h"
#include "data/record/Subs.h"
#include "data/record/popUpWindow.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "production/RecordingWindow.h"

using namespace Qt::StringLiterals;

namespace {

const QString options = u"Opti"_s;
const QString chooser = u"ChoicesOf"_s;

struct Tip {
    const char *control;
    const char *helpPage;
};
constexpr Tip tips[] = {
    {"frmMain", "MainWindow.html"},
    {"cmdAddProcArea", "MainWindow.html"},
    {"cmdSelect(0)", "MainWindow.html"},
    {"cmdDataToGraph", "MainWindow.html"},
    {"cmdGraphExpand", "MainWindow.html"},
    {"treMain", "MainWindow.html"},
    {"cmdViewSchedule", "viewschedule.html"},
    {"cmdProducts", "resultswindow.html"},
    {"cmdTimeSheets", "statuswindow.html"},
    {"cmdConsumptions", "ConsWindow.html"},
    {"cmdAutocontrol", "AutoctrlWindow.html"},
    {"cmdSPCCapture", "qualitywin.html"},
    {"cmdRegistry", "registrywin.html"},
    {"cmdReports", "reports.html"},
    {"cmdConfigure", "HowToConfigure.html"},
    {"cmbPeriod", "MainWindow.html"},
    {"cmbType", "MainWindow.html"},
    {"graAlert", "MainWindow.html"},
    {"cmbGrdType", "MainWindow.html"},
    {"cmdRefreshMain", "MainWindow.html"},
    {"cmdUser", "MainWindow.html"},
    {"graHelp", "MainWindow.html"},
};

// Also the one of the web API; why that could not be told to the server.
QString endSession(const VarnekUti::SessionOptions &how) {
    QString error;
    Subs::CancelAllFromUser(program().person.Id);
    const QString session = program().person.SessionHash;
    if (!session.isEmpty())
        VarnekDev::CloseApiSession(session, program().company.CurrentCompanyId, error);
    VarnekUti::ChangeSessionPerson({}, {}, how);
    return error;
}

// Other windows stay loaded, too.
void forgetSearches() {
    for (const auto &[window, control] :
         {std::pair{u"frmViewSchedule"_s, u"txtFilter"_s}, {u"frmSchedule"_s, u"txtLocate"_s}}) {
        const ui::Form *form = ui::findForm(window);
        if (auto *box = form ? form->find<ui::TextBox>(control) : nullptr)
            box->setText({});
    }
    const auto forms = ui::forms();
    for (ui::Form *form : forms) {
        if (auto *records = qobject_cast<RecordingWindow *>(form))
            records->StrId_Process.clear();
    }
    if (modPr::popUpWindow.close)
        modPr::popUpWindow.close();
    if (ui::findForm(u"frmCommunicate"_s))
        the<frmCommunicate>().forget(); // the next person would send them
    if (const ui::Form *message = ui::findForm(u"frmMessage"_s); message && message->visible())
        the<frmMessage>().MessageClose();
}

} // namespace

frmMain *frmMain::ifLoaded() {
    return qobject_cast<frmMain *>(ui::findForm(u"frmMain"_s));
}

// --- Opening

void frmMain::ShowInit(ui::Form *, bool goToConfiguration, bool show) {
    if (m_walk.crumbs().isEmpty()) {
        m_walk.begin(program().company.CurrentCompanyId);
        ShowBreadcrumbs();
    }
    TransFrmMain();
    program().link.MainWindowShown = true;
    showPerson();
    LoadLangDep();
    FrmMainButtonsStatus();
    useStoredChoices();
    if (!show)
        return;
    m_link.correctClockSoon();
    AlertCheck(true);
    setFocus();
    m_openedAt = clockwork::tickCount();
    showModeless();
    modPr::ShowPopUpWindow(true);
    if (goToConfiguration)
        screens().showConfigurationWizard(this);
}

// Whoever comes next begins as the terminal is set up.
QString frmMain::ownChoice(const QString &option) {
    const bool isOwn = VarnecPDB::PdbGetValue(options, chooser) == program().person.Id;
    return isOwn ? VarnecPDB::PdbGetValue(options, option) : QString();
}

void frmMain::keepOwnChoice(const QString &option, const QString &value) {
    if (VarnecPDB::PdbGetValue(options, chooser) != program().person.Id) {
        for (const QString &former : {u"PeriodShownInMain"_s, u"ChoicesExpanded"_s})
            VarnecPDB::PdbSetValue(options, former, {});
        VarnecPDB::PdbSetValue(options, chooser, program().person.Id);
    }
    VarnecPDB::PdbSetValue(options, option, value);
}

void frmMain::useStoredChoices() {
    m_choices = VarnecPDB::PdbGetValue(options, u"ChoicesType"_s).toInt() != 0 ? AsTree : AsTiles;
    cmdTreeView->setIcon(m_choices == AsTiles ? IC_Tree : IC_Tiles);
    if (const bool isEnlarged = ownChoice(u"ChoicesExpanded"_s).toInt() != 0; isEnlarged != m_isEnlarged) {
        m_isEnlarged = isEnlarged;
        ToggleChoicesExpanded(false);
    }
}

void frmMain::showPerson() {
    cmdUser->setCaption(CurrentPerson().PublicName());
    setCaption(modGUI_Uti::WindowCaption(program().company.shownName() + u"  ·  "_s +
                                         program().device.CurrentDeviceId));
}

void frmMain::TransFrmMain() {
    VarnekLan::TranslateForm(this);
    m_viewNames.clear();
    for (int view = ProductionPath; view < FirstWebTab; ++view)
        m_viewNames << VarnekLan::TranslateText(u"Vistype%1"_s.arg(view));
}

void frmMain::LoadLangDep() {
    const Pers &person = CurrentPerson();
    {
        const ScopedValue filling(m_isFilling, true);
        fillPeriods(Peri::LoadId());
        chooseShownPeriod();
        modGUI_Uti::LoadGridTypes(cmbType);
        chooseUsualIndicator();
        m_views = {ProductionPath, Speed};
        if (person.HasRole(Pers::SeesConsumption))
            m_views += {Consumption, ConsumptionCost, AllConsumption};
        if (person.HasRole(Pers::SeesAllConsumptionCost))
            m_views += AllConsumptionCost;
        m_views += OeeFigures;
        if (person.HasRole(Pers::SeesMeasures))
            m_views += {SpcChart, SpcHistogram};
        m_views += {Failures, FailuresOfProduct, PersonsInOut, TeamsInOut, Dashboard};
    }
    FillGridTypes();
}

void frmMain::fillPeriods(const QStringList &periods) {
    cmbPeriod->clear();
    cmbPeriod->addItems({VarnekLan::TranslateText(u"Actual"_s), VarnekLan::TranslateText(u"Shift"_s)});
    cmbPeriod->addItems(periods);
}

// Figures are stored by the place of their period, which another one may have now.
void frmMain::followPeriods() {
    if (!program().link.connected || !m_periods.haveChanged())
        return;
    m_periodReader.ask(&Peri::LoadId, [this](const QStringList &periods) {
        constexpr int first = ShownPeriod::Shift + 1;
        QStringList shown;
        for (int i = first; i < cmbPeriod->listCount(); ++i)
            shown << cmbPeriod->list(i);
        if (periods == shown)
            return;
        const ScopedValue filling(m_isFilling, true);
        const int former = cmbPeriod->listIndex();
        const int sameName = first + int(periods.indexOf(cmbPeriod->text())); // else the shift
        fillPeriods(periods);
        cmbPeriod->setListIndex(former < first ? former : sameName);
        if (!ownChoice(u"PeriodShownInMain"_s).isEmpty())
            keepOwnChoice(u"PeriodShownInMain"_s, QString::number(cmbPeriod->listIndex()));
        m_isOutOfDate = true;
    });
}

// The one that this person has chosen last on this terminal, else the terminal's own.
void frmMain::chooseShownPeriod() {
    const QString chosen = ownChoice(u"PeriodShownInMain"_s);
    const int period = chosen.isEmpty() ? CurrentDevice().PeriodToShow : chosen.toInt();
    cmbPeriod->setListIndex(period >= 0 && period < cmbPeriod->listCount() ? period : ShownPeriod::Shift);
    cmbType->setVisible(cmbPeriod->listIndex() > ShownPeriod::Present);
}

// Who doesn't see costs has a shorter list, where the later ones have other places.
void frmMain::chooseUsualIndicator() const {
    const QString usual = modGUI_Uti::gridTypes(true).value(CurrentDevice().DefRatio);
    VarnekUti::SelectListItem(usual, cmbType, true);
}

void frmMain::FillGridTypes() {
    const ScopedValue filling(m_isFilling, true);
    cmbGrdType->clear();
    for (const int view : std::as_const(m_views))
        cmbGrdType->addItem(m_viewNames.value(view));
    m_lastFixedView = int(m_views.size()) - 1;
    for (const modGUI_Uti::DashboardTab &tab : std::as_const(m_status.dashboards))
        cmbGrdType->addItem(tab.name);
    const int usual = FindGridTypeIndex(CurrentDevice().VisType);
    cmbGrdType->setListIndex(m_chosenView < 0 ? usual : std::min(m_chosenView, cmbGrdType->listCount() - 1));
    cmbGrdType->setToolTipText(cmbGrdType->text());
}

void frmMain::ShowIt(const QString &machine, const QString &from, const QString &to) {
    m_machine = machine;
    m_from = from;
    m_to = to;
}

// --- Coming to the front

void frmMain::ActivateWindow() {
    if (m_skipActivation || program().isQuitting)
        return;
    registerTips();
    ShowBreadcrumbs();
    if (program().person.Id.isEmpty())
        return;
    // Another window may have chosen the machine.
    if (!m_machine.isEmpty() && (!m_showsMachine || cmbMachId->text().section(u'-', 0, 0) != m_machine))
        SelectProcess(std::exchange(m_machine, {}));
    RefreshView(true, true, m_chosenKey);
    m_isInUse = true;
}

void frmMain::registerTips() {
    if (modTooltips::TooltipsOff())
        return;
    modTooltips::BindTooltipControls(this);
    for (const auto &[control, helpPage] : tips)
        modTooltips::FindFormTooltip(this, u"tINI"_s + QLatin1String(control), QString::fromLatin1(helpPage));
    modTooltips::ResumeTooltips(this);
}

void frmMain::RefreshMe() {
    if (m_refreshedAt && clockwork::secondsSince(*m_refreshedAt) <= 1)
        return;
    m_refreshedAt = clockwork::tickCount();
    RefreshView(true, true, m_chosenKey);
}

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

// --- Its size

void frmMain::resizeEvent(QResizeEvent *event) {
    const bool byUser = event->spontaneous() && m_isInUse && windowStateCode() == ui::WindowNormal &&
                        event->oldSize() != event->size();
    Window::resizeEvent(event);
    if (byUser && m_isEnlarged)
        ToggleChoicesExpanded(true);
}

// The buttons of the title bar. Questions wait until the system has finished.
void frmMain::changeEvent(QEvent *event) {
    Window::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        QTimer::singleShot(0, this, &frmMain::paintStates);
    // Desktops maximise large windows by themselves when they open.
    constexpr int opening = 2;
    if (event->type() != QEvent::WindowStateChange || !event->spontaneous() ||
        windowStateCode() == ui::WindowNormal || clockwork::secondsSince(m_openedAt) < opening)
        return;
    const bool mayLeave = CurrentDevice().AllowMin != 0;
    if (windowStateCode() == ui::WindowMinimised && mayLeave)
        return;
    const bool choosesSize = windowStateCode() == ui::WindowMaximised;
    QTimer::singleShot(0, this, [this, mayLeave, choosesSize] {
        showNormal();
        if (!choosesSize)
            return;
        if (mayLeave)
            ChooseResolution();
        else
            VarnekLan::ShowMessage(u"AdministratorProhibited"_s);
    });
}

// Another colour scheme has painted the buttons like all others.
void frmMain::paintStates() {
    if (!m_showsMachine)
        return PaintSelectionButtons(m_chosenKey);
    showBand(m_status.machine.VisColor, m_status.machine.State.Id_TU == unjustified);
    showPresence();
    showSwitch();
    refreshFigures();
}

void frmMain::ChooseResolution() {
    constexpr int firstFixed = 3; // settings 1 and 2 are not offered
    const QStringList sizes = modGUI_Uti::FillResizeList();
    const int present = program().device.Resize;
    const ScopedValue asking(m_skipActivation, true);
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(
        {.prompt = VarnekLan::TranslateText(u"SelectResolution"_s),
         .title = VarnekLan::TranslateText(u"SelectResolution"_s),
         .type = VarnekUtiCommon::ChoiceValue,
         .proposal = sizes.value(present < firstFixed ? 0 : present - firstFixed + 1),
         .values = sizes});
    const int place = int(sizes.indexOf(answer.text));
    if (answer.cancelled || answer.text.isEmpty() || place < 0)
        return;
    const int chosen = place == 0 ? 0 : place + firstFixed - 1;
    VarnecPDB::PdbSetValue(options, u"Resize"_s, QString::number(chosen));
    Devi device = CurrentDevice();
    device.Resize = quint8(chosen);
    SetCurrentDevice(device);
    modMain::InitGridFonts();
    modGUI_Uti::RescaleAllForms();
}

// --- Leaving

void frmMain::LogOut(bool showLogIn) {
    const QString error = endSession({});
    if (showLogIn) {
        ResetMainWindow();
        hide();
        program().link.MainWindowShown = false;
        forgetSearches();
        if (ui::Form *configuration = ui::findForm(u"frmConf"_s))
            configuration->unload();
        modGUI_Uti::UseTerminalLanguage();
        modGUI_Uti::ShowWhoAmIForm({});
    }
    if (!error.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
}

void frmMain::endSessionAndRestart() {
    endSession({.quitAfterLogOff = true});
}

// Nothing of this person is to remain.
void frmMain::ResetMainWindow() {
    for (ScreenReader *reader :
         {&m_plantReader, &m_machineReader, &m_viewReader, &m_alertReader, &m_spcReader})
        reader->cancel();
    modTooltips::HideTooltip();
    modTooltips::setTooltipsOff(false);
    wbrMain->clear();
    ClearAreaPicture();
    HideChoices(true);
    ResetScreenButtons();
    SetBreadcrumbs({});
    m_walk.clear();
    ShowBreadcrumbs();
    treMain->clear();
    m_openTreeKeys.clear();
    m_treeKey.clear();
    for (ui::Label *label :
         {lblProduct, lblTimeUsage, lblPNActual, lblOperators, lblTeam, lblInfo, lblAge, lblNow})
        label->setCaption({});
    grdData->setRows(0);
    lstMeasure->clear();
    cmbMachId->clear();
    cmdUser->setCaption({});
    HideAlertLabel();
    m_status = {};
    m_state = m_stateFigure = QString();
    m_product.clear();
    m_measures = {};
    m_measureChart = {};
    m_chosenKey.clear();
    m_chosenView = -1;
    m_viewBeforeAlert.reset();
    m_askedFor.clear();
    m_refreshedAt.reset();
    m_loadedAt.reset();
    StrAlertsIgnoreUntil.clear();
    BolAlertVisible = false;
    m_showsSpcAlert = false;
    m_alertShown.clear();
    m_isInUse = false;
    visited().HistoryClear(true);
}

void frmMain::closeBoxPressed() {
    const Devi &device = CurrentDevice();
    if (!program().company.CurrentCompanyId.isEmpty() && device.AdminExits != 0 &&
        !CurrentPerson().IsAdmin()) {
        if (device.AllowMin != 0)
            showMinimized();
        return;
    }
    modGUI_Uti::LeaveProgram();
}

void frmMain::endProgram() {
    for (ui::Timer *timer : {tmrControl, tmrAutoConn, tmrExitApp, tmrFlash, tmrVideo})
        timer->setEnabled(false);
    m_link.PortCommClose();
    wbrMain->clear();
    const QString updateServer = VarnecPDB::PdbGetValue(u"Opt0"_s, u"SrvToUpdateApp"_s);
    if (BolLaunchUpd)
        modMain::ComeBackUpdated(updateServer, program().company.CurrentSubdomain);
    else if (BolNewSession)
        process::start(QCoreApplication::applicationFilePath(), {u"R"_s}, paths::programFolder());
}

/*
 * Brings the terminal from launch to the log-in window, and links other parts of the program to
 * its windows. Main runs start and turns a std::exception into a message, a log record and an
 * offer to delete the local data. Inside start, local files come before language and options, then
 * follow the company that was open last and the log-in; a LoginOptions object collects on the way
 * what the log-in must know. connectParts fills in callbacks and plugs in screens, so that code
 * below the windows can reach them.
 */
#include "app/company.h"
#include "app/frmAssignAreas.h"
#include "app/frmEnterNumber.h"
#include "app/frmLanguageSel.h"
#include "app/frmLocate.h"
#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "app/frmScreenSaver.h"
#include "app/frmSplash.h"
#include "app/frmSync.h"
#include "app/loginWays.h"
#include "app/opinions.h"
#include "app/programLife.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "comm/VarnekCom.h"
#include "comm/comp.h"
#include "config/frmAssignPers.h"
#include "config/frmConf.h"
#include "config/frmConfOptions.h"
#include "config/frmConfRouteSteps.h"
#include "config/frmConfWizard.h"
#include "consumption/frmTimeCons.h"
#include "core/db/VarnekLogWin.h"
#include "core/lang/LanguageFiles.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/earlyTexts.h"
#include "core/localstore/ServerOptions.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/ui/RecordForm.h"
#include "core/ui/VarnekLan_forms.h"
#include "core/ui/modTooltips.h"
#include "data/VarnekDev_messages.h"
#include "data/machine/Devi.h"
#include "data/people/logOn.h"
#include "data/people/session.h"
#include "data/quality/Caut.h"
#include "data/quality/Meas.h"
#include "data/quality/Spcd.h"
#include "inspections/frmAutoCont.h"
#include "messages/Recommendations.h"
#include "messages/frmLog.h"
#include "messages/frmPopUp.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/ui/Dialogs.h"
#include "production/frmIO.h"
#include "production/frmStock.h"
#include "production/frmTimeProduct.h"
#include "production/frmTimeSheet.h"
#include "quality/frmLocateSPC.h"
#include "quality/frmSPCData.h"
#include "scheduling/frmCalendarTS.h"
#include "scheduling/frmSchedule.h"
#include "scheduling/frmScheduleEdit.h"
#include "scheduling/frmViewSchedule.h"

#include <QTimer>
#include <optional>

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

const QString optionsFile = u"/PDBS/Z9Opt0.pdb"_s;

void showStep(const QString &key) {
    the<frmSplash>().ShowStatus(VarnekLan::TranslateText(key));
}

QString installationOption(const QString &key) {
    return VarnecPDB::PdbGetValue(u"Opt0"_s, key);
}

// Where the terminal keeps its files.
void prepareFolder() {
    // InitialPDBsCopy does its work inside the condition, so it must stay the first operand. When
    // it fails, the program folder serves as the client folder, but only if it can be written to.
    if (!InitialPDBsCopy() && QFileInfo(paths::programFolder()).isWritable())
        paths::setClientFolder(paths::programFolder());
}

// Until a company is open; a first log-in needs the keypad, too.
void useDefaultSettings() {
    Devi device;
    device.SetDefaults();
    SetCurrentDevice(device);
}

void startRestarter() {
    const QString restarter = paths::programFolder() + u"/Z9Restart"_s;
    if (QFileInfo::exists(restarter))
        process::start(restarter, {}, paths::programFolder());
}

// The company that was open last. The log-in window tells when it could not be opened, or needs a newer
// program.
void openLastCompany(const QString &demoDateTime, LoginOptions &login) {
    CompanyState &company = program().company;
    company.CurrentCompanyId = installationOption(u"CompanyId_Last"_s);
    company.CurrentCompanyName = installationOption(u"CompanyName_Last"_s);
    // The id wins over the name, which is only used when no id was stored. With neither, the
    // search is skipped and login.trouble stays as it was.
    const QString wanted =
        company.CurrentCompanyId.isEmpty() ? company.CurrentCompanyName : company.CurrentCompanyId;
    if (wanted.isEmpty())
        return;
    const QString demo = demoDateTime.isEmpty() ? QString() : u"(demo) "_s;
    the<frmSplash>().ShowStatus(
        VarnekLan::GetMessageText(u"SearchingFor"_s, QString(demo + company.CurrentCompanyName)));
    // Each status text of the search is also kept in login.trouble, so after a failed search the
    // last one remains for the log-in window. A search that succeeds clears it below.
    const auto tell = [&login](const QString &text) {
        the<frmSplash>().ShowStatus(text);
        login.trouble = text;
    };
    if (modGUI_Uti::LocateCompanyServer({.company = wanted,
                                         .force = true,
                                         .demoDateTime = demoDateTime,
                                         .appWasJustUpdated = login.appWasJustUpdated,
                                         .updateServer = login.updateServer,
                                         .showStatus = tell},
                                        login.forceToUpdateApp))
        login.trouble.clear();
}

// Tries the log-in without typing first, but only when the options allow SSO, no update is being
// forced and mayUseAccount is set. When that attempt succeeds no window opens; otherwise, a failed
// attempt included, the person gets the log-in window.
void askWhoItIs(const LoginOptions &login) {
    if (program().options->AllowSSO != 0 && !login.forceToUpdateApp && login.mayUseAccount) {
        showStep(u"StartAccount"_s);
        if (modGUI_Uti::AutoLoginSSO())
            return;
    }
    modGUI_Uti::ShowWhoAmIForm(login);
    modGUI_Uti::FocusLoginBox();
}

// The server of the company that was open last answers while the windows are made.
void callServer(std::optional<odbc::ConnectionAhead> &directory) {
    if (installationOption(u"CompanyId_Last"_s).isEmpty())
        return;
    const modGUI_Uti::MainServer server = modGUI_Uti::mainServer();
    directory.emplace(databaseTarget(server.host, server.port, {}));
}

// The steps tell in a failure report how far the start came.
void start(const QStringList &arguments, int &step) {
    // The numbers grow, with gaps between them. Main shows the last one that was set: a report
    // ending in (260) means that CheckOptions came through and that the start stopped before
    // SetDefaultLanguage had returned.
    step = 10;
    std::optional<odbc::ConnectionAhead> directory;
    callServer(directory);
    prepareFolder(); // with the texts for the splash
    VarnekLan::LoadKnownLanguage();
    the<frmSplash>().ShowSplash();
    step = 20;
    program().company.WebServerUrl = u"http://"_s + program().account.host;
    useDefaultSettings();
    step = 120;
    showStep(u"StartToolbar"_s);
    LoginOptions login;
    QString demoDateTime, ignored;
    step = 130;
    login.appWasJustUpdated = GetSwitch(arguments, u"U"_s, ignored);
    startRestarter();
    step = 140;
    showStep(u"StartAlive"_s);
    CheckPendingUpdate(false);
    // A quitting program stops here, before the options and the company are touched. Main then
    // returns false without a failure message, because nothing was thrown.
    if (program().isQuitting)
        return;
    step = 240;
    showStep(u"StartOptions"_s);
    modDatabases::CheckOptions(false);
    step = 260;
    showStep(u"StartLanguage"_s);
    VarnekLan::SetDefaultLanguage();
    step = 270;
    showStep(u"StartDefaults"_s);
    VarnekCom::CleanPacketFiles();
    step = 320;
    languagefiles::checkBuild();
    step = 370;
    modGUI_Uti::InitServerOptions();
    login.updateServer = installationOption(u"SrvToUpdateApp"_s);
    step = 410;
    // Without this switch GetSwitch leaves demoDateTime empty, and openLastCompany then searches
    // without the demo mark on the splash.
    GetSwitch(arguments, u"D"_s, demoDateTime);
    step = 430;
    openLastCompany(demoDateTime, login);
    // The call ahead is kept until the search for the company is over. The optional also ends it
    // on the early return above or when something throws.
    directory.reset();
    step = 466;
    watchActivity();
    step = 490;
    // "R": it has just logged off who left the terminal, and must not let them in again by itself.
    login.mayUseAccount = !GetSwitch(arguments, u"R"_s, ignored);
    askWhoItIs(login);
    step = 530;
    the<frmSplash>().unload();
    step = 540;
    ui::setWaitCursor(nullptr, false);
}

// Both answers end the program; Yes deletes the local databases first. The English text stands by
// because the start can fail before a language is loaded.
void StartFailurePrompt() {
    const QString question = VarnekLan::textOr(
        u"StartFailed"_s,
        u"Application could not start. Perhaps local data is corrupt. Do you want to delete "
        "local cache now?\r\nRecommended: No"_s);
    if (ui::messageBox(question, ui::YesNoButtons + ui::QuestionIcon) == ui::AnswerYes)
        VarnecPDB::DeleteLocalDatabases();
    EndProgram();
}

} // namespace

bool Main(const QStringList &arguments) {
    int step = 0;
    QString failure;
    try {
        start(arguments, step);
        return !program().isQuitting;
    } catch (const std::exception &error) {
        failure = QString::fromUtf8(error.what());
    }
    // start removes the wait cursor only as its last step, so after a failure it is done here,
    // before the person has to answer.
    ui::setWaitCursor(nullptr, false);
    // Both values go into one arg call, so a percent sign with a digit in the failure text isn't
    // taken for a placeholder. With the text "no file" and step 260 the person reads "no file
    // (260)" in place of @1.
    ui::messageBox(VarnekLan::FillPlaceholders(VarnekLan::textOr(u"ERROR"_s, u"Error: @1"_s),
                                               {u"%1 (%2)"_s.arg(failure, QString::number(step))}),
                   ui::ExclamationIcon);
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"Main"_s, failure);
    StartFailurePrompt();
    return false;
}

// The first argument that begins with the letters wins, in upper or lower case, and the rest of it
// becomes the value: "D" finds "d123" and gives "123". Only the beginning is compared, so a new
// switch must not begin with the letters of an existing one. Without a match value keeps what it
// held.
bool GetSwitch(const QStringList &arguments, const QString &letters, QString &value) {
    for (const QString &argument : arguments) {
        if (!argument.startsWith(letters, Qt::CaseInsensitive))
            continue;
        value = argument.mid(letters.size());
        return true;
    }
    return false;
}

// The result is that of copying the language files, or false when the folder can't be made;
// prepareFolder decides by it which folder to use.
bool InitialPDBsCopy() {
    const QString target = paths::clientFolder() + u"/PDBS"_s;
    if (!paths::makePrivateFolder(target)) {
        ui::messageBox(VarnekLan::FillPlaceholders(
            VarnekLan::textOr(u"FolderNotMade"_s, u"Could not create local directory @1"_s), {target}));
        return false;
    }
    const QString options = paths::clientFolder() + optionsFile;
    // Options that are there already are kept, so what the terminal has stored survives later
    // starts.
    if (!QFileInfo::exists(options))
        QFile::copy(paths::toOpen(paths::programFolder() + optionsFile), options);
    return VarnekLan::CopyLanguageFiles(paths::programFolder() + u"/PDBS"_s, target);
}

// TerminateWin comes before the event loop is asked to end. exit() returns to its caller, so code
// after this call still runs, and Main still has to return false.
void EndProgram() {
    edb().TerminateWin();
    QCoreApplication::exit();
}

// What the link and others' messages ask of the windows.
static void connectTerminal() {
    VarnekCom::link.handleReceived = &VarnekDev::HandleReceivedMessage;
    VarnekDev::windows = {
        .showMessage =
            [](const QString &key, int seconds, bool progress, const QStringList &arguments) {
                // Copies all it needs, because whenFree may run it after the caller's strings are
                // gone.
                const auto show = [=] {
                    // Looked up before the notice opens, since the notice can take the focus away.
                    // If the person was in a text box, that screen is activated again so that
                    // typing can go on.
                    ui::Form *screen = activeScreen();
                    const bool isTyping = screen && dynamic_cast<ui::TextBox *>(screen->activeControl());
                    the<frmMessage>().ShowMessage(
                        key, arguments, {.seconds = seconds, .showProgress = progress, .holdsCaller = false});
                    if (isTyping)
                        screen->activateWindow(); // nobody has asked for the notice
                };
                // Nobody has to know at once that an order has ended.
                key == u"ScheFin" ? the<frmEnterNumber>().whenFree(show) : show();
            },
        .showProgress =
            [](double part) {
                // Progress never opens the message window; a report is dropped while the window
                // isn't visible.
                if (the<frmMessage>().visible())
                    the<frmMessage>().ShowProgress(part);
            },
        .closeMessage = [] { the<frmMessage>().MessageClose(); },
        .waitCursor = [](bool on) { ui::setWaitCursor(nullptr, on); },
        .activateAlert = [] { the<frmMain>().AlertActivate(); },
        .askForIndicators =
            [] {
                the<frmMain>().AskForIndicators(u"[UO]"_s);
                the<frmMain>().AskForIndicators(u"[MB]"_s);
            },
        .exitSoon = [](bool launchUpdater) { the<frmMain>().exitSoon(launchUpdater); },
        .reopenPort = [] { the<frmMain>().link().PortCommOpen(); },
        .renamePort =
            [](const QString &) {
                if (frmMain *main = frmMain::ifLoaded()) {
                    main->link().PortCommOpen();
                    main->showPerson();
                }
            },
    };
}

static void plugInScreens() {
    frmScreenSaver::plugIn();
    frmSync::plugIn();
    frmTimeProduct::plugIn();
    frmTimeSheet::plugIn();
    frmTimeCons::plugIn();
    frmConf::plugIn();
    frmConfWizard::plugIn();
    frmAssignAreas::plugIn();
    frmAssignPers::plugIn();
    frmConfOptions::plugIn();
    frmConfRouteSteps::plugIn();
    frmCalendarTS::plugIn();
    frmScheduleEdit::plugIn();
    frmSchedule::plugIn();
    frmViewSchedule::plugIn();
    frmIO::plugIn();
    frmLog::plugIn();
    frmPopUp::plugIn();
    frmSPCData::plugIn();
    frmLocateSPC::plugIn();
    Recommendations::plugIn();
    frmAutoCont::plugIn();
    frmStock::plugIn();
    screens().showLocate = [](const ShowRequest &request, const QString &order) {
        the<frmLocate>().ShowIt(request, order);
    };
}

// Sets the hooks by which database, language, tooltips, header and sessions call back into the
// windows. Forms reached here with the<...>() are named inside lambdas, so they are looked up when
// a hook runs and not while the parts are being connected.
void connectParts() {
    VarnekLan::useMessageBoxes();
    VarnekLan::chooseLanguage = &frmLanguageSel::choose;
    frmMessage::plugIn();
    frmEnterNumber::plugIn();
    edb().setRecoveryServices(comp::recoveryServices());
    constexpr int longestWait = 15; // seconds that a person waits in front of a window that stands still
    edb().setPatience(longestWait, [] {
        // A timer of 0 ms leaves the notice to the event loop, so this callback returns at once
        // and the window doesn't open from inside the wait.
        QTimer::singleShot(0, [] { showNotice(VarnekLan::GetMessageText(u"DatabaseAway"_s)); });
    });
    modTooltips::sendChange = [](const QString &subject, const ChangeRecord &change) {
        return VarnekCom::SendChange(subject, change);
    };
    entryKeypad() = [](ui::TextBox *box, const QString &name, const EntryRule &rule) {
        modGUI_Uti::ShowInputKeyboard(box, {.operation = rule.operation,
                                            .type = rule.type,
                                            .fieldName = name,
                                            .maxNumber = rule.max,
                                            .minNumber = rule.min});
    };
    headerActions() = {.showHelp = &ShowHelp, .showPendingLog = &ShowPendingLog, .openConnection = [] {
                           the<frmMain>().link().PortCommOpen();
                       }};
    VarnekUti::sessionWindows = {.updateSingleSignOn = [] { modGUI_Uti::UpdatePersonSSO(true); },
                                 .withdrawSingleSignOn = [] { modGUI_Uti::DetachPersonSSO(true); },
                                 .loggedOn =
                                     [] {
                                         modGUI_Uti::FinishOpening();
                                         the<frmMain>().link().SessionOpen();
                                         // program().person is by now whoever has just logged on.
                                         // The flag is negated because the function takes "off"
                                         // and not "on".
                                         modTooltips::setTooltipsOff(!program().person.Tooltips);
                                         modGUI_Uti::ReloadUserLanguage();
                                     },
                                 .changed = &modGUI_Uti::FollowPerson,
                                 .quit = [] { modGUI_Uti::QuitApplication(true, false); }};
    connectTerminal();
    plugInScreens();
    Caut::plugIn();
    Meas::plugIn();
    Spcd::askWhy = &modGUI_Uti::RegisterAlertComment;
}

} // namespace modMain

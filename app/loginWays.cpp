/*
 * Takes a terminal from log-in through changes of person and language to the end of the program.
 * The device setting `Login` picks the log-in window, and functions that need one do nothing when
 * there is none. StartUserSession changes the person, and AutoLoginSSO uses it without a log-in
 * window. The language functions translate the open windows once other texts are loaded.
 * LeaveProgram logs out and then goes through QuitApplication, which closes the windows before it
 * ends the program.
 */
#include "app/loginWays.h"
#include "app/frmConfWhoAmI0.h"
#include "app/frmConfWhoAmI1.h"
#include "app/frmMain.h"
#include "app/frmSplash.h"
#include "app/programLife.h"
#include "app/screens.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/ui/VarnekLan_forms.h"
#include "core/ui/forms.h"
#include "core/ui/modTooltips.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"
#include "data/people/session.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
LoginWindow *loginWindow() {
    switch (CurrentDevice().Login) {
    case 0:
        return &the<frmConfWhoAmI0>();
    case 1:
        return &the<frmConfWhoAmI1>();
    default:
        return nullptr;
    }
}

void ShowWhoAmIForm(const LoginOptions &options) {
    if (LoginWindow *window = loginWindow())
        window->ShowIt(options);
}

void AuthenticateTaskResponsible(const QString &when, const QString &newDueDate, int status) {
    ui::Form *screen = GetLoadedForm(u"frmAutoCont"_s);
    LoginWindow *window = loginWindow();
    if (screen && window)
        window->AutoCtrlAuthenticate(screen, when, newDueDate, status);
}

void FocusLoginBox() {
    if (LoginWindow *window = loginWindow())
        window->focusFirstEntry();
}

bool StartUserSession(const QString &person, const QString &password,
                      const VarnekUti::SessionOptions &options) {
    // The former session ends before the new one is tried; if that fails, the former person is not
    // put back.
    if (!program().person.Id.isEmpty())
        VarnekUti::ChangeSessionPerson({}, {});
    // Success of the change is not enough: a change to nobody must not count as a started session.
    return VarnekUti::ChangeSessionPerson(person, password, options) && !program().person.Id.isEmpty();
}

bool AutoLoginSSO() {
    if (program().options->AllowSSO == 0 || program().company.CurrentCompanyId.isEmpty())
        return false;
    const QString person = Pers::SSOLogin();
    if (person.isEmpty())
        return false;
    the<frmSplash>().ShowStatus(VarnekLan::TranslateText(u"StartAutoLogin"_s));
    if (!StartUserSession(person, rememberedPassword(person), {}))
        return false;
    the<frmMain>().ShowInit(nullptr, screens().isConfigurationNeeded(), true);
    return true;
}

void QuitApplication(bool newSession, bool launchUpdater) {
    // Set before the first window closes, so that code run by the closing can see it.
    program().isQuitting = true;
    if (ui::Form *icon = GetLoadedForm(u"frmIcon"_s))
        icon->unload(ui::ClosedByProgramEnd);
    if (frmMain *main = frmMain::ifLoaded()) {
        // The wishes are written before the main window is unloaded, and only if there is one: a
        // plain quit does not wipe out a wish set earlier.
        if (newSession || launchUpdater) {
            main->BolNewSession = newSession;
            main->BolLaunchUpd = launchUpdater;
        }
        main->unload(ui::ClosedByProgramEnd);
    }
    UnloadAllForms();
    modMain::EndProgram();
}

void LeaveProgram() {
    if (frmMain *main = frmMain::ifLoaded(); main && !program().person.Id.isEmpty())
        main->LogOut(false);
    QuitApplication(false, false);
}

static void translateForms() {
    const auto forms = ui::forms();
    for (ui::Form *form : forms)
        VarnekLan::TranslateForm(form);
    if (frmMain *main = frmMain::ifLoaded(); main && main->visible())
        main->ShowInit(nullptr, false, false);
}

void UseTerminalLanguage() {
    const QString former = program().language.CurrentLanguage;
    VarnekLan::SetDefaultLanguage();
    if (program().language.CurrentLanguage != former)
        translateForms();
}

void ReloadUserLanguage() {
    const QString &language = program().person.Lang;
    if (program().person.Id.isEmpty() || language.isEmpty())
        return;
    modTooltips::ResetTooltips();
    // The same language is loaded again only when its texts are missing.
    if (language == program().language.CurrentLanguage && !program().language.texts.isEmpty())
        return;
    if (VarnekLan::LoadLanguageFile(u"Z9Lang_"_s + language))
        translateForms();
}

void FollowPerson() {
    frmMain *main = frmMain::ifLoaded();
    // Compared before the reload, which may make both languages equal; the main window would then
    // not be set up anew.
    const bool isOtherLanguage = program().person.Lang != program().language.CurrentLanguage;
    if (isOtherLanguage)
        ReloadUserLanguage();
    if (main && isOtherLanguage)
        main->ShowInit(nullptr, false, false); // with its lists
    else if (main)
        main->FrmMainButtonsStatus();
}

bool IsRepeatedAction(const QString &action) {
    static QString last;
    static qint64 accepted = 0;
    const auto *window = qobject_cast<ui::Form *>(QApplication::activeWindow());
    if (!window)
        return false;
    const QString key = action + window->name();
    const qint64 now = clockwork::tickCount();
    // A refused call does not move `accepted`. After one at 5000, those at 5400 and 5900 are
    // repeats, and one at 6000 counts again. Only the last action is remembered, so A, B, A in
    // quick succession all count.
    if (key == last && now - accepted < 1000)
        return true;
    last = key;
    accepted = now;
    return false;
}

} // namespace modGUI_Uti

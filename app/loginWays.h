// Which log-in window is shown, sessions without one, and the ordered end of the program.
#pragma once
#include "app/LoginWindow.h"

namespace modGUI_Uti {

// The window that this terminal's setting `Login` names; nullptr for a setting that has none.
LoginWindow *loginWindow();
void ShowWhoAmIForm(const LoginOptions &options);
// The person who answers for a task approves it; the open autocontrol screen hears the result.
void AuthenticateTaskResponsible(const QString &when, const QString &newDueDate, int status);
void FocusLoginBox();

// Ends the session of whoever is logged on first.
bool StartUserSession(const QString &person, const QString &password,
                      const VarnekUti::SessionOptions &options);
// Logs the person on to whom this account of the operating system belongs. True when the session started.
bool AutoLoginSSO();

// All windows close without asking, and the program ends; then it starts anew or the updater does, if wanted.
void QuitApplication(bool newSession, bool launchUpdater);
// The same for somebody who goes: the session ends first.
void LeaveProgram();

// Takes the language of the person who is logged on into the open windows.
void ReloadUserLanguage();
// After a change of the person's own record.
void FollowPerson();
// For whoever comes next: the language that the terminal starts with.
void UseTerminalLanguage();

// The same action twice within a second on one window: a finger that trembled.
bool IsRepeatedAction(const QString &action);

} // namespace modGUI_Uti

// What belongs to the person who is logged on: areas, the session of the server's web API, and the binding to
// the account of the operating system, with which the program logs that person on without asking.
#pragma once
#include <QStringList>

namespace modGUI_Uti {

QStringList UserLineIds(); // the areas that the person sees

// --- Web API. The token stands in program().person.SessionHash.
// Does the server let the person in with the password that is known here? Who came with a badge has typed
// none, and somebody may have changed it since.
bool IsPasswordKnown();
bool OpenUserApiSession(QString &error);
// Closes the old session first.
bool RenewApiSession(QString &error);
// Takes the session that the person has already, or opens one.
bool EnsureApiSession(QString &error);

// --- Single sign-on. Quiet: the user isn't told when a change could not be sent.
// Does this account log the person on who is logged on now?
bool IsPersonSSO();
// Binds the person who is logged on to this account; what was typed at the log-on is kept for the next start.
void UpdatePersonSSO(bool quiet);
// Takes the account from everybody who has it.
void DetachPersonSSO(bool quiet);
// After a change of the password.
void RefreshRememberedPassword();
// The password that was kept for that person.
QString rememberedPassword(const QString &person);

} // namespace modGUI_Uti

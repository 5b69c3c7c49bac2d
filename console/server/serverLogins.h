// The administrators of the database servers that companies are made on. The installation wizard and the
// pages for registration read them, too: a line "host;port;user;password" in "tarskZ9Wizard.ini", the last
// two scrambled.
#pragma once
#include "console/server/ServerConnection.h"

#include <optional>

namespace modCentralWin {

std::optional<console::ServerLogin> ReadWizardServerLogin(const QString &host, int port);
// In place of the server's former one; those of others stay. False: the file can't be written.
bool WriteWizardServerLogin(const console::ServerLogin &login);

} // namespace modCentralWin

namespace console {

// For work that can't be done without; throws a Refusal.
ServerLogin administratorOf(const ServerAddress &server);

} // namespace console

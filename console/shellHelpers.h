// Small things that several windows of the console do.
#pragma once
#include "console/ServerSession.h"

namespace console {

struct ServerLogin;

// Of the tests of e-mail settings.
void ReportEmailFailure(const QString &reason);
void ReportEmailSent();

// Of all companies; each has a folder of its own there. Beside the programs, if this person may write there.
QString ImagesPath();
// Makes the folders that are missing. True when pictures can't be stored there; the user is told.
bool CheckImagesPath(const ServerSession &session);

// Makes the account with which the client programs open databases, as an administrator of the server, and
// gives it the password that this installation has. With reset it is made anew. The message tells what came
// of it.
bool ReportClientUserResult(const ServerLogin &administrator, bool reset, QString &message);

} // namespace console

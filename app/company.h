// Which company this terminal works for: finds its servers, opens its database and chooses the terminal's
// name.
#pragma once
#include <QStringList>
#include <functional>

namespace modGUI_Uti {

struct CompanySearch {
    QString company;    // its name, or its id: digits only
    bool force = false; // also when it is open already
    QString demoDateTime;
    bool appWasJustUpdated = false; // no updater then
    QString updateServer;
    std::function<void(const QString &text)> showStatus; // each wait, and at the end what went wrong
};
// True when the company is open afterwards. On failure none is; only behind a name that nobody knows the one
// before stays. forceToUpdate: the company's database needs a newer program.
bool LocateCompanyServer(const CompanySearch &search, bool &forceToUpdate);

// Connects to the company's database and takes the terminal's settings over.
bool OpenCompany(const QString &companyId, const QString &host, int port, const QString &demoDateTime,
                 bool &forceToUpdate, QString &error);
// Makes the main window and opens its link to the central station. It comes by itself soon after the opening;
// who needs both before calls it.
void FinishOpening();
// Without a server: true on a terminal that works on local copies of the current company's tables.
bool StartFromCopies();
void ResetCompany();
// Leaves the terminal's name in program().device; asks where there are several.
bool SelectDevice(const QStringList &devices, QString &error);

struct ServerQuestions {
    QString extraText; // under the first question
    bool skipQuestion = false;
    bool skipServerPrompts = false;
};
// Lets the user change the main and the update server and, if wanted, fetch the whole program anew. False
// when a prompt was left.
bool SetServerAndForceUpdate(const ServerQuestions &questions);

} // namespace modGUI_Uti

// Finding a company's servers through the central directory, and changing the server that has it.
#include "app/company.h"
#include "app/loginWays.h"
#include "app/programLife.h"
#include "app/questions.h"
#include "comm/comp.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/ServerOptions.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/system/VarnekProcWin.h"
#include "core/system/forcedUpdate.h"
#include "core/ui/forms.h"
#include "data/listCaches.h"
#include "data/machine/machineProducts.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/Form.h"
#include "platform/ui/clipboard.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

CompanyState &company() {
    return program().company;
}

bool isId(const QString &text) {
    return VarnekUtiCommon::IsValidValue(text, VarnekUtiCommon::DigitsValue);
}

bool isOpen(const QString &text) {
    if (company().CurrentCompanyId.isEmpty())
        return false;
    return isId(text) ? text == company().CurrentCompanyId
                      : text.toUpper() == company().CurrentCompanyName.toUpper();
}

// The company that was open last is known by its name even while the directory cannot be asked: its recovery
// server may help.
QString lastIdOf(const QString &name) {
    const bool isLast =
        name.compare(VarnecPDB::PdbGetValue(u"Opt0"_s, u"CompanyName_Last"_s), Qt::CaseInsensitive) == 0;
    return isLast ? VarnecPDB::PdbGetValue(u"Opt0"_s, u"CompanyId_Last"_s) : QString();
}

class Search {
public:
    Search(const CompanySearch &wanted, const QString &text) : m_wanted(wanted), m_text(text) {}

    bool run(bool &forceToUpdate, QString &error) {
        if (!findId(error))
            return false;
        takeName();
        if (m_info.DBIP.isEmpty() && !askMainServer(error) && !askRecoveryServer(error) && !useCopies(error))
            return false;
        comp::useServers(m_info);
        rememberCompany();
        if (!modCommon::CheckServerAvailable(m_info.Status, error))
            return false;
        if (!modDatabases::CreateLocalDirectory(m_id, error))
            return false;
        m_wanted.showStatus(VarnekLan::GetMessageText(
            u"ConnectingTo"_s, QString(m_info.DBIP + u':' + QString::number(m_info.DBPort))));
        if (!OpenCompany(m_id, m_info.DBIP, m_info.DBPort, m_wanted.demoDateTime, forceToUpdate, error)) {
            company().CurrentCompanyId.clear();
            return false;
        }
        if (program().device.KI) {
            m_info.SrvPort = company().CurrentSrvPort; // the company's own settings may name another one
            comp::KeepServers(m_info);
        }
        return true;
    }

private:
    static QString searchText(const QString &name) {
        return VarnekLan::GetMessageText(u"SearchingMain"_s, name, mainServer().text());
    }

    bool findId(QString &error) {
        if (isId(m_text)) {
            m_id = m_text;
            return true;
        }
        const MainServer server = mainServer();
        m_wanted.showStatus(searchText(m_text));
        m_id = comp::CompanyNameToCompanyId(server.host, server.port, m_text, m_info, error, &m_isMainSilent);
        if (m_id.isEmpty())
            m_id = lastIdOf(m_text);
        if (m_id.isEmpty())
            return false;
        m_mainServerError = std::exchange(error, {});
        return true;
    }

    // Nothing of the company opened before may lead to its servers.
    void takeName() {
        const bool isSame = m_id == VarnecPDB::PdbGetValue(u"Opt0"_s, u"CompanyId_Last"_s);
        ResetCompany();
        edb().setBolOnlyOffline(false);
        program().device.KI = false;
        comp::useServers({});
        company().RecoveryServerIP.clear();
        company().RecoveryServerPort = 0;
        company().CurrentSubdomain = company().WebServerUrl = u"http://"_s + mainServer().host;
        if (!isId(m_text))
            company().CurrentCompanyName = m_text;
        else if (!isSame)
            company().CurrentCompanyName.clear();
    }

    // Always both: the name stands for the id while the directory cannot be asked.
    void rememberCompany() {
        VarnecPDB::PdbSetValue(u"Opt0"_s, u"CompanyId_Last"_s, m_id);
        VarnecPDB::PdbSetValue(u"Opt0"_s, u"CompanyName_Last"_s, company().CurrentCompanyName.toUpper());
    }

    QString shownName() const {
        return company().CurrentCompanyName.isEmpty() ? m_id : company().CurrentCompanyName;
    }

    bool askMainServer(QString &error) {
        const MainServer server = mainServer();
        m_wanted.showStatus(searchText(shownName()));
        if (m_isMainSilent) { // nobody waits for it twice
            error = m_mainServerError;
            return false;
        }
        if (!comp::CompanyInfoById(server.host, server.port, m_id, m_info, error, &m_isMainSilent))
            return false;
        company().CurrentCompanyName = m_info.Name;
        return true;
    }

    bool askRecoveryServer(QString &error) {
        const QString reason = std::exchange(error, {});
        if (!modDatabases::CreateLocalDirectory(m_id, error))
            return false;
        company().LocalFolder = m_id;
        company().RecoveryServerIP = VarnecPDB::PdbGetValue(u"Opti"_s, u"RecoveryIP"_s);
        company().RecoveryServerPort = VarnecPDB::PdbGetValue(u"Opti"_s, u"RecoveryPort"_s).toInt();
        program().device.CurrentDeviceId = VarnecPDB::PdbGetValue(u"Opti"_s, u"DeviceName"_s);
        error = VarnekLan::GetMessageText(u"NoConnectionInfo"_s, reason);
        const QString recovery =
            company().RecoveryServerIP + u':' + QString::number(company().RecoveryServerPort);
        if (company().RecoveryServerIP.isEmpty() || company().RecoveryServerPort == 0)
            return false;
        while (std::exchange(m_isMainSilent, false) && edb().waitsForMainServer(mainServer().text())) {
            QString stillAway;
            if (askMainServer(stillAway)) {
                error.clear();
                return true;
            }
        }
        m_wanted.showStatus(VarnekLan::GetMessageText(u"SearchingRecovery"_s, shownName(), recovery));
        QString recoveryError;
        bool isSilent = false;
        if (comp::CompanyInfoById(company().RecoveryServerIP, company().RecoveryServerPort, m_id, m_info,
                                  recoveryError, &isSilent)) {
            company().CurrentCompanyName = m_info.Name;
            SaveServerOptions(m_id);
            error.clear();
            return true;
        }
        // Nobody waits for it twice.
        const bool isRequested = !isSilent && requestRecovery(recoveryError);
        error = VarnekLan::GetMessageText(
            u"CompanyNotOnMain"_s, shownName(), mainServer().text(),
            isRequested ? VarnekLan::GetMessageText(u"RecoveryRequested"_s, recovery) : recoveryError);
        return false;
    }

    bool useCopies(QString &error) {
        if (!StartFromCopies())
            return false;
        error.clear();
        m_info = comp::KeptServers();
        if (!m_info.Name.isEmpty())
            company().CurrentCompanyName = m_info.Name;
        return true;
    }

    bool requestRecovery(QString &error) {
        bool forceUpdate = false;
        return edb().ConnectToWrite(mainServer().host, mainServer().port, m_id, true, forceUpdate, error);
    }

    const CompanySearch &m_wanted;
    QString m_text;
    QString m_id;
    QString m_mainServerError;
    bool m_isMainSilent = false; // when it was asked last
    CompanyInfo m_info;
};

bool isUpdaterRunning() {
    return process::findOther(0, u"Z9UPDATER.EXE"_s) != 0;
}

// The updater skips what these files name; others may have some that nobody can delete here. Empty when all
// is well, else why not.
std::optional<QString> removeUpdateMarks() {
    QDir folder(paths::recordFolder());
    QString failure;
    if (QFile wish(folder.filePath(forcedUpdate)); !wish.open(QIODevice::WriteOnly))
        failure = wish.errorString();
    for (const QString &name : folder.entryList({u"Z9UPD_TARSKZ9_*"_s}, QDir::Files)) {
        QFile mark(folder.filePath(name));
        if (!mark.remove())
            failure = mark.errorString();
    }
    return failure.isEmpty() ? std::nullopt : std::optional(failure);
}

QString updateManual() {
    return VarnekLan::helpAddress(u"Updates_Manual_Terminal.html"_s);
}

void forceUpdate(const QString &updateServer) {
    if (!modMain::HasUpdater(updateServer)) { // the program would only end
        VarnekLan::ShowMessage(u"NoUpdater"_s);
        return;
    }
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"LanguagesUpdate"_s, u"1"_s);
    if (const auto failure = removeUpdateMarks()) {
        ui::messageBox(VarnekLan::GetMessageText(u"UpdateNotForced"_s, *failure), ui::StopIcon);
        VarnekProcWin::OpenAddress(updateManual());
    }
    if (!IsFormLoaded(u"frmMain"_s))
        modMain::ComeBackUpdated(updateServer, company().CurrentSubdomain);
    QuitApplication(false, true);
}

} // namespace

bool LocateCompanyServer(const CompanySearch &search, bool &forceToUpdate) {
    forceToUpdate = false;
    const QString text = search.company.trimmed();
    if (!search.force && isOpen(text))
        return true;
    QString error;
    bool opened = false;
    try {
        opened = Search(search, text).run(forceToUpdate, error);
    } catch (const RunTimeError &failure) {
        error = QString::fromUtf8(failure.what());
    }
    if (opened) {
        modMain::ClearMachineListCache();
        ClearMachineProductsCache();
        if (forceToUpdate && !search.appWasJustUpdated && !isUpdaterRunning())
            modMain::LaunchUpdater(search.updateServer, company().CurrentSubdomain);
    }
    if (!error.isEmpty())
        search.showStatus(error);
    return opened;
}

bool SetServerAndForceUpdate(const ServerQuestions &questions) {
    ui::setWaitCursor(nullptr, false);
    QString host = mainServer().host;
    QString port = QString::number(mainServer().port);
    if (!questions.skipServerPrompts) {
        const auto typedHost = questions::askText(u"Server"_s, host, 255, questions.extraText);
        if (!typedHost)
            return false;
        host = VarnekUtiCommon::RemoveLineBreaks(typedHost->trimmed());
        if (!host.isEmpty()) {
            const auto typedPort = questions::askNumber(u"Port"_s, port, 5);
            if (!typedPort || typedPort->isEmpty())
                return false;
            port = *typedPort;
        }
    }
    const QString stored = VarnecPDB::PdbGetValue(u"Opt0"_s, u"SrvToUpdateApp"_s);
    const auto typedServer =
        questions::askText(u"ServerForUpd"_s, stored.isEmpty() ? program().account.host : stored, 255);
    if (!typedServer || typedServer->isEmpty())
        return false;
    QString updateServer = VarnekUtiCommon::RemoveLineBreaks(*typedServer);
    if (updateServer == program().account.host)
        updateServer = defaultUpdateServer();
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBIP"_s, host);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBPort"_s, port);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"SrvToUpdateApp"_s, updateServer);

    bool wanted = questions.skipQuestion;
    if (!wanted) {
        clipboard::setText(updateManual());
        wanted = VarnekLan::ShowMessage(u"ForceToUpdate"_s, updateManual()) == VarnekLan::Yes;
    }
    if (wanted)
        forceUpdate(updateServer);
    return true;
}

} // namespace modGUI_Uti

// The newest version lies in a folder of versions; its own updater brings it into the installation.
#include "console/confValues.h"
#include "console/document/ServerTasks.h"
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "console/server/taskLaunch.h"
#include "console/server/versions.h"
#include "core/system/RunTimeError.h"
#include "platform/paths.h"
#include "platform/recordstore.h"
#include "platform/ui/Dialogs.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace console {

static const QString task = u"UPDATESERVER"_s;

// Beside the old one, which may be at work.
static void install(const QString &from, const QString &program) {
    const QString place = paths::programFolder() + u'/' + program, fresh = place + u".new"_s;
    QFile::remove(fresh);
    QFile file(paths::toOpen(from + u'/' + program));
    if (!file.copy(fresh) || !RecordFile::replaceFile(fresh, place)) {
        QFile::remove(fresh);
        throw RunTimeError(file.exists() ? RunTimeError::PathAccess : 53,
                           file.exists() ? u"%1 can't be written"_s.arg(place)
                                         : u"File not found: "_s + file.fileName());
    }
}

// False: there is none, and the person was told.
bool ServerTasks::installUpdater(const QString &newVersions, int &line) {
    line = 60;
    QStringList versions;
    const auto fail = [&](const QString &reason) {
        ui::messageBox(reason + newVersions, ui::StopIcon);
        return false;
    };
    if (!modCentralWin::SearchAllNewerVersions(newVersions, u"202407"_s, versions))
        return fail(u"Could not find new versions on path "_s);
    line = 70;
    if (versions.isEmpty())
        return fail(u"Could not find new valid versions on path "_s);
    m_document.SetStatusText(u"Copying new server updater"_s);
    const QString newest = u"%1/v%2/server"_s.arg(newVersions, *std::ranges::max_element(versions));
    line = 100;
    install(newest, u"tarskZ9_"_s + task);
    line = 110;
    install(newest, u"tarskZ9_UpdateServerUpd"_s);
    return true;
}

void ServerTasks::updateServer() {
    int line = 10;
    try {
        updateServer(line);
    } catch (const RunTimeError &error) {
        const QString text = u"Error in line %1: "_s.arg(line) + QString::fromUtf8(error.what());
        m_document.SetStatusText(text);
        ui::messageBox(text, ui::StopIcon);
    }
}

void ServerTasks::updateServer(int &line) {
    line = 20;
    if (!mayStart(
            task,
            u"Another update is in process. Please wait for it to finish before starting another one."_s))
        return;
    line = 40;
    const QString onlyDatabase = flagOf("chkDbOptimize(16)"), endsPrograms = flagOf("chkDbOptimize(17)");
    line = 50;
    const QString folder = paths::programFolder();
    const QString backup = ui::inputBox(u"Path to store the backup of the files of the current version?"_s,
                                        u"Path for backup"_s, folder + u"/ver"_s);
    if (backup.isEmpty())
        return;
    const QString central = u"CENTRAL"_s, pathKey = u"Path_To_MySQL_exe"_s;
    const QString databasePrograms =
        ui::inputBox(u"Path to the mysql.exe file?"_s, u"Path to mysql.exe"_s,
                     VarnecConfWin::ReadConfValue(central, pathKey, folder + u"/mysql/bin"_s));
    if (databasePrograms.isEmpty())
        return;
    VarnecConfWin::WriteConfValue(central, pathKey, databasePrograms);
    const QString newVersions = ui::inputBox(u"Path to new versions with folders like vYYYYVV?"_s,
                                             u"Path to new versions"_s, folder + u"/ver/prod"_s);
    if (newVersions.isEmpty())
        return;
    ServerSession &session = m_document.session();
    const bool isHere =
        !session.usesApi() || ui::messageBox(u"Update server running on this PC?"_s,
                                             ui::YesNoButtons + ui::QuestionIcon) == ui::AnswerYes;
    if (!installUpdater(newVersions, line))
        return;
    m_document.SetStatusText(u"Launching server updater"_s);
    const QString &host = session.account.host;
    const QString port = settings::textIn(m_document, "txtDBPort");
    line = isHere ? 130 : 160;
    if (isHere)
        modLaunch::StartTask(task, {QStringList{host,
                                                port,
                                                session.companyId(),
                                                u"1"_s,
                                                {},
                                                onlyDatabase,
                                                endsPrograms,
                                                u"1"_s,
                                                backup,
                                                newVersions,
                                                databasePrograms}
                                        .join(u'#')});
    else
        tellRefusal(modLaunch::RequestTask(session, task, host, port,
                                           QStringList{{}, onlyDatabase, endsPrograms, newVersions}));
}

} // namespace console

#include "updater/UpdateRun.h"

#include "core/system/RunTimeError.h"
#include "core/system/VarnekProcWin.h"
#include "core/system/forcedUpdate.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "updater/ActionsFile.h"
#include "updater/FolderLock.h"
#include "updater/IEFeatures.h"
#include "updater/executer.h"
#include "updater/frmSplash.h"
#include "updater/releases.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <QThread>

using namespace Qt::StringLiterals;

namespace updater {
namespace {

// Leaves a run whose window somebody has pressed.
struct Cancelled {};

void checkForCancel(const Run &run) {
    if (run.CancelRequested)
        throw Cancelled();
}

} // namespace

UpdateRun::UpdateRun(Run &run, const Settings &settings, const QStringList &words)
    : m_run(run), m_marks(markFolder(run.folder)), m_settings(settings), m_words(words),
      FtpServer(words.value(0)), AppName(words.value(1)), WebServer(words.value(2)),
      AppArgument(words.value(3)) {}

bool UpdateRun::Main() {
    const QString line = m_words.join(u' ');
    m_run.startLog(u"Z9Updaterv202101"_s);
    m_run.WriteLog(u"Z9Updater starts with parameters '%1'"_s.arg(line));
    if (m_words.size() < 2 || !paths::isSafeName(AppName)) {
        m_run.WriteLog(u"Incorrect parameters (%1). Usage: Z9Updater IP_ADDRESS_OF_FTP_SERVER [tarskZ9 "
                       "IP_ADDRESS_OF_WEB_SERVER]"_s.arg(line));
        return false;
    }
    if (!m_settings.tls)
        m_run.WriteLog(u"The connection is not encrypted, and nobody checks the server: tls=0"_s);
    try {
        update();
        m_run.WriteLog(u"Initiating application"_s);
    } catch (const Cancelled &) {
        m_run.WriteLog(u"Cancelled"_s);
    } catch (const std::exception &error) {
        m_run.WriteLog(u"Could not update due to "_s + QString::fromUtf8(error.what()), true);
    }
    m_run.FtpClient.CloseConnection();
    m_run.Wait(500);
    if (m_run.window)
        m_run.window->hide();
    m_run.RefreshRestartMarker();
    handOver();
    return true;
}

void UpdateRun::update() {
    if (m_run.window)
        m_run.window->showAtOnce();
    const FolderLock turn(m_run.folder);
    if (!turn.tryLock())
        m_run.WriteLog(u"Waiting for another update to end"_s);
    while (!turn.tryLock()) {
        m_run.Yield();
        checkForCancel(m_run);
        QThread::msleep(100);
    }
    for (const Settings::Account &account : m_settings.accounts) {
        if (attempt(account))
            break;
        checkForCancel(m_run);
    }
}

// False: this account was refused, the next one may do.
bool UpdateRun::attempt(const Settings::Account &account) {
    m_run.WriteLog(u"Call after update '%1.exe U %2'"_s.arg(AppName, AppArgument));
    if (m_run.window) {
        m_run.window->setProgressMax(600);
        m_run.window->creep(true);
    }
    m_run.WriteLog(u"Connecting to updates server on "_s + FtpServer);
    m_run.showProgress(10);
    m_run.RefreshRestartMarker();
    m_run.FtpClient.SetSecurity(m_settings.tls, m_settings.certificates);
    const bool isConnected = m_run.FTPConnect(FtpServer, m_settings.port, account.user, account.password);
    Failed = !isConnected;
    if (isConnected) {
        m_run.WriteLog(u"Connected to server on "_s + FtpServer);
        m_run.Wait(1000);
        checkForCancel(m_run);
        m_run.WriteLog(u"Opening remote directory"_s);
        QStringList remoteNames;
        QList<qint32> remoteSizes;
        if (m_run.FTPDir(remoteNames, remoteSizes, u"/"_s)) {
            m_run.WriteLog(u"Directory read on server"_s);
            m_run.Wait(500);
            checkForCancel(m_run);
            removeInterrupted();
            applyReleases(remoteNames);
        } else {
            Failed = true;
        }
        m_run.FtpClient.CloseConnection();
        m_run.Wait(500);
        setBrowserVersion();
    }
    m_run.WriteLog(u"Disconnecting from updates server"_s);
    m_run.showProgress(600);
    if (m_run.window)
        m_run.window->creep(false);
    return isConnected;
}

void UpdateRun::removeInterrupted() {
    // Earlier updaters have left marks for each person.
    for (const QString &folder : {m_marks, m_run.recordFolder}) {
        for (const QString &name : QDir(folder).entryList(QDir::Files)) {
            if (isRelease(name, AppName)) {
                CurrentFile = std::max(CurrentFile, name);
            } else if (isReleaseUnderWay(name, AppName)) {
                m_run.WriteLog(u"A previous update failed. Deleting all _tmp action files and continuing."_s);
                removeMark(folder, name);
            }
        }
    }
    if (QFile::exists(m_run.recordFolder + u'/' + forcedUpdate))
        CurrentFile.clear();
    for (const QString &name : QDir(m_run.folder).entryList({u".unpacked-*"_s}, QDir::Dirs | QDir::Hidden))
        DirRemove(m_run.folder + u'/' + name);
    checkForCancel(m_run);
}

void UpdateRun::applyReleases(const QStringList &remoteNames) {
    bool more = true;
    while (more && !UpdaterUpdate) {
        m_run.RefreshRestartMarker();
        more = false;
        QString next;
        for (const QString &name : remoteNames) {
            checkForCancel(m_run);
            if (!isRelease(name, AppName))
                continue;
            if (name == CurrentFile)
                FoundCurrent = true;
            if (name <= CurrentFile)
                continue;
            more = more || (!next.isEmpty() && name > next);
            if (next.isEmpty() || name < next)
                next = name;
        }
        if (next.isEmpty())
            break;
        FoundCurrent = false;
        m_run.WriteLog(u"Actions file found on server"_s);
        checkForCancel(m_run);
        if (!apply(next)) {
            Failed = true;
            break;
        }
        CurrentFile = next;
        removeMark(m_run.recordFolder, forcedUpdate);
        checkForCancel(m_run);
    }
    if (FoundCurrent) {
        m_run.WriteLog(u"System already updated"_s);
    } else if (!Processed) {
        m_run.WriteLog(u"Actions file could not be downloaded"_s, true);
        Failed = true;
        m_run.showProgress(300);
    }
}

// What fails here is done again from its start by the next run.
bool UpdateRun::apply(const QString &release) {
    const QTemporaryDir own; // nobody else can change there what an administrator's program carries out
    QFile commands(own.filePath(release));
    if (!m_run.FtpClient.FTPDownloadfile(release, commands.fileName(), u"/"_s, false) ||
        !commands.open(QIODevice::ReadOnly))
        return false;
    m_run.WriteLog(u"Actions file downloaded"_s);
    m_run.Wait(500);
    m_run.showProgress(20);
    checkForCancel(m_run);
    Processed = true;
    if (!noteUnderWay(m_marks, release, commands.readAll())) {
        m_run.WriteLog(u"Could not write in "_s + m_marks, true);
        return false;
    }
    if (!ActionsFile(m_run).ProcessFile(commands.fileName(), UpdaterUpdate)) {
        UpdaterUpdate = false;
        removeMark(m_marks, release + underWay);
        return false;
    }
    // With a new updater it is applied only when that stands in its place.
    return UpdaterUpdate || recordRelease(m_marks, AppName, release);
}

void UpdateRun::setBrowserVersion() {
    IEFeatures features;
    features.setFEATURE_BROWSER_EMULATION(features.InstalledVersion().section(u'.', 0, 0).toInt());
}

// Whatever has come of the update, the terminal is for its users again.
void UpdateRun::handOver() {
    if (!(UpdaterUpdate && startExecuter()) && !startApplication(m_run.folder, m_words))
        m_run.WriteLog(u"Could not start "_s + AppName);
    if (!Failed || WebServer.isEmpty())
        return;
    const QString address = WebServer.startsWith(u"http"_s) ? WebServer : u"http://"_s + WebServer;
    try {
        VarnekProcWin::ShellExecuteFile((address.endsWith(u'/') ? address.chopped(1) : address) +
                                        u"/tarskZ9/help/en/Updates_Manual_Terminal.html"_s);
    } catch (const RunTimeError &error) {
        m_run.WriteLog(error.description());
    }
}

bool UpdateRun::startExecuter() {
    const QStringList arguments = m_words + QStringList{QString::number(QCoreApplication::applicationPid())};
    m_run.WriteLog(u"Please wait while updating the updater itself"_s);
    if (process::start(m_run.folder + u"/Z9UpdExec"_s, arguments, m_run.folder))
        return true;
    m_run.WriteLog(u"Could not start Z9UpdExec"_s);
    return false;
}

} // namespace updater

#include "updater/UpdateRun.h"

#include "core/system/RunTimeError.h"
#include "core/system/VarnekProcWin.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "updater/ActionsFile.h"
#include "updater/IEFeatures.h"
#include "updater/frmSplash.h"
#include "updater/releases.h"

#include <QCoreApplication>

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
    : m_run(run), m_settings(settings), m_words(words), FtpServer(words.value(0)), AppName(words.value(1)),
      WebServer(words.value(2)), AppArgument(words.value(3)) {}

bool UpdateRun::Main() {
    const QString line = m_words.join(u' ');
    m_run.startLog(u"Z9Updaterv202101"_s);
    m_run.WriteLog(u"Z9Updater starts with parameters '%1'"_s.arg(line));
    if (m_words.size() < 2 || !paths::isSafeName(AppName)) {
        m_run.WriteLog(u"Incorrect parameters (%1). Usage: Z9Updater IP_ADDRESS_OF_FTP_SERVER [tarskZ9 "
                       "IP_ADDRESS_OF_WEB_SERVER]"_s.arg(line));
        return false;
    }
    if (QFile::remove(m_run.recordFolder + restartMark))
        m_run.AppTerminated = true;
    if (!m_settings.tls)
        m_run.WriteLog(u"The connection is not encrypted, and nobody checks the server: tls=0"_s);
    try {
        for (const Settings::Account &account : m_settings.accounts) {
            if (attempt(account))
                break;
        }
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

// False: this account was refused, the next one may do.
bool UpdateRun::attempt(const Settings::Account &account) {
    m_run.WriteLog(u"Call after update '%1.exe U %2'"_s.arg(AppName, AppArgument));
    if (m_run.window) {
        m_run.window->setProgressMax(600);
        m_run.window->creep(true);
        m_run.window->showAtOnce();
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
    const QDir folder(m_run.recordFolder);
    for (const QString &name : folder.entryList(QDir::Files)) {
        if (isRelease(name, AppName)) {
            CurrentFile = std::max(CurrentFile, name);
        } else if (isReleaseUnderWay(name, AppName)) {
            m_run.WriteLog(u"A previous update failed. Deleting all _tmp action files and continuing."_s);
            QFile::remove(folder.filePath(name));
        }
    }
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
    const QString copy = m_run.recordFolder + u'/' + release + underWay;
    if (!m_run.FtpClient.FTPDownloadfile(release, copy, u"/"_s, false)) {
        QFile::remove(copy);
        return false;
    }
    m_run.WriteLog(u"Actions file downloaded"_s);
    m_run.Wait(500);
    m_run.showProgress(20);
    checkForCancel(m_run);
    Processed = true;
    if (!ActionsFile(m_run).ProcessFile(copy, UpdaterUpdate)) {
        UpdaterUpdate = false;
        QFile::remove(copy);
        return false;
    }
    // With a new updater it is applied only when that stands in its place.
    return UpdaterUpdate || recordRelease(m_run.recordFolder, AppName, release);
}

void UpdateRun::setBrowserVersion() {
    IEFeatures features;
    features.setFEATURE_BROWSER_EMULATION(features.InstalledVersion().section(u'.', 0, 0).toInt());
}

void UpdateRun::handOver() {
    if (UpdaterUpdate)
        startExecuter();
    else if (m_run.AppTerminated)
        startApplication();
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

void UpdateRun::startApplication() {
    QStringList arguments{u"U"_s};
    if (!AppArgument.isEmpty())
        arguments.append(AppArgument);
    if (!process::startForPerson(m_run.folder + u'/' + AppName, arguments, m_run.folder))
        m_run.WriteLog(u"Could not start "_s + AppName);
}

void UpdateRun::startExecuter() {
    QFile mark(m_run.recordFolder + restartMark);
    if (m_run.AppTerminated)
        mark.open(QIODevice::WriteOnly);
    const QStringList arguments = m_words + QStringList{QString::number(QCoreApplication::applicationPid())};
    m_run.WriteLog(u"Please wait while updating the updater itself"_s);
    if (process::start(m_run.folder + u"/Z9UpdExec"_s, arguments, m_run.folder))
        return;
    m_run.WriteLog(u"Could not start Z9UpdExec"_s);
    mark.remove();
    if (m_run.AppTerminated)
        startApplication();
}

} // namespace updater

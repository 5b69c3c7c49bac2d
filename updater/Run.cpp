#include "updater/Run.h"

#include "platform/elevation.h"
#include "platform/paths.h"
#include "updater/frmSplash.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QRegularExpression>
#include <QThread>

using namespace Qt::StringLiterals;

namespace updater {

static const QString logName = u"/Z9Updaterlog.txt"_s;

Run::Run(const QString &programFolder, frmSplash *shownWindow)
    : folder(programFolder), recordFolder(paths::recordFolder()), window(shownWindow),
      FtpClient([this](const QString &text) { WriteLog(text, true); }) {
    QObject::connect(&FtpClient, &cFTP::FileTransferProgress, &FtpClient, [this] { Yield(); });
}

void Run::appendLog(const QString &text) {
    const elevation::PersonsRights rights;
    const QDateTime now = QDateTime::currentDateTime();
    QFile log(recordFolder + logName);
    if (log.open(QIODevice::Append))
        log.write(
            u"%1 %2 - %3\r\n"_s
                .arg(QLocale().toString(now.date(), QLocale::ShortFormat), now.toString(u"HH:mm:ss"_s), text)
                .toUtf8());
}

void Run::startLog(const QString &program) {
    {
        const elevation::PersonsRights rights;
        QFile::remove(recordFolder + logName);
    }
    appendLog(u"Starting "_s + program);
}

void Run::WriteLog(const QString &text, bool showError) {
    if (window && window->isVisible()) {
        window->showStatus(showError ? text + u". Please check "_s + recordFolder + logName
                                     : text + u"..."_s);
        if (showError)
            Wait(5000);
    }
    appendLog(text);
}

void Run::showProgress(int value) {
    if (!window)
        return;
    window->setProgressValue(value);
    window->ShowProgress();
}

void Run::Yield() {
    constexpr int markEvery = 5000; // the restarter waits 20 seconds
    if (!m_marked.isValid() || m_marked.hasExpired(markEvery))
        RefreshRestartMarker();
    QCoreApplication::processEvents();
}

void Run::Wait(int milliseconds) {
    const QDeadlineTimer end(window ? milliseconds : 0);
    do {
        Yield();
        if (!end.hasExpired())
            QThread::msleep(20);
    } while (!end.hasExpired());
}

void Run::RefreshRestartMarker() {
    m_marker.refresh();
    m_marked.start();
}

void Run::WriteUpdateInProcessCode() {
    m_marker.order(AliveMarker::UpdateInstalls);
}

void Run::withdrawUpdateInProcessCode() {
    m_marker.order(AliveMarker::NoCommand);
}

bool Run::FTPConnect(const QString &server, const QString &port, const QString &user,
                     const QString &password) {
    return FtpClient.OpenConnection(server, port, user, password);
}

bool Run::FTPDir(QStringList &names, QList<qint32> &sizes, const QString &remoteFolder) {
    names.clear();
    sizes.clear();
    if (!FtpClient.SetFTPDirectory(remoteFolder))
        return false;
    Yield();
    if (!FtpClient.GetDirectoryListing(u"*.*"_s) && !FtpClient.IsListed())
        return false;
    for (int i = 0; i < FtpClient.DirCount(); ++i) {
        names.append(FtpClient.DirFileName(i));
        sizes.append(FtpClient.DirFileSize(i));
    }
    Yield();
    return true;
}

qint32 Run::FileGetSize(const QString &name, const QString &remoteFolder) {
    QStringList names;
    QList<qint32> sizes;
    if (!FTPDir(names, sizes, remoteFolder))
        return 0;
    return sizes.value(names.indexOf(
        QRegularExpression(QRegularExpression::anchoredPattern(QRegularExpression::escape(name)),
                           QRegularExpression::CaseInsensitiveOption)));
}

} // namespace updater

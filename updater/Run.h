// What all steps of an update share: where it works, its log and window, the link to the server, and whether
// somebody has cancelled it.
#pragma once
#include "core/system/AliveMarker.h"
#include "updater/cFTP.h"

#include <QElapsedTimer>

namespace updater {

class frmSplash;

class Run {
public:
    // Without a window nobody sees what it says, and it waits for nobody.
    explicit Run(const QString &programFolder, frmSplash *window = nullptr);

    QString folder;       // of the programs
    QString recordFolder; // of the log; belongs to who works here
    frmSplash *window;
    cFTP FtpClient;
    bool CancelRequested = false; // somebody has pressed one of the window's texts

    // Errors stay on the screen for five seconds.
    void WriteLog(const QString &text, bool showError = false);
    void startLog(const QString &program);
    void showProgress(int value);

    // Lets the window work, and shows the restarter that an update is under way.
    void Yield();
    void Wait(int milliseconds);
    void ShortPause() { Wait(250); }
    void RefreshRestartMarker();
    // Tells the main program that it will be ended.
    void WriteUpdateInProcessCode();
    // It has ended without reading that, perhaps, and the next one must not.
    void withdrawUpdateInProcessCode();

    bool FTPConnect(const QString &server, const QString &port, const QString &user, const QString &password);
    // False when the folder could not be listed; an empty one is no failure.
    bool FTPDir(QStringList &names, QList<qint32> &sizes, const QString &remoteFolder);
    // 0 when the folder has no such file.
    qint32 FileGetSize(const QString &name, const QString &remoteFolder);

private:
    void appendLog(const QString &text);

    AliveMarker m_marker;
    QElapsedTimer m_marked;
};

} // namespace updater

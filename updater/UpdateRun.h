// An update from its start to the hand-over: signs in, applies the releases that are new here, oldest first,
// and starts what has to run afterwards.
#pragma once
#include "updater/Run.h"
#include "updater/Settings.h"

namespace updater {

class UpdateRun {
public:
    // Words of the command line: server, application, web server for the help page, an argument for the
    // application.
    UpdateRun(Run &run, const Settings &settings, const QStringList &words);
    // False: nothing was done, since there are too few words.
    bool Main();

private:
    void update();
    bool attempt(const Settings::Account &account);
    void removeInterrupted();
    void applyReleases(const QStringList &remoteNames);
    bool apply(const QString &release);
    void setBrowserVersion();
    void handOver();
    bool startExecuter();

    Run &m_run;
    const QString m_marks; // their folder
    const Settings &m_settings;
    QStringList m_words;
    QString FtpServer;
    QString AppName;
    QString WebServer;
    QString AppArgument;
    QString CurrentFile; // the release that was applied last
    bool Failed = false;
    bool Processed = false;    // a release was tried
    bool FoundCurrent = false; // the server still has the last one
    bool UpdaterUpdate = false;
};

} // namespace updater

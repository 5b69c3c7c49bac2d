// Carries out what a release says: lines of commands, parted by ";", each a verb, a name and a local folder.
//
//     TERMINATE tarskZ9.exe .;UPDATE tarskZ9.exe .
//
// A file is put in place only when it has come whole, in one step: whatever ends the update, each file is the
// old or the new one. Names of programs may end with ".exe", which they don't have here.
#pragma once
#include "updater/Run.h"

namespace updater {

class ActionsFile {
public:
    explicit ActionsFile(Run &run) : m_run(run), m_current(run.folder) {}

    // False: the release doesn't count as applied. After the line of a failed command nothing more is done. A
    // new updater lies beside the old one when updaterUpdate has become true.
    bool ProcessFile(const QString &fileName, bool &updaterUpdate);

private:
    struct Command;
    using Step = void (ActionsFile::*)(const Command &);
    struct Verb {
        QStringView name;
        Step step;
        bool hasLocalFile = true; // else the words after its own may say anything
    };
    static const Verb verbs[];

    void carryOut(const QString &text);
    void changeLocalFolder(const Command &command);
    void changeRemoteFolder(const Command &command);
    void extract(const Command &command);
    void overwriteFolder(const Command &command);
    void update(const Command &command);
    void create(const Command &command);
    void createAndReplace(const Command &command);
    void tellNotCreated(const Command &command);
    void makeFolder(const Command &command);
    void removeFolder(const Command &command);
    void deleteFiles(const Command &command);
    void execute(const Command &command);
    void executeAndWait(const Command &command);
    void terminate(const Command &command);
    void updateUpdater(const Command &command);
    void comment(const Command &) {}

    QString localPath(const QString &folder, const QString &name) const;
    bool download(const Command &command);
    void takeNew(const Command &command);
    bool OverWriteDir(const QString &folder, const QString &remotePath, bool ignoreErrors);
    std::optional<int> RunAndWait(const QString &program, const QStringList &arguments);

    Run &m_run;
    QString m_current; // the local folder that "." means
    QString m_remote;  // on the server, from its root; empty or with "/" at its end
    bool m_result = true;
    bool m_updaterUpdate = false;
};

// Without characters that are no plain letters, digits or signs.
QString Clean(const QString &text);
// Puts a whole download in the place of the old file, which may be running, and takes over its permissions.
void putInPlace(const QString &download, const QString &target);
// Everything inside, and for the second one the folder itself. Links go, never what they lead to.
bool DirEmpty(const QString &path);
bool DirRemove(const QString &path);
// The usual folder of an installation becomes this one, wherever the file names it.
bool ReplaceClientPath(const QString &file, const QString &programFolder);

} // namespace updater

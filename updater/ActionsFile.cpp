#include "updater/ActionsFile.h"

#include "core/system/RunTimeError.h"
#include "core/system/VarnekProcWin.h"
#include "platform/paths.h"
#include "platform/process.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace updater {

struct ActionsFile::Command {
    QString name; // as the server knows it
    QString path; // the same here
    bool ignoreErrors = false;
};

const ActionsFile::Verb ActionsFile::verbs[] = {
    {u"REM", &ActionsFile::comment, false},
    {u"LCD", &ActionsFile::changeLocalFolder, false},
    {u"CD", &ActionsFile::changeRemoteFolder, false},
    {u"EXTRACT", &ActionsFile::extract},
    {u"OVERWRITEDIR", &ActionsFile::overwriteFolder},
    {u"OVERWRITEDIRIGNORE", &ActionsFile::overwriteFolder},
    {u"UPDATE", &ActionsFile::update},
    {u"UPDATEIGNORE", &ActionsFile::update},
    {u"MKDIR", &ActionsFile::makeFolder},
    {u"RMDIR", &ActionsFile::removeFolder},
    {u"CREATE", &ActionsFile::create},
    {u"CREATEIGNORE", &ActionsFile::create},
    {u"CREATEREPLACE", &ActionsFile::createAndReplace},
    {u"CREATEIGNOREREPLACE", &ActionsFile::createAndReplace},
    {u"DELETE", &ActionsFile::deleteFiles},
    {u"EXECUTE", &ActionsFile::execute},
    {u"EXECUTESYNC", &ActionsFile::executeAndWait},
    {u"TERMINATE", &ActionsFile::terminate, false},
    {u"UPDUPDATER", &ActionsFile::updateUpdater},
};

namespace {

constexpr auto downloading = "_dwn";

bool hasWildcards(const QString &name) {
    return name.contains(u'*') || name.contains(u'?');
}

QString withoutExe(const QString &name) {
    return name.endsWith(u".exe", Qt::CaseInsensitive) ? name.chopped(4) : name;
}

// Files, not folders, that the name means; it may hold wildcards.
QStringList filesAt(const QString &path) {
    const QFileInfo wanted(path);
    if (!hasWildcards(wanted.fileName()))
        return wanted.isFile() ? QStringList{path} : QStringList();
    const QString pattern = wanted.fileName() == u"*.*" ? u"*"_s : wanted.fileName();
    const auto matches = QRegularExpression::fromWildcard(pattern, Qt::CaseInsensitive);
    QStringList files;
    for (const QFileInfo &file : wanted.dir().entryInfoList(QDir::Files)) {
        if (matches.match(file.fileName()).hasMatch() ||
            (file.suffix().isEmpty() && file.isExecutable() &&
             matches.match(file.fileName() + u".exe"_s).hasMatch()))
            files.append(file.filePath());
    }
    return files;
}

bool isProgram(const QString &path) {
    QFile file(path);
    const QByteArray beginning = file.open(QIODevice::ReadOnly) ? file.read(4) : QByteArray();
    return beginning == "\x7f"
                        "ELF" ||
           beginning.startsWith("#!");
}

[[noreturn]] void fail(const QString &text) {
    throw RunTimeError(RunTimeError::PathAccess, text);
}

} // namespace

QString Clean(const QString &text) {
    QString clean;
    std::copy_if(text.begin(), text.end(), std::back_inserter(clean),
                 [](QChar letter) { return letter.unicode() >= 32 && letter.unicode() <= 126; });
    return clean;
}

void putInPlace(const QString &download, const QString &target) {
    const QFileInfo old(target);
    QFile file(download);
    // What lies on the disk only half would be a broken program after a power cut.
    if (!file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly) || ::fsync(file.handle()) != 0)
        fail(download + u": "_s + file.errorString());
    file.close();
    QFile::Permissions permissions = old.exists() ? old.permissions() : file.permissions();
    if (isProgram(download))
        permissions |= QFile::ExeOwner | QFile::ExeUser | QFile::ExeGroup | QFile::ExeOther;
    file.setPermissions(permissions);
    if (::rename(QFile::encodeName(download).constData(), QFile::encodeName(target).constData()) != 0)
        fail(target + u": "_s + qt_error_string(errno));
}

bool DirEmpty(const QString &path) {
    bool isEmpty = true;
    for (const QFileInfo &entry :
         QDir(path).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot)) {
        if (entry.isDir() && !entry.isSymLink())
            isEmpty = DirRemove(entry.filePath()) && isEmpty;
        else
            isEmpty = QFile::remove(entry.filePath()) && isEmpty;
    }
    return isEmpty;
}

bool DirRemove(const QString &path) {
    return DirEmpty(path) && QDir().rmdir(path);
}

bool ReplaceClientPath(const QString &path, const QString &programFolder) {
    QFile file(path);
    if (!file.exists())
        return true;
    if (!file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray folder = QFile::encodeName(programFolder) + '/';
    const QByteArray forms[] = {R"(C:\\Program Files (x86)\\tarsk\\tarskZ9\\Client\\)",
                                "C:/Program Files (x86)/tarsk/tarskZ9/Client/"};
    bool isChanged = false;
    QByteArray text;
    while (!file.atEnd()) {
        QByteArray line = file.readLine();
        while (line.endsWith('\n') || line.endsWith('\r'))
            line.chop(1);
        for (const QByteArray &form : forms) {
            if (line.contains(form)) {
                line.replace(form, folder);
                isChanged = true;
                break;
            }
        }
        text += line + "\r\n";
    }
    const QFile::Permissions permissions = file.permissions();
    file.close();
    return !isChanged || (paths::write(path, text) && QFile::setPermissions(path, permissions));
}

bool ActionsFile::ProcessFile(const QString &fileName, bool &updaterUpdate) {
    m_run.WriteLog(u"Checking files to update"_s);
    m_run.showProgress(50);
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    while (!file.atEnd() && m_result) {
        for (const QString &command : QString::fromLatin1(file.readLine()).split(u';')) {
            m_run.Wait(50);
            if (!Clean(command).trimmed().isEmpty())
                carryOut(command);
        }
    }
    updaterUpdate = m_updaterUpdate;
    return m_result;
}

void ActionsFile::carryOut(const QString &text) {
    QStringList words;
    for (const QString &word : text.split(u' '))
        words.append(Clean(word));
    if (words.size() < 3 || words[1].isEmpty()) // without a name it would mean the whole folder
        return;
    const QString verb = words[0].trimmed().toUpper();
    const auto known =
        std::find_if(std::begin(verbs), std::end(verbs), [&](auto &entry) { return entry.name == verb; });
    if (known == std::end(verbs))
        return;
    Command command{.name = QString(words[1]).replace(u'\\', u'/'), .ignoreErrors = verb.endsWith(u"IGNORE")};
    try {
        if (known->hasLocalFile)
            command.path = localPath(words.size() == 4 ? words[3] : words[2], command.name);
        (this->*known->step)(command);
    } catch (const RunTimeError &error) {
        m_run.WriteLog((command.ignoreErrors ? u"Ignoring error"_s : u"Error"_s) +
                           u" in ProcessFile processing command '"_s + text.trimmed() + u"':"_s +
                           QString::fromUtf8(error.what()),
                       true);
        if (!command.ignoreErrors)
            m_result = false;
    }
}

// Letter case as the files have it. A drive leads nowhere.
QString ActionsFile::localPath(const QString &folder, const QString &name) const {
    // "*.exe" without its ending would mean all files.
    const QString path =
        QString(folder).replace(u'\\', u'/') + u'/' + (hasWildcards(name) ? name : withoutExe(name));
    if (path.contains(u':'))
        fail(u"Path not found: "_s + path);
    return paths::toOpen(QDir::cleanPath(QDir(m_current).absoluteFilePath(path)));
}

void ActionsFile::changeLocalFolder(const Command &command) {
    m_run.WriteLog(u"LCD "_s + command.name);
    const QString folder = paths::toOpen(QDir::cleanPath(QDir(m_current).absoluteFilePath(command.name)));
    if (command.name.contains(u':') || !QFileInfo(folder).isDir())
        fail(u"Path not found: "_s + command.name);
    m_current = folder;
}

void ActionsFile::changeRemoteFolder(const Command &command) {
    m_run.WriteLog(u"CD "_s + command.name);
    m_remote = command.name + u'/';
}

// Unpacked beside and then moved file by file: an unpacker that is interrupted leaves half of one.
void ActionsFile::extract(const Command &command) {
    if (filesAt(command.path).isEmpty())
        return m_run.WriteLog(u"FILE NOT EXTRACTED BECAUSE NOT FOUND: "_s + command.path);
    m_run.WriteLog(u"EXTRACT"_s + command.path);
    QString unpacker = m_run.folder + u"/7za"_s;
    for (const auto &name : {u"7za"_s, u"7zz"_s, u"7z"_s}) {
        if (!QFileInfo(unpacker).isExecutable())
            unpacker = QStandardPaths::findExecutable(name);
    }
    const QTemporaryDir fresh(m_current + u"/.unpacked-XXXXXX"_s);
    const std::optional<int> code =
        RunAndWait(unpacker, {u"x"_s, u"-y"_s, u"-o"_s + fresh.path(), u"--"_s, command.path});
    if (!code || *code >= 2 || !fresh.isValid())
        fail(u"The archive could not be unpacked: "_s + (code ? QString::number(*code) : u"no unpacker"_s));
    const QDir from(fresh.path());
    QDirIterator files(fresh.path(), QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                       QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QFileInfo entry(files.next());
        const QString target = m_current + u'/' + from.relativeFilePath(entry.filePath());
        if (entry.isSymLink())
            continue; // it could lead the next file out of the folder
        if (entry.isDir())
            QDir().mkpath(target);
        else
            putInPlace(entry.filePath(), withoutExe(target));
        m_run.Yield();
    }
}

void ActionsFile::overwriteFolder(const Command &command) {
    m_run.WriteLog(u"OVERWRITEDIR "_s + command.path);
    if (!OverWriteDir(command.path, u'/' + command.name, command.ignoreErrors))
        m_result = false;
}

bool ActionsFile::OverWriteDir(const QString &folder, const QString &remotePath, bool ignoreErrors) {
    cFTP &server = m_run.FtpClient;
    QStringList names;
    QList<qint32> sizes;
    if (!QDir().mkpath(folder))
        fail(u"The folder could not be made: "_s + folder);
    if (!m_run.FTPDir(names, sizes, remotePath))
        return ignoreErrors;
    QList<bool> isFolder;
    for (int i = 0; i < server.DirCount(); ++i)
        isFolder.append(server.DirIsFolder(i));
    for (qsizetype i = 0; i < names.size(); ++i) {
        if (!paths::isSafeName(names[i]))
            fail(u"The server names a file outside of its folder: "_s + names[i]);
        const QString local = folder + u'/' + (isFolder[i] ? names[i] : withoutExe(names[i]));
        if (isFolder[i]) {
            if (!OverWriteDir(local, remotePath + u'/' + names[i], ignoreErrors))
                return false;
        } else if (server.FTPDownloadfile(names[i], local + QLatin1String(downloading), remotePath,
                                          ignoreErrors)) {
            putInPlace(local + QLatin1String(downloading), local);
        } else {
            QFile::remove(local + QLatin1String(downloading));
            return false;
        }
        m_run.Yield();
    }
    return true;
}

bool ActionsFile::download(const Command &command) {
    m_run.WriteLog(u"Downloading file "_s + command.name);
    m_run.Wait(100);
    const QString local = command.path + QLatin1String(downloading);
    if (!m_run.FtpClient.FTPDownloadfile(command.name, local, u'/' + m_remote, command.ignoreErrors)) {
        QFile::remove(local);
        return false;
    }
    m_run.WriteLog(u"Downloaded ok"_s);
    m_run.Wait(100);
    return true;
}

void ActionsFile::takeNew(const Command &command) {
    putInPlace(command.path + QLatin1String(downloading), command.path);
    m_run.ShortPause();
}

void ActionsFile::update(const Command &command) {
    if (filesAt(command.path).isEmpty())
        return m_run.WriteLog(u"FILE NOT UPDATED BECAUSE NOT FOUND: "_s + command.path);
    m_run.WriteLog(u"UPDATE file "_s + command.path);
    if (download(command))
        return takeNew(command);
    if (command.ignoreErrors)
        return;
    m_run.WriteLog(u"FILE NOT UPDATED BECAUSE COULD NOT BE DOWNLOADED: "_s + command.path);
    m_result = false;
}

void ActionsFile::create(const Command &command) {
    m_run.WriteLog(u"CREATE file "_s + command.path);
    if (download(command))
        takeNew(command);
    else if (!command.ignoreErrors)
        tellNotCreated(command);
}

// A file that the server doesn't have may be missing here, too. What a broken link or a full disk has held up
// has to come with the next run.
void ActionsFile::tellNotCreated(const Command &command) {
    const bool isMissing = m_run.FtpClient.IsMissing();
    m_run.WriteLog(u"FILE NOT CREATED BECAUSE COULD NOT BE DOWNLOADED: "_s + command.name);
    if (!isMissing)
        m_result = false;
}

void ActionsFile::createAndReplace(const Command &command) {
    m_run.WriteLog(u"CREATE AND REPLACE file "_s + command.path);
    if (!download(command))
        return tellNotCreated(command);
    if (!ReplaceClientPath(command.path + QLatin1String(downloading), m_run.folder))
        m_run.WriteLog(u"Could not replace string due to "_s + QString::number(RunTimeError::PathAccess) +
                       u"-"_s + qt_error_string(errno));
    takeNew(command);
}

void ActionsFile::makeFolder(const Command &command) {
    m_run.WriteLog(u"MAKEDIR "_s + command.path);
    if (!QDir().mkpath(command.path))
        m_run.WriteLog(u"Error %1 in MkAllDirs: %2"_s.arg(RunTimeError::PathAccess).arg(command.path), true);
}

void ActionsFile::removeFolder(const Command &command) {
    m_run.WriteLog(u"REMOVEDIR "_s + command.path);
    if (QFileInfo(command.path).isDir() && !DirRemove(command.path))
        m_run.WriteLog(u"Error %1 in DirRemove: %2"_s.arg(RunTimeError::PathAccess).arg(command.path), true);
}

void ActionsFile::deleteFiles(const Command &command) {
    const QStringList files = filesAt(command.path);
    if (files.isEmpty())
        return m_run.WriteLog(u"FILE NOT DELETED BECAUSE NOT FOUND: "_s + command.path);
    m_run.WriteLog(u"DELETE file "_s + command.path);
    for (const QString &file : files) {
        if (!QFile::remove(file))
            fail(file);
    }
    m_run.ShortPause();
}

void ActionsFile::execute(const Command &command) {
    if (filesAt(command.path).isEmpty())
        return m_run.WriteLog(u"FILE COULD NOT BE EXECUTED BECAUSE NOT FOUND: "_s + command.path);
    m_run.WriteLog(u"EXECUTE file "_s + command.path);
    if (!process::start(command.path, {}, m_current))
        fail(command.path);
}

void ActionsFile::executeAndWait(const Command &command) {
    if (filesAt(command.path).isEmpty())
        return m_run.WriteLog(u"FILE COULD NOT BE EXECUTED BECAUSE NOT FOUND: "_s + command.path);
    m_run.WriteLog(u"EXECUTESYNC file "_s + command.path);
    RunAndWait(command.path, {});
}

// The window and the mark of life go on meanwhile.
std::optional<int> ActionsFile::RunAndWait(const QString &program, const QStringList &arguments) {
    QProcess running;
    running.setWorkingDirectory(m_current);
    running.setStandardOutputFile(QProcess::nullDevice());
    running.setStandardErrorFile(QProcess::nullDevice());
    running.start(program, arguments);
    if (!running.waitForStarted())
        return {};
    while (!running.waitForFinished(100) && running.state() != QProcess::NotRunning)
        m_run.Yield();
    return running.exitStatus() == QProcess::NormalExit ? running.exitCode() : 255;
}

void ActionsFile::terminate(const Command &command) {
    const QString program = command.name.toUpper();
    const bool isWarned = program == u"TARSKZ9.EXE" &&
                          VarnekProcWin::IsOtherInstanceRunning(QCoreApplication::applicationPid(), program);
    if (isWarned) {
        m_run.WriteUpdateInProcessCode();
        m_run.WriteLog(u"Waiting for application to terminate"_s);
        m_run.Wait(40'000);
    }
    m_run.WriteLog(u"Terminating "_s + command.name);
    while (VarnekProcWin::KillProcessByName(command.name)) {
        m_run.WriteLog(u"PROCESS TERMINATED: "_s + command.name);
        m_run.Wait(1000);
    }
    if (isWarned)
        m_run.withdrawUpdateInProcessCode();
}

void ActionsFile::updateUpdater(const Command &command) {
    if (filesAt(command.path).isEmpty())
        return;
    m_run.WriteLog(u"Updating UPDATER "_s + command.path);
    if (download({.name = command.name, .path = command.path})) {
        m_updaterUpdate = true;
        return;
    }
    m_run.WriteLog(u"UPDATER COULD NOT BE UPDATED BECAUSE COULD NOT BE DOWNLOADED: "_s + command.path);
    m_result = false;
}

} // namespace updater

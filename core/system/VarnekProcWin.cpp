#include "core/system/VarnekProcWin.h"
#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "platform/paths.h"
#include "platform/process.h"

#include <QDeadlineTimer>
#include <QProcess>
#include <QStandardPaths>
#include <QThread>
#include <QUrl>
#include <csignal>

using namespace Qt::StringLiterals;

namespace VarnekProcWin {
namespace {

enum Failure { CannotStart, FileNotFound, PathNotFound, NoAssociation };

struct FailureText {
    int number;
    QStringView reason;
};
constexpr FailureText failures[] = {
    {75, u"Path/file access error"},
    {53, u"File not found"},
    {76, u"Path not found"},
    {-2147220425, u"No application is associated with this file type."},
};

bool isAddress(const QString &file) {
    return file.contains(u"://"_s) || file.startsWith(u"mailto:"_s, Qt::CaseInsensitive);
}

// Addresses may hold passwords and session ids behind the "?".
QString shownName(const QString &file) {
    return isAddress(file)
               ? QUrl(file).toString(QUrl::RemoveUserInfo | QUrl::RemoveQuery | QUrl::RemoveFragment)
               : file;
}

[[noreturn]] void fail(Failure failure, const QString &file) {
    const auto [number, reason] = failures[failure];
    const QString program = QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName();
    throw RunTimeError(number, program + u".ShellEx("_s + shownName(file) + u"): "_s + reason.toString());
}

// Stored commands name programs as Windows does.
QString withoutExe(const QString &file) {
    return file.endsWith(u".exe", Qt::CaseInsensitive) ? file.chopped(4) : file;
}

// The existing file that is meant; empty without one.
QString located(const QString &file) {
    if (file.compare(u"osk.exe", Qt::CaseInsensitive) == 0) {
        for (const auto keyboard :
             {"onboard"_L1, "florence"_L1, "kvkbd"_L1, "matchbox-keyboard"_L1, "xvkbd"_L1}) {
            if (const QString path = QStandardPaths::findExecutable(keyboard); !path.isEmpty())
                return path;
        }
        return {};
    }
    const bool isBareName = !file.contains(u'/') && !file.contains(u'\\');
    const QString path = isBareName ? paths::programFolder() + u'/' + file : file;
    for (const QString &candidate : {paths::toOpen(path), paths::toOpen(withoutExe(path))}) {
        if (QFileInfo::exists(candidate))
            return candidate;
    }
    return isBareName ? QStandardPaths::findExecutable(withoutExe(file)) : QString();
}

QList<process::Entry> snapshot;

} // namespace

bool isInstalled(const QString &program) {
    return !located(program).isEmpty();
}

bool ShellExecuteFile(const QString &file, const QString &parameters, const QString &directory,
                      const QString &operation) {
    if (isAddress(file)) {
        if (!process::openDocument(file))
            fail(NoAssociation, file);
        return true;
    }
    const QFileInfo found(located(file));
    if (found.filePath().isEmpty())
        fail(QFileInfo::exists(paths::toOpen(QFileInfo(paths::toOpen(file)).path())) ? FileNotFound
                                                                                     : PathNotFound,
             file);

    if (found.isFile() && found.isExecutable()) {
        const QStringList arguments = QProcess::splitCommand(parameters);
        const QString folder = directory.isEmpty() ? QString() : paths::toOpen(directory);
        const bool elevated = operation.compare(u"runas", Qt::CaseInsensitive) == 0;
        if (elevated ? process::startElevated(found.filePath(), arguments, folder)
                     : process::start(found.filePath(), arguments, folder))
            return true;
        if (elevated)
            fail(CannotStart, file);
        // On some network drives every document counts as a program.
    }
    if (!process::openDocument(found.absoluteFilePath()))
        fail(NoAssociation, file);
    return true;
}

QString OpenAddress(const QString &address) {
    try {
        ShellExecuteFile(address);
        return {};
    } catch (const RunTimeError &failure) {
        qWarning().noquote() << failure.what();
        return VarnekLan::GetMessageText(u"CannotOpenAddress"_s, shownName(address));
    }
}

int ListProcesses() {
    snapshot = process::list();
    return int(snapshot.size());
}

QString ProcessExeName(int entry) {
    return snapshot.value(entry - 1).name;
}

qint64 ProcessId(int entry) {
    return snapshot.value(entry - 1).id;
}

bool FindOtherProcess(qint64 excludedId, const QString &nameBeginning, qint64 &foundId) {
    const qint64 id = process::findOther(excludedId, nameBeginning);
    if (id != 0)
        foundId = id;
    return id != 0;
}

// Our own programs are those of this folder: other installations run programs of the same names.
qint64 FindProcessId(const QString &nameBeginning) {
    if (nameBeginning.isEmpty())
        return 0;
    if (nameBeginning.startsWith(u"tarskZ9", Qt::CaseInsensitive) ||
        nameBeginning.startsWith(u"Z9", Qt::CaseInsensitive))
        return process::findOther(0, nameBeginning);
    const QList<process::Entry> entries = process::list();
    const auto found = std::find_if(entries.begin(), entries.end(), [&](const process::Entry &entry) {
        return process::nameBegins(entry.name, nameBeginning) && process::isRunning(entry.id);
    });
    return found == entries.end() ? 0 : found->id;
}

bool IsProcessRunning(qint64 id, const QString &nameBeginning) {
    return process::isRunning(id, nameBeginning);
}

bool IsOtherInstanceRunning(qint64 id, const QString &nameBeginning) {
    return process::findOther(id, nameBeginning) != 0;
}

bool KillProcess(qint64 id) {
    const auto hasEnded = [id](int milliseconds) {
        const QDeadlineTimer limit(milliseconds);
        while (process::isRunning(id) && !limit.hasExpired())
            QThread::msleep(20);
        return !process::isRunning(id);
    };
    return process::end(id) && (hasEnded(1000) || (::kill(pid_t(id), SIGKILL) == 0 && hasEnded(1000)));
}

bool KillProcessByName(const QString &nameBeginning) {
    const qint64 id = FindProcessId(nameBeginning);
    return id != 0 && KillProcess(id);
}

} // namespace VarnekProcWin

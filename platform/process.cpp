#include "platform/process.h"
#include "platform/elevation.h"
#include "platform/paths.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <QStandardPaths>
#include <QThread>
#include <csignal>
#include <sys/prctl.h>

using namespace Qt::StringLiterals;

namespace process {
namespace {

QByteArray fileOf(qint64 id, const char *name) {
    QFile file(u"/proc/%1/%2"_s.arg(id).arg(QLatin1String(name)));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// The executable itself. Programs of other users hide it; their command line tells it then.
QString executableOf(qint64 id) {
    QString path = QFile::symLinkTarget(u"/proc/%1/exe"_s.arg(id));
    if (path.endsWith(u" (deleted)")) // replaced by an update while it runs
        path.chop(10);
    if (path.isEmpty())
        path = QString::fromUtf8(fileOf(id, "cmdline").split('\0').first());
    if (path.isEmpty())
        path = QString::fromUtf8(fileOf(id, "comm").trimmed());
    return path;
}

QList<qint64> allIds() {
    QList<qint64> ids;
    const QStringList names = QDir(u"/proc"_s).entryList(QDir::Dirs);
    for (const QString &name : names) {
        bool isId = false;
        const qint64 id = name.toLongLong(&isId);
        if (isId)
            ids.append(id);
    }
    std::sort(ids.begin(), ids.end());
    return ids;
}

// What the system tells of a process, from its state on.
QList<QByteArray> statOf(qint64 id) {
    // "17 (a name) S 1 ...": the name may hold blanks and brackets.
    const QByteArray stat = fileOf(id, "stat");
    return stat.mid(stat.lastIndexOf(')') + 2).split(' ');
}

qint64 parentOf(qint64 id) {
    return statOf(id).value(1).toLongLong();
}

// What a program with windows needs of our surroundings; the elevation tool hands over nothing by itself.
QStringList windowSurroundings() {
    QStringList settings;
    for (const char *name : {"DISPLAY", "XAUTHORITY", "XDG_RUNTIME_DIR"}) {
        if (qEnvironmentVariableIsSet(name))
            settings.append(QLatin1String(name) + u'=' + qEnvironmentVariable(name));
    }
    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    return settings << u"XDG_DATA_HOME="_s + data;
}

// The system reads a text up to its first null character: an argument would say something else.
bool isWhole(const QString &program, const QStringList &arguments) {
    return !program.contains(QChar(0)) && arguments.filter(QChar(0)).isEmpty();
}

std::function<bool(const QString &)> &documentOpener() {
    static std::function<bool(const QString &)> opener = [](const QString &addressOrFile) {
        return startForPerson(u"xdg-open"_s, {addressOrFile});
    };
    return opener;
}

Starter &starter() {
    static Starter starter;
    return starter;
}

} // namespace

QList<Entry> list() {
    QList<Entry> entries;
    const QList<qint64> ids = allIds();
    for (const qint64 id : ids) {
        if (const QFileInfo file(executableOf(id)); !file.fileName().isEmpty())
            entries.append({id, file.fileName(), file.isAbsolute() ? file.path() : QString()});
    }
    return entries;
}

bool nameBegins(const QString &name, const QString &beginning) {
    const QString whole = name.endsWith(u".exe", Qt::CaseInsensitive) ? name : name + u".exe"_s;
    return whole.startsWith(beginning, Qt::CaseInsensitive);
}

qint64 findOther(qint64 excludedId, const QString &nameBeginning) {
    const QString ours = QDir(paths::programFolder()).canonicalPath();
    const QList<Entry> entries = list();
    for (const Entry &entry : entries) {
        if (entry.id != excludedId && entry.folder == ours && nameBegins(entry.name, nameBeginning))
            return entry.id;
    }
    return 0;
}

bool isRunning(qint64 id, const QString &nameBeginning) {
    if (id <= 0)
        return false;
    const QByteArray stat = fileOf(id, "stat");
    const bool ended = stat.isEmpty() || stat.mid(stat.lastIndexOf(')') + 2).startsWith('Z');
    return !ended &&
           (nameBeginning.isEmpty() || nameBegins(QFileInfo(executableOf(id)).fileName(), nameBeginning));
}

qint64 startTime(qint64 id) {
    return statOf(id).value(19).toLongLong();
}

bool start(const QString &program, const QStringList &arguments, const QString &folder) {
    if (const Starter &other = starter())
        return other(program, arguments);
    return isWhole(program, arguments) && QProcess::startDetached(program, arguments, folder);
}

void endWithUs(QProcess &other) {
    other.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGTERM); });
}

bool startForPerson(const QString &program, const QStringList &arguments, const QString &folder) {
    const QStringList command = elevation::asPerson(QStringList{program} + arguments);
    return start(command.first(), command.mid(1), folder);
}

bool startElevated(const QString &program, const QStringList &arguments, const QString &folder,
                   int patience) {
    const QString tool = QStandardPaths::findExecutable(u"pkexec"_s);
    qint64 id = 0;
    const QStringList command = QStringList{u"env"_s} << windowSurroundings() << program << arguments;
    if (isWhole(program, arguments) && !tool.isEmpty() &&
        QProcess::startDetached(tool, command, folder, &id)) {
        // The tool turns into the program once the rights are granted, and ends when they are refused.
        const QDeadlineTimer limit(patience * 1000);
        while (isRunning(id, u"pkexec"_s) && !limit.hasExpired())
            QThread::msleep(50);
        if (isRunning(id, u"pkexec"_s))
            end(id);
        else if (isRunning(id))
            return true;
    }
    return start(program, arguments, folder);
}

std::optional<int> runAndWait(const QString &program, const QStringList &arguments) {
    if (!isWhole(program, arguments))
        return {};
    const int code = QProcess::execute(program, arguments);
    return code == -2 ? std::nullopt : std::optional(code);
}

bool end(qint64 id) {
    return id > 0 && ::kill(pid_t(id), SIGTERM) == 0;
}

bool endWithChildren(qint64 id) {
    if (id <= 0)
        return false;
    const QList<qint64> ids = allIds();
    for (const qint64 child : ids) {
        if (parentOf(child) == id)
            endWithChildren(child);
    }
    return end(id);
}

bool openDocument(const QString &addressOrFile) {
    return documentOpener()(addressOrFile);
}

Starter setStarter(Starter other) {
    return std::exchange(starter(), std::move(other));
}

void setDocumentOpener(std::function<bool(const QString &)> opener) {
    documentOpener() = std::move(opener);
}

} // namespace process

#include "platform/taskTable.h"
#include "platform/paths.h"
#include "platform/unitFile.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QStandardPaths>
#include <optional>

using namespace Qt::StringLiterals;

namespace services::tasks {
namespace {

QString timerFile(const QString &task, const QString &ending) {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + u"/systemd/user/"_s +
           unitName(task) + ending;
}

int userSystemctl(const QStringList &arguments) {
    return run(u"systemctl"_s, QStringList{u"--user"_s} + arguments);
}

QString shellQuoted(const QString &text) {
    return u'\'' + QString(text).replace(u'\'', u"'\\''"_s) + u'\'';
}

QByteArray markOf(const QString &task) {
    return " # task " + unitName(task).toUtf8();
}

// No value: there is no cron. A user without a table has an empty one.
std::optional<QList<QByteArray>> linesWithout(const QString &task, bool &wasThere) {
    if (QStandardPaths::findExecutable(u"crontab"_s).isEmpty())
        return {};
    QByteArray table;
    const int code = run(u"crontab"_s, {u"-l"_s}, &table);
    if (code != 0 && !table.contains("no crontab"))
        return {}; // what can't be read is never written back
    QList<QByteArray> lines = code == 0 ? table.split('\n') : QList<QByteArray>();
    if (!lines.isEmpty() && lines.last().isEmpty())
        lines.removeLast();
    const QByteArray mark = markOf(task);
    wasThere = lines.removeIf([&](const QByteArray &line) { return line.endsWith(mark); }) > 0;
    return lines;
}

bool writeTable(const QList<QByteArray> &lines) {
    return run(u"crontab"_s, {u"-"_s}, nullptr, lines.join('\n') + '\n') == 0;
}

} // namespace

int run(const QString &tool, const QStringList &arguments, QByteArray *answer, const QByteArray &input) {
    QProcess process;
    process.start(tool, arguments);
    process.write(input);
    process.closeWriteChannel();
    constexpr int patience = 60'000; // milliseconds: somebody may be asked for a password
    if (!process.waitForFinished(patience) || process.exitStatus() != QProcess::NormalExit)
        return -1;
    if (answer)
        *answer = process.exitCode() == 0 ? process.readAllStandardOutput() : process.readAllStandardError();
    return process.exitCode();
}

bool addTimer(const QString &task, const QString &program, const QStringList &arguments) {
    const QString timer = timerFile(task, u".timer"_s);
    const QByteArray service =
        "[Service]\nType=oneshot\nExecStart=" + commandLine(program, arguments).toUtf8() + '\n';
    const QByteArray clock =
        "[Timer]\nOnCalendar=minutely\nAccuracySec=1s\n\n[Install]\nWantedBy=timers.target\n";
    const bool isMade = QDir().mkpath(QFileInfo(timer).path()) &&
                        paths::write(timerFile(task, u".service"_s), service) && paths::write(timer, clock) &&
                        userSystemctl({u"daemon-reload"_s}) == 0 &&
                        userSystemctl({u"enable"_s, u"--now"_s, QFileInfo(timer).fileName()}) == 0;
    if (isMade)
        run(u"loginctl"_s, {u"enable-linger"_s}); // else it rests while the user is not logged in
    else
        removeTimer(task);
    return isMade;
}

bool removeTimer(const QString &task) {
    const QString timer = timerFile(task, u".timer"_s);
    if (!QFile::exists(timer))
        return true;
    userSystemctl({u"disable"_s, u"--now"_s, QFileInfo(timer).fileName()});
    QFile::remove(timerFile(task, u".service"_s));
    const bool isGone = QFile::remove(timer);
    userSystemctl({u"daemon-reload"_s});
    return isGone;
}

bool addLine(const QString &task, const QString &program, const QStringList &arguments) {
    QStringList words{shellQuoted(program)};
    for (const QString &argument : arguments)
        words.append(shellQuoted(argument));
    const QString command = words.join(u' ').replace(u'%', u"\\%"_s); // a bare one ends the command
    bool wasThere = false;
    std::optional<QList<QByteArray>> lines = linesWithout(task, wasThere);
    if (!lines || command.contains(u'\n'))
        return false;
    lines->append("* * * * * " + command.toUtf8() + markOf(task));
    return writeTable(*lines);
}

bool removeLine(const QString &task) {
    bool wasThere = false;
    const std::optional<QList<QByteArray>> lines = linesWithout(task, wasThere);
    return !wasThere || writeTable(*lines);
}

} // namespace services::tasks

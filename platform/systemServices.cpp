#include "platform/systemServices.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/taskTable.h"
#include "platform/unitFile.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <csignal>

using namespace Qt::StringLiterals;

namespace services {
namespace {

// Services are files of a folder; those that start with the system have a link in a folder of their own.
class UnitFolder : public Manager {
public:
    explicit UnitFolder(const QString &folder) : m_folder(folder) {}

    int read(const QString &name, Service &service) override {
        QFile file(fileOf(name));
        if (!file.exists())
            return NoService;
        if (!file.open(QIODevice::ReadOnly))
            return AccessDenied;
        service = readUnit(name, file.readAll());
        service.startType = QFileInfo(linkOf(name)).isSymLink() ? StartType::Automatic : StartType::OnDemand;
        return Done;
    }

    int install(const Service &service, const QString & /*password*/) override {
        if (service.name.isEmpty())
            return InvalidName;
        if (!QFileInfo(service.program).isFile())
            return NoProgram;
        const QString file = fileOf(service.name);
        if (QFile::exists(file))
            return AlreadyInstalled;
        if (!QDir().mkpath(folder()) || !paths::write(file, unitText(service)))
            return AccessDenied;
        QFile::setPermissions(file, QFile::permissions(file) | QFile::ReadGroup | QFile::ReadOther);
        return setStartType(service.name, service.startType);
    }

    int uninstall(const QString &name) override {
        if (!QFile::exists(fileOf(name)))
            return NoService;
        stop(name);
        QFile::remove(linkOf(name));
        if (!QFile::remove(fileOf(name)))
            return AccessDenied;
        filesChanged();
        return Done;
    }

    int setStartType(const QString &name, StartType startType) override {
        if (!QFile::exists(fileOf(name)))
            return NoService;
        const QString link = linkOf(name);
        const bool isThere = QFileInfo(link).isSymLink();
        const bool isWanted = startType == StartType::Automatic;
        if (isThere != isWanted) {
            const bool isChanged =
                isWanted ? QDir().mkpath(QFileInfo(link).path()) && QFile::link(fileOf(name), link)
                         : QFile::remove(link);
            if (!isChanged)
                return AccessDenied;
        }
        filesChanged();
        return Done;
    }

protected:
    virtual QString folder() const { return m_folder; }
    virtual void filesChanged() {}

    QString fileOf(const QString &name) const { return folder() + u'/' + unitName(name) + u".service"_s; }

private:
    QString linkOf(const QString &name) const {
        return folder() + u"/multi-user.target.wants/"_s + unitName(name) + u".service"_s;
    }

    QString m_folder;
};

class Systemd final : public UnitFolder {
public:
    using UnitFolder::UnitFolder;

    State state(const QString &name) override {
        QByteArray answer;
        if (systemctl({u"show"_s, u"--property=LoadState,ActiveState"_s, unit(name)}, &answer) != Done)
            return State::Unknown;
        static constexpr std::pair<const char *, State> states[] = {
            {"ActiveState=activating", State::Starting}, {"ActiveState=deactivating", State::Stopping},
            {"ActiveState=active", State::Running},      {"ActiveState=reloading", State::Running},
            {"LoadState=not-found", State::Unknown},     {"ActiveState=inactive", State::Stopped},
            {"ActiveState=failed", State::Stopped},
        };
        const QList<QByteArray> lines = answer.split('\n');
        for (const auto &[line, state] : states) {
            if (lines.contains(line))
                return state;
        }
        return State::Unknown;
    }

    int start(const QString &name) override {
        if (state(name) == State::Running)
            return AlreadyRunning;
        const int code = systemctl({u"start"_s, unit(name)});
        Service service;
        if (code == NoAnswer && read(name, service) == Done && !QFileInfo::exists(service.program))
            return NoProgram;
        return code;
    }

    int stop(const QString &name) override {
        if (state(name) == State::Stopped)
            return NotRunning;
        return systemctl({u"--no-block"_s, u"stop"_s, unit(name)});
    }

    int schedule(const QString &task, const QString &program, const QStringList &arguments) override {
        unschedule(task);
        return tasks::addTimer(task, program, arguments) || tasks::addLine(task, program, arguments)
                   ? Done
                   : AccessDenied;
    }

    int unschedule(const QString &task) override {
        const bool isTimerGone = tasks::removeTimer(task);
        return tasks::removeLine(task) && isTimerGone ? Done : AccessDenied;
    }

protected:
    void filesChanged() override { systemctl({u"daemon-reload"_s}); }

private:
    static QString unit(const QString &name) { return unitName(name) + u".service"_s; }

    static int systemctl(const QStringList &arguments, QByteArray *answer = nullptr) {
        switch (tasks::run(u"systemctl"_s, arguments, answer)) {
        case 0:
            return Done;
        case 4:
            return AccessDenied;
        case 5:
            return NoService;
        case 6:
            return Disabled;
        default:
            return NoAnswer;
        }
    }
};

// Nobody starts these with the computer, but they go on when we end.
class OwnProcesses final : public UnitFolder {
public:
    using UnitFolder::UnitFolder;

    State state(const QString &name) override {
        const Run run = runOf(name);
        if (run.id == 0)
            return QFile::exists(fileOf(name)) ? State::Stopped : State::Unknown;
        if (run.stopAsked == 0)
            return State::Running;
        constexpr qint64 patience = 90; // seconds, as systemd has
        if (QDateTime::currentSecsSinceEpoch() - run.stopAsked > patience)
            ::kill(pid_t(run.id), SIGKILL);
        return State::Stopping;
    }

    int start(const QString &name) override {
        Service service;
        if (const int code = read(name, service); code != Done)
            return code;
        if (runOf(name).id != 0)
            return AlreadyRunning;
        if (service.account != "LocalSystem"_L1 && service.account.section(u'\\', -1) != identity::userName())
            return LogonFailed;
        return begin(name, service.program, service.arguments) ? Done : NoProgram;
    }

    int stop(const QString &name) override {
        Run run = runOf(name);
        if (run.id == 0)
            return QFile::exists(fileOf(name)) ? NotRunning : NoService;
        if (!process::endWithChildren(run.id))
            return AccessDenied;
        if (run.stopAsked == 0)
            run.stopAsked = QDateTime::currentSecsSinceEpoch();
        keep(name, run);
        return Done;
    }

    // Where nobody else has a clock for it, a process of our own has one.
    int schedule(const QString &task, const QString &program, const QStringList &arguments) override {
        unschedule(task);
        if (tasks::addLine(task, program, arguments))
            return Done;
        const QString everyMinute = u"exec 3>&- 4>&- 5>&- 6>&- 7>&- 8>&- 9>&-; " // locks of who started us
                                    "while :; do \"$@\"; sleep 60 || exit; done"_s;
        const QStringList loop = QStringList{u"-c"_s, everyMinute, u"sh"_s, program} + arguments;
        return QDir().mkpath(folder()) && begin(task, u"/bin/sh"_s, loop) ? Done : AccessDenied;
    }

    int unschedule(const QString &task) override {
        const bool isLineGone = tasks::removeLine(task);
        const Run run = runOf(task);
        if (run.id != 0 && !process::endWithChildren(run.id))
            return AccessDenied;
        QFile::remove(runFile(task));
        return isLineGone ? Done : AccessDenied;
    }

protected:
    QString folder() const override {
        const QString own = UnitFolder::folder();
        return own.isEmpty() ? paths::clientFolder() + u"/services"_s : own;
    }

private:
    struct Run {
        qint64 id = 0;
        qint64 started = 0; // the system gives ids again
        qint64 stopAsked = 0;
    };

    QString runFile(const QString &name) const { return folder() + u'/' + unitName(name) + u".run"_s; }

    Run runOf(const QString &name) const {
        QFile file(runFile(name));
        if (!file.open(QIODevice::ReadOnly))
            return {};
        const QList<QByteArray> fields = file.readAll().split(' ');
        const Run run{fields.value(0).toLongLong(), fields.value(1).toLongLong(),
                      fields.value(2).toLongLong()};
        if (process::isRunning(run.id) && process::startTime(run.id) == run.started)
            return run;
        file.remove();
        return {};
    }

    bool keep(const QString &name, const Run &run) const {
        return paths::write(runFile(name), QByteArray::number(run.id) + ' ' +
                                               QByteArray::number(run.started) + ' ' +
                                               QByteArray::number(run.stopAsked));
    }

    bool begin(const QString &name, const QString &program, const QStringList &arguments) const {
        QProcess process;
        process.setProgram(program);
        process.setArguments(arguments);
        process.setWorkingDirectory(QFileInfo(program).path());
        process.setStandardInputFile(QProcess::nullDevice());
        process.setStandardOutputFile(QProcess::nullDevice());
        process.setStandardErrorFile(QProcess::nullDevice());
        Run run;
        if (!process.startDetached(&run.id))
            return false;
        run.started = process::startTime(run.id);
        if (keep(name, run))
            return true;
        process::endWithChildren(run.id); // nobody could stop it later
        return false;
    }
};

} // namespace

std::unique_ptr<Manager> ofThisComputer() {
    // systemctl may be installed where another program has started the system.
    return QFileInfo::exists(u"/run/systemd/system"_s) ? systemd() : ownProcesses();
}

std::unique_ptr<Manager> systemd(const QString &folder) {
    return std::make_unique<Systemd>(folder.isEmpty() ? u"/etc/systemd/system"_s : folder);
}

std::unique_ptr<Manager> ownProcesses(const QString &folder) {
    return std::make_unique<OwnProcesses>(folder);
}

} // namespace services

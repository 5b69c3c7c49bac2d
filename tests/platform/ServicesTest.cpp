/*
 * Checks the unit text that describes a service, then takes two managers, one that runs processes
 * of its own and one that asks systemd, through install, start, stop, uninstall and scheduling.
 * The fixture leaves only its temporary folder on PATH, so a test decides by writing a small shell
 * script whether systemctl or crontab exists and what it answers. Scripts and tests talk through
 * plain files in that folder. Managers answer with a number, 0 for success, and because processes
 * come and go in their own time, their states are polled with waitFor.
 */
#include "platform/identity.h"
#include "platform/process.h"
#include "platform/systemServices.h"
#include "platform/unitFile.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QThread>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using services::StartType;
using services::State;

namespace {

// Asks once more after the loop, so a condition that came true during the last sleep still counts.
bool waitFor(const std::function<bool()> &isReached) {
    const QDeadlineTimer limit(20'000);
    while (!isReached() && !limit.hasExpired())
        QThread::msleep(5);
    return isReached();
}

// A file that is missing or can't be opened reads as empty, which lets a caller poll for a file
// that a script has yet to write.
QByteArray contentOf(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// Only the tools that a test writes itself are found, and settings of the user lie in its folder.
class ServicesTest : public testing::Test {
protected:
    void SetUp() override {
        // With only this folder on PATH, the scripts below have to call anything that isn't built
        // into the shell by its full path, such as /bin/cat.
        qputenv("PATH", m_folder.path().toUtf8());
        qputenv("XDG_CONFIG_HOME", m_folder.filePath(u"config"_s).toUtf8());
    }
    void TearDown() override {
        qputenv("PATH", m_path);
        // A variable that wasn't set was read as null and is unset again, since an empty value
        // would leave it defined.
        m_config.isNull() ? qunsetenv("XDG_CONFIG_HOME") : qputenv("XDG_CONFIG_HOME", m_config);
    }

    void writeTool(const QString &name, const QByteArray &script) {
        QFile file(m_folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write("#!/bin/sh\ncd \"${0%/*}\"\n" + script);
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }

    QTemporaryDir m_folder;
    // Both are read while the fixture is constructed, which comes before SetUp overwrites them.
    const QByteArray m_path = qgetenv("PATH");
    const QByteArray m_config = qgetenv("XDG_CONFIG_HOME");
};

} // namespace

TEST_F(ServicesTest, FilesKeepEveryTextAndStayInTheirFolder) {
    // Each text holds something with a meaning in a path or a unit file: slashes and dots, quotes,
    // backslashes, percent signs, a dollar sign, a line break and an empty argument.
    const services::Service service{
        .name = u"tarskZ9_Central_A/../B \"1\""_s,
        .displayName = u"Central 100 % Ñ"_s,
        .program = u"/opt/a \"b\"\\%h/central"_s,
        .arguments = {u"srv*3306*A*/opt/x y"_s, QString(), u"$HOME\nUser=root\\n"_s},
        .account = u".\\plant"_s};
    const QByteArray text = services::unitText(service);
    // The last argument contains a real line break followed by User=root. Unescaped it would start
    // a second User line, so the only one found must be that of the account.
    EXPECT_EQ(text.count("\nUser="), 1);
    const services::Service read = services::readUnit(service.name, text);
    EXPECT_EQ(read.displayName, service.displayName);
    EXPECT_EQ(read.program, service.program);
    EXPECT_EQ(read.arguments, service.arguments);
    EXPECT_EQ(read.account, service.account);
    EXPECT_FALSE(services::unitName(service.name).contains(u'/'));
    EXPECT_FALSE(services::unitName(u".."_s).contains(u'.'));
}

TEST_F(ServicesTest, ProcessesOfOurOwnOutliveTheManager) {
    const QString folder = m_folder.filePath(u"services"_s);
    const QString name = u"tarskZ9_Monitor_A"_s;
    // The manager keeps its services under this folder, which doesn't exist yet. A name that isn't
    // installed answers 1060, and its state is Unknown rather than Stopped.
    const auto manager = services::ownProcesses(folder);
    services::Service read;
    EXPECT_EQ(manager->read(name, read), 1060);
    EXPECT_EQ(manager->start(name), 1060);
    EXPECT_EQ(manager->state(name), State::Unknown);

    const services::Service service{
        .name = name, .program = u"/bin/sleep"_s, .arguments = {u"300"_s}, .account = u"LocalSystem"_s};
    ASSERT_EQ(manager->install(service, {}), 0);
    EXPECT_EQ(manager->install(service, {}), 1073);
    EXPECT_EQ(manager->state(name), State::Stopped);
    EXPECT_EQ(manager->stop(name), 1062);
    EXPECT_EQ(manager->read(name, read), 0);
    EXPECT_EQ(read.startType, StartType::Automatic);
    EXPECT_EQ(manager->setStartType(name, StartType::OnDemand), 0);
    EXPECT_EQ(manager->read(name, read), 0);
    EXPECT_EQ(read.startType, StartType::OnDemand);

    ASSERT_EQ(manager->start(name), 0);
    // New managers over the same folder find the process, refuse to start it twice and can stop
    // it, so what they need must be in the folder and not in the object that started it.
    EXPECT_EQ(services::ownProcesses(folder)->state(name), State::Running);
    EXPECT_EQ(services::ownProcesses(folder)->start(name), 1056);
    EXPECT_EQ(services::ownProcesses(folder)->stop(name), 0);
    EXPECT_TRUE(waitFor([&] { return manager->state(name) == State::Stopped; }));

    ASSERT_EQ(manager->start(name), 0);
    // Uninstalling a running service succeeds at once, but its state may need a while to become
    // Unknown.
    EXPECT_EQ(manager->uninstall(name), 0);
    EXPECT_TRUE(waitFor([&] { return manager->state(name) == State::Unknown; }));
    EXPECT_EQ(manager->uninstall(name), 1060);
}

TEST_F(ServicesTest, WhatCannotStartSaysWhy) {
    const auto manager = services::ownProcesses(m_folder.filePath(u"services"_s));
    const QString program = m_folder.filePath(u"central"_s);
    const services::Service central{.name = u"A"_s, .program = program, .account = u"LocalSystem"_s};
    // The program is looked for at install and again at start: the same 2 comes back before the
    // file is written and after it has been removed.
    EXPECT_EQ(manager->install(central, {}), 2);
    writeTool(u"central"_s, {});
    EXPECT_EQ(manager->install(central, {}), 0);
    QFile::remove(program);
    EXPECT_EQ(manager->start(u"A"_s), 2);
    manager->install({.name = u"B"_s, .program = u"/bin/sleep"_s, .account = u".\\somebody"_s}, u"x"_s);
    // The account is refused at start, and the service stays installed, as Stopped instead of
    // Unknown shows.
    EXPECT_EQ(manager->start(u"B"_s), 1069);
    EXPECT_EQ(manager->state(u"B"_s), State::Stopped);
}

TEST_F(ServicesTest, SystemdIsAskedInItsOwnWords) {
    // This systemctl logs its arguments, answers show from the file active and ends start with the
    // number in the file code. Other commands match no case and succeed.
    writeTool(u"systemctl"_s, "echo \"$*\" >>calls\n"
                              "case \"$1 $2\" in\n"
                              "show*) echo LoadState=loaded; echo ActiveState=$(/bin/cat active) ;;\n"
                              "'start '*) exit $(/bin/cat code) ;;\nesac\n");
    const auto say = [&](const char *active, const char *code) {
        writeTool(u"none"_s, {});
        for (const auto &[name, text] : {std::pair{u"active"_s, active}, std::pair{u"code"_s, code}}) {
            QFile file(m_folder.filePath(name));
            ASSERT_TRUE(file.open(QIODevice::WriteOnly));
            file.write(text);
        }
    };
    const QString folder = m_folder.filePath(u"system"_s);
    const auto manager = services::systemd(folder);
    const QString name = u"tarskZ9_Central_A"_s;
    say("inactive", "0");
    EXPECT_EQ(manager->install({.name = name, .program = u"/bin/sleep"_s, .account = u"LocalSystem"_s}, {}),
              0);
    EXPECT_TRUE(QFile::exists(folder + u"/multi-user.target.wants/tarskZ9_Central_A.service"_s));
    EXPECT_EQ(manager->state(name), State::Stopped);
    EXPECT_EQ(manager->start(name), 0);
    // Pairs the exit code of systemctl with the manager's answer. Exit code 5, for example,
    // becomes 1060, the number that the other manager gives for an unknown name.
    const std::pair<const char *, int> refusals[] = {{"4", 5}, {"5", 1060}, {"6", 1058}, {"1", 1053}};
    for (const auto &[exitCode, code] : refusals) {
        say("failed", exitCode);
        EXPECT_EQ(manager->start(name), code);
    }
    say("active", "0");
    EXPECT_EQ(manager->state(name), State::Running);
    // The script would let this start succeed with 0, so 1056 can only come from the active state
    // that was asked for first.
    EXPECT_EQ(manager->start(name), 1056);
    EXPECT_EQ(manager->uninstall(name), 0);
    EXPECT_TRUE(contentOf(m_folder.filePath(u"calls"_s))
                    .endsWith("--no-block stop tarskZ9_Central_A.service\ndaemon-reload\n"));
}

TEST_F(ServicesTest, TasksRunEveryMinute) {
    const QString task = u"tarskZ9_Reports_Cache_A"_s;
    const auto manager = services::ownProcesses(m_folder.filePath(u"services"_s));
    EXPECT_EQ(manager->unschedule(task), 0);

    // Nobody here has a clock.
    writeTool(u"count"_s, "echo \"$1|$2\" >>counted\n");
    // The shell's parent is the clock that called sleep, so its process id lands in the file. The
    // pause of 60 seconds outlasts waitFor's 20, so the run counted below must come before the
    // first pause ends.
    writeTool(u"sleep"_s, "echo $PPID >clock\nexec /bin/sleep 60\n");
    ASSERT_EQ(manager->schedule(task, m_folder.filePath(u"count"_s), {u"a b"_s, QString()}), 0);
    EXPECT_TRUE(waitFor([&] { return contentOf(m_folder.filePath(u"counted"_s)) == "a b|\n"; }));
    const auto clock = [&] { return contentOf(m_folder.filePath(u"clock"_s)).toLongLong(); };
    ASSERT_TRUE(waitFor([&] { return process::isRunning(clock()); }));
    EXPECT_EQ(manager->unschedule(task), 0);
    EXPECT_TRUE(waitFor([&] { return !process::isRunning(clock()); }));

    // Cron's table keeps its other lines, and one that can't be read is not replaced.
    writeTool(u"crontab"_s,
              "if [ \"$1\" = -l ]; then /bin/cat table || { echo no crontab for me >&2; exit 1; }\n"
              "else /bin/cat >table; fi\n");
    EXPECT_EQ(manager->schedule(task, u"/bin/a'b"_s, {u"100%"_s}), 0);
    // A quote inside single quotes is written as '\'', and the percent sign gets a backslash
    // because cron would turn it into a line break. The ending with the task's name marks the line
    // as ours.
    const QByteArray line = "* * * * * '/bin/a'\\''b' '100\\%' # task tarskZ9_Reports_Cache_A\n";
    EXPECT_EQ(contentOf(m_folder.filePath(u"table"_s)), line);
    QFile table(m_folder.filePath(u"table"_s));
    ASSERT_TRUE(table.open(QIODevice::WriteOnly));
    table.write("0 1 * * * backup\n" + line);
    table.close();
    // Scheduling the same task again replaces its marked line instead of adding a second one.
    EXPECT_EQ(manager->schedule(task, u"/bin/c"_s, {}), 0);
    EXPECT_EQ(contentOf(table.fileName()),
              "0 1 * * * backup\n* * * * * '/bin/c' # task tarskZ9_Reports_Cache_A\n");
    EXPECT_EQ(manager->unschedule(task), 0);
    EXPECT_EQ(contentOf(table.fileName()), "0 1 * * * backup\n");

    // Systemd's timers come first.
    writeTool(u"systemctl"_s, "echo \"$*\" >>calls\n");
    const auto systemd = services::systemd(m_folder.filePath(u"system"_s));
    EXPECT_EQ(systemd->schedule(task, u"/bin/c"_s, {u"A"_s}), 0);
    // Timers belong to the user and lie below XDG_CONFIG_HOME, not in the folder given to the
    // manager.
    const QString timer = m_folder.filePath(u"config/systemd/user/"_s + task);
    EXPECT_TRUE(contentOf(timer + u".service"_s).contains("ExecStart=\"/bin/c\" \"A\"\n"));
    EXPECT_TRUE(contentOf(m_folder.filePath(u"calls"_s)).contains("--user enable --now " + task.toUtf8()));
    EXPECT_EQ(systemd->unschedule(task), 0);
    EXPECT_FALSE(QFile::exists(timer + u".timer"_s));
    // The crontab script is still on PATH, so an unchanged table shows that cron wasn't touched.
    EXPECT_EQ(contentOf(table.fileName()), "0 1 * * * backup\n");
}

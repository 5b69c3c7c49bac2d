/*
 * Tries the registry, file writing, identity, processes and elevation on the running system, with
 * temporary folders and real child processes. Several tests change something that the whole test
 * program shares, such as the registry's folder, the program folder, PATH, PKEXEC_UID or the limit
 * on file sizes, and set it back once the call under test is done. Effects in other processes are
 * awaited with a deadline.
 */
#include "platform/elevation.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/registry.h"

#include <QDeadlineTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

using namespace Qt::StringLiterals;
using registry::Root;

TEST(Registry, ChoosesTheTypeByTheValue) {
    const QTemporaryDir folder;
    registry::useFolder(folder.path());
    // The last part has both kinds of slash in it, and keyPart has to make a single level of it;
    // further down no key named A may have come into being.
    const QString key = u"SOFTWARE\\tarsk\\Dashboard\\"_s + registry::keyPart(u"A/B\\C 100%"_s);
    EXPECT_FALSE(registry::keyExists(Root::User, key));
    // Numbers are kept whole, with halves going to the even neighbour: 2.5 becomes 2 and 3.5
    // becomes 4. A leading zero, as in 0123, must survive, and so must 34600123456, which is more
    // than 32 bits can hold. Other texts lose the blanks around them.
    const std::pair<QString, QString> cases[] = {{u"25"_s, u"25"_s},
                                                 {u" 2.5 "_s, u"2"_s},
                                                 {u"3.5"_s, u"4"_s},
                                                 {u"10.0.0.1"_s, u"10.0.0.1"_s},
                                                 {u" mail1 "_s, u"mail1"_s},
                                                 {u"0123"_s, u"0123"_s},
                                                 {u"34600123456"_s, u"34600123456"_s},
                                                 {u""_s, u""_s}};
    for (const auto &[value, stored] : cases) {
        EXPECT_TRUE(registry::write(Root::User, key, u"Value"_s, value));
        // The value was written as Value and is read as VALUE, for case doesn't matter in names.
        EXPECT_EQ(registry::read(Root::User, key, u"VALUE"_s), stored);
    }
    EXPECT_TRUE(registry::keyExists(Root::User, key.toUpper()));
    EXPECT_FALSE(registry::keyExists(Root::Machine, key));
    EXPECT_FALSE(registry::keyExists(Root::User, u"SOFTWARE\\tarsk\\Dashboard\\A"_s));

    EXPECT_EQ(registry::readPath(u"HKLM\\Software\\App\\Mode"_s), std::nullopt);
    // The path splits into the root HKLM, the key Software\App and the value's name Mode, as the
    // read by parts below confirms.
    registry::writePath(u"HKLM\\Software\\App\\Mode"_s, u"7"_s);
    EXPECT_EQ(registry::readPath(u"HKLM\\Software\\App\\Mode"_s), u"7"_s);
    EXPECT_EQ(registry::read(Root::Machine, u"Software\\App"_s, u"Mode"_s), u"7"_s);
    registry::makeKey(Root::Machine, u"Software\\Empty"_s);
    EXPECT_TRUE(registry::keyExists(Root::Machine, u"Software\\Empty"_s));
    // Leaves the temporary folder before it is deleted at the end of the test.
    registry::useFolder({});
}

// A file that may grow no more fails as one on a full disk does.
TEST(Paths, AFullDiskLeavesTheFormerFile) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"accounts.ini"_s);
    ASSERT_TRUE(paths::write(path, "password"));
    // Going over the limit raises this signal, which would end the test program. Once it is
    // ignored, the write fails with an error instead.
    const auto former = std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit{};
    ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &limit), 0);
    // Only the soft limit drops to 0. Without special rights a lowered hard limit could not be
    // raised again.
    const rlimit full{0, limit.rlim_max};
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &full), 0);
    // The result is kept and checked after the limit is lifted, since a message of the test
    // program that goes to a file would fail under it, too.
    const bool isWritten = paths::write(path, "changed");
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, former);
    EXPECT_FALSE(isWritten);
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), "password");
}

TEST(Identity, NeedsBothMachineAndUser) {
    EXPECT_EQ(identity::accountId("abc", 1000), u"abc-1000"_s);
    EXPECT_NE(identity::accountId("abc", 1000), identity::accountId("abd", 1000));
    // Without a machine's id there is no account id at all, rather than one made of the user
    // alone.
    EXPECT_EQ(identity::accountId("", 1000), QString());
    EXPECT_FALSE(identity::computerName().isEmpty());
    EXPECT_FALSE(identity::computerName().contains(u'.'));
}

TEST(Process, FindsAndEndsPrograms) {
    const QTemporaryDir folder;
    // Linux keeps only 15 characters of a process's short name, here Z9Updater_longe, so the full
    // name has to be found in another way.
    const QString program = folder.filePath(u"Z9Updater_longer_than_15"_s);
    ASSERT_TRUE(QFile::copy(u"/bin/sleep"_s, program));
    QProcess updater;
    updater.start(program, {u"60"_s});
    ASSERT_TRUE(updater.waitForStarted());
    const qint64 id = updater.processId();

    const QTemporaryDir elsewhere; // another installation's program isn't ours
    paths::setProgramFolder(elsewhere.path());
    EXPECT_EQ(process::findOther(0, u"Z9UPDATER"_s), 0);
    paths::setProgramFolder(folder.path());
    // Case and the ending .EXE are ignored. The first argument is a process to leave out, so
    // passing the updater's own id finds nothing.
    EXPECT_EQ(process::findOther(0, u"Z9UPDATER_LONGER_THAN_15.EXE"_s), id);
    EXPECT_EQ(process::findOther(id, u"Z9UPDATER_LONGER_THAN_15.EXE"_s), 0);
    // The beginning of a name isn't enough for findOther, while isRunning below accepts z9updater
    // for the same process.
    EXPECT_EQ(process::findOther(0, u"Z9UPDATER.EXE"_s), 0);
    paths::setProgramFolder({});
    EXPECT_TRUE(process::isRunning(id, u"z9updater"_s));
    EXPECT_FALSE(process::isRunning(id, u"TARSKZ9"_s));
    // Linux then marks the path of the running program as deleted, and the name must still match.
    QFile::remove(program); // as an update does
    EXPECT_TRUE(process::isRunning(id, u"Z9Updater_longer_than_15"_s));

    EXPECT_TRUE(process::endWithChildren(id));
    // Also collects the ended child, which would otherwise remain as a process entry.
    EXPECT_TRUE(updater.waitForFinished());
    EXPECT_FALSE(process::isRunning(id));
    // To the system's kill call, 0 means the caller's whole process group, so it must be refused.
    EXPECT_FALSE(process::endWithChildren(0));
}

TEST(Process, EndsTheChildrenToo) {
    QProcess shell;
    // The shell prints the id of its background child and then waits, which keeps it alive as the
    // parent.
    shell.start(u"/bin/sh"_s, {u"-c"_s, u"sleep 60 & echo $!; wait"_s});
    ASSERT_TRUE(shell.waitForReadyRead());
    const qint64 child = shell.readLine().trimmed().toLongLong();
    ASSERT_TRUE(process::isRunning(child));
    EXPECT_TRUE(process::endWithChildren(shell.processId()));
    shell.waitForFinished();
    // The child loses its parent here and is collected by another process, which may take a
    // moment.
    for (const QDeadlineTimer limit(10000); process::isRunning(child) && !limit.hasExpired();)
        QThread::msleep(5);
    EXPECT_FALSE(process::isRunning(child));
}

TEST(Process, TellsWhetherAProgramCouldBeStarted) {
    // The program's own exit code comes back even when it isn't 0; an empty result means that it
    // could not be started.
    EXPECT_EQ(process::runAndWait(u"/bin/sh"_s, {u"-c"_s, u"exit 3"_s}), 3);
    EXPECT_EQ(process::runAndWait(u"/no/such/program"_s, {}), std::nullopt);
    EXPECT_FALSE(process::start(u"/no/such/program"_s));
}

// As the updater is, when the system has asked somebody for an administrator's password.
TEST(Elevation, WorksForWhoHasAskedForTheRights) {
    const QTemporaryDir folder;
    // Without PKEXEC_UID nobody has asked for rights, and the command stays as it is.
    EXPECT_EQ(elevation::asPerson({u"id"_s}), QStringList{u"id"_s});
    EXPECT_TRUE(elevation::mayWrite(folder.path()));
    if (::geteuid() != 0)
        GTEST_SKIP() << "only an administrator can give rights away";
    constexpr auto nobody = "65534";
    qputenv("PKEXEC_UID", nobody);
    // The command is made while the variable is set but run after it is unset, so it must carry
    // the user's id itself.
    const QStringList command = elevation::asPerson({u"id"_s, u"-u"_s});
    // A temporary folder is open to its owner alone, here the administrator, whereas everybody may
    // write to /tmp.
    EXPECT_FALSE(elevation::mayWrite(folder.path()));
    EXPECT_TRUE(elevation::mayWrite(u"/tmp"_s));
    {
        // Two at a time: the rights must come back only when both have ended, and then completely.
        const elevation::PersonsRights rights, again;
        EXPECT_FALSE(QFile(folder.filePath(u"a"_s)).open(QIODevice::WriteOnly));
    }
    EXPECT_TRUE(QFile(folder.filePath(u"a"_s)).open(QIODevice::WriteOnly)) << "as before";
    qunsetenv("PKEXEC_UID");
    QProcess id;
    id.start(command.first(), command.mid(1));
    ASSERT_TRUE(id.waitForFinished());
    EXPECT_EQ(id.readAll().trimmed(), nobody);
}

TEST(Process, StartsAsTheOwnUserWhenRightsAreRefused) {
    const QTemporaryDir folder;
    const QString program = folder.filePath(u"updater"_s);
    paths::write(program, "#!/bin/sh\necho \"$@\" > \"$0.started\"\n");
    QFile::setPermissions(program, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    // Stands in for a refused password: it is found first on PATH and fails at once, so the
    // program has to be started without elevation.
    ASSERT_TRUE(QFile::copy(u"/bin/false"_s, folder.filePath(u"pkexec"_s)));
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", folder.path().toUtf8() + ':' + path);
    EXPECT_TRUE(process::startElevated(program, {u"a b"_s}, folder.path()));
    qputenv("PATH", path);
    QFile started(program + u".started"_s);
    // Waits for content and not for the file, because the shell creates the file before echo
    // writes to it.
    for (const QDeadlineTimer limit(10000); started.size() == 0 && !limit.hasExpired();)
        QThread::msleep(5);
    ASSERT_TRUE(started.open(QIODevice::ReadOnly));
    EXPECT_EQ(started.readAll(), "a b\n");
}

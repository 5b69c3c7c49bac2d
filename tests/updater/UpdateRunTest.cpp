// Updates from a real server into a folder of the test's own.
#include "updater/UpdateRun.h"
#include "core/system/RunTimeError.h"
#include "core/system/forcedUpdate.h"
#include "platform/process.h"
#include "tests/support/LocalFolder.h"
#include "tests/support/TestServer.h"
#include "tests/support/UpdateServer.h"
#include "tests/support/waitUntil.h"
#include "updater/ActionsFile.h"
#include "updater/FolderLock.h"
#include "updater/executer.h"

#include <QTimer>
#include <gtest/gtest.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

constexpr auto first = "Z9UPD_TARSKZ9_202701010000";
constexpr auto second = "Z9UPD_TARSKZ9_202702010000";

class UpdateRunTest : public testing::Test {
protected:
    UpdateRunTest() {
        paths::setProgramFolder(m_programs.path());
        process::setDocumentOpener([this](const QString &address) {
            m_opened = address;
            return true;
        });
        put(u"Z9Updater"_s, "old updater");
    }
    ~UpdateRunTest() override { paths::setProgramFolder({}); }

    void put(const QString &name, const QByteArray &content) const {
        QFile file(m_programs.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
        if (content.startsWith("#!"))
            file.setPermissions(file.permissions() | QFile::ExeOwner);
    }
    QByteArray local(const QString &name) const {
        QFile file(m_programs.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : "none";
    }
    QStringList records() const {
        return QDir(m_programs.path()).entryList({u"Z9UPD_*"_s}, QDir::Files | QDir::Hidden);
    }
    // Gives the log.
    QString update(const UpdateServer &server) {
        updater::Settings settings;
        settings.port = QString::number(server.port());
        settings.certificates = server.certificate();
        settings.accounts[0] = {u"nobody"_s, u"secret"_s};
        settings.accounts[1] = {u"second"_s, {}};
        updater::Run run(m_programs.path());
        updater::UpdateRun(run, settings, {u"127.0.0.1"_s, u"tarskZ9"_s, u"http://plant.example/"_s}).Main();
        return QString::fromUtf8(local(u"Z9Updaterlog.txt"_s));
    }

    LocalFolder m_client;
    QTemporaryDir m_programs{LocalFolder::place()};
    QString m_opened;
};

TEST_F(UpdateRunTest, AppliesNewReleasesAndKeepsTheLastOne) {
    const UpdateServer server;
    put(u"tarskZ9Help"_s, "#!/bin/sh\n");
    put(u"old.log"_s, "x");
    put(u"Old1"_s, "#!/bin/sh\n");
    put(u"Old1.txt"_s, "kept");
    server.put(
        QLatin1String(first),
        "REM Release: the first one;DELETE Old*.exe .;UPDATE tarskZ9Help.exe .;UPDATE Missing.exe .\r\n"
        "MKDIR Client\\sub .;CREATE readme.txt Client\\sub\r\n"
        "DELETE *.log .; UPDATE tarskZ9Help.exe .;RMDIR  .\r\n");
    server.put(u"tarskZ9Help.exe"_s, "#!/bin/sh\nnew");
    server.put(u"readme.txt"_s, "read");
    server.put(QLatin1String(second), "CD lists .;CREATEREPLACE server.ini .;OVERWRITEDIR lists .\r\n");
    server.put(u"lists/server.ini"_s,
               "a=C:\\\\Program Files (x86)\\\\tarsk\\\\tarskZ9\\\\Client\\\\x.txt\r\nb=1");
    server.put(u"lists/deep/1.csv"_s, "1");

    const QString log = update(server);
    EXPECT_EQ(local(u"tarskZ9Help"_s), "#!/bin/sh\nnew");
    EXPECT_TRUE(QFileInfo(m_programs.filePath(u"tarskZ9Help"_s)).isExecutable());
    EXPECT_EQ(local(u"Client/sub/readme.txt"_s), "read");
    EXPECT_EQ(local(u"old.log"_s), "none");
    EXPECT_EQ(local(u"Old1"_s), "none");
    EXPECT_EQ(local(u"Old1.txt"_s), "kept");
    EXPECT_TRUE(log.contains(u"FILE NOT UPDATED BECAUSE NOT FOUND: "_s)) << log.toStdString();
    EXPECT_TRUE(log.contains(u"InternetConnect error code: 67")) << "the first account is refused";
    EXPECT_EQ(records(), QStringList{QLatin1String(second)});
    EXPECT_EQ(local(u"server.ini"_s), "a=" + m_programs.path().toUtf8() + "/x.txt\r\nb=1\r\n");
    EXPECT_EQ(local(u"lists/deep/1.csv"_s), "1");
    EXPECT_EQ(m_opened, QString()) << "all went well with the second account";

    EXPECT_TRUE(update(server).contains(u"System already updated"));
}

// Whatever ends it half-way: no half files, and the next run does it again from the start.
TEST_F(UpdateRunTest, RepeatsAReleaseThatFailed) {
    const UpdateServer server;
    put(u"broken"_s, "old");
    put(QLatin1String(first), "");
    put(QLatin1String("Z9UPD_TARSKZ9_202701150000_tmp"), "");
    server.put(QLatin1String(first), "");
    server.put(QLatin1String(second),
               "CREATE note.txt .\r\nUPDATE broken .;CREATE after.txt .\r\nCREATE never.txt .\r\n");
    for (const char *name : {"note.txt", "after.txt", "never.txt"})
        server.put(QLatin1String(name), name);
    server.put(u"broken"_s, QByteArray(300'000, 'x'));

    const QString log = update(server);
    EXPECT_TRUE(log.contains(u"A previous update failed. Deleting all _tmp action files and continuing."));
    EXPECT_EQ(local(u"broken"_s), "old");
    EXPECT_EQ(local(u"after.txt"_s), "after.txt") << "its line is done to the end";
    EXPECT_EQ(local(u"never.txt"_s), "none");
    EXPECT_EQ(records(), QStringList{QLatin1String(first)});
    EXPECT_EQ(m_opened, u"http://plant.example/tarskZ9/help/en/Updates_Manual_Terminal.html"_s);

    server.put(QLatin1String(second), "CREATE never.txt .\r\nLCD C:\\Windows .\r\n");
    EXPECT_TRUE(update(server).contains(u"Path not found"));
    EXPECT_EQ(records(), QStringList{QLatin1String(first)});
    server.put(QLatin1String(second), "CREATE broken .\r\nCREATE never.txt .\r\n");
    update(server);
    EXPECT_EQ(records(), QStringList{QLatin1String(first)})
        << "a file that comes only half is missing afterwards";
    server.put(QLatin1String(second), "CREATE unknown.txt .\r\nCREATE never.txt .\r\n");
    update(server);
    EXPECT_EQ(records(), QStringList{QLatin1String(second)});
}

TEST_F(UpdateRunTest, UnpacksArchivesInsideTheirFolder) {
    const UpdateServer server;
    const QTemporaryDir outside;
    runProgram(u"/usr/bin/python3"_s,
               {u"-c"_s,
                u"import sys, zipfile\nz = zipfile.ZipFile(sys.argv[1], 'w')\nz.writestr('../escaped', 'x')\n"
                "z.writestr('data/a.txt', 'new')\nz.writestr('tarskZ9Help.exe', 'new help')"_s,
                server.filePath(u"data.zip"_s)});
    ASSERT_TRUE(QDir(m_programs.path()).mkdir(u"data"_s));
    put(u"data/a.txt"_s, "old");
    server.put(u"half.zip"_s, "PK no archive");
    server.put(QLatin1String(first), "CREATE data.zip .;EXTRACT data.zip .\r\n");
    server.put(QLatin1String(second), "CREATE half.zip .;EXTRACT half.zip .\r\n");
    update(server);
    EXPECT_EQ(local(u"data/a.txt"_s), "new");
    EXPECT_EQ(local(u"tarskZ9Help"_s), "new help");
    EXPECT_FALSE(QFile::exists(m_programs.path() + u"/../escaped"_s));
    EXPECT_EQ(records(), QStringList{QLatin1String(first)});
    EXPECT_EQ(QDir(m_programs.path()).entryList({u".unpacked*"_s}, QDir::AllEntries | QDir::Hidden),
              QStringList());
}

// Ends the main program, brings a new one and a new updater, and starts what has to run.
TEST_F(UpdateRunTest, HandsOverToANewUpdater) {
    const UpdateServer server;
    ASSERT_TRUE(QFile::copy(u"/bin/sleep"_s, m_programs.filePath(u"tarskZ9"_s)));
    QProcess running;
    running.start(m_programs.filePath(u"tarskZ9"_s), {u"1000"_s});
    ASSERT_TRUE(running.waitForStarted());
    const QByteArray telling = "#!/bin/sh\ncd \"$(dirname \"$0\")\"\necho \"$@\" > $(basename $0).tmp\n"
                               "mv $(basename $0).tmp $(basename $0).started\n";
    put(u"Z9UpdExec"_s, telling);
    server.put(u"tarskZ9.exe"_s, telling);
    server.put(u"Z9Updater.exe"_s, telling);
    server.put(QLatin1String(first),
               "TERMINATE tarskZ9.exe .;UPDATE tarskZ9.exe .;UPDUPDATER Z9Updater.exe .\r\n");
    update(server);
    EXPECT_TRUE(waitUntil([&] { return running.state() == QProcess::NotRunning; }));
    const QStringList words{u"127.0.0.1"_s, u"tarskZ9"_s, u"http://plant.example/"_s,
                            QString::number(QCoreApplication::applicationPid())};
    ASSERT_TRUE(waitUntil([&] { return local(u"Z9UpdExec.started"_s) != "none"; }));
    EXPECT_EQ(local(u"Z9UpdExec.started"_s).trimmed(), words.join(u' ').toUtf8());
    EXPECT_EQ(records(), QStringList{first + u"_tmp"_s}) << "until the updater is in its place";
    EXPECT_EQ(local(u"Z9Updater"_s), "old updater");

    updater::replaceUpdater(m_programs.path(), words);
    EXPECT_EQ(local(u"Z9Updater"_s), telling);
    EXPECT_EQ(records(), QStringList{QLatin1String(first)});
    ASSERT_TRUE(waitUntil([&] { return local(u"Z9Updater.started"_s) != "none"; }));
    update(server); // the new updater's turn: nothing is new, but the main program was ended
    EXPECT_TRUE(waitUntil([&] { return local(u"tarskZ9.started"_s) == "U\n"; }));
}

// What lies in the folder of who works here is theirs: a link there leads nowhere that they may not go.
TEST_F(UpdateRunTest, TouchesAPersonsFilesWithTheirRights) {
    if (::geteuid() != 0)
        GTEST_SKIP() << "only an administrator can give rights away";
    constexpr uid_t nobody = 65534;
    const UpdateServer server;
    server.put(QLatin1String(first), "CREATE news.txt .\r\n");
    server.put(u"news.txt"_s, "new");
    put(u"secret"_s, "an administrator's");
    const QString victim = m_programs.filePath(u"secret"_s);
    for (const auto &name :
         {u"/Z9Restart.txt"_s, u"/Z9Updaterlog.txt"_s, u"/%1_tmp"_s.arg(QLatin1String(first))})
        ASSERT_TRUE(QFile::link(victim, m_client.path() + name));
    ASSERT_EQ(::chown(QFile::encodeName(m_client.path()).constData(), nobody, nobody), 0);
    qputenv("PKEXEC_UID", QByteArray::number(nobody));
    const auto starter = process::setStarter([](auto &&...) { return true; });
    update(server);
    process::setStarter(starter);
    AliveMarker().order(AliveMarker::UpdateInstalls);
    qunsetenv("PKEXEC_UID");
    EXPECT_EQ(local(u"secret"_s), "an administrator's");
    EXPECT_EQ(QFileInfo(victim).ownerId(), 0U);
    EXPECT_EQ(local(u"news.txt"_s), "new");
    EXPECT_EQ(QFileInfo(m_client.path() + u"/Z9Updaterlog.txt"_s).ownerId(), nobody);
}

// The programs are there for all: what one person's update has brought, the next one's doesn't bring again.
TEST_F(UpdateRunTest, AppliesAReleaseOnceForAllPersons) {
    if (::geteuid() != 0)
        GTEST_SKIP() << "only an administrator can give rights away";
    constexpr uid_t nobody = 65534;
    const UpdateServer server;
    server.put(QLatin1String(first), "CREATEREPLACE news.txt .\r\n");
    server.put(u"news.txt"_s, "new");
    qputenv("PKEXEC_UID", QByteArray::number(nobody));
    const auto starter = process::setStarter([](auto &&...) { return true; });
    const auto updateAs = [&](const LocalFolder &person) {
        EXPECT_EQ(::chown(QFile::encodeName(person.path()).constData(), nobody, nobody), 0);
        put(u"news.txt"_s, "old");
        update(server);
        return local(u"news.txt"_s);
    };
    EXPECT_EQ(updateAs(m_client), "new");
    const LocalFolder other;
    EXPECT_EQ(updateAs(other), "old");
    QFile(other.path() + u'/' + forcedUpdate).open(QIODevice::WriteOnly);
    EXPECT_EQ(updateAs(other), "new");
    EXPECT_EQ(updateAs(other), "old");
    process::setStarter(starter);
    qunsetenv("PKEXEC_UID");
}

// Two at once would write into the same downloads. Whatever comes of an update, the program comes back.
TEST_F(UpdateRunTest, WaitsForAnotherUpdate) {
    put(u"tarskZ9"_s, "#!/bin/sh\necho \"$@\" > \"$0.tmp\"\nmv \"$0.tmp\" \"$0.started\"\n");
    auto other = std::make_unique<updater::FolderLock>(m_programs.path());
    ASSERT_TRUE(other->tryLock());
    QTimer ending;
    QObject::connect(&ending, &QTimer::timeout, &ending, [&] {
        if (local(u"Z9Updaterlog.txt"_s).contains("Waiting for another update"))
            other.reset();
    });
    ending.start(0);
    auto server = std::make_unique<UpdateServer>(UpdateServer::Plain);
    server->stop();
    EXPECT_TRUE(update(*server).contains(u"InternetConnect error code: 7 "))
        << local(u"Z9Updaterlog.txt"_s).data();
    EXPECT_FALSE(other);
    EXPECT_TRUE(waitUntil([&] { return local(u"tarskZ9.started"_s) == "U\n"; }));
    EXPECT_THROW(updater::putInPlace(m_programs.filePath(u"taken"_s), m_programs.filePath(u"tarskZ9"_s)),
                 RunTimeError);
    EXPECT_NE(local(u"tarskZ9"_s), "") << "somebody else has taken the download";
}

TEST_F(UpdateRunTest, KeepsAccountsOutOfPlainView) {
    for (const QByteArray password : {"~", "~secret", "~Geheim12", "größe"}) {
        put(u"Z9Updater.ini"_s, "password1=" + password + '\n');
        for (int time = 0; time < 2; ++time)
            EXPECT_EQ(updater::Settings::read(m_programs.path()).accounts[0].password.toUtf8(), password);
    }
    put(u"Z9Updater.ini"_s,
        "# the plant's\naccount1 = update\r\npassword1=s;e=\"c,r\\ et\naccount2=second\nport=2121\ntls=0\n");
    for (int time = 0; time < 2; ++time) {
        const updater::Settings settings = updater::Settings::read(m_programs.path());
        EXPECT_EQ(settings.accounts[0].password, u"s;e=\"c,r\\ et"_s);
        EXPECT_EQ(settings.accounts[1].user, u"second"_s);
        EXPECT_EQ(settings.port, u"2121"_s);
        EXPECT_FALSE(settings.tls);
        EXPECT_FALSE(local(u"Z9Updater.ini"_s).contains("c,r"));
        EXPECT_TRUE(local(u"Z9Updater.ini"_s).startsWith("# the plant's\n"));
    }
}

} // namespace

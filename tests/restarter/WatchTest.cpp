#include "restarter/TaskBar.h"
#include "tests/support/LocalFolder.h"
#include "tests/support/waitUntil.h"

#include <QProcess>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using restarter::Watch;
using Notice = Watch::Notice;

namespace {

class WatchTest : public testing::Test {
protected:
    void mark(const QByteArray &text, int age) const {
        QFile file(m_folder.path() + u"/Z9Restart.txt"_s);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(text) == text.size() && file.flush());
        ASSERT_TRUE(
            file.setFileTime(QDateTime::currentDateTime().addSecs(-age), QFileDevice::FileModificationTime));
    }
    QByteArray file(const QString &name) const {
        QFile file(m_folder.path() + name);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : "none";
    }

    LocalFolder m_folder;
};

TEST_F(WatchTest, OffersARestartWhenTheMarkOfLifeIsOldTwice) {
    Watch watch;
    EXPECT_EQ(file(u"/Z9Restart.ini"_s), "1;0;0;0;0;0;0\r\n");
    mark(" 0 \r\n0;0;0;0;0;0\r\n", 18);
    EXPECT_EQ(watch.tick(Notice::None), Notice::None);
    mark(" 0 \r\n0;0;0;0;0;0\r\n", 21);
    EXPECT_EQ(watch.tick(Notice::None), Notice::None);
    EXPECT_EQ(watch.tick(Notice::None), Notice::Restart);
    EXPECT_EQ(watch.tick(Notice::Restart), Notice::Restart);
    mark(" 0 \r\n0;0;0;0;0;0\r\n", 0);
    EXPECT_EQ(watch.tick(Notice::Restart), Notice::None);
    mark("", -60); // the clock was set back
    EXPECT_EQ(watch.tick(Notice::None), Notice::None);
    EXPECT_EQ(watch.tick(Notice::None), Notice::Restart);
}

TEST_F(WatchTest, ShowsAlertsOfSupervisedKinds) {
    Watch watch;
    mark(" 0 \r\n0;0;255;0;0;0\r\n", 1);
    EXPECT_EQ(watch.tick(Notice::None), Notice::None);
    watch.toggle(Watch::Application);
    EXPECT_TRUE(watch.ignoresAll());
    watch.toggle(Watch::Status);
    EXPECT_TRUE(watch.supervises(Watch::Application)) << "it comes with a kind of alerts";
    watch.toggle(Watch::Application);
    EXPECT_TRUE(watch.supervises(Watch::Application)) << "and stays with it";
    EXPECT_EQ(watch.tick(Notice::None), Notice::Alerts);
    EXPECT_EQ(watch.alertColours(), (QList<int>{0, 0, 255, 0, 0, 0}));
    EXPECT_EQ(file(u"/Z9Restart.ini"_s), "1;0;0;1;0;0;0\r\n");
    EXPECT_TRUE(Watch().supervises(Watch::Status));
    watch.ignoreAll();
    EXPECT_EQ(watch.tick(Notice::None), Notice::None);
}

// With copies of a program that does nothing in the place of the main one. Another person's is none of ours.
TEST_F(WatchTest, StartsNoSecondProgramAndEndsOneThatHangs) {
    const QTemporaryDir programs(LocalFolder::place());
    paths::setProgramFolder(programs.path());
    restarter::Companion program;
    bool isMissing = false;
    QObject::connect(&program, &restarter::Companion::missing, &program, [&] { isMissing = true; });
    program.restart();
    EXPECT_TRUE(isMissing);

    ASSERT_TRUE(QFile::copy(u"/bin/sleep"_s, programs.filePath(u"tarskZ9"_s)));
    QProcess others, hanging;
    for (QProcess *running : {&others, &hanging}) {
        running->start(programs.filePath(u"tarskZ9"_s), {u"1000"_s});
        ASSERT_TRUE(running->waitForStarted());
    }
    QFile lock(terminalLock());
    ASSERT_TRUE(lock.open(QIODevice::WriteOnly));
    lock.write(QByteArray::number(hanging.processId()) + "\ntarskZ9\nhere\n");
    lock.close();
    program.AppShow();
    EXPECT_EQ(file(u"/Z9Restart.txt"_s), "1\r\n");
    EXPECT_EQ(hanging.state(), QProcess::Running);
    restarter::Companion other;
    other.restart();
    EXPECT_TRUE(hanging.waitForFinished());
    EXPECT_EQ(others.state(), QProcess::Running);
    others.kill();
    others.waitForFinished();
    paths::setProgramFolder({});
}

TEST_F(WatchTest, FindsTheTaskBarByWhatItLeaves) {
    using restarter::Edge;
    const QRect screen(0, 0, 1000, 800);
    EXPECT_EQ(restarter::taskBarEdge(screen, {0, 0, 1000, 760}), Edge::Bottom);
    EXPECT_EQ(restarter::taskBarEdge(screen, {0, 40, 1000, 760}), Edge::Top);
    EXPECT_EQ(restarter::taskBarEdge(screen, {40, 0, 960, 800}), Edge::Left);
    EXPECT_EQ(restarter::taskBarEdge(screen, {0, 0, 960, 800}), Edge::Right);
    EXPECT_EQ(restarter::taskBarEdge(screen, screen), Edge::Bottom);
}

} // namespace

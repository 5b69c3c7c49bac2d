/*
 * Checks how programs pass each other commands through the small file Z9Restart.txt. poll reads
 * the command and puts the idle content back, so that it is answered once, and order leaves a
 * command for a later poll. The file's modification time serves as the sign of life that refresh
 * renews and age measures.
 */
#include "core/system/AliveMarker.h"

#include <QDateTime>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(AliveMarker, AnswersACommandOnceByClearingIt) {
    QTemporaryDir folder;
    QFile file(folder.filePath(u"Z9Restart.txt"_s));
    const auto write = [&](const QByteArray &text) {
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
        file.close();
    };
    const auto content = [&] {
        const QByteArray text = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        file.close();
        return text;
    };
    const QByteArray idle = " 0 \r\n0;0;0;0;0;0\r\n";
    AliveMarker marker(folder.path());
    // There is no file yet; the first poll has to make it.
    EXPECT_EQ(marker.poll(false), AliveMarker::NoCommand);
    EXPECT_EQ(content(), idle);
    for (const auto &[line, command] :
         {std::pair("2\r\n", AliveMarker::Quit), {"3", AliveMarker::UpdateInstalls}}) {
        write(line);
        EXPECT_EQ(marker.poll(false), command);
        EXPECT_EQ(content(), idle);
        EXPECT_EQ(marker.poll(false), AliveMarker::NoCommand);
    }
    EXPECT_TRUE(marker.order(AliveMarker::UpdateInstalls));
    EXPECT_TRUE(file.open(QIODevice::ReadWrite));
    // Sets the file's time back by a minute, so that only refresh can bring the age below 50. The
    // order must survive that, as the next poll still has to find it.
    EXPECT_TRUE(file.setFileTime(QDateTime::currentDateTime().addSecs(-60), QFile::FileModificationTime));
    file.close();
    AliveMarker(folder.path()).refresh(); // the update's sign of life
    EXPECT_LT(marker.age(), 50);
    EXPECT_EQ(marker.poll(false), AliveMarker::UpdateInstalls) << "a busy program reads it later";
    // None of these is a command, not even a 2 with a space before it. poll(false) leaves such
    // content alone, and poll(true) puts the idle content back.
    for (const char *line : {" 2 \r\n", "x", "", "12"}) {
        write(line);
        EXPECT_EQ(marker.poll(false), AliveMarker::NoCommand);
        EXPECT_EQ(content(), line) << "not due";
        EXPECT_EQ(marker.poll(true), AliveMarker::NoCommand);
        EXPECT_EQ(content(), idle);
    }
}

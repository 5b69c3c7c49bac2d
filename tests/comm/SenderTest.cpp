/*
 * Sends messages through the real packet files and the test database and checks that both agree: a
 * change is in the database and in a packet, or in neither. Most tests send, provoke a failure
 * such as a full disk, a deadlock or a lost connection, and then compare the rows with what still
 * waits to leave. Others follow messages for this device itself, which are handled at once or kept
 * in a buffer until it is processed. The handlers of the link and the program's settings are
 * global state that the tests change.
 */
#include "comm/VarnecPDB_sending.h"
#include "comm/VarnekBuff.h"
#include "comm/VarnekCom.h"
#include "core/db/runInTransaction.h"
#include "core/localstore/VarnecPDB.h"
#include "platform/clock.h"
#include "tests/support/OtherTransaction.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

#include <QProcess>
#include <csignal>
#include <sys/resource.h>

using namespace Qt::StringLiterals;
using VarnekCom::SendMessage;

// This device is "T1" here, so messages to that name are for the program itself, while "CENTRAL"
// and "T2" are others. The link is emptied on both sides of a test.
class SenderTest : public DatabaseTest {
protected:
    SenderTest() {
        program().device.CurrentDeviceId = u"T1"_s;
        VarnekCom::link = {};
    }
    // Handlers hold references to local variables of the test that set them and must not outlive
    // it.
    ~SenderTest() override { VarnekCom::link = {}; }

    // All messages that wait: "destinations:content" in the order in which they leave.
    static QStringList waiting() {
        QStringList messages;
        for (const QString &packet : VarnekBuff::CollectOutgoing()) {
            // Limits far above what the tests write, so that one part holds the whole packet.
            const auto part = VarnekCom::ReadPacketMessages(packet, 1000, 1'000'000);
            const QStringList fields = part->messages.split(u'~');
            // A message is three fields, "id~content~change~", so the content of the second one is
            // field 4.
            for (int message = 0; message < part->count; ++message)
                messages << part->destinations + u':' + fields[3 * message + 1];
        }
        return messages;
    }
    // All messages get the same id unless the sender changes it; ValuesOfOneSecondStayApart
    // depends on that.
    static bool send(const QString &destinations, const QString &content, const QString &change = {}) {
        return SendMessage(u"20240105080000"_s, destinations, content, change);
    }
    // The rows come one to a line; `simplified` turns the line ends into single spaces, as in "kg
    // s".
    QString units() { return database().run(u"SELECT Id FROM z9unit ORDER BY Id"_s).simplified(); }
};

TEST_F(SenderTest, MessagesOfOneDestinationShareAPacketUntilItIsBeingSent) {
    // Two messages fit the rules. The next three are refused: a change that is too long, a "~"
    // that would split the fields, and no destination.
    EXPECT_TRUE(send(u"CENTRAL"_s, u"[SC]|ana"_s));
    EXPECT_TRUE(send(u"CENTRAL"_s, QString(2048, u'x')));
    EXPECT_FALSE(send(u"CENTRAL"_s, u"x"_s, u"Unit\tI\t"_s + QString(2050, u'x') + u'\t'));
    EXPECT_FALSE(send(u"CENTRAL"_s, u"a~b"_s));
    EXPECT_FALSE(send(QString(), u"x"_s));
    ASSERT_EQ(VarnekCom::ListPackets().size(), 1);
    const QString packet = VarnekCom::ListPackets().first();
    // The refused messages have left no trace in the packet.
    EXPECT_EQ(VarnekCom::ReadPacketHeader(packet)->messages, 2);

    // From here on the packet is being sent and takes nothing more, so the third message has to
    // open a second one.
    EXPECT_EQ(VarnekCom::StartPacket(packet), VarnekCom::Usable);
    EXPECT_TRUE(send(u"CENTRAL"_s, u"third"_s));
    EXPECT_EQ(VarnekCom::ListPackets().size(), 2);

    // A long message goes alone, and goes.
    auto part = VarnekCom::ReadPacketMessages(packet, 2, 2048);
    // The second message alone has 2048 characters and does not fit beside the first, although two
    // were asked for.
    EXPECT_EQ(part->messages, u"20240105080000~[SC]|ana~~"_s);
    // The result is three for each message left, so 3 here and 0 after the last one.
    EXPECT_EQ(VarnekCom::RemoveSentMessages(packet, part->count), 3);
    part = VarnekCom::ReadPacketMessages(packet, 2, 2048);
    EXPECT_EQ(part->count, 1);
    EXPECT_EQ(VarnekCom::RemoveSentMessages(packet, 1), 0);
    EXPECT_EQ(VarnekCom::StartPacket(packet), VarnekCom::NoMessages);
    EXPECT_EQ(waiting(), QStringList(u"CENTRAL:third"_s)) << "the empty packet goes";
}

// Who looks for a company's servers may stand in its folder before it is open.
TEST_F(SenderTest, JudgesNoPacketWhileNoCompanyIsOpen) {
    EXPECT_TRUE(send(u"1"_s, u"New Unit kg"_s, u"Unit\tI\tkg|1\t"_s));
    // With no company open, nothing can tell whose packet this is. It must neither be offered for
    // sending nor be cleaned away, and must be there again once the company is back.
    const QString company = std::exchange(program().company.CurrentCompanyId, QString());
    EXPECT_TRUE(waiting().isEmpty());
    VarnekCom::CleanPacketFiles();
    program().company.CurrentCompanyId = company;
    EXPECT_EQ(waiting(), QStringList(u"1:New Unit kg"_s));
}

TEST_F(SenderTest, LeavesThePacketsOfASecondProgramAlone) {
    EXPECT_TRUE(send(u"CENTRAL"_s, u"theirs"_s));
    const QString theirs = VarnekCom::ListPackets().first();
    // Reading the header makes the sender let go of the packet, so that the other program can open
    // and claim it.
    EXPECT_EQ(VarnekCom::ReadPacketHeader(theirs)->messages, 1);
    QElapsedTimer timer;
    {
        RecordFile other;
        // `other` keeps its claim until the end of the block, so each call below meets a packet
        // that it may not touch.
        ASSERT_TRUE(VarnecPDB::OpenPdbTable(other, theirs, false, RecordFile::ReadWrite) && other.claim() &&
                    other.begin() && other.commit());
        timer.start();
        VarnekCom::CleanPacketFiles();
        // The packet for this destination is taken, so the message must go into a new one instead
        // of failing.
        EXPECT_TRUE(send(u"CENTRAL"_s, u"ours"_s));
        EXPECT_EQ(VarnekBuff::CollectOutgoing().size(), 2);
        EXPECT_EQ(VarnekCom::StartPacket(theirs), VarnekCom::CannotOpen);
        // Milliseconds for all four calls together. A long wait for the claim in each of them
        // would exceed it.
        EXPECT_LT(timer.elapsed(), 6000) << "each look at them must be short";
    }
    EXPECT_EQ(waiting(), QStringList({u"CENTRAL:theirs"_s, u"CENTRAL:ours"_s}));
}

TEST_F(SenderTest, RoutesByDestination) {
    QStringList handled;
    VarnekCom::link.handleReceived = [&](const VarnekCom::Message &message) {
        handled << message.content;
        return true;
    };
    // A "[D5]" message to this device goes straight to the handler and needs no packet, also when
    // the list names the device twice.
    EXPECT_TRUE(send(u"T1"_s, u"[D5]|own"_s));
    EXPECT_TRUE(send(u"T1,T1"_s, u"[D5]|only own"_s));
    EXPECT_TRUE(VarnekCom::ListPackets().isEmpty());
    // Handled here once and stored once for T2, though T2 stands in the list twice.
    EXPECT_TRUE(send(u"T2,T1,T2"_s, u"[D5]|list"_s));
    EXPECT_TRUE(send(u"T2"_s, u"[D5]|other"_s));
    // Unlike "[D5]", this one is kept until the buffer is processed, so it is missing from
    // `handled` for now.
    EXPECT_TRUE(send(u"T1"_s, u"[UD]"_s));
    EXPECT_EQ(handled, QStringList({u"[D5]|own"_s, u"[D5]|only own"_s, u"[D5]|list"_s}));
    EXPECT_EQ(waiting(), QStringList({u"T2:[D5]|list"_s, u"T2:[D5]|other"_s}));
    // False means that nothing is left waiting in the buffer.
    EXPECT_FALSE(VarnekBuff::ProcessBuffer());
    EXPECT_EQ(handled.last(), u"[UD]"_s) << "in its turn";
}

TEST_F(SenderTest, RefusesTextsThatTheServerWouldCut) {
    useTexts();
    const auto describe = [](const char *text, int count) {
        return u"Comb\tIU\tC1|"_s + QString::fromUtf8(text).repeated(count) + u'\t';
    };
    QString error;
    // Each of these characters takes two UTF-16 units, so the text is 510 units long and still
    // passes: the limit counts characters, as CHAR_LENGTH does.
    EXPECT_TRUE(SendMessage(u"1"_s, u"1"_s, u"New Comb"_s, describe("😀", 255), &error));
    EXPECT_FALSE(SendMessage(u"1"_s, u"1"_s, u"New Comb"_s, describe("x", 256), &error));
    EXPECT_TRUE(error.contains(u"255"_s));
    // An id of 33 characters, one more than the column takes.
    const QString rename = u"Comb\tUO\tID="_s + QString(33, u'x') + u"\tId=C1"_s;
    EXPECT_FALSE(SendMessage(u"1"_s, u"1"_s, u"Upd Comb"_s, rename, &error));
    EXPECT_TRUE(error.contains(u"32"_s));
    // The row is as the first message left it; neither refusal touched it.
    EXPECT_EQ(database().run(u"SELECT Id,CHAR_LENGTH(`Desc`) FROM z9comb"_s), u"C1\t255\n"_s);
}

TEST_F(SenderTest, AChangeIsInTheDatabaseAndInAPacketOrInNeither) {
    useTexts();
    ShownMessages messages;
    QString error;
    EXPECT_TRUE(
        VarnekCom::SendChange(u"New Unit kg"_s, ChangeRecord::insert(u"Unit"_s).key(u"kg"_s).value(1)));
    // The "|" separates values in a change, so a key that contains it cannot be written.
    EXPECT_FALSE(
        VarnekCom::SendChange(u"New Unit m"_s, ChangeRecord::insert(u"Unit"_s).key(u"m|"_s), &error));
    EXPECT_FALSE(error.isEmpty());
    EXPECT_FALSE(SendMessage(u"1"_s, u"1"_s, u"bad"_s, u"Nope\tI\ta\t"_s, &error));
    EXPECT_FALSE(error.isEmpty());
    EXPECT_FALSE(SendMessage(u"1"_s, u"1"_s, u"bad"_s, u"Unit\tI"_s, &error));
    // Three changes have been refused by now, each with an `error` to fill, but only one message
    // was shown.
    EXPECT_EQ(messages.texts.size(), 1);
    // No place for the packet: the row must not stay either.
    const QString folder = VarnecPDB::PdbFolder();
    // A plain file takes the place of the folder, so no packet can be created in it, not even by
    // making the folder again.
    ASSERT_TRUE(QDir(folder).removeRecursively());
    ASSERT_TRUE(QFile(folder).open(QIODevice::WriteOnly));
    EXPECT_FALSE(VarnekCom::SendChange(u"New Unit l"_s, ChangeRecord::insert(u"Unit"_s).key(u"l"_s), &error));
    EXPECT_FALSE(error.isEmpty());
    ASSERT_TRUE(QFile::remove(folder));
    EXPECT_TRUE(send(u"1"_s, u"New Unit s"_s, u"Unit\tI\ts|2\t"_s)) << "and the next message goes on";
    EXPECT_EQ(units(), u"kg s"_s);
    // The packet of "kg" went with the folder, while its row stayed; "l" is in neither place.
    EXPECT_EQ(waiting(), QStringList(u"1:New Unit s"_s));
}

// What this program may have of something as long as it lives: RLIMIT_FSIZE, bytes in a file, for a full
// disk.
class Limit {
public:
    Limit(__rlimit_resource resource, qint64 most) : m_resource(resource) {
        // Without this the signal would end the program. Ignored, it makes the write fail with an
        // error that the code can handle. It stays ignored after the limit is gone.
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(resource, &m_former);
        // Only the soft limit is lowered. With the hard one unchanged, the destructor may raise it
        // again without special rights.
        const rlimit limit{rlim_t(most), m_former.rlim_max};
        setrlimit(resource, &limit);
    }
    ~Limit() { setrlimit(m_resource, &m_former); }
    Limit(const Limit &) = delete;
    Limit &operator=(const Limit &) = delete;

private:
    __rlimit_resource m_resource;
    rlimit m_former{};
};

TEST_F(SenderTest, AFullDiskRefusesTheChangeWhole) {
    EXPECT_TRUE(send(u"1"_s, u"first"_s, u"Unit\tI\ta|1\t"_s));
    {
        // The limit is the packet's present size, so the file cannot grow any further.
        const Limit disk(RLIMIT_FSIZE,
                         QFileInfo(VarnecPDB::PdbPath(VarnekCom::ListPackets().first())).size());
        int sent = 0;
        // How many messages still find room inside the file does not matter. The bound of 100 ends
        // the loop should the limit have no effect.
        while (sent < 100 && send(u"1"_s, QString(1000, u'x')))
            ++sent;
        EXPECT_LT(sent, 100);
        // Row "b" must not stay when its message cannot be stored.
        EXPECT_FALSE(send(u"1"_s, QString(1000, u'x'), u"Unit\tI\tb|1\t"_s));
    }
    EXPECT_TRUE(send(u"1"_s, u"last"_s, u"Unit\tI\tc|1\t"_s));
    EXPECT_EQ(units(), u"a c"_s);
    // Only the ends are compared, because the number of messages between them is open.
    EXPECT_EQ(waiting().first(), u"1:first"_s);
    EXPECT_EQ(waiting().last(), u"1:last"_s);
}

// A real file system without room; only the superuser may make one.
class TinyDisk {
public:
    explicit TinyDisk(const QString &folder) : m_folder(folder) {
        isThere = QProcess::execute(u"mount"_s,
                                    {u"-t"_s, u"tmpfs"_s, u"-o"_s, u"size=1m"_s, u"none"_s, folder}) == 0;
    }
    ~TinyDisk() {
        // The lazy unmount works even while packet files in the folder are still open.
        if (isThere)
            QProcess::execute(u"umount"_s, {u"-l"_s, m_folder});
    }
    TinyDisk(const TinyDisk &) = delete;
    TinyDisk &operator=(const TinyDisk &) = delete;

    void fill() {
        QFile file(m_folder + u"/filling"_s);
        // Unbuffered, so that each write reaches the disk and the first one that falls short ends
        // the loop.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
        while (file.write(QByteArray(4096, 'x')) == 4096) {
        }
    }
    bool isThere = false;

private:
    QString m_folder;
};

TEST_F(SenderTest, MessagesLeaveAFullDisk) {
    TinyDisk disk(VarnecPDB::PdbFolder());
    // Without the right to mount there is nothing to test, so the test is skipped instead of
    // failing.
    if (!disk.isThere)
        GTEST_SKIP() << "may not mount";
    VarnekCom::CleanPacketFiles();
    for (int i = 0; i < 100; ++i)
        ASSERT_TRUE(send(u"CENTRAL"_s, QString(1000, u'x')));
    disk.fill();
    const QString packet = VarnekCom::ListPackets().first();
    // Marking the packet as being sent and removing messages from it must both work without one
    // more free block.
    EXPECT_EQ(VarnekCom::StartPacket(packet), VarnekCom::Usable);
    // After the first of 100 messages 99 are left, which gives 297; the fourth round ends at 96
    // and 288.
    for (int left = 99; left > 95; --left)
        EXPECT_EQ(VarnekCom::RemoveSentMessages(packet, 1), 3 * left);
    EXPECT_TRUE(VarnekCom::DeletePacket(packet));
    // The filling is still there, so the room for this message comes from the deleted packet.
    EXPECT_TRUE(send(u"CENTRAL"_s, u"next"_s));
}

// Another transaction holds "c" and wants "a" as soon as this one waits for "c".
static void meetAnother(const std::function<void()> &change) {
    // The hundred rows make the other transaction the heavier one, so the server ends the one
    // under test. The other then rolls back, and neither its rows nor its values of 2 disturb the
    // counts.
    meet({.before = {u"INSERT INTO z9unit SELECT CONCAT('x',seq),9 FROM seq_1_to_100"_s, // the server ends
                                                                                         // who has done less
                     u"UPDATE z9unit SET `Order`=2 WHERE Id='c'"_s},
          .whenAwaited = {u"UPDATE z9unit SET `Order`=2 WHERE Id='a'"_s},
          .commits = false},
         change);
}

TEST_F(SenderTest, TriesAgainAfterADeadlock) {
    database().run(u"INSERT INTO z9unit VALUES ('a',1),('b',1),('c',1)"_s);
    // The condition is completed by the caller: "<=c" reaches all three rows in one statement,
    // "=a" just one.
    const auto raise = [](const QString &unit) {
        return SendMessage(u"1"_s, u"1"_s, u"Upd Unit"_s, u"Unit\tUO\tOrder=3\tId"_s + unit);
    };
    // With no transaction around it, the message repeats its own statement and the caller notices
    // nothing.
    meetAnother([&] { EXPECT_TRUE(raise(u"<=c"_s)); });
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9unit WHERE `Order`=3"_s), u"3\n"_s);

    database().run(u"UPDATE z9unit SET `Order`=1"_s);
    int attempts = 0;
    meetAnother([&] {
        // Here the deadlock also undoes the work before it, the change of "a". Repeating only the
        // second change would lose the first, so the whole function has to run again.
        EXPECT_TRUE(runInTransaction([&] {
            ++attempts;
            return raise(u"=a"_s) && raise(u"=c"_s);
        }));
    });
    EXPECT_EQ(attempts, 2);
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9unit WHERE `Order`=3"_s), u"2\n"_s);
    // One message from the first half and two from the second attempt. A fourth would be the "=a"
    // of the attempt that was rolled back.
    EXPECT_EQ(waiting().size(), 3) << "what was undone is not sent";
}

TEST_F(SenderTest, DeletesRecordsByAListOfIds) {
    useTexts();
    ShownMessages messages;
    program().person.Id = u"ANA"_s;
    database().run(
        u"INSERT INTO z9unit (Id) VALUES ('a'),('b'),('c'); INSERT INTO z9caut (Id) VALUES ('M1-1')"_s);
    // The empty entries between and after the commas are skipped.
    EXPECT_TRUE(VarnecPDB::QueueRecordChanges(u"a,,c,"_s, u"Unit"_s, u"Unit"_s));
    EXPECT_TRUE(VarnecPDB::QueueRecordChanges(u"M1-1"_s, u"CAut"_s, u"task"_s));
    // The entry "|" is refused and shown, which makes the result false, but "b" after it is
    // deleted all the same.
    EXPECT_FALSE(VarnecPDB::QueueRecordChanges(u"|,b"_s, u"Unit"_s, u"Unit"_s));
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_EQ(units(), QString());
    EXPECT_EQ(database().run(u"SELECT Id_Author FROM z9caut_a WHERE Operation='D'"_s), u"ANA\n"_s);
    // For the task an "Upd" leaves before the "Del"; the units have only a "Del".
    EXPECT_EQ(waiting(), QStringList({u"1:Del Unit a"_s, u"1:Del Unit c"_s, u"1:Upd task M1-1"_s,
                                      u"1:Del task M1-1"_s, u"1:Del Unit b"_s}));
}

TEST_F(SenderTest, MessagesLeaveWithTheTransaction) {
    QStringList direct;
    program().link.connected = true;
    // Catches what would go over the open line at once, without a packet.
    VarnekCom::link.sendDirect = [&](const QString &payload, const auto &) {
        direct << payload;
        return true;
    };
    EXPECT_TRUE(send(u"CENTRAL"_s, u"before"_s));
    {
        // Never committed, so the end of the block rolls it back, and the row, the packet and the
        // direct message must vanish together.
        DbTransaction transaction;
        EXPECT_TRUE(send(u"1"_s, u"lost"_s, u"Unit\tI\tlost|1\t"_s));
        EXPECT_TRUE(send(u"CENTRAL"_s, u"lost"_s));
        EXPECT_TRUE(VarnekCom::SendDirectMessage(u"1"_s, u"CENTRAL"_s, u"lost"_s));
    }
    EXPECT_EQ(waiting(), QStringList(u"CENTRAL:before"_s));
    {
        DbTransaction transaction;
        EXPECT_TRUE(send(u"1"_s, u"kept"_s, u"Unit\tI\tkept|1\t"_s));
        // "many" is no number for the column. The refusal undoes this one change and not the
        // transaction around it.
        EXPECT_FALSE(send(u"1"_s, u"refused"_s, u"Unit\tI\tx|many\t"_s)) << "leaves the others alone";
        EXPECT_TRUE(send(u"CENTRAL"_s, u"kept"_s));
        EXPECT_TRUE(VarnekCom::SendDirectMessage(u"1"_s, u"CENTRAL"_s, u"kept"_s));
        // Goes into a packet although the line is open.
        EXPECT_TRUE(VarnekCom::SendToCentral(u"1"_s, u"stored"_s));
        EXPECT_EQ(waiting(), QStringList(u"CENTRAL:before"_s)) << "not before the commit";
        EXPECT_TRUE(direct.isEmpty());
        transaction.commit();
    }
    QStringList now = waiting();
    // Sorted, because the order between packets of different destinations is not the point here.
    now.sort();
    EXPECT_EQ(now, QStringList({u"1:kept"_s, u"CENTRAL:before"_s, u"CENTRAL:kept"_s, u"CENTRAL:stored"_s}));
    // Id, sender, destination, content and an empty change, exactly once and only after the
    // commit.
    EXPECT_EQ(direct, QStringList(u"1~T1~CENTRAL~kept~"_s));
    EXPECT_EQ(units(), u"kept"_s);
}

TEST_F(SenderTest, AHandlerThatFailsDoesNotUndoTheCommit) {
    int handled = 0;
    // Throws for every message, after counting it. By then the row is committed, so the exception
    // must not reach the sender or turn its success into a failure.
    VarnekCom::link.handleReceived = [&](const VarnekCom::Message &) -> bool {
        ++handled;
        throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    };
    EXPECT_TRUE(send(u"1"_s, u"[D5]|own"_s, u"Unit\tI\tone|1\t"_s));
    {
        DbTransaction transaction;
        EXPECT_TRUE(send(u"1"_s, u"[D5]|a"_s, u"Unit\tI\ttwo|1\t"_s));
        EXPECT_TRUE(send(u"T1"_s, u"[D5]|b"_s));
        transaction.commit();
    }
    // Messages to "1" are handled here as well and also wait for the others. That gives three
    // calls but two waiting messages, since the one to "T1" is for this device alone.
    EXPECT_EQ(handled, 3);
    EXPECT_EQ(units(), u"one two"_s);
    EXPECT_EQ(waiting().size(), 2);
}

TEST_F(SenderTest, ACommitThatTheServerRefusesTakesThePacketsBack) {
    EXPECT_TRUE(send(u"1"_s, u"before"_s));
    {
        DbTransaction transaction;
        EXPECT_TRUE(send(u"1"_s, u"lost"_s, u"Unit\tI\tlost|1\t"_s));
        EXPECT_TRUE(send(u"CENTRAL"_s, u"lost"_s));
        // The number is that of the program's own connection. Once it is cut, the commit cannot
        // succeed, although all statements before it did.
        database().run(u"KILL "_s + edb().query(u"SELECT CONNECTION_ID()"_s)->text(0, 0));
        EXPECT_THROW(transaction.commit(), RunTimeError);
    }
    EXPECT_EQ(waiting(), QStringList(u"1:before"_s));
    // The packets written for this transaction are gone again as files, not merely hidden.
    EXPECT_EQ(VarnekCom::ListPackets().size(), 1);
    // The next message must get along without the connection that was cut.
    EXPECT_TRUE(send(u"1"_s, u"next"_s, u"Unit\tI\tnext|1\t"_s));
    EXPECT_EQ(units(), u"next"_s);
}

TEST_F(SenderTest, DamageCostsOneMessageAndUselessPacketsGo) {
    EXPECT_TRUE(send(u"CENTRAL"_s, u"one"_s));
    EXPECT_TRUE(send(u"CENTRAL"_s, u"two"_s, u"Unit\tI\ttwo|1\t"_s));
    EXPECT_TRUE(send(u"CENTRAL"_s, u"three"_s));
    const QString packet = VarnekCom::ListPackets().first();
    EXPECT_EQ(VarnekCom::ReadPacketHeader(packet)->messages, 3); // the sender lets go of it
    {
        // Takes the record of the middle message out of the packet, while its header still counts
        // three. The two around it must remain readable.
        RecordFile file;
        ASSERT_TRUE(VarnecPDB::OpenPdbTable(file, packet, false, RecordFile::ReadWrite));
        ASSERT_TRUE(file.find(1, u"two"_s));
        ASSERT_TRUE(file.remove());
    }
    EXPECT_EQ(waiting(), QStringList({u"CENTRAL:one"_s, u"CENTRAL:three"_s}));

    // A file with the name of a packet that cannot be read as one.
    QFile damaged(VarnecPDB::PdbPath(u"A20240101000000AAA"_s));
    ASSERT_TRUE(damaged.open(QIODevice::WriteOnly));
    damaged.write("half a packet");
    damaged.close();
    program().company.CurrentCompanyId = u"0000000002"_s;
    EXPECT_TRUE(send(u"CENTRAL"_s, u"other company"_s));
    // The packet of the former company, the damaged file and the new packet.
    EXPECT_EQ(VarnekCom::ListPackets().size(), 3);
    VarnekCom::CleanPacketFiles();
    EXPECT_EQ(waiting(), QStringList(u"CENTRAL:other company"_s));
}

TEST_F(SenderTest, ReceivedChangesWaitForTheirCopyButNotForEver) {
    program().device.KI = true;
    // The waiting time below is measured by this clock, so it is frozen and moved by hand.
    clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(8, 0), Qt::UTC));
    const auto receive = [](const QString &content, const QString &change) {
        return VarnekCom::ReceiveMessage({u"20240105080000"_s, u"T2"_s, content, change});
    };
    // Refused because the change lacks its last field.
    EXPECT_FALSE(receive(u"bad"_s, u"Unit\tI\tkg"_s));
    EXPECT_TRUE(receive(u"New Subs"_s, u"Subs\tI\t1|ANA\t"_s));
    EXPECT_FALSE(VarnekBuff::ProcessBuffer()) << "nobody has copies of that table";
    EXPECT_TRUE(receive(u"New Unit kg"_s, u"Unit\tI\tkg|1\t"_s)) << "kept: there is no copy yet";
    // True as long as a change is kept.
    EXPECT_TRUE(VarnekBuff::ProcessBuffer());
    // This change creates the copy. The insert that waited then goes in after it, so the table
    // ends with one row; the other way round it would be empty.
    EXPECT_TRUE(receive(u"clear"_s, u"Unit\tX\t\t"_s));
    EXPECT_FALSE(VarnekBuff::ProcessBuffer());
    RecordFile file;
    ASSERT_TRUE(VarnecPDB::OpenPdbTable(file, u"Unit"_s, false, RecordFile::Read));
    EXPECT_EQ(file.count(), 1);

    // There is no "m" in the copy, so the update finds nothing to change and waits for the row to
    // arrive.
    EXPECT_TRUE(receive(u"Upd"_s, u"Unit\tU\tOrder=2\tId=m"_s));
    // After 299 seconds it still waits; one more makes 300, and it is dropped.
    clockwork::step(299'000);
    EXPECT_TRUE(VarnekBuff::ProcessBuffer());
    clockwork::step(1000);
    // Emptied first, so that what is found below comes from giving up.
    program().link.incompleteCopies.clear();
    EXPECT_FALSE(VarnekBuff::ProcessBuffer()) << "given up";
    EXPECT_EQ(program().link.incompleteCopies, QStringList(u"Unit"_s)) << "and asked for in another way";

    EXPECT_TRUE(receive(u"Upd"_s, u"Unit\tU\tOrder=2\tId=m"_s));
    // Set back by an hour while the change waits. It must be dropped 300 seconds later, at 7:05,
    // and not stay until the clock is past 8:05.
    clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(7, 0), Qt::UTC));
    EXPECT_TRUE(VarnekBuff::ProcessBuffer());
    clockwork::step(300'000);
    EXPECT_FALSE(VarnekBuff::ProcessBuffer()) << "no later because the clock was set back";
    clockwork::unfreeze();
}

TEST_F(SenderTest, KeepsReceivedMessagesThatCannotBeReachedForAMoment) {
    QStringList handled;
    VarnekCom::link.handleReceived = [&](const VarnekCom::Message &message) {
        handled << message.content;
        return true;
    };
    EXPECT_TRUE(send(u"T1"_s, u"[UD]|1"_s));
    {
        // No further file can be opened, while those already open go on working. The second
        // message therefore cannot be kept, and its sender is told.
        const Limit files(RLIMIT_NOFILE, 0);
        EXPECT_FALSE(send(u"T1"_s, u"[UD]|2"_s));
    }
    VarnekBuff::ProcessBuffer();
    // The first message outlives the moment in which its buffer was out of reach.
    EXPECT_EQ(handled, QStringList(u"[UD]|1"_s));
}

// Whoever sits at the station's port can give itself any name.
TEST_F(SenderTest, WritesNothingForOthersIntoTheSharedDatabase) {
    // The sender's name is this device's own, yet that earns a received change no way into the
    // database. Only `send`, called by the program itself, writes the row.
    const VarnekCom::Message message{u"20240105080000"_s, u"T1"_s, u"New Unit"_s, u"Unit\tI\tkg|1\t"_s};
    VarnekCom::ReceiveMessage(message);
    VarnekBuff::BufferMessage(message);
    EXPECT_FALSE(VarnekBuff::ProcessBuffer());
    EXPECT_EQ(units(), QString());
    EXPECT_TRUE(send(u"1"_s, u"New Unit"_s, message.change));
    EXPECT_EQ(units(), u"kg"_s);
}

TEST_F(SenderTest, EmptiesATableOnlyWhenToldSo) {
    database().run(u"INSERT INTO z9unit (Id) VALUES ('kg')"_s);
    QString error;
    // Conditions made of separators alone name no column. Read as "no condition" they would delete
    // all rows, so they count as malformed.
    for (const QString &conditions : {u"|"_s, u"|||"_s}) {
        EXPECT_EQ(VarnecPDB::ApplyChange(u"Unit\tDO\t\t"_s + conditions, true, &error), VarnecPDB::Malformed);
        EXPECT_NE(error, QString());
    }
    EXPECT_EQ(units(), u"kg"_s);
    // Nothing at all after the last tab is the way to ask for the whole table.
    EXPECT_EQ(VarnecPDB::ApplyChange(u"Unit\tDO\t\t"_s, true), VarnecPDB::Applied);
    EXPECT_EQ(units(), QString());
}

// The station would take the second "a" for a repetition of the first.
TEST_F(SenderTest, ValuesOfOneSecondStayApart) {
    program().device.KI = true;
    for (const QString &value : {u"1"_s, u"2"_s, u"1"_s})
        EXPECT_TRUE(send(u"1"_s, u"Upd Unit"_s, u"Unit\tUO\tOrder=%1\tId=kg"_s.arg(value)));
    // All three went out with the same id. The third has the change of the first, so its id is
    // moved on by a second; it stands in field 6, three fields to a message.
    const auto part = VarnekCom::ReadPacketMessages(VarnekCom::ListPackets().value(0), 9, 9999);
    ASSERT_TRUE(part && part->count == 3);
    const QStringList fields = part->messages.split(u'~');
    EXPECT_EQ(fields[0], u"20240105080000"_s);
    EXPECT_EQ(fields[6], u"20240105080001"_s);
}

TEST_F(SenderTest, AMissingTextRefusesAsWell) {
    // With no texts loaded the error must still not be empty, because callers may show it or test
    // it.
    program().language.texts.clear();
    QString error;
    EXPECT_FALSE(VarnekCom::SendMessage(u"1"_s, u"1"_s, u"bad"_s, u"Unit\tI"_s, &error));
    EXPECT_NE(error, QString());
}

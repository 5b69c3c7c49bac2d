/*
 * Feeds message texts such as "[ME]|Updated|0|1" to HandleReceivedMessage and compares what it
 * asks of the program around it. The fixture puts recorders into the shared windows callbacks and
 * into VarnekCom::link, so that calls end up in lists and counters instead of real windows or a
 * real connection. A test sends a text with receive(), then empties the list with takeShown(), so
 * that the next comparison covers just what came after. As windows, the link, program() and edb()
 * outlive a test, the destructor puts back what the recorders and the offline mode have changed.
 */
#include "core/db/EDB.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "data/VarnekDev_messages.h"
#include "data/machine/Devi.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;
using namespace VarnekDev;

// Writes down what the windows are asked to do.
class ReceivedMessagesTest : public DatabaseTest {
protected:
    // Starts as terminal T1 with a connection; the tests that need another state change it
    // themselves.
    ReceivedMessagesTest() {
        useTexts();
        program().device.CurrentDeviceId = u"T1"_s;
        program().link.connected = true;
        // Keeps the payload from its fourth part on: of "a~b~c~[UM]|x" it stores "[UM]|x", so the
        // tests needn't know what is put in front.
        VarnekCom::link.sendDirect = [this](const QString &payload, const auto &) {
            sent << payload.section(u'~', 3);
            return true;
        };
        windows = {
            .showMessage =
                [this](const QString &key, int seconds, bool progress, const QStringList &arguments) {
                    // Without arguments the text still ends in a space, as in "Updated 0 1 ", and
                    // the expected texts must have it too. A bool appears as 0 or 1.
                    shown << u"%1 %2 %3 %4"_s.arg(key).arg(seconds).arg(progress).arg(arguments.join(u'+'));
                },
            .showProgress = [this](double part) { shown << QString::number(part); },
            .closeMessage = [this] { shown << u"closed"_s; },
            .showTransfer = [this](const Transfer &transfer) { transfers << transfer; },
            .recordReceived = [this] { ++records; },
            .transferReceived =
                [this](int total) {
                    shown << u"received %1"_s.arg(total);
                    // Says yes once after a test has set isAwaited, then no again.
                    return std::exchange(isAwaited, false);
                },
            .waitCursor = [this](bool on) { waiting += on ? 1 : -1; },
            .askForIndicators = [this] { shown << u"indicators"_s; },
            .reopenPort = [this] { shown << u"port"_s; },
        };
    }
    // The recorders hold a pointer to this fixture, so both sets have to be emptied before it is
    // gone.
    ~ReceivedMessagesTest() override {
        // Counts up for on and down for off, so any other value than 0 means that a message
        // switched the cursor on without switching it off, or the reverse.
        EXPECT_EQ(waiting, 0) << "the wait cursor stayed";
        windows = {};
        VarnekCom::link = {};
        edb().setBolOnlyOffline(false);
    }

    // Every message comes from T2, which the transfer test later expects as the origin.
    static bool receive(const QString &content) {
        return HandleReceivedMessage({u"1"_s, u"T2"_s, content, {}});
    }
    QStringList takeShown() { return std::exchange(shown, {}); }

    QStringList shown;
    QStringList sent;
    QList<Transfer> transfers;
    int records = 0;
    bool isAwaited = false;
    int waiting = 0;
};

TEST_F(ReceivedMessagesTest, ShowsMessages) {
    // A null expectation means that the message is accepted but shows nothing, as with too few
    // arguments or an unknown code. The figures are computed: 1 of 4 gives 0.25, and 1, 2 and 3
    // behind O1 add up to 6.
    const std::pair<const char *, const char *> cases[] = {
        {"[ME]|Updated|0|1", "Updated 0 1 "},
        {"[ME]|3|5|0|a|b", "3 5 0 a+b"},
        {"[EM]|1|4", "0.25"},
        {"[XE]|O1|1|2|3", "ScheFin 0 0 O1+6"},
        {"[XE]|O1|0.4|0|0", "ScheFin 0 0 O1+0.4"},
        {"[D2]|a|b", "DashboardCopied 5 0 a+b"},
        {"[ME]|Updated", nullptr},
        {"[D2]|a", nullptr},
        {"[??]|a", nullptr},
    };
    for (const auto &[content, expected] : cases) {
        EXPECT_TRUE(receive(QString::fromLatin1(content))) << content;
        EXPECT_EQ(takeShown(), expected ? QStringList(QString::fromLatin1(expected)) : QStringList())
            << content;
    }
}

// Refused are, among others, a division by zero, missing or non-numeric values, and numbers beyond
// a 32-bit int: 2147483647+1+0 as a sum or 99999999999 as it stands.
TEST_F(ReceivedMessagesTest, WhatItCannotReadIsNotHandled) {
    for (const char *content :
         {"[EM]|1|0", "[EM]|1", "[EM]|a|2", "[XE]|O1|2147483647|1|0", "[OI]|", "[OI]|99999999999",
          "[SW]|T2|x|20240101|20240102|0|0|0", "[GS]|20240101000000", "[RR]", "[RR]|2147484"})
        EXPECT_FALSE(receive(QString::fromLatin1(content))) << content;
    // A refused message must not have shown part of its content before it failed.
    EXPECT_TRUE(shown.isEmpty());
    // The same code with a usable number works, so the refusals above are due to the values.
    EXPECT_TRUE(receive(u"[OI]|7"_s));
    EXPECT_EQ(program().link.OeeRefreshMinutes, 7);
}

TEST_F(ReceivedMessagesTest, FollowsATransferToTheEnd) {
    EXPECT_TRUE(receive(u"[SE]|2|21|20240103000000|20240105000000|0"_s));
    EXPECT_EQ(takeShown(), QStringList(u"SyncOnLine 2 1 "_s)) << "who works online needs no records";
    // The next message is the same text as before; these two settings alone turn it from a notice
    // into a transfer.
    program().device.KI = true;
    edb().setBolOnlyOffline(true);
    EXPECT_TRUE(receive(u"[SE]|2|21|20240103000000|20240105000000|0"_s));
    ASSERT_EQ(transfers.size(), 1);
    EXPECT_EQ(transfers[0].origin, u"T2"_s);
    EXPECT_EQ(transfers[0].total, 2);
    EXPECT_EQ(transfers[0].received, 0) << "senders may leave out the last argument";
    // Each [SM] reports one record, and syncing stays on until [SN] ends the transfer, even though
    // both announced records are in.
    EXPECT_TRUE(receive(u"[SM]"_s) && receive(u"[SM]"_s));
    EXPECT_EQ(records, 2);
    EXPECT_TRUE(program().link.syncing);
    // Drops what the start of the transfer has shown, so that the next list begins with [SN].
    takeShown();
    EXPECT_TRUE(receive(u"[SN]|2|"_s));
    EXPECT_EQ(takeShown(), QStringList({u"received 2"_s, u"indicators"_s, u"Updated 1 0 "_s}));
    EXPECT_FALSE(program().link.syncing);
    // No transfer is running any more and nobody waits, so the window is closed instead of
    // announcing the update again.
    EXPECT_TRUE(receive(u"[SN]|2|"_s));
    EXPECT_EQ(takeShown(), QStringList({u"received 2"_s, u"closed"_s})) << "told once";
    // Now transferReceived answers yes, which brings the update notice back, but without asking
    // for the indicators.
    isAwaited = true;
    EXPECT_TRUE(receive(u"[SN]|2|"_s));
    EXPECT_EQ(takeShown(), QStringList({u"received 2"_s, u"Updated 1 0 "_s}));
}

// [RU] is answered with [UM] for the same two times. It is refused while packets are waiting or
// the connection is down, and the single entry in sent shows that the first refusal sent nothing.
TEST_F(ReceivedMessagesTest, AsksForDataOnlyAfterItsOwnHasLeft) {
    const QString request = u"[RU]|20240103000000|20240105000000"_s;
    program().link.packetsWaiting = true;
    EXPECT_FALSE(receive(request));
    program().link.packetsWaiting = false;
    EXPECT_TRUE(receive(request));
    ASSERT_EQ(sent.size(), 1);
    EXPECT_TRUE(sent[0].startsWith(u"[UM]|20240103000000|20240105000000|")) << sent[0].toStdString();
    program().link.connected = false;
    EXPECT_FALSE(receive(request));
}

TEST_F(ReceivedMessagesTest, ReopensThePortAfterTheExchange) {
    ASSERT_TRUE(receive(u"[RR]|0"_s));
    // The port isn't reopened inside the handler, even with a delay of 0, but later from the event
    // loop.
    EXPECT_TRUE(shown.isEmpty());
    // Waits without a time limit, so a callback that never comes shows up as a hanging test.
    while (shown.isEmpty())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_EQ(shown, QStringList(u"port"_s));
}

TEST_F(ReceivedMessagesTest, TakesAnotherName) {
    // The different AutoLogOut values tell which of the two records was loaded after the change of
    // name.
    database().run(u"INSERT INTO z9devi (Id,KI,AutoLogOut) VALUES ('T1',0,1),('T2',0,2)"_s);
    modDatabases::CheckOptions(true);
    QStringList names;
    windows.renamePort = [&](const QString &name) { names << name; };
    // T1 is already the current name, so the port is left alone; the first entry in names comes
    // from T2.
    SetThisDeviceName(u"T1"_s, false);
    SetThisDeviceName(u"T2"_s, false);
    EXPECT_EQ(names, QStringList(u"T2"_s));
    EXPECT_EQ(CurrentDevice().AutoLogOut, 2);
    // With true the port gets the name even though it hasn't changed.
    SetThisDeviceName(u"T2"_s, true);
    EXPECT_EQ(names.size(), 2);

    // Somebody renames it elsewhere, the second time while it is off.
    for (const auto &[former, now] : {std::pair{u"T2"_s, u"T3"_s}, {u"T3"_s, u"T4"_s}, {u"T4"_s, u"T5"_s}}) {
        database().run(u"UPDATE z9devi SET Id='%1' WHERE Id='%2'"_s.arg(now, former));
        EXPECT_TRUE(Devi::NoteName(now, former));
        // No [UD] arrives for T4, which stands for the time when the terminal is off.
        if (now != "T4"_L1)
            EXPECT_TRUE(receive(u"[UD]"_s));
    }
    // The first two entries are the T2 from above. From T3 the terminal goes straight to T5,
    // because the noted names are followed to the last one.
    EXPECT_EQ(names.mid(2), QStringList({u"T3"_s, u"T5"_s}));
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"DeviceName"_s), u"T5"_s) << "also after its next start";
    EXPECT_TRUE(receive(u"[UD]|T5"_s)); // the station has told it as well
    EXPECT_EQ(takeShown(), QStringList());
    EXPECT_TRUE(Devi::NoteName(u"T3"_s, {})); // a new terminal
    // If both names still led to T5, the sum would be "T5T5"; just one of them may.
    EXPECT_EQ(Devi::NewName(u"T2"_s) + Devi::NewName(u"T3"_s), u"T5"_s);
    // This time the new name isn't noted, so there is no trail to follow. Two [UD] in a row still
    // give a single message.
    database().run(u"UPDATE z9devi SET Id='HALL' WHERE Id='T5'"_s);
    EXPECT_TRUE(receive(u"[UD]"_s) && receive(u"[UD]"_s));
    EXPECT_EQ(takeShown(), QStringList(u"100 0 0 "_s)) << "the station no longer knows it";
}

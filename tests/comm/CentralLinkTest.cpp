/*
 * Runs CentralLink against a station that lives in the same process and is reached through local
 * sockets. Time stands still unless a test steps it, and each tick is called by hand, while the
 * sockets need real events, so the tests alternate between ticking and waiting. A connection takes
 * two steps: a tick asks for a port, and the granted port is stored as a waiting message; a later
 * tick opens the session, which starts with a greeting and then carries what waits. The station
 * records the frames of both sides in its wire list. Program state, packet files and the callbacks
 * of VarnekCom are shared with the link.
 */
#include "comm/CentralLink.h"
#include "comm/VarnekBuff.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/OptionState.h"
#include "core/system/PlantChanges.h"
#include "platform/clock.h"
#include "tests/comm/StationSide.h"
#include "tests/support/LocalFolder.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class CentralLinkTest : public testing::Test {
protected:
    CentralLinkTest() {
        // Frames and messages carry the time, so a frozen clock lets the tests compare whole
        // frames as text.
        clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(8, 0), Qt::UTC));
        program().company.CurrentCompanyId = u"0000000001"_s;
        program().company.CurrentSrvIP = u"127.0.0.1"_s;
        program().company.CurrentSrvPort = station.port();
        program().device.CurrentDeviceId = u"T01"_s;
        program().person.Id = u"ANA"_s;
        modDatabases::CheckOptions(true);
        modDatabases::LoadOptions();
        messageWindow().showNotice = [this](const QString &text, int) { notices += text; };
        messageWindow().showNoticeWithBar = [this](const QString &text) { notices += text; };
        link = std::make_unique<CentralLink>();
    }
    // The callbacks refer to this fixture and are dropped first. Some tests set the program's
    // clock by the station, so it is put back to the computer's time here.
    ~CentralLinkTest() override {
        messageWindow() = {};
        Regional::SetNow(clockwork::localNow());
        clockwork::unfreeze();
        VarnekCom::link = {};
    }

    // Lets events happen until it is so.
    template <typename Condition>
    static bool until(Condition condition) {
        // This timer runs on real time, not on the frozen clock. It also wakes the wait below,
        // which would otherwise sleep for ever when no event comes.
        QTimer patience;
        patience.setSingleShot(true);
        patience.start(20'000);
        while (!condition() && patience.isActive())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        return condition();
    }
    // One tick at the new time. Zero seconds gives a tick without any time passing.
    void tickAfter(int seconds) {
        clockwork::step(seconds * 1000);
        link->tick();
    }
    // Up to the greeting of the session.
    void connectLink() {
        // Messages may be waiting already, so the grant shows as a rise in their number. Callers
        // can count on three seconds passing: from 08:00:00 the session opens at 08:00:03. A
        // failed ASSERT leaves just this helper, and the test goes on.
        const int before = waitingMessages();
        tickAfter(0);
        ASSERT_TRUE(until([&] { return waitingMessages() > before; })) << "no port granted";
        tickAfter(3);
        ASSERT_TRUE(until([&] { return program().link.connected; }));
    }
    // Adds up the messages inside the packets, as one packet can hold several.
    static int waitingMessages() {
        int messages = 0;
        for (const QString &packet : VarnekCom::ListPackets())
            messages += VarnekCom::ReadPacketHeader(packet)->messages;
        return messages;
    }
    // As if it came on the connection; with all that follows from it.
    void receive(const QString &text) {
        // The link may hold the text back until it knows that no more belongs to it. Its timer
        // stops when that is decided, so the test must not look at the results earlier.
        link->sckConnDataWaiting(text);
        const auto *timer = link->findChild<QTimer *>();
        ASSERT_TRUE(until([&] { return !timer->isActive(); }));
    }
    bool hasSent(const QString &frame) { return station.wire.contains(frame); }

    // Members are destroyed in reverse order, so the link goes before the station and the folder
    // that it works with.
    LocalFolder folder;
    StationSide station;
    QStringList notices;
    std::unique_ptr<CentralLink> link;
};

TEST_F(CentralLinkTest, OpensASessionAndExchangesWhatWaits) {
    QStringList handled;
    VarnekCom::link.handleReceived = [&](const VarnekCom::Message &message) {
        handled += message.content;
        return true;
    };
    // The stamp is date and time followed by the milliseconds since midnight: 08:00:03 is 28803
    // seconds, hence 28803000. Its 22 digits are padded on the left to the 30 characters that a
    // frame reserves.
    const QString t1 = u"2024010508000328803000"_s.rightJustified(30);
    connectLink();
    EXPECT_EQ(station.requests, QStringList(u"#P0000000001T01"_s));
    EXPECT_TRUE(until([&] { return station.wire.size() == 2; }));
    // The station's answer repeats the time it was sent and adds its own. Both are equal here
    // because the two sides share the frozen clock.
    EXPECT_EQ(station.wire, QStringList({u"terminal #U0000000001     T01"_s + t1,
                                         u"station #H0000000001 CENTRAL"_s + t1 + t1}));
    station.wire.clear();
    // The first field is 3 and turns up as UpdMax below; the loop adds 54 more fields of zero.
    QString options = u"~3"_s;
    for (int field = 2; field < 56; ++field)
        options += u"~0"_s;
    station.send(u"#I000000000102048"_s + options + u']');
    EXPECT_TRUE(until([&] { return hasSent(u"terminal #I0000000001020481]"_s); }));
    EXPECT_EQ(program().options->UpdMax, 3);

    station.wire.clear();
    station.addMessages(u"T01"_s, {u"20240105080000~[RE]|0|M1~~"_s, u"20240105080001~[AL]|ANA~~"_s});
    tickAfter(3);
    EXPECT_TRUE(until([&] { return hasSent(u"terminal #O000002"_s); }));
    // The terminal asks (#W), announces one message (#S), sends it (#N) and gets its receipt (#O).
    // The station puts its own announcement of two messages into that receipt, and the same steps
    // run the other way without a new question. The message sent first is the stored port grant,
    // without its leading "#F".
    EXPECT_EQ(
        station.wire,
        QStringList({u"terminal #W0000000001     T01"_s, u"station #T0000000001 CENTRAL"_s,
                     u"terminal #S000001"_s, u"station #R000001"_s,
                     u"terminal #N000001~CENTRAL~20240105080000~[SO]|ANA|%1~~"_s.arg(station.grant.mid(2)),
                     u"station #O000001!S000002T01"_s, u"terminal #R000002"_s,
                     u"station #N000002~T01~20240105080000~[RE]|0|M1~~20240105080001~[AL]|ANA~~"_s,
                     u"terminal #O000002"_s}));
    EXPECT_EQ(handled, QStringList({u"[RE]|0|M1"_s, u"[AL]|ANA"_s}));
    EXPECT_TRUE(VarnekCom::ListPackets().isEmpty());
    tickAfter(3);
    EXPECT_FALSE(program().link.packetsWaiting);
    // The time of connecting, although the clock has moved on to 08:00:09.
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"CommPortOpenedLast"_s), u"20240105080003"_s);
}

TEST_F(CentralLinkTest, TakesOnlyAPortThatExists) {
    // None of these may become a port or a notice: too many digits even though the value would be
    // 4001, no digits, zero, a letter, a number above 65535, a sign, and a missing "#F".
    for (const QString &reply : {u"#F"_s + QString(1000, u'0') + u"4001"_s, u"#F"_s, u"#F0"_s, u"#F12a"_s,
                                 u"#F65536"_s, u"#F+12"_s, u"4001"_s}) {
        receive(reply);
        EXPECT_EQ(waitingMessages(), 0) << reply.toStdString();
    }
    EXPECT_TRUE(notices.isEmpty());
    receive(u"#L"_s);
    EXPECT_EQ(notices.size(), 1);
    // A reply with a name does not reach the handler at once. It goes into the buffer, which is
    // emptied further down.
    VarnekBuff::PrepareBuffer();
    receive(u"#NHALL"_s);
    QStringList handled;
    VarnekCom::link.handleReceived = [&](const VarnekCom::Message &message) {
        handled << message.content;
        return true;
    };
    VarnekBuff::ProcessBuffer();
    EXPECT_EQ(handled, QStringList(u"[UD]|HALL"_s)) << "the terminal has another name";
    // The reply comes in two pieces. The first is handed over without waiting, since receive would
    // wait until "#F40" was taken for a complete reply with port 40.
    link->sckConnDataWaiting(u"#F40"_s);
    receive(u"01"_s);
    ASSERT_EQ(waitingMessages(), 1);
    const auto packet = VarnekCom::ReadPacketMessages(VarnekCom::ListPackets().first(), 9, 2048);
    EXPECT_EQ(packet->messages, u"20240105080000~[SO]|ANA|4001~~"_s);
}

// Another terminal's name is chosen, for instance.
TEST_F(CentralLinkTest, IsOpenedAnewWhileAMessageWaitsForAnAnswer) {
    int questions = 0;
    VarnekCom::link.handleReceived = [&](const VarnekCom::Message &) {
        if (++questions == 1) {
            // Opens the link anew from inside the handler, so the running session ends before the
            // message has its receipt. The nested wait lets the second request for a port go out
            // meanwhile.
            link->PortCommOpen();
            EXPECT_TRUE(until([&] { return station.requests.size() == 2; }));
        }
        return true;
    };
    connectLink();
    station.addMessages(u"T01"_s, {u"20240105080000~[RE]|0|M1~~"_s});
    tickAfter(3);
    // The first grant has already been delivered, so the one waiting message is the new grant.
    ASSERT_TRUE(until([&] { return questions == 1 && waitingMessages() == 1; }));
    EXPECT_FALSE(program().link.connected);
    tickAfter(3);
    ASSERT_TRUE(until([&] { return program().link.connected; }));
    tickAfter(3);
    EXPECT_TRUE(until([&] { return questions == 2; })) << "it had no receipt";
}

TEST_F(CentralLinkTest, NoticesASilentStationAndComesBack) {
    connectLink();
    tickAfter(3); // what was stored before goes first
    ASSERT_TRUE(until([&] { return hasSent(u"station #O000001"_s) && !link->Comm.IntCommState(); }));
    tickAfter(3);
    EXPECT_TRUE(VarnekCom::SendToCentral(u"1"_s, u"[OS]|M1|confirmed"_s));
    EXPECT_TRUE(until([&] { return !station.wire.filter(u"station #K"_s).isEmpty(); }));
    // Swallows the bytes in both directions while the socket stays open, which is how a dead line
    // looks from the terminal.
    station.disturb = [](QByteArray &bytes, StationSide::Direction) { bytes.clear(); };
    EXPECT_TRUE(VarnekCom::SendToCentral(u"2"_s, u"[OS]|M1|0"_s)) << "the line is dead, but nobody knows yet";
    EXPECT_EQ(waitingMessages(), 0);
    station.endSession();
    // Waits until the direct way refuses. From then on messages are stored, although the link
    // still counts as connected.
    ASSERT_TRUE(until([&] { return !VarnekCom::link.sendDirect(u"x"_s, {}); }));
    station.disturb = {};
    EXPECT_TRUE(VarnekCom::SendToCentral(u"1"_s, u"[OS]|M1|1"_s));
    EXPECT_TRUE(program().link.connected) << "it may only have started anew";
    EXPECT_FALSE(program().link.isHeard);
    int seconds = 0;
    // Silence is noticed in steps of 15 seconds: two signs of presence, then the connection is
    // given up, so 45 seconds is the limit. The bound of 100 ends the loop if that does not
    // happen.
    for (; program().link.connected && seconds < 100; seconds += 3)
        tickAfter(3);
    EXPECT_LE(seconds, 45);
    EXPECT_EQ(program().link.lostAt, Regional::SafeNow());

    VarnecPDB::Watch machines({u"Mach"_s});
    // Asked once for its side effect, so that a change reported later must come from the new
    // connection.
    machines.haveChanged();
    int missed = 0;
    const QObject listener;
    QObject::connect(&plantChanges(), &PlantChanges::missed, &listener, [&missed] { ++missed; });
    connectLink();
    EXPECT_TRUE(VarnekCom::SendToCentral(u"1"_s, u"[OS]|M1|2"_s));
    tickAfter(3);
    // Two port grants and the messages 0, 1 and 2. The confirmed one went directly and must not be
    // stored and sent a second time.
    EXPECT_TRUE(until([&] { return station.received().size() == 5; }));
    EXPECT_TRUE(machines.haveChanged()) << "meanwhile nobody told of changes";
    EXPECT_EQ(missed, 1);
    const QString received = station.received().join(u' ');
    EXPECT_LT(received.indexOf(u"[OS]|M1|0"_s), received.indexOf(u"[OS]|M1|1"_s))
        << "a link that is closed or dead stores what was meant to go at once";
    EXPECT_LT(received.indexOf(u"[OS]|M1|1"_s), received.indexOf(u"[OS]|M1|2"_s))
        << "nothing overtakes it, or the machine would end as it was";
    EXPECT_FALSE(received.contains(u"confirmed"_s));
}

TEST_F(CentralLinkTest, SendsLongAnswersAtOnce) {
    connectLink();
    const QString sums = u"[ST]|"_s + QString(10'000, u'1');
    EXPECT_TRUE(VarnekCom::SendDirectMessage(u"1"_s, u"CENTRAL"_s, sums));
    EXPECT_TRUE(until([&] { return station.wire.join(u' ').contains(sums); }));
    // The text alone fills the longest frame, so nothing is left for the head and the call has to
    // fail.
    EXPECT_FALSE(VarnekCom::SendDirectMessage(u"1"_s, u"CENTRAL"_s, QString(CommPort::LongestFrame, u'1')));
}

TEST_F(CentralLinkTest, TellsWhenTheStationRefusesTheOnlyCopy) {
    program().device.KI = true;
    connectLink();
    station.disturb = [](QByteArray &bytes, StationSide::Direction direction) {
        if (direction == StationSide::ToStation && bytes.startsWith("#N"))
            bytes = "#N000001~1~one~field~too~many~";
    };
    const int waiting = waitingMessages();
    for (int tick = 0; tick < 9 && notices.isEmpty(); ++tick) {
        tickAfter(3);
        // Lets the exchange of this tick finish before the next one. The result does not matter,
        // because the loop ends with the notice.
        until([&] { return link->Comm.IntCommState() == CommPort::Idle; });
    }
    EXPECT_EQ(notices.size(), 1);
    // The refused message is still there, as no other copy of it exists.
    EXPECT_EQ(waitingMessages(), waiting);
    station.disturb = {};
    station.endSession();
    // The session has ended at the station, but the terminal needs its time of silence to find
    // out; 30 ticks are 90 seconds.
    for (int tick = 0; tick < 30 && program().link.connected; ++tick)
        tickAfter(3);
    connectLink();
    tickAfter(3);
    EXPECT_TRUE(until([&] { return waitingMessages() == 0; })) << "it is tried again with the next link";
}

// Somebody else looks into the packet just when it should leave.
TEST_F(CentralLinkTest, ComesBackToAPacketThatCouldNotBeRead) {
    connectLink();
    tickAfter(3);
    {
        // Holds the packet file open and claimed until the block ends. The link cannot read it, so
        // it breaks the exchange off with #A, and the next tick after the block succeeds.
        RecordFile other;
        ASSERT_TRUE(
            VarnecPDB::OpenPdbTable(other, VarnekCom::ListPackets().first(), false, RecordFile::ReadWrite) &&
            other.claim() && other.begin() && other.commit());
        EXPECT_TRUE(until([&] { return hasSent(u"terminal #A0000000001     T01"_s); }));
    }
    tickAfter(3);
    EXPECT_TRUE(until([&] { return station.received().size() == 1; }));
}

TEST_F(CentralLinkTest, ClosesALinkOnDemandWhenNothingHappens) {
    // With this setting a tick alone does not ask for a port, however much time has passed. It
    // takes a call to PortCommOpen or a waiting message.
    program().options->CommType = 1;
    tickAfter(100);
    EXPECT_TRUE(station.requests.isEmpty());
    link->PortCommOpen();
    link->PortCommOpen(); // does not disturb the first one
    connectLink();
    EXPECT_EQ(station.requests.size(), 1);
    tickAfter(3);
    ASSERT_TRUE(until([&] { return station.received().size() == 1 && VarnekCom::ListPackets().isEmpty(); }));
    // Three quiet ticks, nine seconds, leave the link open; the fourth closes it.
    tickAfter(3);
    tickAfter(3);
    tickAfter(3);
    EXPECT_TRUE(program().link.connected);
    tickAfter(3);
    EXPECT_FALSE(program().link.connected);

    // It comes back when there is something to send.
    tickAfter(100);
    tickAfter(100);
    EXPECT_EQ(station.requests.size(), 1);
    // This message is already counted when connectLink starts, so the helper still waits for the
    // grant that comes on top of it.
    ASSERT_TRUE(VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[SR]"_s, {}));
    connectLink();
    EXPECT_EQ(station.requests.size(), 2);
}

TEST_F(CentralLinkTest, AsksForWhatADamagedCopyHasLost) {
    program().device.KI = true;
    // Overwrites the local copy with rubbish if asked to, applies a change so that the damage is
    // found, and ticks. The result is the number of all requests waiting so far: no session is
    // opened here, so they pile up. Each asks for the last day, from 20240104080000 to the frozen
    // 20240105080000.
    const auto requestsAfterDamage = [this](bool damaged) {
        if (damaged) {
            QFile copy(VarnecPDB::PdbPath(u"Unit"_s));
            EXPECT_TRUE(copy.open(QIODevice::WriteOnly) && copy.write(QByteArray(5000, 'x')) > 0);
            copy.close();
            EXPECT_EQ(VarnecPDB::ApplyChange(u"Unit\tIU\tm|1\t"_s, false), VarnecPDB::Applied);
        }
        tickAfter(0);
        QString waiting;
        for (const QString &packet : VarnekCom::ListPackets())
            waiting += VarnekCom::ReadPacketMessages(packet, 9, 9999)->messages;
        return waiting.count(u"~[UM]|20240104080000|20240105080000|ANA|"_s);
    };
    EXPECT_EQ(requestsAfterDamage(false), 0);
    EXPECT_EQ(requestsAfterDamage(true), 1);
    EXPECT_EQ(requestsAfterDamage(true), 1) << "the first one is not answered yet";
    // As if the first request had been answered. The damage found in the meantime was remembered,
    // so the second request goes out without any new damage.
    program().link.FullUpdateRequested = false;
    EXPECT_EQ(requestsAfterDamage(false), 2);

    program().link.FullUpdateRequested = false;
    // The tilde separates the fields of a message. The request cannot be stored, but it must stay
    // due and goes out once the name is valid.
    program().person.Id = u"~"_s; // no message can carry it
    EXPECT_EQ(requestsAfterDamage(true), 2);
    program().person.Id = u"ANA"_s;
    EXPECT_EQ(requestsAfterDamage(false), 3) << "sent as soon as it can be";
}

// A connection that takes long must not be given up at every tick, nor tried for ever.
TEST_F(CentralLinkTest, GivesASessionTimeToConnect) {
    // The first socket takes the place in the queue and is not accepted, so a second one neither
    // connects nor fails.
    QTcpServer busy; // its queue is full: further connections get no answer
    busy.setListenBacklogSize(0);
    busy.listen(QHostAddress::LocalHost);
    busy.pauseAccepting();
    QTcpSocket first;
    first.connectToHost(QHostAddress::LocalHost, busy.serverPort());
    ASSERT_TRUE(first.waitForConnected());

    station.grant = u"#F%1"_s.arg(busy.serverPort());
    tickAfter(0);
    ASSERT_TRUE(until([&] { return waitingMessages() == 1; }));
    // Six ticks, 18 seconds. The attempt starts with the first of them and is 15 seconds old at
    // the end, so the call to PortCommOpen must leave it alone. At the next tick it is given up
    // and a new port is requested.
    for (int seconds = 0; seconds <= 15; seconds += 3)
        tickAfter(3);
    link->PortCommOpen();
    EXPECT_EQ(station.requests.size(), 1);
    tickAfter(3);
    EXPECT_TRUE(until([&] { return station.requests.size() == 2; }));
    EXPECT_FALSE(program().link.connected);
}

TEST_F(CentralLinkTest, SetsTheClockByTheStation) {
    QStringList boxes;
    // Collects the texts and answers at once, as a real box would stop the test.
    VarnekLan::messageBox = [&](const QString &text, int) {
        boxes += text;
        return int(VarnekLan::Ok);
    };
    const auto answer = [](const QString &sent, const QString &answered) {
        return u"#H0000000001 CENTRAL"_s + sent.rightJustified(30) + answered.rightJustified(30);
    };
    // The question bears 23:59:59 and the answer comes at 00:00:01.5 on the next day. The
    // milliseconds since midnight start again in between, so the time taken is 2.5 seconds only if
    // the change of day is counted in.
    clockwork::freezeAt(QDateTime(QDate(2024, 1, 6), QTime(0, 0, 1, 500), Qt::UTC));
    program().device.KI = true;
    station.disturb = [](QByteArray &bytes, StationSide::Direction direction) {
        if (direction == StationSide::ToTerminal && bytes.contains("20240106"))
            bytes.clear(); // its own answer
    };
    connectLink();
    int hidden = 0;
    messageWindow().hide = [&] { ++hidden; };
    receive(answer(u"2024010523595986399000"_s, u"2024010510000036000000"_s));
    EXPECT_EQ(hidden, 1);
    EXPECT_EQ(Regional::SafeNow(), QDateTime(QDate(2024, 1, 5), QTime(10, 0, 5), Qt::UTC));
    EXPECT_FALSE(link->Comm.BolAddTime);
    EXPECT_EQ(notices.size(), 1) << "while the clock is set";
    receive(answer(u"2024010523595986399000"_s, u"2024010511000039600000"_s));
    EXPECT_EQ(Regional::SafeNow().time(), QTime(10, 0, 5)) << "only once";

    // One answer is no time at all, the other lies 23 years back. Both bring up a box and leave
    // the clock as it was. A correction is made once for each request, so it has to be asked for
    // anew each time.
    for (const QString &wrong : {u"yesterday"_s, u"2001010511000039600000"_s}) {
        link->correctClockSoon();
        receive(answer(u"2024010523595986399000"_s, wrong));
        EXPECT_TRUE(until([&] { return !boxes.isEmpty(); })) << wrong.toStdString();
        boxes.clear();
    }
    station.wire.clear();
    link->correctClockSoon();
    EXPECT_TRUE(until([&] { return !station.wire.filter(u"terminal #U"_s).isEmpty(); }))
        << "the notice stays until the answer";
    // An answer without times is passed over: no box and no change of the clock.
    receive(u"#H0000000001 CENTRAL"_s);
    EXPECT_EQ(Regional::SafeNow().time(), QTime(10, 0, 5));
    EXPECT_TRUE(boxes.isEmpty());

    clockwork::freezeAt(QDateTime(QDate(2051, 1, 1), QTime(0, 0, 0, 500), Qt::UTC));
    tickAfter(0);
    EXPECT_EQ(Regional::SafeNow(), QDateTime(QDate(2024, 1, 5), QTime(10, 0, 5), Qt::UTC))
        << "whoever sets the computer's clock does not move this one";
    EXPECT_TRUE(link->Comm.BolAddTime) << "and it is compared again";
    // Set back by half a second between question and answer.
    receive(answer(u"20510101000001000"_s, u"2024010511000039600000"_s));
    EXPECT_EQ(Regional::SafeNow(), QDateTime(QDate(2024, 1, 5), QTime(11, 0), Qt::UTC));
    // Summer time begins at the station, and this computer has another zone.
    tickAfter(300);
    // An hour and five minutes have passed at the station but five minutes here, and the station's
    // 12:05 is taken as it is.
    receive(answer(u"20510101000500500300500"_s, u"2024010512050043500000"_s));
    EXPECT_EQ(Regional::SafeNow().time(), QTime(12, 5));
    VarnekLan::messageBox = {};
}

/*
 * Checks the protocol of CommPort with plain strings instead of a connection. Each Station is a
 * port on top of a queue in memory, and the answer of one side is handed to the other until nobody
 * answers. An exchange runs as question #W, reply #T, announcement #S, consent #R, data #N and
 * receipt #O, with #E for a refusal and #A for breaking off. Tests either play it through between
 * two stations or feed single frames to one of them. The last part cuts frames at each position,
 * to show that FrameCutter puts them together and that a broken connection loses no message.
 */
#include "comm/CommPort.h"
#include "comm/FrameCutter.h"
#include "comm/VarnekBuff.h"
#include "core/system/ProgramState.h"
#include "platform/clock.h"
#include "tests/comm/MemoryQueue.h"
#include "tests/support/LocalFolder.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Frames hold the company in ten characters and the device name right-aligned in eight, without
// separators, so this name must have exactly ten.
const QString Company = u"COMPANY001"_s;

struct Station {
    // The port owns the queue; the plain pointer is kept so that tests can look inside. It has to
    // be declared before the port, because the port is built from it.
    explicit Station(const QString &name) : queue(new MemoryQueue), port(std::unique_ptr<CommQueue>(queue)) {
        port.StrDeviceName = name;
    }
    void addPacket(const QString &name, const QString &destinations, const QStringList &messages,
                   const QString &peer) {
        // The queue gets the content and the port just the name, as it reads the packet later
        // through the queue. The last peer given is the one that the port looks for.
        queue->packets[name] = {destinations, messages};
        port.AddToPacketsToSend(name);
        port.StrDevToFind = peer;
    }
    // What it answers; empty when it has nothing to send.
    QString answer(const QString &frame) { return port.Process(frame) > 0 ? port.StrOut() : QString(); }

    MemoryQueue *queue;
    CommPort port;
};

} // namespace

class CommPortTest : public testing::Test {
protected:
    CommPortTest() {
        resetProgram();
        program().company.CurrentCompanyId = Company;
    }
    ~CommPortTest() override {
        clockwork::unfreeze();
        resetProgram();
    }

    // Hands frames back and forth, from the terminal's question on, until nobody answers.
    void exchange() {
        terminal.port.SendWho(true);
        QString frame = terminal.port.StrOut();
        // The sides take turns, since each frame is answered by the one that did not send it. An
        // empty answer ends the exchange.
        for (Station *to = &central; !frame.isEmpty(); to = to == &central ? &terminal : &central) {
            wire.append(frame);
            frame = to->answer(frame);
        }
    }

    Station terminal{u"PC1"_s};
    Station central{u"CENTRAL"_s};
    QStringList wire;
};

TEST_F(CommPortTest, SendsOneMessage) {
    // A message is time, content and change, each closed by a tilde. The change is empty here,
    // hence the two at the end.
    terminal.addPacket(u"A"_s, u"CENTRAL"_s, {u"20240105080000~[SC]|ana~~"_s}, u"CENTRAL"_s);
    exchange();
    EXPECT_EQ(wire,
              QStringList({u"#WCOMPANY001     PC1"_s, u"#TCOMPANY001 CENTRAL"_s, u"#S000001"_s, u"#R000001"_s,
                           u"#N000001~CENTRAL~20240105080000~[SC]|ana~~"_s, u"#O000001"_s}));
    EXPECT_EQ(central.queue->received, QStringList(u"20240105080000/PC1/[SC]|ana/"_s));
    EXPECT_TRUE(terminal.queue->packets.isEmpty());
    EXPECT_EQ(terminal.port.IntCommState(), 0);
    EXPECT_EQ(central.port.IntCommState(), 0);
}

TEST_F(CommPortTest, CarriesThePacketFilesOfATerminal) {
    const LocalFolder folder;
    program().company.CurrentCompanyId = Company;
    program().device.CurrentDeviceId = u"PC1"_s;
    ASSERT_TRUE(VarnekCom::SendMessage(u"20240105080000"_s, u"CENTRAL"_s, u"[SC]|ana"_s, {}));
    QStringList handled;
    VarnekCom::link.handleReceived = [&handled](const VarnekCom::Message &message) {
        handled += message.content;
        return true;
    };

    CommPort port;
    port.StrDeviceName = u"PC1"_s;
    port.StrDevToFind = u"CENTRAL"_s;
    for (const QString &packet : VarnekBuff::CollectOutgoing())
        port.AddToPacketsToSend(packet);
    port.SendWho(true);
    // The frames of the station are written by hand from here on, so the packet files of a
    // terminal are tested alone.
    port.Process(u"#TCOMPANY001 CENTRAL"_s);
    port.Process(u"#R000001"_s);
    EXPECT_EQ(port.StrOut(), u"#N000001~CENTRAL~20240105080000~[SC]|ana~~"_s);
    // The receipt empties the packet, and the announcement behind the exclamation mark makes the
    // port ready to receive without a new question.
    EXPECT_EQ(port.Process(u"#O000001!S000001PC1"_s), CommPort::Ready);
    EXPECT_TRUE(VarnekCom::ListPackets().isEmpty());

    const QString content = u"[ME]|"_s + QString(1900, u'x');
    EXPECT_EQ(port.Process(u"#N000001~PC1~1~"_s + content + u"~~"_s), CommPort::AllTaken);
    EXPECT_EQ(port.StrOut(), u"#O000001"_s);
    EXPECT_EQ(handled, QStringList(content));
    // The handler refers to a local list and must not outlive it.
    VarnekCom::link = {};
}

TEST_F(CommPortTest, TurnsRoundWhenTheReceiverHasMessagesToo) {
    terminal.addPacket(u"A"_s, u"CENTRAL"_s, {u"1~a~~"_s}, u"CENTRAL"_s);
    central.addPacket(u"B"_s, u"PC1"_s, {u"2~b~x~"_s, u"3~[??]~~"_s, u"4~d~~"_s}, u"PC1"_s);
    exchange();
    // The receipt for one message and the announcement of three for PC1 share a frame. After it
    // the roles are swapped.
    EXPECT_EQ(wire.mid(5), QStringList({u"#O000001!S000003PC1"_s, u"#R000003"_s,
                                        u"#N000003~PC1~2~b~x~3~[??]~~4~d~~"_s, u"#O000003"_s}));
    EXPECT_EQ(terminal.queue->received,
              QStringList({u"2/CENTRAL/b/x"_s, u"3/CENTRAL/[??]/"_s, u"4/CENTRAL/d/"_s}))
        << "one that fails does not keep the next from coming";
    EXPECT_TRUE(central.queue->packets.isEmpty());
}

TEST_F(CommPortTest, FillsFramesWithinOnePacketAndLetsLongMessagesGoAlone) {
    // With 2048 characters of content this message is longer than a usual frame. It must still be
    // sent, in a frame of its own.
    const QString longOne = u"2~"_s + QString(2048, u'x') + u"~~"_s;
    terminal.addPacket(u"A"_s, u"CENTRAL"_s, {u"1~a~~"_s, longOne, u"3~c~~"_s, u"4~d~~"_s}, u"CENTRAL"_s);
    terminal.addPacket(u"B"_s, u"1"_s, {u"5~e~~"_s}, u"CENTRAL"_s);
    terminal.addPacket(u"Locked"_s, u"PC2"_s, {u"6~f~~"_s}, u"CENTRAL"_s);
    terminal.queue->packets[u"Locked"_s].canOpen = false;
    exchange();
    // The number in #N counts the messages sent so far, including those in the frame: 1, then 2
    // for the long one, 4 after two short ones together, and 5. The last goes separately because
    // it comes from another packet with another destination.
    EXPECT_EQ(wire.filter(u"#N"_s),
              QStringList({u"#N000001~CENTRAL~1~a~~"_s, u"#N000002~CENTRAL~"_s + longOne,
                           u"#N000004~CENTRAL~3~c~~4~d~~"_s, u"#N000005~1~5~e~~"_s}));
    EXPECT_EQ(wire.last(), u"#ACOMPANY001     PC1"_s) << "one packet could not be opened";
    EXPECT_EQ(terminal.queue->packets.keys(), QStringList(u"Locked"_s));
    EXPECT_EQ(central.port.IntCommState(), 0);
}

TEST_F(CommPortTest, SendsARefusedFrameAgainAndGivesUpAfterTheThirdTime) {
    // The first two messages have 2044 characters each and do not fit together, which gives three
    // frames to refuse one by one.
    terminal.addPacket(
        u"A"_s, u"CENTRAL"_s,
        {u"1~"_s + QString(2040, u'a') + u"~~"_s, u"2~"_s + QString(2040, u'b') + u"~~"_s, u"3~c~~"_s},
        u"CENTRAL"_s);
    terminal.port.SendWho(true);
    terminal.answer(u"#TCOMPANY001 CENTRAL"_s);
    const QString first = terminal.answer(u"#R000003"_s);
    const QString refusal = u"#ECOMPANY001000000"_s;
    // The frame is sent again unchanged after the first and the second refusal. A receipt with
    // another number than that of the frame is passed over and does not move the exchange on.
    EXPECT_EQ(terminal.answer(refusal), first);
    EXPECT_EQ(terminal.answer(refusal), first);
    EXPECT_EQ(terminal.answer(u"#O000007"_s), QString()) << "no acknowledgement of this frame";
    const QString second = terminal.answer(u"#O000001"_s);
    EXPECT_TRUE(second.startsWith(u"#N000002~"_s));

    EXPECT_EQ(terminal.answer(refusal), second) << "refusals count anew for each frame";
    EXPECT_EQ(terminal.answer(refusal), second);
    // The third refusal drops the message, and the next one follows under its own number, 3, so
    // the count includes the one that was given up.
    EXPECT_EQ(terminal.answer(refusal), u"#N000003~CENTRAL~3~c~~"_s);
}

TEST_F(CommPortTest, KeepsWhatHasNoOtherWay) {
    int told = 0;
    QObject::connect(&terminal.port, &CommPort::messagesRefused, [&told] { ++told; });
    // With this set, the third refusal breaks the exchange off instead of dropping the message.
    // The packet stays in the queue, and the signal is sent once, not for each refusal.
    terminal.queue->keepsRefused = true;
    terminal.addPacket(u"A"_s, u"1"_s, {u"1~a~~"_s}, u"CENTRAL"_s);
    terminal.port.SendWho(true);
    terminal.answer(u"#TCOMPANY001 CENTRAL"_s);
    const QString frame = terminal.answer(u"#R000001"_s);
    const QString refusal = u"#ECOMPANY001000000"_s;
    EXPECT_EQ(terminal.answer(refusal), frame);
    EXPECT_EQ(terminal.answer(refusal), frame);
    EXPECT_EQ(terminal.answer(refusal), u"#ACOMPANY001     PC1"_s);
    EXPECT_EQ(terminal.queue->packets.keys(), QStringList(u"A"_s));
    EXPECT_EQ(told, 1);
}

TEST_F(CommPortTest, KeepsThePacketThatItCannotShorten) {
    terminal.addPacket(u"A"_s, u"CENTRAL"_s, {u"1~a~~"_s}, u"CENTRAL"_s);
    terminal.port.SendWho(true);
    terminal.answer(u"#TCOMPANY001 CENTRAL"_s);
    terminal.answer(u"#R000001"_s);
    // The message has arrived, but it can no longer be taken out of its packet. The port breaks
    // off and releases the packet with the message still in it, so it may be sent twice but is not
    // lost.
    terminal.queue->packets[u"A"_s].canOpen = false;
    EXPECT_EQ(terminal.answer(u"#O000001"_s), u"#ACOMPANY001     PC1"_s);
    EXPECT_TRUE(terminal.queue->packets[u"A"_s].isReleased);
    EXPECT_EQ(terminal.queue->packets[u"A"_s].messages.size(), 1);
}

TEST_F(CommPortTest, RefusesDataThatDoesNotFitItsCount) {
    central.answer(u"#WCOMPANY001     PC1"_s);
    central.answer(u"#S000009"_s);
    EXPECT_EQ(central.answer(u"#N000003~CENTRAL~1~a~~2~b~~3~c~~"_s), u"#O000003"_s);
    // Three messages have been taken. Number 5 promises two more and brings one; the next lacks
    // its last tilde; then come an empty frame, a number below the count, and one that is not a
    // number. Each refusal names 3 as the last good count, and none of these frames may change it.
    for (const QString &bad : {u"#N000005~CENTRAL~4~d~~"_s, u"#N000004~CENTRAL~4~d~"_s, u"#N"_s,
                               u"#N000002~CENTRAL~"_s, u"#Nxxxxxx~CENTRAL~4~d~~"_s})
        EXPECT_EQ(central.answer(bad), u"#ECOMPANY001000003"_s) << bad.toStdString();
    EXPECT_EQ(central.answer(u"#N000005~CENTRAL~4~d~~5~e~~"_s), u"#O000005"_s);
    EXPECT_EQ(central.queue->received.size(), 5);
    // Five of the nine messages announced with #S.
    EXPECT_FLOAT_EQ(central.port.SngProgress(), 5.f / 9);
}

TEST_F(CommPortTest, IgnoresWhatIsNotForItNow) {
    // The terminal is idle, so replies, receipts and data do not fit its state. Others fail for
    // another company, a name of the wrong width or an unknown kind.
    for (const QString &frame : {u"#TCOMPANY001 CENTRAL"_s, u"#S000001"_s, u"#R000000"_s, u"#O000000"_s,
                                 u"#N000001~1~1~a~~"_s, u"#ECOMPANY001000000"_s, u"#UCOMPANY002     PC1"_s,
                                 u"#WCOMPANY00      PC1"_s, u"#X"_s, u"#"_s, u""_s, u"garbage"_s})
        EXPECT_EQ(terminal.port.Process(frame), 0) << frame.toStdString();
    terminal.port.StrDevToFind = u"CENTRAL"_s;
    terminal.port.SendWho(true);
    // The reply comes from a device that was not asked for, so the port keeps waiting in state 1
    // for the right one.
    EXPECT_EQ(terminal.port.Process(u"#TCOMPANY001     PC2"_s), 0);
    EXPECT_EQ(terminal.port.IntCommState(), 1);
    // The right device replies, but no packet was added. The port must end the exchange with #A,
    // or the other side would wait for an announcement.
    EXPECT_EQ(terminal.answer(u"#TCOMPANY001 CENTRAL"_s), u"#ACOMPANY001     PC1"_s)
        << "nothing to send after all";
    EXPECT_EQ(terminal.port.IntCommState(), 0);
}

TEST_F(CommPortTest, HandlesFramesOutsideExchanges) {
    clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(8, 0, 1, 5), Qt::UTC));
    QStringList events;
    QObject::connect(&terminal.port, &CommPort::RecDirect, [&](const VarnekCom::Message &message) {
        events += message.id + u'/' + message.content + u'/' + message.change;
    });
    QObject::connect(&terminal.port, &CommPort::optionsReceived,
                     [&](const QString &options) { events += options; });
    QObject::connect(&terminal.port, &CommPort::AckAnswReq,
                     [&](qint64 number) { events += QString::number(number); });

    central.port.SendDirect(u"7~PC2~PC1~[RE]|0|M1~change"_s);
    terminal.port.Process(central.port.StrOut());
    // One field fewer than in the direct message above, so no event may come of it.
    terminal.port.Process(u"#DCOMPANY0017~PC2~PC1~four]"_s);
    // Behind the company come five digits for the length of a bunch, here 01024, and then the
    // options up to the closing bracket. The signal passes on just the options.
    terminal.port.Process(u"#ICOMPANY00101024~1~480]"_s);
    EXPECT_EQ(terminal.port.LngMsgBunch, 1024);
    // The returned number travels to the other side and back, so the caller can tell which
    // question has been answered.
    const qint64 asked = terminal.port.SendReqAck();
    terminal.answer(central.answer(terminal.port.StrOut()));
    EXPECT_EQ(events, QStringList({u"7/[RE]|0|M1/change"_s, u"~1~480"_s, QString::number(asked)}));

    // The clock stands at 08:00:01.005, which is 28801005 milliseconds after midnight.
    const QString time = u"2024010508000128801005"_s.rightJustified(30);
    EXPECT_EQ(terminal.answer(u"#UCOMPANY001 CENTRAL"_s), u"#HCOMPANY001     PC1"_s);
    central.port.BolAddTime = true;
    central.port.SendWho(false);
    EXPECT_EQ(central.port.StrOut(), u"#UCOMPANY001 CENTRAL"_s + time);
    EXPECT_EQ(terminal.answer(central.port.StrOut()), u"#HCOMPANY001     PC1"_s + time + time);
    EXPECT_EQ(terminal.port.StrCommDevice(), u"CENTRAL"_s);

    // Nine characters do not fit the eight of the name field, so no frame is made at all.
    terminal.port.StrDeviceName = u"NINECHARS"_s;
    terminal.port.SendWho(true);
    EXPECT_EQ(terminal.port.StrOut(), QString());
}

TEST_F(CommPortTest, WatchesOverSilenceAndStandstill) {
    clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(8, 0), Qt::UTC));
    Station watched(u"PC1"_s);
    CommPort &port = watched.port;
    // Moves the clock first and then asks the port what is due, so the seconds count from the call
    // before.
    const auto after = [&port](int seconds, bool hasPackets) {
        clockwork::step(seconds * 1000);
        return port.CommManage(hasPackets);
    };
    // Nothing is due at 14 seconds of silence; at 15 the port should show its presence, and again
    // after 15 more. The third time the connection counts as dead.
    EXPECT_EQ(after(14, false), 0);
    EXPECT_EQ(after(1, false), CommPort::ShowPresence);
    EXPECT_EQ(after(14, false), 0);
    EXPECT_EQ(after(1, false), CommPort::ShowPresence);
    EXPECT_EQ(after(15, false), CommPort::ConnectionDead);

    port.IntCommTried = 0; // something arrived
    EXPECT_EQ(after(0, true), CommPort::AskToSend);
    port.SendWho(true);
    // The question has had no answer for 15 seconds, so it is due again.
    EXPECT_EQ(after(15, true), CommPort::AskToSend);

    watched.addPacket(u"A"_s, u"CENTRAL"_s, {u"1~a~~"_s}, u"CENTRAL"_s);
    watched.answer(u"#TCOMPANY001 CENTRAL"_s);
    // The reply handled just before counts as progress, and the time starts anew with this call,
    // however late it comes. Standstill is reported 15 seconds after it.
    EXPECT_EQ(after(100, true), 0) << "a step was made";
    EXPECT_EQ(after(14, true), 0);
    EXPECT_EQ(after(1, true), CommPort::ExchangeStalled);
    // Giving up an exchange must free the packet, or nobody could send it with the next
    // connection.
    port.Reset();
    EXPECT_TRUE(watched.queue->packets[u"A"_s].isReleased);

    // With one try allowed, a single question left without an answer for 15 seconds is enough to
    // call the connection dead.
    port.IntMaxWait = 1;
    EXPECT_EQ(after(0, true), CommPort::AskToSend);
    EXPECT_EQ(after(1, true), 0) << "the answer is on its way";
    EXPECT_EQ(after(14, true), CommPort::ConnectionDead);
}

TEST_F(CommPortTest, CutsAnExchangeAtEveryByte) {
    const QString time = u"2024010508000128801005"_s.rightJustified(30);
    const QStringList frames = {u"#UCOMPANY001     PC1"_s + time,
                                u"#HCOMPANY001 CENTRAL"_s + time + time,
                                u"#ICOMPANY00102048~1~480~]"_s,
                                u"#DCOMPANY0011~PC2~PC1~[RE]|0|M1~Subs\tUO\tCondition=[SECS]>600\tId=1]"_s,
                                u"#WCOMPANY001     PC1"_s + time,
                                u"#TCOMPANY001 CENTRAL"_s,
                                u"#S000002"_s,
                                u"#N000002~PC1~1~[AL]|ana~~2~b~c~"_s,
                                u"#O000002!S000001CENTRAL"_s,
                                u"#ECOMPANY001000002"_s,
                                u"#KCOMPANY0010000000007]"_s,
                                u"#ACOMPANY001 CENTRAL"_s};
    for (const QString &frame : frames) {
        // Each frame is split once at each inner position. The first part must give nothing and
        // set a time to wait, and both parts together must give the frame unchanged.
        for (qsizetype cut = 1; cut < frame.size(); ++cut) {
            FrameCutter cutter(central.port);
            QStringList whole = cutter.add(frame.first(cut));
            EXPECT_TRUE(whole.isEmpty()) << frame.toStdString() << " cut after " << cut;
            EXPECT_GT(cutter.millisecondsToWait(), 0);
            whole += cutter.add(frame.mid(cut));
            // Some frames could still go on: "#O000002" may be followed by an announcement, and a
            // greeting by a time. The cutter holds these back until the wait is over, which flush
            // stands for.
            if (whole.isEmpty())
                whole = cutter.flush();
            EXPECT_EQ(whole, QStringList(frame)) << frame.toStdString() << " cut after " << cut;
            EXPECT_EQ(cutter.millisecondsToWait(), 0);
        }
    }
    FrameCutter cutter(central.port);
    // What comes before the first # is skipped. The last frame is given twice but comes out once:
    // the second copy is still held back, as nothing follows it.
    EXPECT_EQ(cutter.add(u"x\n"_s + frames.join(QString()) + frames.last()), frames);
    EXPECT_EQ(cutter.add(u"#N000009~"_s + QString(CommPort::LongestFrame, u'x')), QStringList());
    EXPECT_EQ(cutter.millisecondsToWait(), 0) << "a frame without end is dropped";
}

TEST_F(CommPortTest, LosesNothingWhereverTheConnectionBreaks) {
    const QStringList ofTerminal{u"1~a~~"_s, u"2~b~~"_s, u"3~c~~"_s};
    const QStringList ofCentral{u"4~d~~"_s, u"5~e~~"_s};
    // Until the connection has carried so many characters; false when the exchange has ended before.
    const auto exchangeUpTo = [](qsizetype characters, Station &first, Station &second) {
        for (Station *side : {&first, &second}) {
            side->port.Reset();
            side->port.ClearPacketsToSend();
            for (const QString &packet : side->queue->packets.keys())
                side->port.AddToPacketsToSend(packet);
            side->port.StrDevToFind = (side == &first ? second : first).port.StrDeviceName;
        }
        first.port.SendWho(true);
        QString frame = first.port.StrOut();
        for (Station *to = &second; !frame.isEmpty(); to = to == &second ? &first : &second) {
            FrameCutter cutter(to->port);
            // Passes on just what the connection can still carry. The receiver acts on the part
            // that arrived, but its answer is lost with the connection.
            const QString arrived = frame.first(std::min(characters, frame.size()));
            QStringList frames = cutter.add(arrived);
            frames += cutter.flush();
            const QString answer = frames.isEmpty() ? QString() : to->answer(frames.first());
            if (arrived.size() < frame.size())
                return true;
            characters -= frame.size();
            frame = answer;
        }
        return false;
    };
    qsizetype cut = 0;
    // The break moves on by one character in each round, with fresh stations, until the exchange
    // gets through whole.
    for (bool isCut = true; isCut; ++cut) {
        Station terminal(u"PC1"_s), central(u"CENTRAL"_s);
        terminal.queue->packets = {{u"A"_s, {u"CENTRAL"_s, ofTerminal.first(2)}},
                                   {u"B"_s, {u"1"_s, ofTerminal.mid(2)}}};
        central.queue->packets = {{u"C"_s, {u"PC1"_s, ofCentral}}};
        isCut = exchangeUpTo(cut, terminal, central);
        // Far more characters than an exchange needs, so nothing breaks now. Each side begins
        // once, so that whatever is left in either queue gets its chance.
        exchangeUpTo(10'000, terminal, central);
        exchangeUpTo(10'000, central, terminal);
        // If the break hits the receipt, the messages were already taken and are sent again.
        central.queue->received.removeDuplicates(); // as every receiver has to
        terminal.queue->received.removeDuplicates();
        ASSERT_EQ(central.queue->received, QStringList({u"1/PC1/a/"_s, u"2/PC1/b/"_s, u"3/PC1/c/"_s})) << cut;
        ASSERT_EQ(terminal.queue->received, QStringList({u"4/CENTRAL/d/"_s, u"5/CENTRAL/e/"_s})) << cut;
    }
    // Guards the loop itself: an exchange that ended too early would make the test pass after a
    // few rounds.
    EXPECT_GT(cut, 150);
}

TEST_F(CommPortTest, ForbidsTheCharactersOfFrames) {
    // An opening bracket is allowed, while a closing one ends some frames. The second argument
    // permits the closing one, but none of the four signs below.
    EXPECT_FALSE(CommPort::ForbiddenChars(u"Ana [1"));
    EXPECT_TRUE(CommPort::ForbiddenChars(u"a]"));
    EXPECT_FALSE(CommPort::ForbiddenChars(u"a]", true));
    for (const char16_t c : u"~#|'"_s.toStdU16String())
        EXPECT_TRUE(CommPort::ForbiddenChars(QString(QChar(c)), true));
}

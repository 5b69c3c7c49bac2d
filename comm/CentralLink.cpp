/*
 * A session takes two connections: the first asks the station's own port and gets back a port
 * number, the second goes to that port and carries the frames. Socket signals and tick() move the
 * stage on, and the stage decides how arriving text is read. Within a session text passes from
 * m_blocks through the cutter into m_frames and on to Comm, whose answers leave through
 * SendToPort(). The tick hands waiting packets to Comm, and closes, drops or reopens the link.
 */
#include "comm/CentralLink.h"

#include "comm/VarnekBuff.h"
#include "comm/VarnekDev.h"
#include "comm/handOver.h"
#include "comm/waitingChanges.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/copyTransaction.h"
#include "core/system/OptionState.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;
using clockwork::secondsSince;

namespace {

constexpr int LongestPortReply = 100;
constexpr int PortReplyMs = 50; // of silence after which the answer to a port request is whole
constexpr qint64 LongAgo = 24 * 60 * 60 * 1000;
constexpr int IdleTicks = 3; // until a link that is opened on demand is closed

} // namespace

// The last request is set a day back, so that the first reopen() does not have to wait for a
// time-out that was never started.
CentralLink::CentralLink(QObject *parent)
    : QObject(parent), m_clockLead(clockwork::clockLead()), m_requestStart(clockwork::tickCount() - LongAgo) {
    Comm.BolAddTime = true;
    program().link.lostAt = Regional::SafeNow();

    connect(&m_socket, &tcp::Client::connected, this, &CentralLink::connected);
    connect(&m_socket, &tcp::Client::failed, this, &CentralLink::failed);
    connect(&m_socket, &tcp::Client::closed, this, &CentralLink::closed);
    connect(&m_socket, &tcp::Client::dataArrived, this, &CentralLink::takeData);
    connect(&Comm, &CommPort::RecDirect, this, &VarnekCom::ReceiveMessage);
    connect(&Comm, &CommPort::messagesRefused, this, [this] {
        m_isRefused = true;
        // Shown from the event loop, so the notice does not hold up the frame that is just being
        // processed.
        QTimer::singleShot(0, this, [] { showNotice(VarnekLan::GetMessageText(u"StationRefuses"_s)); });
    });
    connect(&Comm, &CommPort::optionsReceived, this, &CentralLink::takeOptions);
    connect(&Comm, &CommPort::CommStateChanged, this, [this](int state) {
        if (state == CommPort::Idle) // an exchange leaves out packets that can't be read just then
            BolManageMsg = true;
    });
    m_restTimer.setSingleShot(true);
    connect(&m_restTimer, &QTimer::timeout, this, &CentralLink::takeRest);

    connect(&Comm, &CommPort::AckAnswReq, this, [this](qint64 receipt) {
        m_unconfirmed.removeIf([receipt](const auto &frame) { return frame.first == receipt; });
    });

    VarnekCom::link.sendDirect = [this](const QString &payload, const std::function<void()> &whenLost) {
        // A caller that passes whenLost is also turned down while stored packets are still going
        // out, or its change would overtake them.
        if (m_stage != InSession || (m_isCatchingUp && whenLost))
            return false;
        Comm.SendDirect(payload);
        SendToPort(Comm.StrOut());
        if (whenLost) {
            // The receipt ties the callback to the station's acknowledgement. It stays in the list
            // until that arrives, or until enter() reports the frame as lost. StrOut() is sent
            // after each of the two calls, as each makes a frame of its own.
            m_unconfirmed.append({Comm.SendReqAck(), whenLost});
            SendToPort(Comm.StrOut());
        }
        return true;
    };
    VarnekCom::link.packetsChanged = [this] { BolManageMsg = true; };
    VarnekCom::link.incomingBuffered = [this] { BolManageBuffer = true; };
}

// The three hooks hold this object's pointer and VarnekCom::link outlives it, so they have to be
// emptied here.
CentralLink::~CentralLink() {
    VarnekCom::link.sendDirect = {};
    VarnekCom::link.packetsChanged = {};
    VarnekCom::link.incomingBuffered = {};
    program().link.connected = program().link.isHeard = false;
}

void CentralLink::start() {
    PortHardReset();
    m_sessionPort = 0;              // of another company, perhaps
    VarnekCom::ReleaseAllPackets(); // a killed program left closed what it was sending
    Comm.LngMsgBunch = 2048;
    useOptions();
    correctClockSoon();
    BolManageBuffer = true;
    BolManageMsg = true;
}

void CentralLink::useOptions() {
    Comm.IntMaxWait = program().options->MaxWait;
    Comm.LngPortCheckTimeOut = program().options->PortCheckTimeOut;
    emit optionsChanged();
}

// --- The connection

void CentralLink::enter(Stage stage) {
    m_stage = stage;
    program().link.isHeard = stage == InSession;
    m_stageStart = clockwork::tickCount();
    m_reopenedForPackets = false;
    // The list is emptied before the first callback runs, so one that sends again or changes the
    // stage does not meet the old entries. Each change of stage ends the wait for
    // acknowledgements, closing included.
    for (const auto &[receipt, whenLost] : std::exchange(m_unconfirmed, {}))
        whenLost();
}

// Asked is left out: the socket is connected then, and a missing answer is left to the request
// time-out in reopen(). Each stage has the whole ConnectionTimeOut for itself, since enter()
// restarts the count.
bool CentralLink::isOpening() const {
    const bool isUnderWay = m_stage == Requesting || m_stage == Granted || m_stage == Joining;
    return isUnderWay && secondsSince(m_stageStart) <= program().options->ConnectionTimeOut;
}

void CentralLink::PortCommOpen() {
    if (isOpening() && Comm.StrDeviceName == program().device.CurrentDeviceId)
        return;
    if (program().link.connected)
        PortHardReset();
    m_requestStart = clockwork::tickCount();
    PortOpen(program().company.CurrentSrvPort, Requesting);
}

// The old connection is closed first because that enters Down and would overwrite the new stage.
// The stage is set before the socket opens, since connected() goes by it.
void CentralLink::PortOpen(int port, Stage stage) {
    PortCommClose();
    Comm.StrDeviceName = program().device.CurrentDeviceId;
    enter(stage);
    m_socket.open(program().company.CurrentSrvIP, port);
}

// Comes once for each of the two connections. The one to the station's port sends #P with company
// and device and then waits in Asked; the other one starts the session.
void CentralLink::connected() {
    if (m_stage == Requesting) {
        const QString company = program().company.CurrentCompanyId;
        if (!company.isEmpty())
            SendToPort(u"#P"_s + company + Comm.StrDeviceName);
        enter(Asked);
        return;
    }
    enter(InSession);
    m_mayHaveMissedChanges = true;
    m_isRefused = false;
    m_isCatchingUp = BolManageMsg = true;
    m_error.clear();
    program().link.connected = true;
    askForTime();
    rememberOpening();
}

void CentralLink::failed(int number, const QString &description) {
    m_error = u"Error connecting to CENTRAL: %1-%2, Scode=%1, Source=%3"_s.arg(
        QString::number(number), description, program().company.CurrentSrvIP);
    enter(Down);
    if (program().link.connected)
        PortHardReset();
}

// The link still counts as there until it is silent for too long: the station may only have started anew.
void CentralLink::closed() {
    if (m_stage == InSession && !m_isProcessing)
        takeRest(); // an acknowledgement may have been the last word
    m_portReply.clear();
    enter(Down);
}

// Leaves program().link.connected as it is; only PortHardReset() declares the link lost. Text that
// was half received goes too, or it would be joined to the first text of the next connection.
void CentralLink::PortCommClose() {
    enter(Down);
    m_restTimer.stop();
    m_portReply.clear();
    m_blocks.clear();
    m_frames.clear();
    m_cutter.clear();
    Comm.Reset();
    m_socket.close();
}

void CentralLink::PortHardReset() {
    hideSyncNotice(); // nothing comes that would end it
    PortCommClose();
    // A second reset finds the link already down and leaves lostAt at the moment of the real loss.
    if (std::exchange(program().link.connected, false))
        program().link.lostAt = Regional::SafeNow();
}

void CentralLink::SendToPort(const QString &text) {
    m_socket.send(text);
}

// How old the terminal's clock may be is judged by the last session, also after the next start.
void CentralLink::rememberOpening() {
    const QDateTime now = Regional::SafeNow();
    QDateTime &last = program().link.lastOpened;
    // Whole minutes are compared: 119 seconds give 1 and store nothing, 120 give 2 and are stored.
    // So the local store is not written at every tick, while a clock that was set back is noticed
    // as well.
    if (last.isValid() && std::abs(last.secsTo(now)) / 60 <= 1)
        return;
    last = now;
    VarnecPDB::PdbSetValue(u"Opti"_s, u"CommPortOpenedLast"_s, VarnekUtiCommon::DateToStamp(now));
}

// --- What arrives

// While a message waits for the user, what comes behind it stays in the socket, which holds only so much.
void CentralLink::takeData() {
    if (!m_isProcessing || m_stage != InSession)
        sckConnDataWaiting(m_socket.takeText());
}

void CentralLink::sckConnDataWaiting(const QString &text) {
    // The answer to a port request has no end mark. Its pieces are gathered, each one starts the
    // 50 ms anew, and more than 100 characters close the connection.
    if (m_stage != InSession) {
        m_portReply += text;
        if (m_portReply.size() > LongestPortReply)
            return PortCommClose();
        m_restTimer.start(PortReplyMs);
        return;
    }
    Comm.IntCommTried = 0;
    m_blocks.append(text);
    processBlocks();
}

void CentralLink::takeRest() {
    if (m_stage != InSession)
        return takePortReply(std::exchange(m_portReply, {}));
    m_frames += m_cutter.flush();
    processBlocks();
}

// "#F5001" grants port 5001. An invalid port changes nothing, so the stage stays Asked until
// reopen() makes a new request.
void CentralLink::takePortReply(const QString &reply) {
    if (reply.startsWith(u"#L"_s)) {
        showNotice(VarnekLan::GetMessageText(u"NoMorePorts"_s), 5);
    } else if (reply.startsWith(u"#N"_s)) { // somebody has given this terminal another name
        VarnekBuff::BufferMessage(
            {VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[UD]|"_s + reply.mid(2), {}});
    } else if (reply.startsWith(u"#F"_s)) {
        const QString port = reply.mid(2);
        if (!VarnekUtiCommon::IsValidValue(port, VarnekUtiCommon::PortValue))
            return;
        m_sessionPort = port.toInt();
        // Only noted here; joinSession() connects at the next tick.
        enter(Granted);
        SessionOpen();
    }
}

void CentralLink::SessionOpen() {
    if (m_sessionPort == 0)
        return;
    VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s,
                           u"[SO]|%1|%2"_s.arg(program().person.Id, QString::number(m_sessionPort)), {});
}

// A frame may bring a message that waits for the user. What arrives meanwhile has to wait as well.
void CentralLink::processBlocks() {
    if (m_isProcessing)
        return;
    const ScopedValue<bool> processing(m_isProcessing, true);
    m_restTimer.stop();
    for (;;) {
        if (m_frames.isEmpty() && m_blocks.isEmpty()) {
            // Down is read too: if the station closes while a frame is being processed, closed()
            // leaves the remaining text to this loop. In the other stages the text would belong to
            // a port reply.
            const QString more = m_stage == InSession || m_stage == Down ? m_socket.takeText() : QString();
            if (more.isEmpty())
                break;
            m_blocks.append(more);
        }
        // One step a round, frames before blocks, and both lists are looked at anew each time,
        // because a processed frame may close the connection and empty them.
        if (m_frames.isEmpty())
            m_frames = m_cutter.add(m_blocks.takeFirst());
        else
            processFrame(m_frames.takeFirst());
    }
    // The cutter still holds a text that may go on. If nothing more comes in this time, takeRest()
    // flushes it out as it is.
    if (const int wait = m_cutter.millisecondsToWait(); wait > 0)
        m_restTimer.start(wait);
}

// What the frame changes is on the disk before the station hears that it was taken.
int CentralLink::processTogether(const QString &frame) {
    // Lives until Process() has returned and ends before processFrame() sends the answer.
    const copyTransaction::Gathering changes;
    return Comm.Process(frame);
}

void CentralLink::processFrame(const QString &frame) {
    // The station tells of changes from its first word on; of those before nobody has told.
    if (std::exchange(m_mayHaveMissedChanges, false)) {
        VarnecPDB::ForgetAllLookups();
        // The first session of a running program tells nobody of missed changes, nor does a link
        // on demand.
        if (std::exchange(m_hadSession, true) && !isOnDemand())
            emit plantChanges().missed();
    }
    // Before the processing, as the trace adds the present time to the frame, and work on the
    // frame would make it look later.
    CollectTrace(frame);
    const int result = processTogether(frame);
    if (result > 0)
        SendToPort(Comm.StrOut());
    if (result == CommPort::Ended) {
        m_frames.clear();
        m_cutter.clear();
    }
}

void CentralLink::takeOptions(const QString &options) {
    VarnekDev::StoreDeviceOptions(options);
    CommInitiate();
    emit optionsChanged();
}

void CentralLink::CommInitiate() {
    Comm.SendInitiate(u"1"_s);
    SendToPort(Comm.StrOut());
}

// --- The control tick

void CentralLink::tick() {
    if (m_isTicking || m_isProcessing)
        return;
    // Messages shown in a step may run the event loop, and with it the timer that calls tick().
    const ScopedValue<bool> ticking(m_isTicking, true);
    superviseClock();
    joinSession();
    manageMessages();
    SuperviseLink();
    completeCopies();
}

// One request at a time: copies that break meanwhile may not be in its answer.
void CentralLink::completeCopies() {
    LinkState &link = program().link;
    if (link.FullUpdateRequested || link.incompleteCopies.isEmpty())
        return;
    // A refused request leaves the list standing, so the next tick tries again.
    link.FullUpdateRequested = modMain::RequestOfflineUpdate();
    if (link.FullUpdateRequested)
        link.incompleteCopies.clear();
    else
        link.incompleteCopies.removeDuplicates(); // a full disk takes neither changes nor requests
}

void CentralLink::joinSession() {
    if (m_stage == Granted)
        PortOpen(m_sessionPort, Joining);
    else if (m_stage == Joining && !isOpening())
        PortCommOpen(); // nobody listens there any more
}

void CentralLink::manageMessages() {
    // The result decides whether the next tick goes on with the buffer. The protocol's state is
    // asked again before each of the following steps.
    if (BolManageBuffer && Comm.IntCommState() == CommPort::Idle)
        BolManageBuffer = VarnekBuff::ProcessBuffer();
    if (Comm.IntCommState() == CommPort::Idle)
        waitingChanges::repeat();
    if (!BolManageMsg || Comm.IntCommState() != CommPort::Idle)
        return;
    QStringList packets = VarnekBuff::CollectOutgoing();
    if (m_isRefused)
        packets.clear();
    // Can only end the catching up; connected() alone begins it. Refused packets were cleared
    // above, so they do not hold it up.
    m_isCatchingUp &= !packets.isEmpty();
    Comm.ClearPacketsToSend();
    Comm.StrDevToFind = packets.isEmpty() ? QString() : u"CENTRAL"_s;
    for (const QString &packet : packets)
        Comm.AddToPacketsToSend(packet);
    BolManageMsg = false; // deleting worthless packets has set it again
}

void CentralLink::SuperviseLink() {
    if (!program().link.connected)
        return reopen();
    rememberOpening();
    if (program().device.KI && messageWindow().showProgress)
        messageWindow().showProgress(Comm.SngProgress());
    closeWhenIdle();
    // closeWhenIdle() may just have closed the link, and a closed one must not go on to
    // CommManage().
    if (!program().link.connected)
        return;
    switch (Comm.CommManage(program().link.packetsWaiting)) {
    case CommPort::AskToSend:
        return SendWhoToPort(true);
    case CommPort::ShowPresence:
        return SendWhoToPort(false);
    case CommPort::ExchangeStalled:
        return Comm.Reset();
    case CommPort::ConnectionDead:
        return PortHardReset();
    }
}

// Type 2 with FreqConn 0 is the link that stays open.
bool CentralLink::isOnDemand() {
    const OptionState &options = *program().options;
    return options.CommType == 1 || (options.CommType == 2 && options.FreqConn > 0);
}

void CentralLink::closeWhenIdle() {
    const bool isNeeded = program().link.syncing || program().link.packetsWaiting;
    if (!isOnDemand() || isNeeded || Comm.IntCommState() == CommPort::Sending)
        return;
    // Idle ticks 1, 2 and 3 leave the link open, the fourth closes it. A state beyond Sending
    // starts the count again.
    m_idleTicks = Comm.IntCommState() < CommPort::Sending ? m_idleTicks + 1 : 0;
    if (m_idleTicks > IdleTicks) {
        m_idleTicks = 0;
        PortHardReset();
    }
}

void CentralLink::SendWhoToPort(bool hasMessages) {
    Comm.SendWho(hasMessages);
    SendToPort(Comm.StrOut());
}

// A link on demand waits for something to send.
void CentralLink::reopen() {
    const OptionState &options = *program().options;
    const LinkState &link = program().link;
    const qint64 seconds = secondsSince(m_requestStart);
    const bool isWanted = options.CommType == 2 || link.syncing || link.packetsWaiting;
    if (!isWanted || seconds <= Comm.LngPortCheckTimeOut || isOpening())
        return;
    const bool hasNewPackets = link.packetsWaiting && !m_reopenedForPackets;
    const int pause = options.CommType == 2 ? options.FreqConn : 0;
    // Whole minutes again: with a pause of 5, 299 seconds give 4 and wait, 300 give 5 and open.
    // New packets or a running synchronisation do not wait for the pause, only for the request
    // time-out above.
    if (seconds / 60 < pause && !hasNewPackets && !link.syncing)
        return;
    PortCommOpen();
    // Set after the opening, because enter() clears it on the way.
    m_reopenedForPackets = link.packetsWaiting;
}

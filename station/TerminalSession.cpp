/*
 * Runs the connection of one terminal on a port of its own. A new socket has to name the terminal
 * first; then it becomes m_socket, or waits as m_newcomer while the present one is asked for a
 * sign of life. Received bytes are cut into frames, m_protocol works on each and passes its
 * messages to take(), and the answer is sent only after m_taker has stored them. The other
 * direction starts from supervise(), which lets the protocol ask, show presence or give up. end()
 * clears what belongs to a session, so the next one starts from nothing.
 */
#include "station/TerminalSession.h"

#include "core/common/VarnekUtiCommon.h"
#include "platform/codepage.h"
#include "station/Settings.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int greetingMs = 15'000;
constexpr int signOfLifeMs = 2'000;
constexpr qint64 longestUnread = 1 << 20; // whoever sends without end waits

} // namespace

// The parameter has been moved from by the time m_protocol is built, so the queue gets its name
// from m_terminal, which is declared before it and therefore already filled.
TerminalSession::TerminalSession(QString terminal, Taker taker, QObject *parent)
    : QObject(parent), m_terminal(std::move(terminal)), m_taker(std::move(taker)),
      m_protocol(std::make_unique<TerminalQueue>(
          m_terminal, [this](const VarnekCom::Message &message) { take(message); })) {
    m_protocol.StrDeviceName = u"CENTRAL"_s;
    connect(&m_protocol, &CommPort::RecDirect, this, &TerminalSession::take);
    connect(&m_protocol, &CommPort::messagesRefused, this, [this] { m_isRefused = true; });
    // Only the receipt for the question of compare() proves that the first terminal is alive;
    // others are passed over. The queued call matters because refuseNewcomer() makes output with
    // the same protocol object, whose answer processFrame() has to fetch first.
    const auto takeReceipt = [this](qint64 receipt) {
        if (receipt == m_question)
            refuseNewcomer();
    };
    connect(&m_protocol, &CommPort::AckAnswReq, this, takeReceipt, Qt::QueuedConnection); // after its frame
    m_patience.setSingleShot(true);
    connect(&m_patience, &QTimer::timeout, this, [this] {
        if (m_newcomer)
            begin(m_newcomer);
    });
    m_restTimer.setSingleShot(true);
    connect(&m_restTimer, &QTimer::timeout, this, [this] { process(m_cutter.flush()); });
    connect(&m_server, &QTcpServer::newConnection, this, [this] {
        // One signal may stand for several connections, so all that are pending are fetched.
        while (QTcpSocket *socket = m_server.nextPendingConnection())
            greet(socket);
    });
}

// Only the terminal itself takes the session over: its first frame names it.
void TerminalSession::greet(QTcpSocket *socket) {
    // Sockets delete themselves once disconnected, which also clears the QPointers to them.
    connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
    if (!m_isOpen)
        return socket->abort();
    socket->setReadBufferSize(longestUnread);
    connect(socket, &QTcpSocket::readyRead, this, [this, socket] {
        if (socket == m_socket)
            return receive();
        // What a waiting newcomer sends stays in its buffer until begin() calls receive(), as no
        // new signal may come for bytes that have already arrived.
        if (socket == m_newcomer)
            return;
        const QByteArray greeting = // a time may follow
            codepage::toWire(u"#U"_s + CommPort::StrCompanyIdentifier() + m_terminal.rightJustified(8));
        if (socket->bytesAvailable() < greeting.size())
            return;
        // The greeting is only peeked at: it is also the first frame of the session, and receive()
        // has to find it.
        if (socket->peek(greeting.size()) != greeting)
            socket->abort();
        else
            m_socket ? compare(socket) : begin(socket);
    });
    QTimer::singleShot(greetingMs, socket, [this, socket] {
        if (socket != m_socket)
            socket->abort();
    });
}

// A terminal that comes anew has often lost its connection without a word. Or a second one has got the same
// name: then the first one still answers, and keeps its session.
void TerminalSession::compare(QTcpSocket *newcomer) {
    // Only one can wait. The latest attempt takes the place of an earlier one.
    if (m_newcomer)
        m_newcomer->abort();
    m_newcomer = newcomer;
    m_question = m_protocol.SendReqAck();
    send(m_protocol.StrOut());
    // A receipt within this time refuses the newcomer; silence lets the timer call begin() for it.
    m_patience.start(signOfLifeMs);
}

void TerminalSession::refuseNewcomer() {
    QTcpSocket *newcomer = std::exchange(m_newcomer, nullptr);
    m_patience.stop();
    if (!newcomer)
        return;
    // The same five fields as in sendDirect(), with an empty change. It is written to the
    // newcomer's socket directly, since send() would reach the running session.
    m_protocol.SendDirect(QStringList{VarnekUtiCommon::GetNowStamp(), m_protocol.StrDeviceName, m_terminal,
                                      u"[ME]|DeviceNameInUse|30|0|"_s + m_terminal, QString()}
                              .join(u'~'));
    newcomer->write(codepage::toWire(m_protocol.StrOut()));
    // Unlike abort(), this lets the written frame go out before the connection closes.
    newcomer->disconnectFromHost();
}

void TerminalSession::begin(QTcpSocket *socket) {
    // Must be cleared before end(), which would otherwise begin with the newcomer itself.
    m_newcomer = nullptr;
    m_patience.stop();
    end();
    m_socket = socket;
    socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    connect(socket, &QTcpSocket::disconnected, this, [this, socket] {
        if (socket == m_socket)
            end();
    });
    m_protocol.LngPortCheckTimeOut = settings().number(u"PortCheckTimeOut"_s);
    m_hasOptions = m_isRefused = false;
    emit connectionChanged();
    receive();
}

void TerminalSession::end() {
    if (!m_socket)
        return;
    QTcpSocket *socket = m_socket;
    // Cleared before abort(), which reports the disconnection at once: the handler then no longer
    // recognises its socket and doesn't come back in here.
    m_socket = nullptr;
    socket->abort();
    m_restTimer.stop();
    m_arrived.clear();
    m_cutter.clear();
    m_received.clear();
    m_protocol.Reset();
    emit connectionChanged();
    // With the first connection gone there is nothing left to wait for, so the newcomer gets the
    // session without the rest of its time.
    if (m_newcomer)
        begin(m_newcomer);
}

void TerminalSession::setOpen(bool isOpen) {
    m_isOpen = isOpen;
    if (isOpen)
        return;
    // Taken away before end(), which would give it the session.
    if (QTcpSocket *newcomer = std::exchange(m_newcomer, nullptr))
        newcomer->abort();
    end();
}

void TerminalSession::receive() {
    m_protocol.IntCommTried = 0;
    // TCP keeps no borders between frames: one read may bring a part of a frame or several of
    // them, and the cutter sorts that out.
    m_arrived += m_socket->readAll();
    process(m_cutter.add(codepage::fromWire(m_arrived)));
}

void TerminalSession::process(const QStringList &frames) {
    for (const QString &frame : frames) {
        if (m_socket)
            processFrame(frame);
    }
    // Something unfinished is left. If nothing more arrives in that time, the timer has it flushed
    // and processed as it is.
    const int wait = m_cutter.millisecondsToWait();
    wait > 0 ? m_restTimer.start(wait) : m_restTimer.stop();
}

void TerminalSession::processFrame(const QString &frame) {
    // Both sides asked to send at once, and each would wait for the other.
    if (frame.startsWith(u"#W"_s) && m_protocol.IntCommState() == CommPort::Asking) {
        m_protocol.Reset();
        return send(u"#A"_s + central());
    }
    // Between exchanges the list of packets is made anew before each frame; while one is being
    // sent it must stay as it is. After a refusal it stays empty.
    if (m_protocol.IntCommState() < CommPort::Sending) {
        m_protocol.StrDevToFind = m_terminal;
        m_protocol.ClearPacketsToSend();
        if (!m_isRefused)
            m_protocol.AddToPacketsToSend(m_terminal);
    }
    const bool isDirect = frame.startsWith(u"#D"_s);
    // A direct frame has one more field in front: in "#Dt~A~B~c~d" the destination is B, the field
    // with index 2.
    const int destinationField = isDirect ? 2 : 1;
    m_destinations = frame.section(u'~', destinationField, destinationField).trimmed();
    // Process() calls take() for what the frame contains, which fills m_received before the lines
    // below look at it. The answer is fetched before m_taker runs, because that may call
    // sendDirect() and replace the output.
    const int result = m_protocol.Process(frame);
    const QString answer = m_protocol.StrOut(); // the messages may lead to others for this terminal
    // Without its answer the terminal keeps them, and sends them again.
    const QList<TerminalMessage> messages = std::exchange(m_received, {});
    if (!messages.isEmpty() && !m_taker(messages, isDirect ? AtOnce : InExchange))
        return end();
    if (result > 0)
        send(answer);
    if (result == CommPort::Present && !m_hasOptions)
        sendOptions();
}

void TerminalSession::take(const VarnekCom::Message &message) {
    // The sender is the terminal of this session, whatever the message says.
    m_received.append({{message.id, m_terminal, message.content, message.change}, m_destinations});
}

void TerminalSession::send(const QString &frame) {
    if (m_socket)
        m_socket->write(codepage::toWire(frame));
}

QString TerminalSession::central() const {
    return CommPort::StrCompanyIdentifier() + m_protocol.StrDeviceName.rightJustified(8);
}

void TerminalSession::sendOptions() {
    m_hasOptions = true;
    m_protocol.SendInitiate(settings().deviceOptions());
    send(m_protocol.StrOut());
}

void TerminalSession::sendDirect(const VarnekCom::Message &message, const QString &destinations) {
    if (!m_socket)
        return;
    m_protocol.SendDirect(
        QStringList{message.id, message.sender, destinations, message.content, message.change}.join(u'~'));
    send(m_protocol.StrOut());
}

void TerminalSession::supervise(bool hasWaiting) {
    if (!m_socket)
        return;
    // A stalled exchange only resets the protocol and keeps the connection, so it can be tried
    // again; a dead connection ends the session.
    switch (m_protocol.CommManage(hasWaiting && !m_isRefused)) {
    case CommPort::AskToSend:
        m_protocol.SendWho(true);
        return send(m_protocol.StrOut());
    case CommPort::ShowPresence:
        m_protocol.SendWho(false);
        return send(m_protocol.StrOut());
    case CommPort::ExchangeStalled:
        return m_protocol.Reset();
    case CommPort::ConnectionDead:
        return end();
    }
}

#include "comm/CommPort.h"
#include "core/db/VarnekLogWin.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int MostRefusals = 3;

} // namespace

// Keeps those packets that have messages. False when there is nothing to send.
bool CommPort::selectPackets() {
    m_total = 0;
    m_current = 0;
    m_packets.removeIf([this](const QString &packet) {
        const int messages = m_queue->messageCount(packet);
        m_total += qMax(messages, 0);
        return messages <= 0;
    });
    return !m_packets.isEmpty();
}

// Closes the current packet for new messages; useless ones go, and one that can't be opened now waits for the
// next exchange. False when none is left.
bool CommPort::startPacket() {
    while (m_current < m_packets.size()) {
        const VarnekCom::PacketStart start = m_queue->start(m_packets[m_current]);
        if (start == VarnekCom::Usable)
            return true;
        if (start == VarnekCom::CannotOpen)
            ++m_current;
        else
            m_queue->remove(m_packets.takeAt(m_current));
    }
    return false;
}

int CommPort::takeGrant(const QString &frame) {
    if (m_state != Asking || !isOurs(frame))
        return Ignored;
    notePeer(frame);
    if (m_peer != StrDevToFind)
        return Ignored;
    if (!selectPackets()) {
        StrDevToFind.clear();
        return endExchange();
    }
    setState(Sending);
    m_number = -1;
    m_out = u"#S"_s + countText(m_total);
    return Announced;
}

int CommPort::takeReady(const QString &frame) {
    if (m_state != Sending || countIn(frame) != m_total)
        return Ignored;
    m_number = 0;
    m_refusals = 0;
    m_progress = 0;
    m_hasProgress = true;
    return startPacket() ? sendData() : endExchange();
}

// The next data frame: messages of one packet, because they share its destinations.
int CommPort::sendData() {
    do {
        const auto part = m_queue->read(m_packets[m_current], m_total - m_number, LngMsgBunch);
        if (part && part->count > 0) {
            m_number += part->count;
            m_messagesInFlight = part->count;
            m_lastFrame = u"#N"_s + countText(m_number) + u'~' + part->destinations + u'~' + part->messages;
            m_out = m_lastFrame;
            return DataSent;
        }
        if (part)
            m_queue->remove(m_packets.takeAt(m_current));
        else
            ++m_current;
    } while (startPacket());
    return endExchange();
}

int CommPort::takeAcknowledgement(const QString &frame) {
    if (m_state != Sending || m_messagesInFlight == 0 || countIn(frame) != m_number)
        return Ignored;
    m_refusals = 0;
    const int result = goOn();
    if (result != AllSent)
        return result;
    if (frame.mid(8, 2) == u"!S"_s) { // now the other side sends
        setState(Receiving);
        return takeAnnouncement(u'#' + frame.mid(9));
    }
    Reset();
    return AllSent;
}

int CommPort::takeRefusal(const QString &frame) {
    if (m_state != Sending || m_messagesInFlight == 0 || !isOurs(frame))
        return Ignored;
    if (++m_refusals < MostRefusals) {
        m_out = m_lastFrame;
        return SentAgain;
    }
    m_refusals = 0;
    QStringList ids;
    const QStringList fields = m_lastFrame.split(u'~');
    for (int i = 0; i < m_messagesInFlight; ++i)
        ids.append(fields.value(3 * i + 2));
    const bool stay = m_queue->mustArrive(m_packets[m_current]);
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"CommPort"_s,
                                 m_peer + u" refused three times, "_s +
                                     (stay ? u"kept: "_s : u"dropped: "_s) + ids.join(u','));
    if (stay) {
        endExchange();
        emit messagesRefused();
        return Ended;
    }

    const int result = goOn();
    if (result == AllSent)
        Reset();
    return result;
}

// Takes the messages of the last frame out of their packet and sends the next ones.
int CommPort::goOn() {
    const int left = m_queue->removeSent(m_packets[m_current], std::exchange(m_messagesInFlight, 0));
    if (left < 0) // the packet stays for a later exchange
        return endExchange();
    m_progress = float(m_number) / float(m_total);
    const bool wereAll = m_number >= m_total;
    if (wereAll && left > 0) // more came after the total was announced
        return endExchange();
    if (left == 0) {
        m_queue->remove(m_packets.takeAt(m_current));
        if (wereAll)
            return AllSent;
        if (!startPacket())
            return endExchange();
    }
    return sendData();
}

int CommPort::endExchange() {
    m_out = ownFrame("#A");
    Reset();
    return Ended;
}

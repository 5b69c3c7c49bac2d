/*
 * Takes in the messages of one exchange. An announcement sets the total and is answered with "#R";
 * each data frame is then split, handed message by message to the queue and answered with "#O" and
 * the count so far. After the last message either own packets follow in the other direction or the
 * exchange ends. A data frame that does not fit gets "#E".
 */
#include "comm/CommPort.h"
#include "core/db/VarnekLogWin.h"

using namespace Qt::StringLiterals;

int CommPort::askAgain(Result result) {
    m_out = frame("#E", countText(m_number));
    return result;
}

int CommPort::takeAnnouncement(const QString &frame) {
    if (m_state != Receiving)
        return Ignored;
    const int total = countIn(frame);
    if (total < 0)
        return askAgain(Failed);
    m_total = total;
    m_number = 0;
    m_progress = 0;
    m_hasProgress = true;
    m_out = u"#R"_s + countText(m_total);
    return Ready;
}

// "#N" count "~" destinations "~", then id, content and change of each message, every one with its "~".
int CommPort::takeData(const QString &frame) {
    if (m_state != Receiving)
        return Ignored;
    QStringList fields = frame.split(u'~');
    // At m_number 3 a count of 5 means 2 messages, so 2 + 6 = 8 fields must remain once the empty
    // piece behind the last separator is gone.
    const int messages = countIn(fields[0]) - m_number;
    fields.removeLast();
    if (messages < 0 || fields.size() != 2 + 3 * messages)
        return askAgain(SentAgain);

    const QString destinations = fields[1].trimmed();
    if (destinations != m_lastDestinations) {
        m_queue->release(m_packets, Receiving);
        m_lastDestinations = destinations;
    }
    deliver(fields, messages);
    return m_state == Receiving ? acknowledgeData() : Ignored; // a message may close the connection
}

// A message counts as taken also when it fails here: once the count has moved, the frame never fits again.
void CommPort::deliver(const QStringList &fields, int messages) {
    for (int i = 0; i < messages && m_number < m_total; ++i) {
        const VarnekCom::Message message{fields[3 * i + 2], m_peer, fields[3 * i + 3], fields[3 * i + 4]};
        try {
            m_queue->receive(message);
        } catch (const std::exception &error) {
            VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"CommPort"_s,
                                         u"Message "_s + message.id + u" of "_s + m_peer + u": "_s +
                                             QString::fromUtf8(error.what()));
        }
        ++m_number;
    }
    if (m_total > 0)
        m_progress = float(m_number) / float(m_total);
}

int CommPort::acknowledgeData() {
    m_out = u"#O"_s + countText(m_number);
    if (m_number < m_total)
        return Taken;
    // Comes after the check above, since selectPackets overwrites m_total with the number of own
    // messages; "#O" has the received count from m_number.
    if (m_peer == StrDevToFind && selectPackets()) {
        setState(Sending);
        m_out += u"!S"_s + countText(m_total) + StrDevToFind;
        return TakenAndOwnFollow;
    }
    Reset();
    return AllTaken;
}

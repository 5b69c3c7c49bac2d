/*
 * Judges each received frame and prepares the answer to it. Process stamps the time and lets
 * answer pick a take method by the second character; that method checks the frame, changes the
 * state if needed and leaves any reply in m_out. CommManage reads the same state, message count
 * and time stamps to say when to ask, show presence or give up. An exchange runs as Sending or
 * Receiving until Reset leads back to Idle. Beside this, completeness tells whether a received
 * text can be a whole frame yet.
 */
#include "comm/CommPort.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;
using clockwork::secondsSince;

namespace {

constexpr int CompanyWidth = 10;
constexpr int DeviceWidth = 8;
constexpr int TimeWidth = 30;
constexpr int HeadWidth = 2 + CompanyWidth + DeviceWidth; // of the frames that name a device
constexpr int CountDigits = 6;
constexpr int ReceiptDigits = 10;
// A day in milliseconds, taken off a tick so that the next question counts as overdue.
constexpr qint64 LongAgo = 24 * 60 * 60 * 1000;

QString timeField() {
    return VarnekUtiCommon::GetNowStampMs().rightJustified(TimeWidth);
}

// What stands between the company and the "]" at the end.
QString enclosed(const QString &frame) {
    // The caller must have checked the closing bracket with isOursAndEnded, or chopped would cut a
    // character of the content.
    return frame.mid(2 + CompanyWidth).chopped(1);
}

} // namespace

// -2 equals no count that m_number takes, since that starts at 0 and is -1 before an announcement;
// so the first look at an exchange counts as progress.
CommPort::CommPort(std::unique_ptr<CommQueue> queue, QObject *parent)
    : QObject(parent), m_queue(std::move(queue)), m_lastReception(clockwork::tickCount()),
      m_lastQuestion(m_lastReception - LongAgo), m_lastStep(m_lastReception), m_numberAtLastStep(-2) {}

QString CommPort::StrCompanyIdentifier() {
    return program().company.CurrentCompanyId;
}

int CommPort::Process(const QString &frame) {
    // Stamped before the frame is judged, so an ignored one also counts as a sign of life and puts
    // off ShowPresence.
    m_lastReception = clockwork::tickCount();
    try {
        return answer(frame);
    } catch (const std::exception &) {
        return askAgain(Failed);
    }
}

int CommPort::answer(const QString &frame) {
    if (frame.size() < 2 || frame[0] != u'#')
        return Ignored;
    switch (frame[1].unicode()) {
    case u'A':
        return takeEnd(frame);
    case u'C':
        return takeReceiptRequest(frame);
    case u'D':
        return takeDirect(frame);
    case u'E':
        return takeRefusal(frame);
    case u'H':
        return takePresenceAnswer(frame);
    case u'I':
        return takeOptions(frame);
    case u'K':
        return takeReceipt(frame);
    case u'N':
        return takeData(frame);
    case u'O':
        return takeAcknowledgement(frame);
    case u'R':
        return takeReady(frame);
    case u'S':
        return takeAnnouncement(frame);
    case u'T':
        return takeGrant(frame);
    case u'U':
        return takePresence(frame);
    case u'W':
        return takeQuestion(frame);
    }
    return Ignored;
}

bool CommPort::isOurs(QStringView frame) const {
    const QString company = StrCompanyIdentifier();
    // Without the size check an empty company would match a frame that ends right after its kind.
    return company.size() == CompanyWidth && frame.mid(2, CompanyWidth) == company;
}

bool CommPort::isOursAndEnded(QStringView frame) const {
    return isOurs(frame) && frame.endsWith(u']');
}

void CommPort::setState(State state) {
    m_state = state;
    emit CommStateChanged(state);
}

void CommPort::notePeer(QStringView frame) {
    m_peer = frame.mid(2 + CompanyWidth, DeviceWidth).trimmed().toString();
}

QString CommPort::frame(const char *kind, const QString &rest) const {
    return QLatin1String(kind) + StrCompanyIdentifier() + rest;
}

// A frame that tells who sends it.
QString CommPort::ownFrame(const char *kind) const {
    if (StrDeviceName.size() > DeviceWidth)
        throw RunTimeError(RunTimeError::Overflow, u"Device name is longer than 8 characters"_s);
    return frame(kind, StrDeviceName.rightJustified(DeviceWidth));
}

QString CommPort::countText(int count) {
    return QString::number(qMax(count, 0)).rightJustified(CountDigits, u'0');
}

int CommPort::countIn(QStringView frame) {
    bool isNumber = false;
    // Just six characters are read, so "#O000012!S..." gives 12. toUInt refuses a minus sign,
    // which keeps -1 free to mean no number.
    const uint count = frame.mid(2, CountDigits).toUInt(&isNumber);
    return isNumber ? int(count) : -1;
}

int CommPort::takeDirect(const QString &frame) {
    if (!isOursAndEnded(frame))
        return Ignored;
    const QStringList fields = enclosed(frame).split(u'~'); // id, sender, destination, content, change
    if (fields.size() == 5)
        emit RecDirect({fields[0], m_peer, fields[3], fields[4]});
    return Noted;
}

int CommPort::takeReceiptRequest(const QString &frame) {
    if (!isOursAndEnded(frame))
        return Ignored;
    SendAck(enclosed(frame).toLongLong());
    return ReceiptSent;
}

int CommPort::takeReceipt(const QString &frame) {
    if (!isOursAndEnded(frame))
        return Ignored;
    m_lastReceipt = enclosed(frame).toLongLong();
    emit AckAnswReq(m_lastReceipt);
    return Noted;
}

int CommPort::takePresence(const QString &frame) {
    if (!isOurs(frame))
        return Ignored;
    // During an exchange m_peer stays, because received messages are stored under it and it
    // decides whether own packets may follow.
    if (m_state <= Asking)
        notePeer(frame);
    m_out = ownFrame("#H");
    // A frame of 50 characters has a time in its last 30. That goes back first and our own
    // follows, which makes 80.
    const bool hasTime = frame.size() > HeadWidth;
    if (hasTime)
        m_out += frame.right(TimeWidth);
    if (hasTime || BolAddTime)
        m_out += timeField();
    return Present;
}

int CommPort::takePresenceAnswer(const QString &frame) {
    if (!isOurs(frame))
        return Ignored;
    if (m_state <= Asking)
        notePeer(frame);
    return PeerPresent;
}

// The other side asks to send.
int CommPort::takeQuestion(const QString &frame) {
    // A device named CENTRAL grants a question even in the middle of an exchange; others ignore it
    // until theirs has ended.
    const bool isFree = m_state <= Asking || StrDeviceName == u"CENTRAL"_s;
    if (!isFree || !isOurs(frame))
        return Ignored;
    notePeer(frame);
    setState(Receiving);
    // -1 means granted but not announced. The step to 0 at the announcement is then a change that
    // CommManage sees as progress.
    m_number = -1;
    m_out = ownFrame("#T");
    return Granted;
}

int CommPort::takeOptions(const QString &frame) {
    if (!isOursAndEnded(frame))
        return Ignored;
    const QString options = enclosed(frame); // 5 digits, then the parameters
    bool isNumber = false;
    if (const int size = options.left(5).toInt(&isNumber); isNumber)
        LngMsgBunch = size;
    emit optionsReceived(options.mid(5));
    return Noted;
}

int CommPort::takeEnd(const QString &frame) {
    if (!isOurs(frame))
        return Ignored;
    notePeer(frame);
    Reset();
    return PeerEnded;
}

void CommPort::SendWho(bool hasMessages) {
    m_out.clear();
    // Returns with an empty m_out, because ownFrame would throw and no handler stands around this
    // call as in Process.
    if (StrDeviceName.size() > DeviceWidth)
        return;
    m_out = ownFrame(hasMessages ? "#W" : "#U") + (BolAddTime ? timeField() : QString());
    if (hasMessages)
        setState(Asking);
}

void CommPort::SendInitiate(const QString &parameters) {
    m_out = frame("#I", QString::number(LngMsgBunch).rightJustified(5, u'0') + parameters + u']');
}

void CommPort::SendDirect(const QString &payload) {
    m_out = frame("#D", payload + u']');
}

void CommPort::SendAck(qint64 number) {
    m_out = frame("#K", QString::number(number).rightJustified(ReceiptDigits, u'0') + u']');
}

qint64 CommPort::SendReqAck() {
    const qint64 number = std::llrint(QRandomGenerator::global()->generateDouble() * 2147483647);
    m_out = frame("#C", QString::number(number).rightJustified(ReceiptDigits, u'0') + u']');
    return number;
}

int CommPort::CommManage(bool hasPackets) {
    const qint64 now = clockwork::tickCount();
    if (m_state >= Sending) {
        m_lastQuestion = now - LongAgo;
        // Progress is a changed message count. Frames that are refused and sent again leave it
        // alone and so can run into the stall.
        if (m_number == m_numberAtLastStep)
            return secondsSince(m_lastStep) >= LngPortCheckTimeOut ? ExchangeStalled : Nothing;
        m_numberAtLastStep = m_number;
        m_lastStep = now;
        return Nothing;
    }

    const bool mayAskAgain = secondsSince(m_lastQuestion) >= LngPortCheckTimeOut;
    // With the defaults and packets waiting, one call asks and leaves an old m_lastQuestion as it
    // is, the next asks again at once, and 15 seconds after that the two unanswered questions make
    // the connection dead.
    if (IntCommTried >= IntMaxWait && mayAskAgain)
        return ConnectionDead;
    if (hasPackets && IntCommTried == 0) {
        IntCommTried = 1;
        if (IntMaxWait <= 1) // there is no second one that gives the answer its time
            m_lastQuestion = now;
        return AskToSend;
    }
    if (!mayAskAgain || (!hasPackets && secondsSince(m_lastReception) < LngPortCheckTimeOut))
        return Nothing;
    m_lastQuestion = now;
    ++IntCommTried;
    return hasPackets ? AskToSend : ShowPresence;
}

void CommPort::Reset() {
    const State ended = m_state;
    m_state = Idle; // first: whoever hears of the released packets finds the exchange ended
    // Packets up to m_current may have been started, later ones not: at index 1 of four, the first
    // two are released.
    m_queue->release(m_packets.mid(0, m_current + 1), ended);
    // Sent before the counts are cleared, so a directly connected listener can still read those of
    // the ended exchange.
    emit CommStateChanged(Idle);
    m_number = m_total = m_messagesInFlight = 0;
    m_current = 0;
    m_hasProgress = false;
    m_refusals = 0;
    m_numberAtLastStep = -2;
    m_lastStep = clockwork::tickCount();
    m_lastQuestion = m_lastStep - LongAgo;
    IntCommTried = 0;
}

CommPort::Completeness CommPort::completeness(QStringView frame) const {
    const qsizetype size = frame.size();
    // For lengths 20 and 50, a text of 20 is perhaps whole, 35 is incomplete and 50 is whole.
    const auto byLength = [size](std::initializer_list<int> lengths) {
        if (size >= std::max(lengths))
            return Whole;
        return std::find(lengths.begin(), lengths.end(), size) != lengths.end() ? PerhapsWhole : Incomplete;
    };
    if (size < 2)
        return Incomplete;
    switch (frame[1].unicode()) {
    case u'T':
    case u'A':
        return byLength({HeadWidth});
    case u'U':
    case u'W':
        return byLength({HeadWidth, HeadWidth + TimeWidth});
    case u'H':
        return byLength({HeadWidth, HeadWidth + TimeWidth, HeadWidth + 2 * TimeWidth});
    case u'S':
    case u'R':
        return byLength({8});
    case u'E':
        return byLength({18});
    case u'O': // alone, or after the last message with "!S", a count and a name of up to 8 characters
        // While messages are left, "!S" is not looked at, so there is no need to wait for it.
        if (size == 8 && m_state == Sending && m_number < m_total)
            return Whole;
        // 8 + 2 + 6 = 16 characters precede the name, so 17 to 23 may still grow and 24 is the
        // longest.
        return size == 8 || (size > 16 && size < 24) ? PerhapsWhole : size >= 24 ? Whole : Incomplete;
    case u'C':
    case u'I':
    case u'K':
        return frame.endsWith(u']') ? Whole : Incomplete;
    case u'D': {
        // The last field may have brackets of its own, in pairs.
        const QStringView change = frame.mid(frame.lastIndexOf(u'~') + 1);
        // There must be one closing bracket more than the pairs need: "[a]" is still open, "[a]]"
        // is closed.
        const bool isClosed = frame.endsWith(u']') && change.count(u']') > change.count(u'[');
        return isClosed && frame.count(u'~') >= 4 ? Whole : Incomplete;
    }
    case u'N': {
        // After 5 messages a count of 7 means 2 in this frame, so 2 + 3 * 2 = 8 separators. qMax
        // covers the -1 before an announcement.
        const int messages = frame.mid(2, 6).toInt() - qMax(m_number, 0);
        const qsizetype ends = frame.count(u'~');
        if (messages > 0)
            return ends >= 2 + 3 * messages ? Whole : Incomplete;
        return frame.endsWith(u'~') ? PerhapsWhole : Incomplete;
    }
    }
    return PerhapsWhole;
}

bool CommPort::ForbiddenChars(QStringView text, bool allowSquareBrackets) {
    // The flag frees "]" alone; "[" passes either way.
    return std::any_of(text.begin(), text.end(), [allowSquareBrackets](QChar c) {
        return c == u'~' || c == u'#' || c == u'|' || c == u'\'' || (c == u']' && !allowSquareBrackets);
    });
}

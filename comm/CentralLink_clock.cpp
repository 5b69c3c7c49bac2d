#include "comm/CentralLink.h"

#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "platform/clock.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int TimeWidth = 30;
constexpr int FirstTime = 19; // behind kind, company and device
constexpr int AnswerTime = FirstTime + TimeWidth;
constexpr qsizetype LineWithTimes = FirstTime + 3 * TimeWidth;
constexpr int MillisecondsADay = 24 * 60 * 60 * 1000;
constexpr int LongestTraceMs = 2 * 60 * 1000;

// Between two moments that are counted from midnight. A clock that was set back a little meanwhile is no
// midnight.
int secondsBetween(int from, int to) {
    const bool isNextDay = from - to > MillisecondsADay / 2;
    return std::max(0, isNextDay ? to - from + MillisecondsADay : to - from) / 1000;
}

} // namespace

void CentralLink::StartTrace() {
    m_trace.clear();
    m_isTracing = true;
    m_traceStart = clockwork::tickCount();
    Comm.BolAddTime = true;
}

void CentralLink::StopTrace() {
    m_clockCorrectionPending = false;
    m_isTracing = false;
    Comm.BolAddTime = false;
    hideSyncNotice();
}

void CentralLink::hideSyncNotice() {
    if (std::exchange(m_showsSync, false) && messageWindow().hide)
        messageWindow().hide();
}

void CentralLink::CollectTrace(const QString &frame) {
    if (!m_isTracing && m_clockCorrectionPending) {
        if (program().device.KI && messageWindow().showNoticeWithBar) {
            messageWindow().showNoticeWithBar(VarnekLan::GetMessageText(u"SyncOffLine"_s));
            m_showsSync = true;
        }
        StartTrace();
    }
    if (!m_isTracing)
        return;
    if (frame.startsWith(u"#H"_s))
        m_trace.append(frame.mid(1) + VarnekUtiCommon::GetNowStampMs().rightJustified(TimeWidth));
    if (!m_trace.isEmpty() && m_clockCorrectionPending) {
        StopTrace();
        CorrectClockFromCentral();
    } else if (clockwork::tickCount() - m_traceStart >= LongestTraceMs) {
        StopTrace();
    }
}

void CentralLink::correctClockSoon() {
    m_clockCorrectionPending = Comm.BolAddTime = true;
    if (m_stage == InSession) // where much happens, no silence would bring the question
        SendWhoToPort(false);
}

void CentralLink::askForTime() {
    m_timeAsked = clockwork::tickCount();
    if (!m_clockCorrectionPending)
        StartTrace();
    correctClockSoon();
}

// The program's clock runs by the computer's one, which a time server may set at any time, often just after
// the start. The station's time still holds then, and is soon asked for again. So it is now and then: only
// one of the two may have summer time.
void CentralLink::superviseClock() {
    constexpr int leastMs = 1000, everyMs = 5 * 60'000;
    const qint64 lead = clockwork::clockLead();
    const qint64 moved = lead - std::exchange(m_clockLead, lead);
    const bool wasSet = std::abs(moved) >= leastMs;
    if (wasSet && m_hasStationTime)
        Regional::SetNow(Regional::SafeNow().addMSecs(-moved));
    if (wasSet || clockwork::tickCount() - m_timeAsked >= everyMs)
        askForTime();
}

// The station's time when it answered, later by the time that the exchange took, and by what has passed
// since.
void CentralLink::CorrectClockFromCentral() {
    if (m_trace.first().size() < LineWithTimes)
        return;
    const QString line = std::exchange(m_trace, {}).first();
    const auto times = VarnekUtiCommon::ParseReplyTimeFields(line);
    QDateTime now;
    if (times) {
        const int received = times->received.milliseconds;
        now = VarnekUtiCommon::StampToDate(times->answered.stamp)
                  .addSecs(secondsBetween(times->sent.milliseconds, received) +
                           secondsBetween(received, clockwork::millisecondsToday()));
        if (std::abs(Regional::SafeNow().secsTo(now)) > 1) // or it would go to and fro
            Regional::SetNow(now);
        m_hasStationTime = true;
    }
    if (times && std::abs(Regional::SafeNow().secsTo(now)) <= 1)
        return;
    // The link goes on while the user reads it.
    const QString wanted = times ? localform::dateText(now) : line.mid(AnswerTime, TimeWidth).trimmed();
    QMetaObject::invokeMethod(
        this, [wanted] { VarnekLan::ShowMessage(u"90"_s, localform::dateText(Regional::SafeNow()), wanted); },
        Qt::QueuedConnection);
}

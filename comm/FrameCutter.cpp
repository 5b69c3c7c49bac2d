/*
 * Collects received text in m_rest and cuts it at each "#", dropping what precedes the first one.
 * The last piece has no following "#" to mark its end, so CommPort::completeness decides: a whole
 * frame leaves at once, anything else stays for the next add or for flush.
 */
#include "comm/FrameCutter.h"

namespace {

constexpr int WaitForRestMs = 2000;
constexpr int WaitForMoreMs = 50; // of a frame that may be whole: some kinds have several lengths

} // namespace

QStringList FrameCutter::add(const QString &block) {
    m_rest += block;
    const qsizetype start = m_rest.indexOf(u'#');
    m_rest.remove(0, start < 0 ? m_rest.size() : start);
    QStringList frames;
    for (qsizetype next = m_rest.indexOf(u'#', 1); next > 0; next = m_rest.indexOf(u'#', 1)) {
        const QString frame = m_rest.first(next);
        m_rest.remove(0, next);
        if (frames.isEmpty() || frames.last() != frame)
            frames.append(frame);
    }
    if (m_port.completeness(m_rest) == CommPort::Whole) {
        if (frames.isEmpty() || frames.last() != m_rest)
            frames.append(m_rest);
        m_rest.clear();
    } else if (m_rest.size() > CommPort::LongestFrame) {
        // Gives up a piece of more than 65536 characters, so that m_rest can't grow without end.
        m_rest.clear();
    }
    return frames;
}

int FrameCutter::millisecondsToWait() const {
    if (m_rest.isEmpty())
        return 0;
    return m_port.completeness(m_rest) == CommPort::PerhapsWhole ? WaitForMoreMs : WaitForRestMs;
}

QStringList FrameCutter::flush() {
    const QString frame = std::exchange(m_rest, {});
    return frame.size() > 2 ? QStringList(frame) : QStringList();
}

/*
 * Counts failed attempts and turns the count into a waiting time, held as the tick count at which
 * the wait ends.
 */
#include "data/people/WrongLogins.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

int WrongLogins::add() {
    constexpr int patience = 2;
    constexpr int longestWait = 60;
    // With failures counted from 1, the first two cost nothing, the third waits 3 seconds, the
    // fourth 4, and from the sixtieth on it stays at 60.
    const int seconds = ++m_count <= patience ? 0 : std::min(m_count, longestWait);
    m_end = clockwork::tickCount() + seconds * 1000;
    return seconds;
}

int WrongLogins::secondsLeft() const {
    // Adding 999 rounds up, so 1 ms left still reads as 1 second and 0 means the wait is over.
    return int(std::max<qint64>(0, m_end - clockwork::tickCount() + 999) / 1000);
}

int WrongLogins::secondsSinceWait() const {
    return int(std::max<qint64>(0, clockwork::tickCount() - m_end) / 1000);
}

QString WrongLogins::text() const {
    const QString wrong = VarnekLan::TranslateText(u"8"_s);
    const int seconds = secondsLeft();
    return seconds == 0 ? wrong
                        : wrong + u"\r\n"_s + VarnekLan::TranslateText(u"PleaseWait"_s) + u' ' +
                              QString::number(seconds);
}

Regi WrongLogins::entry(const QString &person, const QString &place) {
    Regi entry;
    entry.Level = 4;
    entry.DateTime = VarnekUtiCommon::GetNowStamp();
    entry.Subject = QString(person + u" 3 wrong passwords on "_s + place).trimmed();
    return entry;
}

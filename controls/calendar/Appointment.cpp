/*
 * Turns hour texts into numbers and keeps the appointments in a list that is searched by key.
 * HourMinute reads its parts through byteOf and throws when one doesn't fit, while HourRange
 * catches that for its two halves separately. ColAppointment checks keys and positions before it
 * changes the list.
 */
#include "controls/calendar/Appointment.h"
#include "platform/RunTimeError.h"

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

// The number at the beginning, without blanks; 0 without one.
quint8 byteOf(QString text) {
    text.remove(u' ');
    qsizetype length = 0;
    bool hasPoint = false;
    // A minus counts only at the very beginning and a point only once, so "7h30" gives 7.
    while (length < text.size() && (text[length].isDigit() || (length == 0 && text[length] == u'-') ||
                                    (!hasPoint && text[length] == u'.'))) {
        hasPoint = hasPoint || text[length] == u'.';
        ++length;
    }
    // A half goes to the even neighbour: "8.5" gives 8, "9.5" gives 10. The range is checked after
    // rounding.
    const double number = std::nearbyint(text.left(length).toDouble());
    if (number < 0 || number > 255)
        throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    return quint8(number);
}

void readOrKeep(HourMinute &time, const QString &text) {
    try {
        time.FromString(text);
    } catch (const RunTimeError &) { // the other half still counts
    }
}

} // namespace

QString HourMinute::ToString() const {
    return u"%1:%2"_s.arg(Hour, 2, 10, QChar(u'0')).arg(Minutes, 2, 10, QChar(u'0'));
}

void HourMinute::FromString(const QString &text) {
    const qsizetype colon = text.indexOf(u':');
    // Both parts are read before anything is assigned, so bad minutes leave the old hour too.
    const HourMinute read{byteOf(colon < 0 ? text : text.left(colon)),
                          colon < 0 ? quint8(0) : byteOf(text.mid(colon + 1))};
    *this = read;
}

QTime HourMinute::ToDate() const {
    const QTime time(Hour, Minutes);
    // 24:00 or 08:60 can be held but ends here.
    if (!time.isValid())
        throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    return time;
}

void HourRange::FromString(const QString &text) {
    // There is at least one part even for an empty text, so parts[0] exists.
    const QStringList parts = text.split(u'-');
    readOrKeep(InitialHour, parts[0]);
    if (parts.size() > 1)
        readOrKeep(FinalHour, parts[1]);
}

QList<HourRange> HourRange::listFromString(const QString &text) {
    QList<HourRange> ranges;
    for (const QString &part : text.split(u',', Qt::SkipEmptyParts)) {
        // Starts from 00:00-00:00, which is what an unreadable or missing half keeps: "8" becomes
        // 08:00-00:00.
        ranges.emplaceBack();
        ranges.last().FromString(part);
    }
    return ranges;
}

int Appointment::Duration() const {
    // Throws through ToDate when either time is no time of day.
    return std::abs(InitialHour.ToDate().secsTo(FinalHour.ToDate())) / 60;
}

Appointment &ColAppointment::Add(const QDate &day, const QString &initialHour, const QString &finalHour,
                                 int color, const QString &text, const QString &key) {
    // Filled completely before the list is touched, so an unreadable hour adds nothing.
    Appointment item{.Day = day, .Color = color, .Text = text, .Key = key};
    item.InitialHour.FromString(initialHour);
    item.FinalHour.FromString(finalHour);
    if (key.isEmpty()) {
        // Numbers given out are not used again: after k1 to k3, removing k3 makes the next one k4.
        // The loop passes over keys that a caller chose.
        m_lastNumber = std::max(m_lastNumber, Count());
        do {
            item.Key = u"k%1"_s.arg(++m_lastNumber);
        } while (find(item.Key));
    } else if (find(key)) {
        constexpr int keyExists = 457;
        throw RunTimeError(keyExists, u"There is an appointment with the key "_s + key + u" already"_s);
    }
    m_items.append(item);
    // The reference holds only until the list changes, as does the pointer from find.
    return m_items.last();
}

const Appointment *ColAppointment::find(const QString &key) const {
    const auto found = std::ranges::find(m_items, key, &Appointment::Key);
    return found == m_items.end() ? nullptr : &*found;
}

qsizetype ColAppointment::placeOf(const QString &key) const {
    const Appointment *found = find(key);
    if (!found)
        throw RunTimeError(RunTimeError::InvalidArgument, u"There is no appointment with the key "_s + key);
    return found - m_items.constData();
}

const Appointment &ColAppointment::Item(int position) const {
    if (position < 1 || position > Count())
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    return m_items[position - 1];
}

void ColAppointment::Remove(int position) {
    // Called for its range check alone, which throws before anything is removed.
    Item(position);
    m_items.removeAt(position - 1);
}

void ColAppointment::sortByStart() {
    // The stable sort keeps the reversed order among equal starts: from A, B, both at 08:00, it
    // makes B, A.
    std::ranges::reverse(m_items);
    std::ranges::stable_sort(m_items, [](const Appointment &a, const Appointment &b) {
        return std::tuple(a.Day, a.InitialHour.Hour, a.InitialHour.Minutes) <
               std::tuple(b.Day, b.InitialHour.Hour, b.InitialHour.Minutes);
    });
}

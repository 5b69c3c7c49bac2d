/*
 * Turns date and time entries into the stamps of a period, and stamps back into entries or a
 * caption. What was typed is checked before it is used, and a bound with an invalid part keeps the
 * stamp it had. Callers can therefore pass in a period that already holds and have only the valid
 * bounds replaced.
 */
#include "app/periodEntries.h"

#include "core/common/VarnekUtiCommon.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampToDate;

namespace {

void setBound(const ui::TextBox *date, const ui::TextBox *time, const QString &usualTime,
              const QString &seconds, QString &stamp) {
    // A missing or empty time is fine, since the usual one takes its place. Otherwise it must be a
    // time with or without seconds.
    const bool isTime = !time || time->text().isEmpty() ||
                        VarnekUtiCommon::IsValidValue(time->text(), VarnekUtiCommon::TimeWithSecondsValue) ||
                        VarnekUtiCommon::IsValidValue(time->text(), VarnekUtiCommon::TimeValue);
    if (date->text().isEmpty() || !isTime ||
        !VarnekUtiCommon::IsValidValue(date->text(), VarnekUtiCommon::DateValue))
        return;
    // Without seconds, an end typed as 14:30 becomes 14:30:59, so the last minute belongs to the
    // period in full. An empty end becomes 23:59:59.
    const QString timeText = (!time || time->text().isEmpty() ? usualTime : time->text()) + seconds;
    stamp =
        VarnekUtiCommon::DateToStamp(VarnekUtiCommon::ParseDateText(date->text() + u' ' + timeText, true));
}

QString timeText(const QDateTime &date, bool withSeconds) {
    return withSeconds ? localform::longTime(date) : localform::shortTime(date);
}

} // namespace

void modMain::SetPeriodDayBounds(bool withSeconds, const PeriodEntries &entries, QString &from, QString &to) {
    setBound(entries.fromDate, entries.fromTime, withSeconds ? u"00:00:00"_s : u"00:00"_s,
             withSeconds ? u""_s : u":00"_s, from);
    setBound(entries.toDate, entries.toTime, withSeconds ? u"23:59:59"_s : u"23:59"_s,
             withSeconds ? u""_s : u":59"_s, to);
}

void modMain::SetPeriodCaption(const QString &from, const QString &to, ui::Label *label, bool withSeconds) {
    const QDateTime start = StampToDate(from);
    label->setCaption(localform::shortDate(start) + u' ' + localform::shortTime(start) + u" -> "_s +
                      timeText(StampToDate(to), withSeconds));
}

void modMain::SetDateControlValue(const QString &date, ui::TextBox *dateEntry, ui::TextBox *timeEntry,
                                  bool withSeconds) {
    // Blanks alone count as empty, too; they must not reach the parser, whose result would then be
    // shown as a date.
    const bool isEmpty = date.trimmed().isEmpty();
    const QDateTime when = isEmpty ? QDateTime() : VarnekUtiCommon::ParseDateText(date, true);
    dateEntry->setText(isEmpty ? QString() : localform::shortDate(when));
    timeEntry->setText(isEmpty ? QString() : timeText(when, withSeconds));
}

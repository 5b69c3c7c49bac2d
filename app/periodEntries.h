// Periods in entries and captions of screens: dates and times of day are entries of their own.
#pragma once
#include "platform/ui/Label.h"
#include "platform/ui/TextBox.h"

namespace modMain {

struct PeriodEntries {
    const ui::TextBox *fromDate;
    const ui::TextBox *toDate;
    const ui::TextBox *fromTime = nullptr;
    const ui::TextBox *toTime = nullptr;
};
// Missing and empty times are the beginning and the end of the day; without a date the stamp stays.
// withSeconds: the times have seconds.
void SetPeriodDayBounds(bool withSeconds, const PeriodEntries &entries, QString &from, QString &to);

// The end without its day, with or without seconds.
void SetPeriodCaption(const QString &from, const QString &to, ui::Label *label, bool withSeconds = false);
// An empty date empties both.
void SetDateControlValue(const QString &date, ui::TextBox *dateEntry, ui::TextBox *timeEntry,
                         bool withSeconds);

} // namespace modMain

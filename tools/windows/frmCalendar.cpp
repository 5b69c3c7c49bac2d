/*
 * Opens the calendar on the last minute of a year, once without and once with the time.
 */
#include "app/frmCalendar.h"
#include "platform/ui/TextBox.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static ui::TextBox *dateBox() {
    // Static, because the calendar gets the box's address and stays open after this function
    // returns.
    static ui::TextBox box;
    box.setText(u"31/12/2024 23:59"_s);
    return &box;
}

static const Windows windows{
    window<frmCalendar>("frmCalendar",
                        [](frmCalendar &form) { form.open(dateBox(), frmCalendar::NoTime, false); }),
    window<frmCalendar>("frmCalendar.time",
                        [](frmCalendar &form) { form.open(dateBox(), frmCalendar::WithSeconds, false); }),
};

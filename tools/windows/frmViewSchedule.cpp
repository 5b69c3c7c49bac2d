/*
 * Provides the schedule view as a list, a chart, a histogram of needs, enlarged and with its
 * periods. Each window starts with showOrders, which searches and selects an order, and most then
 * press a button through press. The period moves with the present time, so the orders shown depend
 * on the day.
 */
#include "scheduling/frmViewSchedule.h"
#include "core/common/Regional.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

namespace {

// Two days of the example plant, with one order selected.
void showOrders(frmViewSchedule &form) {
    // Static, because the request keeps only its address.
    static ui::Form caller(u"frmCaller"_s);
    // Read once; the period reaches from two days before to two days after it.
    const QDateTime now = Regional::SafeNow();
    form.ShowIt({.from = VarnekUtiCommon::DateToStamp(now.addDays(-2)),
                 .to = VarnekUtiCommon::DateToStamp(now.addDays(2)),
                 .refresh = true,
                 .search = true,
                 .returnTo = &caller});
    auto *list = form.find<ui::DrawGrid>(u"grdSchedule"_s);
    // Without orders there is nothing to select, and the form stays as the search left it.
    if (list->rows() == 0)
        return;
    // Starting above the first row, the Down key moves to row 0 through the form's own key
    // handling.
    list->setRow(-1);
    int code = ui::KeyDown; // the first one works and has a history
    emit form.keyPressed(code, 0);
}

void press(frmViewSchedule &form, const QString &button) {
    showOrders(form);
    emit form.find<TarskButton>(button)->clicked();
}

} // namespace

static const Windows windows{
    window<frmViewSchedule>("frmViewSchedule", &showOrders),
    window<frmViewSchedule>("frmViewSchedule.chart",
                            [](frmViewSchedule &form) {
                                press(form, u"cmdViewType"_s);
                                // Comes after the switch of view, so the chart is already there
                                // when the new stamp arrives.
                                form.RefreshMng({}, VarnekUtiCommon::GetNowStamp()); // out of date
                            }),
    window<frmViewSchedule>("frmViewSchedule.needs",
                            [](frmViewSchedule &form) {
                                // The same button as for the chart; the box ticked next turns that
                                // view into the histogram.
                                press(form, u"cmdViewType"_s);
                                form.find<ui::CheckBox>(u"chkHistogram"_s)->setValue(ui::CheckTicked);
                            }),
    window<frmViewSchedule>("frmViewSchedule.large",
                            [](frmViewSchedule &form) { press(form, u"cmdGraphExpand"_s); }),
    window<frmViewSchedule>("frmViewSchedule.periods",
                            [](frmViewSchedule &form) { press(form, u"cmdSchePeriods"_s); }),
};

/*
 * Translates between positions in the state box and states, where negative numbers mean a choice
 * of several statuses. The other functions rest on statusAt, so box, colour and filter agree.
 */
#include "scheduling/orderStates.h"

#include "core/common/modCommon.h"
#include "core/ui/colors.h"
#include "data/order/Scst.h"

namespace orderStates {

namespace {

constexpr int positionOfPending = 1; // behind all
constexpr int lastStatus = 7;

// Position 1 is pending, 0 or no selection means all. Further entries are found by their text, not
// by position; the search ends at the last status without comparing it.
int statusAt(const ui::ComboBox *combo, int position) {
    if (position <= positionOfPending)
        return position == positionOfPending ? Pending : All;
    int status = Scst::Draft;
    while (status < lastStatus && Scst::StatusText(status) != combo->list(position))
        ++status;
    return status;
}

} // namespace

int chosen(const ui::ComboBox *combo) {
    return statusAt(combo, combo->listIndex());
}

void choose(ui::ComboBox *combo, int state) {
    for (int position = 0; position < combo->listCount(); ++position) {
        if (statusAt(combo, position) == state)
            return combo->setListIndex(position);
    }
}

void showColour(ui::ComboBox *combo, const ui::ComboBox *other) {
    const int state = chosen(combo);
    combo->setBackColor(state < 0 ? other->backColor()
                                  : modCommon::PresentColor(modCommon::ScheduleStateColorRole(state, false)));
    modGUI_Uti::SetContrastForeColor(combo);
}

void limit(ScheSet::Filter &filter, int state) {
    // Pending sets activeOnly with any status, all sets neither, and a status of 3 filters for
    // just 3.
    filter.activeOnly = state == Pending;
    filter.status = state >= 0 ? state : ScheSet::AnyStatus;
}

} // namespace orderStates

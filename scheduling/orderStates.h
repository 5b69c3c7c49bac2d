// The choice of states above the order lists: all, pending, then single ones (FillScheduleStatusCombo).
#pragma once
#include "data/order/ScheSet.h"
#include "platform/ui/ComboBox.h"

namespace orderStates {

constexpr int All = -1;
constexpr int Pending = -2;

// One of the above, or a status.
int chosen(const ui::ComboBox *combo);
// A state that the list lacks leaves it as it is.
void choose(ui::ComboBox *combo, int state);
// The box has the colour of the chosen status, else that of another one.
void showColour(ui::ComboBox *combo, const ui::ComboBox *other);

void limit(ScheSet::Filter &filter, int state);

} // namespace orderStates

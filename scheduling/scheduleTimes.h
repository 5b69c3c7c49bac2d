// What the dialog and the import of work orders do with typed times and quantities: check them, and estimate
// when the order will end.
#pragma once
#include <QString>
#include <optional>

struct sche;

namespace modGUI_Uti {

// As typed; empty where nothing was.
struct ScheduleInputs {
    QString date; // planned start
    QString time;
    QString startedDate;
    QString startedTime;
    bool checksQuantity = false; // somebody corrects what was made
    QString quantity;
    QString target;
    QString setupTime; // in units of time
    QString teardownTime;
    QString cycleTime;
    QString cycleQuantity;
};

struct InputFault {
    int type; // of value that belongs there (VarnekUtiCommon::ValueType)
    int box;  // 1 start, 2 quantity, 3 target, 4 set-up, 5 tear-down, 6 cycle time, 7 per cycle, 8 time, 9
              // date
};
// The first fault. Empty times that are needed become 00:00:00.
std::optional<InputFault> ValidateScheduleInputs(ScheduleInputs &inputs);

// The duration and the end of an order as it was entered. Where the machine belongs to the person, the due
// date is what counts. Whoever types the duration knows how the machine works.
void ComputeScheduleTimes(sche &order, bool isDurationTyped = false);

// Do two typed dates mean the same? Two empty ones do.
bool SameDateTexts(const QString &a, const QString &b);

} // namespace modGUI_Uti

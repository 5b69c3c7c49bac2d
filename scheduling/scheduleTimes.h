// What the dialog and the import of work orders do with typed times and quantities: check them, and estimate
// when the order will end.
#pragma once
#include <QDateTime>
#include <QString>
#include <optional>

namespace modGUI_Uti {

// As typed; empty where nothing was.
struct ScheduleInputs {
    QString date; // planned start
    QString time;
    QString startedDate;
    QString startedTime;
    QString dueDate;
    QString dueTime;
    bool checksQuantity = false; // somebody corrects what was made
    QString quantity;
    QString target;
    QString setupTime; // in units of time
    QString teardownTime;
    QString cycleTime;
    QString cycleQuantity;

    // For the estimate only
    QString machine;
    QString product;
    int status = 0;
    int estimationMethod = 0; // 0: nominal, as if nothing was made yet; 1: the rest, as the machine's OEE is
    bool isDurationTyped = false; // whoever types it knows how the machine works
    int unitSeconds = 1;
    bool inPercent = false;
    bool isRecurring = false;
};

struct InputFault {
    int type; // of value that belongs there (VarnekUtiCommon::ValueType)
    int box;  // 1 start, 2 quantity, 3 target, 4 set-up, 5 tear-down, 6 cycle time, 7 per cycle, 8 time, 9
              // date
};
// The first fault. Empty times that are needed become 00:00:00.
std::optional<InputFault> ValidateScheduleInputs(ScheduleInputs &inputs);

struct ScheduleEstimate {
    QDateTime end;
    int seconds = 0;
};
// Nothing when there is no estimate: the order has ended, or its due date counts and is not there.
std::optional<ScheduleEstimate> ComputeScheduleTimes(ScheduleInputs inputs);
// The same, and nothing either when an input is wrong.
std::optional<ScheduleEstimate> CheckScheduleTimes(const ScheduleInputs &inputs);

struct ScheduleEnd {
    QString date; // as it is typed
    QString time;
    int seconds = 0;
};
std::optional<ScheduleEnd> GetScheduleEnd(const ScheduleInputs &inputs, bool checked);

// Do two typed dates mean the same? Two empty ones do.
bool SameDateTexts(const QString &a, const QString &b);

} // namespace modGUI_Uti

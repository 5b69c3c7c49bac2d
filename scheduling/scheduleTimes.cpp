#include "scheduling/scheduleTimes.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "data/order/Scst.h"
#include "data/order/orderEstimates.h"
#include "data/people/Pers.h"
#include "platform/regional.h"

#include <limits>

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

namespace modGUI_Uti {

namespace {

const QString midnight = u"00:00:00"_s;

// The moment of a typed date and time; without a time midnight.
std::optional<QDateTime> momentOf(const QString &date, const QString &time) {
    const QString known = time.isEmpty() ? midnight : time;
    if (!IsValidValue(date, DateValue) || !IsValidValue(known, TimeWithSecondsValue))
        return {};
    return localform::toDate(date + u' ' + known);
}

// What was interrupted and is planned again for later goes on then.
QString countsFrom(const QString &now, const QString &planned, const QString &started) {
    return started.isEmpty() || planned > std::max(now, started) ? planned : started;
}

} // namespace

std::optional<InputFault> ValidateScheduleInputs(ScheduleInputs &inputs) {
    if (!IsValidValue(inputs.date, DateValue))
        return InputFault{DateValue, 9};
    if (!inputs.startedDate.isEmpty()) {
        if (!IsValidValue(inputs.startedDate, DateValue))
            return InputFault{DateValue, 1};
        if (inputs.startedTime.isEmpty())
            inputs.startedTime = midnight;
    }
    if (inputs.time.isEmpty())
        inputs.time = midnight;
    if (!IsValidValue(inputs.time, TimeWithSecondsValue))
        return InputFault{TimeWithSecondsValue, 8};
    if (inputs.checksQuantity && !IsValidValue(inputs.quantity, NumberValue))
        return InputFault{NumberValue, 2};
    int box = 3;
    for (const QString *number : {&inputs.target, &inputs.setupTime, &inputs.teardownTime, &inputs.cycleTime,
                                  &inputs.cycleQuantity}) {
        if (!IsValidValue(*number, NumberValue))
            return InputFault{NumberValue, box};
        ++box;
    }
    return {};
}

std::optional<ScheduleEstimate> ComputeScheduleTimes(ScheduleInputs inputs) {
    const Pers &person = CurrentPerson();
    const auto planned = momentOf(inputs.date, inputs.time);
    // Somebody else's machine: its due date is what counts.
    if (inputs.estimationMethod != 0 && person.Id_Proc_Associated(inputs.machine, person.Id_Proc)) {
        const auto due = momentOf(inputs.dueDate, inputs.dueTime);
        if (!due)
            return {};
        const qint64 seconds = planned ? planned->secsTo(*due) : 0;
        return ScheduleEstimate{*due, int(std::clamp<qint64>(seconds, 0, std::numeric_limits<int>::max()))};
    }
    constexpr int firstEnded = 4;
    if (inputs.status >= firstEnded)
        return {};
    const QString now = DateToStamp(Regional::SafeNow());
    const auto started = momentOf(inputs.startedDate, inputs.startedTime);
    const QString start = countsFrom(now, planned ? DateToStamp(*planned) : now,
                                     started ? DateToStamp(*started) : QString());
    const double share = inputs.inPercent ? 0.01 : 1;
    const auto number = [](const QString &text) { return Regional::CSafeDbl(text); };
    if (ValidateScheduleInputs(inputs) || number(inputs.target) == 0 || number(inputs.cycleQuantity) == 0)
        return ScheduleEstimate{StampToDate(std::max(now, start)), 0};
    const bool byOee = inputs.estimationMethod != 0;
    modScheOperations::Work work{
        .machine = inputs.machine,
        .product = inputs.product,
        .done = byOee ? number(inputs.quantity) * share : 0,
        .target = number(inputs.target) * share,
        .setupTime = Regional::CSafeLng(number(inputs.setupTime) * inputs.unitSeconds),
        .teardownTime = Regional::CSafeLng(number(inputs.teardownTime) * inputs.unitSeconds),
        .cycleTime = float(number(inputs.cycleTime) * inputs.unitSeconds),
        .cycleQuantity = float(number(inputs.cycleQuantity) * share),
        .useOEE = byOee && !inputs.isDurationTyped,
        .recount = inputs.isRecurring,
    };
    ScheduleEstimate estimate;
    QString end = modScheOperations::EstimateEndTime(now, work, start, &estimate.seconds);
    if (inputs.status == Scst::Working) { // goes on with what is left, whatever the machine has made for others
        work.done = number(inputs.quantity) * share;
        end = modScheOperations::EstimateEndTime(now, work, now);
    }
    estimate.end = StampToDate(end);
    return estimate;
}

std::optional<ScheduleEstimate> CheckScheduleTimes(const ScheduleInputs &inputs) {
    ScheduleInputs checked = inputs;
    return ValidateScheduleInputs(checked) ? std::nullopt : ComputeScheduleTimes(inputs);
}

std::optional<ScheduleEnd> GetScheduleEnd(const ScheduleInputs &inputs, bool checked) {
    const auto estimate = checked ? CheckScheduleTimes(inputs) : ComputeScheduleTimes(inputs);
    if (!estimate)
        return {};
    return ScheduleEnd{localform::shortDate(estimate->end), localform::longTime(estimate->end),
                       estimate->seconds};
}

bool SameDateTexts(const QString &a, const QString &b) {
    const auto stamp = [](const QString &text) {
        return text.isEmpty() ? QString() : DateToStamp(localform::toDate(text).value_or(QDateTime()));
    };
    return stamp(a) == stamp(b);
}

} // namespace modGUI_Uti

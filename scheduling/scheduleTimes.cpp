/*
 * Checks typed order data box by box up to the first fault, and works out duration and end of an
 * order, either back from its due date or by an estimate. The check also changes its argument:
 * missing times are filled in before they are tested or used.
 */
#include "scheduling/scheduleTimes.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/ScopeGuard.h"
#include "data/order/orderEstimates.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

namespace modGUI_Uti {

static const QString midnight = u"00:00:00"_s;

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
    // Counts along with the list, whose order must therefore match the box numbers of InputFault:
    // a bad teardownTime comes third and gives 5.
    int box = 3;
    for (const QString *number : {&inputs.target, &inputs.setupTime, &inputs.teardownTime, &inputs.cycleTime,
                                  &inputs.cycleQuantity}) {
        if (!IsValidValue(*number, NumberValue))
            return InputFault{NumberValue, box};
        ++box;
    }
    return {};
}

void ComputeScheduleTimes(sche &order, bool isDurationTyped) {
    const Pers &person = CurrentPerson();
    if (order.EstiMethod != 0 && person.Id_Proc_Associated(order.Id_Mach(), person.Id_Proc)) {
        if (order.DueDateCalc != 0)
            order.DueDate = modScheOperations::PlannedEnd(order);
        // Without a due date the former duration and end stay.
        if (order.DueDate.isEmpty())
            return;
        // From 08:00 to 09:30 makes 5400; a due date before the start makes 0.
        order.Esti = std::max(0, SecondsBetween(order.PlannedDate(), order.DueDate));
        order.EstiDateTime = order.DueDate;
        return;
    }
    // Holds only during the estimate: afterwards the order has its own EstiMethod again.
    const ScopedValue<quint8> method(order.EstiMethod, isDurationTyped ? 0 : order.EstiMethod);
    modScheOperations::EstimateAgain(order);
}

// Compares stamps and not the texts, so that two spellings of one date are equal.
bool SameDateTexts(const QString &a, const QString &b) {
    const auto stamp = [](const QString &text) {
        return text.isEmpty() ? QString() : DateToStamp(localform::toDate(text).value_or(QDateTime()));
    };
    return stamp(a) == stamp(b);
}

} // namespace modGUI_Uti

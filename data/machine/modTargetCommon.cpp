/*
 * Works out a rate in pieces a second from several sources in turn. GetTargetRate starts with the
 * values of the standard; its formula may replace them, else the cycle of the order may, and the
 * machine's own cycle fills in where the rate is still 0. Quantities are that rate times seconds,
 * and AddTimeUsageTarget adds them up over the overlap of a time usage and a period.
 */
#include "data/machine/modTargetCommon.h"

#include "core/common/VarnekUtiCommon.h"
#include "data/fields/Calcs.h"
#include "data/fields/fieldCalculations.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/order/sche.h"
#include "data/record/activeProduction.h"
#include "data/record/timeUsageAt.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace modTargetCommon {

namespace {

// Compared as text, nines come after every real stamp and zeros before, so the first keeps a rate
// for good and the second has it asked anew each time.
const QString neverAgain = u"99999999999999"_s;
const QString alwaysAgain = u"00000000000000"_s;

// Sets the rate as the fields of the production give it. False when they don't have what the formula needs.
bool calculate(const RateQuestion &question, const QString &formula, TargetRate &target) {
    const QString production =
        question.production.isEmpty()
            ? modMain::GetMachineActiveProduction(question.machine, question.dateTime).Id
            : question.production;
    const EdbRows started(
        {.table = u"TSPR"_s, .fields = u"MachDate"_s, .where = u"Id="_s + sqlText(production)});
    const QString start = started ? VarnekUtiCommon::StampOf(started.text("MachDate")) : QString();
    // Nothing in the target has changed yet, so the caller goes on with the standard's values.
    if (start.isEmpty())
        return false;
    // The fields belong to the standard that was in force when the production began.
    const QString timeUsage = modMain::GetMachineTimeUsageAt(question.machine, start, Tius::Production);
    // Swaps the time usage within the standard's id: for machine M1, "M1-0-P" becomes "M1-2-P" if
    // time usage 2 was in force at the start. The fields are then looked up by this id.
    if (!timeUsage.isEmpty())
        target.standard.replace(question.machine + u'-' + question.timeUsage + u'-',
                                question.machine + u'-' + timeUsage + u'-');
    // The calculation starts from the standard's cycle, but in a local copy, so that the target
    // keeps its own until the result is accepted.
    modFields::FoundCycle cycle = {.cycleTime = target.cycleTime, .cycleQuantity = target.cycleQuantity};
    const float rate = GetCalculatedRate({.machine = question.machine,
                                          .dateTime = question.dateTime,
                                          .product = question.product,
                                          .standard = target.standard,
                                          .formula = formula,
                                          .production = production},
                                         cycle);
    // New standards have the machine's calculation of quantities, which tells nothing of the time.
    if (rate == 0 && !cycle.bothKnown)
        return false;
    target.rate = rate;
    target.datesBased = cycle.isDatesBased;
    target.cycleTime = cycle.cycleTime;
    target.cycleQuantity = cycle.cycleQuantity;
    // With only part of the cycle known, the rate is stored but the answer is false: GetTargetRate
    // then prefers the order's cycle and keeps this rate if there is none. A rate of 0 with both
    // known counts as an answer.
    return cycle.bothKnown;
}

bool findOrderCycle(const RateQuestion &question, TargetRate &target) {
    const auto find =
        question.scheduleByTime ? &sche::GetCyclesByProcessAndDateAndTime : &sche::ActiveGetCycles;
    float time = 0;
    float quantity = 0;
    if (!find(question.machine, question.dateTime, time, quantity))
        return false;
    target.cycleTime = time;
    target.cycleQuantity = quantity;
    // 5 pieces in 20 seconds are 0.25 pieces a second.
    target.rate = quantity / time;
    return true;
}

} // namespace

float GetCalculatedRate(const FormulaQuestion &question, modFields::FoundCycle &cycle) {
    Calcs calculation;
    if (!record::loadById(question.formula, calculation) || calculation.Alg.isEmpty())
        return 0;
    // The product and the standard decide which fields there are; their values then come from the
    // production's record, and the formula works on this set.
    FieldSet fields = modFields::ownerFieldDefs(u"ProF"_s, question.product, question.standard,
                                                modFields::AllKinds, question.machine);
    modFields::ReadFieldValuesInto(fields, u"ProF"_s, u"PrFi"_s, question.production);
    return modFields::CalculateFieldValues({.machine = question.machine,
                                            .dateTime = question.dateTime,
                                            .variables = calculation.Vars,
                                            .formula = calculation.Alg,
                                            .referenceDate = question.referenceDate},
                                           cycle, fields);
}

TargetRate GetTargetRate(const RateQuestion &question) {
    TargetRate target;
    Mtp2::Rate standard;
    const bool hasStandard =
        Mtp2::GetNPC(question.machine, question.timeUsage, question.product, question.dateTime, standard);
    if (hasStandard) {
        target.rate = standard.rate;
        target.NPCAuto = standard.NPCAuto;
        target.standard = standard.Id;
        target.cycleTime = standard.CycleT;
        target.cycleQuantity = standard.CycleQ;
        target.operationTime = standard.OperationTime;
    }
    const bool hasFormula = hasStandard && !standard.Id_Calc.isEmpty();
    // The result depends on the fields of a production, so it is not kept, not even when the
    // formula gives nothing and another source steps in.
    if (hasFormula)
        target.validUntil = alwaysAgain;
    if (!hasFormula || !calculate(question, standard.Id_Calc, target)) {
        if (question.useSchedule && findOrderCycle(question, target)) {
            target.validUntil = alwaysAgain;
        } else if (target.rate == 0) {
            // The machine's own cycle does not depend on the moment asked for, so without a
            // formula it may be kept for good. With one, the zeros stay, because the formula may
            // give a rate next time. A rate from the standard alone leaves validUntil empty, which
            // also means asking anew.
            target.rate = Mach::GetNPC(question.machine, target.cycleTime, target.cycleQuantity);
            if (!hasFormula)
                target.validUntil = neverAgain;
        }
    }
    // A negative rate would lower the totals that are added up from it.
    target.rate = std::max(target.rate, 0.F);
    return target;
}

float GetTargetQuantity(const RateQuestion &question, int seconds) {
    return std::max(GetTargetRate(question).rate * float(seconds), 0.F);
}

void AddTimeUsageTarget(const TargetPeriod &period, const QString &timeUsage, const QString &start,
                        QString end, double &total) {
    // An open time usage lasts until the machine's next TSTU record. If there is none either, the
    // end of the period limits it below.
    if (end.isEmpty())
        end = modMain::GetFollowingRecord(u"TSTU"_s, period.machine, start);
    // The overlap runs from the later start to the earlier end. A time usage from 8:00 to 12:00
    // and a period from 10:00 to 14:00 share 7200 seconds, at 0.25 pieces a second 1800 pieces.
    // Without an overlap, from is not before until and nothing is added.
    const QString from = std::max(start, period.start);
    const QString until = end.isEmpty() ? period.end : std::min(end, period.end);
    if (from < until) {
        const qint64 seconds = clockwork::secondsBetween(VarnekUtiCommon::StampToDate(from),
                                                         VarnekUtiCommon::StampToDate(until));
        // The rate is asked for at the end of the period, not of the overlap, so all time usages
        // of one period are judged at the same moment.
        total += GetTargetQuantity({.machine = period.machine,
                                    .timeUsage = timeUsage,
                                    .product = period.product,
                                    .dateTime = period.end,
                                    .production = period.production,
                                    .useSchedule = true},
                                   int(seconds));
    }
}

} // namespace modTargetCommon

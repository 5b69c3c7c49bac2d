// How fast a machine should make a product: by the formula of its standard, the cycle of the work order, the
// standard itself, or the machine's own cycle.
#pragma once
#include "data/fields/fieldCalculations.h"

namespace modTargetCommon {

struct RateQuestion {
    QString machine;
    QString timeUsage;
    QString product;
    QString dateTime;
    QString production = {};     // record whose fields a formula reads; empty: the one that is active then
    bool useSchedule = false;    // the work order's cycle goes before the standard's
    bool scheduleByTime = false; // of the order planned last until then, not of the one that works then
};
struct TargetRate {
    float rate = 0; // pieces a second
    int NPCAuto = 0;
    QString standard; // Mtp2.Id
    bool datesBased = false;
    float cycleTime = 0;
    float cycleQuantity = 0;
    float operationTime = 0;
    // Until when the rate may be used again: always ask anew when it is empty or all zeros.
    QString validUntil;
};
TargetRate GetTargetRate(const RateQuestion &question);
float GetTargetQuantity(const RateQuestion &question, int seconds); // pieces

struct FormulaQuestion {
    QString machine;
    QString dateTime;
    QString product;
    QString standard;
    QString formula;    // id of the calculation
    QString production; // whose fields it reads
    QString referenceDate = {};
};
// 0 without a formula.
float GetCalculatedRate(const FormulaQuestion &question, modFields::FoundCycle &cycle);

struct TargetPeriod {
    QString machine;
    QString product;
    QString start;
    QString end;
    QString production;
};
// Adds what should be made while a time usage and the period overlap.
void AddTimeUsageTarget(const TargetPeriod &period, const QString &timeUsage, const QString &start,
                        QString end, double &total);

} // namespace modTargetCommon

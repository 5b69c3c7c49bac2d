// Limits and colours of indicators.
#pragma once
#include "data/machine/Targets.h"

#include <QString>

struct Mach;

namespace modMain {

// Of the product on the machine, else of the machine.
bool GetMachineTargets(const QString &machine, const QString &product, Targets &targets);
// "78%<79%"; with decimals where whole numbers would hide the difference.
QString ComparedPercents(double value, QChar sign, double limit);
enum Indicator { OEE, OperativeOEE, OCE, OPCE };
// The colour of a value in percent against the limits, and its label. OEE figures without a time base are not
// applicable.
int ShowOEELabel(const Targets &targets, float value, float timeBase, int indicator, QString &label);
int GetThresholdColor(const Mach &machine, int mtbf, int mttr, int failures);

} // namespace modMain

// What screens and records ask again and again: kinds of products, limits and colours of indicators, id
// lists. The parts of this module that need windows stand with those.
#pragma once
#include "data/machine/Targets.h"

#include <QString>

struct Mach;

namespace modMain {

// --- Lists (modMain_lookups.cpp)
// The ids of the first comma list that are also in the second, each once.
QString IntersectLists(const QString &first, const QString &second);
// Drops what Mach::LoadFiltered keeps for an area, or everything.
void ClearMachineListCache(const QString &line = {});

// --- Texts and rights (modMain_people.cpp)
QString InOutText(double inOut); // IN or OUT
// A stamp as people read it, always with its time; empty for an empty one.
QString DateWithMidnight(const QString &stamp);
// Limits a selection of persons, joined with PeMa, to those whose machine is one of that person's.
QString GetPersonMachineFilter(bool seesAll, const QString &person);

// --- Products (modMain_lookups.cpp)
enum ProdType { GoodProduct, Scrap, Rework, NoProduct = 255 };
int GetProdType(const QString &product);
QString GetProdTypeText(int type);

// --- Indicators (modMain_indicators.cpp)
// Of the product on the machine, else of the machine.
bool GetMachineTargets(const QString &machine, const QString &product, Targets &targets);
enum Indicator { OEE, OperativeOEE, OCE, OPCE };
// The colour of a value against the machine's limits, and its label. OEE figures without a time base are not
// applicable.
int ShowOEELabel(const QString &machine, const QString &product, float value, float timeBase, int indicator,
                 QString &label);
int GetThresholdColor(const Mach &machine, int mtbf, int mttr, int failures);

} // namespace modMain

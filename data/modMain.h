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
// The same for LineSet::LoadFiltered.
void ClearAreaListCache(const QString &line = {});

// --- Texts and rights (modMain_people.cpp)
QString InOutText(double inOut); // IN or OUT
// A stamp as people read it, always with its time; empty for an empty one.
QString DateWithMidnight(const QString &stamp);
// Limits a selection of persons, joined with PeMa, to those whose machine is one of that person's.
QString GetPersonMachineFilter(bool seesAll, const QString &person);
// Does the current person hold the role, generally or in that area?
bool UserHasLineRole(int role, const QString &line);

QString GetOrderActiveText(int state);
QString GetSPCItemTypeText(int type);
// The teams that a person is in: rows of Team::Load, and the members of each.
void GetTeamsOfPerson(const QString &person, QStringList &teams, QStringList &members);
// A time of day (hh:mm:ss) within a period becomes a stamp: of its first day, or of the last one behind
// midnight.
QString TimeOfDayToStamp(const QString &start, const QString &end, const QString &time);

// --- States (modMain_lookups.cpp)
// The time usage of a machine at a moment; with a type the last one of that type. Empty when nothing is known
// in the days that live records reach back.
constexpr int AnyTimeUsage = 255;
QString GetMachineTimeUsageAt(const QString &machine, const QString &dateTime, int type,
                              QString *start = nullptr);

// --- Products (modMain_lookups.cpp)
enum ProdType { GoodProduct, Scrap, Rework, NoProduct = 255 };
int GetProdType(const QString &product);
QString GetProdTypeText(int type);

// --- Indicators (modMain_indicators.cpp)
// Of the product on the machine, else of the machine.
bool GetMachineTargets(const QString &machine, const QString &product, Targets &targets);
enum Indicator { OEE, OperativeOEE, OCE, OPCE };
// The colour of a value in percent against the limits, and its label. OEE figures without a time base are not
// applicable.
int ShowOEELabel(const Targets &targets, float value, float timeBase, int indicator, QString &label);
int GetThresholdColor(const Mach &machine, int mtbf, int mttr, int failures);

} // namespace modMain

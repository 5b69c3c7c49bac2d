// Texts and lists that other records and screens keep of user-defined fields: the current ones, if no others
// are given.
#pragma once
#include "data/fields/FieldSet.h"

namespace modFields {

enum FieldClass {
    Generic = 0,
    UnitOfMeasure = 1,
    CycleT = 2,
    CycleQ = 3,
    Lot = 4,
    Enterprise = 5,
    Site = 6,
    Area = 7,
    ProcessCell = 8,
    StorageZone = 13,
    StorageUnit = 14,
    ControlModule = 18,
    EquivalenceFactor = 19,
    NumericFactor = 20,
};
QString GetFieldClassName(int fieldClass); // empty from 19 on

// Choices from stock show a quantity behind the value, which is no part of it: "L-100 [25]".
QString AppendBracketNumber(const QString &text, double number);

QString GetFieldValuePairsText(); // "LOT;L-100;COLOR;red;"
struct VarsAndValues {
    QStringList variables;
    QStringList values; // the first one of each
};
VarsAndValues GetFieldVarsAndFirstValues(int count, bool skipOrderFields);

// One item a field, joined by tabs; only those that tell stock apart when it is asked for.
constexpr int AnyType = 24;
QString GetFieldDescsText(bool onlyStock);
QString GetFieldClassesText(bool onlyStock);
QString GetFieldValuesByTypeText(bool onlyStock, int type = AnyType, const FieldSet &set = fields());

// What the ERP system gets.
struct FieldsByClass {
    QString unitOfMeasure;
    QString lot;
    QString materialUse;
    QString equipment; // "value|class", joined by tabs
    QString locations; // the same
    double factor = 1;
    QString generic; // "variable|value", joined by tabs
};
FieldsByClass SplitFieldsByClass(const FieldSet &set);

// Do the values hold what somebody searches for? With a description only that field counts.
bool MatchFieldValues(const QString &searched, const QString &description = {},
                      const FieldSet &set = fields());

} // namespace modFields

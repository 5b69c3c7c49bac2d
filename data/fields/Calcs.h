// Calculations (table Calc) that machines, standards and user-defined fields refer to.
#pragma once
#include "core/db/Record.h"

struct Calcs {
    QString Id;
    QString Vars;  // comma list of variable names
    QString Units; // comma list, one for each
    QString Alg;   // the formula, with the variables in double quotes

    static constexpr const char *table = "Calc";
    static constexpr auto columns() {
        return record::columns<Calcs>(
            {{"Id", &Calcs::Id}, {"Vars", &Calcs::Vars}, {"Units", &Calcs::Units}, {"Alg", &Calcs::Alg}});
    }
    static QString Properties() { return QStringLiteral("name\tvariables\tunits\tformula"); }

    // Rows of all columns, each followed by a tab, in the order of character codes.
    static QStringList Load(const QString &id = {});
    bool GetRecord(const QString &id);
    bool Insert(QString *error = nullptr) const; // nothing is sent for one that exists: true
    static bool Delete(const QString &id);       // after asking data/usersOf.h
};

// The texts of value lists: what a user-defined field offers to choose from, or the conditions that its
// numbers must meet.
#pragma once
#include "core/db/Record.h"

struct Comv {
    QString Id_Comb; // the list
    QString Val;

    static constexpr const char *table = "ComV";
    static constexpr auto columns() {
        return record::columns<Comv>({{"Id_Comb", &Comv::Id_Comb}, {"Val", &Comv::Val}});
    }

    // In the order of the alphabet. Empty for an empty id and for a list that there is not.
    static QStringList Load(const QString &list);
    static bool Insert(const QString &list, const QString &value, QString *error = nullptr);
    static bool Delete(const QString &list, QString *error = nullptr); // all values of the list
};

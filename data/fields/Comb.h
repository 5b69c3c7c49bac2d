// Named lists of what a user-defined field offers to choose from; their values are Comv records.
#pragma once
#include "core/db/Record.h"

struct Comb {
    QString Id;
    QString Desc;

    static constexpr const char *table = "Comb";
    static constexpr auto columns() {
        return record::columns<Comb>({{"Id", &Comb::Id}, {"Desc", &Comb::Desc}});
    }

    static QStringList Load();     // the ids
    static QStringList LoadFull(); // id, tab, description
    static bool Insert(const QString &id, const QString &description, QString *error = nullptr);
    static bool Modify(const QString &id, const QString &description, QString *error = nullptr);
    static bool Delete(const QString &id, QString *error = nullptr);
};

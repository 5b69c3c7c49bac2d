// On which machines persons may work (table PeMa).
#pragma once
#include "core/db/Record.h"

struct PeMa {
    QString Id_Pers;
    QString Id_Mach;

    static constexpr const char *table = "PeMa";
    static constexpr auto columns() {
        return record::columns<PeMa>({{"Id_Pers", &PeMa::Id_Pers}, {"Id_Mach", &PeMa::Id_Mach}});
    }

    // The machines of a person, or of all persons, by person; in the order of machine lists.
    static QHash<QString, QStringList> MachinesByPerson(const QString &person = {});
    static QStringList Load(const QString &person) { return MachinesByPerson(person).value(person); }
    static QStringList LoadByProc(const QString &machine); // persons whose account has not expired
    static bool RelationExists(const QString &person, const QString &machine); // and the machine itself

    // Replaces the person's machines by those of a comma list; an empty one stands for those of the areas
    // that the current person may use.
    static bool Update(const QString &person, const QString &areas, const QString &machines);
    // Comma lists.
    static bool Create(const QString &persons, const QString &machines, QString *error = nullptr);
    // Comma lists; "*" stands for all machines.
    static bool DeleteByPers(const QString &persons, const QString &machines);
    static bool DeleteByMach(const QString &machine);
};

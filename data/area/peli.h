// In which areas persons may work, and the roles that they hold there (table PeLi).
#pragma once
#include "core/db/Record.h"

struct peli {
    QString Id_Pers;
    QString Id_Line;
    qint64 Roles = 0; // beside the person's own

    static constexpr const char *table = "PeLi";
    static constexpr auto columns() {
        return std::tuple{Column{"Id_Pers", &peli::Id_Pers}, Column{"Id_Line", &peli::Id_Line},
                          Column{"Roles", &peli::Roles}};
    }

    // The areas of a person, or of all persons, by person. Who can't see all resources learns only their own.
    static QHash<QString, QStringList> VisibleLinesByPerson(const QString &person = {});
    // The same whoever asks.
    static QHash<QString, QStringList> LinesByPerson(const QString &person = {});
    static QStringList LoadLineByPers(const QString &person) {
        return VisibleLinesByPerson(person).value(person);
    }
    // The persons of an area, with their roles.
    static QList<peli> LoadByLine(const QString &line);

    // Replaces the person's areas by those of a comma list; an empty one stands for the current person's
    // areas.
    static bool UpdateLines(const QString &person, const QString &lines);
    // Comma lists; "*" stands for all.
    static bool Delete(const QString &persons, const QString &lines);
};

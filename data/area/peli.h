// In which areas persons may work, and the roles that they hold there (table PeLi).
#pragma once
#include "core/db/Record.h"

struct peli {
    QString Id_Pers;
    QString Id_Line;
    qint64 Roles = 0; // beside the person's own

    static constexpr const char *table = "PeLi";
    static constexpr auto columns() {
        return record::columns<peli>(
            {{"Id_Pers", &peli::Id_Pers}, {"Id_Line", &peli::Id_Line}, {"Roles", &peli::Roles}});
    }

    // --- As far as the current person may know: who can't see all resources learns only their own relations.
    // The areas of a person, or of all persons, by person.
    static QHash<QString, QStringList> VisibleLinesByPerson(const QString &person = {});
    static QStringList LoadLineByPers(const QString &person) {
        return VisibleLinesByPerson(person).value(person);
    }
    static QList<peli> LoadByPers(const QString &person);
    // Who administers the area learns all its persons.
    static QStringList LoadIdPersByLine(const QString &line);

    // --- Whoever asks
    static QHash<QString, QStringList> LinesByPerson(const QString &person = {});
    static QList<peli> LoadByLine(const QString &line);
    // Sets Roles; without such a relation it stays as it was.
    bool LoadLineRolesForPersId(const QString &person, const QString &line);
    // The roles of the current person in an area. Read once after the log-on and after each change of the
    // table that this terminal learns of.
    static qint64 OwnRoles(const QString &line);
    static void ForgetOwnRoles();

    // Replaces the person's areas by those of a comma list; an empty one stands for the current person's
    // areas.
    static bool UpdateLines(const QString &person, const QString &lines);
    // Those that differ are given or taken in the area and in all below that the current person may use.
    // Other roles that the person has there stay.
    static bool UpdateRoles(const QString &person, const QString &line, qint64 former, qint64 now);
    // Comma lists. Relations that exist keep their roles.
    static bool Create(const QString &persons, const QString &lines, QString *error = nullptr);
    // Comma lists; "*" stands for all.
    static bool Delete(const QString &persons, const QString &lines, QString *error = nullptr);
};

// Which user-defined fields a person works with: those of production (table PeFP) and of self-inspection
// (PeFA).
#pragma once
#include "core/db/Record.h"

struct PersonnelFields {
    QString Id_Pers;
    QString Id_Var;

    static constexpr auto columns() {
        return record::columns<PersonnelFields>(
            {{"Id_Pers", &PersonnelFields::Id_Pers}, {"Id_Var", &PersonnelFields::Id_Var}});
    }
};

// The fields of a person, or of all persons, by person; each list in ascending order.
template <typename Fields>
QHash<QString, QStringList> fieldsByPerson(const QString &person = {}) {
    QHash<QString, QStringList> fields;
    for (const Fields &field :
         record::load<Fields>({.table = QLatin1String(Fields::table),
         .where = person.isEmpty() ? QString() : QStringLiteral("Id_Pers=") + sqlText(person)}))
        fields[field.Id_Pers] << field.Id_Var;
    for (QStringList &list : fields)
        list.sort();
    return fields;
}

struct PersonnelFieldsProducts : PersonnelFields {
    static constexpr const char *table = "PeFP";
    static QStringList LoadByPers(const QString &person) {
        return fieldsByPerson<PersonnelFieldsProducts>(person).value(person);
    }
};

struct PersonnelFieldsAutoctrl : PersonnelFields {
    static constexpr const char *table = "PeFA";
    static QStringList LoadByPers(const QString &person) {
        return fieldsByPerson<PersonnelFieldsAutoctrl>(person).value(person);
    }
};

#include "data/people/Team.h"

#include "core/db/valuesByKey.h"

using namespace Qt::StringLiterals;

// Builds one text row per team; the members of all teams are read once beforehand and looked up by
// team id.
QStringList Team::Load() {
    const auto members = valuesByKey({.table = u"TePe"_s}, "Id_Team", "Id_Pers");
    QStringList rows;
    for (const Team &team : record::load<Team>({.table = u"Team"_s})) {
        QString persons;
        for (const QString &person : members.value(team.Id))
            persons += person + u',';
        // The empty piece at the end gives the shift its closing tab.
        rows << QStringList{team.Id, team.Desc, team.Id_Resp, persons, team.Id_Shift, {}}.join(u'\t');
    }
    return rows;
}

#include "data/people/rights.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/area/peli.h"
#include "data/people/Pers.h"
#include "data/people/Team.h"

using namespace Qt::StringLiterals;

void modMain::GetTeamsOfPerson(const QString &person, QStringList &teams, QStringList &members) {
    teams.clear();
    members.clear();
    const QStringList rows = Team::Load();
    for (const QString &row : rows) {
        const QString list = row.section(u'\t', 3, 3);
        if (!list.split(u',').contains(person))
            continue;
        teams << row;
        members << list;
    }
}

QString modMain::GetTeamIdsOf(const QString &person) {
    QStringList teams, members;
    GetTeamsOfPerson(person, teams, members);
    for (QString &team : teams)
        team = team.section(u'\t', 0, 0);
    return teams.join(u',');
}

bool modMain::UserCanEdit(const QString &author) {
    const PersonState &person = program().person;
    return VarnekUtiCommon::IsBitSet(person.Roles, Pers::Supervisor) ||
           (!author.isEmpty() && author == person.Id);
}

void modMain::TellNotOwner(const QString &author) {
    VarnekLan::ShowMessage(author == program().person.Id ? u"OwnRecordLocked"_s : u"NotOwner"_s);
}

bool modMain::UserCanEditRecord(const QString &table, const QString &id) {
    const EdbRows rows(
        {.table = table, .fields = u"Id_Author"_s, .where = u"Id="_s + sqlText(id), .limit = 1});
    return UserCanEdit(rows ? rows.text("Id_Author") : QString());
}

QString modMain::GetPersonMachineFilter(bool seesAll, const QString &person) {
    return seesAll ? QString() : u"z9pers.Id_Proc=z9pema.Id_Mach AND z9pema.Id_Pers="_s + sqlText(person);
}

bool modMain::UserHasLineRole(int role, const QString &line) {
    return VarnekUtiCommon::IsBitSet(program().person.Roles, role) ||
           (!line.isEmpty() && VarnekUtiCommon::IsBitSet(peli::OwnRoles(line), role));
}

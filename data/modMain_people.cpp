/*
 * Turns states, stamps, teams and roles into what screens show or select by. The functions stand
 * alone and keep nothing between calls; rights are read from the current person each time.
 */
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/area/peli.h"
#include "data/modMain.h"
#include "data/people/Team.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

QString modMain::InOutText(double inOut) {
    return inOut != 0 ? u"IN"_s : u"OUT"_s;
}

QString modMain::DateWithMidnight(const QString &stamp) {
    if (stamp.trimmed().isEmpty())
        return {};
    const QDateTime date = VarnekUtiCommon::StampToDate(stamp);
    return localform::shortDate(date) + u' ' + localform::longTime(date);
}

// Numbers count from 0, so state 0 takes the key ending in 001. A number outside the list gives an
// empty text.
static QString numberedText(const QStringList &keys, int number) {
    return number >= 0 && number < keys.size() ? VarnekLan::TranslateText(keys[number]) : QString();
}

QString modMain::GetOrderActiveText(int state) {
    return numberedText({u"cmbOrderActive001"_s, u"cmbOrderActive002"_s, u"cmbOrderActive003"_s}, state);
}

QString modMain::GetSPCItemTypeText(int type) {
    return numberedText({u"SPCiTYPE_NORMAL"_s, u"SPCiTYPE_TITL"_s}, type);
}

void modMain::GetTeamsOfPerson(const QString &person, QStringList &teams, QStringList &members) {
    teams.clear();
    members.clear();
    const QStringList rows = Team::Load();
    for (const QString &row : rows) {
        const QString list = row.section(u'\t', 3, 3);
        // The list is split because a plain text search would find person 12 in 112. Both results
        // grow together, so equal positions belong to the same team.
        if (!list.split(u',').contains(person))
            continue;
        teams << row;
        members << list;
    }
}

QString modMain::TimeOfDayToStamp(const QString &start, const QString &end, const QString &time) {
    const QString digits = QString(time).remove(u':');
    // A period from 22:00 on the 1st to 06:00 on the 2nd puts 02:30:00 on the 2nd, as 023000 lies
    // before 220000, and 23:00:00 on the 1st. Equal times of day count as crossing midnight, which
    // covers a period of 24 hours.
    const bool crossesMidnight = end.right(6) <= start.right(6);
    return (crossesMidnight && digits < start.right(6) ? end : start).left(8) + digits;
}

QString modMain::GetPersonMachineFilter(bool seesAll, const QString &person) {
    return seesAll ? QString() : u"z9pers.Id_Proc=z9pema.Id_Mach AND z9pema.Id_Pers="_s + sqlText(person);
}

bool modMain::UserHasLineRole(int role, const QString &line) {
    // The general roles are enough by themselves; the area is asked only when they lack the role
    // and a line is given.
    return VarnekUtiCommon::IsBitSet(program().person.Roles, role) ||
           (!line.isEmpty() && VarnekUtiCommon::IsBitSet(peli::OwnRoles(line), role));
}

#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/system/ProgramState.h"
#include "data/area/peli.h"
#include "data/modMain.h"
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

QString modMain::GetPersonMachineFilter(bool seesAll, const QString &person) {
    return seesAll ? QString() : u"z9pers.Id_Proc=z9pema.Id_Mach AND z9pema.Id_Pers="_s + sqlText(person);
}

bool modMain::UserHasLineRole(int role, const QString &line) {
    return VarnekUtiCommon::IsBitSet(program().person.Roles, role) ||
           (!line.isEmpty() && VarnekUtiCommon::IsBitSet(peli::OwnRoles(line), role));
}

#include "data/people/responsible.h"

#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/people/Tste.h"

using namespace Qt::StringLiterals;

static QString responsibleOf(const QString &table, const QString &id) {
    return id.isEmpty() ? QString() : VarnecPDB::LookupFieldValue(table, u"Id="_s + id, u"Id_Resp"_s);
}

QString modMain::GetMachineResponsible(const QString &machine, const QString &dateTime) {
    const QString ofTeam = responsibleOf(u"Team"_s, Tste::MachineActTeam(machine, dateTime));
    if (!ofTeam.isEmpty())
        return ofTeam;
    return responsibleOf(u"Shif"_s, Shif::PeriodAt(machine, VarnekUtiCommon::StampToDate(dateTime)).shift);
}

bool modMain::GetShiftPeriod(const QString &machine, QString &start, QString &end) {
    const bool isFree = VarnekUtiCommon::IsBitSet(program().person.Roles, Pers::WorksOutsideShift);
    if (isFree && !start.isEmpty() && !end.isEmpty())
        return true;
    const Shif::Period shift = Shif::PresentPeriod(machine);
    if (!shift.isCertain)
        return false;
    start = shift.from();
    end = shift.to();
    return true;
}

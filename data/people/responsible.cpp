#include "data/people/responsible.h"

#include "core/common/Regional.h"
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
    QDateTime start, end;
    QString shift;
    Shif::GetTime(machine, VarnekUtiCommon::StampToDate(dateTime), false, start, end, shift);
    return responsibleOf(u"Shif"_s, shift);
}

void modMain::GetShiftPeriod(const QString &machine, QString &start, QString &end) {
    const bool isFree = VarnekUtiCommon::IsBitSet(program().person.Roles, Pers::WorksOutsideShift);
    if (isFree && !start.isEmpty() && !end.isEmpty())
        return;
    QDateTime shiftStart, shiftEnd;
    QString shift;
    Shif::GetTime(machine, Regional::SafeNow(), false, shiftStart, shiftEnd, shift);
    if (shift.isEmpty()) // what is made between shifts is recorded, too
        shiftEnd = Regional::SafeNow().addSecs(Shif::usualSeconds);
    start = VarnekUtiCommon::DateToStamp(shiftStart);
    end = VarnekUtiCommon::DateToStamp(shiftEnd);
}

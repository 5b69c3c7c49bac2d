#include "station/machineStates.h"

#include "core/common/modCommon.h"
#include "data/machine/Tius.h"
#include "data/record/Tstu.h"
#include "station/database.h"
#include "station/timeLine.h"

using namespace Qt::StringLiterals;

namespace machineStates {
namespace {

void setEnd(Tstu &period, const QString &end) {
    period.EndTime = end;
    period.Secs = end.isEmpty() ? 0 : VarnekUtiCommon::SecondsBetween(period.StartTime(), end);
}

} // namespace

void begin(const QString &machine, const QString &stamp, const QString &timeUsage, const QString &author,
           bool forceNew) {
    Tstu::HoldTimeLine(machine);
    Tstu before;
    const bool hasBefore = before.GetStatusByTime(machine, stamp);
    const bool startsThere = hasBefore && before.StartTime() == stamp;
    if (hasBefore && before.Id_TU == timeUsage && (startsThere || !forceNew))
        return;
    if (startsThere) {
        database::write(
            ChangeRecord::update(u"TSTU"_s).setKey(u"Id_TU"_s, timeUsage).where(u"Id"_s, before.Id));
        return;
    }
    Tstu period;
    period.Id = modCommon::MakeUniqueName(u"CENTRAL"_s);
    period.MachDate = machine + stamp;
    period.Id_TU = timeUsage;
    period.Id_Author = author;
    period.Created = VarnekUtiCommon::GetNowStamp();
    setEnd(period, Tstu::NextStart(machine, stamp));
    if (hasBefore) {
        setEnd(before, stamp);
        database::write(ChangeRecord::update(u"TSTU"_s)
                            .set(u"EndTime"_s, before.EndTime)
                            .set(u"Secs"_s, before.Secs)
                            .where(u"Id"_s, before.Id));
    }
    database::write(record::insertion(period));
    timeLine::closeOpen(machine, stamp);
}

QHash<QString, int> types() {
    QHash<QString, int> types;
    for (EdbRows rows({.table = u"TiUs"_s, .fields = u"Id,TUType"_s}); rows; rows.next())
        types[rows.text("Id")] = rows.integer("TUType");
    return types;
}

QString production(const QString &machine) {
    const auto own =
        database::query(u"SELECT z9tius.Id FROM z9tius JOIN z9mtp1 ON z9mtp1.Id=CONCAT(?,'-',z9tius.Id) "
                        "WHERE z9tius.TUType=0"_s,
                        {machine});
    return own->rowCount() == 1 ? own->text(0, 0) : Tius::GetTUTypeDef(Tius::Production);
}

} // namespace machineStates

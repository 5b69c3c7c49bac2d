#include "data/order/RouteStep.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// Lists show "id-description".
QString idOf(const QString &cell) {
    return cell.section(u'-', 0, 0);
}

QStringList valuesOf(quint8 mandatory, const QList<float> &numbers) {
    QStringList values{QString::number(mandatory)};
    for (const float number : numbers)
        values << VarnekUtiCommon::FieldToText(number);
    return values;
}

} // namespace

template <RouteOf owner>
QList<RouteStep<owner>> RouteStep<owner>::LoadRouteSteps(const QString &ownerId) {
    return record::load<RouteStep>(
        {.table = QLatin1String(table), .where = u"Id2="_s + sqlText(ownerId), .orderBy = u"Step,Id"_s});
}

template <RouteOf owner>
bool RouteStep<owner>::Update() {
    if (Id.isEmpty())
        Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    const bool isKnown = edb().ExistsRecordById(QLatin1String(table), Id);
    const bool stored =
        isKnown ? record::sendUpdate<RouteStep>(Id, record::assignments(*this)) : RecordInsert();
    if (!stored)
        record::tellRefused(VarnekLan::TranslateText(u"TheRoutes"_s));
    return stored;
}

template <RouteOf owner>
bool RouteStep<owner>::RecordInsert(QString *error) const {
    return record::sendNew(*this, error);
}

template <RouteOf owner>
void RouteStep<owner>::Delete(const QStringList &ids) {
    for (const QString &id : ids) {
        if (!record::sendRemoval<RouteStep>(id))
            record::tellRefused(QLatin1String(table));
    }
}

template <RouteOf owner>
bool RouteStep<owner>::DeleteRoute(const QString &ownerId) {
    const QString code = QLatin1String(table);
    return VarnekCom::SendChange(u"Del "_s + code, ChangeRecord::remove(code).where(u"Id2"_s, ownerId));
}

template <RouteOf owner>
QString RouteStep<owner>::rowText() const {
    const QStringList ids{
        Id, Id2, QString::number(Step), Id_Line, Id_Mach, Desc, VarnekUtiCommon::FieldToText(Workload)};
    return (ids + valuesOf(Mandat, {SetupTime, CycleT, CycleQ, TeardownTime})).join(u'\t');
}

template <RouteOf owner>
RouteStep<owner> RouteStep<owner>::fromRow(const QString &row) {
    const QStringList cells = row.split(u'\t');
    const auto number = [&](int cell) { return Regional::CSafeSng(cells.value(cell)); };
    return {.Id = cells.value(0),
            .Id2 = cells.value(1),
            .Step = qint16(number(2)),
            .Id_Mach = idOf(cells.value(4)),
            .Desc = cells.value(5),
            .Id_Line = idOf(cells.value(3)),
            .Workload = number(6),
            .Mandat = quint8(number(7)),
            .SetupTime = number(8),
            .CycleT = number(9),
            .CycleQ = number(10),
            .TeardownTime = number(11)};
}

template <RouteOf owner>
QString RouteStep<owner>::checkText() const {
    const QStringList ids{QString::number(Step), Id_Mach, Desc, VarnekUtiCommon::FieldToText(Workload)};
    return (ids + valuesOf(Mandat, {SetupTime, CycleT, CycleQ, TeardownTime})).join(u'\t');
}

template struct RouteStep<RouteOf::Product>;
template struct RouteStep<RouteOf::WorkOrder>;

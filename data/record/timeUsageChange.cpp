#include "data/record/timeUsageChange.h"

#include "comm/VarnekCom.h"
#include "core/common/modCommon.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/machine/Macs.h"
#include "data/people/Pers.h"
#include "data/quality/Caut.h"
#include "data/record/Regi.h"
#include "data/record/erpPerformance.h"
#include "data/recordsById.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

constexpr int noticeSeconds = 5;

bool modify(const ChangeRecord &assignments, const QString &id) {
    QString error;
    if (Tstu::Modify(assignments, id, &error))
        return true;
    VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s),
                           VarnekLan::TranslateText(u"ImputTIUS"_s).toLower() + u": "_s + error);
    return false;
}

// A message to each person who answers for the machine; without one it stands in the register alone. The
// period leads to the last one.
void tellResponsibles(const TimeUsageChange &change, const QString &id) {
    QStringList persons;
    if (!CurrentPerson().ResponsiblesActive(change.machine, {}, program().person.Id,
                                            Pers::HearsCentralMessages, persons))
        persons = {QString()};
    QString link;
    for (const QString &person : std::as_const(persons)) {
        Regi message{.DestinationType = Regi::Person,
                     .Destination = person,
                     .DateTime = VarnekUtiCommon::GetNowStamp(),
                     .Level = Regi::Comment,
                     .Id_Mach = change.machine,
                     .Subject = change.comment,
                     .Link = u"TSTU"_s + id};
        message.Insert(&link);
    }
    if (!link.isEmpty())
        modify(ChangeRecord::update(u"TSTU"_s).setKey(u"Link"_s, link), id);
}

void adjust(const TimeUsageChange &change, Tstu &period, const QString &orderId, QStringList &adjusted) {
    const Tstu::Adjusted neighbours =
        period.TimeUsagesAdjust({.nowInWindow = change.nowInWindow, .integration = true}, change.shownAdvice);
    if (neighbours.anything) {
        if (change.syncWithErp)
            SyncTimeUsagesWithERP(change.machine, orderId, neighbours.changes);
        for (const Tstu::Adjustment &neighbour : neighbours.changes)
            adjusted << neighbour.id;
    }
    if (neighbours.notOwner)
        VarnekLan::ShowMessage(u"AdjNotOwner"_s);
    if (neighbours.needAdjustment)
        showNotice(VarnekLan::GetMessageText(u"TUUnmatched"_s), 3);
    if (neighbours.statusIsActual)
        Tstu::SendOnOffSet(change.machine, change.stamp, change.timeUsage, false);
}

// The central station waits with its own ones in between.
bool launchInspections(const TimeUsageChange &change, const Macs &state) {
    const QStringList tasks =
        Caut::LaunchWhenStatus_Check({change.start, change.machine, state.Id_Prod, change.timeUsage});
    if (tasks.isEmpty())
        return false;
    const auto tell = [&](const QString &phase) {
        VarnekCom::SendDirectMessage(
            change.stamp, u"CENTRAL"_s,
            QStringList{u"[AS]"_s, change.machine, change.timeUsage, phase}.join(u'|'));
    };
    tell(u"1"_s);
    const auto end = qScopeGuard([&] { tell(u"0"_s); });
    bool any = false;
    for (const QString &task : tasks) {
        const QString record = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        modFieldsGen::EnteredValues fields;
        any |= Caut::AskValues(task, record, change.machine + change.start, fields) &&
               Caut::LaunchWhenStatus_Do(record, task, change.start, change.machine, state.PN, fields);
    }
    return any;
}

// What was refused is told in a notice, so that the next ones go on.
void tellRefused(const QString &what, modInterfaceClient::Result result, const QString &error) {
    const QString how = result == modInterfaceClient::RefusedWithId ? u"Failed"_s : u"Discarded"_s;
    showNotice(VarnekLan::GetMessageText(u"ERP_"_s + what + u'_' + how, error), noticeSeconds);
}

bool isRefused(modInterfaceClient::Result result) {
    return result != modInterfaceClient::Accepted && result != modInterfaceClient::SwitchedOff;
}

} // namespace

ChangedTimeUsage ChangeMachineTimeUsage(const TimeUsageChange &change, bool &hasLaunched) {
    const Tstu::Place place{change.machine, change.start, change.end, change.timeUsage, program().person.Id};
    Tstu period;
    const QString before = period.GetStatusByTime(change.machine, change.start) ? period.Id_TU : QString();
    ChangedTimeUsage changed{.id = Tstu::Insert(change.stamp, place, {}, change.shownAdvice)};
    if (changed.id.isEmpty())
        return changed;
    if (change.notifyResponsibles)
        tellResponsibles(change, changed.id);
    Macs state;
    if (!state.GetRecordById(change.machine))
        return changed;
    if (!state.Id_TUnext.isEmpty())
        Macs::TimeUsageNextUpdate(change.machine, {}, {});

    period.FillRecord(changed.id, place);
    adjust(change, period, state.PN, changed.adjusted);
    Tstu::SendPropSameTU(changed.id, place, {}, change.stamp);
    VarnekCom::SendMessage(change.stamp, u"CENTRAL"_s,
                           QStringList{u"[SR]"_s, u"1"_s, change.machine, change.start}.join(u'|'), {});
    period.FillRecord(changed.id, place);
    period.PropagateMTP2AndFields(before, change.limit, nullptr, false);

    if (launchInspections(change, state)) {
        hasLaunched = true;
        if (change.showInspections) {
            change.showInspections();
            showNotice(VarnekLan::GetMessageText(u"NewAutoctrl"_s), noticeSeconds);
        }
    }
    return changed;
}

void SyncTimeUsagesWithERP(const QString &machine, const QString &orderId,
                           const QList<Tstu::Adjustment> &changes) {
    using namespace modInterfaceClient;
    QStringList ids;
    for (const Tstu::Adjustment &change : changes)
        ids << change.id;
    const auto periods = record::loadByIds<Tstu>(ids);
    for (const Tstu::Adjustment &change : changes) {
        const Tstu period = periods.value(change.id.toUpper());
        const bool cancels = change.operation == Tstu::Adjustment::Before;
        if (cancels && period.Id_Sync.isEmpty())
            continue;
        const Performance performance{
            .machine = machine,
            .orderId = orderId,
            .timeUsage = change.id,
            .quantity = double(change.secs),
            .unit = u"SECS"_s,
            .start = change.start,
            .end = change.end,
            .timeUsageClass =
                VarnecPDB::LookupFieldValue(u"TiUs"_s, u"Id="_s + period.Id_TU, u"TUClass"_s).toInt()};
        QString syncId, error;
        const Result result =
            cancels ? SendCancelProductionPerformance(performance, true, period.Id_Sync, error)
                    : ModConsData::SendSyncProductionPerformance(performance, true, syncId, error);
        if (isRefused(result))
            tellRefused(cancels ? u"Cancel"_s : u"Sync"_s, result, error);
        else if (syncId != period.Id_Sync)
            modify(ChangeRecord::update(u"TSTU"_s).setKey(u"Id_Sync"_s, syncId), change.id);
    }
}

} // namespace modMain

/*
 * Gathers what the main window tells of a machine into one MachineStatus. readMachineStatus finds
 * the period, then reads the machine, the dashboards and the live state; without a machine or a
 * state the remaining fields keep their empty defaults. readState first brings time usage, product
 * and order up to the present, then derives names, colour, crew, standard time and forecast from
 * them. Its steps build on each other, so their order matters.
 */
#include "app/machineStatus.h"
#include "core/common/Descriptions.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/machine/Devi.h"
#include "data/machine/MachineView.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/order/orderOfPieces.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/people/crew.h"
#include "data/people/rights.h"
#include "data/record/Envi.h"
#include "data/record/Peri.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"
#include "data/record/timeUsageAt.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace {

QString descriptionOf(const char *table, const QString &id, const QString &column) {
    return id.isEmpty() ? QString()
                        : VarnecPDB::LookupFieldValue(QString::fromLatin1(table), u"Id="_s + id, column);
}

FailureForecast forecastFor(const QString &machine, const QString &now) {
    Envi expected;
    if (!expected.GetTU(machine, now))
        return {};
    // The values follow the order of the fields in FailureForecast. Several are strings, so fields
    // that change places there could mix up their contents without an error.
    return {expected.Id, VarnekUtiCommon::StampToDate(VarnekUtiCommon::StampOf(expected.MachDate)),
            expected.Prob, expected.Id_TU,
            descriptionOf("TiUs", expected.Id_TU, descColumn(CurrentPerson().Lang))};
}

// What the person's own teams have to do is green in place of yellow.
quint8 inspectionsFor(const QString &person, const Mach &machine, const QDateTime &now) {
    const quint8 role = machine.State.Aut_Col;
    const QStringList teams = modMain::GetTeamIdsOf(person).split(u',', Qt::SkipEmptyParts);
    // Any colour but yellow stays as it is. Leaving here also spares the query and keeps an empty
    // list of teams out of its IN condition.
    if (role != modCommon::YELLOW || teams.isEmpty())
        return role;
    constexpr int daysAhead = 30;
    // Cut to its first eight characters, the day, a bound sorts before every full stamp of that
    // day. Hence the extra day at the upper end: on 1 March it is 1 April, which takes in 31
    // March, the thirtieth day ahead, to its end.
    const auto day = [&](int days) { return VarnekUtiCommon::DateToStamp(now.addDays(days)).left(8); };
    // One row is enough, since only its existence is asked.
    const EdbRows own(
        {.table = u"Ctrl"_s,
         .fields = u"z9ctrl.Id"_s,
         .where = machineRange(machine.Id, day(-program().options->RealTimeDays), day(daysAhead + 1),
                               u"z9ctrl.MachDate"_s) +
                  u" AND z9ctrl.Ended=''"_s,
         .join1 = u"CAut"_s,
         .whereJoin1 = u"z9ctrl.Id_Task=z9caut.Id AND z9caut.Id_Team IN ("_s + sqlTextList(teams) + u')',
         .limit = 1});
    return own ? quint8(modCommon::GREEN) : role;
}

// The central station may be behind what people have recorded.
void takePresent(Mach &machine, const QString &now) {
    Macs &state = machine.State;
    state.Id_TU = modMain::GetMachineTimeUsageAt(machine.Id, now, modMain::AnyTimeUsage, &state.Id_TUSince);
    state.Id_TU_Prod = modMain::GetMachineTimeUsageAt(machine.Id, now, Tius::Production);
    const modMain::ActiveProduction last = modMain::GetMachineActiveProduction(machine.Id, now);
    state.Id_Prod = last.Id_Prod;
    const orderOfPieces::Found order =
        orderOfPieces::find({machine.Id, machine.LimProdToSche != 0, last.Id_Prod, now});
    // Compare before `PN` is overwritten: the start changes only with the order. If the order has
    // no start of its own, that of the last production stands in.
    if (order.OrderId != state.PN)
        state.PNSince = order.since.isEmpty() ? last.start : order.since;
    state.PN = order.OrderId;
}

void readState(MachineStatus &status, const ShownPeriod &period, const QString &now) {
    Mach &machine = status.machine;
    machine.State.Aut_Col = inspectionsFor(program().person.Id, machine, VarnekUtiCommon::StampToDate(now));
    takePresent(machine, now);
    const Macs &state = machine.State;
    // With a demo time the product is the one active then, and the name and standard time below
    // follow it.
    status.product = period.demoTime.isEmpty()
                         ? state.Id_Prod
                         : modMain::GetMachineActiveProduction(machine.Id, period.demoTime).Id_Prod;
    status.productName = descriptionOf("Prod", status.product, descColumn(CurrentPerson().Lang));
    status.order = machine.OrderCurrentInfo(
        &state, {.commentMaxLength = 45, .onlyInOneLine = true, .showOrderId = true});
    if (!state.Id_TU.isEmpty())
        Tius::GetTypeAndDescription(state.Id_TU, status.timeUsageType, status.timeUsageName);
    // Needs the type read just above: the next piece is kept only during production.
    if (status.timeUsageType != Tius::Production)
        machine.State.NextPiece.clear();
    if (period.choice == ShownPeriod::Present)
        machine.VisColor = MachineView::stateColor(state, status.timeUsageType);
    else
        machine.MachineColorForPeriod(period.choice, period.indicator);
    const Crew crew = crewAt(machine.Id, now);
    status.operators = crew.persons;
    status.team = descriptionOf("Team", crew.team, u"Desc"_s);
    Mtp2 standard;
    // Sought with the production time usage, not the present one, which may be a stop. Without a
    // record the time stays 0.
    if (standard.GetRecord(machine.Id, state.Id_TU_Prod, status.product))
        status.standardOperationTime = standard.OperationTime;
    status.forecast = forecastFor(machine.Id, now);
}

} // namespace

ShownPeriod::Stamps ShownPeriod::stamps(const QString &machine) const {
    const bool isDemo = !demoTime.isEmpty();
    // A demo time goes before every choice. Otherwise a choice of 2 or more, with the role, runs
    // from the period's start until now; if that start is the empty date, the shift below is used.
    if (!isDemo && choice > Shift && CurrentPerson().HasRole(Pers::WorksOutsideShift)) {
        const QDateTime start = Peri::GetDate(id);
        if (start != clockwork::emptyDate())
            return {VarnekUtiCommon::DateToStamp(start), VarnekUtiCommon::GetNowStamp()};
    }
    const Shif::Period shift = isDemo ? Shif::PeriodAt(machine, VarnekUtiCommon::StampToDate(demoTime))
                                      : Shif::PresentPeriod(machine);
    return {shift.from(), shift.to()};
}

bool MachineStatus::isPresent(const QString &person) const {
    // Whole entries are compared, so "12" is not found in "112,3". Splitting an empty list gives
    // one empty entry, and without the first test nobody would count as present on a machine
    // without operators.
    return !person.isEmpty() && operators.split(u',').contains(person);
}

MachineStatus readMachineStatus(const QString &machine, const ShownPeriod &period) {
    MachineStatus status;
    status.period = period.stamps(machine);
    if (!status.machine.GetRecord(machine)) {
        // Not found means gone only if the database answered; otherwise the flag stays false.
        status.isGone = wasAnswered();
        return status;
    }
    Devi device;
    if (device.LoadReta(program().device.CurrentDeviceId, machine, program().person.Id))
        status.dashboards = modGUI_Uti::DashboardTabs(device.RetaSet);
    status.hasState = status.machine.State.GetRecordById(machine);
    // One stamp serves all the readings, so that time usage, order and crew belong to the same
    // moment.
    if (status.hasState)
        readState(status, period, modMain::PresentStamp(machine));
    return status;
}

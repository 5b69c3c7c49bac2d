/*
 * Works out colour, label and tooltip of a group of machines for one period and one indicator. The
 * constructor does the reading, and its order matters: the states come first, because they name
 * the products, the order numbers and the machine-product pairs that are read next. The results
 * lie in hashes by upper-case id, where showIn looks up what belongs to each machine; an id that
 * is not found gives a default record. orderAt makes the same choice of order for a single
 * machine, with a query of its own and without a view.
 */
#include "data/machine/MachineView.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/db/keyRange.h"
#include "core/system/ProgramState.h"
#include "data/machine/OPCEs.h"
#include "data/machine/indicators.h"
#include "data/order/Scst.h"
#include "data/people/Pers.h"
#include "data/recordsById.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace {

QStringList idsOf(std::span<const Mach> machines) {
    QStringList ids;
    for (const Mach &machine : machines)
        ids << machine.Id;
    return ids;
}

// The form of the ids in Mapr, such as M1-P7. Reading and looking up both use it, so they can't
// drift apart.
QString pairKey(const Mach &machine, const Macs &state) {
    return machine.Id + u'-' + state.Id_Prod;
}

} // namespace

// --- Reading

MachineView::MachineView(std::span<const Mach> machines, int periodIndex, int typeIndex)
    : m_figure(figureOf(periodIndex, typeIndex)), m_period(periodIndex - 1), m_type(std::max(0, typeIndex)),
      m_states(record::loadByIds<Macs>(idsOf(machines))) {
    // A set, as several machines may make the same product, which then is asked for once.
    QSet<QString> products;
    for (const Macs &state : std::as_const(m_states))
        products.insert(state.Id_Prod);
    m_products = record::loadByIds<Prod>(products.values());
    readOrders(machines);
    readFigures(machines);
}

// Index 0 is the current state and 1 the first stored period, which m_period counts as 0. With the
// role for costs, types 2, 3 and 4 are Oce, Opce and Mtbf; without it, 2 is already Mtbf, so that
// test must come before the one that takes 2 for Oce.
MachineView::Figure MachineView::figureOf(int periodIndex, int typeIndex) {
    // The list of periods begins with the current state, whatever the type.
    if (periodIndex <= 0)
        return periodIndex == 0 ? Figure::CurrentState : Figure::None;
    if (typeIndex <= 1)
        return Figure::Oee;
    // Who doesn't see costs has a list of types without OCE and OPCE.
    if (typeIndex == (VarnekUtiCommon::IsBitSet(program().person.Roles, Pers::SeesConsumption) ? 4 : 2))
        return Figure::Mtbf;
    return typeIndex == 2 ? Figure::Oce : typeIndex == 3 ? Figure::Opce : Figure::None;
}

// Those at work, and those with one of the numbers.
static QList<sche> ordersToShow(QStringList numbers, const QString &range = {}) {
    // An empty number would otherwise also fetch the orders that have none.
    numbers.removeAll(QString());
    QString shown = u"Status="_s + QString::number(Scst::Working);
    if (!numbers.isEmpty())
        shown += u" OR OrderId IN ("_s + sqlTextList(numbers) + u')';
    // The brackets make the range hold for both sides of the OR; without them it would limit the
    // working orders only. A comparison is 0 when false, so rows with status 2 sort before the
    // others. shownOrder takes the first match and relies on this order.
    return record::load<sche>({.table = u"Sche"_s,
                               .fields = u"Id,MachDate,OrderId,QT,Target,Comment,DueDate,Status,Started"_s,
                               .where = range + u'(' + shown + u')',
                               .orderBy = u"Status<>2,Started DESC,MachDate,Id"_s});
}

// The order that the machine's state names; several of that number may have been there. Machines that are
// limited to orders show none but one that is being worked on.
static sche shownOrder(const Mach &machine, const QString &number, const QList<sche> &orders) {
    // Say the state names A1, which is finished, while A2 is being worked on. A limited machine
    // passes over A1 and shows A2; any other shows A1. If nothing has the number, the limited
    // machine still shows the working order and the other gets an empty one.
    const bool needsOrder = machine.LimProdToSche != 0;
    const auto works = [](const sche &order) { return order.Status == Scst::Working; };
    const auto named = std::find_if(orders.begin(), orders.end(), [&](const sche &order) {
        return order.OrderId.compare(number, Qt::CaseInsensitive) == 0 && (works(order) || !needsOrder);
    });
    // An empty number equals the empty number of an order without one, so such a match must not
    // count.
    if (named != orders.end() && !number.isEmpty())
        return *named;
    const auto working = std::find_if(orders.begin(), orders.end(), works);
    return needsOrder && working != orders.end() ? *working : sche();
}

sche MachineView::orderAt(const Mach &machine, const QString &number) {
    // The range ends in AND because ordersToShow puts its bracket right behind it.
    return shownOrder(machine, number, ordersToShow({number}, machineRange(machine.Id) + u" AND "_s));
}

void MachineView::readOrders(std::span<const Mach> machines) {
    QStringList numbers;
    for (const Mach &machine : machines)
        numbers << stateOf(machine).PN;
    numbers.removeDuplicates();
    // The query isn't limited to the machines of the view, so orders of others may come too;
    // grouping by machine keeps them out of the way. Appending keeps the sorting of the query
    // within each group.
    for (const sche &order : ordersToShow(numbers))
        m_orders[order.Id_Mach().toUpper()] << order;
}

void MachineView::readFigures(std::span<const Mach> machines) {
    if (m_figure == Figure::None)
        return;
    if (m_figure == Figure::CurrentState) {
        m_timeUsages = record::byId(Tius::Load(false));
        return;
    }
    const QStringList ids = idsOf(machines);
    if (m_figure == Figure::Mtbf) {
        m_mtbf = record::loadByIds<Mtb2>(ids);
        return;
    }
    // Opce needs both kinds of records, so it passes both tests; Oee and Oce each skip the
    // other's.
    if (m_figure != Figure::Oce)
        m_oee = record::loadByIds<Oees>(ids);
    if (m_figure != Figure::Oee)
        m_oce = record::loadByIds<Oces>(ids);
    QStringList pairs;
    for (const Mach &machine : machines)
        pairs << pairKey(machine, stateOf(machine));
    // Limits are read for Oee, Oce and Opce only, the figures whose colour asks targetsFor.
    m_limits = record::loadByIds<Mapr>(pairs);
}

// --- Showing

Targets MachineView::targetsFor(const Mach &machine) const {
    // Targets set for the product at this machine go before the machine's own, which also serve
    // when there is no record for the pair.
    const Mapr ofProduct = m_limits.value(pairKey(machine, stateOf(machine)).toUpper());
    return ofProduct.hasTargets() ? Targets(ofProduct) : Targets(machine);
}

int MachineView::currentState(const Macs &state, QString &line) const {
    // Without a time usage the line stays empty and the colour is that of an open state, whatever
    // type is given.
    if (state.Id_TU.isEmpty())
        return stateColor(state, Tius::NoType);
    // Stands in when the id is not among the time usages that were read, so that the label still
    // shows the id and the colour isn't that of production.
    Tius unknown; // not what a new record says: production
    unknown.Id = state.Id_TU;
    unknown.TUType = Tius::NoType;
    const Tius usage = m_timeUsages.value(state.Id_TU.toUpper(), unknown);
    // Whole minutes, rounded down: 150 seconds are shown as 2.
    const qint64 minutes =
        clockwork::secondsBetween(VarnekUtiCommon::StampToDate(state.Id_TUSince), Regional::SafeNow()) / 60;
    line = usage.Id + u'-' + usage.DescByLang(program().person.Lang) + u" ("_s + QString::number(minutes) +
           u"m.)"_s;
    return stateColor(state, usage.TUType);
}

int MachineView::stateColor(const Macs &state, quint8 timeUsageType) {
    const bool isOpen =
        state.Id_TU.isEmpty() || state.Id_TU == unjustified; // nobody has said yet why it stands
    return modCommon::PresentColor(isOpen ? int(modCommon::WHITE)
                                          : modCommon::TimeUseTypeColorRole(timeUsageType));
}

int MachineView::colorOf(const Mach &machine, QString &line) const {
    const QString id = machine.Id.toUpper();
    switch (m_figure) {
    case Figure::CurrentState:
        return currentState(stateOf(machine), line);
    case Figure::Oee: {
        float timeBase = 0;
        // GetPercent also fills timeBase, so it must run before the label is made.
        const float value = m_oee.value(id).GetPercent(m_period, m_type, timeBase);
        return modMain::ShowOEELabel(targetsFor(machine), value, timeBase, m_type, line);
    }
    case Figure::Oce:
        return m_oce.value(id).MachineGetColor(targetsFor(machine), m_period, line);
    case Figure::Opce:
        return OPCEs::MachineGetColor(m_oee.value(id), m_oce.value(id), targetsFor(machine), m_period, line);
    case Figure::Mtbf:
        return m_mtbf.value(id).GetMTBFColor(machine, m_period, line);
    case Figure::None:
        break;
    }
    // With no figure to show, the machine keeps the colour it had.
    return machine.VisColor;
}

void MachineView::showIn(Mach &machine) const {
    QString line;
    machine.VisColor = colorOf(machine, line);
    const Macs state = stateOf(machine);
    // A state without an id means that the machine has no row; DescribeOrder is told so by a null
    // pointer. Products and orders come from the hashes, in place of the queries that
    // OrderCurrentInfo makes.
    const Mach::OrderInfo order = machine.DescribeOrder(
        state.Id.isEmpty() ? nullptr : &state, m_products.value(state.Id_Prod.toUpper()),
        shownOrder(machine, state.PN, m_orders.value(machine.Id.toUpper())),
        {.showResultIfNoOrder = true, .commentMaxLength = 70});
    machine.VisToolTip = order.toolTip;
    // Always four parts, empty ones included, because VisLabelSimple finds the last one by its
    // position.
    machine.VisLabel =
        QStringList{machine.Id + u'-' + machine.Desc, order.label1, order.label2, line}.join(u"\r\n"_s);
}

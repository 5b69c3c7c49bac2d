// Lets the program find times and machines for the selected orders that are drafts still.
#include "app/frmEnterNumber.h"
#include "core/common/Regional.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "data/area/LiMa.h"
#include "data/order/RouteStep.h"
#include "data/order/Scst.h"
#include "data/order/calendarChange.h"
#include "data/order/orderEstimates.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/record/Tstu.h"
#include "platform/regional.h"
#include "scheduling/OnlyUsable.h"
#include "scheduling/frmSchedule.h"
#include "scheduling/orderChanges.h"

#include <QCoreApplication>
#include <QElapsedTimer>

using namespace Qt::StringLiterals;

namespace {

// Turns marked drafts, and the orders that wait for marked ones, into tasks for AutoPlanner and
// writes the chosen plan back to list and chart. PlanAutomatically starts it: with no draft to
// plan it moves the followers alone, otherwise it asks for wishes, searches for plans and improves
// them. The lists of tasks and rows are built side by side, and index i means the same order in
// both, in the predecessors and in the plan. Unsaved changes in m_pending take precedence over
// what the database holds. search and improve share m_stops, which search resets.
std::optional<int> askNumber(const QString &prompt, int proposal) {
    const EntryAnswer answer =
        the<frmEnterNumber>().InputForm({.prompt = prompt,
                                         .title = VarnekLan::TranslateText(u"Schedule"_s),
                                         .type = VarnekUtiCommon::DigitsValue,
                                         .maxLength = 6,
                                         .proposal = QString::number(proposal)});
    return answer.cancelled ? std::nullopt : std::optional(answer.text.toInt());
}

// An order without times gets 0 for both start and end, so busyTimes drops it by its test start <
// end.
qint64 secondOf(const QString &stamp) {
    return stamp.isEmpty() ? 0 : VarnekUtiCommon::StampToDate(stamp).toSecsSinceEpoch();
}

QString stampOf(qint64 second) {
    return VarnekUtiCommon::DateToStamp(QDateTime::fromSecsSinceEpoch(second, Qt::UTC));
}

// How long an order takes on a machine; on its own one as the order says.
qint64 secondsOn(const QString &machine, const sche &order) {
    // The order's own cycle time and quantity count on its present machine alone; for another
    // machine 0 is passed instead. Names of machines are compared without regard to case.
    const bool isOwn = machine.compare(order.Id_Mach(), Qt::CaseInsensitive) == 0;
    return modScheOperations::EstimateDurationSeconds({.machine = machine,
                                                       .product = order.Id_Prod,
                                                       .target = order.Target,
                                                       .setupTime = int(order.SetupTime),
                                                       .teardownTime = int(order.TeardownTime),
                                                       .cycleTime = isOwn ? order.CycleT : 0,
                                                       .cycleQuantity = isOwn ? order.CycleQ : 0,
                                                       .useOEE = order.EstiMethod != 0});
}

// When orders end. What works or should have begun isn't over when it was planned to be: on each machine it
// comes first, one after the other.
QHash<QString, QString> expectedEnds(QList<sche> orders) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    // false sorts before true, so working orders come first, and within both groups the earlier
    // start goes first. The loop below relies on this when it queues the orders of a machine.
    std::ranges::sort(orders, {}, [](const sche &order) {
        return std::pair(order.Status != Scst::Working, order.TakenSince());
    });
    QHash<QString, QString> ends, machinesFree;
    for (const sche &order : std::as_const(orders)) {
        QString &end = ends[order.Id] = order.TakenUntil();
        // These keep their planned end and don't push back what follows on their machine. The
        // entry in ends is written before this test, so callers find one for every order they
        // passed in.
        if (order.Status == Scst::Draft || !modScheOperations::EndsAnew(order, now))
            continue;
        QString &free = machinesFree[order.Id_Mach().toUpper()];
        // Stamps are compared as texts, and an empty one, for a machine without queue, loses to
        // now. Say it is 10:00 and the working order needs until 12:00: one planned for 09:00 on
        // the same machine then starts at 12:00, and with one hour of work left it ends at 13:00.
        const QString start = std::max({now, free, order.TakenSince()});
        // The later of planned and estimated end counts, so a short rest can't pull the end
        // forward. It is also the time from which the next order in this queue may start.
        free = end = std::max(end, modScheOperations::EstimateRest(order, start));
    }
    return ends;
}

// When the machines are closed, and what they make else, drafts too.
QHash<QString, AutoPlanner::MachineTimes> busyTimes(const QStringList &machines, const QList<sche> &others) {
    auto times = AutoPlanner::timesFrom(Tstu::MachGetNotProductiveIntervals(machines));
    const QHash<QString, QString> ends = expectedEnds(others);
    for (const sche &order : others) {
        const qint64 start = secondOf(order.TakenSince());
        const qint64 end = secondOf(ends[order.Id]);
        // Orders past Paused take no time any more. The key is in capitals, as in expectedEnds, so
        // that different spellings of a machine share one entry.
        if (order.Status <= Scst::Paused && !order.Id_Mach().isEmpty() && start < end)
            times[order.Id_Mach().toUpper()].taken.append({start, end});
    }
    // Orders come in the sequence of the caller, with unsaved ones at the end, so the periods are
    // sorted by start once all are in.
    for (AutoPlanner::MachineTimes &machine : times)
        std::ranges::sort(machine.taken, {}, &AutoPlanner::Period::start);
    return times;
}

QString pendingOn(const QStringList &machines) {
    // MachDate is the machine followed by 14 more characters; cutting these off leaves the name to
    // look for.
    return u"Status<4 AND LEFT(MachDate,CHAR_LENGTH(MachDate)-14) IN (%1)"_s.arg(sqlTextList(machines));
}

QStringList machinesOf(const QList<AutoPlanner::Task> &tasks) {
    QStringList machines;
    for (const AutoPlanner::Task &task : tasks) {
        for (const AutoPlanner::Way &way : task.ways)
            machines << way.machine;
    }
    machines.removeDuplicates();
    return machines;
}

// In the area where that one stands.
void moveToMachine(sche &order, const QString &machine, const QString &start) {
    // The order has to be on the machine before its estimate is made, since secondsOn looks at the
    // order's machine to decide whether its cycle times count.
    modScheOperations::PutOnMachine(order, machine, start);
    order.Esti = int(secondsOn(machine, order));
    order.Id_Line = LiMa::AreaOfOrders(machine, order.Id_Line);
}

} // namespace

QList<int> frmSchedule::rowsToPlan() const {
    QList<int> rows = m_orders.markedRows();
    // Marked orders that are no drafts, or whose row is locked for the user, drop out here;
    // askPlanWishes names them. The result holds row numbers, which no longer fit once rows are
    // inserted or moved.
    rows.removeIf(
        [this](int row) { return m_orders.order(row).Status != Scst::Draft || IsRowLockedForUser(row); });
    return rows;
}

// Whatever waits for a chosen order, also through others, has to begin later when that one ends later. The
// list may not show them all.
QList<sche::Row> frmSchedule::rowsBehind() const {
    QList<sche::Row> behind;
    QSet<QString> known;
    // Goes level by level: before holds the orders whose followers are looked for, and each round
    // replaces it with the followers newly found. Marked orders aren't known at first, so one that
    // waits for another marked one is found as well.
    for (QStringList before = m_orders.markedOrders(); !before.isEmpty();) {
        sche::GridRows stored;
        if (!ScheSet::Load({.behind = before}, sche::ColWBS, stored))
            throw RunTimeError(odbc::Error::ConnectionLost, VarnekLan::TranslateText(u"DatabaseAway"_s));
        QList<sche::Row> next;
        for (const QString &order : std::as_const(before)) {
            for (const QString &follower : m_orders.successorsOf(order))
                next << m_orders.at(m_orders.rowOf(follower));
        }
        // For orders that are in the list, its own links count, as they may have been changed
        // since loading. The stored rows add just those that the list lacks and that weren't
        // deleted here.
        std::ranges::copy_if(stored.rows, std::back_inserter(next), [this](const sche::Row &row) {
            return m_orders.rowOf(row.order.Id) < 0 && !m_pending.isDeleted(row.order.Id);
        });
        before.clear();
        for (const sche::Row &row : std::as_const(next)) {
            // Without this an order reached by two paths would be planned twice, and a circle of
            // links would keep the loop running.
            if (known.contains(row.order.Id))
                continue;
            known.insert(row.order.Id);
            before << row.order.Id;
            behind << row;
        }
    }
    // Filtered after the walk and not during it: an order that can't be moved itself still leads
    // to those behind it.
    behind.removeIf([this](const sche::Row &row) {
        const sche &order = row.order;
        return order.Status > Scst::Scheduled || order.Id_Mach().isEmpty() ||
               order.TakenSince() >= order.TakenUntil() || isLocked(order);
    });
    return behind;
}

// First what has a place already.
QList<AutoPlanner::Task> frmSchedule::tasksToPlan(bool keepMachines, QList<sche::Row> &rows) const {
    const Answers answers;
    QList<AutoPlanner::Task> tasks;
    const QList<int> drafts = rowsToPlan();
    for (const sche::Row &row : rowsBehind()) {
        const sche &order = row.order;
        // A marked draft that waits for another marked order is in both lists. It is left to the
        // loop for drafts, or it would become two tasks.
        if (drafts.contains(m_orders.rowOf(order.Id)))
            continue;
        const QString machine = order.Id_Mach();
        const AutoPlanner::Period present{secondOf(order.TakenSince()), secondOf(order.TakenUntil())};
        rows << row;
        // A follower has a single way, its present machine, so it can move in time but not to
        // another machine. Its present end is the date it is due.
        tasks << AutoPlanner::Task{.order = order.Id,
                                   .ways = {{machine, modScheOperations::WorkWhenMoved(order)}},
                                   .machine = machine,
                                   .present = present,
                                   .due = present.end};
    }
    for (const int row : drafts) {
        const sche &order = m_orders.order(row);
        AutoPlanner::Task task{.order = order.Id, .machine = order.Id_Mach(), .due = secondOf(order.DueDate)};
        const QString otherRoute = m_pending.belongingsOf(order.Id).route;
        // If the order was given another route that isn't saved yet, the machines are looked up by
        // that route instead of by the order.
        QStringList machines =
            Gantt::PossibleMachines(otherRoute.isEmpty() ? order.Id : otherRoute, order.Id_Prod,
                                    order.OrderId, keepMachines, order.Id_Mach(), order.Id_Line);
        // When no machine is found, the one the order stands on already remains as its only way. A
        // draft that has none either is left out of the plan further down.
        if (machines.isEmpty() && !order.Id_Mach().isEmpty())
            machines << order.Id_Mach();
        for (const QString &machine : std::as_const(machines))
            task.ways << AutoPlanner::Way{machine, secondsOn(machine, order)};
        if (task.ways.isEmpty())
            continue;
        // Rows and tasks must grow together, and after the test above, or the indexes would no
        // longer match.
        rows << m_orders.at(row);
        tasks << task;
    }
    // Needs the complete list, since predecessors that are planned too are noted by their index in
    // it.
    findPredecessors(tasks, rows);
    answers.require();
    return tasks;
}

// Linked ones, and the former steps of the route. The list may not show them all.
void frmSchedule::findPredecessors(QList<AutoPlanner::Task> &tasks, const QList<sche::Row> &rows) const {
    QHash<QString, int> places;
    QStringList ids{QString()}, conditions;
    for (const auto &[order, texts] : rows) {
        places.insert(order.Id, int(places.size()));
        ids << texts.predecessors.split(u',');
        if (!order.Order().isEmpty())
            conditions << keyBegins(order.Order() + u'-', u"OrderId"_s);
    }
    conditions.removeDuplicates();
    conditions << u"Id IN (%1)"_s.arg(sqlTextList(ids));
    const QList<sche> others = ordersNow(conditions.join(u" OR "_s));
    const QHash<QString, int> steps = stepsOfRoutes(others);
    // These pointers, and those in routes, point into others, which therefore must stay unchanged
    // until the end of the method.
    QHash<QString, const sche *> known;
    QHash<QString, QList<const sche *>> routes; // by the number that their orders share
    // The empty name gives the condition of pendingOn an entry even when no order was found.
    QStringList machines{QString()};
    for (const sche &other : others) {
        known.insert(other.Id, &other);
        machines << other.Id_Mach();
        if (steps.contains(other.Id))
            routes[other.Order()] << &other;
    }
    // Loads everything pending on the machines of the predecessors, not just the predecessors: an
    // order that runs late there also delays the ones queued behind it.
    const QHash<QString, QString> ends = expectedEnds(ordersNow(pendingOn(machines)));
    // The times of a predecessor that is planned along aren't known yet, so it is linked by index.
    // Any other that isn't over yet sets a fixed limit through its start and expected end, and one
    // past Paused holds nothing back.
    const auto precede = [&](AutoPlanner::Task &task, const sche &other, int link) {
        if (const auto place = places.constFind(other.Id); place != places.constEnd())
            task.predecessors << AutoPlanner::Predecessor{*place, link};
        else if (other.Status <= Scst::Paused)
            task.earliest.waitFor({secondOf(other.TakenSince()), secondOf(ends[other.Id])}, link);
    };
    for (qsizetype i = 0; i < tasks.size(); ++i) {
        const QStringList predecessors = rows[i].texts.predecessors.split(u',');
        const QStringList links = rows[i].texts.linkTypes.split(u',');
        // Both texts are lists with commas that match by position. A missing type reads as 0: with
        // predecessors "A,B" and the type "2", A gets 2 and B gets 0.
        for (qsizetype link = 0; link < predecessors.size(); ++link) {
            if (const sche *other = known.value(predecessors[link]))
                precede(tasks[i], *other, links.value(link).toInt());
        }
    }
    // Runs after the loop above because awaitedBy has to see the explicit links. Were a step also
    // tied to one that waits for it, the two would form a circle.
    for (int i = 0; i < int(tasks.size()); ++i) {
        const sche *order = known.value(tasks[i].order);
        for (const sche *other : order ? routes.value(order->Order()) : QList<const sche *>()) {
            // Whoever has linked them the other way round knows better.
            const int place = places.value(other->Id, -1);
            // All earlier steps count, not just the last one: step 30 waits for 10 and for 20. The
            // strict comparison also keeps an order from waiting for itself.
            if (steps.value(other->Id) < steps.value(order->Id) &&
                (place < 0 || !AutoPlanner::awaitedBy(tasks, place).contains(i)))
                precede(tasks[i], *other, Scsc::FinishToStart);
        }
    }
}

// As the planner has changed them.
QList<sche> frmSchedule::ordersNow(const QString &condition) const {
    QList<sche> orders = record::load<sche>({.table = u"Sche"_s, .where = condition});
    requireAnswer();
    // Stored versions of changed or deleted orders go, then the unsaved ones are added, so no
    // order is there in two versions. The added ones needn't meet the condition; callers have to
    // expect orders of other machines.
    orders.removeIf(
        [this](const sche &order) { return m_pending.order(order.Id) || m_pending.isDeleted(order.Id); });
    return orders + m_pending.orders();
}

std::optional<frmSchedule::PlanWishes> frmSchedule::askPlanWishes() {
    QStringList others;
    const QList<int> drafts = rowsToPlan();
    for (const int row : m_orders.markedRows()) {
        if (!drafts.contains(row))
            others << m_orders.order(row).OrderId;
    }
    if (!others.isEmpty())
        VarnekLan::ShowMessage(u"OnlyDraftsArePlanned"_s, VarnekLan::FirstNames(others));
    const int mayChange = VarnekLan::ShowMessage(u"CanWorkOrdersChangeOfProcess"_s);
    if (mayChange == VarnekLan::Cancel)
        return {};
    const QString title = VarnekLan::TranslateText(u"StartPlanningDatetime"_s);
    const QDateTime now = Regional::SafeNow();
    const EntryAnswer start = the<frmEnterNumber>().InputForm(
        {.prompt = title,
         .title = VarnekLan::TranslateText(u"Schedule"_s),
         .type = VarnekUtiCommon::DateTimeWithSecondsValue,
         .proposal = localform::shortDate(now) + u' ' + localform::longTime(now)});
    const auto from = localform::toDate(start.text);
    if (start.cancelled || !from)
        return {};
    // The number is kept as the proposal for next time. Cancelling counts as 0, which ends the
    // planning below and brings the proposal back to 1000.
    m_mostPossibilities =
        askNumber(VarnekLan::TranslateText(u"PlanningMaxNumberOfPossibilities"_s), m_mostPossibilities)
            .value_or(0);
    if (m_mostPossibilities <= 0) {
        m_mostPossibilities = 1000; // as at first
        return {};
    }
    // The question was whether machines may change, so the answer No means that they are kept.
    return PlanWishes{.keepMachines = mayChange == VarnekLan::No, .from = from->toSecsSinceEpoch()};
}

void frmSchedule::PlanAutomatically() {
    const QList<int> rows = m_orders.markedRows();
    if (rows.isEmpty()) {
        VarnekLan::ShowMessage(u"PleaseSelectItem"_s);
        return;
    }
    if (!modMain::UserHasLineRole(Pers::SchedulesAreas, m_orders.order(rows.first()).Id_Line)) {
        VarnekLan::ShowMessage(u"NeedRole"_s);
        return;
    }
    try {
        // Errors thrown while orders are loaded, here or deeper down, end in the one message
        // below.
        if (rowsToPlan().isEmpty())
            moveFollowers();
        else if (const auto wishes = askPlanWishes())
            planDrafts(*wishes);
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(failure.what()));
    }
}

// Right behind what they wait for, as if the planner had drawn them there.
void frmSchedule::moveFollowers() {
    QList<sche::Row> rows;
    const QList<AutoPlanner::Task> tasks = tasksToPlan(true, rows);
    if (AutoPlanner::hasCircle(tasks)) {
        VarnekLan::ShowMessage(u"PlanImpossible"_s);
        return;
    }
    QList<sche> chosen;
    for (const int row : m_orders.markedRows()) {
        // What is marked and doesn't move itself is the only obstacle on the machines; other
        // orders there don't hold the followers back. A marked order that is a follower too must
        // not block its own new place.
        if (std::ranges::find(tasks, m_orders.order(row).Id, &AutoPlanner::Task::order) == tasks.end())
            chosen << m_orders.order(row);
    }
    AutoPlanner planner(0, busyTimes(machinesOf(tasks), chosen), tasks);
    // Followers have one way each, so the first plan is taken without a search for better ones.
    planner.findNext();
    const QStringList moved = ApplyPlanPossibility(tasks, rows, planner.possibilities().first());
    VarnekLan::ShowMessage(moved.isEmpty() ? u"NoPreScheduledWorkingOrdersFound"_s : u"FollowersMoved"_s,
                           VarnekLan::FirstNames(moved));
}

void frmSchedule::planDrafts(const PlanWishes &wishes) {
    QList<sche::Row> rows;
    const QList<AutoPlanner::Task> tasks = tasksToPlan(wishes.keepMachines, rows);
    // tasksToPlan puts the drafts last. If the last task has a place already, the list holds
    // followers alone.
    if (tasks.isEmpty() || tasks.last().hasPlace()) { // no machine can make the drafts
        VarnekLan::ShowMessage(u"NoPreScheduledWorkingOrdersFound"_s);
        return;
    }
    if (AutoPlanner::hasCircle(tasks))
        VarnekLan::ShowMessage(u"PlanImpossible"_s);
    QStringList planned;
    for (const AutoPlanner::Task &task : tasks)
        planned << task.order;
    const QStringList machines = machinesOf(tasks);
    const QList<sche> known = ordersNow(pendingOn(machines));
    QList<sche> others = known;
    // The orders to be planned must not count as taken time, or they would block themselves. known
    // stays complete because noteRoom gets it below.
    others.removeIf([&](const sche &order) { return planned.contains(order.Id); });
    AutoPlanner planner(wishes.from, busyTimes(machines, others), tasks);
    QElapsedTimer used;
    used.start();
    search(planner, m_mostPossibilities);
    // Stop during the search drops everything, and so does cancelling the question in improve.
    // Stop while improving keeps the plans, as improve returns true then.
    if (m_stops || !improve(planner, used.elapsed()))
        return;
    ApplyPlanPossibility(tasks, rows, planner.possibilities()[AutoPlanner::best(planner.possibilities())]);
    m_pending.noteRoom(planned, machines, known);
}

// In place of the button that starts it, there is one that stops it.
class frmSchedule::Searching {
public:
    explicit Searching(frmSchedule &form) : f(form) {
        f.cmdStopAutoSche->show();
        f.cmdReschedule->hide();
        m_only.emplace(&f, f.cmdStopAutoSche);
    }
    ~Searching() {
        // The restriction to the Stop button ends first, so that the form is usable again when
        // focusPlan moves the focus.
        m_only.reset();
        f.cmdStopAutoSche->hide();
        f.cmdReschedule->show();
        f.focusPlan(); // else a key would press the next button
    }
    // The destructor of a copy would bring the buttons back while the search is still running.
    Searching(const Searching &) = delete;
    Searching &operator=(const Searching &) = delete;

private:
    frmSchedule &f;
    std::optional<OnlyUsable> m_only;
};

// Every few plans the window hears of a press on Stop.
void frmSchedule::search(AutoPlanner &planner, int most) {
    constexpr int together = 10;
    m_stops = false;
    const Searching searching(*this);
    Progress progress(VarnekLan::TranslateText(u"PleaseWait"_s));
    // Ends on Stop, at the wanted number of plans, or when the planner finds no further one. With
    // 1000 wanted, the progress moves at 10, 20 and so on, by a hundredth each time.
    while (!m_stops && planner.possibilities().size() < most && planner.findNext()) {
        if (planner.possibilities().size() % together != 0)
            continue;
        progress.show(double(planner.possibilities().size()) / most);
        QCoreApplication::processEvents();
    }
}

// What is found until somebody stops it counts.
bool frmSchedule::improve(AutoPlanner &planner, qint64 usedMilliseconds) {
    constexpr double perMinute = 60'000;
    // The question tells how long the search took, in minutes: 90,000 milliseconds are shown as
    // 1.5 with two decimals.
    const auto minutes =
        askNumber(VarnekLan::GetMessageText(u"PlanAutomaticWaitTime"_s,
                                            localform::fixedText(double(usedMilliseconds) / perMinute, 2)),
                  0);
    // Cancelling gives up the plans found, whereas 0 minutes takes the best of them as it is.
    if (!minutes)
        return false;
    if (*minutes <= 0)
        return true;
    QElapsedTimer used;
    used.start();
    const Searching searching(*this);
    Progress progress(VarnekLan::TranslateText(u"PleaseWait"_s));
    // m_stops is not reset here; planDrafts calls this only after a search that wasn't stopped.
    // The time is checked after every ten improvements, so the last batch may run slightly over.
    while (!m_stops && double(used.elapsed()) < *minutes * perMinute) {
        constexpr int together = 10;
        for (int i = 0; i < together; ++i)
            planner.improve();
        progress.show(double(used.elapsed()) / (*minutes * perMinute));
        QCoreApplication::processEvents();
    }
    return true;
}

QStringList frmSchedule::ApplyPlanPossibility(const QList<AutoPlanner::Task> &tasks,
                                              const QList<sche::Row> &rows,
                                              const AutoPlanner::Possibility &plan) {
    // An order that keeps its start is left as it is, in the list and on the chart.
    const auto stays = [&](qsizetype task) { return tasks[task].present.start == plan.tasks[task].start; };
    const Answers answers; // all orders move, or none
    QList<sche> orders;
    for (qsizetype i = 0; i < tasks.size(); ++i) {
        const AutoPlanner::Placed &placed = plan.tasks[i];
        // Copied even for an order that stays, so that orders[i] belongs to tasks[i] in the second
        // loop.
        sche &order = orders.emplaceBack(rows[i].order);
        if (stays(i))
            continue;
        if (order.Id_Mach().compare(placed.machine, Qt::CaseInsensitive) != 0)
            moveToMachine(order, placed.machine, stampOf(placed.start));
        planAt(order, stampOf(placed.start), stampOf(placed.end));
    }
    // Up to here only copies were changed. If this throws, list and chart are still as they were.
    answers.require();
    QStringList moved;
    g2aGantt1->beginUpdate();
    for (qsizetype i = 0; i < tasks.size(); ++i) {
        if (stays(i))
            continue;
        // Followers may come from the database without being in the list. They are inserted as
        // they were, and changeRow then applies the plan to them like to the others, by their id,
        // as insertions can shift row numbers.
        if (m_orders.rowOf(tasks[i].order) < 0) { // the planner sees what he changes
            const ScopedValue several(m_isImporting, true);
            insertRow({.order = rows[i].order, .texts = rows[i].texts});
        }
        if (changeRow(tasks[i].order, [&](sche &order) { order = orders[i]; }))
            moved << orders[i].OrderId;
    }
    g2aGantt1->endUpdate();
    m_orders.fitColumns();
    return moved;
}

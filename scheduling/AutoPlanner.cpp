/*
 * Builds plans by placing tasks one after the other in a given sequence; another sequence gives
 * another plan. findNext() and improve() choose a sequence that was not tried yet, add() turns it
 * into a plan with its figures, and place() finds the period and machine for one task after those
 * it waits for. m_possibilities and m_sequences grow together, so one index serves both. Periods
 * are kept sorted by their start, which the search for free time relies on.
 */
#include "scheduling/AutoPlanner.h"

#include "core/common/VarnekUtiCommon.h"

#include <algorithm>
#include <limits>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

qint64 secondOf(const QString &stamp) {
    return VarnekUtiCommon::StampToDate(stamp).toSecsSinceEpoch();
}

void insertSorted(QList<AutoPlanner::Period> &periods, const AutoPlanner::Period &period) {
    const auto place =
        std::partition_point(periods.begin(), periods.end(),
                             [&](const AutoPlanner::Period &one) { return one.start < period.start; });
    periods.insert(place, period);
}

bool isSame(const QString &machine, const QString &other) {
    return machine.compare(other, Qt::CaseInsensitive) == 0;
}

QString textOf(const QList<int> &sequence) {
    QStringList numbers;
    for (const int task : sequence)
        numbers << QString::number(task);
    return numbers.join(u',');
}

} // namespace

// In "m1:77|a|b<tab>|c|d" the period a to b is taken and c to d is closed, both under the key M1.
// Rows for the same machine add up, and only the first colon separates, so later ones may belong
// to the entries. Entries of fewer than three parts are passed over.
QHash<QString, AutoPlanner::MachineTimes> AutoPlanner::timesFrom(const QStringList &rows) {
    QHash<QString, MachineTimes> times;
    for (const QString &row : rows) {
        MachineTimes &machine = times[row.section(u':', 0, 0).toUpper()];
        for (const QString &entry : row.section(u':', 1).split(u'\t', Qt::SkipEmptyParts)) {
            const QStringList parts = entry.split(u'|');
            if (parts.size() < 3)
                continue;
            insertSorted(parts[0].isEmpty() ? machine.closed : machine.taken,
                         {secondOf(parts[1]), secondOf(parts[2])});
        }
    }
    return times;
}

// Bounds are only raised, so of several predecessors the strictest counts. With another task from
// 100 to 200, FinishToStart puts the start at 200 or later, StartToFinish the end at 100 or later.
void AutoPlanner::Earliest::waitFor(const Period &other, int link) {
    const bool hasToBegin = link == Scsc::StartToStart || link == Scsc::StartToFinish;
    qint64 &bound = link == Scsc::FinishToFinish || link == Scsc::StartToFinish ? end : start;
    bound = std::max(bound, hasToBegin ? other.start : other.end);
}

AutoPlanner::AutoPlanner(qint64 start, const QHash<QString, MachineTimes> &times, const QList<Task> &tasks)
    : m_start(start), m_times(times), m_tasks(tasks), m_random(quint32(tasks.size())) {
    for (int i = 0; i < int(tasks.size()); ++i) {
        if (tasks[i].hasPlace())
            m_standing.insert(i, awaitedBy(tasks, i));
    }
}

// The list is result and queue in one: -1 stands for the task itself, then each one found is asked
// for its own predecessors. If 2 waits for 1 and 1 for 0, task 2 gets 1, 0. Adding each task only
// once makes it end in a circle too.
QList<int> AutoPlanner::awaitedBy(const QList<Task> &tasks, int task) {
    QList<int> awaited;
    for (qsizetype next = -1; next < awaited.size(); ++next) {
        for (const Predecessor &one : tasks[next < 0 ? task : awaited[next]].predecessors) {
            if (!awaited.contains(one.task))
                awaited << one.task;
        }
    }
    return awaited;
}

bool AutoPlanner::hasCircle(const QList<Task> &tasks) {
    int task = 0;
    while (task < tasks.size() && !awaitedBy(tasks, task).contains(task))
        ++task;
    return task < tasks.size();
}

// --- Sequences

// The given one first, then by due date and by length, then others at random.
bool AutoPlanner::findNext() {
    // Each call begins again with the given order; m_tried is what makes it go on to the next
    // sequence.
    QList<int> sequence(m_tasks.size());
    std::iota(sequence.begin(), sequence.end(), 0);
    const auto sortBy = [&](const auto &value) {
        std::stable_sort(sequence.begin(), sequence.end(),
                         [&](int a, int b) { return value(m_tasks[a]) < value(m_tasks[b]); });
    };
    constexpr int attempts = 100; // of a few tasks there are few sequences
    for (int attempt = 0; attempt < attempts; ++attempt) {
        if (attempt == 1)
            sortBy([](const Task &task) {
                return task.due == 0 ? std::numeric_limits<qint64>::max() : task.due;
            });
        else if (attempt == 2)
            sortBy([](const Task &task) { return task.ways.first().seconds; });
        else if (attempt > 2)
            std::shuffle(sequence.begin(), sequence.end(), m_random);
        if (!m_tried.contains(textOf(sequence))) {
            add(sequence);
            return true;
        }
    }
    return false;
}

// Moves one task of the best sequence to another place chosen at random. Nothing is added if the
// result was tried before, which includes a move to the same place.
void AutoPlanner::improve() {
    const int from = best(m_possibilities);
    if (from < 0 || m_tasks.size() < 2)
        return;
    QList<int> sequence = m_sequences[from];
    const auto any = [&] { return m_random.bounded(int(sequence.size())); };
    sequence.move(any(), any());
    if (!m_tried.contains(textOf(sequence)))
        add(sequence);
}

void AutoPlanner::add(const QList<int> &sequence) {
    m_tried.insert(textOf(sequence));
    Possibility plan;
    plan.tasks.resize(m_tasks.size());
    // A copy for each plan, since place() enters its tasks here and plans must not see each
    // other's.
    QHash<QString, MachineTimes> times = m_times;
    QSet<int> seen;
    for (const int task : sequence)
        place(task, plan, times, seen);
    qint64 lastEnd = m_start;
    for (qsizetype i = 0; i < m_tasks.size(); ++i) {
        const Placed &placed = plan.tasks[i];
        if (m_tasks[i].due != 0)
            plan.secondsLate += std::max<qint64>(0, placed.end - m_tasks[i].due);
        // Tasks that had a place before don't count for the last end.
        if (!m_tasks[i].hasPlace())
            lastEnd = std::max(lastEnd, placed.end);
        plan.movedTasks += !isSame(placed.machine, m_tasks[i].machine);
    }
    constexpr qint64 longest = 1'000'000'000; // seconds of a plan
    // Lateness weighs more than any end, as the end is held below one second's worth of it: 60
    // seconds late and an end 5000 after the start give 60,000,005,000.
    plan.lateAndEnd = plan.secondsLate * longest + std::min(lastEnd - m_start, longest - 1);
    m_possibilities << plan;
    m_sequences << sequence;
}

// --- Places

// Where it stands, or else where it ends soonest. What it waits for is placed before it; a loop counts as if
// it were none.
void AutoPlanner::place(int index, Possibility &plan, QHash<QString, MachineTimes> &times,
                        QSet<int> &seen) const {
    // A task may be reached by its turn in the sequence or earlier, through one that waits for it.
    // Marking it before its predecessors are visited also stops a circle.
    if (seen.contains(index))
        return;
    seen.insert(index);
    const Task &task = m_tasks[index];
    Earliest earliest = task.earliest;
    for (const Predecessor &one : task.predecessors) {
        place(one.task, plan, times, seen);
        // In a circle the other one may not be placed yet; its period is then 0 to 0 and raises no
        // bound.
        earliest.waitFor(plan.tasks[one.task], one.link);
    }
    // Tasks not placed yet have the period 0 to 0 and so meet nothing.
    const auto isInTheWay = [&](const Placed &other) {
        return other.meets(task.present) && isSame(other.machine, task.machine);
    };
    Placed chosen;
    if (task.hasPlace() && earliest.start <= task.present.start && earliest.end <= task.present.end &&
        std::ranges::none_of(plan.tasks, isInTheWay)) {
        chosen = {task.present, task.machine};
    } else {
        // A task that has to give up its place may move later, but not to before its present
        // start.
        earliest.start = std::max(earliest.start, task.hasPlace() ? task.present.start : m_start);
        for (const Way &way : task.ways) {
            const Period found = firstFree(way.seconds, earliest, timesFor(index, way.machine, times, seen));
            // The way that ends first wins, and of equal ends the one listed first.
            if (chosen.machine.isEmpty() || found.end < chosen.end)
                chosen = {found, way.machine};
        }
    }
    plan.tasks[index] = chosen;
    // From now on the period is taken for the tasks that follow in this plan.
    insertSorted(times[chosen.machine.toUpper()].taken, chosen);
}

// Others keep their places, unless they wait for it.
AutoPlanner::MachineTimes AutoPlanner::timesFor(int task, const QString &machine,
                                                const QHash<QString, MachineTimes> &times,
                                                const QSet<int> &seen) const {
    MachineTimes found = times.value(machine.toUpper());
    for (const auto &[other, awaited] : m_standing.asKeyValueRange()) {
        // Tasks placed already are in the times with their new period. The task itself is among
        // the seen, so its old place doesn't block it.
        if (!seen.contains(other) && !awaited.contains(task) && isSame(m_tasks[other].machine, machine))
            insertSorted(found.taken, m_tasks[other].present);
    }
    return found;
}

// Work of 50 from 100 with closed periods 90 to 110 and 130 to 140 begins at 110 and would end at
// 160; the second pause moves that to 170. The closed periods must be sorted and must not overlap,
// or a pause would count twice.
AutoPlanner::Period AutoPlanner::work(qint64 start, qint64 seconds, const QList<Period> &closed) {
    auto next = std::partition_point(closed.begin(), closed.end(),
                                     [&](const Period &one) { return one.end <= start; });
    for (; next != closed.end() && next->start <= start; ++next)
        start = next->end;
    qint64 end = start + seconds;
    for (; next != closed.end() && next->start < end; ++next)
        end += next->end - next->start;
    return {start, end};
}

AutoPlanner::Period AutoPlanner::firstFree(qint64 seconds, const Earliest &earliest,
                                           const MachineTimes &times) {
    Period found = work(earliest.start, seconds, times.closed);
    for (const Period &taken : times.taken) { // by their start: whatever was passed stays behind
        // The + 1 matters for work of 0 seconds: it still has to give way to a period that starts
        // at the same second.
        if (taken.start >= std::max(found.end, found.start + 1))
            break;
        // Work of 50 from 100 meets a taken 120 to 200 and is tried again from 200. It is not
        // split around taken time, only around closed time.
        if (found.start < taken.end)
            found = work(taken.end, seconds, times.closed);
    }
    // If it ends too soon, it starts later by what is missing: 200 to 250 with an end of 300 at
    // the earliest is tried from 250. The new start may run into taken or closed time, so the
    // whole search is repeated.
    const qint64 missing = earliest.end - found.end;
    return missing <= 0 ? found : firstFree(seconds, {found.start + missing, earliest.end}, times);
}

// --- Choice

int AutoPlanner::best(const QList<Possibility> &possibilities) {
    // Three passes share this index: least lateness, then among those the earliest end, then among
    // those the fewest moved tasks. Only a lower figure replaces the one found, so the first of
    // equals stays; without plans it remains -1.
    int best = -1;
    const auto least = [&](qint64 Possibility::*figure, const auto &counts) {
        qint64 lowest = std::numeric_limits<qint64>::max();
        for (int i = 0; i < int(possibilities.size()); ++i) {
            if (counts(possibilities[i]) && possibilities[i].*figure < lowest) {
                best = i;
                lowest = possibilities[i].*figure;
            }
        }
        return lowest;
    };
    const qint64 late = least(&Possibility::secondsLate, [](const Possibility &) { return true; });
    const qint64 end =
        least(&Possibility::lateAndEnd, [&](const Possibility &one) { return one.secondsLate == late; });
    least(&Possibility::movedTasks, [&](const Possibility &one) { return one.lateAndEnd == end; });
    return best;
}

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

QString textOf(const QList<int> &sequence) {
    QStringList numbers;
    for (const int task : sequence)
        numbers << QString::number(task);
    return numbers.join(u',');
}

} // namespace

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

AutoPlanner::AutoPlanner(qint64 start, const QHash<QString, MachineTimes> &times, const QList<Task> &tasks)
    : m_start(start), m_times(times), m_tasks(tasks), m_random(quint32(tasks.size())) {}

bool AutoPlanner::waits(const QList<Task> &tasks, int task, int other) {
    QList<int> before{task};
    for (qsizetype i = 0; i < before.size(); ++i) {
        for (const int predecessor : tasks[before[i]].predecessors) {
            if (predecessor == other)
                return true;
            if (!before.contains(predecessor))
                before << predecessor;
        }
    }
    return false;
}

// --- Sequences

// The given one first, then by due date and by length, then others at random.
bool AutoPlanner::findNext() {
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
    QHash<QString, MachineTimes> times = m_times;
    QSet<int> seen;
    for (const int task : sequence)
        place(task, plan, times, seen);
    qint64 lastEnd = m_start;
    for (qsizetype i = 0; i < m_tasks.size(); ++i) {
        const Placed &placed = plan.tasks[i];
        if (m_tasks[i].due != 0)
            plan.secondsLate += std::max<qint64>(0, placed.end - m_tasks[i].due);
        lastEnd = std::max(lastEnd, placed.end);
        plan.movedTasks += placed.machine.compare(m_tasks[i].machine, Qt::CaseInsensitive) != 0;
    }
    constexpr qint64 longest = 1'000'000'000; // seconds of a plan
    plan.lateAndEnd = plan.secondsLate * longest + std::min(lastEnd - m_start, longest - 1);
    m_possibilities << plan;
    m_sequences << sequence;
}

// --- Places

// Where it ends soonest. What it waits for is placed before it; a loop counts as if it were none.
void AutoPlanner::place(int index, Possibility &plan, QHash<QString, MachineTimes> &times,
                        QSet<int> &seen) const {
    if (seen.contains(index))
        return;
    seen.insert(index);
    const Task &task = m_tasks[index];
    qint64 earliest = std::max(m_start, task.earliest);
    for (const int predecessor : task.predecessors) {
        place(predecessor, plan, times, seen);
        earliest = std::max(earliest, plan.tasks[predecessor].end);
    }
    Placed chosen;
    for (const Way &way : task.ways) {
        const Placed placed = firstFree(way, earliest, times.value(way.machine.toUpper()));
        if (chosen.machine.isEmpty() || placed.end < chosen.end)
            chosen = placed;
    }
    plan.tasks[index] = chosen;
    insertSorted(times[chosen.machine.toUpper()].taken, {chosen.start, chosen.end});
}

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

AutoPlanner::Placed AutoPlanner::firstFree(const Way &way, qint64 earliest, const MachineTimes &times) const {
    Period found = work(earliest, way.seconds, times.closed);
    for (const Period &taken : times.taken) { // by their start: whatever was passed stays behind
        if (taken.start >= std::max(found.end, found.start + 1))
            break;
        if (found.start < taken.end)
            found = work(taken.end, way.seconds, times.closed);
    }
    return {way.machine, found.start, found.end};
}

// --- Choice

int AutoPlanner::best(const QList<Possibility> &possibilities) {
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

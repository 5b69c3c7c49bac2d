// Finds a place for work orders on the machines that can make them: as many plans as are wanted, each with
// figures that tell how good it is.
//
//     AutoPlanner planner(start, busyTimes, tasks);
//     while (planner.possibilities().size() < most && planner.findNext()) {}
//     const auto &plan = planner.possibilities()[planner.best()];
#pragma once
#include "data/order/Scsc.h"

#include <QDateTime>
#include <QHash>
#include <QRandomGenerator>
#include <QSet>
#include <QStringList>

class AutoPlanner {
public:
    // Seconds since the epoch.
    struct Period {
        qint64 start = 0;
        qint64 end = 0;
        bool meets(const Period &other) const { return start < other.end && other.start < end; }
    };
    struct MachineTimes {
        QList<Period> closed; // work pauses and goes on afterwards
        QList<Period> taken;  // by other orders: work must not overlap
    };
    // By machine; from rows "machine:order|start|end<tab>...", where a period without an order is closed.
    static QHash<QString, MachineTimes> timesFrom(const QStringList &rows);

    struct Way {
        QString machine;
        qint64 seconds; // of work, set-up and tear-down counted in
    };
    struct Earliest {
        qint64 start = 0;
        qint64 end = 0;
        void waitFor(const Period &other, int link); // Scsc::LinkType
    };
    struct Predecessor {
        int task; // its place in the list of tasks
        int link = Scsc::FinishToStart;
    };
    struct Task {
        QString order;
        QList<Way> ways; // one at least
        QString machine; // present one
        // Where it stands, if it has a place. It makes room for what it waits for, and for nothing else.
        Period present{};
        qint64 due = 0; // 0: none
        Earliest earliest{};
        QList<Predecessor> predecessors{};
        bool hasPlace() const { return present.end != 0; }
    };
    // What it waits for, also through others; in a circle also itself.
    static QList<int> awaitedBy(const QList<Task> &tasks, int task);
    static bool hasCircle(const QList<Task> &tasks);

    struct Placed : Period {
        QString machine;
    };
    struct Possibility {
        QList<Placed> tasks; // one for each, in their order
        // Lower is better.
        qint64 secondsLate = 0;
        qint64 lateAndEnd = 0; // the same, and among equals the last end
        qint64 movedTasks = 0; // to another machine
    };

    AutoPlanner(qint64 start, const QHash<QString, MachineTimes> &times, const QList<Task> &tasks);

    // False: there is no other sequence.
    bool findNext();
    // Tries a neighbour of the best one.
    void improve();
    const QList<Possibility> &possibilities() const { return m_possibilities; }
    // -1 without any. Of equals the first.
    static int best(const QList<Possibility> &possibilities);

private:
    void add(const QList<int> &sequence);
    void place(int task, Possibility &plan, QHash<QString, MachineTimes> &times, QSet<int> &seen) const;
    MachineTimes timesFor(int task, const QString &machine, const QHash<QString, MachineTimes> &times,
                          const QSet<int> &seen) const;
    // Begins when the machine is open, and stands still while it is closed.
    static Period work(qint64 start, qint64 seconds, const QList<Period> &closed);
    static Period firstFree(qint64 seconds, const Earliest &earliest, const MachineTimes &times);

    qint64 m_start;
    QHash<QString, MachineTimes> m_times;
    QList<Task> m_tasks;
    QHash<int, QList<int>> m_standing; // those that have a place, and what they wait for
    QList<Possibility> m_possibilities;
    QList<QList<int>> m_sequences; // one for each
    QSet<QString> m_tried;
    QRandomGenerator m_random; // the same tasks get the same plans
};

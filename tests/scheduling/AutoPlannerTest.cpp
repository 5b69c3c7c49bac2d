// Plans of a few orders, small enough to be checked by hand. One unit of time is a second.
#include "scheduling/AutoPlanner.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

std::string planOf(AutoPlanner &planner, int most = 20) {
    while (planner.possibilities().size() < most && planner.findNext()) {
    }
    QStringList places;
    for (const AutoPlanner::Placed &task :
         planner.possibilities()[AutoPlanner::best(planner.possibilities())].tasks)
        places << u"%1 %2-%3"_s.arg(task.machine).arg(task.start).arg(task.end);
    return places.join(u", "_s).toStdString();
}

AutoPlanner::Task task(const QList<AutoPlanner::Way> &ways, qint64 due = 0) {
    return {.order = {}, .ways = ways, .machine = ways.first().machine, .due = due};
}

} // namespace

TEST(AutoPlanner, UsesTheMachineThatEndsSoonest) {
    AutoPlanner planner(100, {}, {task({{u"A"_s, 10}, {u"B"_s, 15}}), task({{u"A"_s, 10}, {u"B"_s, 15}})});
    EXPECT_EQ(planOf(planner), "A 100-110, B 100-115");
}

TEST(AutoPlanner, PausesWhereTheMachineIsClosedAndKeepsOtherOrders) {
    const QHash<QString, AutoPlanner::MachineTimes> times{
        {u"A"_s, {.closed = {{95, 102}, {105, 120}}, .taken = {{130, 140}}}}};
    AutoPlanner planner(100, times, {task({{u"a"_s, 10}}), task({{u"a"_s, 10}})});
    EXPECT_EQ(planOf(planner, 1), "a 102-127, a 140-150");
}

TEST(AutoPlanner, FindsTheSequenceThatIsLeastLate) {
    AutoPlanner planner(0, {},
                        {task({{u"A"_s, 50}}, 100), task({{u"A"_s, 10}}, 10), task({{u"A"_s, 20}}, 30)});
    EXPECT_EQ(planOf(planner), "A 30-80, A 0-10, A 10-30");
    EXPECT_EQ(planner.possibilities().size(), 6); // there are no more
    EXPECT_FALSE(planner.findNext());
}

TEST(AutoPlanner, WaitsForPredecessorsAndSurvivesLoops) {
    QList<AutoPlanner::Task> tasks{task({{u"A"_s, 10}}), task({{u"B"_s, 10}})};
    tasks[0].predecessors = {{1}};
    AutoPlanner planner(0, {}, tasks);
    EXPECT_EQ(planOf(planner), "A 10-20, B 0-10");
    tasks[1].predecessors = {{0}};
    AutoPlanner loop(0, {}, tasks);
    EXPECT_FALSE(planOf(loop).empty());
}

// The second one has a place already, and waits for the first. The third has nothing to do with them.
TEST(AutoPlanner, WhatHasAPlaceMakesRoomOnlyForWhatItWaitsFor) {
    const auto planFor = [](qint64 seconds, const QString &machine) {
        QList<AutoPlanner::Task> tasks{task({{u"A"_s, seconds}}), task({{machine, 10}}, 30),
                                       task({{u"A"_s, 15}})};
        tasks[1].present = {20, 30};
        tasks[1].predecessors = {{0}};
        AutoPlanner planner(0, {{u"A"_s, {.taken = {{22, 24}, {60, 70}}}}, {u"B"_s, {.taken = {{25, 40}}}}},
                            tasks);
        return planOf(planner);
    };
    EXPECT_EQ(planFor(12, u"A"_s), "A 0-12, A 20-30, A 30-45")
        << "it stays, though another order stands there";
    EXPECT_EQ(planFor(21, u"A"_s), "A 0-21, A 24-34, A 34-49");
    EXPECT_EQ(planFor(21, u"B"_s), "A 0-21, B 40-50, A 24-39");
}

TEST(AutoPlanner, LinksBindStartsOrEnds) {
    const auto planFor = [](Scsc::LinkType link, const QString &machine) {
        QList<AutoPlanner::Task> tasks{task({{u"A"_s, 20}}), task({{machine, 5}})};
        tasks[1].predecessors = {{0, link}};
        AutoPlanner planner(10, {{u"B"_s, {.closed = {{12, 22}, {26, 28}}}}}, tasks);
        return planOf(planner);
    };
    EXPECT_EQ(planFor(Scsc::FinishToStart, u"B"_s), "A 10-30, B 30-35");
    EXPECT_EQ(planFor(Scsc::FinishToFinish, u"B"_s), "A 10-30, B 23-30");
    EXPECT_EQ(planFor(Scsc::StartToStart, u"B"_s), "A 10-30, B 10-25");
    EXPECT_EQ(planFor(Scsc::StartToFinish, u"B"_s), "A 10-30, B 10-25");
    EXPECT_EQ(planFor(Scsc::FinishToFinish, u"A"_s), "A 10-30, A 30-35") << "one after the other";
}

// Whatever the tasks are: nothing lies over anything else, and all links hold. What has a place moves only
// when something that it waits for has come too close.
TEST(AutoPlanner, AnyPlanIsPossible) {
    QRandomGenerator random(7);
    const auto any = [&](int most) { return qint64(random.bounded(most)); };
    for (int round = 0; round < 300; ++round) {
        QHash<QString, AutoPlanner::MachineTimes> times;
        for (const QString &machine : {u"A"_s, u"B"_s}) {
            const qint64 closed = any(90), taken = any(90);
            times[machine] = {.closed = {{closed, closed + any(20)}},
                              .taken = {{taken, taken + 1 + any(20)}}};
        }
        QList<AutoPlanner::Task> tasks;
        for (int i = 0; i < 6; ++i) {
            tasks << task({{any(2) ? u"A"_s : u"B"_s, 1 + any(20)}}, any(60));
            if (const qint64 start = 20 * i; any(3) == 0) // they don't lie over each other
                tasks.last().present = {start, start + 1 + any(20)};
            for (int other = 0; other < i; ++other) {
                if (any(4) == 0)
                    tasks.last().predecessors << AutoPlanner::Predecessor{other, int(any(4))};
            }
        }
        AutoPlanner planner(5, times, tasks);
        while (planner.possibilities().size() < 10 && planner.findNext()) {
        }
        for (const AutoPlanner::Possibility &plan : planner.possibilities()) {
            for (int i = 0; i < int(tasks.size()); ++i) {
                const AutoPlanner::Placed &placed = plan.tasks[i];
                const bool stays = tasks[i].hasPlace() && placed.start == tasks[i].present.start;
                bool isFree = true, isBound = false;
                for (int other = 0; other < int(tasks.size()); ++other)
                    isFree &= other == i || plan.tasks[other].machine != placed.machine ||
                              !plan.tasks[other].meets(placed);
                for (const AutoPlanner::Period &taken : std::as_const(times[placed.machine].taken))
                    isFree &= stays || !taken.meets(placed);
                for (const auto &[other, link] : std::as_const(tasks[i].predecessors)) {
                    const bool begins = link == Scsc::StartToStart || link == Scsc::StartToFinish;
                    const bool ends = link == Scsc::FinishToFinish || link == Scsc::StartToFinish;
                    const qint64 moment = begins ? plan.tasks[other].start : plan.tasks[other].end;
                    EXPECT_LE(moment, ends ? placed.end : placed.start) << round;
                    isBound |= moment > (ends ? tasks[i].present.end : tasks[i].present.start);
                }
                for (const int other : AutoPlanner::awaitedBy(tasks, i))
                    isBound |= plan.tasks[other].machine == placed.machine &&
                               plan.tasks[other].meets(tasks[i].present);
                EXPECT_TRUE(isFree) << round;
                EXPECT_TRUE(stays || isBound || !tasks[i].hasPlace()) << round;
            }
        }
    }
}

TEST(AutoPlanner, ChoosesByThreeFigures) {
    const auto plan = [](qint64 late, qint64 end, qint64 moved) {
        return AutoPlanner::Possibility{
            .tasks = {}, .secondsLate = late, .lateAndEnd = end, .movedTasks = moved};
    };
    EXPECT_EQ(AutoPlanner::best({}), -1);
    EXPECT_EQ(AutoPlanner::best({plan(5, 1, 0), plan(0, 9, 0), plan(0, 7, 3), plan(0, 7, 2)}), 3);
    EXPECT_EQ(AutoPlanner::best({plan(5, 2, 9), plan(7, 2, 1), plan(5, 3, 0)}), 1);
}

TEST(AutoPlanner, ReadsTheTimesOfMachines) {
    const auto times =
        AutoPlanner::timesFrom({u"m1:|20240101000000|20240101060000\tA-1|20240101080000|20240101090000"_s});
    EXPECT_EQ(times[u"M1"_s].closed.size(), 1);
    EXPECT_EQ(times[u"M1"_s].taken.first().end - times[u"M1"_s].taken.first().start, 3600);
}

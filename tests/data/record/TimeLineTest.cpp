// The periods of a machine always touch each other: whatever is inserted, changed, divided and deleted, every
// second belongs to exactly one.
#include "core/lang/MessageWindow.h"
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "data/record/timeUsageChange.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

#include <random>

using namespace Qt::StringLiterals;
using VarnekUtiCommon::GetNowStamp;
using VarnekUtiCommon::SecondsBetween;

namespace {

// The window runs from 23:55:00 on 29 February to 00:05:00 on 1 March, with midnight at second
// 300. Seconds count from 0 to 599.
constexpr int length = 600; // seconds, across midnight and the end of a month
const QString beginning = u"20240229235500"_s;

// A negative second stands for an open end and becomes an empty stamp, as in the records
// themselves.
QString stampOf(int second) {
    return second < 0 ? QString() : VarnekUtiCommon::StampAfter(beginning, second);
}

// What the machine is in, second by second.
class Model {
public:
    // The end itself no longer belongs to the period: 100 to 200 covers seconds 100 to 199.
    struct Period {
        int start = 0;
        int end = -1; // open
    };

    int endOf(const Period &period) const { return period.end < 0 ? length : period.end; }

    // An open end reaches up to the next period.
    void insert(const Period &period, const QString &timeUsage, const QList<int> &otherStarts) {
        const int end = endAt(period, otherStarts);
        fill(period.start, end, timeUsage);
        // Whatever is still empty behind the new period must not stay a hole, so it is closed
        // after the period has been written.
        fillGap(end, timeUsage);
    }

    // The machine always is in some state.
    void remove(const Period &period) {
        // The freed seconds go to the state before. Without one they stay empty, unless the period
        // reached the end of the window: then a stop to be explained takes its place, for the
        // present needs a state.
        const QString last = before(period.start);
        const int end = endOf(period);
        fill(period.start, end, last.isEmpty() && end == length ? u"FAI"_s : last);
    }

    // What is left of the old place goes to the neighbours. The present state stays the present one, or
    // leaves a stop to be explained behind its end.
    void move(const Period &from, const Period &to, const QString &timeUsage, const QList<int> &otherStarts) {
        const int last = std::max(from.start, to.start);
        // A present period is not cut by later ones. A past one given an open end stops at the
        // next other start behind the later of its old and new starts.
        const int end = from.end < 0 ? endOf(to) : endAt({last, to.end}, otherStarts);
        // Without a common second the old place is simply deleted and the new one inserted.
        if (to.start >= endOf(from) || end <= from.start) {
            remove(from);
        } else {
            const QString next = endOf(from) < length ? m_seconds[endOf(from)] : u"FAI"_s;
            // Moving 100-200 to 150-180 gives 100-149 to the state before and, for now, 150-199 to
            // the one behind. The period then takes 150-179 for itself, so it must be written
            // last.
            fill(from.start, last, before(from.start));
            fill(last, endOf(from), next);
        }
        fill(to.start, end, timeUsage);
        fillGap(end, timeUsage);
    }

    // The first part keeps its state, and the second becomes a stop to be explained.
    void divide(const Period &period, int at) { fill(at, endOf(period), u"FAI"_s); }

    const QStringList &seconds() const { return m_seconds; }

private:
    int endAt(const Period &period, const QList<int> &otherStarts) const {
        // The starts must be in ascending order. Only a strictly later one limits the period, so
        // an open period from 100 with others at 100 and 250 ends at 250.
        const auto next = std::upper_bound(otherStarts.begin(), otherStarts.end(), period.start);
        return period.end < 0 && next != otherStarts.end() ? *next : endOf(period);
    }
    QString before(int second) const { return second > 0 ? m_seconds[second - 1] : QString(); }
    void fill(int from, int to, const QString &timeUsage) {
        for (int second = from; second < to; ++second)
            m_seconds[second] = timeUsage;
    }
    // The next period begins earlier then; without one the last goes on.
    void fillGap(int from, const QString &last) {
        // An empty second means that no period covers it yet. If the search reaches the end of the
        // window, the state before the gap goes on; otherwise the following one is drawn forward.
        int next = from;
        while (next < length && m_seconds[next].isEmpty())
            ++next;
        fill(from, next, next < length ? m_seconds[next] : last);
    }

    QStringList m_seconds = QStringList(length);
};

} // namespace

// Plays random changes on the stored periods and, in play(), the same ones on the model, and
// compares both after each step. The records are read back through periods() and turned into
// seconds by placeOf(), while to() turns seconds into the change that is asked for.
class TimeLineTest : public DatabaseTest {
protected:
    TimeLineTest() {
        program().device.CurrentDeviceId = u"T1"_s;
        program().person.Id = u"A"_s;
        useTexts();
        // Notices would otherwise wait for somebody; here they are dropped.
        messageWindow().showNotice = [](const QString &, int) {};
        // A supervisor isn't held up by authorship, so random changes can go through. The test
        // about other people's periods takes the role away again.
        program().person.Roles = qint64(1) << Pers::Supervisor;
        // Now is the end of the window, so an open period reaches exactly up to second 600.
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(stampOf(length)));
        // M10 begins with M1, too. Its open period must survive all changes to M1.
        database().run(u"INSERT INTO z9mach (Id) VALUES ('M1');"
                       "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('other','M1020240229235700','RUN')"_s);
    }
    ~TimeLineTest() override {
        clockwork::unfreeze();
        // Puts the default window back, so that the silent notice doesn't outlive this test.
        messageWindow() = {};
    }

    static QList<Tstu> periods() {
        QList<Tstu> all = Tstu::LoadPeriod(u"M1"_s, u"20200101000000"_s, u"20990101000000"_s);
        // Periods without time would disturb the check that each end meets the next start. An open
        // one has an empty end and stays in.
        all.removeIf([](const Tstu &one) { return one.EndTime == one.StartTime(); });
        return all;
    }
    // Two states in one second, or a careless hand: it holds no time and must stay like that.
    static void addOneWithoutTime(int number, int second) {
        // Start and end get the same stamp, which is how periods() recognises and skips these
        // rows.
        database().run(
            u"INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime,Id_Author) VALUES ('Z%1','M1%2','ZERO','%2','A')"_s
                .arg(QString::number(number), stampOf(second)));
    }
    static Model::Period placeOf(const Tstu &period) {
        // The reverse of stampOf(): an empty end becomes -1.
        return {SecondsBetween(beginning, period.StartTime()),
                period.EndTime.isEmpty() ? -1 : SecondsBetween(beginning, period.EndTime)};
    }
    static modMain::TimeUsageChange to(const Model::Period &period, const QString &timeUsage) {
        // Called with two empty braces it asks for no new place or state, which is enough for
        // dividing and deleting.
        return {.machine = u"M1"_s,
                .stamp = GetNowStamp(),
                .start = stampOf(period.start),
                .end = stampOf(period.end),
                .timeUsage = timeUsage,
                .nowInWindow = true};
    }

    // Empty when the periods touch each other and the last one is open.
    static QString brokenAt(const QList<Tstu> &all) {
        for (qsizetype i = 0; i < all.size(); ++i) {
            const Model::Period found = placeOf(all[i]);
            const bool isLast = i + 1 == all.size();
            // Comparing stamps directly finds gaps and overlaps alike. Only the last period may be
            // open, and it must be.
            if (isLast ? found.end >= 0 : all[i].EndTime != all[i + 1].StartTime())
                return u"%1 ends at %2"_s.arg(all[i].MachDate, all[i].EndTime);
            // The stored duration has to follow every change of an end; an open period has 0.
            if (all[i].Secs != (isLast ? 0 : found.end - found.start))
                return u"%1 lasts %2"_s.arg(all[i].MachDate).arg(all[i].Secs);
        }
        return {};
    }
    // Empty when they also show what the model does.
    static QString difference(const QList<Tstu> &all, const Model &model) {
        // Seconds before the first period stay empty here and have to be empty in the model as
        // well.
        QStringList seconds(length);
        for (const Tstu &one : all) {
            const Model::Period found = placeOf(one);
            for (int second = found.start; second < model.endOf(found); ++second)
                seconds[second] = one.Id_TU;
        }
        for (int second = 0; second < length; ++second) {
            if (seconds[second] != model.seconds()[second])
                return u"%1: %2, not %3"_s.arg(stampOf(second), seconds[second], model.seconds()[second]);
        }
        return {};
    }

    ShownMessages messages;

    // Changes the periods at random. The model doesn't know maximum times; they only must leave no gap.
    static void play(int steps, const QStringList &limited = {});
};

void TimeLineTest::play(int steps, const QStringList &limited) {
    // The fixed seed repeats the same changes on each run, so a failing step can be found again by
    // its number.
    std::mt19937 random(20240229);
    const auto number = [&](int from, int to) { return std::uniform_int_distribution(from, to)(random); };
    const auto randomPlace = [&] {
        // Both limits of number() are included. A closed period thus lasts at least one second and
        // ends before the window does; about one in four is open.
        const int start = number(0, length - 2);
        return Model::Period{start, number(0, 3) == 0 ? -1 : number(start + 1, length - 1)};
    };
    Model model;
    bool hasLaunched = false;
    for (int step = 0; step < steps; ++step) {
        if (step % 5 == 0)
            addOneWithoutTime(step, number(0, length - 1));
        const QList<Tstu> all = periods();
        // Without limited states each step has its own name, such as 0007, so that no two periods
        // can be mistaken for each other in the comparison.
        const QString timeUsage = limited.isEmpty() ? u"%1"_s.arg(step, 4, 10, QChar(u'0'))
                                                    : limited[number(0, int(limited.size()) - 1)];
        const Tstu chosen = all.value(number(0, std::max(0, int(all.size()) - 1)));
        // The old place is noted before anything changes, because the model needs it after the
        // record has been moved or deleted.
        const Model::Period old = chosen.Id.isEmpty() ? Model::Period() : placeOf(chosen);
        QList<int> otherStarts;
        for (const Tstu &one : all) {
            if (one.Id != chosen.Id)
                otherStarts << placeOf(one).start;
        }
        QString what;
        // 0 inserts, 1 moves, 2 divides and the rest delete. With more than 12 periods three of
        // six numbers delete, which keeps the list short. An empty line can only be inserted into.
        const int kind = all.isEmpty() ? 0 : number(0, all.size() > 12 ? 5 : 3);
        if (kind == 0) {
            const Model::Period next = randomPlace();
            what = u"insert %1 to %2"_s.arg(next.start).arg(next.end);
            // Nothing is being moved here, so the chosen period is a neighbour like the others.
            // Its start goes in at its sorted place, as the model's search requires.
            if (!chosen.Id.isEmpty())
                otherStarts.insert(std::lower_bound(otherStarts.begin(), otherStarts.end(), old.start),
                                   old.start);
            ASSERT_FALSE(ChangeMachineTimeUsage(to(next, timeUsage), hasLaunched).id.isEmpty());
            model.insert(next, timeUsage, otherStarts);
        } else if (kind == 1) {
            const Model::Period next = randomPlace();
            what = u"move %1-%2 to %3-%4"_s.arg(old.start).arg(old.end).arg(next.start).arg(next.end);
            ASSERT_TRUE(ModifyPeriod(chosen, to(next, timeUsage), hasLaunched)) << what.toStdString();
            model.move(old, next, timeUsage, otherStarts);
        } else if (kind == 2 && model.endOf(old) - old.start > 1) {
            // Strictly inside, so both parts keep at least one second. Periods of a single second
            // are deleted instead.
            const int at = number(old.start + 1, model.endOf(old) - 1);
            what = u"divide %1-%2 at %3"_s.arg(old.start).arg(old.end).arg(at);
            ASSERT_TRUE(DividePeriod(chosen, stampOf(at), to({}, {})));
            model.divide(old, at);
        } else {
            what = u"delete %1-%2"_s.arg(old.start).arg(old.end);
            ASSERT_TRUE(DeletePeriod(chosen, to({}, {})));
            model.remove(old);
        }
        const QList<Tstu> now = periods();
        // Checked after each step, so the message names the change that broke the line and not a
        // later one.
        ASSERT_EQ(brokenAt(now), QString()) << "step " << step << ", " << what.toStdString();
        if (limited.isEmpty()) {
            ASSERT_EQ(difference(now, model), QString()) << "step " << step << ", " << what.toStdString();
        }
    }
}

TEST_F(TimeLineTest, HasNoGapAndNoOverlapWhateverIsChanged) {
    play(400);
    // The period of M10 is still there and still open.
    EXPECT_EQ(
        database().run(u"SELECT COUNT(*) FROM z9tstu WHERE MachDate LIKE 'M10%' AND EndTime=''"_s).trimmed(),
        u"1"_s);
    EXPECT_EQ(messages.texts, QStringList());
}

// Several people and the machine itself record on it, and nobody may change what others have entered. What a
// change leaves free goes to a neighbour or becomes a stop to be explained; what would count twice is
// refused.
TEST_F(TimeLineTest, NobodyLeavesAHoleBesideSomebodyElse) {
    // Without roles, authorship counts, and A may change only what A has entered.
    program().person.Roles = 0;
    std::mt19937 random(7);
    const auto number = [&](int from, int to) { return std::uniform_int_distribution(from, to)(random); };
    const QStringList authors{u"A"_s, u"B"_s, u"CENTRAL"_s};
    for (int step = 0; step < 300; ++step) {
        // Starts afresh every 25 steps, or when fewer than four periods are left to try things on.
        if (periods().size() < 4 || step % 25 == 0) {
            // Stamps begin with 2, so this pattern meets M1 but not M10.
            database().run(u"DELETE FROM z9tstu WHERE MachDate LIKE 'M12%'"_s);
            for (int start = 0; start < length; start += 60) {
                // Ten periods of 60 seconds; the one from 540 on is open and therefore has 0
                // seconds stored.
                const int end = start + 60 < length ? start + 60 : -1;
                database().run(
                    u"INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime,Secs,Id_Author) VALUES ('%1','M1%2','RUN','%3',%4,'%5')"_s
                        .arg(u"P%1-%2"_s.arg(step).arg(start), stampOf(start), stampOf(end))
                        .arg(end < 0 ? 0 : 60)
                        .arg(authors[number(0, 2)]));
            }
        }
        QList<Tstu> own = periods();
        own.removeIf([](const Tstu &one) { return one.Id_Author != u"A"; });
        if (own.isEmpty())
            continue;
        const Tstu chosen = own[number(0, int(own.size()) - 1)];
        const Model::Period old = placeOf(chosen);
        const bool deletes = number(0, 2) == 0;
        // At most 40 seconds either way, so that the new place often cuts into a neighbour of 60
        // seconds, whoever entered it.
        const int start = std::clamp(old.start + number(-40, 40), 0, length - 2);
        // The present period stays open; a past one may get any later end and run across several
        // others.
        const Model::Period next{start, old.end < 0 ? -1 : number(start + 1, length - 1)};
        QString others;
        const auto othersPeriods = [] {
            return database().run(
                u"SELECT Id,MachDate,EndTime FROM z9tstu WHERE Id_Author='B' ORDER BY Id"_s);
        };
        others = othersPeriods();
        bool hasLaunched = false;
        // The results are not looked at, because a refusal is allowed. What counts is that the
        // line is whole afterwards and that the periods of B are exactly as before.
        if (deletes)
            DeletePeriod(chosen, to({}, {}));
        else
            ModifyPeriod(chosen, to(next, u"SET"_s), hasLaunched);
        ASSERT_EQ(brokenAt(periods()), QString())
            << "step " << step << (deletes ? ", delete " : ", move ") << old.start << "-" << old.end << " to "
            << next.start << "-" << next.end;
        ASSERT_EQ(othersPeriods(), others);
    }
}

TEST_F(TimeLineTest, StaysWholeWithMaximumTimes) {
    // A is followed by B, while B names no successor, so running out of time is tried with and
    // without a next state.
    database().run(
        u"INSERT INTO z9tius (Id,MaxTime,Id_TUNext) VALUES ('A',1,'B'),('B',2,''),('C',1,'PR<')"_s);
    // The few states repeat and may be cut by their maximum times, so play() checks here only that
    // the periods touch and that their durations fit.
    play(200, {u"A"_s, u"B"_s, u"C"_s, u"RUN"_s});
}

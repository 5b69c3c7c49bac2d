// The issues of a machine follow each other without a gap, whatever becomes of one of them.
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "data/record/consumptionChange.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/WaitingMessages.h"
#include "tests/support/seed.h"

#include <random>

using namespace Qt::StringLiterals;

// Issues are written straight into the database, changed through consumptionChange and read back,
// so that the tests see what became of the neighbours. Times are given as hour and minute: have()
// turns such a text into rows, and issues() turns the rows into the same kind of text.
// OneHoldsAtEachTime instead keeps its own picture of the day, hour by hour, and compares it with
// the table after each step it carries out. The person at work is ME, which decides whose
// neighbours are foreign.
class ConsumptionIssuesTest : public DatabaseTest {
protected:
    ConsumptionIssuesTest() {
        program().person.Id = u"ME"_s;
        database().run(u"INSERT INTO z9mach (Id) VALUES ('M1')"_s);
    }
    // "-" becomes an empty text, which stands for an issue that is still open; "0800" becomes
    // 20240305080000.
    static QString stamp(const QString &time) {
        return time == u"-" ? QString() : u"20240305"_s + time + u"00"_s;
    }
    // "0800 0900 ME, 1000 - ME WATER": from, to, author and type, else electricity.
    void have(const QString &issues) {
        // The cases of one test share the table, so what the case before left has to go first.
        database().run(u"DELETE FROM z9tstc"_s);
        int number = 0;
        for (const QString &issue : issues.split(u", "_s, Qt::SkipEmptyParts)) {
            const QStringList part = issue.split(u' ');
            const QString start = stamp(part[0]), end = stamp(part[1]);
            // Secs has to agree with both times and is 0 while the issue is open.
            database().run(
                u"INSERT INTO z9tstc (Id,MachDate,Id_CoTy,Id_ComI,EndTime,Id_Author,Secs) VALUES ('I%1','M1%2','%6','LEAK','%3','%4',%5)"_s
                    .arg(++number)
                    .arg(start, end, part.value(2))
                    .arg(end.isEmpty() ? 0 : VarnekUtiCommon::SecondsBetween(start, end))
                    .arg(part.value(3, u"E"_s)));
        }
    }
    static QList<tstc> stored() { return record::load<tstc>({.table = u"TsTc"_s}); }
    static QString issues() {
        QStringList texts;
        for (const tstc &issue : stored()) {
            const QString start = issue.MachDate.right(14);
            const QString &end = issue.EndTime;
            // The duration is checked along the way, so a neighbour whose end was moved without
            // its Secs is found as well.
            EXPECT_EQ(issue.Secs, end.isEmpty() ? 0 : VarnekUtiCommon::SecondsBetween(start, end));
            texts << start.mid(8, 4) + u' ' + (issue.EndTime.isEmpty() ? u"-"_s : issue.EndTime.mid(8, 4));
        }
        return texts.join(u", "_s);
    }
};

TEST_F(ConsumptionIssuesTest, NeighboursMakeRoomForANewOne) {
    // Unmatched and Foreign both expect hasUnmatched; Foreign expects hasForeignNeighbour in
    // addition, because the overlapping issue belongs to somebody else.
    enum { Fine, Unmatched, Foreign };
    const struct {
        const char *before, *start, *end, *after;
        int told = Fine;
    } cases[] = {
        {"", "1000", "1100", "1000 1100, 1100 -"}, // without an issue
        {"1030 1200 ME", "1000", "1100", "1000 1100, 1100 1200"},
        {"1130 - ME", "1000", "1100", "1000 1100, 1100 1130, 1130 -"},
        {"1030 1045 ME", "1000", "1100", "1000 1100, 1030 1045, 1100 -", Unmatched},
        {"1030 1200 YOU", "1000", "1100", "1000 1100, 1030 1200", Foreign},
        {"1100 1200 YOU", "1000", "-", "1000 1100, 1100 1200"},
        {"0800 0900 ME", "1000", "-", "0800 0900, 0900 1000, 1000 -"},
        {"0800 - YOU", "1000", "1100", "0800 1000, 1000 1100, 1100 -"}, // which goes on
        {"0800 1030 ME", "1000", "-", "0800 1000, 1000 -"},
        {"0700 - YOU, 0800 - YOU", "1000", "-", "0700 0800, 0800 1000, 1000 -"}, // who is open always ends
        {"1000 1200 ME", "1000", "-", "1000 -, 1000 1200", Unmatched},
        {"0800 - ME WATER, 1030 1200 ME WATER", "1000", "1100", "0800 -, 1000 1100, 1030 1200, 1100 -"},
    };
    for (const auto &one : cases) {
        have(QString::fromLatin1(one.before));
        // The new issue is of type E, so the WATER rows of the last case stay as they are. A
        // neighbour that overlaps is cut, as 0800 1030 is to 1000, but one that lies wholly
        // inside, as 1030 1045, is kept and reported.
        const auto outcome =
            consumptionChange::insert({.MachDate = u"M1"_s + stamp(QString::fromLatin1(one.start)),
                                       .Id_CoTy = u"E"_s,
                                       .Id_ComI = u"LEAK"_s,
                                       .EndTime = stamp(QString::fromLatin1(one.end))});
        EXPECT_TRUE(outcome.isStored) << outcome.reason.toStdString();
        EXPECT_EQ(issues(), QString::fromLatin1(one.after)) << one.before;
        EXPECT_EQ(outcome.hasUnmatched, one.told != Fine) << one.before;
        EXPECT_EQ(outcome.hasForeignNeighbour, one.told == Foreign) << one.before;
    }
}

// What is typed holds then, what held there before goes on behind it, and at other times nothing changes:
// held against the issue of each hour, while a shift leader enters, corrects and deletes them.
TEST_F(ConsumptionIssuesTest, OneHoldsAtEachTime) {
    program().person.Roles = 1 << Pers::Supervisor;
    database().run(u"INSERT INTO z9tstc (Id,MachDate,Id_CoTy,Id_ComI) VALUES ('I','M1%1','E','FIRST')"_s.arg(
        stamp(u"0000"_s)));
    // An hour's entry is the code that holds from then to the next hour; the value 24 itself
    // stands for an open end.
    constexpr int hours = 24;
    QStringList expected(hours, u"FIRST"_s);
    const auto stampOf = [](int hour) {
        return hour == hours ? QString() : stamp(u"%1"_s.arg(100 * hour, 4, 10, QChar(u'0')));
    };
    const auto startOf = [](const tstc &issue) { return issue.MachDate.mid(10, 2).toInt(); };
    const auto endOf = [](const tstc &issue) {
        return issue.EndTime.isEmpty() ? hours : issue.EndTime.mid(8, 2).toInt();
    };
    std::mt19937 random(seedOr(1));
    // A plain remainder gives the same steps for a seed with every standard library, which
    // std::uniform_int_distribution does not promise. The limit must be above 0.
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    for (int step = 0; step < 200; ++step) {
        QStringList next = expected;
        enum { Enter, Correct, Delete } action = Enter;
        tstc former{.Id_CoTy = u"E"_s, .Id_ComI = u"C%1"_s.arg(step)};
        if (const QList<tstc> all = stored(); below(3) > 0) {
            former = all[below(int(all.size()))];
            // The issue from hour 0 is left alone: the hour before the start is read below, and
            // while this one stands, stored() is not empty. A "0" marks an unexplained stretch and
            // is not picked either.
            if (startOf(former) == 0 || former.Id_ComI == u"0")
                continue;
            action = below(2) == 0 ? Correct : Delete;
            const QString before = next[startOf(former) - 1];
            // The hours of the former one become free first, for a correction as for a deletion.
            // With the same code on both sides they join up again, so C3, C7, C3 becomes C3
            // throughout; otherwise they turn to "0". Past the last hour value() gives an empty
            // text, so an open one leaves "0".
            std::fill(next.begin() + startOf(former), next.begin() + endOf(former),
                      before == next.value(endOf(former)) ? before : u"0"_s);
        }
        tstc now = former;
        if (action != Delete) {
            // The start is 1 to 22 and a fixed end is at most 23. At 22 the last call is below(1);
            // a start at 23 would make it below(0), a division by zero.
            const int from = 1 + below(hours - 2);
            int to = below(4) == 0 ? hours : from + 1 + below(hours - 1 - from);
            now.MachDate = u"M1"_s + stampOf(from);
            now.EndTime = stampOf(to);
            const auto begins = [&](int hour) { return next[hour] != u"0" && next[hour] != next[hour - 1]; };
            // An open one reaches only to the next explained issue and passes over "0": entered at
            // 5 with another from 9, its end falls from 24 to 9. EndTime stays empty, so
            // consumptionChange has to find that end itself.
            for (int hour = from + 1; now.EndTime.isEmpty() && hour < to; ++hour)
                to = begins(hour) ? hour : to;
            // One that is covered would stay, and people are told. Two parts of one would look like one.
            bool isSkipped = next[from - 1] == now.Id_ComI || next.value(to) == now.Id_ComI;
            // One that begins inside must go on past the new end. For 8 to 11 and one beginning at
            // 9, the hours 9, 10 and 11 are looked at: its code three times means it merely starts
            // later, twice that it is covered.
            for (int hour = from; hour < to; ++hour)
                isSkipped |= begins(hour) && next.mid(hour, to - hour + 1).count(next[hour]) <= to - hour;
            // The table and expected are both untouched so far, so a skipped step leaves them in
            // agreement.
            if (isSkipped || record::isSame(former, now))
                continue;
            std::fill(next.begin() + from, next.begin() + to, now.Id_ComI);
        }
        const auto outcome = action == Enter     ? consumptionChange::insert(now)
                             : action == Correct ? consumptionChange::change(former, now)
                                                 : consumptionChange::remove(former, {});
        ASSERT_TRUE(outcome.isStored && !outcome.hasUnmatched) << "step " << step;
        // Codes are appended, not assigned: an uncovered hour stays empty and one covered twice
        // holds two codes, so gaps and overlaps both differ from next.
        QStringList found(hours);
        for (const tstc &issue : stored()) {
            for (int hour = startOf(issue); hour < endOf(issue); ++hour)
                found[hour] += issue.Id_ComI;
        }
        ASSERT_EQ(found, next) << "step " << step;
        expected = next;
    }
}

// Nothing had to be explained for weeks.
TEST_F(ConsumptionIssuesTest, AnOldOneEndsToo) {
    database().run(u"INSERT INTO z9tstc (Id,MachDate,Id_CoTy,Id_ComI,Id_Author) VALUES "
                   "('I1','M120240201080000','E','0','YOU')"_s);
    // The open one began 33 days before, which issues() does not show, as it prints only hours and
    // minutes. Ending it does not count as touching a foreign neighbour, although it is by YOU.
    const auto outcome = consumptionChange::insert(
        {.MachDate = u"M1"_s + stamp(u"1000"_s), .Id_CoTy = u"E"_s, .Id_ComI = u"LEAK"_s});
    EXPECT_TRUE(outcome.isStored && !outcome.hasForeignNeighbour);
    EXPECT_EQ(issues(), u"0800 1000, 1000 -"_s);
}

TEST_F(ConsumptionIssuesTest, ADividedOneKeepsItsTimeAndAuthor) {
    have(u"0800 1200 YOU"_s);
    const tstc issue = stored().first();
    EXPECT_TRUE(consumptionChange::divide(issue, stamp(u"1000"_s)).isStored);
    EXPECT_EQ(issues(), u"0800 1000, 1000 1200"_s);
    // The second part gets the code FAI instead of LEAK, while its author remains YOU although ME
    // divided it.
    EXPECT_EQ(stored().last().Id_ComI + stored().last().Id_Author, u"FAIYOU"_s);
    EXPECT_EQ(messagesToCentral().count(u"[SR]|4|M1|"_s + stamp(u"0800"_s)), 1);

    // Whoever looks at the time before hears of it, too.
    tstc later = stored().first();
    later.MachDate = u"M1"_s + stamp(u"0830"_s);
    EXPECT_TRUE(consumptionChange::change(stored().first(), later).isStored);
    // The message names the former start, 0800, and not the new one, 0830.
    EXPECT_EQ(messagesToCentral().count(u"[SR]|4|M1|"_s + stamp(u"0800"_s)), 2);
    EXPECT_EQ(issues(), u"0830 1000, 1000 1200"_s);

    // Somebody else was faster.
    const auto late = consumptionChange::divide(issue, stamp(u"0900"_s));
    // 0900 lies within the issue as first read, 0800 to 1200, and also within what is left of it,
    // 0830 to 1000. So it is the outdated copy that is refused, not the time.
    EXPECT_TRUE(!late.isStored && late.isChangedElsewhere);
    EXPECT_EQ(issues(), u"0830 1000, 1000 1200"_s);
}

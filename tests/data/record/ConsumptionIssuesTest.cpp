// The issues of a machine follow each other without a gap, whatever becomes of one of them.
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "data/record/consumptionChange.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/WaitingMessages.h"
#include "tests/support/seed.h"

#include <random>

using namespace Qt::StringLiterals;

class ConsumptionIssuesTest : public DatabaseTest {
protected:
    ConsumptionIssuesTest() {
        program().person.Id = u"ME"_s;
        database().run(u"INSERT INTO z9mach (Id) VALUES ('M1')"_s);
    }
    static QString stamp(const QString &time) {
        return time == u"-" ? QString() : u"20240305"_s + time + u"00"_s;
    }
    // "0800 0900 ME, 1000 - ME WATER": from, to, author and type, else electricity.
    void have(const QString &issues) {
        database().run(u"DELETE FROM z9tstc"_s);
        int number = 0;
        for (const QString &issue : issues.split(u", "_s, Qt::SkipEmptyParts)) {
            const QStringList part = issue.split(u' ');
            const QString start = stamp(part[0]), end = stamp(part[1]);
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
            EXPECT_EQ(issue.Secs, end.isEmpty() ? 0 : VarnekUtiCommon::SecondsBetween(start, end));
            texts << start.mid(8, 4) + u' ' + (issue.EndTime.isEmpty() ? u"-"_s : issue.EndTime.mid(8, 4));
        }
        return texts.join(u", "_s);
    }
};

TEST_F(ConsumptionIssuesTest, NeighboursMakeRoomForANewOne) {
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
    constexpr int hours = 24;
    QStringList expected(hours, u"FIRST"_s);
    const auto hourOf = [](const QString &stamp) {
        return stamp.isEmpty() ? hours : stamp.mid(8, 2).toInt();
    };
    const auto stampOf = [](int hour) {
        return hour == hours ? QString() : stamp(u"%1"_s.arg(100 * hour, 4, 10, QChar(u'0')));
    };
    std::mt19937 random(seedOr(1));
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    for (int step = 0; step < 200; ++step) {
        QList<tstc> issues = stored().mid(1);
        issues.removeIf([](const tstc &issue) { return issue.Id_ComI == u"0"; });
        enum { Enter, Correct, Delete };
        const int action = issues.isEmpty() ? int(Enter) : below(3);
        tstc former;
        if (action != Enter)
            former = issues.takeAt(below(int(issues.size())));
        const int from = 1 + below(hours - 2),
                  typedEnd = below(4) == 0 ? hours : from + 1 + below(hours - 1 - from);
        int to = typedEnd;
        const auto begin = [&](const tstc &issue) { return hourOf(issue.MachDate.mid(2)); };
        for (const tstc &issue : issues) {
            if (typedEnd == hours && begin(issue) > from)
                to = std::min(to, begin(issue));
        }
        const bool isCovered = std::ranges::any_of(
            issues, [&](const tstc &issue) { return begin(issue) >= from && hourOf(issue.EndTime) <= to; });
        tstc now = former;
        now.Id_CoTy = u"E"_s;
        now.Id_ComI = action == Enter ? u"C%1"_s.arg(step) : former.Id_ComI;
        now.MachDate = u"M1"_s + stampOf(from);
        now.EndTime = stampOf(typedEnd);
        if (action != Delete && (isCovered || record::isSame(former, now)))
            continue; // what is covered stays, and people are told
        if (action != Enter)
            std::fill(expected.begin() + begin(former), expected.begin() + hourOf(former.EndTime), u"0"_s);
        if (action != Delete)
            std::fill(expected.begin() + from, expected.begin() + to, now.Id_ComI);
        const auto outcome = action == Enter     ? consumptionChange::insert(now)
                             : action == Correct ? consumptionChange::change(former, now)
                                                 : consumptionChange::remove(former, {});
        ASSERT_TRUE(outcome.isStored && !outcome.hasUnmatched);
        QStringList found(hours);
        QString last;
        for (const tstc &issue : stored()) {
            for (int hour = begin(issue); hour < hourOf(issue.EndTime); ++hour)
                found[hour] += issue.Id_ComI;
            EXPECT_FALSE(issue.Id_ComI == u"0" && last == u"0") << "one would do";
            last = issue.Id_ComI;
        }
        ASSERT_EQ(found, expected) << "step " << step << ", action " << action << ", " << from << " to "
                                   << typedEnd;
    }
}

// Nothing had to be explained for weeks.
TEST_F(ConsumptionIssuesTest, AnOldOneEndsToo) {
    database().run(u"INSERT INTO z9tstc (Id,MachDate,Id_CoTy,Id_ComI,Id_Author) VALUES "
                   "('I1','M120240201080000','E','0','YOU')"_s);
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
    EXPECT_EQ(stored().last().Id_ComI + stored().last().Id_Author, u"FAIYOU"_s);
    EXPECT_EQ(messagesToCentral().count(u"[SR]|4|M1|"_s + stamp(u"0800"_s)), 1);

    // Whoever looks at the time before hears of it, too.
    tstc later = stored().first();
    later.MachDate = u"M1"_s + stamp(u"0830"_s);
    EXPECT_TRUE(consumptionChange::change(stored().first(), later).isStored);
    EXPECT_EQ(messagesToCentral().count(u"[SR]|4|M1|"_s + stamp(u"0800"_s)), 2);
    EXPECT_EQ(issues(), u"0830 1000, 1000 1200"_s);

    // Somebody else was faster.
    const auto late = consumptionChange::divide(issue, stamp(u"0900"_s));
    EXPECT_TRUE(!late.isStored && late.isChangedElsewhere);
    EXPECT_EQ(issues(), u"0830 1000, 1000 1200"_s);
}

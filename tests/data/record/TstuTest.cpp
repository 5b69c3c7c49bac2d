/*
 * Checks how the periods of a machine are looked up, inserted, fitted between their neighbours and
 * kept from people who may not change them. Two steps follow each other: Insert writes the new
 * period and ends what is open before it, then TimeUsagesAdjust cuts, moves, splits or removes the
 * neighbours. The tests describe periods as short texts such as "M1 0800 RUN -", where "-" means
 * still open, and compare the whole row of periods afterwards. In these tests CLN and BRK may last
 * 30 minutes, and what goes beyond that becomes another state.
 */
#include "data/record/Tstu.h"
#include "data/people/Pers.h"
#include "tests/data/record/StopsFixture.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::GetNowStamp;

class TstuTest : public StopsFixture {
protected:
    // Returns the id of the new period, or an empty text when the insert is refused; the reason is
    // then in s_error. Without an end the period stays open.
    static QString insert(const QString &start, const QString &timeUsage, const QString &end = {}) {
        return Tstu::Insert(GetNowStamp(), {u"M1"_s, stamp(start), stamp(end), timeUsage, u"A"_s},
                            {.showMessage = false}, {}, &s_error);
    }
    // Fits the neighbours around a period that must already be in the table under this id. The
    // state NEW is set in memory alone: the row keeps its own, as the expected FAI and SET periods
    // show.
    static Tstu::Adjusted adjust(const QString &id, const QString &start, const QString &end,
                                 Tstu::AdjustOptions options = {}) {
        Tstu placed;
        placed.FillRecord(id, {u"M1"_s, stamp(start), stamp(end), u"NEW"_s, u"A"_s});
        return placed.TimeUsagesAdjust(options);
    }
    // Shared by the tests because insert() is static. Clear it before a second refusal is checked,
    // or the text of the first one would answer for it.
    static inline QString s_error;
};

TEST_F(TstuTest, ReadsTheMachineAskedFor) {
    // M1 is the beginning of M10, and the key of a period is machine and time in one text. A
    // search that compares beginnings carelessly would mix the two machines up.
    add({u"M1 0600 FAI 0700"_s, u"M1 0700 FAI 0800"_s, u"M1 0800 RUN -"_s, u"M10 0800 FAI -"_s});
    Tstu period;
    EXPECT_FALSE(period.LastTUIsFAI(u"M1"_s));
    EXPECT_TRUE(period.LastTUIsFAI(u"M10"_s));
    EXPECT_EQ(period.StartTime(), stamp(u"0800"_s));
    // The start of the range counts and its end doesn't: from 0601 to 0900 the first FAI is that
    // of 0700, and from 0601 to 0700 there is none.
    EXPECT_EQ(Tstu::MachFindFirstFAI(u"M1"_s, stamp(u"0600"_s), stamp(u"0900"_s)), stamp(u"0600"_s));
    EXPECT_EQ(Tstu::MachFindFirstFAI(u"M1"_s, stamp(u"0601"_s), stamp(u"0900"_s)), stamp(u"0700"_s));
    EXPECT_EQ(Tstu::MachFindFirstFAI(u"M1"_s, stamp(u"0601"_s), stamp(u"0700"_s)), QString());
    // Strictly before: at 0800 it finds the period of 0700, and at 0600 nothing is left.
    EXPECT_TRUE(period.DateTimeBefore(u"M1"_s, stamp(u"0800"_s)));
    EXPECT_EQ(period.StartTime(), stamp(u"0700"_s));
    EXPECT_FALSE(period.DateTimeBefore(u"M1"_s, stamp(u"0600"_s)));
    EXPECT_FALSE(period.GetStatusByTime(u"M"_s, stamp(u"0900"_s)));
    // The period has to start within the range. P1 began at 0600, before 0630, so P2 is the one.
    EXPECT_TRUE(period.GetRecordWithin(u"M1"_s, stamp(u"0630"_s), stamp(u"0800"_s)));
    EXPECT_EQ(period.Id, u"P2"_s);
}

// Two states in one second: the later one holds, and nobody is asked about the other.
TEST_F(TstuTest, APeriodWithoutTimeNeverHolds) {
    add({u"M1 0800 RUN - CENTRAL"_s});
    database().run(u"UPDATE z9tstu SET Id='z'"_s);
    const QString id = insert(u"0800"_s, u"FAI"_s);
    // RUN and FAI both start at 0800, which leaves RUN no time at all. An empty period needs
    // neither its owner's consent nor an adjustment.
    const Tstu::Adjusted adjusted = adjust(id, u"0800"_s, {});
    EXPECT_FALSE(adjusted.notOwner || adjusted.needAdjustment);
    Tstu period;
    ASSERT_TRUE(period.GetStatusByTime(u"M1"_s, stamp(u"0900"_s)));
    EXPECT_EQ(period.Id, id);
}

TEST_F(TstuTest, InsertEndsWhatIsOpen) {
    struct Case {
        QStringList before;
        QString after;
    };
    // An open period ends where the next one starts, or at the new start of 1000 if nothing lies
    // between. One that starts later, at 1100, is left alone, and the new period stays open beside
    // it.
    for (const Case &one :
         {Case{{u"M1 0800 RUN -"_s}, u"0800 RUN 1000, 1000 FAI -"_s},
          Case{{u"M1 0800 RUN -"_s, u"M1 0900 IDL -"_s}, u"0800 RUN 0900, 0900 IDL 1000, 1000 FAI -"_s},
          Case{{u"M1 1100 RUN -"_s}, u"1000 FAI -, 1100 RUN -"_s},
          Case{{u"M1 290800 RUN -"_s},
               u"0800 RUN -, 1000 FAI -"_s}, // the 29th of April is more than a week ago
          // Over its maximum time: the next one that is set up, or the one before.
          Case{{u"M1 0910 CLN -"_s}, u"0910 CLN 0940, 0940 IDL 1000, 1000 FAI -"_s},
          Case{{u"M1 0800 SET 0910"_s, u"M1 0910 BRK -"_s},
               u"0800 SET 0910, 0910 BRK 0940, 0940 SET 1000, 1000 FAI -"_s}}) {
        database().run(u"DELETE FROM z9tstu"_s);
        add(one.before);
        database().run(u"UPDATE z9tstu SET MachDate=REPLACE(MachDate,'20240529','20240429')"_s);
        EXPECT_FALSE(insert(u"1000"_s, u"FAI"_s).isEmpty()) << s_error.toStdString();
        EXPECT_EQ(periodsOf(u"M1"_s), one.after);
    }
    // Left over from the last case: BRK got its full 30 minutes, 1800 seconds, and kept its
    // author. The SET that fills 0940 to 1000, 1200 seconds, was added by the program and so
    // belongs to CENTRAL.
    EXPECT_EQ(database().run(u"SELECT Secs,Id_Author FROM z9tstu WHERE Id_TU='BRK'"_s).trimmed(),
              u"1800\tA"_s);
    EXPECT_EQ(
        database()
            .run(u"SELECT Secs,Id_Author FROM z9tstu WHERE Id_TU='SET' ORDER BY MachDate DESC LIMIT 1"_s)
            .trimmed(),
        u"1200\tCENTRAL"_s);
}

TEST_F(TstuTest, ChangesNothingWhenAStepIsRefused) {
    // Both periods are open, so the insert has to end both. As one of them can't be written, the
    // other must not stay ended either: all steps hold or none does.
    add({u"M1 0800 RUN -"_s, u"M1 0700 IDL -"_s});
    database().run(u"UPDATE z9tstu SET Id='a|b' WHERE Id='P2'"_s); // no change record can name it
    const QString before = periodsOf(u"M1"_s);
    EXPECT_EQ(insert(u"1000"_s, u"FAI"_s), QString());
    EXPECT_FALSE(s_error.isEmpty());
    EXPECT_EQ(periodsOf(u"M1"_s), before);

    s_error.clear();
    // Here the machine's name can't be written. P1 must not be left cut in half.
    EXPECT_FALSE(Tstu::DivideByTwo(u"P1"_s, u"M|1"_s,
                                   {{stamp(u"0800"_s), stamp(u"0900"_s)}, {stamp(u"0900"_s), {}}}, u"A"_s,
                                   ChangeRecord::update(u"TSTU"_s), {}, &s_error));
    EXPECT_FALSE(s_error.isEmpty());
    EXPECT_EQ(periodsOf(u"M1"_s), before);
}

TEST_F(TstuTest, NeighboursMeetThePlacedPeriod) {
    struct Case {
        QStringList periods; // P1 is the placed one
        QString after;
        Tstu::AdjustOptions options = {};
    };
    // In turn: a longer period is split around the placed one; neighbours are cut at 1000 and 1100
    // while SET and HOL in between vanish; a period wholly covered is removed; with nowInWindow
    // and nothing behind it, the placed period loses its end and goes on.
    for (const Case &one : {Case{{u"M1 1000 NEW 1030"_s, u"M1 0900 IDL 1100"_s},
                                 u"0900 IDL 1000, 1000 NEW 1030, 1030 IDL 1100"_s},
                            Case{{u"M1 1000 NEW 1100"_s, u"M1 0900 IDL 1010"_s, u"M1 1010 SET 1020"_s,
                                  u"M1 1020 HOL 1050"_s, u"M1 1050 RUN -"_s},
                                 u"0900 IDL 1000, 1000 NEW 1100, 1100 RUN -"_s},
                            Case{{u"M1 1000 NEW 1100"_s, u"M1 1010 SET 1020"_s}, u"1000 NEW 1100"_s},
                            Case{{u"M1 1000 NEW 1100"_s, u"M1 0900 IDL 1000"_s},
                                 u"0900 IDL 1000, 1000 NEW -"_s,
                                 {.nowInWindow = true}},
                            // The neighbour would last longer than it may.
                            Case{{u"M1 1000 NEW 1010"_s, u"M1 0900 CLN 0910"_s, u"M1 1010 RUN -"_s},
                                 u"0900 CLN 0930, 0930 IDL 1000, 1000 NEW 1010, 1010 RUN -"_s}}) {
        database().run(u"DELETE FROM z9tstu"_s);
        add(one.periods);
        // A fixed id, whatever number add() has given to the placed period in this round.
        database().run(u"UPDATE z9tstu SET Id='N' WHERE Id_TU='NEW'"_s);
        const Tstu::Adjusted adjusted =
            adjust(u"N"_s, u"1000"_s, one.periods.first().section(u' ', 3, 3), one.options);
        EXPECT_FALSE(adjusted.needAdjustment);
        EXPECT_EQ(periodsOf(u"M1"_s), one.after);
    }
}

// Whatever the time sheet shows, the machine's present state is not lost.
TEST_F(TstuTest, ThePresentStateGoesOnBehindAnInsertedStop) {
    add({u"M1 0800 IDL -"_s});
    const struct {
        QString start, timeUsage, end, after;
    } cases[] = {
        {u"0900"_s, u"FAI"_s, u"0930"_s, u"0800 IDL 0900, 0900 FAI 0930, 0930 IDL -"_s},
        {u"0930"_s, u"SET"_s, u"1000"_s, u"0800 IDL 0900, 0900 FAI 0930, 0930 SET 1000, 1000 IDL -"_s},
        // Not over yet: the machine is in it.
        {u"1130"_s, u"FAI"_s, u"1300"_s,
         u"0800 IDL 0900, 0900 FAI 0930, 0930 SET 1000, 1000 IDL 1130, 1130 FAI -"_s}};
    // The cases build on each other, so each starts from the periods that the one before has left.
    // In the second, the IDL that went on from 0930 moves to 1000.
    for (const auto &one : cases) {
        const QString id = insert(one.start, one.timeUsage, one.end);
        adjust(id, one.start, one.end, {.nowInWindow = true});
        EXPECT_EQ(periodsOf(u"M1"_s), one.after);
    }
    // What ended earlier stays ended.
    database().run(u"DELETE FROM z9tstu"_s);
    add({u"M1 050900 IDL 051000"_s});
    // IDL had ended at 1000 that day, so it doesn't come back behind the stop. The stop is the
    // latest period, hence statusIsActual.
    EXPECT_TRUE(adjust(insert(u"051000"_s, u"FAI"_s, u"051030"_s), u"051000"_s, u"051030"_s).statusIsActual);
    EXPECT_EQ(periodsOf(u"M1"_s), u"0900 IDL 1000, 1000 FAI 1030"_s);
}

TEST_F(TstuTest, LeavesWhatBelongsToOthers) {
    // The fifth word is the author. The periods of B overlap the placed one and stay as they are,
    // which the two flags report, while RUN belongs to A and moves from 1030 to 1100.
    add({u"M1 0900 IDL 1030 B"_s, u"M1 1000 NEW 1100"_s, u"M1 1015 SET 1045 B"_s, u"M1 1030 RUN - A"_s});
    const Tstu::Adjusted adjusted = adjust(u"P2"_s, u"1000"_s, u"1100"_s, {.integration = true});
    EXPECT_TRUE(adjusted.notOwner && adjusted.needAdjustment);
    EXPECT_EQ(periodsOf(u"M1"_s), u"0900 IDL 1030, 1000 NEW 1100, 1015 SET 1045, 1100 RUN -"_s);
    EXPECT_EQ(adjusted.changes.size(), 1);
    EXPECT_EQ(adjusted.changes.first().end, QString()); // an open period has no time to report
}

TEST_F(TstuTest, ReportsWhatItChanged) {
    add({u"M1 0900 IDL 1030"_s, u"M1 1000 NEW 1100"_s, u"M1 1030 RUN 1200"_s, u"M1 1200 RUN -"_s});
    QStringList advised;
    // advise is static and the lambda refers to a local list, so it is emptied right after the
    // call.
    Tstu::advise = [&](const QString &id, const Tstu::ShownAdvice &) { advised << id; };
    const Tstu::Adjusted adjusted = adjust(u"P2"_s, u"1000"_s, u"1100"_s, {.integration = true});
    Tstu::advise = {};
    QStringList changes;
    for (const Tstu::Adjustment &change : adjusted.changes)
        changes << u"%1 %2 %3 %4"_s.arg(change.id)
                       .arg(change.secs)
                       .arg(int(change.operation))
                       .arg(change.end.mid(8, 4));
    // Each changed period gives a pair: operation 1 with the old length and no end, then 0 with
    // the new length and end. RUN shrinks from 1030-1200, 5400 seconds, to 1100-1200, 3600
    // seconds. The later neighbour comes first.
    EXPECT_EQ(changes.join(u", "_s), u"P3 5400 1 , P3 3600 0 1200, P1 5400 1 , P1 3600 0 1000"_s);
    EXPECT_EQ(advised, QStringList({u"P3"_s, u"P1"_s}));
    // RUN from 1200 follows, so the placed period is not the present state.
    EXPECT_FALSE(adjusted.statusIsActual);
}

// Planned states may have gaps between them.
TEST_F(TstuTest, PlannedStatesOnlyGiveWay) {
    add({u"M1 0900 HOL 1010"_s, u"M1 1000 NEW 1100"_s, u"M1 1200 HOL 1300"_s}, u"z9tstf"_s);
    adjust(u"P2"_s, u"1000"_s, u"1100"_s, {.dbTable = u"TSTF"_s});
    // The overlap is cut at 1000, but HOL isn't pulled forward from 1200 to close the gap, as a
    // recorded state would be stretched.
    EXPECT_EQ(periodsOf(u"M1"_s, u"z9tstf"_s), u"0900 HOL 1000, 1000 NEW 1100, 1200 HOL 1300"_s);
}

TEST_F(TstuTest, TellsWhoMayChangeAPeriod) {
    // This CLN directly before the tested period has already used up its 30 minutes, so changing
    // the next hour to CLN as well is refused.
    add({u"M1 0700 CLN 0800"_s});
    struct Case {
        QString stored; // time usage, author, modifier
        Tstu::Edit edit;
        bool refused;
        int lockMinutes = 0;
        qint64 roles = 0;
    };
    const QString start = u"08:00:00"_s, end = u"09:00:00"_s;
    // Another's FAI may be explained as a stop but not as RUN. A different author's HOL is open to
    // change if CENTRAL modified it last, and having modified it oneself doesn't allow a new end.
    // The lock is counted from the start, 0800: 240 minutes still refuse and 241 allow. The
    // supervisor passes although the lock is one minute.
    const Case cases[] = {{u"FAI B C"_s, {start, end, u"IDL"_s}, false},
                          {u"FAI B C"_s, {start, end, u"RUN"_s}, true},
                          {u"HOL B C"_s, {start, end, u"IDL"_s}, true},
                          {u"HOL B CENTRAL"_s, {start, end, u"IDL"_s}, false},
                          {u"HOL B A"_s, {start, u"09:01:00"_s, u"IDL"_s}, true},
                          {u"HOL B A"_s, {start, end, u"IDL"_s, true}, true},
                          {u"SET B A"_s, {start, end, u"RUN"_s}, true}, // SET is the short stop
                          {u"HOL A C"_s, {start, u"09:01:00"_s, u"RUN"_s, true}, false},
                          {u"HOL A C"_s, {start, end, u"RUN"_s}, true, 240},
                          {u"HOL A C"_s, {start, end, u"RUN"_s}, false, 241},
                          {u"HOL A C"_s, {start, end, u"CLN"_s}, true}, // has lasted as long as it may
                          {u"HOL B C"_s, {start, end, u"CLN"_s, true}, false, 1, 1 << Pers::Supervisor}};
    for (const Case &one : cases) {
        const QStringList f = one.stored.split(u' ');
        Tstu period;
        period.FillRecord(u"P"_s, {u"M1"_s, stamp(u"0800"_s), stamp(u"0900"_s), f[0], f[1]}, f[2]);
        // Despite its name, the method returns true when the change is refused.
        EXPECT_EQ(period.CheckIfOwner(one.edit, one.lockMinutes, u"SET"_s, u"A"_s, one.roles), one.refused)
            << one.stored.toStdString() << " to " << one.edit.newTimeUsage.toStdString();
    }
}

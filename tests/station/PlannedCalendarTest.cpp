/*
 * Plans machine calendars on a scratch database under a frozen clock and compares the rows that
 * come out. A test fills the tables, sets the time, and lets a calendar decide by itself with
 * askWhenDue or names machines with ask. The work happens in tick, which is called until
 * percentDone reaches 100; before that the calendar may be half written. Results come back as
 * text, with tabs between columns and a line break behind each row, so the expected strings depend
 * on the order of the rows.
 */
#include "station/PlannedCalendar.h"
#include "core/common/VarnekUtiCommon.h"
#include "data/order/calendarChange.h"
#include "data/order/orderEstimates.h"
#include "platform/clock.h"
#include "station/Settings.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class PlannedCalendarTest : public DatabaseTest {
protected:
    // The frozen time and the settings in memory outlive the object of a test, so both are put
    // back here. The rows go first: read would otherwise load the last test's
    // AutoCalendarUpdatedLast again.
    ~PlannedCalendarTest() override {
        clockwork::unfreeze();
        database().run(u"DELETE FROM z9conf"_s);
        settings().read();
    }
};

// By the standard on Sundays at eight; 19 May 2024 is one.
TEST_F(PlannedCalendarTest, PlansOnItsDaysAndWhatWasMissed) {
    // Due is whatever Sunday at eight lies between last and now. From Saturday the 18th to Tuesday
    // the 21st, the 19th was missed, so it is made up for. From the 19th at eight to Saturday the
    // 25th there is none, as the next one is the 26th.
    const struct {
        const char *last, *now;
        bool plans;
    } cases[] = {{"", "20240519090000", false}, // a new plant
                 {"20240512080000", "20240519075900", false},
                 {"20240512080000", "20240519080000", true},
                 {"20240519080000", "20240525230000", false},
                 {"20240518080000", "20240521100000", true},
                 {"20250519080000", "20240519090000", false}}; // the clock was wrong
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M1')"_s);
    for (const auto &[last, now, plans] : cases) {
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(QString::fromLatin1(now)));
        database().run(u"REPLACE INTO z9conf VALUES ('CENTRAL','AutoCalendarUpdatedLast','%1')"_s.arg(
            QLatin1StringView(last)));
        settings().read();
        PlannedCalendar calendar;
        calendar.askWhenDue();
        // Less than 100 right after the question means that work is waiting. No tick follows, so
        // this case looks at the decision alone.
        EXPECT_EQ(calendar.percentDone() < 100, plans) << last << ' ' << now;
        settings().read();
        // A new calendar with freshly read settings knows only what is in z9conf. It has nothing
        // to do although the first one never ticked, so the time must be stored when the work is
        // accepted, not when it ends.
        PlannedCalendar afterwards;
        afterwards.askWhenDue();
        EXPECT_EQ(afterwards.percentDone(), 100) << "once: " << now;
    }
}

// A holiday comes in between: the order of twelve hours goes on behind it, and who is planned for it stays.
TEST_F(PlannedCalendarTest, OrdersEndWhenTheirWorkIsDone) {
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20240520070000"_s)); // a Monday
    // The shift gives eight hours a day. Order A needs twelve from Tuesday at 06:00: eight until
    // 14:00, then four on Wednesday until 10:00, which is also when ANA clocks out.
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9tius (Id,TUType,TUClass) VALUES ('PRO',0,1),"
        "('UNS',4,16);INSERT INTO z9mtp1 (Id) VALUES ('M1-PRO');INSERT INTO z9shif (Id,TimeStart,TimeEnd) "
        "VALUES ('DAY','06:00','14:00');"
        "INSERT INTO z9sche (Id,MachDate,Status,Esti,EstiDateTime) VALUES "
        "('A','M120240521060000',1,43200,'20240522100000'),('B','M120240520060000',1,3600,'20240520090000'),"
        "('C','M120240521060000',5,0,'20240522100000');"
        "INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) VALUES ('1','M120240521060000','ANA',1),"
        "('2','M120240522100000','ANA',0)"_s);
    // Plans M1 to the end with a calendar of its own, then gives the ends of the orders by Id and,
    // behind them, the times of clocking out.
    const auto ends = [] {
        PlannedCalendar calendar;
        calendar.ask({u"M1"_s});
        while (calendar.percentDone() < 100)
            calendar.tick();
        return database().run(
            u"SELECT EstiDateTime FROM z9sche ORDER BY Id;SELECT MachDate FROM z9tspf WHERE "
            "`InOut`=0"_s);
    };
    // The first calendar comes with somebody's overtime on Saturday, beside which all other time was closed.
    const auto planOvertime = [] {
        database().run(u"INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime,Secs,Id_Author) VALUES "
                       "('S','M120240525060000','PRO','20240525140000',28800,'ANA')"_s);
        return true;
    };
    database().run(u"UPDATE z9sche SET EstiDateTime='20240521140000' WHERE Id='A'"_s);
    EXPECT_TRUE(modScheOperations::changeCalendar(u"M1"_s, planOvertime));
    // From 06:00 to 14:00 are eight hours, and Tuesday's shift holds them all, so the end stays.
    // If Saturday's overtime were the only open time, it would move to the 25th.
    EXPECT_EQ(ends().section(u'\n', 0, 0), u"20240521140000"_s);
    // Order and clocking out are set to Wednesday 10:00 together, since the next steps check that
    // they move together. Planning again without any change must leave both alone.
    database().run(u"UPDATE z9sche SET EstiDateTime='20240522100000' WHERE Id='A';"
                   "UPDATE z9tspf SET MachDate='M120240522100000' WHERE Id='2'"_s);
    EXPECT_EQ(ends(), u"20240522100000\n20240520090000\n20240522100000\nM120240522100000\n"_s);
    database().run(u"INSERT INTO z9shie (Id_Shift,DateMach) VALUES ('DAY','20240522')"_s);
    // With the 22nd closed, the four remaining hours fall on Thursday from 06:00 to 10:00. C has
    // status 5 and keeps its end on the closed day.
    EXPECT_EQ(ends(), u"20240523100000\n20240520090000\n20240522100000\nM120240523100000\n"_s);

    // Shifts that can't be read are no reason to close the plant.
    const auto closed = [] { return database().run(u"SELECT SUM(Secs) FROM z9tstf WHERE Id_TU='UNS'"_s); };
    const QString before = closed();
    // The missing table makes the planning throw. The sum of closed seconds must be the same
    // afterwards, so nothing may be written before the shifts are read. The table has to be back
    // before ends is called again.
    database().run(u"RENAME TABLE z9shif TO away"_s);
    EXPECT_THROW(ends(), RunTimeError);
    database().run(u"RENAME TABLE away TO z9shif"_s);
    EXPECT_EQ(closed(), before);

    // Behind the calendar every hour counts, until it reaches so far.
    database().run(u"DELETE FROM z9sche;INSERT INTO z9sche (Id,MachDate,Status,EstiDateTime) VALUES "
                   "('D','M120240822080000',1,'20240822120000')"_s);
    // The order starts 94 days after the first planned Monday and 87 after this one. Its four
    // hours from 08:00 lie within the shift, so the end must hold however far the calendar
    // reaches.
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20240527070000"_s));
    EXPECT_EQ(ends().section(u'\n', 0, 0), u"20240822120000"_s);
}

// Orders that were planned for this morning were due by then; a person's plan stays.
TEST_F(PlannedCalendarTest, TheFirstDayIsPlannedAsAWhole) {
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20240520101500"_s)); // a Monday
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9tius (Id,TUType,TUClass) VALUES "
                   "('PRO',0,1),('CLN',1,6),('UNS',4,16);INSERT INTO z9mtp1 (Id) VALUES ('M1-PRO');"
                   "INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('DAY','06:00','14:00');"
                   "INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime,Secs,Id_Author) VALUES "
                   "('1','M120240520070000','CLN','20240520080000',3600,'ANA')"_s);
    const auto planned = [] {
        PlannedCalendar calendar;
        calendar.ask({u"M1"_s});
        while (calendar.percentDone() < 100)
            calendar.tick();
        // Times are compared as text: what ends at midnight or later is greater than the shorter
        // '20240521' and drops out, which is why the closed time after 14:00 isn't in the list.
        return database().run(u"SELECT MachDate,Id_TU FROM z9tstf WHERE EndTime<'20240521' ORDER BY 1"_s);
    };
    const QString day = planned();
    EXPECT_EQ(day, u"M120240520000000\tUNS\nM120240520060000\tPRO\nM120240520070000\tCLN\n"
                   "M120240520080000\tPRO\n"_s);
    // Three hours from 06:00 end at 09:00 only if the hour of CLN counts along with PRO; without
    // it the end would be 10:00.
    EXPECT_EQ(modScheOperations::GetProductiveEndTime(u"M1"_s, u"20240520060000"_s, 3 * 3600),
              u"20240520090000"_s);
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20240520120000"_s));
    // Planning again later on the same day must neither cut the morning off nor double its rows.
    EXPECT_EQ(planned(), day);
}

// The break of half an hour is that of the state; a new machine offers it with all others.
TEST_F(PlannedCalendarTest, BreaksArePlannedForWhateverAMachineOffers) {
    clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20240520070000"_s)); // a Monday
    // WITH lists the break and NONE lists only PRO, while NEW has no list at all. BAKE has the
    // same length and days but another TUType, and it must not be planned even for NEW.
    database().run(u"INSERT INTO z9mach (Id) VALUES ('NEW'),('WITH'),('NONE');INSERT INTO z9tius "
                   "(Id,TUType,MaxTime,WDays,ScheTime) VALUES ('PRO',0,0,0,''),('BRK',4,30,127,'0900'),"
                   "('BAKE',5,30,127,'1000');INSERT INTO z9mtp1 (Id) VALUES ('WITH-BRK'),('NONE-PRO');"
                   "INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('DAY','06:00','14:00')"_s);
    PlannedCalendar calendar;
    calendar.ask({});
    while (calendar.percentDone() < 100)
        calendar.tick();
    EXPECT_EQ(database().run(u"SELECT MachDate,EndTime FROM z9tstf WHERE Id_TU IN ('BRK','BAKE') AND "
                             "EndTime<'20240521' ORDER BY MachDate"_s),
              u"NEW20240520090000\t20240520093000\nWITH20240520090000\t20240520093000\n"_s);
}

/*
 * Checks which shift and which working period a moment falls into, and how shifts and teams are
 * listed as tab-separated texts. Each test fills the scratch tables first and then asks for given
 * moments or for now. Now comes from a frozen clock, which a test must set free itself, as this
 * fixture has no destructor for it.
 */
#include "data/people/Shif.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/ProgramState.h"
#include "data/people/Team.h"
#include "data/people/inOut.h"
#include "data/people/responsible.h"
#include "data/record/Peri.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class ShifTest : public DatabaseTest {
protected:
    // Each: id start end.
    static void addShifts(const QStringList &shifts) {
        for (const QString &shift : shifts) {
            const QStringList f = shift.split(u' ');
            database().run(
                u"INSERT INTO z9shif (Id,TimeStart,TimeEnd,Id_Resp) VALUES ('%1','%2','%3','R%1')"_s.arg(
                    f[0], f[1], f[2]));
        }
    }
    // "shift start end" with day and time, for a moment in May 2024.
    static std::string at(int day, const char *time, const QString &machine = {}) {
        const QDateTime moment(QDate(2024, 5, day), QTime::fromString(QLatin1StringView(time), u"hh:mm"),
                               Qt::UTC);
        // These values show that nothing was found: a call that leaves its out arguments alone
        // gives "- 30.00:00 30.00:00".
        QDateTime start = clockwork::emptyDate();
        QDateTime end = start;
        QString shift = u"-"_s;
        // The macro holds end by reference, so it is compared after the call has set it. The flag
        // asks for the end with true and for the start with false.
        EXPECT_EQ(Shif::GetTime(machine, moment, true, start, end, shift), end);
        EXPECT_EQ(Shif::GetTime(machine, moment, false, start, end, shift), start);
        return (shift + start.toString(u" d.hh:mm"_s) + end.toString(u" d.hh:mm"_s)).toStdString();
    }
};

TEST_F(ShifTest, FindsTheTurnAlsoPastMidnight) {
    // The start of X is no time. X must not be found, nor keep the others from being found.
    addShifts({u"E 06:00 14:00"_s, u"L 14:00 22:00"_s, u"N 22:00 06:00"_s, u"X bad 07:00"_s});
    EXPECT_EQ(at(5, "06:00"), "E 5.06:00 5.14:00");
    // A shift includes its start but not its end, so 14:00 is L and no longer E.
    EXPECT_EQ(at(5, "14:00"), "L 5.14:00 5.22:00");
    EXPECT_EQ(at(5, "23:30"), "N 5.22:00 6.06:00");
    EXPECT_EQ(at(6, "02:00"), "N 5.22:00 6.06:00");
}

TEST_F(ShifTest, KeepsTheCallersDatesOutsideAllShifts) {
    addShifts({u"E 06:00 14:00"_s, u"L 14:00 20:00"_s});
    EXPECT_EQ(at(5, "21:00"), "- 30.00:00 30.00:00");
    QDateTime start(QDate(1700, 1, 1), QTime(0, 0), Qt::UTC), end = start;
    QString shift;
    clockwork::freezeAt(QDateTime(QDate(2024, 5, 5), QTime(21, 0), Qt::UTC));
    Shif::GetTime({}, Regional::SafeNow(), true, start, end, shift);
    EXPECT_EQ(start.secsTo(end), 8 * 3600) << "eight hours up to now in place of a date without meaning";
    clockwork::unfreeze();
}

// Lists, figures and records of one moment belong to one period, and "now" always lies within it.
TEST_F(ShifTest, OvertimeHasAPeriodOfItsOwn) {
    addShifts({u"E 06:00 14:00"_s});
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9peri (Id,Min,Nat,Id_Shift) VALUES "
                   "('DAY',1440,0,'E')"_s);
    program().person.Processes = program().device.Processes = u"M1"_s;
    struct Case {
        const char *now;
        // Shift, start and end; a text that begins with a blank has no shift.
        const char *period;
        const char *day; // since when
    };
    // Outside E the expected period reaches from eight hours before the full hour to eight after
    // it: 20:30 gives 12:00 to 04:00. It stops where the next shift begins, so 02:10 ends at 06:00
    // and not at 10:00. DAY starts with E, so 02:10 still belongs to the day before.
    for (const Case &one :
         {Case{"06:00", "E 5.06:00 5.14:00", "5.06:00"}, Case{"13:59", "E 5.06:00 5.14:00", "5.06:00"},
          Case{"14:00", " 5.06:00 5.22:00", "5.06:00"}, Case{"20:30", " 5.12:00 6.04:00", "5.06:00"},
          Case{"02:10", " 4.18:00 5.06:00", "4.06:00"}}) {
        SCOPED_TRACE(one.now);
        const QDateTime now(QDate(2024, 5, 5), QTime::fromString(QLatin1StringView(one.now), u"hh:mm"),
                            Qt::UTC);
        clockwork::freezeAt(now);
        const Shif::Period period = Shif::PresentPeriod(u"M1"_s);
        EXPECT_EQ((period.shift + period.start.toString(u" d.hh:mm"_s) + period.end.toString(u" d.hh:mm"_s))
                      .toStdString(),
                  one.period);
        EXPECT_EQ(Peri::GetDate(u"DAY"_s).toString(u"d.hh:mm"_s).toStdString(), one.day);
        QString from, to;
        modMain::GetShiftPeriod(u"M1"_s, from, to);
        const QString stamp = VarnekUtiCommon::DateToStamp(now);
        // Stamps have a fixed width and compare as text. The start belongs to the period, the end
        // doesn't.
        EXPECT_TRUE(from <= stamp && stamp < to);
        EXPECT_TRUE(modMain::CanEditMachineNow(u"M1"_s, stamp));
    }
    clockwork::unfreeze();
}

TEST_F(ShifTest, OvertimeInAFreeShiftHasItsHours) {
    addShifts({u"E 06:00 14:00"_s, u"L 14:00 22:00"_s, u"N 22:00 06:00"_s});
    // L and N are free on the 5th. The N that began then lasts until 06:00 on the 6th, so 02:10 on
    // the 6th is free too.
    database().run(u"INSERT INTO z9shie (Id_Shift,DateMach) VALUES ('L','20240505'),('N','20240505')"_s);
    for (const auto &[now, period] :
         {std::pair{"20240505153000", "5.14:00 5.22:00"}, {"20240506021000", "5.22:00 6.06:00"}}) {
        const Shif::Period found =
            Shif::PeriodAt(u"M1"_s, VarnekUtiCommon::StampToDate(QString::fromLatin1(now)));
        EXPECT_EQ((found.start.toString(u"d.hh:mm"_s) + found.end.toString(u" d.hh:mm"_s)).toStdString(),
                  period);
        EXPECT_TRUE(found.shift.isEmpty());
    }
}

TEST_F(ShifTest, DateRulesTakeItOffAMachinesCalendar) {
    addShifts({u"A 06:00 14:00"_s, u"B 06:00 14:00"_s});
    // DateMach is the date followed by the machine. B is found where both shifts fit, and the rule
    // leaves A for M1 alone: M10 only begins like it.
    database().run(u"INSERT INTO z9shie (Id_Shift,DateMach) VALUES ('B','20240505M1')"_s);
    EXPECT_EQ(at(5, "08:00", u"M1"_s), "A 5.06:00 5.14:00");
    EXPECT_EQ(at(5, "08:00", u"M10"_s), "B 5.06:00 5.14:00");
    EXPECT_EQ(at(5, "08:00"), "B 5.06:00 5.14:00");
}

TEST_F(ShifTest, ListsShiftsAndTeams) {
    addShifts({u"E 06:00 14:00"_s});
    EXPECT_EQ(Shif::Load(), QStringList(u"E\t\t06:00\t14:00\tRE\t"_s));
    EXPECT_EQ(Shif::GetTimeStart(u"E"_s), u"06:00"_s);
    // An unknown shift gives 14 characters, as long as a stamp, and not an empty text.
    EXPECT_EQ(Shif::GetTimeStart(u"none"_s).size(), 14);
    database().run(u"INSERT INTO z9team VALUES ('T1','First','P1','E'),('T2','','','');"
                   "INSERT INTO z9tepe VALUES ('T1','B'),('T1','A')"_s);
    EXPECT_EQ(Team::Load(), QStringList({u"T1\tFirst\tP1\tA,B,\tE\t"_s, u"T2\t\t\t\t\t"_s}));
}

// The calendar of planned states: what it shows of a week, and what people enter and delete there.
#include "app/screens.h"
#include "data/VarnekDev_messages.h"
#include "scheduling/frmCalendarTS.h"
#include "tests/production/ProductionTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

namespace {

class CalendarTSTest : public ProductionTest {
protected:
    CalendarTSTest() {
        logOn(u"ADMIN"_s);
        database().run(u"DELETE FROM z9tstf; UPDATE z9tius SET ReqCom=0, MaxTime=0"_s);
        machine = u"IM03"_s;
        other = rows(u"SELECT MAX(Id) FROM z9mach"_s);
        state = u"CLEA"_s;
        clockwork::freezeAt(QDateTime({2027, 3, 3}, {10, 0}, Qt::UTC)); // a Wednesday
    }
    void open(const QString &onMachine = {}) {
        screens().showShiftPlan({.machine = onMachine, .from = u"20270303100000"_s}, {});
    }
    void plan(const QString &onMachine, const QString &start, const QString &end) {
        database().run(
            u"INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime) VALUES (UUID(),'%1%2','%3','%4')"_s.arg(
                onMachine, start, state, end));
    }
    QStringList shown() const {
        QStringList texts;
        for (const Appointment &item : calendar().items())
            texts << item.Day.toString(u"ddd "_s) + item.Text.section(u' ', 0, 0);
        return texts;
    }
    TarskCalendarControl &calendar() const {
        return hand::control<TarskCalendarControl>(the<frmCalendarTS>(), u"calCalendar"_s);
    }
    static void press(const QString &button) {
        auto &command = hand::control<TarskButton>(the<frmCalendarTS>(), button);
        if (command.enabled())
            emit command.clicked();
    }

    QString machine;
    QString other;
    QString state;
};

} // namespace

TEST(WeekOfStates, ShowsEachStateOnItsDaysWithinTheHours) {
    using namespace weekOfStates;
    const QDate wednesday(2027, 3, 3);
    EXPECT_EQ(firstDay(wednesday, 1), QDate(2027, 3, 1));
    EXPECT_EQ(firstDay(wednesday, 0), QDate(2027, 2, 28));
    EXPECT_EQ(firstDay(QDate(2027, 2, 28), 0), QDate(2027, 2, 28));
    struct Case {
        const char *start;
        const char *end;
        const char *parts;
    };
    for (const Case &c : {
             Case{"20270301220000", "20270302060000", "12200-20000"},
             {"20270301220000", "20270302070000", "12200-20000 20600-20700"},
             {"20270307233000", "20270307235959", "72330-72359"}, // the last hour of the week
             {"20270301010000", "20270301050000", ""},
         }) {
        QStringList parts;
        for (const Part &part :
             visibleParts({.start = QString::fromLatin1(c.start), .end = QString::fromLatin1(c.end)},
                          QDate(2027, 3, 1), {6, 24}))
            parts << part.start.mid(7, 5) + u'-' + part.end.mid(7, 5);
        EXPECT_EQ(parts.join(u' '), QString::fromLatin1(c.parts));
    }
}

TEST_F(CalendarTSTest, StatesAtTheSameTimeAreOneItemThatIsDeletedAsOne) {
    plan(machine, u"20270302080000"_s, u"20270302090000"_s);
    plan(other, u"20270302080000"_s, u"20270302090000"_s);
    plan(other, u"20270310080000"_s, u"20270310090000"_s); // next week
    open();
    ASSERT_EQ(calendar().items().Count(), 1);
    const Appointment item = *calendar().items().begin();
    EXPECT_TRUE(item.Text.contains(machine) && item.Text.contains(other)) << item.Text.toStdString();

    press(u"cmdDelete"_s); // nothing is selected
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tstf"_s), u"3"_s);
    emit calendar().itemClicked(&item);
    press(u"cmdDelete"_s);
    ASSERT_EQ(told.size(), 1);
    EXPECT_TRUE(told[0].contains(machine) && told[0].contains(other)) << told[0].toStdString();
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tstf"_s), u"1"_s);
    EXPECT_EQ(calendar().items().Count(), 0);
    press(u"cmdWeekNext"_s);
    EXPECT_EQ(shown().size(), 1);

    const Appointment next = *calendar().items().begin();
    emit calendar().itemClicked(&next);
    database().run(u"DELETE FROM z9tstf"_s);
    press(u"cmdDelete"_s);
    EXPECT_EQ(told.takeLast(), VarnekLan::GetMessageText(u"ChangedElsewhere"_s));
    EXPECT_EQ(shown(), QStringList());
}

TEST_F(CalendarTSTest, OnlyMidnightIsTheEndOfADay) {
    plan(machine, u"20270302220000"_s, u"20270303000018"_s);
    open(machine);
    auto &hours = hand::control<ui::ScrollBar>(the<frmCalendarTS>(), u"scrVert"_s);
    hours.setValue(0);
    EXPECT_EQ(shown(), QStringList(u"Wed 00:00-00:00"_s));
    hours.setValue(hours.max());
    EXPECT_EQ(shown(), QStringList(u"Tue 22:00-23:59"_s));
}

// A holiday, of which only the hours of a shift can be seen.
TEST_F(CalendarTSTest, AStateTellsItsOwnTimesWhereverTheDayIsScrolled) {
    plan(machine, u"20270303000000"_s, u"20270304120000"_s);
    open(machine);
    for (const int hour : {1, 9}) {
        hand::control<ui::ScrollBar>(the<frmCalendarTS>(), u"scrVert"_s).setValue(hour);
        EXPECT_EQ(shown(), QStringList({u"Wed 00:00-23:59"_s, u"Thu 00:00-12:00"_s})) << hour;
    }
    const Appointment holiday = *calendar().items().begin();
    emit calendar().itemClicked(&holiday);
    const QString detail = hand::control<ui::Label>(the<frmCalendarTS>(), u"lblStatusDetail"_s).caption();
    EXPECT_TRUE(detail.contains(u"(1440 "_s)) << detail.toStdString();
}

// What the station has planned by itself makes room for a planner, another planner's states don't.
TEST_F(CalendarTSTest, PlansWithinTheAutomaticCalendar) {
    logOn(u"ADMIN"_s, qint64(1) << Pers::Supervisor);
    plan(machine, u"20270303000000"_s, u"20270310000000"_s);
    database().run(u"UPDATE z9tstf SET Id_Author='CENTRAL',Id_TU='PRO'"_s);
    open(machine);
    const auto enter = [&](const QString &from, const QString &to) {
        willType({from, to});
        press(u"cmdInsert"_s);
        choose(u"Waiting"_s);
        choose(u"Cleaning"_s);
        return rows(
            u"SELECT GROUP_CONCAT(Id_TU,' ',MID(MachDate,11,4),'-',MID(EndTime,7,4) ORDER BY MachDate) "
            "FROM z9tstf"_s);
    };
    const QString planned = u"PRO 0300-0408,CLEA 0408-0409,PRO 0409-1000"_s;
    database().run(
        u"UPDATE z9tius SET TUClass=10 WHERE Id='%1';INSERT INTO z9sche (Id,MachDate,Status,EstiDateTime) "
        "VALUES ('O','%2%3',1,'20270304100000')"_s.arg(state, machine, u"20270304060000"_s));
    EXPECT_EQ(enter(u"04/03/2027 08:00:00"_s, u"04/03/2027 09:00:00"_s), planned);
    EXPECT_EQ(rows(u"SELECT EstiDateTime FROM z9sche WHERE Id='O'"_s), u"20270304110000"_s);
    EXPECT_TRUE(told.isEmpty());
    database().run(u"UPDATE z9tstf SET Id_Author='MRUIZ' WHERE Id_TU='CLEA'"_s);
    EXPECT_EQ(enter(u"04/03/2027 08:30:00"_s, u"04/03/2027 10:00:00"_s), planned);
    EXPECT_EQ(told.size(), 1);

    // The station plans the time of a deleted state anew.
    for (const Appointment &item : calendar().items()) {
        if (item.Text.contains(state)) {
            const Appointment chosen = item;
            emit calendar().itemClicked(&chosen);
            break;
        }
    }
    press(u"cmdDelete"_s);
    const QString renewal = u"[AC]||"_s + machine;
    EXPECT_EQ(messagesToCentral().filter(u"[AC]"_s), QStringList({renewal, renewal}));
}

TEST_F(CalendarTSTest, SaysThatOrdersGoOnDuringAState) {
    open(machine);
    for (const int kind : {10, 0}) { // a break, nothing special
        database().run(u"DELETE FROM z9tstf; UPDATE z9tius SET TUClass=%1 WHERE Id='%2'"_s.arg(
            QString::number(kind), state));
        willType({u"04/03/2027 08:00:00"_s, u"04/03/2027 09:00:00"_s});
        press(u"cmdInsert"_s);
        choose(u"Waiting"_s);
        choose(u"Cleaning"_s);
        EXPECT_EQ(told.size(), kind == 10 ? 0 : 1) << told.join(u'|').toStdString();
    }
}

// Its machines stand in the areas below it.
TEST_F(CalendarTSTest, ClosesAHall) {
    screens().showShiftPlan({.from = u"20270303100000"_s}, u"HALL1"_s);
    willType({u"04/03/2027 02:00:00"_s, u"04/03/2027 03:00:00"_s}); // at other hours than it shows
    press(u"cmdInsert"_s);
    choose(u"Waiting"_s);
    choose(u"Cleaning"_s);
    const QString ofHall = rows(u"SELECT COUNT(*) FROM z9lima WHERE Id_Line IN ('MOULD','FINISH')"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tstf"_s), ofHall);
    ASSERT_EQ(calendar().items().Count(), 1);
    EXPECT_EQ(QString::number(calendar().items().begin()->Text.count(u',') + 1), ofHall);
}

TEST_F(CalendarTSTest, AtNightItShowsThePresentHours) {
    database().run(u"DELETE FROM z9shif; INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES "
                   "('DAY','06:00','22:00'),('NIGHT','22:00','06:00')"_s);
    clockwork::freezeAt(QDateTime({2027, 3, 3}, {2, 0}, Qt::UTC));
    open(machine);
    EXPECT_EQ(hand::control<ui::ScrollBar>(the<frmCalendarTS>(), u"scrVert"_s).value(), 0);
}

// Without it the calendar was empty until somebody searched.
TEST_F(CalendarTSTest, ShowsWhatTheStationPlansFromThePresentShiftOn) {
    database().run(u"DELETE FROM z9shif; INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES "
                   "('DAY','07:00','15:00'),('LATE','15:00','23:00')"_s);
    open(machine);
    EXPECT_EQ(hand::control<ui::ScrollBar>(the<frmCalendarTS>(), u"scrVert"_s).value(), 7);
    answers = {VarnekLan::No, VarnekLan::Yes};
    press(u"cmdAutoCalendarLaunch"_s);
    EXPECT_TRUE(messagesToCentral().filter(u"[AC]"_s).isEmpty()) << "it is for all machines";
    press(u"cmdAutoCalendarLaunch"_s);
    EXPECT_EQ(messagesToCentral().filter(u"[AC]"_s).size(), 1);
    int hour = 7;
    const auto shownAt = [&](int percent) {
        plan(machine, u"202703030%1"_s.arg(hour++) + u"0000"_s, u"20270303120000"_s);
        VarnekDev::windows.showCalendarProgress(percent);
        return shown().size();
    };
    EXPECT_EQ(shownAt(40), 0);
    EXPECT_EQ(shownAt(100), 2);
    EXPECT_EQ(shownAt(100), 2) << "reading ends a selection";
}

TEST_F(CalendarTSTest, PlansAStateWithItsComment) {
    database().run(u"UPDATE z9tius SET ReqCom=1 WHERE Id='%1'"_s.arg(state));
    open(machine);
    const auto enter = [&](const QStringList &answers) {
        willType(answers);
        press(u"cmdInsert"_s);
        choose(u"Waiting"_s);
        choose(u"Cleaning"_s);
    };
    enter({u"04/03/2027 08:00:00"_s, u"04/03/2027 07:00:00"_s});
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tstf"_s), u"0"_s);
    enter({u"04/03/2027 08:00:00"_s, u"04/03/2027 09:00:00"_s, {}, u"Change d'outil"_s});
    EXPECT_EQ(rows(u"SELECT CONCAT(MachDate,Id_TU,EndTime) FROM z9tstf"_s),
              machine + u"20270304080000"_s + state + u"20270304090000"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(DISTINCT z9tstf.Id) FROM z9regi JOIN z9tstf ON "
                   u"z9regi.Link=CONCAT('TSTF',z9tstf.Id) WHERE "
                   "z9regi.Subject='Change d’outil'"_s),
              u"1"_s);
    EXPECT_EQ(shown().size(), 1);
    enter({u"18/03/2027 08:00:00"_s, u"19/03/2027 09:00:00"_s, {}, u"New mould"_s});
    EXPECT_EQ(shown().size(), 2) << "both days of another week";
}

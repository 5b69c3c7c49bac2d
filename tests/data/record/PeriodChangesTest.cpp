// Periods of a machine's time line are changed, deleted and divided: they join without a gap, and whoever has
// to know hears of it.
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "data/record/timeUsageChange.h"
#include "tests/data/record/StopsFixture.h"
#include "tests/support/HttpServer.h"
#include "tests/support/OtherTransaction.h"
#include "tests/support/Texts.h"
#include "tests/support/WaitingMessages.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

// Changes one machine's time line through ModifyPeriod, DeletePeriod, DividePeriod and
// ChangeMachineTimeUsage, and compares what the database, the messages and the requests to the ERP
// system show afterwards. The constructor lays down three adjoining periods, P1 to P3, of which
// the last is still open. A test reads a period by its id, hands it over with a change built by
// to(), and reads the time line back as text. Steps within a test build on one another, so their
// order matters. Tests with an ERP system start an HttpServer first, as connectErp needs its
// address.
class PeriodChangesTest : public StopsFixture {
protected:
    PeriodChangesTest() {
        useTexts();
        // The people in Resps turn up later as Destination in z9regi. They share the ids P1 to P3
        // with the periods, but a person is a row of z9pers and a period one of z9tstu.
        database().run(
            u"INSERT INTO z9mach (Id,Resps) VALUES ('M1','P1,P2,P3');INSERT INTO z9pema VALUES ('A','M1');"
            "INSERT INTO z9macs (Id) VALUES ('M1');"
            "INSERT INTO z9pers (Id) VALUES ('A'),('P1'),('P2'),('P3')"_s);
        // Each text reads machine, start, state and end; a dash leaves the period open, and a
        // fifth word names who recorded it. The ids follow the order here, so P2 is the FAI of 50
        // minutes.
        add({u"M1 0700 RUN 0800"_s, u"M1 0800 FAI 0850"_s, u"M1 0850 RUN -"_s});
        messageWindow().showNotice = [this](const QString &text, int) { notices << text; };
    }
    // The notice hook holds the address of this fixture and writes to notices. Clearing it here
    // keeps a later notice from reaching a destroyed object.
    ~PeriodChangesTest() override { messageWindow() = {}; }

    // The record is read anew on each call, so a test sees what the last change wrote. A missing
    // id fails the test without ending it, because EXPECT_TRUE goes on and the record is returned
    // all the same.
    static Tstu period(const QString &id) {
        Tstu period;
        EXPECT_TRUE(period.GetRecord(id));
        return period;
    }
    // Each change is for M1 and carries 1200 as its moment. With an empty end the period reaches
    // up to the next one, or into the present if none follows. Deleting and dividing need no state
    // or times, so they get to({}, {}, {}).
    static modMain::TimeUsageChange to(const QString &timeUsage, const QString &start, const QString &end) {
        return {.machine = u"M1"_s,
                .stamp = stamp(u"1200"_s),
                .start = stamp(start),
                .end = stamp(end),
                .timeUsage = timeUsage,
                .nowInWindow = true};
    }
    static bool modify(const QString &id, const modMain::TimeUsageChange &change) {
        bool launched = false;
        return modMain::ModifyPeriod(period(id), change, launched);
    }
    // simplified() turns the tabs and line ends of an answer into single blanks, so a row of three
    // columns compares as one text, such as "P1,P2,P3 1 belt torn".
    static QString ask(const QString &question) { return database().run(question).simplified(); }
    static QString seconds() { return ask(u"SELECT GROUP_CONCAT(Secs ORDER BY MachDate) FROM z9tstu"_s); }

    // The order A-10 was at work and is over; the ERP system hears of its times.
    void connectErp(const QString &address) {
        // Status 2 at 0600 is the start of the work and status 5 at 1100 its end. P2 gets S7 as if
        // the ERP system already knew its time, so that a change of P2 has something to take back.
        database().run(u"INSERT INTO z9sche (Id,OrderId,MachDate) VALUES ('O1','A-10','M1%1');"
                       "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S1','O1','M1',2,'%1'),"
                       "('S2','O1','M1',5,'%2');UPDATE z9tstu SET Id_Sync='S7' WHERE Id='P2'"_s.arg(
                           stamp(u"0600"_s), stamp(u"1100"_s)));
        program().options->ERPMessages = 0xFF;
        program().link.IntegrationURL = address;
    }

    ShownMessages messages;
    QStringList notices;
};

TEST_F(PeriodChangesTest, NeighboursFollow) {
    const struct {
        QString timeUsage, start, end, periods, seconds;
    } cases[] = {
        {u"HOL"_s, u"0800"_s, u"0850"_s, u"0700 RUN 0800, 0800 HOL 0850, 0850 RUN -"_s, u"3600,3000,0"_s},
        {u"HOL"_s, u"0730"_s, u"0900"_s, u"0700 RUN 0730, 0730 HOL 0900, 0900 RUN -"_s, u"1800,5400,0"_s},
        {u"HOL"_s, u"0810"_s, u"0820"_s, u"0700 RUN 0810, 0810 HOL 0820, 0820 RUN -"_s, u"4200,600,0"_s},
    };
    // The time line isn't reset between the cases. The second one cuts P1 down to 30 minutes, 1800
    // seconds; the third makes P2 shorter again, and P1 has to grow into the space, up to 0810 or
    // 4200 seconds. The open period counts 0.
    for (const auto &one : cases) {
        EXPECT_TRUE(modify(u"P2"_s, to(one.timeUsage, one.start, one.end)));
        EXPECT_EQ(periodsOf(u"M1"_s), one.periods);
        EXPECT_EQ(seconds(), one.seconds);
    }
    // Nothing is left to change.
    EXPECT_FALSE(modify(u"P2"_s, to(u"HOL"_s, u"0810"_s, u"0820"_s)));
}

TEST_F(PeriodChangesTest, WhatIsTooLongBecomesAnotherPeriod) {
    // CLN may last 30 minutes here. Of the 50 minutes it keeps 1800 seconds, and the other 1200
    // become an IDL period whose author is CENTRAL, not the person who made the change.
    EXPECT_TRUE(modify(u"P2"_s, to(u"CLN"_s, u"0800"_s, u"0850"_s)));
    EXPECT_EQ(periodsOf(u"M1"_s), u"0700 RUN 0800, 0800 CLN 0830, 0830 IDL 0850, 0850 RUN -"_s);
    EXPECT_EQ(seconds(), u"3600,1800,1200,0"_s);
    EXPECT_EQ(ask(u"SELECT Id_Author FROM z9tstu WHERE Id_TU='IDL'"_s), u"CENTRAL"_s);
    EXPECT_EQ(messagesToCentral().count(u"[SR]|1|M1|20240506080000"_s), 1);

    // The present state: it is over, the next one goes on.
    EXPECT_TRUE(modify(u"P3"_s, to(u"CLN"_s, u"0850"_s, {})));
    // The change is made at 1200, so a CLN from 0850 is long past its 30 minutes: it is closed at
    // 0920, and IDL takes over as the open period.
    EXPECT_EQ(periodsOf(u"M1"_s),
              u"0700 RUN 0800, 0800 CLN 0830, 0830 IDL 0850, 0850 CLN 0920, 0920 IDL -"_s);
}

// A machine always is in some state, and a person's word about the present one counts.
TEST_F(PeriodChangesTest, TypedAndEmptiedEndsKeepTheTimeLineWhole) {
    // P3 was open, and an end at 1000 alone would leave the machine without a state from then on.
    // What follows is FAI, the state before P3, and not the RUN that P3 had.
    EXPECT_TRUE(modify(u"P3"_s, to(u"HOL"_s, u"0850"_s, u"1000"_s)));
    EXPECT_EQ(periodsOf(u"M1"_s), u"0700 RUN 0800, 0800 FAI 0850, 0850 HOL 1000, 1000 FAI -"_s);
    // It reaches up to the next period, not until now.
    EXPECT_TRUE(modify(u"P2"_s, to(u"CLN"_s, u"0800"_s, {})));
    EXPECT_EQ(periodsOf(u"M1"_s),
              u"0700 RUN 0800, 0800 CLN 0830, 0830 IDL 0850, 0850 HOL 1000, 1000 FAI -"_s);
}

// Moved back it covers what lies between, and moved away it leaves the machine in the state before.
TEST_F(PeriodChangesTest, TheMachineHasOnePresentState) {
    // With its start moved from 0850 to 0750, P3 swallows P2 whole and takes the last ten minutes
    // of P1. The two RUN periods meet but stay two records.
    EXPECT_TRUE(modify(u"P3"_s, to(u"RUN"_s, u"0750"_s, {})));
    EXPECT_EQ(periodsOf(u"M1"_s), u"0700 RUN 0750, 0750 RUN -"_s);
    EXPECT_TRUE(modify(u"P3"_s, to(u"HOL"_s, u"0700"_s, u"0720"_s)));
    EXPECT_EQ(periodsOf(u"M1"_s), u"0700 HOL 0720, 0720 RUN -"_s);
}

TEST_F(PeriodChangesTest, TheCommentStaysWithThePeriod) {
    modMain::TimeUsageChange change = to(u"HOL"_s, u"0800"_s, u"0850"_s);
    // This makes one z9regi row for each of the three people in Resps, with level 1 and the
    // comment as its subject.
    change.notifyResponsibles = true;
    change.comment = u"belt torn"_s;
    EXPECT_TRUE(modify(u"P2"_s, change));
    EXPECT_EQ(ask(u"SELECT GROUP_CONCAT(Destination ORDER BY Id),MIN(Level),MAX(Subject) FROM z9regi"_s),
              u"P1,P2,P3 1 belt torn"_s);
    // The period keeps the id of the last of these rows, with Regi before it, so the comment can
    // be found from the period.
    EXPECT_EQ(period(u"P2"_s).Link, ask(u"SELECT CONCAT('Regi',MAX(Id)) FROM z9regi"_s));
}

TEST_F(PeriodChangesTest, TheNeighboursOfADeletedPeriodMeet) {
    EXPECT_TRUE(DeletePeriod(period(u"P2"_s), to({}, {}, {})));
    EXPECT_EQ(periodsOf(u"M1"_s), u"0700 RUN 0850, 0850 RUN -"_s);

    // The machine is in the state before again, and the station hears which one that is.
    database().run(u"UPDATE z9tstu SET Id_TU='SET' WHERE Id='P1'"_s);
    // P1 was turned to SET so that it differs from the RUN being deleted. Nothing comes behind P3,
    // so P1 loses its end and becomes the present state. The message names SET with the moment of
    // the change, 1200, not the 0700 at which it began.
    EXPECT_TRUE(DeletePeriod(period(u"P3"_s), to({}, {}, {})));
    EXPECT_EQ(periodsOf(u"M1"_s), u"0700 SET -"_s);
    EXPECT_TRUE(messagesToCentral().contains(u"[OS]|M1|1|20240506120000|0|A|SET"_s))
        << messagesToCentral().join(u'\n').toStdString();
}

// Production goes on over the change of shift: the next operator enters the stop that was forgotten.
TEST_F(PeriodChangesTest, AForgottenStopMovesOnlyTheEndsOfColleaguesProduction) {
    database().run(u"INSERT INTO z9pers (Id,Name,LastName) VALUES ('B','Eva','Øst')"_s);
    // Operator A enters a stop from 0800 to 0830. Production of B may be cut or split around it:
    // 0700 to 0900 leaves 0700 to 0800 and 0830 to 0900. The stop is refused where a period of B
    // would vanish, as RUN 0810 to 0820, where B recorded something other than production, as IDL,
    // and where the author is CENTRAL. An empty after means that nothing may change.
    const struct {
        QStringList periods;
        QString after, inTheWay;
    } cases[] = {{{u"M1 0700 RUN 0900 B"_s, u"M1 0900 RUN - B"_s},
                  u"0700 RUN 0800, 0800 HOL 0830, 0830 RUN 0900, 0900 RUN -"_s,
                  {}},
                 {{u"M1 0700 RUN 0810 B"_s, u"M1 0810 RUN 0900 B"_s, u"M1 0900 FAI - B"_s},
                  u"0700 RUN 0800, 0800 HOL 0830, 0830 RUN 0900, 0900 FAI -"_s,
                  {}},
                 {{u"M1 0700 RUN 0810 B"_s, u"M1 0810 RUN 0820 B"_s, u"M1 0820 RUN - B"_s}, {}, u"RUN-, "_s},
                 {{u"M1 0700 IDL 0810 B"_s, u"M1 0810 RUN - A"_s}, {}, u"IDL-, "_s},
                 {{u"M1 0700 RUN 0900 CENTRAL"_s, u"M1 0900 RUN - A"_s}, {}, u"RUN-, "_s}};
    for (const auto &one : cases) {
        database().run(u"DELETE FROM z9tstu"_s);
        add(one.periods);
        const QString before = periodsOf(u"M1"_s);
        bool launched = false;
        // An empty id is the sign of a refusal. The stop is deleted further down by the id
        // returned here, so no case depends on how the rows are numbered.
        const QString id = ChangeMachineTimeUsage(to(u"HOL"_s, u"0800"_s, u"0830"_s), launched).id;
        EXPECT_EQ(periodsOf(u"M1"_s), one.after.isEmpty() ? before : one.after);
        EXPECT_EQ(id.isEmpty(), one.after.isEmpty());
        // takeLast() removes the text, so that the next case doesn't take an old refusal for its
        // own.
        const QString told = messages.texts.isEmpty() ? QString() : messages.texts.takeLast();
        EXPECT_TRUE(told.contains(one.inTheWay)) << told.toStdString();
        EXPECT_EQ(told.isEmpty(), one.inTheWay.isEmpty()) << told.toStdString();
        if (!told.isEmpty())
            EXPECT_TRUE(told.contains(one.periods.first().endsWith(u'B') ? u"(Eva Øst)"_s : u"(Machine)"_s))
                << told.toStdString();
        // It was none: the machine went on producing.
        if (!id.isEmpty())
            EXPECT_TRUE(DeletePeriod(period(id), to({}, {}, {})));
        // Deleting an accepted stop must give its half hour back to production, with no FAI put in
        // its place at 0800. A refused stop was never written, so this holds for it too.
        EXPECT_FALSE(periodsOf(u"M1"_s).contains(u"HOL"_s) || periodsOf(u"M1"_s).contains(u"0800 FAI"_s));
    }
}

TEST_F(PeriodChangesTest, ADividedPeriodGoesOnAsAStopWithoutACause) {
    // The first part keeps its state and ends at the cut, the second begins there as FAI: 15 and
    // 45 minutes, or 900 and 2700 seconds. The new FAI isn't joined with P2, though that is FAI as
    // well.
    EXPECT_TRUE(DividePeriod(period(u"P1"_s), stamp(u"0715"_s), to({}, {}, {})));
    EXPECT_TRUE(DividePeriod(period(u"P3"_s), stamp(u"0900"_s), to({}, {}, {})));
    EXPECT_EQ(periodsOf(u"M1"_s),
              u"0700 RUN 0715, 0715 FAI 0800, 0800 FAI 0850, 0850 RUN 0900, 0900 FAI -"_s);
    EXPECT_EQ(seconds(), u"900,2700,3000,600,0"_s);
}

// Another terminal is just changing the same stop.
TEST_F(PeriodChangesTest, WhoComesSecondSeesWhatTheFirstHasDone) {
    // Each lambda reads P2 while the array is built, when it is still FAI. That copy is what a
    // terminal has on its screen, and it is out of date once the other transaction has written
    // HOL.
    const std::function<bool()> changes[] = {
        [read = period(u"P2"_s)] {
            bool launched = false;
            return ModifyPeriod(read, to(u"BRK"_s, u"0800"_s, u"0850"_s), launched);
        },
        [read = period(u"P2"_s)] { return DeletePeriod(read, to({}, {}, {})); },
        [read = period(u"P2"_s)] { return DividePeriod(read, stamp(u"0840"_s), to({}, {}, {})); }};
    for (const auto &change : changes) {
        // The round before left HOL behind. With FAI set again the copy agrees with the record at
        // first, so the change has to notice what happens meanwhile and not a difference that was
        // there from the start.
        database().run(u"UPDATE z9tstu SET Id_TU='FAI' WHERE Id='P2'"_s);
        // Setting Order to itself touches the machine's row without altering it, before P2 turns
        // to HOL.
        meet({.before = {u"UPDATE z9mach SET `Order`=`Order` WHERE Id='M1'"_s,
                         u"UPDATE z9tstu SET Id_TU='HOL' WHERE Id='P2'"_s}},
             [&] { EXPECT_FALSE(change()); });
        EXPECT_EQ(periodsOf(u"M1"_s), u"0700 RUN 0800, 0800 HOL 0850, 0850 RUN -"_s);
        // value() gives an empty text for an index outside the list, so a message that never came
        // fails the test instead of crashing it.
        EXPECT_TRUE(messages.texts.value(messages.texts.size() - 1)
                        .contains(VarnekLan::GetMessageText(u"ChangedElsewhere"_s)));
    }
}

TEST_F(PeriodChangesTest, TheErpSystemHearsEachTimeOnce) {
    // The handler holds a reference to answer, so a text assigned further down counts from the
    // next request on. [0] means accepted, with the ERP system's own id behind it, and [1] means
    // refused, with the reason.
    QByteArray answer = "[0]S8";
    HttpServer server([&](const QByteArray &) { return HttpServer::answer(200, "OK", answer); });
    connectErp(server.address());
    modMain::TimeUsageChange change = to(u"HOL"_s, u"0800"_s, u"0850"_s);
    change.syncWithErp = true;
    EXPECT_TRUE(modify(u"P2"_s, change));
    EXPECT_EQ(server.requests().size(), 2); // the old time is taken back
    EXPECT_EQ(period(u"P2"_s).Id_Sync, u"S8"_s);

    // It refuses: the change counts, and those who answer for the machine read why.
    answer = "[1]no such order";
    change.timeUsage = u"BRK"_s;
    change.end = stamp(u"0820"_s);
    // A refusal doesn't hold up ModifyPeriod: BRK is stored, and each person in Resps gets a
    // z9regi row, this time of level 15, to which the period links.
    EXPECT_TRUE(modify(u"P2"_s, change));
    EXPECT_EQ(period(u"P2"_s).Id_TU, u"BRK"_s);
    EXPECT_EQ(ask(u"SELECT GROUP_CONCAT(Destination ORDER BY Id),MIN(Level) FROM z9regi"_s),
              u"P1,P2,P3 15"_s);
    EXPECT_EQ(period(u"P2"_s).Link, ask(u"SELECT CONCAT('Regi',MAX(Id)) FROM z9regi"_s));

    // What it insists on stays.
    notices.clear();
    // Deleting is stricter than changing. While the ERP system refuses, the period stays, one
    // notice appears and S8 is kept, as it is still needed to take the time back. Once the answer
    // is [0], the same call succeeds.
    EXPECT_FALSE(DeletePeriod(period(u"P2"_s), change));
    EXPECT_EQ(notices.size(), 1);
    EXPECT_EQ(period(u"P2"_s).Id_Sync, u"S8"_s);
    answer = "[0]";
    EXPECT_TRUE(DeletePeriod(period(u"P2"_s), change));
}

// The next order began with the period behind it.
TEST_F(PeriodChangesTest, TheErpSystemHearsOfNeighboursForTheirOwnOrder) {
    HttpServer server([](const QByteArray &) { return HttpServer::answer(200, "OK", "[0]S8"); });
    connectErp(server.address());
    // A-10 now ends at 0850 and A-11 begins there. P3 is closed at 0930, and its 40 minutes are
    // written as 2400 seconds by hand, because a plain UPDATE doesn't work out Secs.
    database().run(
        u"UPDATE z9scst SET Created='%1' WHERE Id='S2';"
        "INSERT INTO z9sche (Id,OrderId,MachDate) VALUES ('O2','A-11','M1%1');"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S3','O2','M1',2,'%1');"
        "UPDATE z9tstu SET EndTime='%2',Secs=2400 WHERE Id='P3'"_s.arg(stamp(u"0850"_s), stamp(u"0930"_s)));
    add({u"M1 0930 RUN -"_s});
    modMain::TimeUsageChange change = to(u"FAI"_s, u"0800"_s, u"0900"_s);
    change.syncWithErp = true;
    EXPECT_TRUE(modify(u"P2"_s, change));
    QStringList reports;
    // The whole match comes first in capturedTexts(), so mid(1) leaves the segment and the period,
    // such as "10 P2".
    for (const QByteArray &request : server.requests())
        reports << QRegularExpression(u"segment=(\\d+).*&tu=(\\w+)"_s)
                       .match(QString::fromLatin1(request))
                       .capturedTexts()
                       .mid(1)
                       .join(u' ');
    // FAI now reaches 0900 and cuts ten minutes off P3. P2 is taken back and reported anew for
    // segment 10, and P3 goes out under 11, its own order. P1 keeps its time and isn't reported.
    EXPECT_EQ(reports, QStringList({u"10 P2"_s, u"10 P2"_s, u"11 P3"_s}));
}

// What production gets back from a stop that was none may be of the next order.
TEST_F(PeriodChangesTest, ProductionStaysApartByOrder) {
    HttpServer server([](const QByteArray &) { return HttpServer::answer(200, "OK", "[0]S8"); });
    connectErp(server.address());
    database().run(u"UPDATE z9scst SET Created='%1' WHERE Id='S2';"
                   "INSERT INTO z9sche (Id,OrderId,MachDate) VALUES ('O2','A-11','M1%1');"
                   "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S3','O2','M1',2,'%1')"_s.arg(
                       stamp(u"0830"_s)));
    modMain::TimeUsageChange change = to(u"RUN"_s, u"0800"_s, u"0850"_s);
    change.syncWithErp = true;
    EXPECT_TRUE(modify(u"P2"_s, change));
    EXPECT_EQ(periodsOf(u"M1"_s), u"0700 RUN 0800, 0800 RUN 0830, 0830 RUN 0850, 0850 RUN -"_s);
    change.timeUsage = u"FAI"_s;
    EXPECT_TRUE(modify(u"P2"_s, change));
    // P2 is FAI from 0800 to 0850 again. When it goes, P1 may grow only up to 0830, where A-11
    // began; the rest needs a record of its own.
    EXPECT_TRUE(DeletePeriod(period(u"P2"_s), change));
    EXPECT_EQ(periodsOf(u"M1"_s), u"0700 RUN 0830, 0830 RUN 0850, 0850 RUN -"_s);
    const QByteArray last = server.requests().last();
    // The last report is for the 20 minutes of A-11, 0830 to 0850, hence a qt of 1200.
    EXPECT_TRUE(last.contains("segment=11") && last.contains("qt=1200")) << last.toStdString();
}

// A-11 works beside A-10 for some minutes.
TEST_F(PeriodChangesTest, AnOrderThatWorksBesideAnotherOneGetsNoMoreThanItsTime) {
    HttpServer server([](const QByteArray &) { return HttpServer::answer(200, "OK", "[0]S8"); });
    connectErp(server.address());
    database().run(u"INSERT INTO z9sche (Id,OrderId,MachDate) VALUES ('O2','A-11','M1%1');"
                   "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S3','O2','M1',2,'%1'),"
                   "('S4','O2','M1',5,'%2')"_s.arg(stamp(u"0810"_s), stamp(u"0820"_s)));
    modMain::TimeUsageChange change = to(u"RUN"_s, u"0800"_s, u"0850"_s);
    change.syncWithErp = true;
    // A-10 works from 0600 to 1100 and A-11 from 0810 to 0820 within that time. The run is cut at
    // both moments, so that a period of ten minutes stands for A-11.
    EXPECT_TRUE(modify(u"P2"_s, change));
    EXPECT_EQ(periodsOf(u"M1"_s),
              u"0700 RUN 0800, 0800 RUN 0810, 0810 RUN 0820, 0820 RUN 0850, 0850 RUN -"_s);
}

// A forgotten stop makes three of a period, a division two of another one.
TEST_F(PeriodChangesTest, TheErpSystemHearsOfEachPart) {
    HttpServer server([](const QByteArray &) { return HttpServer::answer(200, "OK", "[0]S8"); });
    connectErp(server.address());
    modMain::TimeUsageChange change = to(u"HOL"_s, u"0710"_s, u"0730"_s);
    change.syncWithErp = true;
    bool launched = false;
    ChangeMachineTimeUsage(change, launched);
    // The change still says HOL, but a division doesn't use that state: P2 is FAI on both sides of
    // 0840.
    EXPECT_TRUE(DividePeriod(period(u"P2"_s), stamp(u"0840"_s), change));
    EXPECT_EQ(periodsOf(u"M1"_s),
              u"0700 RUN 0710, 0710 HOL 0730, 0730 RUN 0800, 0800 FAI 0840, 0840 FAI 0850, 0850 RUN -"_s);
    // Six periods are there now, five of them finished. P2 had S7 before, so S8 on both its parts
    // shows that they were reported anew.
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9tstu WHERE Id_Sync='S8'"_s), u"5"_s);
}

TEST_F(PeriodChangesTest, TheErpSystemForgetsWhatIsGoneAndHearsWhatHasGrown) {
    HttpServer server([](const QByteArray &) { return HttpServer::answer(200, "OK", "[0]S8"); });
    connectErp(server.address());
    const auto ledger = [] { return ask(u"SELECT Link,State,Id_Sync FROM z9erpl"_s); };
    modMain::TimeUsageChange change = to(u"FAI"_s, u"0900"_s, u"0910"_s);
    change.syncWithErp = true;
    // The stop leaves its old place and lands inside P3, whose run is cut around it and once more
    // at 1100, when A-10 ended. P1 has grown to 0850, which is why it has to be reported too.
    EXPECT_TRUE(modify(u"P2"_s, change)); // P1 fills its place
    EXPECT_EQ(periodsOf(u"M1"_s),
              u"0700 RUN 0850, 0850 RUN 0900, 0900 FAI 0910, 0910 RUN 1100, 1100 RUN -"_s);
    EXPECT_TRUE(server.requests().join().contains("tu=P1"));

    database().run(
        u"DELETE FROM z9erpl;UPDATE z9tstu SET Id_Sync='';INSERT INTO z9erpl (Id,Link,State) VALUES ('E','TSTUP1',1)"_s);
    // The ERP system hasn't heard of P1 yet, so there is nothing to take back: the waiting entry
    // simply has to go with the period.
    EXPECT_TRUE(DeletePeriod(period(u"P1"_s), to({}, {}, {}))); // its report still waits
    EXPECT_EQ(ledger(), QString());

    database().run(u"UPDATE z9tstu SET Id_Sync='S9' WHERE Id='P2'"_s); // the central station has reported it
    // RUN up to 0930 covers P2, which vanishes without a call of DeletePeriod. It was known as S9,
    // so an entry of state 2 has to keep that id after the period itself is gone.
    EXPECT_TRUE(modify(u"P3"_s, to(u"RUN"_s, u"0850"_s, u"0930"_s)));
    EXPECT_EQ(ledger(), u"TSTUP2 2 S9"_s);
}

TEST_F(PeriodChangesTest, WhatTheErpSystemKnowsOutlivesAFailedChange) {
    HttpServer server([](const QByteArray &) { return HttpServer::answer(200, "OK", "[0]S8"); });
    connectErp(server.address());
    // The database now refuses BRK, so the change fails at the write, after the ERP system has
    // answered. The constraint belongs to the table and not to its rows, hence the DROP below.
    database().run(u"ALTER TABLE z9tstu ADD CONSTRAINT refused CHECK (Id_TU<>'BRK')"_s);
    modMain::TimeUsageChange change = to(u"BRK"_s, u"0800"_s, u"0820"_s);
    change.syncWithErp = true;
    EXPECT_FALSE(modify(u"P2"_s, change));
    database().run(u"ALTER TABLE z9tstu DROP CONSTRAINT refused"_s);
    // The state is still FAI, but the id is S8 and no longer S7. The answer has to be kept
    // although the change came to nothing, or the next change would refer to a report that was
    // already replaced.
    EXPECT_EQ(period(u"P2"_s).Id_TU + period(u"P2"_s).Id_Sync, u"FAIS8"_s);
}

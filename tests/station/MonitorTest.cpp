/*
 * Checks what the station makes of changes in the example plant: rows go into the database,
 * messages go over the wire, and the answers are read back from the tables or from what terminals
 * receive. Most tests run the whole StationProgram. What it does by itself is awaited with
 * waitFor(), while the effect of a message is mostly read right after direct(). A few drive a
 * Monitor in the test, where changed() notes a change, renew() works it off, and the clock can
 * stand still. What the station should find at its start must be written before it is started.
 */
#include "station/Monitor.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "data/machine/Macs.h"
#include "platform/clock.h"
#include "tests/station/TerminalWire.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/StationProgram.h"

using namespace Qt::StringLiterals;

class MonitorTest : public DatabaseTest {
protected:
    // Machines change only where a test lets them.
    MonitorTest() {
        database().fillWithExamplePlant();
        database().run(u"DELETE FROM z9conf WHERE Var='Simulation'"_s);
    }

    // Cuts off only the line end. trimmed() would also take the tabs of empty columns at the end,
    // and the expected texts count on those.
    QString value(const QString &question) {
        QString answer = database().run(question);
        answer.chop(1);
        return answer;
    }
    // Asks until the answer is that; gives the last one.
    QString waitFor(const QString &question, const QString &answer) {
        // Asks at least once and gives up after ten seconds. Since the last answer comes back
        // either way, a failing test shows what stood there instead of just that time ran out.
        QElapsedTimer time;
        time.start();
        QString last = value(question);
        while (last != answer && time.elapsed() < 10'000)
            last = value(question);
        return last;
    }
    // Reads the clock at each call, so two calls may differ by a second. Where the same moment is
    // needed twice, keep the result or freeze the clock. stamp(0) is now.
    static QString stamp(int minutesAgo) {
        return VarnekUtiCommon::DateToStamp(
            VarnekUtiCommon::StampToDate(VarnekUtiCommon::GetNowStamp()).addSecs(-60 * minutesAgo));
    }
    // After a quantity that took 50 minutes, an hour ago: how many it is awaited for, and its sign.
    QString nextQuantity(int cycle) {
        database().run(u"DELETE FROM z9tspr WHERE MachDate LIKE 'PK01%';"
                       "DELETE FROM z9tstu WHERE MachDate LIKE 'PK01%';"
                       "UPDATE z9mtp2 SET CycleT=%1 WHERE Id LIKE 'PK01-%';"
                       "UPDATE z9macs SET CycleT=%1 WHERE Id='PK01'"_s.arg(cycle));
        database().run(
            u"INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('S1','PK01%1','PRO')"_s.arg(stamp(200)));
        for (const int minutesAgo : {110, 60})
            database().run(
                u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('R%1','PK01%2','BOX100',80)"_s
                    .arg(minutesAgo)
                    .arg(stamp(minutesAgo)));
        // Frozen so that no second passes between the two ticks. The difference is given in whole
        // minutes.
        clockwork::freezeAt(clockwork::localNow());
        Monitor monitor(1);
        monitor.tellTerminals = [](const QString &, const QString &) {};
        monitor.tick();
        monitor.tick();
        clockwork::unfreeze();
        return value(
            u"SELECT TIMESTAMPDIFF(MINUTE,LastResultWhen,NextPiece),Pro_Col FROM z9macs WHERE Id='PK01'"_s);
    }
};

TEST_F(MonitorTest, SwitchesAMachineOffOnce) {
    const StationProgram station;
    TerminalWire terminal(station.port(), u"TERM1"_s);
    TerminalWire other(station.port(), u"TERM2"_s);
    const QString before = value(u"SELECT Id_TU FROM z9macs WHERE Id='IM01'"_s);
    const QString off = stamp(1);
    QString told;
    // The same switching off is sent under two different ids, so the station can't tell from the
    // id that it has had it before. It has to see that the machine already stands since then.
    for (const QString &id : {stamp(0), stamp(0) + u"2"_s})
        told += terminal.direct(id, u"CENTRAL"_s, u"[OS]|IM01|0|"_s + off + u"|0|ANA"_s);
    EXPECT_EQ(
        value(
            u"SELECT Id_TU,RIGHT(MachDate,14),EndTime,Secs,Id_Author FROM z9tstu WHERE MachDate LIKE 'IM01%' "
            "ORDER BY MachDate DESC LIMIT 1"_s),
        u"FAI\t"_s + off + u"\t\t0\tANA"_s);
    // The second newest period. It must end exactly where the stop begins and keep the state it
    // had, or there would be a gap or an overlap.
    EXPECT_EQ(
        value(
            u"SELECT Id_TU,EndTime FROM z9tstu WHERE MachDate LIKE 'IM01%' ORDER BY MachDate DESC LIMIT 1,1"_s),
        before + u'\t' + off);
    EXPECT_EQ(value(u"SELECT Id_TU,Id_TUSince,TUTypeCurrent FROM z9macs WHERE Id='IM01'"_s),
              u"FAI\t"_s + off + u"\t3"_s);
    // Also who pressed the button shows what the station has written.
    for (const QString &text : {told, other.synchronize()})
        EXPECT_TRUE(text.contains(u"[RE]|1|IM01|"_s + off));

    terminal.direct(stamp(0), u"CENTRAL"_s, u"[OS]|IM01|1|"_s + stamp(0) + u"|0|ANA"_s);
    EXPECT_EQ(value(u"SELECT Id_TU FROM z9macs WHERE Id='IM01'"_s), u"PRO"_s);

    // What a terminal has recorded by itself is no news there.
    terminal.direct(stamp(0), u"CENTRAL"_s, u"[SR]|0|IM01|"_s + off);
    EXPECT_TRUE(other.synchronize().contains(u"[RE]|0|IM01|%1|TERM1"_s.arg(off)));
}

// What waits for terminals with copies can't be stored for a moment.
TEST_F(MonitorTest, TerminalsHearOfAllChanges) {
    Monitor monitor(1);
    QStringList told;
    // The first call throws, later ones keep the third part of the message, which is the machine.
    // isAway lives in the lambda itself, so it is true just once.
    monitor.tellTerminals = [&, isAway = true](const QString &content, const QString &) mutable {
        if (std::exchange(isAway, false))
            throw RunTimeError(0, u"The server has gone away"_s);
        told << content.section(u'|', 2, 2);
    };
    for (const QString &machine : {u"IM01"_s, u"IM02"_s})
        monitor.changed(Monitor::TimeUsage, machine, stamp(1));
    // The failure comes at the first of two machines. renew() may forget a change only once it has
    // been told: the second call has to bring IM01 again and then IM02, each once and in the order
    // of the changes.
    EXPECT_THROW(monitor.renew(), RunTimeError);
    monitor.renew();
    EXPECT_EQ(told, QStringList({u"IM01"_s, u"IM02"_s}));
}

TEST_F(MonitorTest, AConsumptionWithoutACauseLightsItsSign) {
    const StationProgram station;
    TerminalWire terminal(station.port(), u"TERM1"_s);
    const QString since = VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -1);
    // Changes the records behind the station's back and then reports IM02, since the station is to
    // work out the signs only when it hears of it. The three columns are joined, so 777 means all
    // of them are lit and 000 none.
    const auto tell = [&](const QString &change) {
        database().run(change);
        terminal.direct(stamp(0), u"CENTRAL"_s, u"[SR]|4|IM02|"_s + since);
        return value(u"SELECT CONCAT(Co0_Col,Co1_Col,Co2_Col) FROM z9macs WHERE Id='IM02'"_s);
    };
    EXPECT_EQ(tell(u"INSERT INTO z9tstc (Id,MachDate,Id_ComI) VALUES ('I1','IM02%1','FAI')"_s.arg(since)),
              u"777"_s);
    EXPECT_EQ(tell(u"UPDATE z9tstc SET MachDate='IM02%1'"_s.arg(stamp(24 * 60))), u"777"_s)
        << "it goes on when the shift changes";
    // A sign needs both: a consumption that is still open and FAI as its cause. Here the first is
    // taken away, and in the next step the period is open again but has a cause.
    EXPECT_EQ(tell(u"UPDATE z9tstc SET EndTime='%1'"_s.arg(stamp(23 * 60))), u"000"_s);
    EXPECT_EQ(tell(u"UPDATE z9tstc SET EndTime='',Id_ComI='LEAK'"_s), u"000"_s);
}

TEST_F(MonitorTest, OnlyTasksThatOperatorsMayStillAnswerLightTheSign) {
    // HOURLY comes every 60 minutes with an AToler of 50, half of that, so it may be answered for
    // 30 minutes: after 20 it is lit, after 40 it isn't. ONCE has 0 for both and doesn't run out,
    // not even after three days.
    database().run(u"DELETE FROM z9ctrl; INSERT INTO z9caut (Id,Active,EvM,AToler) VALUES "
                   "('IM03-HOURLY',1,60,50),('IM03-ONCE',1,0,0)"_s);
    const StationProgram station;
    TerminalWire terminal(station.port(), u"TERM1"_s);
    // REPLACE with the fixed Id C keeps a single open task, so a sign can't come from the one
    // asked about before.
    const auto sign = [&](const QString &task, int minutes) {
        database().run(u"REPLACE INTO z9ctrl (Id,MachDate,Id_Task) VALUES ('C','IM03%1','IM03-%2')"_s.arg(
            stamp(minutes), task));
        terminal.direct(stamp(0), u"CENTRAL"_s, u"[SR]|4|IM03|"_s + stamp(0));
        return value(u"SELECT Aut_Col<>0 FROM z9macs WHERE Id='IM03'"_s);
    };
    EXPECT_EQ(sign(u"HOURLY"_s, 20), u"1"_s);
    EXPECT_EQ(sign(u"HOURLY"_s, 40), u"0"_s) << "too late";
    EXPECT_EQ(sign(u"ONCE"_s, 40), u"1"_s);
    EXPECT_EQ(sign(u"ONCE"_s, 3 * 24 * 60), u"1"_s) << "since Friday";
}

TEST_F(MonitorTest, InspectionsComeRound) {
    // The four texts are put in by one arg() call. With one call after the other, a percent sign
    // inside an inserted text could be taken for a place to fill.
    const auto task = [&](const QString &code, const QString &columns, const QString &values) {
        database().run(u"INSERT INTO z9caut (Id,Active,LastUpdate,%2) VALUES ('IM03-%1',1,'%3',%4)"_s.arg(
            code, columns, stamp(24 * 60), values));
    };
    // Date, time and weekday all come from the moment ten minutes ago and not from now. So they
    // fit together even shortly after midnight, when that moment was yesterday.
    const QString at = stamp(10), today = at.left(8), time = at.mid(8, 4);
    database().run(u"DELETE FROM z9ctrl;DELETE FROM z9caut;DELETE FROM z9tstu WHERE MachDate LIKE 'IM03%';"
                   "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('S','IM03%1','PRO');"
                   "INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('P','IM03%2','HOUS150',20)"_s.arg(
                       stamp(25 * 60), stamp(5)));
    task(u"AGO"_s, u"EvM,ScheDate,ScheTime"_s, u"60,'%1','%2'"_s.arg(today, time));
    // A field with a value given beforehand. When the task begins, the value has to be copied to
    // the new record.
    database().run(u"INSERT INTO z9cauf (Id,Id2,`Values`) VALUES ('F','IM03-AGO','plan.pdf')"_s);
    task(u"AHEAD"_s, u"EvM,ScheDate,ScheTime"_s, u"60,'20990101','0800'"_s);
    // 127 stands for all seven days, and the bit of today is taken out. Qt counts Monday as 1 and
    // Sunday as 7, so the remainder by 7 makes Sunday bit 0. On a Wednesday that is 127 without 8,
    // or 119; on a Sunday it is 126.
    const int otherDays = 127 & ~(1 << VarnekUtiCommon::StampToDate(at).date().dayOfWeek() % 7);
    task(u"NOTTODAY"_s, u"EvM,ScheDate,ScheTime,WDays"_s,
         u"60,'%1','%2',%3"_s.arg(today, time).arg(otherDays));
    // The machine has made 20 pieces since the last update: enough for an EvQ of 20, far from a
    // million. It has also been in PRO for 25 hours, which is more than the 60 minutes of PROD.
    task(u"PIECES"_s, u"EvQ"_s, u"20"_s);
    task(u"PIECES2"_s, u"EvQ"_s, u"1e6"_s);
    task(u"PROD"_s, u"EvProdM"_s, u"60"_s);
    StationProgram station;
    const QString begun = u"SELECT GROUP_CONCAT(Id_Task ORDER BY Id_Task) FROM z9ctrl"_s;
    // Left out are AHEAD, because its date is still to come, NOTTODAY, because its days leave out
    // today, and PIECES2, because its quantity isn't reached.
    const QString due = u"IM03-AGO,IM03-PIECES,IM03-PROD"_s;
    EXPECT_EQ(waitFor(begun, due), due);
    // The task is dated with its planned time and not with the moment at which the station noticed
    // it.
    EXPECT_EQ(value(u"SELECT MachDate FROM z9ctrl WHERE Id_Task='IM03-AGO'"_s),
              u"IM03"_s + today + time + u"00"_s);
    EXPECT_EQ(value(u"SELECT v.Val FROM z9ctfi v JOIN z9ctrl c ON c.Id=v.Id2 AND c.MachDate=v.MachDate "
                    "WHERE v.Id_Field='F'"_s),
              u"plan.pdf"_s);
    // Killed and started again, the station knows only what it had stored. AGO and PIECES are
    // deleted meanwhile and must not come back, and PROD, which is still there, must not begin a
    // second time. So it can't go by the rows of z9ctrl alone.
    station.kill();
    // When that of the next machine has begun, it has looked at all of these.
    database().run(
        u"DELETE FROM z9ctrl WHERE Id_Task<>'IM03-PROD';INSERT INTO z9caut (Id,Active,LastUpdate,"
        "EvM,ScheDate,ScheTime) VALUES ('IM04-NEXT',1,'%1',60,'%2','%3')"_s.arg(stamp(24 * 60), today, time));
    station.start();
    waitFor(u"SELECT COUNT(*) FROM z9ctrl WHERE Id_Task='IM04-NEXT'"_s, u"1"_s);
    EXPECT_EQ(value(begun), u"IM03-PROD,IM04-NEXT"_s) << "each once, and none that was deleted";
}

TEST_F(MonitorTest, AMeasureToBeTakenLightsItsSign) {
    // With Every at 0 the station asks for no measures by itself, so the signs come from the one
    // row that the test writes.
    database().run(u"DELETE FROM z9spca;UPDATE z9meas SET Every=0"_s);
    const StationProgram station;
    TerminalWire terminal(station.port(), u"TERM1"_s);
    const auto tell = [&](const QString &change) {
        database().run(change);
        terminal.direct(stamp(0), u"CENTRAL"_s, u"[SR]|4|IM03|"_s + stamp(0));
        return value(u"SELECT CONCAT(SPC0_Col,SPC1_Col) FROM z9macs WHERE Id='IM03'"_s);
    };
    EXPECT_EQ(
        tell(u"INSERT INTO z9spca (Id,DateTime,Id_Proc,Id_Prod) VALUES ('A','%1','IM03','HOUS150')"_s.arg(
            stamp(0))),
        u"77"_s);
    constexpr int twoDays = 2 * 24 * 60;
    // Two days old and still not done: SPC0_Col goes out and SPC1_Col stays lit. Only Done=1 puts
    // out both.
    EXPECT_EQ(tell(u"UPDATE z9spca SET DateTime='%1'"_s.arg(stamp(twoDays))), u"07"_s)
        << "of another shift: only for who answers for it";
    EXPECT_EQ(tell(u"UPDATE z9spca SET Done=1"_s), u"00"_s);
}

// D1 was taken long ago, D2 just now for a lot that is older, and nobody has taken the others yet. OFF is not
// active, and Y has moved to another machine.
TEST_F(MonitorTest, WhatFallsDueIsAskedForUntilItIsTaken) {
    // The Id begins with the time of taking (%3), while Id2 ends with that of the lot (%2). For D2
    // these are 1 and 50 minutes ago. If the station read the time from Id2, it would ask for D2
    // as well.
    const QString known = u"INSERT INTO z9spcd (Id,Id2) VALUES ('%3%1','IM03-HOUS150-DIM-%1-%2')"_s;
    // Every is set after the inserts, so OFF and Y have 30 minutes, too, and can't be missing just
    // for having no interval. Of Y there are two versions, and the newer one names IM01. Its open
    // request on IM03 has to go as well.
    database().run(u"DELETE FROM z9spca;DELETE FROM z9spcd;INSERT INTO z9prpg (Id) VALUES ('HOUS150-OFF');"
                   "INSERT INTO z9meas (Id,Id_Mach,SizeSb) VALUES ('HOUS150-OFF-X-20240101000000','IM03',1),"
                   "('HOUS150-DIM-Y-20240101000000','IM03',1),('HOUS150-DIM-Y-20250101000000','IM01',1);"
                   "INSERT INTO z9spca (Id,DateTime,Type,Id_Proc,Id_Prod,Id_Prog,Id_Meas) VALUES "
                   "('1','20260101000000',9,'IM03','HOUS150','DIM','Y');UPDATE z9meas SET Every=30;"
                   "DELETE FROM z9tstu WHERE MachDate LIKE 'IM03%';"
                   "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('S','IM03%1','PRO');"_s.arg(stamp(60)) +
                   known.arg(u"D1"_s, stamp(50), stamp(50)) + u';' + known.arg(u"D2"_s, stamp(50), stamp(1)));
    const StationProgram station;
    const QString open = u"SELECT GROUP_CONCAT(Id_Meas ORDER BY Id_Meas) FROM z9spca WHERE Done=0 AND Type=9 "
                         "AND Id_Proc='IM03'"_s;
    // D1 was taken 50 minutes ago, more than the 30 allowed. H1 and L1 were never taken, and the
    // machine has been in PRO for 60 minutes. D2 is a minute old and not due.
    EXPECT_EQ(waitFor(open, u"D1,H1,L1"_s), u"D1,H1,L1"_s);
    EXPECT_EQ(waitFor(u"SELECT SPC0_Col FROM z9macs WHERE Id='IM03'"_s, u"7"_s), u"7"_s);
    EXPECT_EQ(value(u"SELECT SPCReq FROM z9macs WHERE Id='IM03'"_s), QString()) << "there is time to take it";
}

// Each start of the station looks at once.
TEST_F(MonitorTest, WhatIsNotTakenInTimeMustBeJustified) {
    // At an Every of 2 minutes, a request that has been open for one minute is already late, and
    // SPCReq names the measure. The requests of the test before are new and have 30 minutes, so
    // there it stays empty.
    database().run(u"DELETE FROM z9spca;DELETE FROM z9tstu WHERE MachDate LIKE 'IM03%';"
                   "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('S','IM03%1','PRO');"
                   "INSERT INTO z9spca (Id,DateTime,Type,Id_Proc,Id_Prod,Id_Prog,Id_Meas) VALUES "
                   "('1','%2',9,'IM03','HOUS150','DIM','D1');UPDATE z9meas SET Every=2;"
                   "DELETE FROM z9spcd"_s.arg(stamp(60), stamp(1)));
    const StationProgram station;
    const QString required = u"SELECT SPCReq FROM z9macs WHERE Id='IM03'"_s;
    EXPECT_EQ(waitFor(required, u"HOUS150-DIM-D1"_s), u"HOUS150-DIM-D1"_s);
}

TEST_F(MonitorTest, AStopWithoutACauseKeepsItsSignWhenTheShiftChanges) {
    database().run(u"DELETE FROM z9conf WHERE Var='Simulation'"_s); // it would start the machine again
    const StationProgram station;
    TerminalWire terminal(station.port(), u"TERM1"_s);
    const QString since = stamp(24 * 60);
    const auto tell = [&](const QString &change) {
        database().run(change);
        terminal.direct(stamp(0), u"CENTRAL"_s, u"[SR]|4|IM02|"_s + since);
        return value(u"SELECT CONCAT(Ti0_Col,Ti1_Col,Ti2_Col) FROM z9macs WHERE Id='IM02'"_s);
    };
    // The range from IM02 with the time up to IM03 takes all later periods of this machine and
    // none of another, because MachDate begins with the machine. FAI is then its last period.
    EXPECT_EQ(tell(u"DELETE FROM z9tstu WHERE MachDate>='IM02%1' AND MachDate<'IM03';"
                   "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('S1','IM02%1','FAI')"_s.arg(since)),
              u"777"_s);
    // The period is still open and just as old. The cause alone puts out the signs.
    EXPECT_EQ(tell(u"UPDATE z9tstu SET Id_TU='MECH' WHERE Id='S1'"_s), u"000"_s);
}

// Also when the station was away just then; and whoever pauses an order is asked for its good pieces.
TEST_F(MonitorTest, APlannedStateFollowsInTime) {
    const QString limit = stamp(1);
    // All this is there before the station starts: a plan whose time passed a minute ago, and a
    // message that waits in z9msgs. INSERT with SELECT takes the Id of the order that is running
    // on IM02, and the 3 behind it pauses that order.
    database().run(
        u"UPDATE z9macs SET Id_TUnext='CLEA',Id_TUlimit='%1' WHERE Id='IM01';"
        "REPLACE INTO z9conf VALUES ('CENTRAL','RequireGoodFromOrder','1');"
        "INSERT INTO z9msgs (Id_Dest,Subject) SELECT 'CENTRAL',CONCAT('[SU]|IM02|',Id,'|3|ADMIN|1|%1') "
        "FROM z9sche WHERE Status=2 AND MachDate LIKE 'IM02%'"_s.arg(limit));
    const StationProgram station;
    // CLEA must begin exactly at the limit, and the period before it must end there. If the
    // station took the moment at which it noticed the plan, no row would have this MachDate and
    // the answer would stay empty.
    const QString state =
        u"SELECT Id_TU,(SELECT EndTime FROM z9tstu WHERE MachDate LIKE 'IM01%' AND EndTime<>'' ORDER BY "
        "MachDate DESC LIMIT 1) FROM z9tstu WHERE MachDate='IM01%1'"_s.arg(limit);
    EXPECT_EQ(waitFor(state, u"CLEA\t"_s + limit), u"CLEA\t"_s + limit);
    EXPECT_EQ(waitFor(u"SELECT Id_Mach FROM z9scst WHERE NeedGoodQt=1"_s, u"IM02"_s), u"IM02"_s);
}

TEST_F(MonitorTest, TakesNoTimeThatIsNone) {
    const StationProgram station;
    TerminalWire terminal(station.port(), u"TERM1"_s);
    // All of these have the 14 characters of a stamp, so their length doesn't give them away. The
    // first two are no dates (month 13, day 40, hour 25), and the third has a sign. Taken as they
    // are, they would leave periods in the future or with negative seconds.
    for (const QString &time : {u"99999999999999"_s, u"20241340250000"_s, u"-0000000000001"_s})
        terminal.direct(stamp(0), u"CENTRAL"_s, u"[OS]|IM02|0|%1|1|ANA"_s.arg(time));
    EXPECT_EQ(
        value(u"SELECT MIN(Secs)>=0,MAX(RIGHT(MachDate,14))<='%1' FROM z9tstu WHERE MachDate LIKE 'IM02%'"_s
                  .arg(stamp(0))),
        u"1\t1"_s);
}

TEST_F(MonitorTest, ShowsTheProductOfTheLastResultAndAddsItToTheOrder) {
    database().run(u"DELETE FROM z9conf WHERE Var='Simulation'"_s); // its results might be later ones
    const StationProgram station;
    TerminalWire terminal(station.port(), u"TERM1"_s);
    const QString order =
        value(u"SELECT Id,OrderId,QT FROM z9sche WHERE Status=2 AND MachDate LIKE 'AS01%'"_s);
    const QString id = order.section(u'\t', 0, 0), number = order.section(u'\t', 1, 1), now = stamp(0);
    // Both rows have the same time, and the scrap has the higher Id. The live row must still name
    // PUMP150 and R1, because scrap is not what the machine makes.
    database().run(
        u"INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('R1','AS01%1','%2','PUMP150',1000),"
        "('R2','AS01%1','%2','SCRAP',100);"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S','%3','AS01',3,'%1')"_s.arg(
            now, number, id));
    terminal.direct(now, u"CENTRAL"_s, u"[IC]|0|AS01|%1|1000"_s.arg(now));
    EXPECT_EQ(value(u"SELECT Id_Prod,Id_ProdSince,LastResultId FROM z9macs WHERE Id='AS01'"_s),
              u"PUMP150\t%1\tR1"_s.arg(now));
    // The field for the new status is empty, so the order is only counted anew: 1000 pieces less
    // 100 scrap add 900 to what it had.
    const QString counted = terminal.direct(now, u"CENTRAL"_s, u"[SU]|AS01|%1||ANA|0|%2"_s.arg(id, now));
    EXPECT_TRUE(counted.contains(u"[RE]|2|AS01|%1|TERM1"_s.arg(now))) << "who has asked hears of it";
    EXPECT_EQ(value(u"SELECT QT FROM z9sche WHERE Id='%1'"_s.arg(id)).toDouble(),
              order.section(u'\t', 2).toDouble() + 900);
    // People are told the quantity that every list shows, without the scrap.
    database().run(u"INSERT INTO z9dema (Id_Devi,Id_Mach) VALUES ('TERM1','AS01')"_s);
    // The 5 ends the order. The message must carry the quantity that now stands in z9sche,
    // rounded, and not the 1000 that the machine has counted.
    const QString sent = terminal.direct(now, u"CENTRAL"_s, u"[SU]|AS01|%1|5|ANA|0|%2"_s.arg(id, now));
    EXPECT_TRUE(sent.contains(
        u"[XE]|%1|%2|0|0"_s.arg(number, value(u"SELECT ROUND(QT) FROM z9sche WHERE Id='%1'"_s.arg(id)))))
        << sent.toStdString();
}

// Samples of "each product" are due since then.
TEST_F(MonitorTest, KnowsSinceWhenAMachineMakesItsProduct) {
    // With the clock standing still, stamp(50) gives the same text whenever it is called, so rows
    // and expectations match to the second.
    clockwork::freezeAt(clockwork::localNow());
    Monitor monitor(1);
    monitor.tellTerminals = [](const QString &, const QString &) {};
    // REPLACE makes a second call with the same Id move the row or change its product.
    const auto record = [](const QString &id, int minutesAgo, const QString &product) {
        database().run(u"REPLACE INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('%1','AS01%2','%3',1)"_s.arg(
            id, stamp(minutesAgo), product));
    };
    // Reports a change at that time and gives what the live row then shows. The time is that of
    // the change, not the answer: the station has to find the start of the present product by
    // itself.
    const auto sinceAfter = [&](int minutesAgo) {
        monitor.changed(Monitor::Production, u"AS01"_s, stamp(minutesAgo));
        monitor.renew();
        return value(u"SELECT Id_Prod,Id_ProdSince FROM z9macs WHERE Id='AS01'"_s);
    };
    const auto made = [](const QString &product, int minutesAgo) {
        return product + u'\t' + stamp(minutesAgo);
    };
    const QString good = u"PUMP150"_s, wrong = u"PUMP100"_s;
    database().run(u"DELETE FROM z9tspr WHERE MachDate LIKE 'AS01%'"_s);
    record(u"R0"_s, 60, wrong);
    record(u"R1"_s, 50, good);
    record(u"R2"_s, 40, good);
    // R1 and R2 are of the same product, so it counts from the first of them, 50 minutes ago. R0
    // of the other product ends the search.
    EXPECT_EQ(sinceAfter(50), made(good, 50));
    record(u"R3"_s, 30, wrong);
    EXPECT_EQ(sinceAfter(30), made(wrong, 30));
    database().run(u"DELETE FROM z9tspr WHERE Id='R3'"_s);
    // Nothing is left at the reported time. The station must go back beyond it and find the start
    // at 50 again.
    EXPECT_EQ(sinceAfter(30), made(good, 50));
    // A terminal that was cut off hands several over at once.
    record(u"R3"_s, 30, wrong);
    record(u"R4"_s, 20, good);
    record(u"R5"_s, 10, good);
    // Only the earliest of the three is reported. The wrong product at 30 parts the good ones, so
    // the present run begins with R4 at 20.
    EXPECT_EQ(sinceAfter(30), made(good, 20));
    database().run(u"DELETE FROM z9tspr WHERE Id='R3'"_s);
    // Without R3 the pieces before and after it become one run, and its start jumps from 20 back
    // to 50.
    EXPECT_EQ(sinceAfter(30), made(good, 50));
    record(u"R6"_s, 5, wrong);
    EXPECT_EQ(sinceAfter(5), made(wrong, 5));
    record(u"R6"_s, 2, wrong);
    EXPECT_EQ(sinceAfter(5), made(wrong, 2)) << "somebody has moved it";
    database().run(u"DELETE FROM z9tspr WHERE Id='R6'"_s);
    EXPECT_EQ(sinceAfter(2), made(good, 50));

    // The station's clock was far behind when it started.
    const qint64 minutes = 60'000;
    // Now it is 55 minutes ago: only R0, of the wrong product, lies in the past, and all others
    // are still to come. When the clock is right again, the next tick has to find the later
    // results, though nobody reports a change.
    clockwork::step(-55 * minutes);
    monitor.tick();
    clockwork::step(55 * minutes);
    monitor.tick();
    EXPECT_EQ(value(u"SELECT Id_Prod,Id_ProdSince FROM z9macs WHERE Id='AS01'"_s), made(good, 50));
    clockwork::unfreeze();
}

TEST_F(MonitorTest, TheNextQuantityMayTakeAsLongAsTheLastOne) {
    // 80 pieces at 10 seconds would take 13 minutes, but the last quantity took 50, and the longer
    // time counts. An hour has passed, so it is overdue and the sign is yellow.
    EXPECT_EQ(nextQuantity(10), u"50\t"_s + QString::number(modCommon::YELLOW));
}

TEST_F(MonitorTest, ABatchIsAwaitedUntilItsCycleIsOver) {
    // A cycle of 5400 seconds is 90 minutes, longer than the 50 of the last quantity. After an
    // hour the batch isn't late yet, so there is no sign.
    EXPECT_EQ(nextQuantity(5400), u"90\t0"_s);
}

TEST_F(MonitorTest, PlansWhenMachinesProduce) {
    const StationProgram station;
    const QString day =
        VarnekUtiCommon::DateToStamp(VarnekUtiCommon::StampToDate(VarnekUtiCommon::GetNowStamp()).addDays(3))
            .left(8);
    // P was entered by a person for 0800 to 0900 and has to stay, with production planned around
    // it. F was planned by the station itself and runs until 2099, so it must give way.
    database().run(u"DELETE FROM z9shie;UPDATE z9shif SET TimeStart='06:00',TimeEnd='14:00';"
                   "UPDATE z9tius SET ScheTime='',WDays=0;UPDATE z9mtp1 SET ScheTime='';"
                   "INSERT INTO z9tstf (Id,MachDate,EndTime,Id_TU,Id_Author) VALUES "
                   "('P',CONCAT('IM01%1','080000'),CONCAT('%1','090000'),'CLE','ANA'),"
                   "('F','IM01%2','20991231000000','CLE','CENTRAL')"_s.arg(day, stamp(20)));
    TerminalWire terminal(station.port(), u"TERM1"_s);
    const QString now = VarnekUtiCommon::GetNowStamp();
    terminal.direct(now, u"CENTRAL"_s, u"[AC]||IM01"_s);
    // MachDate begins with IM01 and the date, so the hour is at character 13; in EndTime it is at
    // 9. The last period begins at 1400 and ends at 0600 of the next day.
    const QString plan = u"SELECT GROUP_CONCAT(CONCAT(MID(MachDate,13,4),Id_TU,MID(EndTime,9,4)) ORDER BY "
                         u"MachDate SEPARATOR ' ') "
                         "FROM z9tstf WHERE MachDate LIKE 'IM01%1%'"_s.arg(day);
    EXPECT_EQ(waitFor(plan, u"0600PRO0800 0800CLE0900 0900PRO1400 1400UNS0600"_s),
              u"0600PRO0800 0800CLE0900 0900PRO1400 1400UNS0600"_s);
    // What was planned before ends where the new plan begins.
    EXPECT_EQ(value(u"SELECT COUNT(*) FROM z9tstf a JOIN z9tstf b ON a.Id<>b.Id AND "
                    "a.MachDate<=b.MachDate AND a.EndTime>MID(b.MachDate,5)"_s),
              u"0"_s);

    // As far as programs look ahead.
    EXPECT_GT(value(u"SELECT MAX(EndTime) FROM z9tstf WHERE Id_Author='CENTRAL'"_s),
              VarnekUtiCommon::StampAfter(now, 89 * 24 * 3600));

    // Again: the present state goes on, and no row is there twice.
    database().run(u"DELETE FROM z9tstf WHERE Id='F'"_s);
    // Start of the first row and number of rows, as one text. The number is taken before X comes
    // in. If the second planning wrote periods twice, or began the present state anew, one of the
    // two would differ.
    const QString first = u"SELECT CONCAT(MIN(MachDate),' ',COUNT(*)) FROM z9tstf"_s;
    const QString before = u"IM01"_s + stamp(15) + u' ' + value(u"SELECT COUNT(*) FROM z9tstf"_s);
    database().run(u"UPDATE z9tstf SET MachDate='IM01%1' ORDER BY MachDate LIMIT 1;"
                   "INSERT INTO z9tstf (Id,MachDate,EndTime,Id_TU,Id_Author) VALUES "
                   "('X','IM01%2','20991231000000','CLE','CENTRAL')"_s.arg(stamp(15), day + u"100000"_s));
    // X lies in the middle of the plan and runs until 2099. Its disappearance shows that the
    // second planning has been done, and only then can the rows be compared.
    terminal.direct(now, u"CENTRAL"_s, u"[AC]||IM01"_s);
    EXPECT_EQ(waitFor(u"SELECT COUNT(*) FROM z9tstf WHERE Id='X'"_s, u"0"_s), u"0"_s);
    EXPECT_EQ(value(first), before);
}

// Entered as a date on which the shift doesn't count. States with a fixed time have such dates, too.
TEST_F(MonitorTest, AHolidayClosesTheMachines) {
    const StationProgram station;
    const QDateTime now = VarnekUtiCommon::StampToDate(VarnekUtiCommon::GetNowStamp());
    const auto day = [&](int days) { return VarnekUtiCommon::DateToStamp(now.addDays(days)).left(8); };
    // The example shifts and states lose their own times, so only what is set here shapes the
    // plan: work from 06 to 14 and BRK at 09 for 60 minutes on all days. The fourth day is closed
    // for all shifts, and on the sixth only BRK is left out.
    database().run(u"DELETE FROM z9shie;UPDATE z9shif SET TimeStart='06:00',TimeEnd='14:00';"
                   "UPDATE z9tius SET ScheTime='',WDays=0;UPDATE z9mtp1 SET ScheTime='';"
                   "UPDATE z9tius SET ScheTime='0900',WDays=127,MaxTime=60 WHERE Id='BRK';"
                   "INSERT INTO z9shie (Id_Shift,DateMach) SELECT Id,'%1' FROM z9shif;"
                   "INSERT INTO z9tiex (Id_TU,DateMach) VALUES ('BRK','%2')"_s.arg(day(4), day(6)));
    TerminalWire terminal(station.port(), u"TERM1"_s);
    terminal.direct(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[AC]||IM01"_s);
    // Character 11 of MachDate begins the day of the month, so four characters give day and hour.
    // The upper bound has no time and thus comes before each period of day seven, which stays
    // outside.
    const QString plan =
        u"SELECT GROUP_CONCAT(CONCAT(MID(MachDate,11,4),Id_TU) ORDER BY MachDate SEPARATOR ' ') "
        "FROM z9tstf WHERE MachDate BETWEEN 'IM01%1' AND 'IM01%2'"_s.arg(day(3), day(7));
    const auto on = [&](int days, const QString &periods) {
        QStringList starts;
        for (const QString &period : periods.split(u' '))
            starts << day(days).right(2) + period;
        return starts.join(u' ');
    };
    // Nothing begins on the fourth day, not even BRK: the UNS of day three at 14 goes on until 06
    // of day five.
    const QString expected = on(3, u"06PRO 09BRK 10PRO 14UNS"_s) + u' ' +
                             on(5, u"06PRO 09BRK 10PRO 14UNS"_s) + u' ' + on(6, u"06PRO 14UNS"_s);
    EXPECT_EQ(waitFor(plan, expected), expected);
}

TEST_F(MonitorTest, AnswersQuickUpdates) {
    const StationProgram station;
    TerminalWire terminal(station.port(), u"TERM1"_s);
    // Asked for is 11, as 1+2+8. In the answer 2 and 8 still stand, 1 is gone, and 16, 64, 128 and
    // 512 have come in, which makes 730.
    database().run(u"UPDATE z9macs SET QuickUpd=1+2+8 WHERE Id='IM01'"_s);
    EXPECT_EQ(waitFor(u"SELECT QuickUpd FROM z9macs WHERE Id='IM01'"_s,
                      QString::number(2 + 8 + 16 + 64 + 128 + 512)),
              u"730"_s);
    EXPECT_FALSE(terminal.synchronize().contains(u"[RE]|0|IM01"_s)) << "nobody has changed its records";
}

// While others' changes wait for an off-line terminal, its own ones come back to it.
TEST_F(MonitorTest, AnswersQuickUpdatesOfOffLineTerminalsBehindTheirRequest) {
    // A 0 already waits for TERM2. Its own 2 has to go behind it, or the terminal would work off
    // the old 0 last and lose its request. The answer 2+16+128=146 comes behind both.
    database().run(u"UPDATE z9devi SET KI=1 WHERE Id='TERM2';"
                   "INSERT INTO z9sybu (`To`,DbOper) VALUES ('TERM2','Macs\tUO\tQuickUpd=0\tId=IM01')"_s);
    const StationProgram station;
    TerminalWire terminal(station.port(), u"TERM2"_s);
    terminal.direct(stamp(0), u"1"_s, u"Upd"_s, u"Macs\tUO\tQuickUpd=2\tId=IM01"_s);
    EXPECT_EQ(waitFor(u"SELECT QuickUpd FROM z9macs WHERE Id='IM01'"_s, u"146"_s), u"146"_s);
    // The first number in each stored operation is the value of QuickUpd. Ordered by Id, they show
    // in which order the terminal will get them.
    EXPECT_EQ(value(u"SELECT GROUP_CONCAT(REGEXP_SUBSTR(DbOper,'[0-9]+') ORDER BY Id) FROM z9sybu WHERE "
                    "`To`='TERM2' AND DbOper LIKE '%QuickUpd=%'"_s),
              u"0,2,146"_s);
}

// Else the last pieces of an order could be behind the start of the next one, and the machine went on with
// it.
TEST_F(MonitorTest, WhatIsCountedOnRequestComesBeforeWhatBeginsNow) {
    // With no pieces in the last ten minutes, a row younger than five minutes can only come from
    // the request below.
    database().run(u"REPLACE INTO z9conf VALUES ('CENTRAL','Simulation','1');DELETE FROM z9tspr WHERE "
                   "MachDate>'IM01%1' AND MachDate<'IM02'"_s.arg(stamp(10)));
    const StationProgram station;
    database().run(u"UPDATE z9macs SET QuickUpd=2 WHERE Id='IM01'"_s);
    // Only the bit of the answer is asked for, as the others may change, too.
    EXPECT_EQ(waitFor(u"SELECT QuickUpd&128 FROM z9macs WHERE Id='IM01'"_s, u"128"_s), u"128"_s);
    const QString now = stamp(0);
    const QString counted =
        value(u"SELECT MAX(RIGHT(MachDate,14)) FROM z9tspr WHERE MachDate LIKE 'IM01%'"_s);
    EXPECT_GT(counted, stamp(5));
    // Strictly before now, not at it: an order that begins with this stamp must find the last
    // pieces behind it in time.
    EXPECT_LT(counted, now);
}

// Someone has saved it in the configuration.
TEST_F(MonitorTest, GivesANewMachineItsMonitors) {
    database().run(u"UPDATE z9devi SET KI=1 WHERE Id='TERM2';"
                   "INSERT INTO z9moni (Item,Id_Vendor,Trace) VALUES ('of no machine',15,1)"_s);
    const StationProgram station;
    TerminalWire terminal(station.port(), u"TERM1"_s);
    TerminalWire copies(station.port(), u"TERM2"_s);
    // Man is 1 at first and becomes 73, which is 1+8+64: what was set stays, and the bits of the
    // new monitors are added.
    database().run(u"INSERT INTO z9mach (Id,Man) VALUES ('NEW1',1)"_s);
    terminal.direct(stamp(0), u"CENTRAL"_s, u"[PC]"_s);
    EXPECT_EQ(waitFor(u"SELECT Man FROM z9mach WHERE Id='NEW1'"_s, u"73"_s), u"73"_s);
    EXPECT_EQ(value(u"SELECT Trace FROM z9moni WHERE Item='of no machine'"_s), u"1"_s);
    // TERM2 keeps copies, so the new value must also wait for it, and exactly once.
    EXPECT_EQ(waitFor(u"SELECT COUNT(*) FROM z9sybu WHERE DbOper LIKE 'Mach%Man=73%NEW1'"_s, u"1"_s), u"1"_s);
}

// "Update on process change" is off.
TEST_F(MonitorTest, GivesNoMonitorsWhereTheyAreMadeByHand) {
    database().run(u"REPLACE INTO z9conf VALUES ('CENTRAL','MoniAutomaticUpdate','0');"
                   "DELETE FROM z9moni; UPDATE z9mach SET Man=255"_s);
    const StationProgram station;
    TerminalWire(station.port(), u"TERM1"_s).direct(stamp(0), u"CENTRAL"_s, u"[PC]"_s);
    // The bits from 8 upwards depend on monitors, as the test before shows. Without rows in z9moni
    // they have to go from the 255, and only values up to 7 remain.
    EXPECT_EQ(waitFor(u"SELECT COUNT(*) FROM z9mach WHERE Man>7"_s, u"0"_s), u"0"_s);
    EXPECT_EQ(value(u"SELECT COUNT(*) FROM z9moni"_s), u"0"_s);
}

TEST_F(MonitorTest, TellsWhoWantsToKnowAboutAStop) {
    // IM04 has been standing for twelve minutes, DB02 for 25; who asked after that means the next stop.
    database().run(u"INSERT INTO z9subs (Id,Id_Pers,Id_Mach,SubsType,`Condition`,Created) VALUES "
                   "('S1','ANA','IM04',1,'[SECS]>600','%1'),('S2','ANA','IM04',1,'[SECS]>900','%1'),"
                   "('S3','ANA','DB02',1,'[SECS]>60','%2')"_s.arg(stamp(60), stamp(10)));
    // This period begins and ends in the same second, so it must not count as production that ends
    // the stop. It is closed from the start, so the next statement doesn't touch it.
    database().run(
        u"INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) VALUES ('NONE','IM04%1','PRO','%1')"_s.arg(
            stamp(5))); // that was a mistake
    // Somebody has found the cause three minutes ago.
    database().run(u"UPDATE z9tstu SET EndTime='%1' WHERE MachDate LIKE 'IM04%' AND EndTime='';"
                   "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('FOUND','IM04%1','MECH')"_s.arg(stamp(3)));
    const StationProgram station;
    EXPECT_EQ(waitFor(u"SELECT Destination,Id_Mach,PopUp,Level FROM z9regi WHERE Link LIKE 'Subs%'"_s,
                      u"ANA\tIM04\t1\t1"_s),
              u"ANA\tIM04\t1\t1"_s);
    EXPECT_EQ(value(u"SELECT GROUP_CONCAT(Id) FROM z9subs WHERE Occurred<>''"_s), u"S1"_s);
}

TEST_F(MonitorTest, ComputesIndicatorsOfMachinesAndAreas) {
    // All figures are emptied first, so what is found below was computed by this station.
    database().run(u"UPDATE z9oees SET OEE1TT=0,OEE1A=0,OEE1P=0,OEE1Q=0,OEELastUpdate='';"
                   "UPDATE z9oeel SET OEE1TT=0,OEE1A=0,OEELastUpdate='';UPDATE z9mtb2 SET MTBFLastUpdate='';"
                   "DELETE FROM z9tsco"_s);
    // 18 kWh in the hour would have been enough.
    for (const auto &[minutes, quantity] : {std::pair(90, 1), {30, 36}})
        database().run(
            u"INSERT INTO z9tsco (Id,MachDate,Id_CoTy,Cons) VALUES ('C%1','IM02%2','POWER',%3)"_s.arg(minutes)
                .arg(stamp(minutes))
                .arg(quantity));
    // An order that started meanwhile has parted a failure.
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('NEW1');"
        "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime,Secs) VALUES ('N1','NEW1%1','MECH','%2',600),"
        "('N2','NEW1%2','MECH','%3',600),('N3','NEW1%3','PRO','',0)"_s.arg(stamp(60), stamp(50), stamp(40)));
    const StationProgram station;
    // When all areas carry an update time, the machines are done as well, and their figures can be
    // read without waiting.
    EXPECT_EQ(waitFor(u"SELECT COUNT(*) FROM z9oeel WHERE OEELastUpdate<>''"_s,
                      value(u"SELECT COUNT(*) FROM z9line"_s)),
              value(u"SELECT COUNT(*) FROM z9line"_s));
    // The last four hours of a machine that has been standing unscheduled for three of them.
    const QDateTime stop = VarnekUtiCommon::StampToDate(
        value(u"SELECT MID(MAX(MachDate),5) FROM z9tstu WHERE MachDate LIKE 'PK02%'"_s));
    const QStringList figures =
        value(u"SELECT OEE1TT,OEE1A,OEE1P,OEE1Q FROM z9oees WHERE Id='PK02'"_s).split(u'\t');
    // The unscheduled time is taken off the four hours: with a stop three hours ago, 14400 less
    // 10800 leaves 3600 seconds. The 10 seconds allow for the time between the computation and
    // this line.
    EXPECT_NEAR(figures[0].toDouble(), double(4 * 3600 - stop.secsTo(Regional::SafeNow())), 10);
    for (const QString &factor : figures.mid(1)) {
        EXPECT_GE(factor.toDouble(), 0);
        EXPECT_LT(factor.toDouble(), 1.5);
    }
    EXPECT_EQ(
        value(
            u"SELECT COUNT(*) FROM z9oees WHERE OEE2A NOT BETWEEN 0.3 AND 1 OR OEE2P NOT BETWEEN 0.5 AND 1.2 "
            "OR OEE2Q NOT BETWEEN 0.9 AND 1"_s),
        u"0"_s);
    // A second may have passed.
    EXPECT_EQ(
        value(u"SELECT GROUP_CONCAT(ROUND(OCE1,1) ORDER BY Id) FROM z9oces WHERE Id IN ('IM02','IM03')"_s),
        u"50.0,100.0"_s);
    EXPECT_EQ(value(u"SELECT ABS(OPCE1-OCE1*OEE1A*OEE1P*OEE1Q)<0.01 FROM z9oces c JOIN z9oees o ON o.Id=c.Id "
                    "WHERE c.Id='IM02'"_s),
              u"1"_s);
    // Each failure counts once for all products and once for the one that was made.
    const QString isCountedTwice =
        u"SELECT COUNT(*)>5 AND SUM(IF(Id LIKE '%-',MTBFCount,-MTBFCount))=0 FROM z9mtbf WHERE Id NOT LIKE 'NEW1%'"_s;
    EXPECT_EQ(waitFor(isCountedTwice, u"1"_s), u"1"_s);
    EXPECT_EQ(value(u"SELECT MTBFQ1,MTTR1 FROM z9mtb2 WHERE Id='NEW1'"_s), u"1\t20"_s);
    EXPECT_EQ(waitFor(u"SELECT MTBFCount,MTTRSecs FROM z9mtbf WHERE Id='NEW1-MECH-'"_s, u"1\t1200"_s),
              u"1\t1200"_s);
}

// Nobody has looked after IM01 for five hours.
TEST_F(MonitorTest, LetsMachinesLive) {
    // Very short cycles and targets of one more piece make orders end soon, so many changes fit
    // into the ten seconds of waitFor(). The last UPDATE takes the newest row that sorts before
    // IM02, which is the last period of IM01, and opens it again.
    database().run(
        u"REPLACE INTO z9conf VALUES ('CENTRAL','Simulation','1'),('CENTRAL','MonProd','2');"
        "UPDATE z9mtp2 SET CycleT=0.1;UPDATE z9sche SET Target=QT+1 WHERE Status IN (1,2);"
        "DELETE FROM z9tspr WHERE MachDate>'IM01%1' AND MachDate<'IM02';"
        "DELETE FROM z9tstu WHERE MachDate>'IM01%1' AND MachDate<'IM02';"
        "UPDATE z9tstu SET EndTime='',Secs=0 WHERE MachDate<'IM02' ORDER BY MachDate DESC LIMIT 1"_s.arg(
            stamp(300)));
    const QString begin = stamp(0);
    const StationProgram station({u"--speed=1000"_s});
    const QString changes = u"SELECT COUNT(*)>20 FROM z9tstu WHERE RIGHT(MachDate,14)>'%1'"_s.arg(begin);
    EXPECT_EQ(waitFor(changes, u"1"_s), u"1"_s);
    EXPECT_EQ(value(u"SELECT COUNT(*)>0 FROM z9tspr WHERE RIGHT(MachDate,14)>'%1'"_s.arg(begin)), u"1"_s);
    // The five hours that nobody recorded are 18000 seconds. They have to become one single UNS
    // period, not be played through in small steps.
    EXPECT_EQ(
        value(u"SELECT COUNT(*) FROM z9tstu WHERE MachDate LIKE 'IM01%' AND Id_TU='UNS' AND Secs>17000"_s),
        u"1"_s);
    // A machine that is added meanwhile joins in.
    database().run(u"INSERT INTO z9mach (Id) VALUES ('NEW1')"_s);
    database().run(u"INSERT INTO z9macs (Id) VALUES ('NEW1')"_s);
    EXPECT_EQ(waitFor(u"SELECT Id_TU<>'' FROM z9macs WHERE Id='NEW1'"_s, u"1"_s), u"1"_s);
    // An order that has its quantity makes way for the next one.
    EXPECT_EQ(waitFor(u"SELECT COUNT(*)>5 FROM z9sche WHERE Ended>'%1'"_s.arg(begin), u"1"_s), u"1"_s);
    // As many running orders as machines that have one: none has two at once.
    EXPECT_EQ(value(u"SELECT COUNT(*)=COUNT(DISTINCT LEFT(MachDate,4)) FROM z9sche WHERE Status=2"_s),
              u"1"_s);
    // Periods touch, and only the last one of a machine is open.
    EXPECT_EQ(
        value(u"SELECT COUNT(*) FROM z9tstu a WHERE CASE WHEN EndTime='' THEN EXISTS (SELECT 1 FROM z9tstu b "
              "WHERE LEFT(b.MachDate,4)=LEFT(a.MachDate,4) AND b.MachDate>a.MachDate) ELSE NOT EXISTS "
              "(SELECT 1 "
              "FROM z9tstu b WHERE b.MachDate=CONCAT(LEFT(a.MachDate,4),a.EndTime)) END"_s),
        u"0"_s);
}

// Old are: two periods and the last one that goes on, two quantities, an order that has ended and one that
// is worked on.
TEST_F(MonitorTest, MovesOldRecordsAway) {
    // All rows except two have dates of the same old day, so age alone can't decide. The names
    // tell the chain: VMA is a value of the material MA, which belongs to order A, and the same
    // goes for B.
    database().run(
        u"DELETE FROM z9tstu;DELETE FROM z9tspr;DELETE FROM z9sche;DELETE FROM z9scst;"
        "DELETE FROM z9mach WHERE Id<>'IM01';"
        "INSERT INTO z9tstu (Id,MachDate,EndTime) VALUES ('A','IM0120240101080000','20240101090000'),"
        "('B','IM0120240101090000','20240101100000'),('C','IM0120240101100000','');"
        "INSERT INTO z9tspr (Id,MachDate) VALUES ('A','IM0120240101080000'),('B','IM0120240101090000');"
        "INSERT INTO z9sche (Id,MachDate,Status) VALUES ('A','IM0120240101080000',5),"
        "('B','IM0120240101080000',2);"
        "INSERT INTO z9scst (Id,Id2,Created) VALUES ('A','A','20240101080000'),('B','B','20240101080000');"
        // Of both orders and of something newer; the values of both orders and of their materials.
        "DELETE FROM z9tsio;DELETE FROM z9prfi;"
        "INSERT INTO z9tsio (Id,MachDate,Id2) VALUES ('MA','IM0120240101080000','A'),"
        "('MB','IM0120240101080000','B'),('MC','IM0120250101080000','C');"
        "INSERT INTO z9prfi (Id,MachDate,Id2) VALUES ('VA','IM0120240101080000','A'),"
        "('VB','IM0120240101080000','B'),('VMA','IM0120240101080000','MA'),"
        "('VMB','IM0120240101080000','MB'),('VC','IM0120250101080000','C')"_s);
    const StationProgram station;
    const auto idsIn = [&](const QString &table) {
        return value(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM "_s + table);
    };
    EXPECT_EQ(waitFor(u"SELECT COUNT(*) FROM z9tspr_h"_s, u"1"_s), u"1"_s);
    // C is as old as the others but still open, so it is the present state of the machine and has
    // to stay.
    EXPECT_EQ(idsIn(u"z9tstu_h"_s) + u' ' + idsIn(u"z9tstu"_s), u"A,B C"_s);
    // The newest quantity stays as well, though it is old and nothing in it is open.
    EXPECT_EQ(idsIn(u"z9tspr_h"_s) + u' ' + idsIn(u"z9tspr"_s), u"A B"_s);
    EXPECT_EQ(idsIn(u"z9sche_h"_s) + u' ' + idsIn(u"z9sche"_s), u"A B"_s);
    EXPECT_EQ(idsIn(u"z9scst_h"_s) + u' ' + idsIn(u"z9scst"_s), u"A B"_s);
    // What belongs to an order stays as long as it does.
    EXPECT_EQ(waitFor(u"SELECT COUNT(*) FROM z9prfi_h"_s, u"2"_s), u"2"_s);
    // Over two steps, VMA follows MA and MA follows A. The values of B stay because that order is
    // still worked on, and VC because it is newer.
    EXPECT_EQ(idsIn(u"z9prfi_h"_s) + u' ' + idsIn(u"z9prfi"_s), u"VA,VMA VB,VC,VMB"_s);
    EXPECT_EQ(idsIn(u"z9tsio_h"_s) + u' ' + idsIn(u"z9tsio"_s), u"MA MB,MC"_s);
}

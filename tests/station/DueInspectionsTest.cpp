// Which periodic inspections the central station begins, and when.
#include "station/DueInspections.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// M1 has worked since January. It is Wednesday, 15 May 2024.
class DueInspectionsTest : public DatabaseTest {
protected:
    DueInspectionsTest() {
        // The clock is frozen before any test looks, so the minute in which an inspection begins
        // is exact.
        at(u"0515 1000"_s);
        database().run(
            u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9macs (Id,Id_TU) VALUES ('M1','PRO');"
            "INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0),('CLEA',1);"
            "INSERT INTO z9prod (Id,ProdType) VALUES ('P',0),('SCRA',1);"
            "INSERT INTO z9tstu_h (Id,MachDate,Id_TU,EndTime) VALUES "
            "('1','M120240101000000','PRO','20240131000000')"_s);
        // Both places of %1 get the same stamp: CLEA ends at 09:00 on 15 May in the very second
        // PRO starts. PRO has no end and is still running.
        run(u"INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) VALUES ('2','M120240131000000','CLEA','%1'),"
            "('3','M1%1','PRO','')"_s,
            u"0515 0900"_s);
    }
    // The frozen clock isn't part of this object and would otherwise stay frozen for the tests
    // that follow.
    ~DueInspectionsTest() override { clockwork::unfreeze(); }

    // "0515 0900" becomes 20240515090000. The parameter is a copy because remove() changes it in
    // place.
    static QString stamp(QString moment) { return u"2024"_s + moment.remove(u' ') + u"00"_s; }
    static void at(const QString &moment) {
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(stamp(moment)));
    }
    static void run(const QString &statement, const QString &moment) {
        database().run(statement.arg(stamp(moment)));
    }
    static void define(const QString &columns, const QString &values, const QString &since = u"0501 0000"_s) {
        // arg() puts %1 back in its own place, so that run() can fill it with the stamp of since
        // afterwards.
        run(u"REPLACE INTO z9caut (Id,Active,LastUpdate,%2) VALUES ('M1-T',1,'%1',%3)"_s.arg(u"%1"_s, columns,
                                                                                             values),
            since);
    }
    // Machines are loaded anew for each look, so a test may change their state in the database in
    // between. The inspections object stays the same and keeps what it remembers.
    void look() { inspections.begin(Mach::LoadWithStates()); }
    QString begunAt(const QString &moment) {
        at(moment);
        look();
        return begun();
    }
    static QString begun() {
        return database()
            .run(u"SELECT IFNULL(GROUP_CONCAT(SUBSTRING(MachDate,7,8) ORDER BY MachDate),'') FROM "
                 "z9ctrl"_s)
            .trimmed();
    }

    DueInspections inspections;
};

TEST_F(DueInspectionsTest, ARoundBeginsOnceWhateverPeopleDoWithIt) {
    define(u"EvM,ScheDate,ScheTime"_s, u"1440,'20240501','0800'"_s);
    // 1440 minutes are a day, so the round is that of 08:00, although the look comes at 10:00.
    EXPECT_EQ(begunAt(u"0515 1000"_s), u"05150800"_s);
    run(u"UPDATE z9ctrl SET MachDate='M1%1'"_s, u"0520 1200"_s);
    EXPECT_EQ(begunAt(u"0515 1001"_s), u"05201200"_s) << "it was moved";
    EXPECT_EQ(begunAt(u"0516 0800"_s), u"05160800,05201200"_s) << "that was another round";
    database().run(u"DELETE FROM z9ctrl"_s);
    // The round of 08:00 was deleted and still doesn't come back a minute later.
    EXPECT_EQ(begunAt(u"0516 0801"_s), QString());

    // Somebody saves the definition while the station is down.
    define(u"EvM,ScheDate,ScheTime"_s, u"1440,'20240501','0800'"_s, u"0517 0900"_s);
    // The definition was saved at 09:00, after the round of 08:00, yet that round is made up for,
    // because earlier rounds of this definition are known.
    EXPECT_EQ(begunAt(u"0517 1000"_s), u"05170800"_s);
    // Another one with its code has no rounds from before.
    database().run(u"DELETE FROM z9conf;DELETE FROM z9ctrl"_s);
    define(u"EvM,ScheDate,ScheTime"_s, u"1440,'20240501','0800'"_s, u"0518 0900"_s);
    // Same times as before, but with z9conf empty a round from before the saving is not made up
    // for.
    EXPECT_EQ(begunAt(u"0518 1000"_s), QString());
}

TEST_F(DueInspectionsTest, TheRoundOfTheMinuteInWhichItIsSavedCounts) {
    define(u"EvM,ScheDate,ScheTime"_s, u"60,'20240515','1000'"_s);
    // define() writes whole minutes only. Here the saving comes 26 seconds after the round of
    // 10:00, which must still begin.
    database().run(u"UPDATE z9caut SET LastUpdate='20240515100026'"_s);
    EXPECT_EQ(begunAt(u"0515 1001"_s), u"05151000"_s);
}

TEST_F(DueInspectionsTest, DateRulesCountForTheDayOnWhichItIsDue) {
    define(u"EvM,ScheDate,ScheTime"_s, u"1440,'20240501','2200'"_s);
    database().run(u"INSERT INTO z9caue (Id_Task,DateMach,Include) VALUES ('M1-T','20240515M1',0)"_s);
    EXPECT_EQ(begunAt(u"0515 2230"_s), QString());
    // At 01:00 the latest round is still that of 22:00 on the 15th, the day left out.
    EXPECT_EQ(begunAt(u"0516 0100"_s), QString()) << "a holiday leaves it out, not only late";
    EXPECT_EQ(begunAt(u"0516 2200"_s), u"05162200"_s);
    database().run(u"DELETE FROM z9ctrl;UPDATE z9caue SET Include=1,DateMach='20240518M1'"_s);
    // The latest round now is that of the 17th, and only the 18th is included.
    EXPECT_EQ(begunAt(u"0518 0100"_s), QString()) << "yesterday's";
    EXPECT_EQ(begunAt(u"0519 0100"_s), u"05182200"_s);
    // The state is that of now.
    database().run(u"DELETE FROM z9ctrl;UPDATE z9caue SET Include=0,DateMach='00000000M1',Id_TU='PRO'"_s);
    EXPECT_EQ(begunAt(u"0519 2200"_s), QString());
    database().run(u"UPDATE z9macs SET Id_TU='CLEA'"_s);
    // A round held back by the state is not lost: once the state has changed, the one of 22:00
    // begins a minute late.
    EXPECT_EQ(begunAt(u"0519 2201"_s), u"05192200"_s);
}

TEST_F(DueInspectionsTest, AClockThatWasWrongForAMomentStopsNothing) {
    // Runs once with a start date and once without, as both must stand a clock that jumps.
    for (const QString &first : {u"'20240501'"_s, u"''"_s}) {
        database().run(u"DELETE FROM z9conf;DELETE FROM z9ctrl"_s);
        define(u"EvM,ScheDate"_s, u"60,"_s + first);
        EXPECT_EQ(begunAt(u"0516 1000"_s), u"05161000"_s);
        // The clock goes back a day. The round already begun for the 16th must not hold up those
        // of the 15th.
        EXPECT_EQ(begunAt(u"0515 1100"_s), u"05151100,05161000"_s);
        EXPECT_EQ(begunAt(u"0515 1200"_s), u"05151100,05151200,05161000"_s);
    }
}

// What ends in the second of its start interrupts nothing.
TEST_F(DueInspectionsTest, AStateWithoutTimeLeavesTheProductionBefore) {
    run(u"INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) VALUES ('0','M1%1','CLEA','%1')"_s, u"0515 0930"_s);
    define(u"EvProdM"_s, u"240"_s, u"0515 1000"_s);
    EXPECT_EQ(begunAt(u"0515 1359"_s), QString());
    // Counting starts with the saving at 10:00, and 240 minutes later it is 14:00. Had the state
    // of no length ended the production at 09:30, nothing would be due.
    EXPECT_EQ(begunAt(u"0515 1400"_s), u"05151400"_s);
}

TEST_F(DueInspectionsTest, TheHoursBeginAnewWhenAMovedOneIsDoneEarly) {
    define(u"EvProdM"_s, u"60"_s, u"0515 0900"_s);
    EXPECT_EQ(begunAt(u"0515 1000"_s), u"05151000"_s);
    // It is planned for the 17th but was done on the 15th at 10:30. The next 60 minutes run from
    // the end, so to 11:30, not from the planned date.
    run(u"UPDATE z9ctrl SET MachDate='M1%1',Status=1,Ended='20240515103000'"_s, u"0517 0800"_s);
    EXPECT_EQ(begunAt(u"0515 1129"_s), u"05170800"_s);
    EXPECT_EQ(begunAt(u"0515 1130"_s), u"05151130,05170800"_s);
}

TEST_F(DueInspectionsTest, AmountsCountSinceTheLastOneHoweverLongAgo) {
    define(u"EvProdM"_s, u"43320"_s, u"0101 0000"_s); // 30 days are in history, and two hours to come
    EXPECT_EQ(begunAt(u"0515 1059"_s), QString());
    // PRO ran from 1 to 31 January, 30 days or 43200 minutes. The months in CLEA add nothing, and
    // the 120 minutes since 09:00 today complete the 43320.
    EXPECT_EQ(begunAt(u"0515 1100"_s), u"05151100"_s);
    EXPECT_EQ(begunAt(u"0515 1101"_s), u"05151100"_s);

    database().run(u"DELETE FROM z9ctrl;DELETE FROM z9conf"_s);
    define(u"EvQ"_s, u"10"_s, u"0101 0000"_s);
    const auto make = [](const QString &id, const QString &moment, const QString &quantity,
                         const char *table) {
        run(u"INSERT INTO %2 (Id,MachDate,Id_Prod,QT) VALUES ('%3','M1%1','%4',%5)"_s.arg(
                u"%1"_s, QLatin1String(table), id, id == u"S" ? u"SCRA"_s : u"P"_s, quantity),
            moment);
    };
    make(u"A"_s, u"0102 0800"_s, u"4.9996"_s, "z9tspr_h");
    make(u"B"_s, u"0514 0800"_s, u"5"_s, "z9tspr");
    make(u"S"_s, u"0514 0900"_s, u"5"_s, "z9tspr");
    // A and B make 9.9996, just short of ten. The five of S are of a product with ProdType 1 and
    // don't count.
    EXPECT_EQ(begunAt(u"0515 1200"_s), QString());
    make(u"C"_s, u"0514 0801"_s, u"0.0004"_s, "z9tspr"); // from a terminal that was cut off
    // C is stamped a day before the last look, so the machine and the moment from which its
    // amounts differ are reported. The sum is now exactly 10.
    inspections.changed(u"M1"_s, stamp(u"0514 0801"_s));
    EXPECT_EQ(begunAt(u"0515 1201"_s), u"05151201"_s);
    // When it is done, the next ten begin.
    make(u"D"_s, u"0515 1210"_s, u"9"_s, "z9tspr");
    run(u"UPDATE z9ctrl SET Status=1,Ended='%1'"_s, u"0515 1220"_s);
    make(u"E"_s, u"0515 1230"_s, u"9"_s, "z9tspr");
    // D was made before the end at 12:20 and belongs to the inspection that is done. Only the nine
    // of E count, until F adds the tenth.
    EXPECT_EQ(begunAt(u"0515 1231"_s), u"05151201"_s);
    make(u"F"_s, u"0515 1900"_s, u"1"_s, "z9tspr");
    EXPECT_EQ(begunAt(u"0515 1900"_s), u"05151201,05151900"_s);

    // For one product only its own pieces count.
    run(u"UPDATE z9ctrl SET Status=1,Ended='%1'"_s, u"0515 1900"_s);
    database().run(u"INSERT INTO z9prod (Id,ProdType) VALUES ('P2',0);UPDATE z9macs SET Id_Prod='P2';"
                   "INSERT INTO z9capr (Id_Caut,Id_Prod) VALUES ('M1-T','P2')"_s);
    make(u"G"_s, u"0515 2000"_s, u"10"_s, "z9tspr");
    // G has ten pieces, but of P, while the definition is now bound to P2.
    EXPECT_EQ(begunAt(u"0515 2001"_s), u"05151201,05151900"_s);
    database().run(u"UPDATE z9tspr SET Id_Prod='P2' WHERE Id='G'"_s);
    EXPECT_EQ(begunAt(u"0515 2002"_s), u"05151201,05151900,05152002"_s);
}

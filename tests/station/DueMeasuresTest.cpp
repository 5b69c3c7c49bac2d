// When the central station asks for samples.
#include "station/dueMeasures.h"
#include "core/common/VarnekUtiCommon.h"
#include "platform/clock.h"
#include "station/LiveRows.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// M1 makes P1 from lot A, and later from lot B.
class DueMeasuresTest : public DatabaseTest {
protected:
    // The three definitions hang together by 'LOT': it is the FieldVar of M1's measurement plan
    // and the Var of the field F of P1, and produce() writes the lot as the value of F.
    DueMeasuresTest() {
        database().run(
            u"INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0);"
            "INSERT INTO z9macs (Id,Id_TU,Id_Prod) VALUES ('M1','PRO','P1');"
            "INSERT INTO z9prof (Id,Id2,Var) VALUES ('F','P1','LOT');"
            "INSERT INTO z9meas (Id,Id_Mach,Events,FieldVar) VALUES ('P1-G1-D1-20240101000000','M1',4,'LOT')"_s);
    }
    ~DueMeasuresTest() override { clockwork::unfreeze(); }

    // The time of day serves as Id of the piece record and as Id2 of its field value, which ties
    // the lot to the record. MachDate is the machine followed by the full stamp.
    static void produce(const QString &time, const QString &lot) {
        database().run(
            u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('%1','M120240506%1','P1',1);"
            "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('%1','%1','F','%2')"_s.arg(time, lot));
    }
    // The sample's Id says when it was taken, the end of its Id2 to which production record it
    // belongs. The two may differ, and EachLotIsMeasured needs that.
    static void measure(const QString &time, const QString &ofRecord) {
        database().run(
            u"INSERT INTO z9spcd (Id,Id2,Value) VALUES ('20240506%1','M1-P1-G1-D1-20240506%2',1)"_s.arg(
                time, ofRecord));
    }
    // How many samples people are asked for.
    static QString askedAt(const QString &time) {
        // The clock comes first, for renew() is not told what time it is.
        clockwork::freezeAt(VarnekUtiCommon::StampToDate(u"20240506"_s + time));
        dueMeasures::renew(Mach::LoadWithStates());
        return database().run(u"SELECT COUNT(*) FROM z9spca WHERE Done=0"_s).trimmed();
    }
};

// People are offered what was asked for in the shift of their machine.
TEST_F(DueMeasuresTest, EachShiftOfTheMachineIsAskedAnew) {
    // B and C are excluded for M1, so A from 7 to 19 is its one shift, although the plant's shifts
    // also change at 6 and 14.
    database().run(
        u"INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES "
        u"('A','07:00','19:00'),('B','06:00','14:00'),('C','14:00','22:00');"
        "INSERT INTO z9shie (Id_Shift,DateMach,Include) VALUES ('B','00000000M1',0),('C','00000000M1',0)"_s);
    EXPECT_EQ(askedAt(u"063000"_s), u"1"_s);
    // A has begun a minute ago: a new request takes the place of the one of 6:30, so the count
    // stays at 1.
    EXPECT_EQ(askedAt(u"070100"_s), u"1"_s);
    // At 14:00 a shift changes that M1 does not have. The request of 7:01 has to stay as it is,
    // which the time read next shows.
    EXPECT_EQ(askedAt(u"140100"_s), u"1"_s);
    EXPECT_EQ(database().run(u"SELECT DateTime FROM z9spca WHERE Done=0"_s).trimmed(), u"20240506070100"_s);
    LiveRows().derive(Mach::LoadWithStates());
    EXPECT_NE(database().run(u"SELECT SPC0_Col FROM z9macs"_s).trimmed(), u"0"_s) << "the operator sees it";
}

TEST_F(DueMeasuresTest, EachLotIsMeasured) {
    produce(u"080000"_s, u"A"_s);
    EXPECT_EQ(askedAt(u"080100"_s), u"1"_s);
    // The sample belongs to the second record of lot A and settles the request that the first one
    // raised, for both are of the same lot.
    produce(u"090000"_s, u"A"_s);
    measure(u"090500"_s, u"090000"_s);
    EXPECT_EQ(askedAt(u"090600"_s), u"0"_s);
    produce(u"093000"_s, u"B"_s);
    EXPECT_EQ(askedAt(u"093100"_s), u"1"_s) << "the sample was the former one's";
    // Taken at 9:40, when lot B was running, but from the piece of 9:00, which is of lot A. The
    // record counts, not the time of the sample.
    measure(u"094000"_s, u"090000"_s);
    EXPECT_EQ(askedAt(u"094100"_s), u"1"_s) << "so was this, although it came later";
    measure(u"094500"_s, u"093000"_s);
    EXPECT_EQ(askedAt(u"094600"_s), u"0"_s);
}

// It would stay open until that day, whatever is taken meanwhile.
TEST_F(DueMeasuresTest, WhatAWrongClockHasAskedForIsForgotten) {
    produce(u"080000"_s, u"A"_s);
    askedAt(u"080100"_s);
    // The open request now lies a year ahead. Were it kept beside a new one, the next count would
    // be 2; were it kept alone, the sample of 8:05 would not close it.
    database().run(u"UPDATE z9spca SET DateTime='20250506080100'"_s);
    EXPECT_EQ(askedAt(u"080200"_s), u"1"_s) << "a sample is due all the same";
    measure(u"080500"_s, u"080000"_s);
    EXPECT_EQ(askedAt(u"080600"_s), u"0"_s);
}

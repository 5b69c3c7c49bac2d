// What measured values tell: tendencies, and whether a lot may go. Each series has its verdict at the edge.
#include "core/system/ProgramState.h"
#include "data/quality/Meas.h"
#include "data/quality/MeasSet.h"
#include "data/quality/Sour.h"
#include "data/quality/Spca.h"
#include "data/quality/Spcd.h"
#include "data/quality/Spci.h"
#include "data/quality/modSPCCommon.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;
using namespace modSPCCommon;

TEST(SpcRulesTest, RunsHaveSixSteps) {
    // Without a centre seven values must rise or fall without a pause, which is six steps; two
    // equal neighbours end the run. With a centre six values in a row on one side are enough,
    // counted from the beginning of the list. A value on the line belongs to neither side: it may
    // stand before the run but not within it.
    const struct {
        QList<float> averages;
        std::optional<float> centre;
        modSPCCommon::Run run;
    } cases[] = {
        {{1, 2, 3, 4, 5, 6, 7}, {}, UpOrAbove},
        {{7, 6, 5, 4, 3, 2, 1}, {}, DownOrBelow},
        {{1, 2, 3, 4, 5, 6}, {}, NoRun},
        {{1, 2, 3, 3, 4, 5, 6}, {}, NoRun},
        {{1, 2, 3, 4, 5, 6, 5}, {}, NoRun},
        {{1, 2, 3, 4, 5, 6, 6, 7}, {}, NoRun}, // the eighth doesn't count
        {{11, 11, 11, 11, 11, 11, 9}, 10, UpOrAbove},
        {{9, 11, 11, 11, 11, 11, 11}, 10, NoRun}, // the one that ends a run begins no other
        {{10, 11, 11, 11, 11, 11, 11}, 10, UpOrAbove},
        {{11, 11, 11, 11, 11, 10, 11}, 10, NoRun},
        {{9, 9, 9, 9, 9, 9, 11}, 10, DownOrBelow},
        {QList<float>(7, 0.2F), (0.3F + 0.1F) / 2, NoRun}, // on the line
    };
    // The message reads averages[5], so a case needs at least six values.
    for (const auto &[averages, centre, run] : cases)
        EXPECT_EQ(SPCRunTest(averages, centre), run) << averages[0] << averages[5] << averages.last();
}

TEST(SpcRulesTest, LotsAreSampledBySize) {
    // The pairs stand at the edges of the steps. A lot of 99 is measured whole, 100 to 500 pieces
    // need 30, 501 to 3200 need 50, and 3201 need 80.
    for (const auto &[lot, size] :
         {std::pair(99, 99), {100, 30}, {500, 30}, {501, 50}, {3200, 50}, {3201, 80}})
        EXPECT_EQ(SPCSampleSize(lot), size) << lot;

    // Builds a sample with the given number of values above the limit of 10. The rest are exactly
    // 10, which is still inside.
    const auto judge = [](int sampleSize, int outside) {
        return SPCSamplingVerdict(10, 0, sampleSize,
                                  QList<float>(sampleSize - outside, 10) + QList<float>(outside, 11))
            .verdict;
    };
    // Accepted is the highest number outside that passes, rejected the lowest that fails. With 30
    // values 1 passes, 2 leaves it open and 3 fails. The plans for 60, 100 and 160, twice the
    // basic sizes, leave no gap, so a second sample always decides.
    const struct {
        int sampleSize, accepted, rejected;
    } plans[] = {{30, 1, 3}, {50, 2, 5}, {60, 4, 5}, {80, 3, 7}, {100, 6, 7}, {160, 8, 9}, {99, 1, 3}};
    for (const auto &[size, accepted, rejected] : plans) {
        EXPECT_EQ(judge(size, accepted), Accepted) << size;
        EXPECT_EQ(judge(size, accepted + 1), accepted + 1 == rejected ? Rejected : Undecided) << size;
        EXPECT_EQ(judge(size, rejected - 1), accepted + 1 == rejected ? Accepted : Undecided) << size;
        EXPECT_EQ(judge(size, rejected), Rejected) << size;
    }
    // Values equal to a limit are inside, also for limits that a float can't hold exactly; only
    // 0.401 and 0.099 count.
    const Judgement both = SPCSamplingVerdict(0.4F, 0.1F, 30, {0.4F, 0.1F, 0.401F, 0.099F});
    EXPECT_EQ(both.outside, 2);
}

TEST(SpcRulesTest, EqualValuesAreTheirAverage) {
    // Adding seven equal floats and dividing by seven can miss the value in its last digit.
    // EXPECT_EQ allows no such difference, which would make a step between equal averages.
    for (const float value : {24.06F, 0.0004F, 0.1F})
        EXPECT_EQ(averageOf(QList<float>(7, value).constData(), 7), value);
}

// Sets the quantity produced for a lot against the samples taken for it. A lot is the value of the
// field LOT in the production records of a machine. Messages, alerts and questions are collected,
// so a test can tell what a check has caused.
class LotsTest : public DatabaseTest {
protected:
    LotsTest() {
        useTexts();
        clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(12, 0), Qt::UTC));
        program().device.CurrentDeviceId = u"T1"_s;
        // The hook is static and keeps a pointer to this fixture, so the destructor has to empty
        // it.
        Spcd::askWhy = [this](const QString &machine, const QString &subject, const QString &prompt,
                              int level, const QString &link) {
            m_questions << QStringList{machine, subject, prompt, QString::number(level), link}.join(u'|');
        };
        // Two fields for P1, so the value of LOT must be told from that of COL in each record.
        database().run(
            u"INSERT INTO z9prod (Id) VALUES ('P1'),('P2');"
            "INSERT INTO z9prof (Id,Id2,Var,FClass) VALUES ('F','P1','LOT',4),('C','P1','COL',0)"_s);
        addVersion(u"20240101000000"_s, 1);
    }
    ~LotsTest() override {
        Spcd::askWhy = {};
        clockwork::unfreeze();
    }

    // Tolerance 0 to 10 and control limits 2 to 8, which puts the centre line at 5. With no
    // validations the version doesn't ask for lots to be checked.
    static void addVersion(const QString &stamp, int size, const QString &measure = u"D1"_s,
                           int validations = 1) {
        database().run(
            u"INSERT INTO z9meas (Id,`Desc`,SizeSb,LL,UL,LCL,UCL,Id_Mach,Validations,FieldVar) VALUES "
            "('P1-G1-%1-%2','Width',%3,0,10,2,8,'M1',%4,'LOT')"_s.arg(measure, stamp)
                .arg(size)
                .arg(validations));
    }
    static QString stampOf(const QString &time) { return u"20240506"_s + time; }
    static void produce(const QString &time, double quantity, const QString &lot,
                        const QString &machine = u"M1"_s) {
        // Machine and time make the id, so a machine can have just one record for each time in a
        // test.
        const QString id = machine + time;
        database().run(
            u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('%1','%2','P1',%3);"
            "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('L%1','%1','F','%4'),('C%1','%1','C','red')"_s
                .arg(id, machine + stampOf(time))
                .arg(quantity)
                .arg(lot));
    }
    // Each value gets a SubGroup of its own. The number is padded to six digits, so ids sort as
    // text in the order in which they were written.
    static void measure(const QString &time, const QList<double> &values, const QString &code = u"D1"_s) {
        static int number = 0;
        for (const double value : values)
            database().run(
                u"INSERT INTO z9spcd (Id,Id2,SubGroup,Value) VALUES ('%1','M1-P1-G1-%2-%3','%1',%4)"_s
                    .arg(++number, 6, 10, QChar(u'0'))
                    .arg(code, stampOf(time))
                    .arg(value));
    }
    // The lot given here is the one that the machine works on at this time. If the records show
    // another one, that one is finished.
    static Meas::MissingSamples check(const QString &time, const QString &lot, const QString &code = u"D1"_s,
                                      bool withTendency = false) {
        return Meas::SPCCheckAlerts_RD({.machine = u"M1"_s,
                                        .product = u"P1"_s,
                                        .program = u"G1"_s,
                                        .measure = code,
                                        .currentLot = lot,
                                        .stamp = stampOf(time),
                                        .withTendency = withTendency});
    }
    // Type, measure, parameters and Viewed of each alert, in the order of their ids. Viewed is 0
    // while an alert is open.
    static QString alerts() {
        QStringList texts;
        for (const Spca &alert : record::load<Spca>({.table = u"SPCa"_s, .orderBy = u"Id"_s}))
            texts << u"%1 %2 %3 %4"_s.arg(alert.Type).arg(alert.Id_Meas, alert.Params).arg(alert.Viewed);
        return texts.join(u'|');
    }

    QStringList m_questions;
    ShownMessages m_shown;
};

TEST_F(LotsTest, ARunningLotLacksSamplesUntilTheyAreTaken) {
    produce(u"080000"_s, 120, u"L-7,a"_s);
    produce(u"083000"_s, 5000, u"other"_s, u"M2"_s); // another machine's lot says nothing
    measure(u"080000"_s, QList<double>(20, 5));
    const Meas::MissingSamples missing = check(u"080000"_s, u"L-7,a"_s);
    // 120 pieces need 30 samples, and 20 are there.
    EXPECT_EQ(missing.count, 10);
    EXPECT_EQ(missing.lot, u"L-7,a"_s);
    // The parameters are the missing number, a comma and the lot. The lot may contain commas
    // itself, so only the first one separates.
    EXPECT_EQ(alerts(), u"8 D1 10,L-7,a 0"_s);
    const QString id = record::load<Spca>({.table = u"SPCa"_s}).value(0).Id;
    measure(u"080000"_s, {5});
    check(u"090000"_s, u"L-7,a"_s); // later
    // The open alert is changed from 10 to 9; no second one is added.
    EXPECT_EQ(alerts(), u"8 D1 9,L-7,a 0"_s);
    measure(u"080000"_s, QList<double>(9, 5));
    EXPECT_EQ(check(u"080000"_s, u"L-7,a"_s).count, 0);
    // With 30 samples the alert is closed but keeps the last number that was missing.
    EXPECT_EQ(alerts(), u"8 D1 9,L-7,a 1"_s);
    EXPECT_EQ(record::load<Spca>({.table = u"SPCa"_s}).value(0).Id, id) << "the same alert";
    EXPECT_TRUE(m_shown.texts.isEmpty());
}

// Its samples stand at the stamp of its newest record, where the run of the next lot ends.
TEST_F(LotsTest, AFinishedLotIsToldOnceForEachMeasure) {
    addVersion(u"20240101000000"_s, 1, u"D2"_s);
    // Fewer than 100 pieces are measured whole, so A lacks 47 samples of D1 after three, and all
    // 50 of D2.
    produce(u"080000"_s, 50, u"A"_s);
    measure(u"080000"_s, {5, 5, 5});
    // B is running while the newest record is of A, so A is finished and its lack is shown as a
    // message.
    check(u"080000"_s, u"B"_s);
    check(u"080000"_s, u"B"_s, u"D2"_s);
    EXPECT_EQ(m_shown.texts.size(), 2);
    EXPECT_EQ(alerts(), u"8 D1 47,A 0|8 D2 50,A 0"_s);
    produce(u"090000"_s, 2, u"B"_s);
    EXPECT_EQ(check(u"090000"_s, u"B"_s).count, 2) << "no sample of lot A counts for B";
}

// What it lacks stands in one alert, and none remains when it lacks nothing any more.
TEST_F(LotsTest, AFinishedLotHasOneOpenAlert) {
    const QString time = u"080000"_s, lot = u"A#1"_s; // some come from other systems
    produce(time, 5, lot);
    measure(time, {5, 5});
    // A is still running and lacks three of five, which opens the alert that the next check
    // changes to two.
    check(time, lot);
    measure(time, {5});
    check(time, u"B"_s);
    // The # of the lot is written as a blank in the alert.
    EXPECT_EQ(alerts(), u"8 D1 2,A 1 0"_s);
    // Somebody has put the alert away although two samples are still missing, so the next check
    // opens another instead of changing the closed one.
    database().run(u"UPDATE z9spca SET Viewed=1"_s);
    check(time, u"B"_s);
    EXPECT_EQ(alerts(), u"8 D1 2,A 1 1|8 D1 2,A 1 0"_s);
    measure(time, {5, 5});
    check(time, u"B"_s);
    // Nothing is missing now: the second alert is closed as well, and no third is made.
    EXPECT_EQ(alerts(), u"8 D1 2,A 1 1|8 D1 2,A 1 1"_s);
}

// The machine goes on with another product, whose lots are checked.
TEST_F(LotsTest, ALotOfAProductWithoutTheMeasureLacksNothing) {
    produce(u"080000"_s, 5, u"A"_s);
    // Checks for P2 with a lot that is also called A, so the name alone can't tell it from the lot
    // of P1 before.
    const auto checkBeforeP2 = [] {
        return Meas::SPCCheckAlerts_RD({.machine = u"M1"_s,
                                        .product = u"P2"_s,
                                        .program = u"G1"_s,
                                        .measure = u"D1"_s,
                                        .currentLot = u"A"_s,
                                        .stamp = stampOf(u"090000"_s)})
            .count;
    };
    // Moves the measure from P1 to P2. It is the product of the finished lot that has to have the
    // measure, not the one that comes next.
    database().run(u"UPDATE z9meas SET Id=REPLACE(Id,'P1-','P2-')"_s);
    EXPECT_EQ(checkBeforeP2(), 0);
    EXPECT_TRUE(m_shown.texts.isEmpty());
    addVersion(u"20240101000000"_s, 1);
    // P1 has the measure again, so all five pieces of its lot lack a sample.
    EXPECT_EQ(checkBeforeP2(), 5);
}

TEST_F(LotsTest, SamplesHaveTheSizeThatTheyWereTakenWith) {
    produce(u"070000"_s, 1, u"before"_s);
    addVersion(stampOf(u"073000"_s), 2);
    produce(u"080000"_s, 3, u"A"_s);
    measure(u"080000"_s, {5, 5, 5, 5});
    // Three pieces need three samples of two values since 07:30, and four values make two. By the
    // older size of one nothing would be missing.
    EXPECT_EQ(check(u"080000"_s, u"A"_s).count, 1);
}

TEST_F(LotsTest, BadLotsAreRejectedAfterASecondSample) {
    produce(u"070000"_s, 0.4, u"tiny"_s); // needs no sample
    measure(u"070000"_s, QList<double>(4, 11));
    check(u"070000"_s, u"tiny"_s);
    EXPECT_TRUE(m_shown.texts.isEmpty());
    produce(u"080000"_s, 1000, u"A"_s);
    // 1000 pieces need 50 values. Three outside lie between the 2 that pass and the 5 that fail,
    // so another 50 are asked for.
    measure(u"080000"_s, QList<double>(47, 5) + QList<double>(3, 10.5));
    EXPECT_EQ(check(u"080000"_s, u"A"_s).count, 50) << "undecided";
    EXPECT_TRUE(m_shown.texts.isEmpty());
    // The values of 10 are on the limit and fine; four lie below 0. Together 7 of 100 are outside,
    // the number at which the doubled sample is rejected.
    measure(u"080000"_s, QList<double>(46, 10) + QList<double>(4, -0.1));
    EXPECT_EQ(check(u"080000"_s, u"A"_s).count, 0);
    EXPECT_EQ(m_shown.texts.size(), 1);
    EXPECT_TRUE(m_shown.texts.value(0).contains(u'7'));
    // A rejected lot has an alert of type 7, which names just the lot.
    EXPECT_TRUE(alerts().contains(u"7 D1 A 0"_s)) << alerts().toStdString();
}

TEST_F(LotsTest, TheVersionOfTheMomentChecksLots) {
    const auto measureAt = [](const QString &stamp) {
        const auto found = Meas::GetValidation_RD(u"P1"_s, u"M1"_s, u"LOT"_s, stamp);
        return found ? found->Id_Prog() + found->Id_Meas() : QString();
    };
    EXPECT_EQ(measureAt(u"20231231000000"_s), QString());
    EXPECT_EQ(measureAt(u"20240201000000"_s), u"G1D1"_s);
    // From March on the newest version wants no validation. It decides alone: the search must not
    // fall back to the older version that does.
    addVersion(u"20240301000000"_s, 1, u"D1"_s, 0);
    EXPECT_EQ(measureAt(u"20240201000000"_s), u"G1D1"_s);
    EXPECT_EQ(measureAt(u"20240401000000"_s), QString()) << "nobody wants it any more";
    // The version is for M1, so another machine finds none.
    EXPECT_FALSE(Meas::GetValidation_RD(u"P1"_s, u"M2"_s, u"LOT"_s, u"20240201000000"_s));
}

TEST_F(LotsTest, FieldValuesComeWithTheirNewestRecord) {
    // A comes twice and 13:00 lies after the frozen noon. Each value is expected once, with its
    // latest stamp and the newest first.
    for (const auto &[time, lot] : {std::pair(u"080000"_s, u"C"_s),
                                    {u"090000"_s, u"A"_s},
                                    {u"100000"_s, u"B"_s},
                                    {u"110000"_s, u"A"_s},
                                    {u"130000"_s, u"later"_s}})
        produce(time, 1, lot);
    QString shown;
    for (const Meas::FieldValue &one : Meas::GetFieldValues(u"LOT"_s, u"P1"_s, u"M1"_s))
        shown += one.value + one.stamp.mid(8, 2) + u' ';
    EXPECT_EQ(shown, u"A11 B10 C08 "_s);
}

TEST_F(LotsTest, ATendencyNeedsAReason) {
    const QString key = u"M1-P1-G1-D1"_s;
    // Forgets earlier questions first, so the result shows only what this call asks.
    const auto ask = [&](const QList<float> &averages) {
        m_questions.clear();
        Spcd::CheckTendency(key, stampOf(u"080000"_s), {}, averages);
        return m_questions.join(u' ');
    };
    EXPECT_EQ(ask({1, 2, 3, 4, 5, 6}), QString());
    database().run(u"INSERT INTO z9spcd (Id,Id2) VALUES ('1','%1-%2'),('2','%1-%3'),('3','%1-%4')"_s.arg(
        key, stampOf(u"070000"_s), stampOf(u"080000"_s), stampOf(u"090000"_s)));
    // The list begins with the newest average, so 1 to 7 means falling. The link ends with 2, the
    // id of the row at 08:00, and not with that of the newest row.
    EXPECT_EQ(ask({1, 2, 3, 4, 5, 6, 7}), u"M1|M1-P1-G1-D1|D1-Width: values keep falling|10|SPCD2"_s);
    // The values go up and down, so there is no trend, but all lie above the centre line of 5.
    EXPECT_TRUE(ask({6, 7, 6, 7, 6, 7, 6}).contains(u"above the centre line"_s));
    // The 5 in the middle lies on the line and ends the run.
    EXPECT_EQ(ask({5, 7, 6, 7, 5, 7, 6}), QString());
    // IgnCheck silences the same values that asked for a reason above.
    database().run(u"UPDATE z9meas SET IgnCheck=1"_s);
    EXPECT_EQ(ask({6, 7, 6, 7, 6, 7, 6}), QString());
    database().run(u"UPDATE z9meas SET IgnCheck=0,LCL=0,UCL=0"_s);
    EXPECT_EQ(ask({6, 7, 6, 7, 6, 7, 6}), QString()) << "no limits, no centre line";
}

TEST_F(LotsTest, ValuesOfAPeriodAreListedWithTheirIssues) {
    // The codes form a tree by their order and level: WEAR belongs to the last code of level 1
    // before it, TOOL, and NEW to WEAR. MAT begins a branch of its own, with nothing below it.
    database().run(u"INSERT INTO z9spci (Id,`Order`,Level,Desc_en,iType) VALUES ('WEAR',2,2,'Tool worn',0),"
                   "('TOOL',1,1,'Tools',1),('NEW',3,3,'deeper',0),('MAT',4,1,'Material',0)"_s);
    measure(u"080000"_s, {1});
    measure(u"090000"_s, {2}, u"D2"_s);
    measure(u"100000"_s, {3});
    measure(u"110000"_s, {4}, u"D2"_s);
    database().run(u"UPDATE z9spcd SET Id_Issue='WEAR' WHERE Value=3"_s);
    const auto shown = [](const QString &beginning) {
        QString text;
        // Part 3 of the key is the measure and part 4 the stamp, of which the hour is shown. The
        // period includes 09:00 but not 11:00.
        for (const Spcd::Row &row : Spcd::GetData(beginning, stampOf(u"090000"_s), stampOf(u"110000"_s)))
            text += row.part(3) + u' ' + row.part(4).mid(8, 2) + row.issue + u'|';
        return text;
    };
    EXPECT_EQ(shown(u"M1-P1"_s), u"D1 10WEAR-Tool worn|D2 09|"_s);
    EXPECT_EQ(shown(u"M1-P1-G1-D2"_s), u"D2 09|"_s);
    // Ids are separated by semicolons, and only those that begin with SPCD- are looked up; the x
    // is passed over.
    EXPECT_EQ(Spcd::LoadDataById2s(u"SPCD-M1-P1-G1-D1-20240506100000;x"_s).size(), 1);
    EXPECT_EQ(Spcd::LoadDataById2s(u"M1-P1-G1-D1-20240506100000"_s).size(), 0);

    const auto texts = [](const QString &parent, int level) {
        QStringList names;
        for (const Spci &code : Spci::nueva(parent, level))
            names << code.choiceText(u"en"_s);
        return names.join(u'|');
    };
    // A title is shown without its code, as it is a heading for others.
    EXPECT_EQ(texts({}, 1), u"Tools|Material (MAT)"_s);
    EXPECT_EQ(texts(u"TOOL"_s, 2), u"Tool worn (WEAR)"_s);
    EXPECT_EQ(texts(u"MAT"_s, 2), QString());
    EXPECT_EQ(texts(u"gone"_s, 2), QString());
    EXPECT_EQ(Spci::GetType(u"TOOL"_s), Spci::Title);
    EXPECT_EQ(Spci::GetType(u"gone"_s), Spci::NoType);
}

TEST_F(LotsTest, OnlyProductionBringsTheNextSampleNearer) {
    // IDL has no row in z9tius and isn't production. Row 3 is still going on: it has no end and 0
    // seconds.
    database().run(
        u"INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0);"
        "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime,Secs) VALUES "
        "('1','M120240506060000','PRO','20240506090000',10800),"
        "('2','M120240506090000','IDL','20240506100000',3600),('3','M120240506100000','PRO','',0)"_s);
    const auto produced = [](int every) {
        return Spcd::GetProduction(u"M1-P1-G1-D1-"_s, stampOf(u"120000"_s), u"M1"_s, every);
    };
    EXPECT_EQ(produced(300), 0) << "no sample yet";
    measure(u"080000"_s, {1});
    measure(u"110000"_s, {2}, u"D2"_s);
    // From the sample at 08:00 on, 60 minutes until 09:00 and 120 from 10:00 to 12:00. The sample
    // of D2 at 11:00 doesn't begin the count anew.
    EXPECT_EQ(produced(300), 180);
    // For a shorter pace the search may stop early, so only a lower bound is certain; the stretch
    // since 10:00 gives 120 by itself.
    EXPECT_GT(produced(60), 72) << "and more isn't looked at";

    QString program, code;
    // Looks for the last sample up to the given time and puts its program and measure into the two
    // texts.
    const auto present = [&](const QString &time, const QString &product) {
        return Spcd::MachineActPrgMea(u"M1"_s, stampOf(time), product, program, code);
    };
    EXPECT_TRUE(present(u"100000"_s, u"P1"_s));
    EXPECT_EQ(program + code, u"G1D1"_s);
    EXPECT_TRUE(present(u"110000"_s, u"P1"_s));
    EXPECT_EQ(program + code, u"G1D2"_s);
    // At 07:00 nothing has been measured yet, and P is only the beginning of P1.
    EXPECT_FALSE(present(u"070000"_s, u"P1"_s) || present(u"110000"_s, u"P"_s));

    database().run(u"INSERT INTO z9sour (Id,Res) VALUES ('CALIP',0.0004)"_s);
    EXPECT_EQ(Sour::GetResolution(u"CALIP"_s), 0.0004F);
    EXPECT_EQ(Sour::GetResolution(u"gone"_s), 0);
}

TEST_F(LotsTest, PendingMeasuresAreTakenOneAfterTheOther) {
    // D2 is written first but has the later time, so the order of the alerts must come from
    // DateTime and not from their creation.
    for (const QString &measure : {u"D2"_s, u"D1"_s})
        Spca::CreateAlert({.DateTime = measure == u"D1" ? stampOf(u"070000"_s) : stampOf(u"080000"_s),
                           .Type = 1,
                           .Id_Proc = u"M1"_s,
                           .Id_Prod = u"P1"_s,
                           .Id_Meas = measure});
    // An open alert for the same machine, product and measure exists, so no second one is made.
    EXPECT_FALSE(Spca::CreateAlert({.Type = 1, .Id_Proc = u"M1"_s, .Id_Prod = u"P1"_s, .Id_Meas = u"D1"_s}));
    // From 07:30 on only D2 is left. The empty text in the next call sets no such start, and D1
    // comes first.
    EXPECT_EQ(Spca::MeasuresNotDone(u"M1"_s, stampOf(u"073000"_s), u"P1"_s).value(0).Id_Meas, u"D2"_s);
    const Spca first = Spca::MeasuresNotDone(u"M1"_s, {}, u"P1"_s).value(0);
    EXPECT_EQ(first.Id_Meas, u"D1"_s);
    // Marking the first as done takes it off the list, and D2 moves up.
    EXPECT_TRUE(Spca::MeasureDone(first.Id));
    EXPECT_EQ(Spca::MeasuresNotDone(u"M1"_s, {}, u"P1"_s).value(0).Id_Meas, u"D2"_s);
}

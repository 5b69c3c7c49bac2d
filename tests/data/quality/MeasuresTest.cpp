// What charts are made of: samples put together from their values, the version of a measure, and why nothing
// was measured for a while.
#include "core/system/ProgramState.h"
#include "data/quality/MeasSet.h"
#include "data/quality/MeasureSeries.h"
#include "data/quality/modSPCCommon.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// Each test writes versions of a measure and single values, and reads them back as the series of a
// chart. The clock stands at noon, which is also the end of the period that is read.
class MeasuresTest : public DatabaseTest {
protected:
    MeasuresTest() {
        clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(12, 0), Qt::UTC));
        database().run(u"INSERT INTO z9sour (Id,Id_Unit) VALUES ('G','mm')"_s);
    }
    ~MeasuresTest() override { clockwork::unfreeze(); }

    // A version holds from the stamp at the end of its id. The size is the number of values in a
    // sample, and every is the pace in minutes.
    static void addVersion(const QString &stamp, int size, int every = 0) {
        database().run(u"INSERT INTO z9meas (Id,SizeSb,Every,Id_Sour,LCL,UCL) VALUES "
                       "('P1-G1-D1-%1',%2,%3,'G',1,9)"_s.arg(stamp)
                           .arg(size)
                           .arg(every));
    }
    static void add(const QString &sample, const QString &time, const QList<double> &values,
                    const QString &key = u"M1-P1-G1-D1"_s, const QString &issue = {}) {
        // Keeps counting over all calls, so no Id comes twice. The values of one call share their
        // SubGroup and so form one sample.
        static int number = 0;
        for (const double value : values)
            database().run(
                u"INSERT INTO z9spcd (Id,Id2,SubGroup,Value,Id_Issue) VALUES ('%1','%2-%3','%4',%5,'%6')"_s
                    .arg(++number)
                    .arg(key, u"20240506"_s + time, sample)
                    .arg(value)
                    .arg(issue));
    }
    // An empty start sets no lower end; most limits the samples, not the values.
    static MeasureSeries series(int most = 20, const QString &from = {}) {
        MeasureSeries read{.machine = u"M1"_s, .product = u"P1"_s, .program = u"G1"_s, .code = u"D1"_s};
        read.load(from, u"20240506120000"_s, most);
        return read;
    }
    // Each sample as average~range, with the newest first.
    static QString shown(const MeasureSeries &series) {
        QStringList texts;
        for (const Spcd::Sample &sample : series.samples)
            texts << QString::number(sample.average) + u'~' + QString::number(sample.range);
        return texts.join(u' ');
    }
};

TEST_F(MeasuresTest, SamplesAreTheirAverageAndRange) {
    addVersion(u"20240101000000"_s, 2);
    EXPECT_EQ(shown(series()), QString());
    add(u"a"_s, u"080000"_s, {1, 3});
    EXPECT_EQ(shown(series()), u"2~2"_s) << "the first sample of all";
    add(u"b"_s, u"090000"_s, {4, 4}, u"M1-P1-G1-D1"_s, u"WEAR"_s);
    add(u"c"_s, u"100000"_s, {5, 8});
    add(u"d"_s, u"110000"_s, {7});                         // still being taken
    add(u"x"_s, u"100000"_s, {50, 50}, u"M1-P1-G1-D10"_s); // another measure
    add(u"y"_s, u"130000"_s, {60, 60});                    // after the period
    const MeasureSeries all = series();
    // For c, 5 and 8 give 6.5 and a range of 3. The unfinished d is shown with the one value it
    // has, while D10, which only begins like D1, stays out.
    EXPECT_EQ(shown(all), u"7~0 6.5~3 4~0 2~2"_s);
    EXPECT_EQ(all.unit, u"mm"_s);
    // Counted from the newest, so 2 is sample b with its issue.
    EXPECT_TRUE(all.samples[2].hasIssue && !all.samples[1].hasIssue);
    EXPECT_EQ(all.samples[1].id2, u"M1-P1-G1-D1-20240506100000"_s);
    EXPECT_EQ(shown(series(2)), u"7~0 6.5~3"_s);
    // The start belongs to the period: b, taken at 09:00, is in.
    EXPECT_EQ(shown(series(20, u"20240506090000"_s)), u"7~0 6.5~3 4~0"_s);
}

TEST_F(MeasuresTest, SingleValuesRangeToTheOneBefore) {
    addVersion(u"20240101000000"_s, 1);
    for (const auto &[time, value] : {std::pair("080000", 5), {"090000", 2}, {"100000", 9}})
        add(QString::fromLatin1(time), QString::fromLatin1(time), {double(value)});
    // One value has no range of its own, so the distance to the value before is taken: 9 and 2
    // give 7, 2 and 5 give 3, and the first has 0.
    EXPECT_EQ(shown(series()), u"9~7 2~3 5~0"_s);
    // The older of the two still has 3, so the value before the limit has to be read too.
    EXPECT_EQ(shown(series(2)), u"9~7 2~3"_s);
}

TEST_F(MeasuresTest, SamplesThatWereLargerOnceAreReadWhole) {
    addVersion(u"20240101000000"_s, 1);
    add(u"a"_s, u"080000"_s, {1, 1, 1, 1, 1, 1, 1});
    add(u"b"_s, u"090000"_s, {2, 2, 2, 2, 2, 2, 9});
    // The version says one value, but all seven belong to the sample: 21 / 7 is 3 and 9 - 2 is 7.
    // A limit that counted rows would cut it.
    EXPECT_EQ(shown(series(1)), u"3~7"_s) << "and have their own range";
}

TEST_F(MeasuresTest, SamplesThatWereSmallerOnceCount) {
    addVersion(u"20240101000000"_s, 5);
    add(u"a"_s, u"080000"_s, {1, 3});
    add(u"b"_s, u"090000"_s, {5}); // took some seconds
    // The same SubGroup makes it one sample with the value before, despite the later stamp.
    add(u"b"_s, u"090002"_s, {7});
    EXPECT_EQ(shown(series()), u"6~2 2~2"_s);
    EXPECT_EQ(shown(series(20, u"20240506080000"_s)), u"6~2 2~2"_s);
    // The start falls between the two values of b. Half a sample would give a wrong average, so
    // none is shown.
    EXPECT_EQ(shown(series(20, u"20240506090001"_s)), QString()) << "it began before";
}

TEST_F(MeasuresTest, TheVersionOfTheMomentCounts) {
    addVersion(u"20240101000000"_s, 3);
    addVersion(u"20240301000000"_s, 5);
    Meas found;
    const auto sizeAt = [&](const QString &stamp) {
        return MeasSet::LoadById(u"P1"_s, u"G1"_s, u"D1"_s, stamp, found) ? found.SizeSb : 0;
    };
    // 0 stands for no version: the first one begins the next day.
    EXPECT_EQ(sizeAt(u"20231231235959"_s), 0);
    EXPECT_EQ(sizeAt(u"20240229120000"_s), 3);
    // A version holds from its very stamp on.
    EXPECT_EQ(sizeAt(u"20240301000000"_s), 5);
    EXPECT_FALSE(MeasSet::LoadById(u"P1"_s, u"G1"_s, u"D"_s, u"20240501000000"_s, found));

    addVersion(u"20240506083000"_s, 4);
    addVersion(u"20240507000000"_s, 2); // after the period
    add(u"a"_s, u"080000"_s, {5});
    add(u"b"_s, u"090000"_s, {5});
    const MeasureSeries chart = series();
    // The measure of the series is the version at the end of the period, while each sample keeps
    // the one of its own time: 08:00 lies before the change at 08:30 and still has 5.
    EXPECT_EQ(chart.measure.SizeSb, 4);
    EXPECT_EQ(chart.versionOf(chart.samples.value(0)).SizeSb, 4);
    EXPECT_EQ(chart.versionOf(chart.samples.value(1)).SizeSb, 5);
    // Ids end with a stamp and compare as text, so this removes both versions of May and leaves
    // those with sizes 3 and 5.
    database().run(u"DELETE FROM z9meas WHERE Id>='P1-G1-D1-202405'"_s);
    database().run(u"UPDATE z9meas SET `Desc`=IF(SizeSb=5,'Width','Old name')"_s);
    database().run(
        u"UPDATE z9meas SET Id=REPLACE(Id,'D1','d1') WHERE SizeSb=3"_s); // the same for the database
    // Both versions make one entry, with the description and spelling of the newer one.
    EXPECT_EQ(MeasSet::LoadByProductAndProcess(u"P1"_s, {}), QStringList(u"G1-D1-Width"_s));
}

TEST_F(MeasuresTest, LateSamplesHaveTheReasonThatSomebodyGave) {
    addVersion(u"20240101000000"_s, 1, 60);
    for (const char *time : {"070000", "080000", "100000", "113000"})
        add(QString::fromLatin1(time), QString::fromLatin1(time), {5});
    database().run(u"INSERT INTO z9regi (Id,Id_Mach,Level,DateTime,Subject) VALUES "
                   "('1','M1',9,'20240506073000','M1-P1-G1-D1: not late'),"
                   "('2','M1',9,'20240506090000','M1-P1-G1-D1: no gauge'),"
                   "('3','M1',9,'20240506103000','M1-P1-G1-D2: other measure'),"
                   "('5','M1',9,'20240506083000','M1-P1-G1-D10: other measure'),"
                   "('4','M1',9,'20240506114000','M1-P1-G1-D1: not late yet')"_s);
    // One entry for the time after each sample, newest first. After 08:00 two hours passed, and
    // record 2 tells why. From 10:00 to 11:30 was late too, but record 3 is about D2. An hour
    // exactly, from 07:00, isn't late, so record 1 is left out.
    EXPECT_EQ(series().gapReasons.join(u'|'), u"||2|"_s);
    // Now 61 minutes have passed since 11:30, one more than allowed, so record 4 becomes the
    // reason for the gap that is still open.
    clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(12, 31), Qt::UTC));
    EXPECT_EQ(series().gapReasons.join(u'|'), u"4||2|"_s);
}

// 1 for yes, or no crack: another value is wrong, though the limits are equal.
TEST(MeasureLimitsTest, MayAllowJustOneValue) {
    // Equal limits count only if the tolerance is equal as well: 9 isn't marked with control
    // limits of 10 and 10 inside 8 to 12. If all six are 0 there are no limits, but an alarm limit
    // of 9 makes the zeros count, and 3 is marked.
    const struct {
        std::array<float, 6> limits; // tolerance around control, and alarm
        float value;
        bool isMarked;
    } cases[] = {{{1, 1, 1, 1, 1, 1}, 0, true},  {{1, 1, 1, 1, 1, 1}, 1, false},
                 {{0, 0, 0, 0, 0, 9}, 3, true},  {{0, 0, 0, 0, 0, 9}, 0, false},
                 {{0, 0, 0, 0, 0, 0}, 3, false}, {{8, 10, 10, 12, 0, 0}, 9, false}};
    for (const auto &one : cases) {
        const auto &[ll, lcl, ucl, ul, lal, ual] = one.limits;
        const Meas measure{.UL = ul, .LL = ll, .UCL = ucl, .LCL = lcl, .UAL = ual, .LAL = lal};
        EXPECT_EQ(measure.isOutOfControl(one.value), one.isMarked) << ll << ' ' << ual << ": " << one.value;
        EXPECT_FALSE(measure.isImpossible(one.value)) << "it could not be entered";
    }
}

TEST(ControlChartFactorsTest, FollowTheSizeOfTheSample) {
    // Sizes outside the table take a row at its end: 1 is treated as 2, and 99 as 25. A size of 0
    // also gets the factors for 25.
    constexpr struct {
        int size;
        float a2, d3, d4;
    } cases[] = {{0, 0.153F, 0.459F, 1.541F},  {1, 1.88F, 0, 3.267F},       {2, 1.88F, 0, 3.267F},
                 {6, 0.483F, 0, 2.004F},       {7, 0.419F, 0.076F, 1.924F}, {24, 0.157F, 0.452F, 1.548F},
                 {25, 0.153F, 0.459F, 1.541F}, {99, 0.153F, 0.459F, 1.541F}};
    for (const auto &entry : cases) {
        EXPECT_EQ(modSPCCommon::FactorA2(entry.size), entry.a2) << entry.size;
        EXPECT_EQ(modSPCCommon::FactorD3(entry.size), entry.d3) << entry.size;
        EXPECT_EQ(modSPCCommon::FactorD4(entry.size), entry.d4) << entry.size;
    }
}

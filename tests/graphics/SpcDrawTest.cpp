// Control charts: what they show is looked at in the picture, and found again by a press.
#include "graphics/spcDraw.h"
#include "core/common/modCommon.h"
#include "graphics/ValueAxis.h"
#include "platform/ui/colors.h"
#include "platform/ui/fonts.h"
#include "tests/support/Texts.h"

#include <QImage>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int width = 800, height = 400;
// Samples inside their limits get this colour. It has to differ from the red of those outside, or
// the tests couldn't tell them apart.
constexpr int violet = 0xA02878;

// A chart is drawn first and pressed afterwards, since Navigate answers from the places that the
// last drawing has left in chart.
class SpcDrawTest : public testing::Test {
protected:
    SpcDrawTest() { useTexts(); }

    // Newest first.
    static MeasureSeries measured(const QList<double> &averages) {
        // Tolerance is 40 to 60, the control limits are 45 to 55. The tests count on these
        // numbers.
        MeasureSeries series{.machine = u"M1"_s, .product = u"P1"_s, .program = u"G1"_s, .code = u"D1"_s};
        series.measure.Color = violet;
        series.measure.UL = 60;
        series.measure.LL = 40;
        series.measure.UCL = 55;
        series.measure.LCL = 45;
        // Hours go back from 19:00 to 10:00 and then begin again. The index becomes id2, which a
        // press gives back as the reference.
        for (qsizetype i = 0; i < averages.size(); ++i)
            series.samples.append({.size = 5,
                                   .average = float(averages[i]),
                                   .range = float(i % 3),
                                   .stamp = u"202405061"_s + QString::number(9 - i % 10) + u"0000"_s,
                                   .id2 = QString::number(i)});
        // There is one reason for each sample, and an empty one means none.
        series.gapReasons.resize(averages.size());
        return series;
    }
    void draw(const QList<MeasureSeries> &measures) {
        m_picture = QPixmap(width, height);
        ui::Surface surface(m_picture, m_picture.rect());
        surface.fillCell();
        chart.DrawControl(surface, fonts::font(u"Tahoma"_s, 9), measures);
    }
    // Presses everywhere; the middle of each place that answers.
    QHash<QString, QPointF> places() const {
        QHash<QString, QRectF> found;
        for (int x = 0; x < width; x += 2) {
            for (int y = 0; y < height; y += 2) {
                const spcDraw::Hit hit = chart.Navigate(x, y);
                if (hit.kind != spcDraw::Hit::Nothing)
                    found[u"%1 %2 %3"_s.arg(hit.measure).arg(hit.kind).arg(hit.reference)] |=
                        QRectF(x, y, 2, 2);
            }
        }
        QHash<QString, QPointF> middles;
        for (auto place = found.begin(); place != found.end(); ++place)
            middles.insert(place.key(), place->center());
        return middles;
    }
    int colorAt(const QPointF &place) const {
        return ui::fromQColor(m_picture.toImage().pixelColor(place.toPoint()));
    }

    spcDraw chart;

private:
    QPixmap m_picture;
};

TEST_F(SpcDrawTest, APressFindsSamplesAndReasons) {
    MeasureSeries measure = measured({50, 56, 44, 55, 45, 57});
    measure.samples[2].hasIssue = true;
    measure.gapReasons[3] = u"R"_s;
    draw({measure});
    const QHash<QString, QPointF> found = places();
    QStringList keys = found.keys();
    keys.sort();
    // 56 and 57 are above 55 and answer with kind 1. 44 is outside as well and red, but it has an
    // issue and answers with kind 2, like those inside. 55 and 45 equal their limits and stay
    // violet.
    EXPECT_EQ(keys.join(u','), u"0 1 1,0 1 5,0 2 0,0 2 2,0 2 3,0 2 4,0 3 R"_s);

    // Limits themselves are inside; what lies outside is red, with an issue too.
    const int red = modCommon::PresentColor(modCommon::RED);
    EXPECT_EQ(colorAt(found[u"0 1 1"_s]), red);
    EXPECT_EQ(colorAt(found[u"0 2 2"_s]), red);
    for (const QString &inside : {u"0 2 0"_s, u"0 2 3"_s, u"0 2 4"_s})
        EXPECT_EQ(colorAt(found[inside]), violet) << inside.toStdString();
    // The reason stands between the late sample and the one before.
    const double gap = found[u"0 3 R"_s].x();
    EXPECT_LT(found[u"0 2 3"_s].x(), gap);
    EXPECT_LT(gap, found[u"0 2 2"_s].x());
    EXPECT_LT(found[u"0 1 1"_s].y(), found[u"0 2 2"_s].y()); // upwards
}

TEST_F(SpcDrawTest, EachSampleIsJudgedByTheVersionOfItsMoment) {
    // The stamp at the end of a version's Id tells since when it holds. At 19:00 and 18:00 the
    // limit is 52 and 53 is outside; at 17:00 it is 55. The sample of 16:00 is older than both
    // versions and is inside, so it isn't judged by the present limit of 52.
    MeasureSeries measure = measured({53, 53, 53, 53}); // at 19:00, 18:00 ...
    for (const auto &[since, limit] : {std::pair("170000", 55), {"173000", 52}}) {
        measure.measure.Id = u"P1-G1-D1-20240506"_s + QString::fromLatin1(since);
        measure.measure.UCL = float(limit);
        measure.versions << measure.measure;
    }
    draw({measure});
    QStringList keys = places().keys();
    keys.sort();
    EXPECT_EQ(keys.join(u','), u"0 1 0,0 1 1,0 2 2,0 2 3"_s);
}

TEST_F(SpcDrawTest, TwoMeasuresShareAScale) {
    MeasureSeries second = measured({70, 70, 70});
    second.measure.UL = second.measure.LL = 0; // no tolerance limits
    draw({measured({50, 50, 50}), second});
    const QHash<QString, QPointF> found = places();
    EXPECT_EQ(found.size(), 6);
    EXPECT_EQ(found[u"0 2 0"_s].x(), found[u"1 1 0"_s].x());
    EXPECT_LT(found[u"1 1 0"_s].y(), found[u"0 2 0"_s].y());
    // The lowest number is the first measure's tolerance limit of 40, the highest the second one's
    // 70, and an eighth of these 30 is added at both ends: 36.25 to 73.75. The zeros of the second
    // one must not count, or the scale would reach down to them.
    const spcDraw::YScale scale = spcDraw::FindLimitForYScale({measured({50}), second});
    EXPECT_DOUBLE_EQ(scale.averages.bottom, 40 - 30 * 0.125);
    EXPECT_DOUBLE_EQ(scale.averages.top, 70 + 30 * 0.125);

    // One without samples leaves the other its place.
    draw({measured({}), second});
    EXPECT_EQ(places().size(), 3);
    draw({measured({})});
    EXPECT_TRUE(places().isEmpty());
    draw({});
    EXPECT_TRUE(places().isEmpty());
}

// There are 60 samples of the same value, so the number of places is that of the columns and not
// of the samples.
TEST_F(SpcDrawTest, ShowsNoMoreSamplesThanItHasColumns) {
    draw({measured(QList<double>(60, 50))});
    EXPECT_EQ(places().size(), spcDraw::columns);
}

TEST(ValueAxisTest, HasRoundValuesThatFit) {
    const QFont font = fonts::font(u"Tahoma"_s, 9);
    const auto labels = [&](double bottom, double top, double height) {
        QStringList texts;
        for (const ValueAxis::Line &line : ValueAxis(bottom, top, height, font, 10).lines)
            texts << line.label;
        return texts.join(u' ');
    };
    // The lower the axis, the fewer lines have room: a step of 2 at a height of 500, of 2,000 at
    // 50. The labels have as many decimals as the step needs, and zero has no minus sign. Where
    // both ends are equal there is no line.
    EXPECT_EQ(labels(42.5, 57.5, 500), u"44 46 48 50 52 54 56"_s);
    EXPECT_EQ(labels(-0.011, 0.012, 60), u"-0.01 0.00 0.01"_s);
    EXPECT_EQ(labels(1400, 5500, 50), u"2,000 4,000"_s);
    EXPECT_EQ(labels(5.2, 9.8, 10), u"6 8"_s);
    EXPECT_EQ(labels(3, 3, 100), QString());
}

TEST_F(SpcDrawTest, AveragesFallIntoClasses) {
    // 40 to 60 with an eighth at both ends: classes of 1.25 from 37.5 on.
    const MeasureSeries measure = measured({50, 50, 51.25, 51.2, 40, 60});
    const QList<int> counts = spcDraw::classesOf(measure, spcDraw::FindLimitForYScale({measure}).averages);
    QList<int> expected(spcDraw::columns);
    // 51.25 is 13.75 above the bottom, which is exactly 11 classes, so it opens class 11. 51.2 is
    // just below and joins both 50s in class 10. 40 falls into class 2 and 60 into class 18.
    expected[2] = expected[11] = expected[18] = 1;
    expected[10] = 3;
    EXPECT_EQ(counts, expected);

    // Values that are all the same have a chart, too.
    MeasureSeries constant = measured({7, 7});
    constant.measure.UL = constant.measure.LL = 7;
    // The control limit is still 55 here and lies far above the values; the scale has to include
    // it.
    EXPECT_GT(spcDraw::FindLimitForYScale({constant}).averages.top, constant.measure.UCL);
    // Now limits and values are one number and the span is 0. The scale is widened around it, or
    // there would be no height to divide into classes; 7 comes to stand in the middle, in class
    // 10.
    constant.measure.UCL = constant.measure.LCL = 7;
    const auto scale = spcDraw::FindLimitForYScale({constant});
    EXPECT_LT(scale.averages.bottom, 7);
    EXPECT_GT(scale.averages.top, 7);
    EXPECT_EQ(spcDraw::classesOf(constant, scale.averages)[10], 2);
}

} // namespace

/*
 * Finds the scale for one or two measures, draws their control chart, and then tells which sample
 * or gap stands at a position. DrawControl cuts the series to the newest samples, lets
 * ControlChart lay out the plots and draw them, and keeps the places of the points; Navigate
 * searches these, so it speaks of the chart that was drawn last. Sample 0 is the newest and stands
 * at the right, so a higher index is an older sample. Both measures share one axis for the
 * averages and one for the ranges.
 */
#include "graphics/spcDraw.h"

#include "core/common/modCommon.h"
#include "data/quality/modSPCCommon.h"
#include "graphics/SpcSheet.h"
#include "graphics/ValueAxis.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int averageLines = 10;
constexpr int rangeLines = 7;
constexpr double averagesShare = 0.77; // of the height; below them the ranges

// The control limits of the ranges; there is no lower one for small samples.
struct RangeLimits {
    double mean = 0;
    double upper = 0;
    double lower = 0;

    // Each sample adds its range divided by the number of samples, weighted for the limits by the
    // factors for its own size, so samples of different sizes can be mixed. Ranges of 2 and 4 give
    // a mean of 3. Without samples all three values stay 0.
    explicit RangeLimits(const MeasureSeries &measure) {
        for (const Spcd::Sample &sample : measure.samples) {
            const double share = double(sample.range) / double(measure.samples.size());
            mean += share;
            upper += modSPCCommon::FactorD4(sample.size) * share;
            lower += modSPCCommon::FactorD3(sample.size) * share;
        }
    }
};

// Where the parts of a control chart stand, and how it draws them.
class ControlChart {
public:
    ControlChart(SpcSheet &sheet, const QList<MeasureSeries> &measures);

    double columnWidth() const { return m_averages.width() / spcDraw::columns; }
    void drawFrame();
    void drawTimes(const MeasureSeries &measure, bool isSecond);
    void drawRanges(const MeasureSeries &measure);
    void drawLimits(const MeasureSeries &measure);
    QList<QPointF> drawAverages(const MeasureSeries &measure);

private:
    // The middle of a sample's column, counted from the right edge. In a plot 600 wide a column
    // has 30: sample 0 stands 15 from the right edge and sample 19 stands 15 from the left one.
    // Fewer samples leave room at the left, as the columns don't grow.
    double x(qsizetype sample) const { return m_averages.right() - (double(sample) + 0.5) * columnWidth(); }
    void drawLine(const QList<QPointF> &points, int width, int color);
    void drawPoint(const QPointF &place, double diameter, int color);

    SpcSheet &m_sheet;
    ui::Surface &m_surface;
    // Both plots have the same left and right edges, so x() serves the ranges too although it
    // reads only this one.
    QRectF m_averages;
    QRectF m_ranges;
    ValueAxis m_averageAxis;
    // Isn't set when the scale has no ranges; drawRanges then finds no lines in it and draws
    // nothing.
    ValueAxis m_rangeAxis;
    bool m_hasTwo;
};

ControlChart::ControlChart(SpcSheet &sheet, const QList<MeasureSeries> &measures)
    : m_sheet(sheet), m_surface(sheet.surface), m_hasTwo(measures.size() > 1) {
    const double space = std::round(sheet.line / 2), between = 2 * space;
    // Titles above, below them the times and dates of each measure.
    const double times = 2 * sheet.line * double(measures.size());
    const QRectF inner =
        QRectF(m_surface.cell()).adjusted(space, sheet.line + 2 * space, -space, -times - space);
    m_averages = m_ranges = inner;
    // The gap is taken off before the height is shared: of 420 with a gap of 20, the averages get
    // 308 and the ranges the remaining 92.
    m_averages.setHeight(std::round((inner.height() - between) * averagesShare));
    m_ranges.setTop(m_averages.bottom() + between);
    const spcDraw::YScale scale = spcDraw::FindLimitForYScale(measures);
    const auto axis = [&](const spcDraw::Limits &limits, const QRectF &place, int lines) {
        return ValueAxis(limits.bottom, limits.top, place.height(), sheet.font, lines);
    };
    m_averageAxis = axis(scale.averages, m_averages, averageLines);
    if (!scale.ranges.isEmpty())
        m_rangeAxis = axis(scale.ranges, m_ranges, rangeLines);
    // The labels can be measured only once the axes are made, and the axes need only the height,
    // so narrowing the plots afterwards doesn't upset them. Both plots give way to the wider
    // labels, which keeps their columns in line.
    const double numbers = std::max(m_averageAxis.labelWidth(), m_rangeAxis.labelWidth());
    for (QRectF *plot : {&m_averages, &m_ranges})
        plot->adjust(numbers, 0, m_hasTwo ? -numbers : 0, 0);
}

void ControlChart::drawFrame() {
    m_surface.setPenColor(m_sheet.grid);
    m_surface.setBrushColor(m_sheet.grid);
    constexpr double band = 4;
    // Centres the band in the gap: between 300 and 320 it reaches from 308 to 312.
    m_surface.drawRectangle(m_averages.left(), (m_averages.bottom() + m_ranges.top() - band) / 2,
                            m_averages.width(), band);
    if (m_hasTwo) {
        m_surface.setPenPattern(ui::PenDotted);
        for (int i = 0; i < spcDraw::columns; ++i)
            m_surface.drawLine(std::round(x(i)), m_averages.top(), std::round(x(i)), m_ranges.bottom());
        m_surface.setPenPattern(ui::PenSolid);
    }
    for (const modMain::AxisSide side : {modMain::AxisLeft, modMain::AxisRight}) {
        if (side == modMain::AxisRight && !m_hasTwo)
            continue;
        modMain::DrawChartAxis(m_surface, m_averageAxis, m_averages, side);
        modMain::DrawChartAxis(m_surface, m_rangeAxis, m_ranges, side);
    }
}

// As many as there is room for, and always that of the newest sample. A date where another day begins.
void ControlChart::drawTimes(const MeasureSeries &measure, bool isSecond) {
    const QList<Spcd::Sample> &samples = measure.samples;
    // A measure takes two lines, the time and below it the date. The second measure begins two
    // lines further down, so that it misses the first one's dates; the constructor has reserved
    // this room.
    const double top = m_ranges.bottom() + m_sheet.line * (isSecond ? 2.3 : 0.3);
    m_surface.setTextColor(isSecond ? m_sheet.colorOf(measure) : m_sheet.ink);
    const double width = m_sheet.widthOf(u"00:00 "_s);
    // Labels 45 wide over columns of 30 give 2, so every second sample gets its time, counted from
    // the newest. The blank in the measured text keeps neighbours apart.
    const int every = std::max(1, int(std::ceil(width / columnWidth())));
    for (qsizetype i = 0; i < samples.size(); i += every) {
        const QDateTime time = VarnekUtiCommon::StampToDate(samples[i].stamp);
        const qsizetype older = i + every;
        // Compares with the next sample that gets a label, not with the next one in the list, so a
        // change of day between two labels isn't lost. The oldest labelled sample gets its date in
        // any case.
        const bool isNewDay =
            older >= samples.size() || samples[older].stamp.left(8) != samples[i].stamp.left(8);
        m_sheet.writeCentred(x(i), top, localform::shortTime(time));
        if (isNewDay)
            m_sheet.writeCentred(x(i), top + m_sheet.line, localform::shortDate(time).chopped(5));
    }
    m_surface.setTextColor(m_sheet.ink);
}

void ControlChart::drawLine(const QList<QPointF> &points, int width, int color) {
    m_surface.setPenWidth(width);
    m_surface.setPenColor(color);
    // Starts at the second point, so a single sample draws no line.
    for (qsizetype i = 1; i < points.size(); ++i)
        m_surface.drawLine(points[i - 1].x(), points[i - 1].y(), points[i].x(), points[i].y());
    m_surface.setPenWidth(1);
}

void ControlChart::drawPoint(const QPointF &place, double diameter, int color) {
    m_surface.setPenColor(color);
    m_surface.setBrushColor(color);
    m_surface.drawEllipse(place.x() - diameter / 2, place.y() - diameter / 2, diameter, diameter);
}

void ControlChart::drawRanges(const MeasureSeries &measure) {
    if (m_rangeAxis.lines.isEmpty())
        return;
    const int color = m_sheet.colorOf(measure);
    const RangeLimits limits(measure);
    const auto drawAt = [&](double value, int limitColor) {
        const double y = m_rangeAxis.y(value, m_ranges);
        m_sheet.drawLimit({m_ranges.left(), y}, {m_ranges.right(), y}, limitColor, color);
    };
    drawAt(limits.mean, m_sheet.centre);
    drawAt(limits.upper, m_sheet.control);
    // Zero stands for no lower limit, not for a limit at zero.
    if (limits.lower > 0)
        drawAt(limits.lower, m_sheet.control);
    QList<QPointF> points;
    for (qsizetype i = 0; i < measure.samples.size(); ++i)
        points.append({x(i), m_rangeAxis.y(measure.samples[i].range, m_ranges)});
    drawLine(points, 1, color);
    for (const QPointF &point : std::as_const(points))
        drawPoint(point, std::round(m_sheet.line * 0.3), color);
}

// They step where another version of the measure began.
void ControlChart::drawLimits(const MeasureSeries &measure) {
    // Versions are compared by address: samples belong together when versionOf refers to the same
    // object for them, whatever its values are.
    const auto versionOf = [&](qsizetype sample) { return &measure.versionOf(measure.samples[sample]); };
    const qsizetype samples = measure.samples.size();
    // Each pass handles one run of samples with the same version, from newest up to but without
    // older. For versions A A A B B the runs are 0 to 2 and 3 to 4, and the lines change on the
    // border between the columns of 2 and 3. The inner loop first compares newest with itself, so
    // it moves on by at least one sample. The last run reaches to the plot's left edge, even where
    // columns are empty.
    for (qsizetype newest = 0, older = 0; newest < samples; newest = older) {
        while (older < samples && versionOf(older) == versionOf(newest))
            ++older;
        const double right = x(newest) + columnWidth() / 2;
        const double left = older == samples ? m_averages.left() : x(older) + columnWidth() / 2;
        for (const SpcSheet::Limit &limit : m_sheet.limitsOf(*versionOf(newest))) {
            const double y = m_averageAxis.y(limit.value, m_averages);
            // With a tolerance the scale takes in LL and UL but not the control limits, so a limit
            // can fall outside the plot. It is left out there, or it would run through the titles
            // or the ranges.
            if (m_averages.top() <= y && y <= m_averages.bottom())
                m_sheet.drawLimit({left, y}, {right, y}, limit.color, m_sheet.colorOf(measure));
        }
    }
}

QList<QPointF> ControlChart::drawAverages(const MeasureSeries &measure) {
    const int color = m_sheet.colorOf(measure);
    drawLimits(measure);
    QList<QPointF> points;
    for (qsizetype i = 0; i < measure.samples.size(); ++i) {
        points.append({x(i), m_averageAxis.y(measure.samples[i].average, m_averages)});
        if (measure.gapReasons.value(i).isEmpty())
            continue;
        // The reason at index i explains the time after sample i, so the line stands on the border
        // to its newer neighbour, at the right.
        const double gap = std::round(x(i) + columnWidth() / 2);
        m_surface.setPenWidth(2);
        m_surface.setPenPattern(ui::PenDotted);
        m_surface.setPenColor(m_sheet.outside);
        m_surface.drawLine(gap, m_averages.top(), gap, m_ranges.bottom());
        // drawLine sets only width and colour, so the line of averages would be dotted as well.
        m_surface.setPenPattern(ui::PenSolid);
    }
    // Before the points, so that those in the colour for outside aren't crossed by it.
    drawLine(points, 2, color);
    const double diameter = std::round(m_sheet.line * 0.4);
    for (qsizetype i = 0; i < measure.samples.size(); ++i) {
        const Spcd::Sample &sample = measure.samples[i];
        const bool isOutside = measure.isOutside(sample);
        drawPoint(points[i], isOutside ? diameter * 1.5 : diameter, isOutside ? m_sheet.outside : color);
        if (!sample.hasIssue && !sample.hasLink)
            continue;
        // The ring for an issue or a link goes around a point that is already drawn, so it must be
        // hollow. The brush is filled again afterwards, because drawPoint relies on that for the
        // next sample.
        m_surface.setBrushStyle(ui::BrushHollow);
        m_surface.setPenWidth(2);
        drawPoint(points[i], diameter * 2.5, m_sheet.ink);
        m_surface.setBrushStyle(ui::BrushFilled);
        m_surface.setPenWidth(1);
    }
    return points;
}

} // namespace

// --- The scale

void spcDraw::Limits::include(double value) {
    *this = isEmpty() ? Limits{value, value} : Limits{std::min(bottom, value), std::max(top, value)};
}

// Values that are all the same still need a height.
void spcDraw::Limits::widen(double share) {
    // With a share of 0.125, limits of 10 and 20 become 8.75 and 21.25. If both are 5, the margin
    // is 0.625; if both are 0, it is 0.001, so the axis still has a height to divide by.
    const double margin = top > bottom ? (top - bottom) * share : std::max(std::abs(top) * share, 1e-3);
    *this = {bottom - margin, top + margin};
}

spcDraw::YScale spcDraw::FindLimitForYScale(const QList<MeasureSeries> &measures) {
    YScale scale;
    for (const MeasureSeries &measure : measures) {
        // Its range limits would be 0 and pull the common scale of the ranges down to zero.
        if (measure.samples.isEmpty())
            continue;
        for (const Spcd::Sample &sample : measure.samples) {
            scale.averages.include(sample.average);
            scale.ranges.include(sample.range);
            // Without a specification the control limits must be seen.
            const Meas &version = measure.versionOf(sample);
            const bool isSpecified = version.hasTolerance();
            if (isSpecified || version.hasControlLimits()) {
                scale.averages.include(isSpecified ? version.LL : version.LCL);
                scale.averages.include(isSpecified ? version.UL : version.UCL);
            }
        }
        const RangeLimits ranges(measure);
        scale.ranges.include(ranges.upper);
        if (ranges.lower > 0)
            scale.ranges.include(ranges.lower);
    }
    if (!scale.averages.isEmpty())
        scale.averages.widen(0.125);
    // Also false while nothing was included, since empty limits have their bottom above their top.
    if (scale.ranges.top > scale.ranges.bottom)
        scale.ranges.widen(0.05);
    else
        scale.ranges = {}; // samples without a spread have no chart of it
    return scale;
}

// --- The control chart

void spcDraw::DrawControl(ui::Surface &surface, const QFont &font, const QList<MeasureSeries> &measures) {
    SpcSheet sheet(surface, font);
    // A copy, because samples are cut off and a colour may be replaced below, while the caller's
    // series must stay as they are.
    QList<MeasureSeries> shown = measures;
    for (MeasureSeries &measure : shown)
        measure.samples = measure.samples.first(std::min<qsizetype>(columns, measure.samples.size()));
    // Comes before the return below, so that Navigate finds nothing on a picture without data.
    m_points.clear();
    if (std::ranges::all_of(shown, [](const MeasureSeries &measure) { return measure.samples.isEmpty(); }))
        return sheet.tellNoData();
    if (shown.size() > 1 && shown[0].measure.Color == shown[1].measure.Color) { // nobody has chosen one
        const int purple = modCommon::PresentColor(modCommon::PURPLE);
        shown[1].measure.Color =
            shown[0].measure.Color == purple ? modCommon::PresentColor(modCommon::YELLOW) : purple;
    }
    ControlChart chart(sheet, shown);
    m_columnWidth = chart.columnWidth();
    chart.drawFrame();
    const double space = std::round(sheet.line / 2);
    QRectF title = QRectF(surface.cell()).adjusted(space, space / 2, -space, 0);
    const double right = title.right();
    // Of 400 with a space of 10, two titles get 190 each; the second is then moved to end at the
    // right edge.
    title.setWidth(title.width() / double(shown.size()) - space);
    for (int i = 0; i < shown.size(); ++i) {
        if (i > 0)
            title.moveRight(right);
        sheet.drawTitle(title, shown[i], i > 0);
        // Added for a measure without samples too, so that an index into m_points is also the
        // index of the measure that a hit reports.
        m_points.append(QList<Point>());
        if (shown[i].samples.isEmpty())
            continue;
        chart.drawTimes(shown[i], i > 0);
        chart.drawRanges(shown[i]);
        const QList<QPointF> places = chart.drawAverages(shown[i]);
        for (qsizetype k = 0; k < places.size(); ++k) {
            const Spcd::Sample &sample = shown[i].samples[k];
            // An issue counts as the justification, so a sample outside that has one is reported
            // like any other.
            const bool mustJustify = shown[i].isOutside(sample) && !sample.hasIssue;
            m_points.last().append(
                {places[k],
                 {mustJustify ? Hit::ToJustify : Hit::Sample, i, sample.id2, sample.subGroup},
                 shown[i].gapReasons.value(k)});
        }
    }
}

// A finger needs more room than the point has.
spcDraw::Hit spcDraw::Navigate(double x, double y) const {
    // A third of a column, but at least 7.5 and at most 16: columns of 30 give 10 to each side.
    const double reach = std::clamp(m_columnWidth / 3, 7.5, 16.0);
    for (int measure = 0; measure < m_points.size(); ++measure) {
        bool isOnColumn = false;
        QString gapReason;
        for (const Point &point : m_points[measure]) {
            // Positive to the right of the point, towards the newer sample. With columns of 30, a
            // reach of 10 and points at 100 and 130, a press at 115 is 15 behind the first and
            // takes its reason. At 125 it is on the column of the second, so it counts as no gap,
            // even if it misses the point in height.
            const double behind = x - point.place.x();
            if (std::abs(behind) <= reach) {
                isOnColumn = true;
                if (std::abs(y - point.place.y()) <= reach)
                    return point.hit;
            } else if (behind > 0 && behind < m_columnWidth) {
                gapReason = point.gapReason;
            }
        }
        if (!isOnColumn && !gapReason.isEmpty())
            return {Hit::Gap, measure, gapReason, {}};
    }
    return {};
}

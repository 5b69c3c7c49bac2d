/*
 * Draws consumption over time, with limits and targets as stepped lines behind the values. The
 * constructor works out the whole layout first: the range of values, the margins, the axis and
 * then the plot beside its numbers. draw() paints from back to front, from the grid to the values,
 * and all parts place themselves through x() and y(), so they share one scale. The graph is only
 * referred to and must outlive the drawing.
 */
#include "graphics/consumptionGraph.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "graphics/SpcSheet.h"
#include "graphics/ValueAxis.h"
#include "platform/regional.h"
#include "platform/ui/colors.h"

using namespace Qt::StringLiterals;
using modCommon::PresentColor;
using modCons::ConsGraph;

namespace {

constexpr int axisLines = 10;

// A line of limits or targets.
struct Level {
    // Says which field of a limit the line shows, so that one routine serves all four.
    float ConsLimits::*value;
    int title; // in the list of consumptions, which has the same words
    int role;
    int width;
    bool hasCore = false; // a thin dark line on it: pale colours are seen on white, too
};
// This is also the order of drawing: where two lines have the same value, the later one covers the
// earlier.
constexpr std::array levels{Level{&ConsLimits::Max, 8, modCommon::BLUE, 1},
                            Level{&ConsLimits::Min, 6, modCommon::BLUE, 3},
                            Level{&ConsLimits::Targ1, 9, modCommon::GREEN, 5, true},
                            Level{&ConsLimits::Targ2, 10, modCommon::YELLOW, 5, true}};

class Graph {
public:
    Graph(ui::Surface &surface, const QFont &font, const ConsGraph &graph);
    void draw();

private:
    double x(const QString &stamp) const;
    double y(double value) const { return std::round(m_axis.y(value, m_plot)); }
    void usePen(int color, int width);
    void drawTimes();
    void drawLevel(const Level &level);
    void nameLevels();
    void drawValues();

    const ConsGraph &m_graph;
    const QList<ConsLimits> &m_limits;
    const QDateTime m_from, m_to;
    const QStringList m_titles;
    SpcSheet m_sheet;
    ui::Surface &m_surface;
    QRectF m_plot;
    ValueAxis m_axis;
};

Graph::Graph(ui::Surface &surface, const QFont &font, const ConsGraph &graph)
    : m_graph(graph), m_limits(graph.limits), m_from(VarnekUtiCommon::StampToDate(graph.from)),
      m_to(VarnekUtiCommon::StampToDate(graph.to)),
      m_titles(VarnekLan::TranslateText(u"grtCons2"_s).split(u',')), m_sheet(surface, font),
      m_surface(surface) {
    // Needs at least one value, which PaintConsGraph makes sure of.
    double lowest = graph.values.first().value, highest = lowest, names = 0;
    const auto include = [&](double value) {
        lowest = std::min(lowest, value);
        highest = std::max(highest, value);
    };
    for (const ConsGraph::Value &value : graph.values)
        include(value.value);
    for (const Level &level : levels) {
        for (const ConsLimits &limit : m_limits)
            include(limit.*level.value);
        if (!m_limits.isEmpty())
            names = std::max(names, m_sheet.widthOf(m_titles.value(level.title)));
    }
    // A tenth of its own size is added at each end, away from the values also below zero: 20 to 50
    // becomes 18 to 55, and -20 becomes -22.
    lowest -= 0.1 * std::abs(lowest);
    highest += 0.1 * std::abs(highest);
    if (highest <= lowest)
        highest = lowest + 1; // nothing but zeros

    // The unit above the numbers, the times below, names of lines where these end.
    const double space = std::round(m_sheet.line / 2);
    m_plot = QRectF(surface.cell())
                 .adjusted(space, m_sheet.line + 1.5 * space, -2 * space - names, -m_sheet.line - space);
    // The axis needs the final height, and the left edge needs the width of the axis's numbers,
    // hence this order. Moving the left edge doesn't change the height.
    m_axis = ValueAxis(lowest, highest, m_plot.height(), font, axisLines);
    m_plot.setLeft(std::ceil(m_plot.left() + m_axis.labelWidth()));
}

double Graph::x(const QString &stamp) const {
    const double seconds = double(m_from.secsTo(VarnekUtiCommon::StampToDate(stamp)));
    // Two hours into a period of eight, on a plot 400 wide, is 100 from its left. Stamps outside
    // the period land outside the plot; drawLevel cuts them off.
    return std::round(m_plot.left() + seconds / double(m_from.secsTo(m_to)) * m_plot.width());
}

void Graph::usePen(int color, int width) {
    m_surface.setPenColor(color);
    m_surface.setPenWidth(width);
}

void Graph::draw() {
    if (m_plot.width() < m_sheet.widthOf(u"00:00"_s) || m_plot.height() < m_sheet.line)
        return; // no room
    // drawTimes() goes on with this pen, too.
    usePen(m_sheet.grid, 1);
    modMain::DrawChartAxis(m_surface, m_axis, m_plot, modMain::AxisLeft);
    m_surface.drawText(m_surface.cell().left() + m_sheet.line / 2, m_sheet.line / 4, m_graph.unit);
    drawTimes();
    if (!m_limits.isEmpty()) {
        for (const Level &level : levels)
            drawLevel(level);
        nameLevels();
    }
    drawValues();
}

// Every hour or every few, in long periods days. Of several days midnight is the date.
void Graph::drawTimes() {
    constexpr int day = 24;
    // Width of an hour on the plot. It is above zero, as draw() has checked for room, so the loop
    // below ends.
    const double hour = m_plot.width() * 3600 / double(m_from.secsTo(m_to));
    int step = 1;
    while (step * hour < 1.5 * m_sheet.widthOf(u"00:00"_s))
        step = step == day / 3 ? day : 2 * step;
    const QTime midnight(0, 0);
    const bool hasSeveralDays = m_from.addDays(1) < m_to;
    // Starts at the midnight before the period, to have the marks on round hours; those before its
    // start are skipped. UTC has no clock changes, so adding hours never drifts off midnight.
    QDateTime time = hasSeveralDays ? QDateTime(m_from.date(), midnight, Qt::UTC) : m_from;
    for (; time <= m_to; time = time.addSecs(3600 * step)) {
        if (time < m_from)
            continue;
        const double left = x(VarnekUtiCommon::DateToStamp(time));
        m_surface.drawLine(left, m_plot.top(), left, m_plot.bottom());
        const bool isDate = hasSeveralDays && time.time() == midnight;
        m_sheet.writeCentred(left, m_plot.bottom() + m_sheet.line * 0.3,
                             isDate ? localform::shortDate(time).chopped(5) : localform::shortTime(time));
    }
}

void Graph::drawLevel(const Level &level) {
    const auto draw = [&](int color, int width) {
        usePen(color, width);
        for (qsizetype i = 0; i < m_limits.size(); ++i) {
            // A limit holds from its time until the next one begins, the last to the end of the
            // plot, so the list must be in order of time. Before the first one nothing is drawn,
            // and spans wholly outside the plot are left out.
            const double left = std::max(m_plot.left(), x(m_limits[i].DateTime));
            const double right = i + 1 < m_limits.size()
                                     ? std::min(m_plot.right(), x(m_limits[i + 1].DateTime))
                                     : m_plot.right();
            if (left < right)
                m_surface.drawLine(left, y(m_limits[i].*level.value), right, y(m_limits[i].*level.value));
        }
    };
    // The whole wide line comes before the core, or the next span could cover part of it.
    draw(PresentColor(level.role), level.width);
    if (level.hasCore)
        draw(PresentColor(modCommon::BLACK), 1);
}

// Those that would touch move apart.
void Graph::nameLevels() {
    QList<std::pair<double, QString>> names;
    // Names stand at the right edge, so the last limit's values place them, each centred on its
    // line.
    for (const Level &level : levels)
        names.append({y(m_limits.last().*level.value) - m_sheet.line / 2, m_titles.value(level.title)});
    std::stable_sort(names.begin(), names.end(),
                     [](const auto &a, const auto &b) { return a.first < b.first; });
    // `free` is where the previous name ends, `last` the lowest place that still leaves room for
    // the names after it. With lines of 20 and a bottom at 300, `last` goes 220, 240, 260, 280.
    // Wanted places 100, 105, 150 and 285 become 100, 120, 150 and 280.
    double free = 0, last = m_plot.bottom() - double(names.size() + 1) * m_sheet.line;
    for (const auto &[wanted, name] : std::as_const(names)) {
        last += m_sheet.line;
        const double top = std::min(std::max(free, wanted), last);
        m_surface.drawText(m_plot.right() + m_sheet.line / 2, top, name);
        free = top + m_sheet.line;
    }
}

void Graph::drawValues() {
    // Has to be worked out before the brush is changed below, as the brush still holds the paper's
    // colour here.
    const int color = ui::fromQColor(
        ui::clearOn(ui::toQColor(PresentColor(modCommon::GREY_DARK)), ui::toQColor(m_surface.brushColor())));
    QList<QPointF> points;
    for (const ConsGraph::Value &value : m_graph.values)
        points.append({x(value.stamp), y(value.value)});
    usePen(color, 2);
    for (qsizetype i = 1; i < points.size(); ++i) {
        // No line starts from a negative value: of 5, -1 and 4 the first two are joined, the last
        // two aren't. Each still gets its dot.
        if (m_graph.values[i - 1].value >= 0)
            m_surface.drawLine(points[i - 1].x(), points[i - 1].y(), points[i].x(), points[i].y());
    }
    usePen(color, 1);
    m_surface.setBrushColor(color);
    const double room = m_plot.width() / double(points.size());
    // Dots shrink when values are close: 20 values on 400 would give 10, which a line height of 20
    // limits to 8; they are never smaller than 2.
    const double size = std::round(std::clamp(0.5 * room, 2.0, m_sheet.line * 0.4));
    for (const QPointF &point : std::as_const(points))
        m_surface.drawEllipse(point.x() - size / 2, point.y() - size / 2, size, size);
}

} // namespace

void modCons::PaintConsGraph(ui::Surface &surface, const QFont &font, const ConsGraph &graph) {
    // Graph reads the first value and divides by the length of the period, so without values or
    // with an empty period nothing is painted.
    if (!graph.values.isEmpty() && graph.from < graph.to)
        Graph(surface, font, graph).draw();
}

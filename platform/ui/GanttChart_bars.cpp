// Bars, links and load of the chart.
#include "platform/ui/GanttChartPainter.h"

#include <QLocale>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace ui {

// Bars

QRectF GanttChart::taskBox(const Places &places, const Row &row) const {
    // The row must have a bar and be shown: the bar is used unchecked, and a shownAt of -1 would
    // put the box one row above the first.
    const Bar &bar = *row.bar;
    const double inset = std::round(5 * unit());
    const double left = places.x(bar.start);
    // A short order can still be seen and pressed.
    const double wide = std::max(places.x(bar.end) - left, 3 * unit());
    return {left, places.rowTop(row.shownAt) + inset, wide, places.rowHigh - 2 * inset};
}

// Marks the part of the box to the right of from. With a box from 100 to 200, a from of 150 marks
// 150 to 200, and a from of 80 marks it all.
void GanttChart::Painter::late(const QRectF &box, double from) {
    const QRectF behind(std::max(box.left(), from), box.top(), box.right() - std::max(box.left(), from),
                        box.height());
    p.fillRect(behind, mix(red, surface, 0.45));
    p.save();
    // The slanted lines begin and end outside the marked part, so they are cut to it. Intersecting
    // keeps a clip that is already set in force.
    p.setClipRect(behind, Qt::IntersectClip);
    p.setPen(QPen(red, px(2.2)));
    const double step = px(7);
    // The lines lean to the right by the height of the box, so they have to begin one height
    // before it to fill its upper left corner. The bound at the time area keeps a very long bar
    // from making lines for its unseen part.
    const double first = std::max(behind.left() - behind.height(), at.time.left() - 2 * behind.height());
    QList<QLineF> hatch;
    // Starting at a multiple of the step keeps the pattern in place when the left end moves: with
    // a step of 7, a first of 100 starts at 98.
    for (double x = std::floor(first / step) * step; x < std::min(behind.right(), at.time.right()); x += step)
        hatch << QLineF(x, behind.bottom(), x + behind.height(), behind.top());
    p.drawLines(hatch);
    p.restore();
}

void GanttChart::Painter::taskShape(const Bar &bar, const QRectF &full, bool isSelected) {
    // What lies far outside needs no painting.
    const double left = std::max(full.left(), at.time.left() - px(20));
    // Only the outline is cut. Progress and due are still reckoned on the full box, or they would
    // shift while scrolling: half of a bar from 0 to 1000 stays at 500 even if the cut box begins
    // at 380.
    const QRectF box(left, full.top(), std::min(full.right(), at.time.right() + px(20)) - left,
                     full.height());
    const QColor own = toQColor(bar.color);
    const QColor state = own == accent ? accentLine : own;
    const QColor pale = mix(state, surface, isNight ? 0.52 : 0.34);
    const QColor edge = mix(state, isNight ? Qt::white : Qt::black, isNight ? 0.8 : 0.78);
    const double round = box.width() > px(8) ? px(3) : 0;
    const double done = full.left() + full.width() * std::clamp(bar.progress, 0.0, 1.0);
    // Without a due moment that counts, this is the right end of the full box. The cut box never
    // reaches beyond that, so the test for the late part below fails.
    const double due = bar.due && !bar.isOver && *bar.due < bar.end ? at.x(*bar.due) : full.right();
    p.setPen(QPen(edge, 1));
    p.setBrush(pale);
    p.drawRoundedRect(box, round, round);
    // Half a pixel less on each side leaves the one pixel edge visible under the fills that
    // follow.
    const QRectF inner = box.adjusted(0.5, 0.5, -0.5, -0.5);
    // With no progress, done is the left end of the full box, and nothing is filled. The same
    // holds if the finished part ends before the cut box.
    if (done > inner.left()) {
        p.setPen(Qt::NoPen);
        p.setBrush(state);
        p.drawRoundedRect(
            QRectF(inner.left(), inner.top(), std::min(done, inner.right()) - inner.left(), inner.height()),
            std::max(0.0, round - 0.5), std::max(0.0, round - 0.5));
    }
    // Comes after the progress, so that finished work beyond the due moment is hatched too.
    if (due < box.right())
        late(inner, due);
    // The two strokes take up 5 to 8 and 10 to 13 pixels from the left at the designed size, hence
    // the least width of 14. They start at the edge of the time area if the bar begins before it,
    // so the sign stays in view.
    if (bar.isPaused && box.width() >= px(14)) {
        const double x = std::max(full.left(), at.time.left()) + px(5);
        for (const double shift : {0.0, 5.0})
            p.fillRect(QRectF(x + px(shift), box.top() + px(3.5), px(3), box.height() - px(7)),
                       contrastTo(state));
    }
    if (!isSelected)
        return;
    // Two outlines: the inner one in the colour of the surface parts the bar from the accent one
    // around it, which would be hard to see on a bar of a similar colour.
    p.setBrush(Qt::NoBrush);
    p.setPen(QPen(surface, px(2)));
    p.drawRoundedRect(box.adjusted(-px(1.5), -px(1.5), px(1.5), px(1.5)), round, round);
    p.setPen(QPen(accentLine, px(2)));
    p.drawRoundedRect(box.adjusted(-px(3), -px(3), px(3), px(3)), round + px(2), round + px(2));
}

// Only for a bar with a due moment, which is read unchecked.
void GanttChart::Painter::dueFlag(const Bar &bar, const QRectF &box) {
    const QColor color = c.isLate(bar) ? red : muted;
    const double x = at.x(*bar.due);
    p.setPen(QPen(color, px(1.6)));
    p.drawLine(QPointF(x, box.top() - px(3)), QPointF(x, box.bottom() + px(3)));
    QPainterPath flag(QPointF(x, box.top() - px(3)));
    flag.lineTo(x + px(7), box.top() + px(0.5));
    flag.lineTo(x, box.top() + px(4));
    flag.closeSubpath();
    p.fillPath(flag, color);
}

void GanttChart::Painter::task(const Row &row) {
    const Bar &bar = *row.bar;
    QRectF box = c.taskBox(at, row);
    const bool isDragged =
        c.m_drag && c.m_drag->isMoving && c.m_drag->isBar() && c.m_drag->hit.row == row.handle;
    if (isDragged) { // where it came from
        p.setPen(QPen(muted, 1, Qt::DashLine));
        p.setBrush(Qt::NoBrush);
        p.drawRoundedRect(box, px(3), px(3));
        // A temporary bar takes the times of the drag, so painting leaves the bar of the row as it
        // is. Only what taskShape reads is filled in.
        Bar moved{.due = bar.due, .progress = bar.progress, .color = bar.color, .isPaused = bar.isPaused};
        moved.start = c.m_drag->start;
        moved.end = c.m_drag->end;
        // The left side has to be set first, as the least width of the right side is measured from
        // it.
        box.setLeft(at.x(moved.start));
        box.setRight(std::max(at.x(moved.end), box.left() + px(3)));
        taskShape(moved, box, true);
        return;
    }
    const double due = bar.due ? at.x(*bar.due) : -1;
    const bool isSeen = box.left() < at.time.right() && box.right() > at.time.left();
    if (isSeen)
        taskShape(bar, box, row.isSelected);
    const QRectF handle = c.linkHandle(row.handle);
    if (!handle.isEmpty()) { // links are drawn from here
        p.setPen(QPen(accentLine, px(2)));
        p.setBrush(surface);
        p.drawEllipse(handle.adjusted(1, 1, -1, -1));
    }
    // Asks where the flag is and not whether the bar is seen, since a due moment can be in view
    // while its bar is not. The flag reaches 7 pixels to the right of its line, so 8 before the
    // left edge are enough.
    if (bar.due && !bar.isOver && due > at.time.left() - px(8) && due < at.time.right())
        dueFlag(bar, box);
    // The caption stands to the right of the bar. A bar that ends beyond the right edge leaves no
    // room for it, while one that ended a little before the left edge may still have a caption
    // reaching into view.
    if (bar.caption.isEmpty() || box.right() > at.time.right() || box.right() < at.time.left() - px(300))
        return;
    const double wide = smallMetrics.horizontalAdvance(bar.caption);
    // A flag within the caption pushes it to the right. At the designed size, with the bar ending
    // at 200 and a due at 210, the caption begins at 222 instead of 210.
    const bool isInTheWay = due > box.right() - px(4) && due < box.right() + wide + px(14);
    const double left = std::max((isInTheWay ? due + px(2) : box.right()) + px(10), handle.right() + px(4));
    p.setFont(small);
    p.setPen(muted);
    text({left, box.top(), wide + 1, box.height()}, bar.caption, smallMetrics);
}

void GanttChart::Painter::summary(const Row &row) {
    if (!row.bar->hasTime())
        return;
    const double top = at.rowTop(row.shownAt);
    const double left = std::max(at.x(row.bar->start), at.time.left() - px(20));
    // The least width cannot bring an unseen bar into view: if it ended long ago, left is 20
    // pixels before the time area and right 16 before it, so the next test leaves.
    const double right = std::min(std::max(at.x(row.bar->end), left + px(4)), at.time.right() + px(20));
    if (right < at.time.left() || left > at.time.right())
        return;
    const bool isClosed = !row.isExpanded && !row.children.empty();
    // A closed row needs room for its strip: the bracket moves up and becomes flatter, taking 3 to
    // 9 pixels from the top of the row, and the strip starts at 10.
    const double middle = top + (isClosed ? px(6) : at.rowHigh / 2 - px(2));
    // At most half the width, or the two feet of a short bracket would cross.
    const double foot = std::min(px(6), (right - left) / 2);
    QPainterPath bracket(QPointF(left, middle - px(3)));
    bracket.lineTo(right, middle - px(3));
    bracket.lineTo(right, middle + px(isClosed ? 3 : 8));
    bracket.lineTo(right - foot, middle + px(isClosed ? 0 : 2));
    bracket.lineTo(left + foot, middle + px(isClosed ? 0 : 2));
    bracket.lineTo(left, middle + px(isClosed ? 3 : 8));
    bracket.closeSubpath();
    p.fillPath(bracket, row.isSelected ? accentLine : mix(ink, surface, 0.55));
    if (isClosed)
        strip(row, {left, top + px(10), right - left, at.rowHigh - px(12)});
}

const GanttChart::Strip &GanttChart::stripOf(int row) const {
    Strip &strip = rowOf(row)->strip;
    // Compares and renews the state in one go. The strip keeps plain pointers to bars and is
    // rebuilt on no other sign, so whatever changes bars or children must change m_state as well.
    if (std::exchange(strip.state, m_state) == m_state)
        return strip;
    strip.bars.clear();
    strip.longest = 0;
    // Goes down through all levels and calls itself for each child, whether or not that child has
    // a bar of its own.
    const auto collect = [&](const auto &self, int parent) -> void {
        for (const int child : rowOf(parent)->children) {
            if (const Bar *bar = barOf(child); bar && bar->type == TaskBar && bar->hasTime()) {
                strip.bars.push_back(bar);
                strip.longest = std::max(strip.longest, bar->end - bar->start);
            }
            self(self, child);
        }
    };
    collect(collect, row);
    // Both the lanes below and the search in Painter::strip rely on this order.
    std::ranges::sort(strip.bars, {}, &Bar::start);
    constexpr size_t mostLanes = 4;
    std::vector<qint64> ends;
    strip.lanes.clear();
    for (const Bar *bar : strip.bars) {
        // The first lane that is free by the start of the bar; touching bars may share one. Bars
        // of 0 to 10, 5 to 15 and 10 to 20 get the lanes 0, 1 and 0.
        auto lane = std::ranges::find_if(ends, [bar](qint64 end) { return end <= bar->start; });
        // Once there are four lanes, a bar without a free one goes to the lane that ends first and
        // overlaps there. The lane keeps the later end of the two, as a shorter bar must not make
        // it free too early.
        if (lane == ends.end() && ends.size() < mostLanes)
            lane = ends.insert(ends.end(), 0);
        else if (lane == ends.end())
            lane = std::ranges::min_element(ends);
        *lane = std::max(*lane, bar->end);
        strip.lanes.push_back(int(lane - ends.begin()));
    }
    // Never 0, since the height of the strip is divided by it.
    strip.laneCount = std::max(1, int(ends.size()));
    return strip;
}

// The orders of a closed area, small: how busy it is, and whether something is late.
void GanttChart::Painter::strip(const Row &row, const QRectF &box) {
    const Strip &strip = c.stripOf(row.handle);
    const double high = box.height() / strip.laneCount;
    const double gap = high > px(4) ? 1 : 0;
    const qint64 from = qint64(at.firstSecond), to = qint64(at.secondAt(at.time.right()));
    // A bar that starts more than the longest duration before the view cannot reach into it. With
    // a view from 1000 and a longest of 300, the search begins at 700; shorter bars that ended
    // before are skipped in the loop.
    const auto first = std::ranges::lower_bound(strip.bars, from - strip.longest, {}, &Bar::start);
    p.setRenderHint(QPainter::Antialiasing, false);
    for (auto bar = first; bar != strip.bars.end() && (*bar)->start <= to; ++bar) {
        if ((*bar)->end < from)
            continue;
        const double left = std::round(at.x((*bar)->start));
        // The last pixel is left free to part neighbours, but at least two are painted, so that
        // very short bars do not vanish.
        const double right = std::max(left + 2, std::round(at.x((*bar)->end)) - 1);
        const int lane = strip.lanes[size_t(bar - strip.bars.begin())];
        const double top = std::round(box.top() + lane * high);
        // The lower edge is the rounded top of the next lane, not a rounded height, so rounding
        // errors do not add up over the lanes.
        const QRectF small(left, top, right - left, std::round(box.top() + (lane + 1) * high) - top - gap);
        const bool isLate = c.isLate(**bar);
        const QColor state = toQColor((*bar)->color);
        const bool hasBegun = (*bar)->progress > 0;
        p.fillRect(small, isLate ? red : hasBegun ? state : mix(state, surface, isNight ? 0.7 : 0.55));
        if (isLate && small.width() > px(4))
            p.fillRect(small, QBrush(contrastTo(red), Qt::BDiagPattern));
    }
    p.setRenderHint(QPainter::Antialiasing);
}

void GanttChart::Painter::bars() {
    for (int position = firstRow; position <= lastRow; ++position) {
        const Row &row = *c.rowOf(c.m_shown[size_t(position)]);
        if (row.bar && row.bar->type == SummaryBar)
            summary(row);
        else if (row.bar && row.bar->hasTime())
            task(row);
    }
}

// Links

QPainterPath GanttChart::linkPath(const Places &at, const Link &link) const {
    // An empty path means that there is nothing to draw: an end is hidden or has no bar, or the
    // link lies outside the view.
    const Row &first = *rowOf(link.from), &second = *rowOf(link.to);
    if (first.shownAt < 0 || second.shownAt < 0 || !first.bar || !second.bar)
        return {};
    // The rows are tested as a span, because a link between rows 2 and 90 crosses a view of rows
    // 30 to 50 although neither end is seen.
    const auto [top, bottom] = std::minmax(first.shownAt, second.shownAt);
    if (at.rowTop(bottom + 1) < at.time.top() || at.rowTop(top) > at.time.bottom())
        return {};
    const double u = unit();
    const QRectF from = taskBox(at, first), to = taskBox(at, second);
    const double right = std::max(from.right(), to.right()), left = std::min(from.left(), to.left());
    if (right < at.time.left() - 20 * u || left > at.time.right() + 20 * u)
        return {};
    const bool leavesStart = link.leaves == StartEdge, entersStart = link.enters == StartEdge;
    const double x1 = leavesStart ? from.left() : from.right(), y1 = from.center().y();
    const double x2 = entersStart ? to.left() : to.right(), y2 = to.center().y();
    // The line ends 3 pixels before the bar, inside the arrow head of 7, so that it does not stick
    // out at the point.
    const double tip = x2 + (entersStart ? -3 : 3) * u;
    QPainterPath way(QPointF(x1, y1));
    if (leavesStart == entersStart) { // around both on their side
        const double turn = leavesStart ? std::min(x1, x2) - 10 * u : std::max(x1, x2) + 10 * u;
        way.lineTo(turn, y1);
        way.lineTo(turn, y2);
    } else {
        const double out = x1 + (leavesStart ? -7 : 7) * u, in = x2 + (entersStart ? -9 : 9) * u;
        way.lineTo(out, y1);
        // There is room to go straight down or up if the way out does not pass the way in. At the
        // designed size, from an end at 100 to a start at 130 they are 107 and 121; with a start
        // at 110 the way in is 101, and the line must turn back.
        if (leavesStart ? in <= out : in >= out) {
            way.lineTo(out, y2);
        } else { // back between the rows
            // Passes the target on the side the link comes from, about where its row meets the
            // next one, so the way back does not run through the bar.
            const double between = y2 > y1 ? to.top() - 5 * u : to.bottom() + 5 * u;
            way.lineTo(out, between);
            way.lineTo(in, between);
            way.lineTo(in, y2);
        }
    }
    way.lineTo(tip, y2);
    return way;
}

void GanttChart::Painter::links() {
    QPainterPath quiet, heads;
    const auto arrow = [&](QPainterPath &path, const Link &link) {
        const QRectF to = c.taskBox(at, *c.rowOf(link.to));
        const double x = link.enters == StartEdge ? to.left() : to.right(), y = to.center().y();
        const double back = x + px(link.enters == StartEdge ? -7 : 7);
        path.moveTo(x, y);
        path.lineTo(back, y - px(4));
        path.lineTo(back, y + px(4));
        path.closeSubpath();
    };
    std::vector<const Link *> loud;
    // At the designed size, a pixel may stand for at most 7200 seconds. Links that are selected or
    // belong to a selected row are drawn at any scale.
    const bool areQuietOnes = double(Ticks::day) / at.perPixel >= px(12); // closer they hide the bars
    for (const Link &link : c.m_links) {
        const bool isLoud =
            link.key == c.m_selectedLink || c.rowOf(link.from)->isSelected || c.rowOf(link.to)->isSelected;
        if (!isLoud && !areQuietOnes)
            continue;
        const QPainterPath path = c.linkPath(at, link);
        if (path.isEmpty())
            continue;
        if (isLoud) {
            // Kept for later, so that these lie on top of the quiet ones, which are drawn together
            // in one path.
            loud.push_back(&link);
            continue;
        }
        quiet.addPath(path);
        arrow(heads, link);
    }
    p.setBrush(Qt::NoBrush);
    p.setPen(QPen(muted, px(1.2), Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
    p.drawPath(quiet);
    p.fillPath(heads, muted);
    for (const Link *link : loud) {
        QPainterPath tip;
        arrow(tip, *link);
        p.setPen(QPen(accentLine, px(link->key == c.m_selectedLink ? 3 : 2), Qt::SolidLine, Qt::FlatCap,
                      Qt::RoundJoin));
        p.drawPath(c.linkPath(at, *link));
        p.fillPath(tip, accentLine);
    }
}

// Load

void GanttChart::countLoad() const {
    if (std::exchange(m_loadState, m_state) == m_state)
        return;
    m_load.clear();
    for (const auto &row : m_rows) {
        if (row && row->bar && row->bar->type == TaskBar && row->bar->load > 0 && row->bar->hasTime()) {
            m_load.emplace_back(row->bar->start, row->bar->load);
            m_load.emplace_back(row->bar->end, -row->bar->load);
        }
    }
    // At the same second the negative changes come first, so a bar that ends as another begins
    // does not add to it. Loads of 2 from 0 to 10 and 3 from 10 to 20 give the sums 2, 0, 3, 0 and
    // never 5.
    std::ranges::sort(m_load);
    double sum = 0;
    // Turns each change into the sum that holds from its second on. The lower bound catches small
    // negative remainders of floating point sums.
    for (auto &[second, load] : m_load)
        load = sum = std::max(0.0, sum + load);
}

// A column for each step of the scale, as high as the most that is needed at once.
void GanttChart::Painter::load() {
    c.countLoad();
    const double high = at.load.height();
    p.setRenderHint(QPainter::Antialiasing, false);
    p.fillRect(at.loadSide, surface);
    // Starting with the critical load keeps its line inside the area even if all loads are lower.
    // With a critical load of 8, a highest of 10 and a height of 100, a unit is 9 pixels and the
    // line lies 72 above the bottom.
    double most = c.m_criticalLoad;
    for (const auto &[second, load] : c.m_load)
        most = std::max(most, load);
    const double perUnit = most > 0 ? high * 0.9 / most : 0;
    const double limit = at.load.bottom() - c.m_criticalLoad * perUnit;
    p.save();
    p.setClipRect(at.load);
    const QList<qint64> steps = lines(scale);
    for (qsizetype i = 0; i + 1 < steps.size() && !c.m_load.empty(); ++i) {
        // The entry before the first later change holds the load at the beginning of the step, or
        // 0 if there is none. The loop then raises it to the highest sum reached before the next
        // step.
        auto next = std::ranges::upper_bound(c.m_load, steps[i], {}, &std::pair<qint64, double>::first);
        double load = next == c.m_load.begin() ? 0 : std::prev(next)->second;
        for (; next != c.m_load.end() && next->first < steps[i + 1]; ++next)
            load = std::max(load, next->second);
        const double left = std::round(at.x(steps[i])) + 1,
                     top = std::round(at.load.bottom() - load * perUnit);
        const QRectF column(left, top, std::round(at.x(steps[i + 1])) - left - 1, at.load.bottom() - top);
        p.fillRect(column, mix(ink, surface, 0.3));
        if (c.m_criticalLoad > 0 && top < limit)
            p.fillRect(QRectF(column.left(), top, column.width(), limit - top), red);
    }
    if (c.m_criticalLoad > 0) {
        p.setPen(QPen(ink, px(1.2), Qt::DashLine));
        p.drawLine(QPointF(at.load.left(), limit), QPointF(at.load.right(), limit));
    }
    p.restore();
    p.fillRect(QRectF(0, at.load.top(), c.rect().width(), 1), soft);
    p.setRenderHint(QPainter::Antialiasing);
}

void GanttChart::Painter::dragged() {
    const Drag *drag = c.m_drag.get();
    if (!drag || !drag->isMoving)
        return;
    if (drag->hit.part == Hit::LinkHandle) {
        const QRectF from = c.taskBox(at, *c.rowOf(drag->hit.row));
        p.setPen(QPen(accentLine, px(2)));
        p.drawLine(QPointF(from.right(), from.center().y()), drag->at);
        const Row *to = c.rowOf(c.rowAtPoint(drag->at.x(), drag->at.y()));
        if (to && to->handle != drag->hit.row && to->bar && to->bar->type == TaskBar) {
            p.setBrush(Qt::NoBrush);
            p.drawRoundedRect(c.taskBox(at, *to).adjusted(-px(3), -px(3), px(3), px(3)), px(5), px(5));
        }
        return;
    }
    // Drags of anything but a bar, such as a scroll bar or a divider, show nothing here.
    const Row *row = drag->isBar() ? c.rowOf(drag->hit.row) : nullptr;
    if (!row || row->shownAt < 0)
        return;
    const QRectF box = c.taskBox(at, *row);
    const double left = at.x(drag->start), right = at.x(drag->end);
    p.save();
    // Begins at the top of the chart, as the band that marks the duration lies just above the time
    // area, but cuts off at its sides.
    p.setClipRect(QRectF(at.time.left(), 0, at.time.width(), at.foot.top()));
    p.setPen(QPen(accentLine, 1, Qt::DashLine));
    for (const double edge : {left, right})
        p.drawLine(QPointF(edge, at.time.top()), QPointF(edge, box.top() - px(4)));
    p.fillRect(QRectF(left, at.time.top() - px(4), right - left, px(4)), accent);
    p.restore();
    const auto moment = [this](qint64 second) {
        const QDateTime when = toMoment(second);
        return c.locale().dayName(when.date().dayOfWeek(), QLocale::ShortFormat) +
               when.toString(u" d/M HH:mm"_s);
    };
    const QString times = moment(drag->start) + u"  →  "_s + moment(drag->end);
    const double wide = strongMetrics.horizontalAdvance(times) + px(20);
    const double most = at.time.right() - wide - px(4);
    const double high = px(28);
    const bool fitsBelow = box.bottom() + px(8) + high < at.time.bottom();
    // The lower bound must not exceed the upper one in std::clamp. If the plate is wider than the
    // time area, both are most, and the plate keeps to the right edge and reaches out on the left.
    const QRectF plate(std::clamp((left + right - wide) / 2, std::min(at.time.left(), most), most),
                       fitsBelow ? box.bottom() + px(8) : box.top() - px(8) - high, wide, high);
    p.setPen(Qt::NoPen);
    p.setBrush(accent);
    p.drawRoundedRect(plate, px(5), px(5));
    p.setPen(contrastTo(accent));
    p.setFont(strong);
    text(plate.adjusted(px(10), 0, 0, 0), times, strongMetrics);
}

} // namespace ui

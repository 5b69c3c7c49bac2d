/*
 * Paints the chart from the back to the front whenever the widget needs it. The constructor reads
 * the layout from places(), the present second, the colours and the fonts once, so the steps of
 * one painting share the same values. paint() then calls the steps in an order that matters: rows
 * and calendar lie under links and bars, the heads and the line of now over them, the frame on
 * top. The scale chosen by ticksOf(), turned into seconds by lines(), gives both the lines behind
 * the bars and the captions above them.
 */
#include "platform/regional.h"
#include "platform/ui/GanttChartPainter.h"
#include "platform/ui/fonts.h"

#include <QLocale>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

constexpr qint64 minute = Ticks::minute, hour = Ticks::hour, day = Ticks::day;

// An entry holds the kind, the count, the seconds between two lines and the width they need. The
// order must stay ascending, since ticksOf() takes the first that fits. A month counts as 28 days,
// its shortest length, so that February has room too. Years need 0 and fit at any zoom.
constexpr Ticks ticks[] = {
    {Ticks::Minutes, 1, minute, 36},       {Ticks::Minutes, 5, 5 * minute, 36},
    {Ticks::Minutes, 15, 15 * minute, 36}, {Ticks::Minutes, 30, 30 * minute, 36},
    {Ticks::Hours, 1, hour, 22},           {Ticks::Hours, 2, 2 * hour, 22},
    {Ticks::Hours, 3, 3 * hour, 22},       {Ticks::Hours, 6, 6 * hour, 22},
    {Ticks::Hours, 12, 12 * hour, 22},     {Ticks::Days, 1, day, 22},
    {Ticks::Weeks, 1, 7 * day, 22},        {Ticks::Months, 1, 28 * day, 32},
    {Ticks::Months, 3, 90 * day, 32},      {Ticks::Years, 1, 365 * day, 0},
};

QDate monthBegin(const QDate &date) {
    return {date.year(), date.month(), 1};
}

} // namespace

// Members are initialised in the order in which the class declares them, whatever the order here.
// headInk reads head, faint reads ink and surface, plainMetrics reads plain, and ticksOf() reads
// the layout, so what they read has to be declared earlier.
GanttChart::Painter::Painter(const GanttChart &chart, QPainter &painter)
    : c(chart), p(painter), at(chart.places()), u(chart.unit()), now(chart.now()), surface(chart.backPaint()),
      ink(chart.forePaint()), head(toQColor(chart.m_headColor)), headInk(contrastTo(head)),
      faint(mix(ink, surface, 0.09)), soft(mix(ink, surface, 0.22)), muted(mix(ink, surface, 0.62)),
      accent(look().accent), accentLine(accentOn(surface)), red(toQColor(chart.m_alertColor)),
      trough(toQColor(chart.m_troughColor)), isNight(luminance(surface) < 127), plain(sized(15)),
      strong(sized(15, 600)), small(sized(13)), smallStrong(sized(13, 600)), plainMetrics(plain),
      strongMetrics(strong), smallMetrics(small), scale(ticksOf()) {
    // Only rows within the visible height are painted. Without rows lastRow is below 0 and
    // firstRow is not, so the loop in rows() doesn't run.
    firstRow = std::max(0, at.positionAt(at.time.top()));
    lastRow = std::min(int(c.m_shown.size()) - 1, at.positionAt(at.time.bottom()));
}

// Sizes are meant for an em of 16 and grow with it: size 15 gives 30 pixels when em() is 32. At
// least 1 remains because QFont takes no pixel size of zero or less.
QFont GanttChart::Painter::sized(double size, int weight) const {
    QFont font = c.font();
    font.setPixelSize(std::max(1, rounded(c.em() * size / 16)));
    font.setWeight(QFont::Weight(weight));
    return font;
}

// In the middle of the height, cut with dots. The painter has the font of the metrics.
void GanttChart::Painter::text(const QRectF &box, const QString &text, const QFontMetricsF &metrics,
                               bool toRight) const {
    if (text.isEmpty() || box.width() <= 0)
        return;
    double wide = metrics.horizontalAdvance(text);
    const bool fits = wide <= box.width();
    const QString cut = fits ? text : metrics.elidedText(text, Qt::ElideRight, box.width());
    if (!fits)
        wide = box.width();
    // drawText() wants the baseline, not the middle. With a centre at 15, ascent 12 and descent 4
    // the baseline is 19, and the letters reach from 7 to 23, evenly around 15.
    const double base = box.center().y() + (metrics.ascent() - metrics.descent()) / 2;
    p.drawText(QPointF(toRight ? box.right() - wide : box.left(), base), cut);
}

// The closest lines whose labels fit. Where hours would stand close, the shifts say more.
Ticks GanttChart::Painter::ticksOf() const {
    // Seconds divided by seconds per pixel is the distance between two lines. At 60 seconds per
    // pixel, half an hour is 30 pixels and misses a need of 36, while an hour is 60 pixels and
    // passes 22, so single hours are chosen.
    const auto *found = std::ranges::find_if(
        ticks, [this](const Ticks &tick) { return double(tick.seconds) / at.perPixel >= px(tick.needs); });
    Ticks chosen = found == std::end(ticks) ? std::end(ticks)[-1] : *found;
    // Only steps of 3, 6 and 12 hours can give way to shifts. Just the kind changes then: seconds
    // stay below a day, by which calendar() and timeHead() pick days as the larger interval.
    if (chosen.seconds < 3 * hour || chosen.seconds >= day)
        return chosen;
    if (shiftsFit())
        chosen.kind = Ticks::Shifts;
    return chosen;
}

bool GanttChart::Painter::shiftsFit() const {
    const QList<QTime> &starts = c.m_shiftStarts;
    if (starts.size() < 2)
        return false;
    // The gap over midnight comes out negative and needs a day added: from 22:00 to 06:00 is -16
    // hours, plus 24 gives 8. The loop then compares the gaps within the day, which needs
    // ascending starts, as setShiftStarts() leaves them.
    qint64 shortest = starts.last().secsTo(starts.first()) + day;
    for (qsizetype i = 1; i < starts.size(); ++i)
        shortest = std::min<qint64>(shortest, starts[i - 1].secsTo(starts[i]));
    return double(shortest) / at.perPixel >= px(20);
}

// From the last one before the visible time to the first one behind it.
QList<qint64> GanttChart::Painter::lines(const Ticks &ticks) const {
    QList<qint64> result;
    // Integer division rounds towards zero, which is only downwards from second 0 on, so the
    // search starts no earlier. firstDay is then the start of the day at the left edge: 200000
    // becomes 172800.
    const qint64 from = std::max<qint64>(0, qint64(at.firstSecond));
    const qint64 to = qint64(at.secondAt(at.time.right()));
    const qint64 firstDay = from / day * day;
    if (ticks.kind == Ticks::Shifts) {
        // Starts a day early because a shift begun the evening before may still run at the left
        // edge.
        for (qint64 date = firstDay - day; date <= to; date += day) {
            for (const QTime &start : c.m_shiftStarts)
                result << date + start.msecsSinceStartOfDay() / 1000;
        }
    } else if (ticks.kind <= Ticks::Days) {
        // The first line is the multiple of the step at or before the left edge: with steps of two
        // hours, 11:30 begins at 10:00.
        for (qint64 second = from / ticks.seconds * ticks.seconds; second <= to + ticks.seconds;
             second += ticks.seconds)
            result << second;
    } else {
        QDate date = toMoment(from).date();
        // Steps back to the start of the interval. A Wednesday is day 3 and goes back 2 days to
        // Monday. With steps of three months, May has (5 - 1) % 3 = 1 and goes back to April.
        date = ticks.kind == Ticks::Weeks    ? date.addDays(1 - date.dayOfWeek())
               : ticks.kind == Ticks::Months ? monthBegin(date).addMonths(-((date.month() - 1) % ticks.count))
                                             : QDate(date.year(), 1, 1);
        // Goes by dates instead of seconds, since months and years differ in length. The second is
        // appended before it is compared, so the list also gets the first line behind the right
        // edge.
        for (qint64 second = 0; second <= to;) {
            second = toSecond(QDateTime(date, QTime(0, 0), Qt::UTC));
            result << second;
            date = ticks.kind == Ticks::Weeks    ? date.addDays(7)
                   : ticks.kind == Ticks::Months ? date.addMonths(ticks.count)
                                                 : date.addYears(ticks.count);
        }
    }
    return result;
}

void GanttChart::Painter::paint() {
    p.fillRect(c.rect(), surface);
    rows();
    calendar();
    p.setRenderHint(QPainter::Antialiasing);
    p.save();
    p.setClipRect(at.time);
    links();
    bars();
    p.restore();
    if (c.m_showsLoad)
        load();
    // listHead() has to come before timeHead(), because it fills the head over the full width of
    // the chart.
    listHead();
    timeHead();
    nowLine();
    dragged();
    foot();
    frame();
}

// Behind the bars: days on which nobody works, shifts, and the lines of the scale.
void GanttChart::Painter::calendar() {
    // Reaches down to the foot, so the lines also run behind the load.
    const QRectF area(at.time.left(), at.time.top(), at.time.width(), at.foot.top() - at.time.top());
    p.save();
    p.setClipRect(area);
    const auto line = [&](qint64 second, const QColor &color) {
        p.fillRect(QRectF(std::round(at.x(second)), area.top(), 1, area.height()), color);
    };
    if (double(day) / at.perPixel >= 2) {
        const QBrush hatch(mix(ink, surface, 0.2), Qt::BDiagPattern);
        for (const qint64 second : lines({Ticks::Days, 1, day, 0})) {
            const QDate date = toMoment(second).date();
            // Qt counts Monday as 1 and Sunday as 7, so the remainder puts Sunday at bit 0 and
            // Saturday at bit 6; a mask of 65 frees both. Single dates in m_freeDates come on top
            // of that.
            if (!(c.m_freeWeekDays >> (date.dayOfWeek() % 7) & 1) && !c.m_freeDates.contains(date))
                continue;
            const QRectF free(at.x(second), area.top(), double(day) / at.perPixel, area.height());
            QColor shade = ink;
            shade.setAlphaF(0.06f);
            p.fillRect(free, shade);
            p.fillRect(free, hatch);
        }
    }
    for (const qint64 second : lines(scale))
        line(second, faint);
    // The shifts also stand out among the hours.
    if (shiftsFit()) {
        p.setPen(QPen(mix(ink, surface, 0.3), 1, Qt::DashLine));
        for (const qint64 second : lines({Ticks::Shifts, 1, hour, 0})) {
            const double x = std::round(at.x(second)) + 0.5;
            p.drawLine(QPointF(x, area.top()), QPointF(x, area.bottom()));
        }
    }
    // One level above the scale: steps within a day get days, days and weeks get months, the rest
    // years. These lines are drawn after the faint ones and cover them where both meet. timeHead()
    // chooses the same way, so its captions stand at these lines.
    const Ticks::Kind larger = scale.seconds < day          ? Ticks::Days
                               : scale.kind < Ticks::Months ? Ticks::Months
                                                            : Ticks::Years;
    for (const qint64 second : lines({larger, 1, day, 0}))
        line(second, soft);
    p.restore();
}

// List part

QString GanttChart::Painter::shown(const Row &row, int col) const {
    const QVariant value = c.cell(row.handle, col);
    const CellKind kind = c.m_columns[size_t(col)].kind;
    if (kind == MomentCell)
        return value.toDateTime().toString(u"dd/MM/yy HH:mm"_s);
    if (kind == DaysCell && value.isValid())
        return localform::fixedText(value.toDouble(), 2) + u' ' + c.m_texts.days;
    return value.typeId() == QMetaType::Double ? localform::numberText(value.toDouble(), 7)
                                               : value.toString();
}

void GanttChart::Painter::areaCells(const Row &row, double top) {
    p.fillRect(QRectF(0, top, at.divider, at.rowHigh), row.isSelected ? accent : mix(ink, surface, 0.06));
    const QColor color = row.isSelected ? contrastTo(accent) : ink;
    const double indent = px(14 * row.depth);
    if (!row.children.empty())
        fonts::drawGlyph(p, QRectF(px(3) + indent, top + px(4), px(18), px(18)),
                         row.isExpanded ? fonts::ArrowDown : fonts::ArrowRight, mix(color, surface, 0.7));
    p.setFont(strong);
    p.setPen(color);
    for (const Places::Cell &cell : at.columns) {
        // The first column leaves room for the arrow even when the row has no children, so
        // captions of one depth line up.
        const double left = cell.left + px(6) + (cell.col == 0 ? px(16) + indent : 0);
        text({left, top, cell.left + cell.width - px(4) - left, at.rowHigh}, shown(row, cell.col),
             strongMetrics, c.m_columns[size_t(cell.col)].kind == DaysCell);
    }
}

void GanttChart::Painter::orderCells(const Row &row, double top) {
    const auto backOf = [&](int col) { return c.cellBackColor(row.handle, col); };
    // The colour of column 0 doubles as the stripe at the left edge. The stripe is drawn last, so
    // it also shows on selected rows; a negative colour means none.
    const int stripe = backOf(0);
    const bool isLate = row.bar && c.isLate(*row.bar);
    if (row.isSelected)
        p.fillRect(QRectF(0, top, at.divider, at.rowHigh), accent);
    const QColor color = row.isSelected ? contrastTo(accent) : ink;
    p.setFont(plain);
    for (const Places::Cell &cell : at.columns) {
        const QRectF box(cell.left, top, cell.width, at.rowHigh);
        const Column &column = c.m_columns[size_t(cell.col)];
        QColor own = color;
        // Selection wins over the red of a late due date, and that wins over the cell's own
        // colour. Only the first two change the colour of the text.
        if (isLate && column.shows == BarDueDate && !row.isSelected) {
            p.fillRect(box, red);
            own = contrastTo(red);
        } else if (!row.isSelected && backOf(cell.col) >= 0) {
            p.fillRect(box, mix(toQColor(backOf(cell.col)), surface, isNight ? 0.3 : 0.38));
        }
        p.setPen(own);
        const double left = cell.left + px(6) + (cell.col == 0 ? px(2 + 14 * row.depth) : 0);
        text({left, top, box.right() - px(4) - left, at.rowHigh}, shown(row, cell.col), plainMetrics,
             column.kind == DaysCell || column.kind == NumberCell);
    }
    if (stripe >= 0)
        p.fillRect(QRectF(0, top, px(5), at.rowHigh), toQColor(stripe));
}

void GanttChart::Painter::rows() {
    p.save();
    p.setClipRect(QRectF(0, at.list.top(), c.rect().width(), at.list.height()));
    for (int position = firstRow; position <= lastRow; ++position) {
        const Row &row = *c.rowOf(c.m_shown[size_t(position)]);
        const double top = at.rowTop(position);
        row.isArea ? areaCells(row, top) : orderCells(row, top);
        if (row.isSelected) {
            QColor band = accent;
            band.setAlphaF(isNight ? 0.3f : 0.12f);
            p.fillRect(QRectF(at.time.left(), top, at.time.width(), at.rowHigh), band);
        }
        p.fillRect(QRectF(0, top + at.rowHigh - 1, at.time.right(), 1), faint);
    }
    p.restore();
}

// Heads, foot and what lies over everything

void GanttChart::Painter::listHead() {
    p.fillRect(QRectF(0, 0, c.rect().width(), at.head.height()), head);
    const QFont captions = sized(15, 500);
    const QFontMetricsF metrics(captions);
    for (const Places::Cell &cell : at.columns) {
        const bool isSorted = cell.col == c.m_sortedColumn;
        const double right = cell.left + cell.width - px(isSorted ? 18 : 4);
        p.setFont(captions);
        p.setPen(headInk);
        text({cell.left + px(6), 0, right - cell.left - px(6), at.head.height()},
             c.m_columns[size_t(cell.col)].caption, metrics, c.m_columns[size_t(cell.col)].kind == DaysCell);
        if (isSorted)
            fonts::drawGlyph(p, QRectF(right, at.head.center().y() - px(8), px(16), px(16)),
                             c.m_sortedUp ? fonts::ArrowUp : fonts::ArrowDown, headInk);
        p.fillRect(QRectF(std::round(cell.left + cell.width) - 1, 0, 1, at.head.height()),
                   mix(headInk, head, 0.2));
    }
}

void GanttChart::Painter::timeHead() {
    const QRectF &box = at.timeHead;
    const double half = box.height() / 2;
    const QLocale locale = c.locale();
    const double here = at.x(now);
    p.save();
    p.setClipRect(box);
    const QFontMetricsF strongSmall(smallStrong);
    // Above the day, month or year ...
    const Ticks::Kind above = scale.seconds < day          ? Ticks::Days
                              : scale.kind < Ticks::Months ? Ticks::Months
                                                           : Ticks::Years;
    const QList<qint64> larger = lines({above, 1, day, 0});
    for (qsizetype i = 0; i < larger.size(); ++i) {
        const double left = at.x(larger[i]);
        const double right = i + 1 < larger.size() ? at.x(larger[i + 1]) : box.right();
        const QDate date = toMoment(larger[i]).date();
        const bool isPresent = now >= larger[i] && (i + 1 == larger.size() || now < larger[i + 1]);
        const QFontMetricsF &metrics = isPresent ? strongSmall : smallMetrics;
        // The caption of an interval that began before the left edge sticks to that edge, so the
        // day, month or year stays named while scrolling.
        const double from = std::max(left, box.left()) + px(5);
        const QString shortDay = date.toString(u"d/M"_s);
        QString caption =
            above == Ticks::Days ? locale.dayName(date.dayOfWeek(), QLocale::ShortFormat) + u' ' + shortDay
            : above == Ticks::Months ? locale.standaloneMonthName(date.month()) + date.toString(u" yyyy"_s)
                                     : date.toString(u"yyyy"_s);
        if (above == Ticks::Days && metrics.horizontalAdvance(caption) > right - from)
            caption = shortDay;
        p.fillRect(QRectF(std::round(left), 0, 1, box.height()), mix(headInk, head, 0.25));
        p.setFont(isPresent ? smallStrong : small);
        p.setPen(headInk);
        // What doesn't fit its interval is left out, except in one that reaches past the right
        // edge, where the clip cuts it.
        if (metrics.horizontalAdvance(caption) <= right - from || right > box.right())
            text({from, 0, metrics.horizontalAdvance(caption) + 1, half}, caption, metrics);
    }
    // ... and below it the lines of the scale.
    const QColor pale = mix(headInk, head, 0.7);
    p.setFont(small);
    for (const qint64 second : lines(scale)) {
        const double x = std::round(at.x(second));
        const QDateTime when = toMoment(second);
        // Full hours show without minutes: a shift at 14:00 reads 14, one at half past six reads
        // 6:30. Weeks show the date of their Monday. Years stay empty, as the upper half already
        // names them.
        const QString caption = scale.kind == Ticks::Minutes ? when.toString(u"HH:mm"_s)
                                : scale.kind <= Ticks::Shifts
                                    ? when.toString(when.time().minute() ? u"H:mm"_s : u"H"_s)
                                : scale.kind <= Ticks::Weeks ? when.toString(u"d"_s)
                                : scale.kind == Ticks::Months
                                    ? locale.standaloneMonthName(when.date().month(), QLocale::ShortFormat)
                                    : QString();
        const double wide = smallMetrics.horizontalAdvance(caption);
        p.fillRect(QRectF(x, box.bottom() - px(6), 1, px(6)), pale);
        p.setPen(pale);
        // The clock stands there.
        if (x + px(4) + wide < here - px(20) || x + px(4) > here + px(20))
            text({x + px(4), half, wide + 1, half}, caption, smallMetrics);
    }
    p.restore();
}

void GanttChart::Painter::nowLine() {
    const double here = std::round(at.x(now));
    if (here < at.time.left() || here > at.time.right())
        return;
    const double half = at.timeHead.height() / 2;
    // Starts in the lower half of the head and goes on to the foot, so it crosses the load as
    // well.
    p.fillRect(QRectF(here - px(0.8), half, std::max(1.0, px(1.6)), at.foot.top() - half), ink);
    const QString clock = toMoment(now).toString(u"HH:mm"_s);
    const QFontMetricsF metrics(smallStrong);
    const double wide = metrics.horizontalAdvance(clock) + px(10);
    const double left = std::clamp(here - wide / 2, at.time.left(), at.time.right() - wide);
    const QRectF plate(left, half + px(2), wide, half - px(4));
    p.setPen(Qt::NoPen);
    p.setBrush(ink);
    p.drawRoundedRect(plate, px(3), px(3));
    p.setPen(surface);
    p.setFont(smallStrong);
    text(plate.adjusted(px(5), 0, 0, 0), clock, metrics);
}

void GanttChart::Painter::foot() {
    p.fillRect(at.foot, trough);
    p.fillRect(at.rowsBar, trough);
    p.setPen(Qt::NoPen);
    p.setBrush(mix(contrastTo(trough), trough, 0.38));
    const auto thumb = [this](const QRectF &box, double inset) {
        if (!box.isEmpty())
            p.drawRoundedRect(box.adjusted(inset, inset, -inset, -inset), px(5), px(5));
    };
    thumb(Places::thumb(at.rowsBar, 0, double(c.m_shown.size()) * at.rowHigh, c.m_top,
                        c.m_top + at.time.height()),
          px(3));
    // Column 0 doesn't scroll and isn't counted. With 3 others visible and a last left column of 4
    // the range is 1 to 7, and at left column 2 the thumb covers 2 to 5. If the last left column
    // is 1, range and view are equal and there is no thumb.
    const int columns = int(at.columns.size()) - 1;
    const int lastLeft = c.lastLeftColumn();
    thumb(Places::thumb(at.listBar, 1, lastLeft + columns, c.m_leftColumn, c.m_leftColumn + columns), px(7));
    // timeRange() depends on m_left, so its range could change under a thumb being dragged. During
    // such a drag the range kept with the drag is used instead.
    const auto [first, last] =
        c.m_drag && c.m_drag->hit.part == Hit::TimeBar ? c.m_drag->range : c.timeRange();
    thumb(Places::thumb(at.timeBar, first, last, at.firstSecond, at.secondAt(at.time.right())), px(7));
    // The order has to match the captions in m_texts.units, since both are read with the same
    // index.
    constexpr int buttonUnits[] = {YearUnit, MonthUnit, DayUnit, HourUnit};
    const QFontMetricsF metrics(smallStrong);
    p.setFont(smallStrong);
    for (size_t i = 0; i < at.units.size() && i < std::size(buttonUnits); ++i) {
        const bool isPresent = c.m_unit == buttonUnits[i];
        if (isPresent) {
            p.setPen(Qt::NoPen);
            p.setBrush(accent);
            p.drawRoundedRect(at.units[i], px(4), px(4));
        }
        p.setPen(isPresent ? contrastTo(accent) : contrastTo(trough));
        const QString &name = c.m_texts.units[qsizetype(i)];
        text(at.units[i].adjusted((at.units[i].width() - metrics.horizontalAdvance(name)) / 2, 0, 0, 0), name,
             metrics);
    }
}

void GanttChart::Painter::frame() {
    p.setRenderHint(QPainter::Antialiasing, false);
    if (at.divider > 0) {
        p.fillRect(QRectF(at.divider, 0, at.time.left() - at.divider, c.rect().height()),
                   mix(ink, surface, 0.16));
        p.fillRect(QRectF(at.divider + std::floor((at.time.left() - at.divider) / 2),
                          c.rect().height() / 2.0 - px(14), 1, px(28)),
                   mix(ink, surface, 0.5));
    }
    p.setBrush(Qt::NoBrush);
    p.setPen(c.hasFocus() ? QPen(accentLine, 2) : QPen(mix(ink, surface, 0.2), 1));
    const int inset = c.hasFocus() ? 1 : 0;
    // A pen draws the right and bottom edges one pixel beyond the size of the rectangle, hence the
    // -1. With focus the pen is 2 wide and moves inwards by 1, so its outer half isn't lost.
    p.drawRect(c.rect().adjusted(inset, inset, -1, -1));
}

void GanttChart::paintEvent(QPaintEvent *) {
    // The rows have to be arranged before the Painter is built, because its constructor already
    // reads the size of m_shown.
    arrangeRows();
    spanSummaries();
    QPainter painter(this);
    Painter(*this, painter).paint();
}

} // namespace ui

/*
 * Works out where the parts of the chart lie and moves the view over time, rows and columns. The
 * view is held in a few members: m_left and m_perPixel for time, m_top for rows, m_leftColumn and
 * m_listPart for the list. places() computes the layout from them anew at each call and stores
 * nothing, so a call made after a change sees the new state. keepInside() brings rows and columns
 * back into range, and tellLoadPlace() reports when the area beside the load has moved.
 */
#include "platform/ui/Form.h"
#include "platform/ui/GanttChartParts.h"

#include <QEvent>
#include <QFontMetricsF>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

// How wide a day of the designed size is when somebody chooses a unit.
struct UnitSize {
    int unit;
    double day;
};
// Pixels for one day at unit 1. HourUnit gives 1440 / 24 = 60 pixels an hour, MinuteUnit 12 a
// minute and SecondUnit 3 a second.
constexpr UnitSize unitSizes[] = {{YearUnit, 0.36},     {MonthUnit, 4},   {WeekUnit, 15},
                                  {DayUnit, 105},       {HourUnit, 1440}, {MinuteUnit, 17'280},
                                  {SecondUnit, 259'200}};
constexpr int buttonUnits[] = {YearUnit, MonthUnit, DayUnit, HourUnit};
constexpr double secondsOfDay = 86400;
constexpr double widestDay = 518'400, narrowestDay = 0.1;

double dayOf(int unit) {
    const auto *found = std::ranges::find(unitSizes, unit, &UnitSize::unit);
    // An unknown unit counts as DayUnit, which therefore has to stay in the table, or this call
    // would never end.
    return found == std::end(unitSizes) ? dayOf(DayUnit) : found->day;
}

// The unit with a button whose days are the most alike.
int unitFor(double day) {
    // Compares ratios, not differences. A day of 500 pixels is 4.8 times the 105 of DayUnit, while
    // the 1440 of HourUnit is only 2.9 times as wide, so hours win, although 105 is nearer by
    // plain distance.
    return *std::ranges::min_element(buttonUnits, {},
                                     [day](int unit) { return std::abs(std::log(dayOf(unit) / day)); });
}

} // namespace

int GanttChart::rowHigh() const {
    return rounded(26 * unit());
}

// No column is narrower than its caption or than a date.
void GanttChart::measureColumns() {
    const QFontMetricsF metrics(font());
    const double date = metrics.horizontalAdvance(u"00/00/00 00:00"_s);
    m_columnWidths.resize(m_columns.size());
    for (size_t i = 0; i < m_columns.size(); ++i) {
        const Column &column = m_columns[i];
        // A column without a width of its own wants 116, or 0 if it shows a moment, where the date
        // decides.
        const double wanted = (column.width ? column.width : column.kind == MomentCell ? 0 : 116) * unit();
        const double needed =
            std::max(metrics.horizontalAdvance(column.caption), column.kind == MomentCell ? date : 0);
        m_columnWidths[i] = std::ceil(std::max(wanted, needed + 14 * unit()));
    }
}

GanttChart::Places GanttChart::places() const {
    const double u = unit();
    // Where rows stay small to show more of them, the buttons below are still for fingers.
    const auto *form = qobject_cast<const Form *>(window());
    const double grown = form ? form->growth() : 1;
    Places p;
    const double wide = QWidget::width(), high = QWidget::height();
    const double headHigh = std::round(46 * u), footHigh = std::round(40 * std::max(u, grown)),
                 barWide = std::round(14 * u);
    const double divider = std::round(5 * u);
    // The list ends at the nearest edge of a column.
    const double room = wide * m_listPart;
    for (size_t i = 0; i < m_columnWidths.size(); ++i) {
        // A column joins the list if its middle lies within the room. With columns of 100 and a
        // room of 240, the third has its middle at 250 and stays out, so the divider is at 200.
        // The first joins in any case.
        if (i > 0 && p.divider + m_columnWidths[i] / 2 > room)
            break;
        p.divider += m_columnWidths[i];
    }
    p.divider = std::min(p.divider, wide - barWide - divider - 40 * u);
    // The first column stays, the others pass; the last one that fits takes the rest.
    double left = 0;
    for (size_t i = 0; i < m_columnWidths.size(); i = i == 0 ? size_t(std::max(1, m_leftColumn)) : i + 1) {
        // The second column is taken even if it doesn't fit whole, and is then cut at the divider;
        // from the third on, one that doesn't fit ends the loop.
        if (left + m_columnWidths[i] > p.divider + 0.5 && p.columns.size() > 1)
            break;
        p.columns.push_back({int(i), left, std::min(m_columnWidths[i], p.divider - left)});
        left += m_columnWidths[i];
        if (left >= p.divider)
            break;
    }
    if (!p.columns.empty())
        p.columns.back().width = p.divider - p.columns.back().left;

    // The load gives way so that one row stays visible; if nothing is left for it, max() below
    // turns the negative height into 0.
    const double load = m_showsLoad ? std::min(loadHeight(), high - headHigh - footHigh - rowHigh()) : 0;
    const double bottom = high - footHigh - std::max(0.0, load);
    const double timeLeft = p.divider > 0 ? p.divider + divider : 0;
    p.head = {0, 0, p.divider, headHigh};
    p.timeHead = {timeLeft, 0, wide - timeLeft - barWide, headHigh};
    p.list = {0, headHigh, p.divider, bottom - headHigh};
    p.time = {timeLeft, headHigh, wide - timeLeft - barWide, bottom - headHigh};
    p.load = {timeLeft, bottom, wide - timeLeft - barWide, high - footHigh - bottom};
    p.loadSide = {0, bottom, p.divider, high - footHigh - bottom};
    p.foot = {0, high - footHigh, wide, footHigh};
    p.firstSecond = m_left;
    p.perPixel = m_perPixel;
    p.rowHigh = rowHigh();
    p.firstRowTop = headHigh - std::round(m_top);
    p.rowsBar = {wide - barWide, headHigh, barWide, bottom - headHigh};
    const double barHigh = std::round(24 * u), barTop = p.foot.top() + std::round((footHigh - barHigh) / 2);
    p.listBar = {0, barTop, p.divider, barHigh};
    const QFontMetricsF metrics(font());
    double right = wide - std::round(4 * u);
    p.units.resize(size_t(m_texts.units.size()));
    for (qsizetype i = m_texts.units.size() - 1; i >= 0; --i) {
        const double own = std::ceil(metrics.horizontalAdvance(m_texts.units[i]) + 18 * u);
        p.units[size_t(i)] = {right - own, p.foot.top() + u, own, footHigh - 2 * u};
        right -= own + 2 * u;
    }
    p.timeBar = {timeLeft, barTop, std::max(0.0, right - timeLeft - 8 * u), barHigh};
    return p;
}

QRectF GanttChart::Places::thumb(const QRectF &trough, double first, double last, double from, double to) {
    const bool isUpright = trough.height() > trough.width();
    const double length = isUpright ? trough.height() : trough.width();
    const double thick = isUpright ? trough.width() : trough.height();
    const double whole = std::max(last - first, to - from);
    if (whole <= 0 || to - from >= whole)
        return {};
    const double size = std::max((to - from) / whole * length, 2 * thick);
    // Spreads the scrolled share over the free run of the thumb, so it reaches both ends even at
    // its minimum size. With a trough 200 long and 14 thick, a range of 0 to 1000 and a view from
    // 250 to 350, the size is 28 instead of 20 and the offset 250 / 900 * 172, about 48.
    const double at = (from - first) / (whole - (to - from)) * (length - size);
    return isUpright ? QRectF(trough.left(), trough.top() + at, thick, size)
                     : QRectF(trough.left() + at, trough.top(), size, thick);
}

// Time

double GanttChart::xOf(const QDateTime &when) const {
    return places().x(toSecond(when));
}

// The point stays over its second.
void GanttChart::zoomTo(double secondsPerPixel, double fixedX, std::optional<int> unit) {
    const Places p = places();
    const double u = this->unit();
    const double fixed = p.secondAt(fixedX);
    m_perPixel =
        std::clamp(secondsPerPixel, secondsOfDay / (widestDay * u), secondsOfDay / (narrowestDay * u));
    // Solved so that the fixed second keeps its pixel. If second 7000 is 100 pixels from the left
    // edge and the new scale is 30 seconds per pixel, the view begins at 4000.
    m_left = fixed - (fixedX - p.time.left()) * m_perPixel;
    const int next = unit.value_or(unitFor(secondsOfDay / m_perPixel / u));
    const bool isNew = std::exchange(m_unit, next) != next;
    update();
    if (isNew)
        emit timeUnitChanged();
}

// Around the line of now when it can be seen.
void GanttChart::showUnit(int unit) {
    const Places p = places();
    const double here = p.x(now());
    const bool isSeen = here > p.time.left() && here < p.time.right();
    zoomTo(secondsOfDay / (dayOf(unit) * this->unit()), isSeen ? here : p.time.center().x(), unit);
}

void GanttChart::setTimeUnit(int unit) {
    if (unit != m_unit) // else what the user has zoomed stays
        showUnit(unit);
}

double GanttChart::visibleSeconds() const {
    return places().time.width() * m_perPixel;
}

void GanttChart::setVisibleSeconds(double seconds, double fixedX) {
    const QRectF time = places().time;
    // A negative fixedX means the left edge. At least one pixel of width is assumed, so a chart
    // without room doesn't divide by zero.
    zoomTo(seconds / std::max(1.0, time.width()), fixedX < 0 ? time.left() : fixedX);
}

QDateTime GanttChart::firstVisible() const {
    return toMoment(std::llround(m_left));
}

void GanttChart::setFirstVisible(const QDateTime &when) {
    m_left = double(toSecond(when));
    m_hasPlace = true;
    update();
}

void GanttChart::scrollToDate(const QDateTime &when) {
    const double second = double(toSecond(when));
    if (second <= 0 || (m_hasPlace && second >= m_left && second < m_left + visibleSeconds()))
        return;
    m_left = second - visibleSeconds() / 2;
    m_hasPlace = true;
    update();
}

// The first filling shows what runs now and what comes next, or the first bars when all are elsewhere.
void GanttChart::placeFirstTime() {
    spanSummaries();
    if (m_hasPlace)
        return;
    const bool isEmpty = m_lastEnd == 0; // the first bars may come elsewhere
    const double here = double(now());
    const double seen = visibleSeconds();
    const bool isPlanNear =
        isEmpty || (double(m_firstStart) < here + seen && double(m_lastEnd) > here - seen);
    // With the plan near, now stands a fifth of the view from the left; otherwise the first bar
    // stands a twentieth from it. Without bars m_hasPlace stays false, so the next call places the
    // view again.
    m_left = isPlanNear ? here - seen / 5 : double(m_firstStart) - seen / 20;
    m_hasPlace = !isEmpty;
}

std::pair<double, double> GanttChart::timeRange() const {
    spanSummaries();
    const double seen = visibleSeconds();
    const double first = m_lastEnd ? double(m_firstStart) - seen / 2 : m_left;
    const double last = m_lastEnd ? double(m_lastEnd) + seen / 2 : m_left + seen;
    // The view itself is included, so the thumb stays within its trough even when scrolled far
    // past the bars.
    return {std::min(first, m_left), std::max(last, m_left + seen)};
}

void GanttChart::scrollTime(double pixels) {
    m_left += pixels * m_perPixel;
    m_hasPlace = true;
    update();
}

void GanttChart::setShiftStarts(QList<QTime> starts) {
    // shiftsFit() needs ascending starts, and two equal ones would give it a gap of 0 and hide the
    // shifts.
    std::ranges::sort(starts);
    starts.erase(std::unique(starts.begin(), starts.end()), starts.end());
    assign(m_shiftStarts, starts);
}

// Rows and columns

void GanttChart::keepInside() {
    arrangeRows();
    const double most = double(m_shown.size()) * rowHigh() - places().time.height();
    m_top = std::clamp(m_top, 0.0, std::max(0.0, most));
    m_leftColumn = std::clamp(m_leftColumn, 1, std::max(1, lastLeftColumn()));
}

void GanttChart::scrollRows(double pixels) {
    m_top += pixels;
    keepInside();
    update();
}

// The first one with which the last column can be seen.
int GanttChart::lastLeftColumn() const {
    if (m_columns.size() < 2)
        return 1;
    double room = places().divider - m_columnWidths[0];
    int col = int(m_columns.size());
    // Goes back from the last column while the columns fit beside column 0. With a room of 200 and
    // widths of 80, 90 and 100 for columns 1 to 3, column 3 leaves 100, column 2 leaves 10 and
    // column 1 no longer fits, so the result is 2.
    while (col > 1 && (room -= m_columnWidths[size_t(col) - 1]) >= -0.5)
        --col;
    return std::min(col, int(m_columns.size()) - 1);
}

void GanttChart::scrollList(int columns) {
    m_leftColumn += columns;
    keepInside();
    update();
}

void GanttChart::setListPart(double share) {
    m_listPart = std::clamp(share, 0.0, 0.9);
    keepInside();
    update();
    tellLoadPlace();
}

void GanttChart::ensureRowVisible(int row) {
    // The parents are opened before arrangeRows() runs, so that the place read from shownAt below
    // already counts the newly opened rows.
    for (int above = parentRow(row); above > 0; above = parentRow(above))
        expand(above);
    arrangeRows();
    if (row <= 0 || !rowOf(row))
        return;
    const double top = rowOf(row)->shownAt * rowHigh();
    m_top = std::clamp(m_top, top + rowHigh() - places().time.height(), top);
    keepInside();
    update();
}

// Load

void GanttChart::showLoad(bool on) {
    m_showsLoad = on;
    changed();
    tellLoadPlace();
}

void GanttChart::setLoadHeight(double pixels) {
    m_loadHeight = pixels;
    changed();
    tellLoadPlace();
}

double GanttChart::loadHeight() const {
    // Zero or less means a quarter of the chart's height; places() may still shrink the result.
    return std::floor(m_loadHeight > 0 ? m_loadHeight : QWidget::height() / 4.0);
}

void GanttChart::setCriticalLoad(double load) {
    assign(m_criticalLoad, load);
}

void GanttChart::tellLoadPlace() {
    if (!m_showsLoad || m_updating)
        return;
    const QRectF side = places().loadSide;
    // Emits only when the rectangle differs from the last one told, so this can be called after
    // any change.
    if (std::exchange(m_toldLoadPlace, side) != side)
        emit histogramRect(side.left(), side.top(), side.width(), side.height());
}

void GanttChart::resizeEvent(QResizeEvent *event) {
    Widget::resizeEvent(event);
    keepInside();
    tellLoadPlace();
}

// The font gives the size of everything.
void GanttChart::changeEvent(QEvent *event) {
    if (event->type() == QEvent::FontChange) {
        // The zoom follows the font: from unit 1 to 2, 60 seconds per pixel become 30 and a top of
        // 100 becomes 200, so bars and rows grow with the text. Columns are measured before
        // keepInside(), which needs their new widths.
        const double former = std::exchange(m_scaledUnit, unit());
        m_perPixel *= former / m_scaledUnit;
        m_top *= m_scaledUnit / former;
        measureColumns();
        keepInside();
        tellLoadPlace();
    }
    Widget::changeEvent(event);
}

} // namespace ui

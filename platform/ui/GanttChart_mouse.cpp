/*
 * Turns mouse, touch, wheel and keys into selecting, dragging, scrolling, zooming and editing.
 * hitAt names what lies under a point; a left press keeps that in m_drag, dragTo follows the
 * pointer, and the release either applies the drag through endDrag or acts as a click. Bars
 * changed by hand end in moveByUser, which notes a step for undo. A finger either scrolls the
 * chart itself or is replayed as mouse events, so that it takes the same path. Signals can change
 * rows or even delete the chart midway, which is why rows are looked up again after them.
 */
#include "platform/ui/GanttChartParts.h"

#include <QApplication>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QToolTip>
#include <QTouchEvent>
#include <QWheelEvent>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

// Times that a dragged bar snaps to: the shortest one that is still a step for the hand.
qint64 snapOf(double secondsPerPixel) {
    constexpr qint64 steps[] = {60, 300, 900, 1800, 3600, 6 * 3600, 12 * 3600, 86400};
    // At 400 seconds a pixel a step needs at least 600 seconds, so 900 is taken. When even a day
    // is too short for that, a day it stays.
    const auto *found =
        std::ranges::find_if(steps, [=](qint64 step) { return double(step) >= 1.5 * secondsPerPixel; });
    return found == std::end(steps) ? 86400 : *found;
}

// The nearest multiple of the step: 1000 with a step of 300 gives 3.33, rounded to 3, so 900.
qint64 snapped(double second, qint64 step) {
    return std::llround(second / double(step)) * step;
}

} // namespace

// What stands where

QRectF GanttChart::linkHandle(int row) const {
    // Only a task bar that is selected alone in an editable chart has the handle; otherwise the
    // box is empty.
    if (!m_editable || m_selected.size() != 1 || m_selected.first() != row || barType(row) != TaskBar)
        return {};
    const QRectF box = taskBox(places(), *rowOf(row));
    const double size = std::round(12 * unit());
    return {box.right() + 5 * unit(), box.center().y() - size / 2, size, size};
}

GanttChart::Hit GanttChart::hitAt(QPointF point) const {
    // Rows and summary spans are brought up to date first, since the places and m_shown are read
    // from here on.
    arrangeRows();
    spanSummaries();
    const Places at = places();
    // The foot lies below the rows and is settled first, so nothing further down has to exclude
    // it.
    if (point.y() >= at.foot.top()) {
        const auto unit =
            std::ranges::find_if(at.units, [&](const QRectF &box) { return box.contains(point); });
        // The index of the button travels in col, from which mouseReleaseEvent picks the unit.
        if (unit != at.units.end())
            return {.part = Hit::Unit, .col = int(unit - at.units.begin())};
        return {.part = at.listBar.contains(point)   ? Hit::ListBar
                        : at.timeBar.contains(point) ? Hit::TimeBar
                                                     : Hit::Nothing};
    }
    if (at.rowsBar.contains(point))
        return {.part = Hit::RowsBar};
    // The grip reaches 6 units to each side of the middle of the gap, and being tested before the
    // cells and the bars it wins over both. A list without width has no grip.
    if (at.divider > 0 && std::abs(point.x() - (at.divider + at.time.left()) / 2) <= 6 * unit())
        return {.part = Hit::Divider};
    if (at.timeHead.contains(point))
        return {.part = Hit::TimeHead};
    const int position = at.positionAt(point.y());
    const bool isRow = point.y() >= at.time.top() && point.y() < at.time.bottom() && position >= 0 &&
                       size_t(position) < m_shown.size();
    // Positions count the shown rows, m_shown turns them into row numbers, and 0 stands for no
    // row.
    const int row = isRow ? m_shown[size_t(position)] : 0;
    if (point.x() < at.divider)
        return hitInList(at, point, row);
    return at.time.contains(point) ? hitInTime(at, point, row) : Hit{};
}

GanttChart::Hit GanttChart::hitInList(const Places &at, QPointF point, int row) const {
    const bool isHead = at.head.contains(point);
    Hit hit{.part = isHead ? Hit::Head : row ? Hit::Cell : Hit::Nothing, .row = row};
    for (const Places::Cell &cell : at.columns) {
        // Within 5 units of a column's right border, on either side, the head is there for
        // resizing and not for sorting.
        if (isHead && std::abs(point.x() - cell.left - cell.width) <= 5 * unit())
            return {.part = Hit::ColumnEdge, .col = cell.col};
        if (point.x() >= cell.left && point.x() < cell.left + cell.width)
            hit.col = cell.col;
    }
    const bool hasOpener = row && !rowOf(row)->children.empty();
    // The opener's zone grows with the indent: at depth 2 it covers the first 26 + 28 = 54 units.
    // Only a row with children has one.
    if (hasOpener && hit.col == 0 && point.x() < (26 + 14 * rowOf(row)->depth) * unit())
        hit.part = Hit::Opener;
    return hit;
}

GanttChart::Hit GanttChart::hitInTime(const Places &at, QPointF point, int row) const {
    if (barType(row) == TaskBar && barOf(row)->hasTime()) {
        const QRectF box = taskBox(at, *rowOf(row));
        const double edge = 6 * unit();
        // A bar of 24 units or less has no edges to pull, or there would be hardly any middle left
        // to move it by.
        const bool hasEdges = box.width() > 4 * edge;
        // Tested before the bar, whose zone reaches half an edge past its end, so the handle wins
        // near it.
        if (linkHandle(row).adjusted(-3, -6, 6, 6).contains(point))
            return {.part = Hit::LinkHandle, .row = row};
        // Only x is compared, so the bar can be taken at any height of its row.
        if (point.x() >= box.left() - edge / 2 && point.x() <= box.right() + edge / 2)
            return {.part = hasEdges && point.x() > box.right() - edge  ? Hit::BarRight
                            : hasEdges && point.x() < box.left() + edge ? Hit::BarLeft
                                                                        : Hit::Bar,
                    .row = row};
    }
    // Links come after bars, so a link that runs behind a bar can't be hit there.
    const QString link = linkAtPoint(point.x(), point.y());
    return {.part = link.isEmpty() ? Hit::Time : Hit::Link, .row = row, .link = link};
}

int GanttChart::rowAtPoint(double x, double y) const {
    return hitAt({x, y}).row;
}

QString GanttChart::linkAtPoint(double x, double y) const {
    arrangeRows();
    const Places at = places();
    if (!at.time.contains(x, y))
        return {};
    const double near = 4 * unit();
    // Where links cross, the first one in m_links is found.
    for (const Link &link : m_links) {
        const QPainterPath path = linkPath(at, link);
        for (int i = 1; i < path.elementCount(); ++i) {
            // A segment that runs left or up has a negative size, so it is normalized before it is
            // widened by 4 units on each side.
            const QRectF line = QRectF(path.elementAt(i - 1), QPointF(path.elementAt(i))).normalized();
            if (line.adjusted(-near, -near, near, near).contains(x, y))
                return link.key;
        }
    }
    return {};
}

// Empty for a row without a bar and for one that isn't shown, whose shownAt is negative.
QRectF GanttChart::barBox(int row) const {
    arrangeRows();
    spanSummaries();
    return barOf(row) && rowOf(row)->shownAt >= 0 ? taskBox(places(), *rowOf(row)) : QRectF();
}

// Also empty when the column is scrolled out of the list; editCell scrolls until it no longer is.
QRectF GanttChart::cellBox(int row, int col) const {
    arrangeRows();
    const Places at = places();
    const auto cell = std::ranges::find(at.columns, col, &Places::Cell::col);
    if (row <= 0 || !rowOf(row) || rowOf(row)->shownAt < 0 || cell == at.columns.end())
        return {};
    return {cell->left, at.rowTop(rowOf(row)->shownAt), cell->width, at.rowHigh};
}

// Selecting

void GanttChart::selectOnly(int row) {
    if (m_selected.size() == 1 && m_selected.first() == row)
        return;
    // The marks are cleared by hand and then the list, so that both agree again before setSelected
    // adds the one row.
    for (const int other : std::as_const(m_selected))
        rowOf(other)->isSelected = false;
    m_selected.clear();
    setSelected(row, true);
}

void GanttChart::pressRow(const Hit &hit, Qt::KeyboardModifiers modifiers) {
    // A press anywhere but on a link carries an empty key and so lets go of the selected link. A
    // press on a link leaves the rows as they are.
    m_selectedLink = hit.link;
    update();
    if (!hit.link.isEmpty() || !hit.row || !m_selectsOnPress)
        return;
    if (modifiers.testFlag(Qt::ControlModifier)) {
        setSelected(hit.row, !isSelected(hit.row));
    } else if (modifiers.testFlag(Qt::ShiftModifier) && !m_selected.isEmpty()) {
        const auto [first, last] = std::minmax(rowOf(m_selected.last())->shownAt, rowOf(hit.row)->shownAt);
        const std::vector<int> shown = m_shown; // a handler may change the rows
        // If the row selected last is hidden, its position is negative and the range begins at the
        // top row.
        for (int position = std::max(0, first); position <= last; ++position)
            setSelected(shown[size_t(position)], true);
    } else {
        selectOnly(hit.row);
    }
}

// What a user opens stays open when the chart is filled anew.
void GanttChart::toggleByUser(int row) {
    const bool open = !isExpanded(row);
    // Remembered by the row's data and not by its number, because numbers don't outlast a new
    // filling.
    if (open)
        m_opened.insert(rowData(row));
    else
        m_opened.remove(rowData(row));
    expand(row, open);
}

// Dragging

bool GanttChart::mayChange(int row, BarValue how) const {
    // Anything other than BarMovable asks for resizing. Summaries and other types can't be changed
    // by hand at all.
    const Bar *bar = barOf(row);
    return m_editable && bar && bar->type == TaskBar &&
           (how == BarMovable ? bar->isMovable : bar->isResizable);
}

void GanttChart::mousePressEvent(QMouseEvent *event) {
    // A press overrides a cell edit that is still waiting for its timer.
    m_editSoon.stop();
    // Written before hitAt looks, since the new value may move the bar under the pointer.
    endEdit();
    const Hit hit = hitAt(event->position());
    // The second press of a double one does not begin to write, nor does one that adds a row to several.
    const bool wasSelected =
        event->type() == QEvent::MouseButtonPress && m_selectsOnPress && isSelected(hit.row);
    // Selecting tells others, who may delete the chart; alive is then null and no member may be
    // touched.
    const QPointer<GanttChart> alive(this);
    if (hit.row)
        pressRow(hit, event->modifiers());
    const bool isGone = !alive || (hit.row && !rowOf(hit.row)); // by who heard of the selection
    if (isGone || event->button() != Qt::LeftButton)
        return;
    // Holds the scroll positions as they were at the press. Each move is reckoned from these and
    // not from the last move, so no rounding adds up.
    m_drag = std::make_unique<Drag>();
    *m_drag = {.hit = hit,
               .began = event->position(),
               .at = event->position(),
               .wasSelected = wasSelected,
               .left = m_left,
               .top = m_top,
               .leftColumn = m_leftColumn,
               .range = timeRange()};
    // The time under the pointer, against which dragBar's shift is measured, so a scroll during
    // the drag counts as well.
    m_drag->grabbed = places().secondAt(event->position().x());
    // The second press of a double one only opens.
    if (event->type() == QEvent::MouseButtonDblClick && (m_drag->isBar() || hit.part == Hit::LinkHandle))
        m_drag->hit.part = Hit::Nothing;
    if (hit.part == Hit::ColumnEdge)
        m_drag->width = m_columnWidths[size_t(hit.col)];
    // An edge that can't be resized pulls the whole bar if that may move; if neither is allowed,
    // the press pulls the chart.
    if (const Bar *bar = m_drag->isBar() ? barOf(hit.row) : nullptr) {
        m_drag->start = bar->start;
        m_drag->end = bar->end;
        // What may not be moved is a place to pull the chart by.
        if (!mayChange(hit.row, hit.part == Hit::Bar ? BarMovable : BarResizable))
            m_drag->hit.part = mayChange(hit.row, BarMovable) ? Hit::Bar : Hit::Time;
    }
}

void GanttChart::mouseMoveEvent(QMouseEvent *event) {
    if (m_drag && !event->buttons().testFlag(Qt::LeftButton))
        endDrag(false); // released over a message that the press had opened
    if (m_drag) {
        dragTo(event->position());
        return;
    }
    const Hit hit = hitAt(event->position());
    const bool isEdge = hit.part == Hit::BarLeft || hit.part == Hit::BarRight;
    const bool canDrag = isEdge ? mayChange(hit.row, BarResizable) : mayChange(hit.row, BarMovable);
    // Edges and bars get their cursor only where mayChange allows the drag, so the cursor promises
    // nothing that a press would refuse.
    setCursor(hit.part == Hit::Divider || hit.part == Hit::ColumnEdge ? Qt::SplitHCursor
              : isEdge && canDrag                                     ? Qt::SizeHorCursor
              : hit.part == Hit::Bar && canDrag                       ? Qt::SizeAllCursor
              : hit.part == Hit::LinkHandle                           ? Qt::CrossCursor
              : hit.part == Hit::Link || hit.part == Hit::Unit        ? Qt::PointingHandCursor
                                                                      : Qt::ArrowCursor);
}

// How far a press may stray before it is a drag, for mouse and finger alike.
double GanttChart::play() const {
    return 10 * unit();
}

void GanttChart::dragTo(QPointF point) {
    Drag &drag = *m_drag;
    drag.at = point;
    const QPointF by = point - drag.began;
    // Once moving, always moving: coming back to the starting point doesn't turn the drag into a
    // click again.
    drag.isMoving = drag.isMoving || by.manhattanLength() >= play();
    if (!drag.isMoving)
        return;
    const Places at = places();
    switch (drag.hit.part) {
    case Hit::Bar:
    case Hit::BarLeft:
    case Hit::BarRight:
        dragBar(at.secondAt(point.x()) - drag.grabbed);
        [[fallthrough]];
    case Hit::LinkHandle:
        scrollAtEdge(at, point.x());
        break;
    case Hit::Time:
    case Hit::Link:
        // The chart follows the hand, so contents go against the scroll position. The head of the
        // time only takes part sideways.
        m_top = drag.top - by.y();
        [[fallthrough]];
    case Hit::TimeHead:
        // Pixels become seconds: 50 pixels to the right at 600 seconds a pixel make the left end
        // 30000 seconds earlier.
        m_left = drag.left - by.x() * m_perPixel;
        break;
    case Hit::Divider:
        setListPart((point.x() + 2) / QWidget::width());
        break;
    case Hit::ColumnEdge:
        // At least 20 units stay, so that the edge can still be found and pulled back.
        m_columnWidths[size_t(drag.hit.col)] = std::max(20 * unit(), drag.width + by.x());
        break;
    case Hit::RowsBar:
    case Hit::ListBar:
    case Hit::TimeBar:
        dragThumb(at, by);
        break;
    default:
        return;
    }
    // The cases above set scroll positions without looking at their limits, so this has to follow
    // them.
    keepInside();
    update();
}

// A bar or link that reaches the edge takes the time along.
void GanttChart::scrollAtEdge(const Places &at, double x) {
    const double edge = 24 * unit();
    const bool isAtEdge = x > at.time.right() - edge || x < at.time.left() + edge;
    // Started once and then left running, as a restart at every move would put off its next tick.
    if (isAtEdge && !m_edgeScroll.isActive())
        m_edgeScroll.start(16, this);
    else if (!isAtEdge)
        m_edgeScroll.stop();
}

void GanttChart::dragThumb(const Places &at, QPointF by) {
    const Drag &drag = *m_drag;
    // How far the contents go for a pixel of the handle.
    const auto ratio = [](double whole, double seen, double trough, double thumb) {
        // With 1000 to show, 200 seen, a trough of 200 and a thumb of 40, a pixel moves the
        // contents by 800 / 160 = 5. A thumb that fills the trough gives 0 instead of a division
        // by zero.
        return trough > thumb ? (whole - seen) / (trough - thumb) : 0;
    };
    if (drag.hit.part == Hit::ListBar) {
        // Counted in whole columns: 50 pixels of a bar 200 wide with 8 columns are 2 columns.
        m_leftColumn = drag.leftColumn + rounded(by.x() / std::max(1.0, at.listBar.width()) * columnCount());
    } else if (drag.hit.part == Hit::RowsBar) {
        const double whole = double(m_shown.size()) * at.rowHigh;
        const QRectF thumb = Places::thumb(at.rowsBar, 0, whole, drag.top, drag.top + at.time.height());
        m_top = drag.top + by.y() * ratio(whole, at.time.height(), at.rowsBar.height(), thumb.height());
    } else {
        // The range of the press is used throughout, so the ratio between thumb and contents keeps
        // its base during one pull.
        const auto [first, last] = drag.range;
        const double seen = visibleSeconds();
        const QRectF thumb = Places::thumb(at.timeBar, first, last, drag.left, drag.left + seen);
        m_left = drag.left + by.x() * ratio(last - first, seen, at.timeBar.width(), thumb.width());
        // If more is seen than the range holds, the upper limit would fall below first; max
        // prevents that for std::clamp.
        m_left = std::clamp(m_left, first, std::max(first, last - seen));
    }
}

// Changes only the times kept in the drag. The bar itself waits for endDrag, so each move is
// measured from the same start and end, and calling the drag off has nothing to restore.
void GanttChart::dragBar(double seconds) {
    Drag &drag = *m_drag;
    const Bar &bar = *barOf(drag.hit.row);
    const qint64 step = snapOf(m_perPixel);
    drag.start = bar.start;
    drag.end = bar.end;
    // Within two pixels the exact old times count, which snapping would otherwise shift.
    if (std::abs(seconds) < 2 * m_perPixel) // back where it was
        return;
    if (drag.hit.part == Hit::BarRight) {
        // At least one step of length remains, however far the end is pulled to the left.
        drag.end = std::max(bar.start + step, snapped(double(bar.end) + seconds, step));
    } else if (drag.hit.part == Hit::BarLeft) {
        drag.start = std::min(bar.end - step, snapped(double(bar.start) + seconds, step));
    } else {
        drag.start = snapped(double(bar.start) + seconds, step);
        // Only the start snaps, the length is kept: a bar from 1000 to 6000 moved by 2500 with a
        // step of 3600 goes to 3600 and 8600.
        drag.end = drag.start + bar.end - bar.start;
    }
}

void GanttChart::timerEvent(QTimerEvent *event) {
    if (event->timerId() == m_minute.timerId()) {
        update();
    } else if (event->timerId() == m_editSoon.timerId()) {
        // The timer would fire again and again, but the edit is wanted once.
        m_editSoon.stop();
        editCell(firstSelected(), m_column);
    } else if (event->timerId() == m_edgeScroll.timerId() && m_drag) {
        const QRectF time = places().time;
        const double edge = 24 * unit();
        // How far the pointer is inside the edge zone or past it, positive on the right and
        // negative on the left.
        const double beyond = m_drag->at.x() > time.center().x() ? m_drag->at.x() - (time.right() - edge)
                                                                 : m_drag->at.x() - (time.left() + edge);
        // A third of that distance per tick: 30 pixels scroll by 10, and 20 units are the most.
        scrollTime(std::clamp(beyond / 3, -20 * unit(), 20 * unit()));
        // The pointer may rest, but the time below it has moved, so the drag is worked out anew.
        // This also stops the timer when the pointer has left the edge.
        dragTo(m_drag->at);
    } else {
        Widget::timerEvent(event);
    }
}

void GanttChart::mouseReleaseEvent(QMouseEvent *event) {
    if (event->button() != Qt::LeftButton || !m_drag)
        return;
    // Copied because endDrag gives up m_drag, while the click below still needs to know what was
    // hit.
    const Hit hit = m_drag->hit;
    const bool isPress = !m_drag->isMoving && !wasHeld();
    const bool wasSelected = m_drag->wasSelected;
    endDrag(true);
    if (!isPress)
        return;
    if (hit.part == Hit::Opener) {
        toggleByUser(hit.row);
    } else if (hit.part == Hit::Unit) {
        // In the order of the foot's buttons, as hit.col is the index that hitAt found there.
        constexpr int buttonUnits[] = {YearUnit, MonthUnit, DayUnit, HourUnit};
        showUnit(buttonUnits[std::clamp(hit.col, 0, 3)]);
    } else if (hit.part == Hit::Head) {
        sortBy(hit.col);
    } else if (hit.part == Hit::RowsBar) { // a page
        const Places at = places();
        const double whole = double(m_shown.size()) * at.rowHigh;
        const QRectF thumb = Places::thumb(at.rowsBar, 0, whole, m_top, m_top + at.time.height());
        // A press beside the thumb scrolls by one visible height towards the pointer; a press on
        // the thumb does nothing.
        if (!thumb.isEmpty() && !thumb.contains(event->position()))
            scrollRows(event->position().y() < thumb.top() ? -at.time.height() : at.time.height());
    } else if (hit.part == Hit::Cell) {
        // Both the timer and F2 edit at m_column. The edit waits for the double-click interval, so
        // that a second press can stop it before an editor opens.
        m_column = hit.col;
        // A second press writes, a double one opens the order.
        if (wasSelected && event->modifiers() == Qt::NoModifier && mayEdit(hit.row, hit.col))
            m_editSoon.start(QApplication::doubleClickInterval(), this);
    }
}

void GanttChart::endDrag(bool apply) {
    m_edgeScroll.stop();
    // Taken out of the member first, so that handlers called from below, or another endDrag, find
    // no drag in progress.
    const std::unique_ptr<Drag> drag = std::move(m_drag);
    if (!drag)
        return;
    update();
    // Told even when the drag is called off, because dragTo has already moved the divider.
    if (drag->hit.part == Hit::Divider)
        tellLoadPlace();
    // Only bars and links wait for the end. Scrolling and column widths took effect during the
    // drag and stay.
    if (!apply || !drag->isMoving)
        return;
    if (drag->isBar())
        moveByUser(drag->hit.row, drag->start, drag->end);
    else if (drag->hit.part == Hit::LinkHandle)
        drawLink(drag->hit.row, drag->at);
}

void GanttChart::moveByUser(int row, qint64 start, qint64 end) {
    Bar *bar = barOf(row);
    // Unchanged times leave no step to undo and emit nothing.
    if (!bar || (bar->start == start && bar->end == end))
        return;
    // Noted before the times are replaced. The due time goes along because undo puts it back too.
    m_undo.push_back({row, bar->start, bar->end, bar->due});
    bar->startBefore = std::exchange(bar->start, start);
    bar->endBefore = std::exchange(bar->end, end);
    barsChanged();
    // Comes last, so that handlers find the new times in place and the old ones in startBefore and
    // endBefore.
    emit barMoved(row);
}

bool GanttChart::undo() {
    if (m_undo.empty())
        return false;
    const Step step = m_undo.back();
    m_undo.pop_back();
    // A key marks the step of a drawn link. That link is selected and reported, and undo itself
    // leaves it in m_links.
    if (!step.link.isEmpty()) {
        m_selectedLink = step.link;
        emit linkTakenBack();
        return true;
    }
    // Set for the rest of the call and put back on leaving, so code that runs during moveByUser
    // can tell an undo from a move.
    const QScopedValueRollback undoing(m_isUndoing, true);
    // Restored before moveByUser, so handlers of barMoved already see the old due time.
    if (Bar *bar = barOf(step.row))
        bar->due = step.due;
    moveByUser(step.row, step.start, step.end);
    if (!m_undo.empty()) // taking back is no step of its own
        m_undo.pop_back();
    return true;
}

void GanttChart::forgetSteps() {
    m_undo.clear();
}

void GanttChart::drawLink(int from, QPointF point) {
    const int to = rowAtPoint(point.x(), point.y());
    const bool isKnown =
        std::ranges::any_of(m_links, [=](const Link &link) { return link.from == from && link.to == to; });
    // A link needs another task row as its target, and the same pair isn't linked twice in one
    // direction.
    if (!to || to == from || isKnown || barType(to) != TaskBar)
        return;
    bool cancel = false;
    emit beforeLink(from, to, cancel);
    // Handlers of beforeLink may have removed either row.
    if (cancel || !rowOf(from) || !rowOf(to))
        return;
    int number = 1;
    // Looks for the first free key: with new1 and new2 taken it is new3.
    while (linkOf(u"new%1"_s.arg(number)))
        ++number;
    const QString key = u"new%1"_s.arg(number);
    addLink(key, from, to);
    // The key is what makes undo treat this as a link; the zero times are not used then.
    m_undo.push_back({.row = to, .start = 0, .end = 0, .link = key});
    emit linkAdded(key);
}

// Fingers: one pulls the chart, or what was selected before; two zoom.

// Without the panel's device: Qt would take the event for a part of the touch, and never tell its end.
void GanttChart::sendMouse(QEvent::Type type, QPointF at, quint64 time) {
    const bool isMove = type == QEvent::MouseMove, isRelease = type == QEvent::MouseButtonRelease;
    // A move names no button but reports the left one as held, which mouseMoveEvent requires to go
    // on dragging. A release names the left button and reports none held.
    QMouseEvent mouse(type, at, mapToGlobal(at), isMove ? Qt::NoButton : Qt::LeftButton,
                      isRelease ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier);
    // The time comes from the touch, so a tap replayed when the finger lifts still tells when it
    // came down.
    mouse.setTimestamp(time);
    QCoreApplication::sendEvent(this, &mouse);
}

void GanttChart::touch(QTouchEvent *event) {
    const auto &points = event->points();
    const bool hasEnded = event->type() == QEvent::TouchEnd || event->type() == QEvent::TouchCancel;
    // An event without points falls back on the last known place.
    const QPointF at = points.isEmpty() ? m_touch.last : points.first().position();
    m_touch.time = event->timestamp();
    // The end is looked at first, so lifting one of two fingers for good doesn't count as another
    // pinch.
    if (hasEnded)
        liftFinger(at, event->type() == QEvent::TouchCancel);
    else if (points.size() > 1)
        pinch(at, points.at(1).position());
    else if (event->type() == QEvent::TouchBegin)
        putFinger(at);
    else
        moveFinger(at);
}

void GanttChart::putFinger(QPointF at) {
    const Hit hit = hitAt(at);
    // A second tap must come within the double-click interval and less than twice the play away
    // from the first.
    const bool isSecond = m_lastTap &&
                          m_touch.time - m_lastTap < quint64(QApplication::doubleClickInterval()) &&
                          (at - m_tapped).manhattanLength() < 2 * play();
    // Relies on the order of the values in Hit: Bar to LinkHandle belong to bars, and from
    // ColumnEdge on come parts that are dragged at once.
    const bool isBar = hit.part >= Hit::Bar && hit.part <= Hit::LinkHandle;
    // A bar is held only if its row was selected before; otherwise the finger pulls the chart, so
    // that scrolling across bars doesn't move them.
    const bool isHeld = hit.part >= Hit::ColumnEdge || (isBar && !isSecond && isSelected(hit.row));
    m_touch = {.state = isHeld ? Touch::Holds : Touch::Rests,
               .began = at,
               .last = at,
               .isSecond = isSecond,
               .beganAt = m_touch.time,
               .time = m_touch.time};
    // For a finger that merely rests the press is held back, since it may still become a pull;
    // liftFinger sends it if it was a tap.
    if (isHeld)
        sendMouse(QEvent::MouseButtonPress, at, m_touch.time);
}

void GanttChart::moveFinger(QPointF at) {
    if (m_touch.state == Touch::Holds)
        sendMouse(QEvent::MouseMove, at, m_touch.time);
    if (m_touch.state == Touch::Rests && (at - m_touch.began).manhattanLength() >= play())
        m_touch.state = Touch::Pulls;
    if (m_touch.state != Touch::Pulls)
        return;
    // Time moves only if the finger came down to the right of the list, rows move from anywhere.
    if (places().time.left() < m_touch.began.x())
        scrollTime(m_touch.last.x() - at.x());
    scrollRows(m_touch.last.y() - at.y());
    m_touch.last = at;
}

void GanttChart::liftFinger(QPointF at, bool isCancelled) {
    // A copy, because the state is reset now and the events sent below can lead back into this
    // code.
    const Touch touch = m_touch;
    m_touch.state = Touch::Rests;
    if (isCancelled)
        return endDrag(false);
    const bool isTap =
        touch.state == Touch::Rests || (touch.state == Touch::Holds && m_drag && !m_drag->isMoving);
    // 0 means no tap to follow. A second tap sets it too, so a third one starts a new pair instead
    // of making another double tap.
    m_lastTap = isTap && !touch.isSecond ? touch.time : 0;
    m_tapped = at;
    // The press is handled at once and its listeners may delete the chart, so the release is sent
    // only if it still exists.
    const QPointer<GanttChart> alive(this);
    if (touch.state == Touch::Rests) // a tap is a click
        sendMouse(touch.isSecond ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress, at, touch.beganAt);
    // After a pull or a zoom no press is open, so no release may follow.
    if (alive && (touch.state == Touch::Rests || touch.state == Touch::Holds))
        sendMouse(QEvent::MouseButtonRelease, at, touch.time);
}

void GanttChart::pinch(QPointF first, QPointF second) {
    // Fingers closer than 20 pixels count as 20, so the ratio can't explode or divide by zero.
    const double apart = std::max(20.0, std::hypot(first.x() - second.x(), first.y() - second.y()));
    const QPointF middle = (first + second) / 2;
    if (m_touch.state == Touch::Zooms) {
        scrollTime(m_touch.last.x() - middle.x());
        // From 100 to 200 pixels apart, 600 seconds a pixel become 300, around the middle of the
        // fingers. The first call only notes the distance, as there is nothing yet to compare
        // with.
        zoomTo(m_perPixel * m_touch.apart / apart, middle.x());
    }
    // A drag begun by the first finger is dropped without effect on its bar.
    endDrag(false);
    // Stays so when one finger is lifted, so the remaining one moves nothing until a new touch
    // begins.
    m_touch.state = Touch::Zooms;
    m_touch.began = m_touch.last = middle;
    m_touch.apart = apart;
}

// What a bar is about; elsewhere the day, which the scale may only number.
QString GanttChart::toolTipAt(QPointF point) const {
    const Hit hit = hitAt(point);
    if (hit.part == Hit::Time || hit.part == Hit::TimeHead) {
        const QDateTime when = toMoment(std::llround(places().secondAt(point.x())));
        return locale().toString(when.date(), u"dddd d MMMM yyyy"_s);
    }
    // Again by the order in Hit: the bar and its two edges, but not the link handle.
    const Bar *bar = hit.part >= Hit::Bar && hit.part <= Hit::BarRight ? barOf(hit.row) : nullptr;
    if (!bar)
        return {};
    // The name is escaped because a tool tip may be read as HTML. Days and percent are whole:
    // 130000 seconds show as 2, a progress of 0.456 as 46.
    return m_texts.barTip.arg(cellText(hit.row, 0).toHtmlEscaped())
        .arg(std::llround(double(bar->end - bar->start) / 86400))
        .arg(std::llround(bar->progress * 100));
}

bool GanttChart::event(QEvent *event) {
    switch (event->type()) {
    case QEvent::TouchBegin:
    case QEvent::TouchUpdate:
    case QEvent::TouchEnd:
    case QEvent::TouchCancel:
        if (!isEnabled())
            break;
        // Without accepting the beginning, Qt would send no further events of this touch.
        event->accept();
        touch(static_cast<QTouchEvent *>(event));
        return true;
    case QEvent::MouseButtonDblClick:
        m_editSoon.stop(); // whoever hears of it may open a window
        break;
    case QEvent::ToolTip: {
        const auto *help = static_cast<QHelpEvent *>(event);
        QToolTip::showText(help->globalPos(), toolTipAt(help->pos()), this);
        return true;
    }
    default:
        break;
    }
    return Widget::event(event);
}

// Wheel and keys

void GanttChart::wheelEvent(QWheelEvent *event) {
    event->accept();
    const QPointF angle = event->angleDelta();
    if (event->modifiers().testFlag(Qt::ControlModifier)) {
        // A notch of 120 away from the user multiplies by 0.8, so 600 seconds a pixel become 480.
        // The place under the pointer is passed as the point to zoom around.
        zoomTo(m_perPixel * std::pow(1.25, -angle.y() / 120), event->position().x());
        return;
    }
    // Pixels for each unit of the angle, so that a full notch of 120 moves rowsPerNotch rows and a
    // finer wheel moves less.
    const double notch = rowsPerNotch * rowHigh() / 120.0;
    const bool isSideways = event->modifiers().testFlag(Qt::ShiftModifier) || angle.x() != 0;
    // A wheel that turns sideways counts as such; with Shift the upright turn takes its place.
    // Over the list only the sign matters, one column for each event.
    const double turned = angle.x() != 0 ? angle.x() : angle.y();
    if (!isSideways)
        scrollRows(-angle.y() * notch);
    else if (event->position().x() < places().time.left())
        scrollList(turned < 0 ? 1 : -1);
    else
        scrollTime(-turned * notch);
}

void GanttChart::keyPressEvent(QKeyEvent *event) {
    // Keys that the line edit leaves unused arrive here and must not move the selection during an
    // edit.
    if (m_editor)
        return;
    const int current = m_selected.isEmpty() ? 0 : m_selected.last();
    const int key = event->key();
    arrangeRows();
    // One row less than fits, so a row of the old page stays in sight: 300 pixels with rows of 30
    // give 9. It is at least 1, so that paging always moves.
    const int page = std::max(1, int(places().time.height() / rowHigh()) - 1);
    const int position = current ? rowOf(current)->shownAt : -1;
    if (key == Qt::Key_Escape && m_drag) {
        endDrag(false);
    } else if (event->matches(QKeySequence::Undo)) {
        if (!undo())
            emit nothingToUndo();
    } else if (const auto next = m_shown.empty()
                                     ? std::nullopt
                                     : rowForKey(*event, position, page, 0, int(m_shown.size()) - 1)) {
        const int row = m_shown[size_t(*next)];
        selectOnly(row);
        ensureRowVisible(row);
    } else if (key == Qt::Key_Left || key == Qt::Key_Right) {
        const bool open = key == Qt::Key_Right;
        // Left closes and Right opens. A row without children, or one already in that state,
        // leaves the key to scroll by an eighth of the visible time.
        if (firstChild(current) && isExpanded(current) != open)
            toggleByUser(current);
        else
            scrollTime((open ? 1 : -1) * places().time.width() / 8);
    } else if (key == Qt::Key_Plus || key == Qt::Key_Minus) {
        // 0.8 and 1.25 cancel out, so Plus and then Minus ask for the scale there was before.
        zoomTo(m_perPixel * (key == Qt::Key_Plus ? 0.8 : 1.25), places().time.center().x());
    } else if (key == Qt::Key_F2) {
        // Keeps m_column if it can be edited, else takes the first column that can. If there is
        // none, m_column ends at the last column and editCell refuses.
        for (int col = 0; col < columnCount() && !mayEdit(current, m_column); ++col)
            m_column = col; // the one pressed last is only there to be read
        editCell(current, m_column);
    }
}

} // namespace ui

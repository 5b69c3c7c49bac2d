/*
 * Shows records that it knows only by number: m_order holds the record of each row below the head,
 * and texts and colours are asked from the given functions when needed. Sorting rearranges m_order
 * and touches no cell, so the columns have to be described before there are records to show. Mouse
 * events pass pullColumn() first, which keeps the dragging of an edge from the grid; other presses
 * on the head arrive in press() and sort.
 */
#include "platform/ui/ListView.h"

#include <QMouseEvent>
#include <QPainter>

#include <numeric>

namespace ui {

ListView::ListView(QWidget *parent) : FlexGrid(parent) {
    // The head, which is always row 0; records begin at row 1.
    setRows(1);
}

void ListView::setColumns(std::vector<Column> columns) {
    m_listColumns = std::move(columns);
    setCols(int(m_listColumns.size()));
    for (int col = 0; col < cols(); ++col) {
        const Column &described = m_listColumns[size_t(col)];
        setCellText(0, col, described.caption);
        setColWidth(col, described.width);
        setColAlignment(col, described.isNumber ? 7 : 1);
        setFixedAlignment(col, described.isNumber ? 7 : 1);
    }
}

// Rows

void ListView::showRecords(int count) {
    // Read before the rows go, and set again once the new ones are there, so that a refreshed list
    // does not jump.
    const int top = topRow();
    m_order.clear();
    clear(); // what a finger on the list means is gone, too
    appendRecords(count);
    sort();
    setTopRow(top);
}

void ListView::appendRecords(int count) {
    const size_t former = m_order.size();
    m_order.resize(former + size_t(count));
    // New records continue the numbering: after 3 records, 2 more become 3 and 4, and the grid has
    // 6 rows with the head.
    std::iota(m_order.begin() + qsizetype(former), m_order.end(), int(former));
    setRows(int(m_order.size()) + 1);
}

void ListView::selectRecord(int record) {
    const auto place = std::ranges::find(m_order, record);
    // A record that is not there selects row 0, for which recordAt() answers -1.
    setRow(place == m_order.end() ? 0 : int(place - m_order.begin()) + 1);
    ensureRowVisible(row());
}

// Order

bool ListView::isBefore(int record, int other) const {
    // Swapping the two instead of negating the result keeps equal records equal, which a sort
    // demands of its comparison, and leaves them in their order when descending too.
    if (!m_isAscending)
        std::swap(record, other);
    const Column &column = m_listColumns[size_t(m_sortColumn)];
    return column.isBefore ? column.isBefore(record, other)
                           : column.text(record).compare(column.text(other), Qt::CaseInsensitive) < 0;
}

// Equal ones as they came.
void ListView::sort() {
    // Back to the order of the numbers first; otherwise equal records would keep the order of the
    // previous sort. Without a sort column this is the whole result.
    std::ranges::sort(m_order);
    if (m_sortColumn >= 0 && m_sortColumn < cols())
        std::ranges::stable_sort(m_order, [this](int record, int other) { return isBefore(record, other); });
}

void ListView::sortBy(int column, bool ascending) {
    // The record is remembered, not the row, because sorting moves it to another row.
    const int selected = record();
    m_sortColumn = column;
    m_isAscending = ascending;
    sort();
    selectRecord(selected);
    update();
}

void ListView::press() {
    // Another column starts ascending; the same one again turns its direction round.
    if (mouseRow() == 0 && mouseCol() >= 0 && !wasPulled())
        sortBy(mouseCol(), mouseCol() != m_sortColumn || !m_isAscending);
    else
        FlexGrid::press();
}

// Columns are pulled at the right edge of their captions

int ListView::edgeAt(const QPointF &point) const {
    constexpr int reach = 4;
    if (point.y() < 0 || point.y() >= headHeight())
        return -1;
    for (int col = leftCol(); col < cols(); ++col) {
        // An edge at 100 answers from 96 to 104. Hidden columns are passed over, as their edge
        // coincides with that of the column before.
        if (colWidth(col) > 0 && std::abs(point.x() - colLeft(col) - colWidth(col)) <= reach)
            return col;
    }
    return -1;
}

// True when the event was about an edge.
bool ListView::pullColumn(QEvent *event) {
    constexpr int narrowest = 16;
    const auto type = event->type();
    if (type != QEvent::MouseButtonPress && type != QEvent::MouseMove && type != QEvent::MouseButtonRelease)
        return false;
    const auto *mouse = static_cast<QMouseEvent *>(event);
    // Ends the pull. A release without one goes on to the grid.
    if (type == QEvent::MouseButtonRelease)
        return std::exchange(m_pulled, -1) >= 0;
    // The assignment also sets -1 for a press beside the edges, which is then left to the grid.
    if (type == QEvent::MouseButtonPress)
        return mouse->button() == Qt::LeftButton && (m_pulled = edgeAt(mouse->position())) >= 0;
    if (m_pulled < 0) {
        edgeAt(mouse->position()) >= 0 ? setCursor(Qt::SplitHCursor) : unsetCursor();
        return false;
    }
    // The width reaches from the left side of the column to the pointer: with the left at 100, a
    // pointer at 180 gives 80, one at 105 the least width of 16.
    setColWidth(m_pulled, std::max<double>(narrowest, mouse->position().x() - colLeft(m_pulled)));
    return true;
}

bool ListView::event(QEvent *event) {
    return pullColumn(event) || FlexGrid::event(event);
}

// Looks

QString ListView::shownText(int row, int col) const {
    const int record = recordAt(row);
    return record < 0 || col < 0 || col >= cols() ? FlexGrid::shownText(row, col)
                                                  : m_listColumns[size_t(col)].text(record);
}

GridBase::CellStyle ListView::cellStyle(int row, int col) const {
    CellStyle style;
    if (const int record = recordAt(row); record >= 0 && m_look) {
        const Look look = m_look(record, col);
        style.fore = look.ink;
        style.mark = look.mark;
    }
    return style;
}

void ListView::paintHead(QPainter &painter) const {
    FlexGrid::paintHead(painter);
    // Leaves out -1 and columns scrolled off to the left; it has to be asked before colWidth()
    // gets the number.
    if (m_sortColumn < leftCol() || colWidth(m_sortColumn) == 0)
        return;
    constexpr double size = 4;
    const QPointF middle(colLeft(m_sortColumn) + colWidth(m_sortColumn) / 2.0, size);
    // The middle lies at a height of 4. Ascending puts the tip at 2 and the base at 6, so it
    // points up; descending swaps them.
    const double tip = m_isAscending ? -size / 2 : size / 2;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(toQColor(foreColorFixed()));
    painter.drawPolygon(
        QPolygonF{middle + QPointF(-size, -tip), middle + QPointF(size, -tip), middle + QPointF(0, tip)});
    painter.restore();
}

} // namespace ui

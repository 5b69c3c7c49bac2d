/*
 * Keeps rows of tab-separated text, works out which of them are in view and paints those. A row
 * stays one string until one of its cells or the number of columns changes; until then cellOf
 * splits it on reading, and m_tabsOf with m_tabs remembers the tabs of one row, so code that frees
 * or rewrites rows has to reset m_tabsOf. Presses pass through event, beginPress, pull and press,
 * keys through keyPressEvent. Both end in userMoved of the derived grid, since these paths leave
 * m_row and m_col alone. Scroll positions are stored in m_top and m_left and limited again
 * whenever they are read.
 */
#include "platform/ui/GridBase.h"
#include "platform/ui/fonts.h"
#include "platform/ui/secondPress.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QPointingDevice>
#include <QWheelEvent>

namespace ui {

GridBase::GridBase(int firstRow, int noRow, QWidget *parent)
    : Widget(parent), m_row(noRow), m_firstRow(firstRow), m_noRow(noRow), m_top(firstRow) {
    // Entry 0 stands for the grid's own font, which is what a CellStyle has by default; fontNumber
    // therefore searches from 1.
    m_fonts.append(CellFont());
    setAttribute(Qt::WA_AcceptTouchEvents);
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    setFontTo(QStringLiteral("AFPalmHR"), 22);
    // Qt no longer clears the background, so painting has to cover the whole widget, the room
    // below the last row included.
    setAttribute(Qt::WA_OpaquePaintEvent);
}

// Contents

const GridBase::Row &GridBase::rowAt(int row) const {
    // Rows that setRows adds are null pointers until something is written to them; they read as
    // this one shared empty row.
    static const Row unfilled;
    const auto &found = m_rows[size_t(row)];
    return found ? *found : unfilled;
}

GridBase::Row &GridBase::ownRow(int row) {
    auto &found = m_rows[size_t(row)];
    // Only writing creates the row. The number is not checked here, so callers must have done it.
    if (!found)
        found = std::make_unique<Row>();
    return *found;
}

// Rows stay as they were added. Walking through the cells of one finds its tabs once.
QString GridBase::cellOf(const Row &row, int col) const {
    if (!row.cells.empty())
        return row.cells[size_t(col)];
    const QChar *text = row.text.constData();
    // m_tabs holds the end of each cell. With three columns, "a", TAB, "bc" gives 1 and 4: column
    // 1 runs from 2 to 4 and is "bc", column 2 has no entry and is empty. The search stops once
    // there are as many ends as columns, so further cells are not looked at.
    if (m_tabsOf != &row) {
        m_tabsOf = &row;
        m_tabs.clear();
        const QChar *end = text + row.text.size();
        for (const QChar *tab = text; m_tabs.size() < m_columns.size(); ++tab) {
            tab = std::find(tab, end, QChar(u'\t'));
            m_tabs.push_back(tab - text);
            if (tab == end)
                break;
        }
    }
    if (size_t(col) >= m_tabs.size())
        return {};
    const qsizetype from = col == 0 ? 0 : m_tabs[size_t(col - 1)] + 1;
    return QString(text + from, m_tabs[size_t(col)] - from);
}

// For rows whose cells change.
std::vector<QString> &GridBase::ownCells(Row &row) {
    if (row.cells.empty()) {
        // Collected apart from the row, because cellOf reads row.cells as soon as it is not empty
        // and would run past its end while it is half filled.
        std::vector<QString> cells;
        for (int col = 0; col < cols(); ++col)
            cells.push_back(cellOf(row, col));
        row.cells = std::move(cells);
        row.text.clear();
        m_tabsOf = nullptr;
    }
    return row.cells;
}

void GridBase::setRows(int rows) {
    // A freed row's address may be given to a new row, which would then pass for the one whose
    // tabs are known.
    m_tabsOf = nullptr;
    m_rows.resize(size_t(std::max(0, rows)));
    if (m_row >= this->rows())
        m_row = m_noRow;
    if (m_mouseRow >= this->rows())
        m_mouseRow = -1;
    contentsChanged();
    changeExtent();
}

void GridBase::setCols(int cols) {
    cols = std::max(0, cols);
    if (cols == this->cols())
        return;
    for (const auto &row : m_rows) {
        if (m_columns.empty())
            break; // the rows came before the columns
        if (!row)
            continue;
        // Has to come before m_columns changes, since ownCells splits by the old count. Going from
        // three columns to two drops the third cell for good; a third column added later starts
        // empty.
        ownCells(*row).resize(size_t(cols));
        if (!row->styles.empty())
            row->styles.resize(size_t(cols));
    }
    m_columns.resize(size_t(cols));
    // Without columns the upper bound would be -1, below the lower one, which std::clamp does not
    // allow.
    m_col = std::clamp(m_col, 0, std::max(0, cols - 1));
    contentsChanged();
    changeExtent();
}

// A number outside the grid leaves nothing selected. This neither scrolls to the row nor calls
// userMoved.
void GridBase::setRow(int row) {
    m_row = isRow(row) ? row : m_noRow;
    contentsChanged();
}

void GridBase::setCol(int col) {
    if (isColumn(col))
        m_col = col;
    update();
}

QString GridBase::cellText(int row, int col) const {
    return isRow(row) && isColumn(col) ? cellOf(rowAt(row), col) : QString();
}

void GridBase::setColWords(int col, const QStringList &words) {
    if (isColumn(col))
        column(col).words = words;
    update();
}

QString GridBase::shownText(int row, int col) const {
    const QString text = cellText(row, col);
    if (row < m_firstRow || !isColumn(col) || column(col).words.isEmpty())
        return text;
    // With the words "No" and "Yes" the text "1" is shown as "Yes", while "2", "-1" and "x" are
    // shown as they are.
    bool isCode = false;
    const int code = text.toInt(&isCode);
    return isCode && code >= 0 && code < column(col).words.size() ? column(col).words[code] : text;
}

void GridBase::setCellText(int row, int col, const QString &text) {
    if (!isRow(row) || !isColumn(col))
        return;
    ownCells(ownRow(row))[size_t(col)] = text;
    contentsChanged();
}

QString GridBase::rowText(int row) const {
    QStringList cells;
    for (int col = 0; col < cols(); ++col)
        cells << cellText(row, col);
    return cells.join(u'\t');
}

void GridBase::addItem(const QString &text, int index) {
    if (index < 0 || index > rows())
        index = rows();
    auto row = std::make_unique<Row>();
    row->text = text;
    // Only the pointers move, not the rows, so the row in m_tabsOf keeps its address and its tabs
    // stay right.
    m_rows.insert(m_rows.begin() + index, std::move(row));
    // The selection stays with its contents: if row 3 is current, inserting at 2 makes it 4,
    // inserting at 4 leaves it at 3. m_noRow means no selection and must not move along.
    if (m_row >= index && m_row != m_noRow)
        ++m_row;
    if (m_mouseRow >= index)
        ++m_mouseRow;
    // While redrawing is off this would run for each row of a long list; setRedraw calls it once
    // at the end instead.
    if (m_redraw)
        contentsChanged();
    changeExtent();
}

// Adds at the end, so the numbers of the current and the pressed row stay right, and reports the
// change once for all rows.
void GridBase::addItems(const QStringList &rows) {
    m_rows.reserve(m_rows.size() + size_t(rows.size()));
    for (const QString &text : rows) {
        m_rows.push_back(std::make_unique<Row>());
        m_rows.back()->text = text;
    }
    contentsChanged();
    changeExtent();
}

void GridBase::removeItem(int index) {
    if (!isRow(index))
        return;
    m_tabsOf = nullptr;
    m_rows.erase(m_rows.begin() + index);
    // If the current row goes, its number stays and the next row becomes current; if it was the
    // last, the one before it does. With three rows and row 2 current, removing row 2 makes it 1.
    if (m_row > index || m_row >= rows())
        m_row = std::max(m_row - 1, m_noRow);
    if (m_mouseRow >= index)
        m_mouseRow = m_mouseRow == index ? -1 : m_mouseRow - 1;
    contentsChanged();
    changeExtent();
}

void GridBase::clear() {
    m_tabsOf = nullptr;
    // Keeps the rows above m_firstRow. Without std::min, a grid with fewer rows than that would
    // gain some.
    m_rows.resize(std::min(m_rows.size(), size_t(m_firstRow)));
    m_row = m_noRow;
    m_mouseRow = -1; // what a finger on the list means is gone
    m_top = m_firstRow;
    contentsChanged();
    changeExtent();
}

// Looks of single cells

GridBase::CellStyle GridBase::cellStyle(int row, int col) const {
    if (!isRow(row) || !isColumn(col))
        return {};
    const auto &styles = rowAt(row).styles;
    return styles.empty() ? CellStyle() : styles[size_t(col)];
}

// The first write gives the row a style for every column. Both numbers must be valid. The
// reference lasts until the number of columns changes or the row is removed.
GridBase::CellStyle &GridBase::ownCellStyle(int row, int col) {
    auto &styles = ownRow(row).styles;
    if (styles.empty())
        styles.resize(m_columns.size());
    return styles[size_t(col)];
}

// The same name and size share one entry. Entries are never removed, so a number kept in a
// CellStyle stays valid.
quint16 GridBase::fontNumber(const QString &name, double size) {
    for (qsizetype i = 1; i < m_fonts.size(); ++i) {
        if (m_fonts.at(i).name == name && m_fonts.at(i).size == size)
            return quint16(i);
    }
    m_fonts.append({name, size, fonts::font(name, size)});
    return quint16(m_fonts.size() - 1);
}

// Geometry

int GridBase::markSize() const {
    return defaultRowHeight() * 9 / 20;
}

int GridBase::markWidth(int row, int col) const {
    return cellStyle(row, col).mark == CellStyle::Unset ? 0 : markSize() + cellMargin();
}

void GridBase::setColWidth(int col, double width) {
    if (!isColumn(col))
        return;
    column(col).width = std::max(0, rounded(width));
    contentsChanged();
    changeExtent();
}

void GridBase::setDefaultRowHeight(int pixels) {
    m_defaultHeight = pixels;
    contentsChanged();
    changeExtent();
}

int GridBase::defaultRowHeight() const {
    return m_defaultHeight > 0 ? m_defaultHeight : QFontMetrics(font()).height() + 4;
}

int GridBase::rowHeight(int row) const {
    const int own = isRow(row) ? rowAt(row).height : -1;
    // Zero is a height of its own and hides the row; only a negative one falls back to the
    // default.
    return own >= 0 ? own : defaultRowHeight();
}

void GridBase::setRowHeight(int row, double height) {
    if (!isRow(row))
        return;
    ownRow(row).height = height < 0 ? -1 : rounded(height);
    contentsChanged();
    changeExtent();
}

// The first row with which the last one is wholly visible.
int GridBase::lastTopRow() const {
    // Takes rows from the end while they fit. Ten rows of 30 in a body of 100 leave 70, 40 and 10,
    // and the fourth does not fit, so the result is 7.
    int room = bodyHeight();
    int row = rows();
    while (row > m_firstRow && (room -= rowHeight(row - 1)) >= 0)
        --row;
    // A last row higher than the body is still reached, and without rows the result is m_firstRow,
    // so setTopRow gets a valid upper bound.
    return std::max(m_firstRow, std::min(row, rows() - 1));
}

// The first column with which the last one is wholly visible, or that one if it is wider than the grid.
int GridBase::lastLeftCol() const {
    int col = cols();
    for (int wide = 0; col > 0; --col) {
        const int own = colWidth(col - 1);
        wide += own;
        // Four columns of 100 in a width of 200 stop at the third from the end and give 2. The
        // second test lets the last column through even if it alone is too wide.
        if (wide > width() && wide > own)
            break;
    }
    return col;
}

int GridBase::topRow() const {
    // m_top may be out of date after rows were removed or the grid grew, so it is limited here and
    // not at each such change.
    return m_top <= m_firstRow ? m_firstRow : std::min(m_top, lastTopRow());
}
int GridBase::leftCol() const {
    return m_left <= 0 ? 0 : std::min(m_left, lastLeftCol());
}

void GridBase::setTopRow(int row) {
    const int former = topRow();
    m_top = std::clamp(row, m_firstRow, lastTopRow());
    if (m_top == former)
        return;
    contentsChanged();
    tellScrolled(true);
}

void GridBase::setLeftCol(int col) {
    const int former = leftCol();
    m_left = std::clamp(col, 0, lastLeftCol());
    if (m_left == former)
        return;
    contentsChanged();
    tellScrolled(false);
}

// Unlike a new extent, a scroll made while redrawing is off is not reported later.
void GridBase::tellScrolled(bool) {
    if (m_redraw)
        emit scrolled();
}

// Heights may differ, so they are added up from the top row. For rows above that they are
// subtracted, and the result may be negative.
int GridBase::rowTop(int row) const {
    int y = headHeight();
    for (int at = topRow(); at < row; ++at)
        y += rowHeight(at);
    for (int at = row; at < topRow(); ++at)
        y -= rowHeight(at);
    return y;
}

int GridBase::colLeft(int col) const {
    int x = 0;
    for (int at = leftCol(); at < col; ++at)
        x += colWidth(at);
    for (int at = col; at < leftCol(); ++at)
        x -= colWidth(at);
    return x;
}

QRect GridBase::cellRect(int row, int col) const {
    return {colLeft(col), rowTop(row), colWidth(col), rowHeight(row)};
}

bool GridBase::isRowVisible(int row) const {
    if (!isRow(row) || row < topRow() || row - topRow() > height())
        return false;
    return rowTop(row) + rowHeight(row) <= height();
}

int GridBase::visibleRows() const {
    return std::max(1, bodyHeight() / std::max(1, defaultRowHeight()));
}

void GridBase::ensureRowVisible(int row) {
    if (!isRow(row) || row < m_firstRow)
        return;
    if (row < topRow())
        return setTopRow(row);
    int room = bodyHeight() - rowHeight(row);
    // Finds the smallest top row that still shows this one whole, by filling the body upwards from
    // it. If that is not below the present top row, the row is in view already and nothing moves.
    int top = row;
    while (top > m_firstRow && (room -= rowHeight(top - 1)) >= 0)
        --top;
    if (top > topRow())
        setTopRow(top);
}

QPoint GridBase::cellAt(const QPointF &point) const {
    QPoint cell(-1, -1);
    // Hidden columns add no width and so are never hit. Right of the last column x stays -1, which
    // pressedCol turns into the current column.
    for (int col = leftCol(), x = 0; col < cols() && point.x() >= x; ++col) {
        x += colWidth(col);
        if (point.x() < x)
            cell.setX(col);
    }
    // The whole head counts as row 0, however high it is.
    if (point.y() >= 0 && point.y() < headHeight()) {
        cell.setY(0);
        return cell;
    }
    for (int row = topRow(), y = headHeight(); row < rows() && point.y() >= y && y < height(); ++row) {
        y += rowHeight(row);
        if (point.y() < y)
            cell.setY(row);
        if (cell.y() >= 0)
            break;
    }
    return cell;
}

// Input

// A press means the cell where it began, and only once it has ended there: until then it may become a pull.
// The right button chooses at once, for the menu that it opens.
void GridBase::beginPress(const QMouseEvent &mouse) {
    const QPoint cell = cellAt(mouse.position());
    m_mouseCol = cell.x();
    m_mouseRow = cell.y();
    m_isMovedByKeys = m_hasTakenRows = false;
    m_finger.begin(mouse.position().y(), topRow());
    m_sideways.begin(mouse.position().x(), leftCol());
    if (mouse.button() == Qt::RightButton && isOnData())
        userMoved(m_mouseRow, pressedCol());
}

// A finger pulls rows and columns along. A mouse has bars for that, and takes rows where there may be
// several.
void GridBase::pull(const QMouseEvent &mouse) {
    // Both are asked for a mouse too, before the device is looked at; press later consults the
    // same two objects through wasPulled.
    const std::optional<int> top = m_finger.topAt(mouse.position().y(), defaultRowHeight());
    const std::optional<int> left = m_sideways.topAt(mouse.position().x(), meanColWidth());
    if (mouse.device() && mouse.device()->type() == QInputDevice::DeviceType::TouchScreen) {
        setTopRow(top.value_or(topRow()));
        setLeftCol(left.value_or(leftCol()));
        return;
    }
    const int row = cellAt(mouse.position()).y();
    // A mouse has to travel a row's height before it takes rows. Once it has taken some, the
    // distance no longer counts, so the range can shrink back to the pressed row.
    const bool isFar = std::abs(mouse.position().y() - pressedAt().y()) >= defaultRowHeight();
    if (isOnData() && row >= m_firstRow && (isFar || m_hasTakenRows))
        m_hasTakenRows = pullTo(row);
}

bool GridBase::event(QEvent *event) {
    // userMoved, pullTo and the slots of scrolled may delete the grid. The base class must then
    // not be called, and the event counts as handled.
    const QPointer<GridBase> alive(this);
    if (isEnabled()) {
        const auto type = event->type();
        if (type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick)
            beginPress(*static_cast<QMouseEvent *>(event));
        else if (type == QEvent::MouseMove && static_cast<QMouseEvent *>(event)->buttons() & Qt::LeftButton)
            pull(*static_cast<QMouseEvent *>(event));
    }
    return !alive || Widget::event(event);
}

// Cells of a row may each mean something of their own. A finger that only trembles stays beside the border.
bool GridBase::meansBoth(QPointF first, QPointF second) const {
    const QPoint cell = cellAt(first), other = cellAt(second);
    // If fingerPlay is 10, points 12 apart on either side of a column border give false and points
    // 16 apart give true. Different rows give true at any distance.
    const bool isFar = std::abs(first.x() - second.x()) > 1.5 * fingerPlay();
    return cell.y() != other.y() || (cell.x() != other.x() && isFar);
}

int GridBase::meanColWidth() const {
    int width = 0, count = 0;
    for (int col = 0; col < cols(); ++col) {
        width += colWidth(col);
        count += int(colWidth(col) > 0);
    }
    // Hidden columns do not count: widths of 60, 0 and 40 give 50. The result is at least 1, and a
    // grid without visible columns does not divide by zero.
    return std::max(1, width / std::max(1, count));
}

void GridBase::press() {
    // A pull that scrolled ends without a choice. One that took rows goes on to Widget::press but
    // skips userMoved, which would move to the single pressed row.
    if (wasPulled() && !m_hasTakenRows)
        return;
    const QPointer<GridBase> alive(this);
    if (isOnData() && !m_hasTakenRows)
        userMoved(m_mouseRow, pressedCol());
    if (alive)
        Widget::press();
}

void GridBase::keyPressEvent(QKeyEvent *event) {
    const int last = rows() - 1;
    m_isMovedByKeys = true;
    const auto moveTo = [&](int row) {
        // Hidden rows are stepped over.
        const int step = row < m_row ? -1 : 1;
        // With row 5 current and rows 3 and 4 hidden, a step up to 4 goes on to 2. The walk ends
        // at the first or last row even if that one is hidden.
        while (row > m_firstRow && row < last && rowHeight(row) == 0)
            row += step;
        // Scrolls even if the row stays the same, so that a current row scrolled out of view comes
        // back; userMoved hears only of a real change.
        ensureRowVisible(row);
        if (row != m_row)
            userMoved(row, m_col);
    };
    const auto moveCol = [&](int step) {
        const int col = m_col + step;
        if (!isColumn(col))
            return;
        // Scrolls by one column if the new one begins left of the view or ends beyond its right
        // edge.
        if (col < leftCol() || colLeft(col) + colWidth(col) > width())
            setLeftCol(leftCol() + step);
        if (isRow(m_row))
            userMoved(m_row, col);
    };
    if (last < m_firstRow)
        return;
    if (const auto row = rowForKey(*event, m_row, visibleRows(), m_firstRow, last))
        moveTo(*row);
    else if (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right)
        moveCol(event->key() == Qt::Key_Left ? -1 : 1);
}

void GridBase::wheelEvent(QWheelEvent *event) {
    // A positive count scrolls towards the first row; setTopRow limits it at both ends. The event
    // is accepted even at an end, so that it does not go on to the parent.
    if (const int rows = m_wheel.take(*event))
        setTopRow(topRow() - rows);
    event->accept();
}

void GridBase::changeExtent() {
    m_hasNewExtent = true;
    // The flag is cleared before the signal, so a slot that changes the extent again is reported
    // too. While redrawing is off it stays set, and setRedraw makes up for it.
    if (m_redraw && std::exchange(m_hasNewExtent, false))
        emit extentChanged();
}

void GridBase::setVisible(bool visible) {
    // Has to be read before the base class changes it.
    const bool isNew = visible != this->visible();
    Widget::setVisible(visible);
    if (isNew)
        changeExtent();
}

void GridBase::resizeEvent(QResizeEvent *event) {
    Widget::resizeEvent(event);
    changeExtent();
}

void GridBase::setRedraw(bool on) {
    // Nested RedrawOff blocks rely on this: the inner one sets false on false and later restores
    // false, so only the outermost repaints.
    if (std::exchange(m_redraw, on) == on)
        return;
    setUpdatesEnabled(on);
    if (!on)
        return;
    contentsChanged();
    if (m_hasNewExtent)
        changeExtent();
}

// Painting

void GridBase::paintCellText(QPainter &painter, const QRect &box, const QString &text, Align alignment,
                             const CellStyle &style, const QColor &ink, int weight) const {
    // Only the first character is drawn, as a glyph; alignment, mark and weight play no part.
    if (style.font && fonts::isSymbolFont(cellFont(style.font).name)) {
        if (!text.isEmpty())
            fonts::drawGlyph(painter, box.adjusted(4, 4, -4, -4),
                             fonts::glyph(cellFont(style.font).name, text.at(0).unicode()), ink);
        return;
    }
    if (text == QChar(0x2713)) {
        constexpr int tick = 62; // see icons.tsv
        QRect sign(0, 0, box.height() * 4 / 5, box.height() * 4 / 5);
        sign.moveCenter(box.center());
        return fonts::drawIcon(painter, sign, tick, ink);
    }
    QRect inner = box.adjusted(cellMargin(), 0, -cellMargin(), 0);
    if (style.mark != CellStyle::Unset) {
        const int size = markSize();
        // The mark stands at the left whatever the alignment, and the text is aligned in what
        // remains.
        const QRect square(inner.left(), box.center().y() - size / 2 + 1, size, size);
        paintStateMark(painter, square, toQColor(style.mark), ink);
        inner.setLeft(square.right() + cellMargin());
    }
    if (text.isEmpty() || inner.width() <= 0)
        return;
    QFont used = style.font ? cellFont(style.font).font : font();
    used.setWeight(QFont::Weight(weight));
    painter.setFont(used);
    painter.setPen(ink);
    const int flags = alignment == AlignRight    ? Qt::AlignRight
                      : alignment == AlignCentre ? Qt::AlignHCenter
                                                 : Qt::AlignLeft;
    const QFontMetrics metrics = painter.fontMetrics();
    // If even the widest characters would fit, the text need not be measured: 5 characters of at
    // most 20 fit into 120 at once.
    const bool fits =
        text.size() * metrics.maxWidth() <= inner.width() || metrics.horizontalAdvance(text) <= inner.width();
    painter.drawText(inner, flags | Qt::AlignVCenter | Qt::TextSingleLine,
                     fits ? text : metrics.elidedText(text, Qt::ElideRight, inner.width()));
}

void GridBase::paintRow(QPainter &painter, int row, int top) const {
    const bool marked = isRowMarked(row);
    const QColor face = marked ? look().accent : backPaint();
    const QColor ink = inkFor(marked ? contrastTo(face) : forePaint(), face);
    const int high = rowHeight(row);
    painter.fillRect(0, top, width(), high, face);
    for (int col = leftCol(), x = 0; col < cols() && x < width(); x += colWidth(col++)) {
        if (colWidth(col) == 0)
            continue;
        const CellStyle style = cellStyle(row, col);
        const QRect box(x, top, colWidth(col), high);
        // The colour behind a sign tells a state, in the selected row too.
        const bool isSign = style.font && fonts::isSymbolFont(cellFont(style.font).name);
        // The colour of the selection hides a cell's own background, except behind a sign.
        const bool own = style.back != CellStyle::Unset && (!marked || isSign);
        if (own)
            painter.fillRect(box, toQColor(style.back));
        // In a marked row without such a background the cell's own text colour is ignored.
        // Elsewhere it is adapted to what lies behind it, and without one the ink contrasts with
        // the cell's background or follows the row.
        const QColor behind = own ? toQColor(style.back) : face;
        // Red is lighter at night, or nobody could read it.
        const QColor cellInk = marked && !own                   ? ink
                               : style.fore != CellStyle::Unset ? clearOn(toQColor(style.fore), behind)
                               : own                            ? contrastTo(behind)
                                                                : ink;
        paintCellText(painter, box, shownText(row, col), alignmentOf(row, col), style, cellInk);
    }
    // The grid line is the last pixel line of the row's own height, so it is drawn after the
    // cells, which fill that height.
    painter.fillRect(0, top + high - 1, width(), 1, toQColor(m_gridColor));
}

void GridBase::paintEmptyText(QPainter &painter) const {
    // Rows above m_firstRow do not count, so a grid with nothing but captions shows the text.
    if (rows() > m_firstRow || m_emptyText.isEmpty())
        return;
    const QColor face = palette().color(QPalette::Base);
    painter.setFont(fonts::font(QStringLiteral("Tahoma"), em()));
    painter.setPen(paleOn(contrastTo(face), face));
    painter.drawText(rect().adjusted(0, headHeight(), 0, 0), Qt::AlignCenter | Qt::TextWordWrap, m_emptyText);
}

void GridBase::paintFrame(QPainter &painter) const {
    painter.setBrush(Qt::NoBrush);
    painter.setPen(hasFocus() ? QPen(accentOn(backPaint()), 2) : QPen(toQColor(m_gridColor), 1));
    const int inset = hasFocus() ? 1 : 0;
    // drawRect reaches one pixel beyond the given size, hence the -1. The wider pen is moved in by
    // one so that it is not cut off.
    painter.drawRect(rect().adjusted(inset, inset, -1, -1));
}

void GridBase::paintEvent(QPaintEvent *event) {
    QPainter painter(this);
    int y = headHeight();
    for (int row = topRow(); row < rows() && y < height(); y += rowHeight(row++)) {
        if (rowHeight(row) > 0 && event->rect().intersects(QRect(0, y, width(), rowHeight(row))))
            paintRow(painter, row, y);
    }
    // No row paints here, and Qt has not cleared it.
    if (y < height())
        painter.fillRect(0, y, width(), height() - y, palette().color(QPalette::Base));
    // The head comes after the rows and the frame last, so that neither is painted over by cells.
    paintHead(painter);
    paintEmptyText(painter);
    paintFrame(painter);
}

} // namespace ui

/*
 * Adds a caption row, cell styles and a selection of several rows to GridBase. The selection is
 * the current row plus a signed distance to its far corner, so everything that moves the current
 * row must set that distance as well. Mouse and keyboard moves end in select(), which alone emits
 * selChanged; the setters change the selection silently. Colours, fonts and alignments are looked
 * up from the cell or column first, then from the grid's defaults.
 */
#include "platform/ui/FlexGrid.h"

#include <QPainter>

namespace ui {

namespace {

enum FlexAlignment { FlexLeft = 1, FlexCentre = 4, FlexRight = 7 };

} // namespace

FlexGrid::FlexGrid(QWidget *parent) : GridBase(1, 0, parent) {
    refreshLook();
}

void FlexGrid::setFixedRows(int rows) {
    // With fewer than two rows a 1 turns into 0, so the rows have to exist before this is called.
    m_fixedRows = rows == 1 && this->rows() > 1 ? 1 : 0;
}

void FlexGrid::setRow(int row) {
    GridBase::setRow(row);
    m_rowsMore = 0;
}

void FlexGrid::setCol(int col) {
    GridBase::setCol(col);
    // Takes m_col rather than the argument, so both agree on whatever column the base class has
    // settled on.
    m_colSel = m_col;
}

void FlexGrid::setRowSel(int row) {
    // May be negative: with current row 5, setRowSel(3) stores -2. A row outside the grid shrinks
    // the selection to the current row.
    m_rowsMore = isRow(row) ? row - m_row : 0;
    update();
}

void FlexGrid::setColSel(int col) {
    m_colSel = isColumn(col) ? col : m_col;
    update();
}

int FlexGrid::colAlignment(int col) const {
    // A negative alignment means the column has none of its own, so storing -1 brings the default
    // back.
    return isColumn(col) && column(col).alignment >= 0 ? column(col).alignment : FlexLeft;
}

void FlexGrid::setColAlignment(int col, int alignment) {
    if (isColumn(col))
        column(col).alignment = alignment;
    update();
}

int FlexGrid::fixedAlignment(int col) const {
    return isColumn(col) && column(col).fixedAlignment >= 0 ? column(col).fixedAlignment : FlexCentre;
}

void FlexGrid::setFixedAlignment(int col, int alignment) {
    if (isColumn(col))
        column(col).fixedAlignment = alignment;
    update();
}

int FlexGrid::cellBackColor() const {
    const int own = cellStyle(m_row, m_col).back;
    return own == CellStyle::Unset ? (m_row == 0 ? m_backFixed : backColor()) : own;
}

int FlexGrid::cellForeColor() const {
    const int own = cellStyle(m_row, m_col).fore;
    return own == CellStyle::Unset ? (m_row == 0 ? m_foreFixed : foreColor()) : own;
}

void FlexGrid::setCellBackColor(int color) {
    if (hasCurrentCell())
        ownCellStyle(m_row, m_col).back = color;
    update();
}

void FlexGrid::setCellForeColor(int color) {
    if (hasCurrentCell())
        ownCellStyle(m_row, m_col).fore = color;
    update();
}

QString FlexGrid::cellFontName() const {
    const int number = cellStyle(m_row, m_col).font;
    // Font number 0 stands for no font of its own; the cell then follows the grid's.
    return number ? cellFont(number).name : fontName();
}

double FlexGrid::cellFontSize() const {
    const int number = cellStyle(m_row, m_col).font;
    return number ? cellFont(number).size : fontSize();
}

void FlexGrid::setCellFontName(const QString &name) {
    // A cell's font is name and size together, so setting one also fixes the other at its present
    // value. From then on the cell no longer follows the grid's font.
    setCellFont(m_row, m_col, name, cellFontSize());
}
void FlexGrid::setCellFontSize(double size) {
    setCellFont(m_row, m_col, cellFontName(), size);
}

void FlexGrid::setCellColors(int row, int col, int back, int fore) {
    if (!isRow(row) || !isColumn(col))
        return;
    CellStyle &style = ownCellStyle(row, col);
    style.back = back;
    style.fore = fore;
    update();
}

void FlexGrid::setCellFont(int row, int col, const QString &name, double size) {
    if (!isRow(row) || !isColumn(col))
        return;
    ownCellStyle(row, col).font = fontNumber(name, size);
    update();
}

void FlexGrid::setCellMark(int row, int col, int color) {
    if (!isRow(row) || !isColumn(col))
        return;
    ownCellStyle(row, col).mark = color;
    update();
}

void FlexGrid::setRowHeightMin(int pixels) {
    m_rowHeightMin = pixels;
    setDefaultRowHeight(pixels);
}

void FlexGrid::setBackColorBkg(int color) {
    m_backOutside = color;
    refreshLook();
}

void FlexGrid::refreshLook() {
    QPalette colors = palette();
    // The area outside the cells takes its colour from the palette's Base, so a new m_backOutside
    // shows only after this has run.
    colors.setColor(QPalette::Base, toQColor(m_backOutside));
    setPalette(colors);
    update();
}

GridBase::Align FlexGrid::alignmentOf(int row, int col) const {
    const int code = row == 0 ? fixedAlignment(col) : colAlignment(col);
    // The codes run left, centre, right with three heights each.
    return code >= 6 ? AlignRight : code >= 3 ? AlignCentre : AlignLeft;
}

bool FlexGrid::isRowMarked(int row) const {
    // The far corner may lie above the current row, hence min and max: current row 5 with -2 marks
    // rows 3 to 5. With row 0 current nothing is marked.
    return row > 0 && m_row > 0 && row >= std::min(m_row, rowSel()) && row <= std::max(m_row, rowSel());
}

void FlexGrid::paintHead(QPainter &painter) const {
    const int high = headHeight();
    if (high == 0)
        return;
    const QColor face = toQColor(m_backFixed);
    const QColor line = mix(toQColor(m_gridFixed), face, 0.2);
    // Fills the full width first, so captions without a colour of their own and the space after
    // the last column need no further filling.
    painter.fillRect(0, 0, width(), high, face);
    for (int col = leftCol(), x = 0; col < cols() && x < width(); x += colWidth(col++)) {
        if (colWidth(col) == 0)
            continue;
        const CellStyle style = cellStyle(0, col);
        const QRect box(x, 0, colWidth(col), high);
        if (style.back != CellStyle::Unset)
            painter.fillRect(box, toQColor(style.back));
        paintCellText(painter, box, cellText(0, col), alignmentOf(0, col), style,
                      toQColor(style.fore == CellStyle::Unset ? m_foreFixed : style.fore), QFont::Medium);
        // right() is the last pixel inside the box: at x 100 and width 80 the line stands at 179,
        // over the cell's own colour.
        painter.fillRect(box.right(), 0, 1, high, line);
    }
    painter.fillRect(0, high - 1, width(), 1, line);
}

void FlexGrid::userMoved(int row, int col) {
    select(row, col, row);
}

bool FlexGrid::pullTo(int row) {
    // The pressed row stays the current one and the far corner follows the pointer.
    if (m_takesRows)
        select(mouseRow(), pressedCol(), row);
    return m_takesRows;
}

void FlexGrid::select(int row, int col, int otherRow) {
    // Must be compared before the assignments, since rowSel() is worked out from m_row and
    // m_rowsMore.
    const bool isSame = row == m_row && otherRow == rowSel() && col == m_col;
    m_row = row;
    m_col = m_colSel = col;
    m_rowsMore = otherRow - row;
    update();
    // Emitted last, so handlers read the new selection. While redraw is off the selection changes
    // without a signal.
    if (!isSame && redraw())
        emit selChanged();
}

} // namespace ui

/*
 * Adds to GridBase an alignment for each column and signals for a changed row and for scrolling,
 * which stay silent while redraw() is off. The title grid builds on that but paints its single row
 * itself, starting at leftCol(), and turns a press into clicked() with the column.
 */
#include "platform/ui/ListGrid.h"
#include "platform/ui/fonts.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

enum ListAlignment { ListLeft = 0, ListRight = 1, ListCentre = 2 };

} // namespace

ListGrid::ListGrid(QWidget *parent) : GridBase(0, -1, parent) {
    refreshLook();
}

int ListGrid::colAlignment(int col) const {
    // A negative stored value means that none was set; it reads as left, as does a column that
    // does not exist.
    return isColumn(col) && column(col).alignment >= 0 ? column(col).alignment : ListLeft;
}

void ListGrid::setColAlignment(int col, int alignment) {
    if (isColumn(col))
        column(col).alignment = alignment;
    update();
}

GridBase::Align ListGrid::alignmentOf(int, int col) const {
    const int code = colAlignment(col);
    return code == ListRight ? AlignRight : code == ListCentre ? AlignCentre : AlignLeft;
}

void ListGrid::userMoved(int row, int col) {
    // Must be compared before m_row is overwritten. A move within the row changes the column and
    // repaints, but does not raise rowChanged().
    const bool moved = row != m_row;
    m_row = row;
    m_col = col;
    contentsChanged();
    if (moved && redraw())
        emit rowChanged();
}

void ListGrid::tellScrolled(bool vertically) {
    if (!redraw())
        return;
    GridBase::tellScrolled(vertically);
    vertically ? emit scrolledVert() : emit scrolledHoriz();
}

void ListGrid::refreshLook() {
    QPalette colors = palette();
    colors.setColor(QPalette::Base, backPaint());
    setPalette(colors);
    contentsChanged();
}

TitleGrid::TitleGrid(QWidget *parent) : ListGrid(parent) {
    setFocusPolicy(Qt::NoFocus);
}

GridBase::Align TitleGrid::alignmentOf(int, int) const {
    return AlignCentre;
}

void TitleGrid::press() {
    if (mouseCol() >= 0 && !wasPulled())
        emit clicked(mouseCol());
}

void TitleGrid::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.fillRect(rect(), backPaint());
    const QColor line = mix(forePaint(), backPaint(), 0.2);
    // The step adds the width of the column just handled and then goes on to the next; it also
    // runs after the continue for columns without width.
    for (int col = leftCol(), x = 0; col < cols() && x < width(); x += colWidth(col++)) {
        QRect box(x, 0, colWidth(col), height());
        if (box.isEmpty())
            continue;
        QString caption = cellText(0, col);
        painter.fillRect(box.right(), 0, 1, height(), line);
        // The ascending mark becomes an arrow at the right edge.
        if (caption.endsWith(" ^"_L1)) {
            // Only this copy loses the two characters; the cell keeps its mark.
            caption.chop(2);
            // A height of 24 gives an arrow of 18, a height of 16 one of 14.
            const int size = std::min(height() - 2, 18);
            const QRect arrow(box.right() - size - 2, (height() - size) / 2, size, size);
            fonts::drawGlyph(painter, arrow, fonts::ArrowUp, forePaint());
            // The caption is centred in what remains, reaching 4 pixels into the square of the
            // arrow.
            box.setRight(arrow.left() + 4);
        }
        paintCellText(painter, box, caption, AlignCentre, {}, forePaint(), QFont::Medium);
    }
}

} // namespace ui

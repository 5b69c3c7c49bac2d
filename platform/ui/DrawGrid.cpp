/*
 * Keeps the grid as a picture that paint events merely copy, while handlers of drawCell fill it
 * outside them. A change queues one drawCells for a whole burst of changes; showing the grid draws
 * at once. Each cell gets its own Surface on the picture, and backPaint covers what lies right of
 * and below the cells.
 */
#include "platform/ui/DrawGrid.h"

namespace ui {

DrawGrid::DrawGrid(QWidget *parent) : ListGrid(parent) {}

void DrawGrid::contentsChanged() {
    // The flag is set last, so a change while hidden or with redraw off leaves none pending.
    if (!redraw() || !isVisible() || std::exchange(m_asked, true))
        return;
    QMetaObject::invokeMethod(
        this,
        [this] {
            // A direct drawCells in between has cleared the flag and done this work.
            if (m_asked)
                drawCells();
        },
        Qt::QueuedConnection);
}

void DrawGrid::drawCells() {
    m_asked = false;
    if (m_picture.size() != size()) {
        const QPixmap former = std::exchange(m_picture, QPixmap(size()));
        m_picture.fill(backPaint());
        // Cells a handler leaves out must still show their former look after a resize.
        QPainter(&m_picture).drawPixmap(0, 0, former);
    }
    int y = 0;
    for (int row = topRow(); row < rows() && y < height(); y += rowHeight(row++)) {
        int x = 0;
        for (int col = leftCol(); col < cols() && x < width(); x += colWidth(col++)) {
            if (colWidth(col) == 0 || rowHeight(row) == 0)
                continue;
            Surface surface(m_picture, {x, y, colWidth(col), rowHeight(row)});
            emit drawCell(surface, row, col, x, y, colWidth(col), rowHeight(row), row == this->row());
        }
        if (x < width())
            QPainter(&m_picture).fillRect(x, y, width() - x, rowHeight(row), backPaint());
    }
    if (y < height())
        QPainter(&m_picture).fillRect(0, y, width(), height() - y, backPaint());
    update();
    emit cellsDrawn();
}

void DrawGrid::resizeEvent(QResizeEvent *event) {
    ListGrid::resizeEvent(event);
    contentsChanged();
}

void DrawGrid::showEvent(QShowEvent *event) {
    ListGrid::showEvent(event);
    // The first look at the grid shows its cells, not an empty box.
    drawCells();
}

void DrawGrid::paintEvent(QPaintEvent *event) {
    QPainter painter(this);
    painter.fillRect(event->rect(), backPaint());
    painter.drawPixmap(event->rect(), m_picture, event->rect());
    paintEmptyText(painter);
    paintFrame(painter);
}

} // namespace ui

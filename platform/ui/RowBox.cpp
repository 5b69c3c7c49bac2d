/*
 * Scrolls rows of equal height for derived classes, which supply the rows' number, height and
 * names. The scroll position is nowhere but in the bar's value, so wheel, finger and ensureVisible
 * all go through setTopRow, where the bar keeps it in range, and a changed value repaints the box.
 */
#include "platform/ui/RowBox.h"

#include <QMouseEvent>
#include <QWheelEvent>

namespace ui {

RowBox::RowBox(QWidget *parent) : Widget(parent), m_bar(Qt::Vertical, this) {
    setAttribute(Qt::WA_AcceptTouchEvents);
    setFocusPolicy(Qt::StrongFocus);
    m_bar.hide();
    connect(&m_bar, &QScrollBar::valueChanged, this, qOverload<>(&QWidget::update));
}

void RowBox::ensureVisible(int row) {
    if (row >= 0)
        setTopRow(std::clamp(topRow(), row - visibleRows() + 1, row));
}

int RowBox::rowAt(double y) const {
    const int row = topRow() + int(y - 2) / rowHeight();
    // The test of y is needed because int() cuts towards zero: y = 1 would otherwise count as the
    // top row.
    return y >= 2 && row < rowCount() ? row : -1;
}

bool RowBox::meansBoth(QPointF first, QPointF second) const {
    return entryAt(first) != entryAt(second);
}

int RowBox::pressedEntry() const {
    const int entry = wasPulled() ? -1 : entryAt(pressedAt());
    return entry >= 0 && nameOf(entry) == m_pressedName ? entry : -1;
}

void RowBox::updateBar() {
    const int fitting = visibleRows();
    // 30 rows with 10 fitting give 0 to 20. When rows go away, the new range also pulls the top
    // row back.
    m_bar.setRange(0, std::max(0, rowCount() - fitting));
    m_bar.setPageStep(fitting);
    m_bar.setVisible(rowCount() > fitting);
    const int wide = std::min(m_bar.sizeHint().width(), width() / 4);
    m_bar.setGeometry(width() - wide - 2, 2, wide, height() - 4);
    update();
}

bool RowBox::event(QEvent *event) {
    const auto type = event->type();
    const bool pressed = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    if (isEnabled() && (pressed || type == QEvent::MouseMove)) {
        const auto *mouse = static_cast<QMouseEvent *>(event);
        const double y = mouse->position().y();
        if (pressed) {
            const int entry = entryAt(mouse->position());
            // Noted before Widget::event runs, so that whatever the press sets off there can
            // already ask for pressedEntry.
            m_pressedName = entry < 0 ? QString() : nameOf(entry);
            m_finger.begin(y, topRow());
        } else if (mouse->buttons() & Qt::LeftButton)
            setTopRow(m_finger.topAt(y, rowHeight()).value_or(topRow()));
    }
    return Widget::event(event);
}

void RowBox::refreshLook() {
    m_bar.setColors(backPaint(), forePaint());
    updateBar();
}

void RowBox::resizeEvent(QResizeEvent *event) {
    Widget::resizeEvent(event);
    updateBar();
}

void RowBox::wheelEvent(QWheelEvent *event) {
    setTopRow(topRow() - m_wheel.take(*event));
    event->accept();
}

} // namespace ui

/*
 * Paints two decorations, a rounded box and a line, that leave the mouse to what lies beneath. The
 * box fills its widget, whereas the line is given in the parent's pixels and places its widget
 * around itself.
 */
#include "platform/ui/Shape.h"

#include <QPainter>

namespace ui {

Shape::Shape(QWidget *parent) : Widget(parent) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void Shape::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const bool isFramed = m_borderColor != -1;
    const double line = isFramed ? std::max(4, rounded(em() * 0.35)) : 1;
    painter.setPen(isFramed ? QPen(toQColor(m_borderColor), line)
                            : QPen(mix(outlineOf(backPaint()), backPaint(), 0.35)));
    painter.setBrush(m_filled ? QBrush(backPaint()) : QBrush());
    // Half the shorter side at most: a box 6 high gets 3 instead of 4.
    const double radius = std::min(m_cornerRadius, std::min(width(), height()) / 2);
    // A stroke runs centred on its path, so half its width is taken off to keep it inside the
    // widget.
    painter.drawRoundedRect(QRectF(rect()).adjusted(line / 2, line / 2, -line / 2, -line / 2), radius,
                            radius);
}

Line::Line(QWidget *parent) : Widget(parent) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void Line::setEnds(double x1, double y1, double x2, double y2) {
    m_line = QLineF(x1, y1, x2, y2);
    const QRectF box = QRectF(m_line.p1(), m_line.p2()).normalized();
    // The extra pixel makes room for the end points: a line from (10, 10) to (10, 50) gets a
    // widget 1 wide and 41 high.
    moveTo(std::floor(box.left()), std::floor(box.top()), std::ceil(box.width()) + 1,
           std::ceil(box.height()) + 1);
    update();
}

void Line::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    const bool straight = x1() == x2() || y1() == y2();
    painter.setRenderHint(QPainter::Antialiasing, !straight);
    painter.setPen(forePaint());
    // From the parent's pixels to the widget's own.
    painter.drawLine(m_line.translated(-x(), -y()));
}

} // namespace ui

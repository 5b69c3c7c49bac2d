/*
 * Draws shapes, text and glyphs into one cell of a paint device. Colours, brush and pen are plain
 * state: setters only store them, and usePen turns them into a QPen and QBrush just before a shape
 * is drawn, so a change reaches later shapes only. The font goes straight into the painter.
 */
#include "platform/ui/Surface.h"
#include "platform/ui/colors.h"
#include "platform/ui/fonts.h"

using namespace Qt::StringLiterals;

namespace ui {

Surface::Surface(QPaintDevice &device, const QRect &cell) : m_painter(&device), m_cell(cell) {
    m_painter.setClipRect(cell);
    reset();
}

void Surface::reset() {
    m_brushColor = 0xFFFFFF;
    m_brushStyle = BrushFilled;
    m_textColor = m_penColor = 0;
    m_penWidth = 1;
    m_penPattern = PenSolid;
    m_painter.setFont(fonts::font(u"AFPalm"_s, 14));
}

void Surface::fillCell() {
    m_painter.fillRect(m_cell, toQColor(m_brushColor));
}

// Must run before each shape, since drawText leaves the text's colour in the same painter's pen.
void Surface::usePen() {
    QPen pen(toQColor(m_penColor), m_penWidth, m_penPattern == PenDotted ? Qt::DotLine : Qt::SolidLine,
             Qt::FlatCap, Qt::MiterJoin);
    m_painter.setPen(pen);
    m_painter.setBrush(m_brushStyle == BrushHollow ? QBrush() : QBrush(toQColor(m_brushColor)));
}

void Surface::drawLine(double x1, double y1, double x2, double y2) {
    usePen();
    // Only slanted lines are smoothed; level and upright ones stay sharp.
    m_painter.setRenderHint(QPainter::Antialiasing, x1 != x2 && y1 != y2);
    m_painter.drawLine(QPointF(x1, y1), QPointF(x2, y2));
}

void Surface::drawRectangle(double left, double top, double width, double height) {
    usePen();
    m_painter.setRenderHint(QPainter::Antialiasing, false);
    // The pen also covers the far edge: left 0 and width 10 give edges at 0 and 9, ten pixels in
    // all.
    m_painter.drawRect(QRectF(left, top, width - 1, height - 1));
}

void Surface::drawEllipse(double left, double top, double width, double height) {
    usePen();
    m_painter.setRenderHint(QPainter::Antialiasing);
    m_painter.drawEllipse(QRectF(left, top, width, height));
}

void Surface::drawText(double x, double y, const QString &text) {
    m_painter.setPen(toQColor(m_textColor));
    // The box of 1 by 1 only fixes the corner; TextDontClip lets the text run beyond it.
    m_painter.drawText(QRectF(x, y, 1, 1),
                       Qt::AlignLeft | Qt::AlignTop | Qt::TextDontClip | Qt::TextSingleLine, text);
}

void Surface::drawGlyph(const QRectF &place, const QString &glyph) {
    fonts::drawGlyph(m_painter, place, glyph, toQColor(m_textColor));
}

} // namespace ui

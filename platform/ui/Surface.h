// What cell painters and charts draw on: a few operations with their state, in pixels.
#pragma once
#include <QFont>
#include <QPainter>
#include <QString>

namespace ui {

enum BrushStyle { BrushFilled = 0, BrushHollow = 1 };
enum PenPattern { PenSolid = 0, PenDotted = 1 };

class Surface {
public:
    // Nothing is drawn outside the cell.
    Surface(QPaintDevice &device, const QRect &cell);

    QRect cell() const { return m_cell; }
    // Colours, font, brush and pen as at the beginning.
    void reset();
    // The whole cell in the brush colour.
    void fillCell();

    int brushColor() const { return m_brushColor; }
    void setBrushColor(int color) { m_brushColor = color; }
    int brushStyle() const { return m_brushStyle; }
    void setBrushStyle(int style) { m_brushStyle = style; }
    int textColor() const { return m_textColor; }
    void setTextColor(int color) { m_textColor = color; }
    void setFont(const QFont &font) { m_painter.setFont(font); }
    int penColor() const { return m_penColor; }
    void setPenColor(int color) { m_penColor = color; }
    int penWidth() const { return m_penWidth; }
    void setPenWidth(int pixels) { m_penWidth = pixels; }
    int penPattern() const { return m_penPattern; }
    void setPenPattern(int pattern) { m_penPattern = pattern; }

    void drawLine(double x1, double y1, double x2, double y2);
    void drawRectangle(double left, double top, double width, double height);
    void drawEllipse(double left, double top, double width, double height);
    // By its top left corner.
    void drawText(double x, double y, const QString &text);
    // In the text's colour; see fonts::glyph.
    void drawGlyph(const QRectF &place, const QString &glyph);

private:
    void usePen();

    QPainter m_painter;
    QRect m_cell;
    int m_brushColor = 0xFFFFFF;
    int m_brushStyle = BrushFilled;
    int m_textColor = 0;
    int m_penColor = 0;
    int m_penWidth = 1;
    int m_penPattern = PenSolid;
};

} // namespace ui

// Carries the surface that charts are drawn on, and turns drawing calls into the script of a web page's
// canvas.
#pragma once
#include <QStringList>

namespace ui {
class Surface;
}

class Canvas {
public:
    // The surface of the grid cell that is being painted; not owned.
    ui::Surface *Obj = nullptr;

    // Pen, brush and font as drawing starts with them. Without it there are no pen patterns.
    void Reset();

    void setParentDiv(const QString &elementId) { m_parentDiv = elementId; }
    int ScaleWidth() const { return m_width; }
    void setWidth(int pixels) { m_width = pixels; }
    int ScaleHeight() const { return m_height; }
    void setHeight(int pixels) { m_height = pixels; }

    // Colours are red + 256 * green + 65536 * blue; -1 leaves the brush as it is.
    void setBrushColor(int color);
    // How far one sees through fills: 0 not at all, 1 entirely.
    float BrushStyle() const { return 1 - m_fillOpacity; }
    void setBrushStyle(float transparency) { m_fillOpacity = 1 - transparency; }
    QString CurrentFont() const { return m_fontName; }
    void setCurrentFont(const QString &name) { m_fontName = name; }
    int FontSize() const { return m_fontSize; }
    void setFontSize(int pixels) { m_fontSize = pixels; }
    int PenColor() const;
    void setPenColor(int color);
    // 0 solid, 1 dash, 2 dot, 3 dash-dot, 4 dash-dot-dot; others throw.
    int PenPattern() const;
    void setPenPattern(int pattern);
    int PenWidth() const { return m_penWidth; }
    void setPenWidth(int pixels) { m_penWidth = pixels; }

    void DrawLine(int x1, int y1, int x2, int y2);
    // A click on the rectangle opens the panel that the link names: its third "-" part, with the first in
    // braces.
    void DrawRectangle(int x, int y, int width, int height, const QString &link);
    void DrawText(int x, int y, const QString &text, bool bold, const QString &align, const QString &baseline,
                  float degrees);
    void DrawEllipse(int x, int y, int radiusX, int radiusY);
    // The one picture behind everything else, in grey.
    void DrawImage(const QString &source, int x, int y, int width, int height);

    // The whole script block; empty when nothing was drawn.
    QString CanvasScript() const;
    QString CanvasDraw() const { return m_body; }

private:
    QString m_parentDiv;
    int m_width = 0;
    int m_height = 0;
    QString m_brushColor;
    QString m_brushRgb = QStringLiteral("0,0,0");
    float m_fillOpacity = 0;
    QString m_fontName;
    int m_fontSize = 0;
    QString m_penColor;
    QString m_penRgb = QStringLiteral("0,0,0");
    QString m_dashScript;
    QStringList m_dashScripts;
    int m_penWidth = 0;
    QString m_body;
    QString m_imageScript;
};

// Boxes and lines that only decorate; they let mouse and keys through.
#pragma once
#include "platform/ui/Widget.h"

#include <QLineF>

namespace ui {

// A box with rounded corners, filled with the back colour unless filled is off. Its whole look
// follows from the three properties and the size when it is painted.
class Shape : public Widget {
    Q_OBJECT
    Q_PROPERTY(int borderColor READ borderColor WRITE setBorderColor)
    Q_PROPERTY(bool filled READ filled WRITE setFilled)
    Q_PROPERTY(int cornerRadius READ cornerRadius WRITE setCornerRadius)

public:
    explicit Shape(QWidget *parent = nullptr);

    int borderColor() const { return m_borderColor; }
    void setBorderColor(int color) { assign(m_borderColor, color); }
    bool filled() const { return m_filled; }
    void setFilled(bool on) { assign(m_filled, on); }
    int cornerRadius() const { return m_cornerRadius; }
    void setCornerRadius(int pixels) { assign(m_cornerRadius, pixels); }

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    int m_borderColor = -1; // the thin line that fits the fill; else a thick frame
    // As it was set; painting limits it to half the shorter side, so a box that grows gets its
    // full radius back.
    int m_cornerRadius = 4;
    bool m_filled = true;
};

// A line between two points of the parent. Its widget's place and size follow from the points, so
// it is moved by its ends.
class Line : public Widget {
    Q_OBJECT
    Q_PROPERTY(int borderColor READ borderColor WRITE setBorderColor)
    Q_PROPERTY(double x1 READ x1 WRITE setX1)
    Q_PROPERTY(double y1 READ y1 WRITE setY1)
    Q_PROPERTY(double x2 READ x2 WRITE setX2)
    Q_PROPERTY(double y2 READ y2 WRITE setY2)

public:
    explicit Line(QWidget *parent = nullptr);

    // The same value as the fore colour of Widget, which paintEvent draws with.
    int borderColor() const { return foreColor(); }
    void setBorderColor(int color) { setForeColor(color); }
    double x1() const { return m_line.x1(); }
    double y1() const { return m_line.y1(); }
    double x2() const { return m_line.x2(); }
    double y2() const { return m_line.y2(); }
    // Each of these four keeps the other three coordinates and places the widget anew, so they can
    // be set in any order.
    void setX1(double x) { setEnds(x, y1(), x2(), y2()); }
    void setY1(double y) { setEnds(x1(), y, x2(), y2()); }
    void setX2(double x) { setEnds(x1(), y1(), x, y2()); }
    void setY2(double y) { setEnds(x1(), y1(), x2(), y); }
    // In the parent's pixels.
    void setEnds(double x1, double y1, double x2, double y2);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    // In the parent's pixels with their fractions, while the widget around it has whole ones; the
    // getters return just what was set.
    QLineF m_line;
};

} // namespace ui

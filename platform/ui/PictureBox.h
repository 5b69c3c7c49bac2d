// A picture that programs draw on at any time; what was drawn stays.
#pragma once
#include "platform/ui/Widget.h"

#include <QPixmap>

namespace ui {

class PictureBox : public Widget {
    Q_OBJECT
    Q_PROPERTY(double scaleWidth READ innerWidth)
    Q_PROPERTY(double scaleHeight READ innerHeight)
    Q_PROPERTY(int fillColor READ fillColor WRITE setFillColor)
    Q_PROPERTY(int drawWidth READ drawWidth WRITE setDrawWidth)

public:
    explicit PictureBox(QWidget *parent = nullptr);

    QPixmap picture() const { return m_picture; }
    // What clear() goes back to; an empty picture leaves the back colour.
    void setPicture(const QPixmap &picture);
    // BMP, JPEG, GIF and what else Qt reads, by content. False and an empty picture when it cannot be read.
    bool loadPicture(const QString &file);
    // What is shown now, with everything drawn.
    QPixmap image() const;
    void clear();
    void setBackColor(int color) override;

    int innerWidth() const { return width(); }
    int innerHeight() const { return height(); }

    double currentX() const { return m_at.x(); }
    double currentY() const { return m_at.y(); }
    void setCurrentX(double x) { m_at.setX(x); }
    void setCurrentY(double y) { m_at.setY(y); }
    int drawWidth() const { return m_drawWidth; }
    void setDrawWidth(int pixels) { m_drawWidth = pixels; }
    int fillColor() const { return m_fillColor; }
    void setFillColor(int color) { m_fillColor = color; }

    // Without a colour in the fore colour. The current point moves to the end.
    void drawLine(double x1, double y1, double x2, double y2, int color = -1);
    // Filled boxes take the line's colour, others stay open.
    void drawBox(double x1, double y1, double x2, double y2, int color = -1, bool filled = false);
    // Filled with the fill colour when asked to.
    void drawCircle(double x, double y, double radius, int color = -1, bool filled = false);
    // By its top left corner.
    void drawText(double x, double y, const QString &text);
    // -90 reads downwards.
    void drawRotatedText(double x, double y, double angle, const QString &text);
    // A sign of the icon font, centred in the box.
    void drawGlyph(const QRectF &box, const QString &glyph, int color);
    // Stretched from rectangle to rectangle; an empty source rectangle is the whole picture.
    void drawPicture(const QPixmap &source, const QRectF &from, const QRectF &to);
    int pixel(int x, int y) const;
    // Cuts the box to the pixels that differ from its back colour.
    void clipToDrawing();

signals:
    // The box has appeared or got a new size or back colour: what fills it may be drawn again.
    void painted();

protected:
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QPen pen(int color) const;
    void fitCanvas() const;
    void askForPainting();
    template <typename Draw>
    void onCanvas(Draw draw);

    QPixmap m_picture;
    mutable QPixmap m_canvas;
    QPointF m_at;
    int m_drawWidth = 1;
    int m_fillColor = 0;
    bool m_asked = false;
};

// By content, not by file ending; "/" and "\" both separate folders. Empty when it cannot be read.
QPixmap loadPixmap(const QString &file);

} // namespace ui

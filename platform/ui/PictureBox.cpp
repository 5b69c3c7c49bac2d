/*
 * Keeps everything drawn in a pixmap, m_canvas, so that a repaint only copies from it. The drawing
 * methods hand their work to onCanvas, which fits the canvas to the widget, lends a prepared
 * painter and asks for a repaint. m_picture is the ground that clear goes back to. Showing,
 * resizing and a new back colour lead to the painted signal, which comes later from the event loop
 * and once for several requests.
 */
#include "platform/ui/PictureBox.h"

#include "platform/ui/fonts.h"

#include <QBitmap>
#include <QImageReader>
#include <QPainter>

namespace ui {

QPixmap loadPixmap(const QString &file) {
    QImageReader reader(QString(file).replace(u'\\', u'/'));
    reader.setDecideFormatFromContent(true);
    // Turns photos upright by the orientation stored in them.
    reader.setAutoTransform(true);
    return QPixmap::fromImage(reader.read());
}

PictureBox::PictureBox(QWidget *parent) : Widget(parent) {}

// Each call gets a fresh painter, so a brush, rotation or hint set by one drawing doesn't reach
// the next. The inner block ends the painter before anything else uses the canvas.
template <typename Draw>
void PictureBox::onCanvas(Draw draw) {
    fitCanvas();
    {
        QPainter painter(&m_canvas);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setFont(font());
        painter.setPen(forePaint());
        draw(painter);
    }
    update();
}

void PictureBox::setPicture(const QPixmap &picture) {
    m_picture = picture;
    clear();
}

bool PictureBox::loadPicture(const QString &file) {
    setPicture(loadPixmap(file));
    return !m_picture.isNull();
}

// Hidden boxes hear late of a new size, but may be drawn on at once.
void PictureBox::fitCanvas() const {
    if (m_canvas.size() == size().expandedTo(QSize(1, 1)))
        return;
    // What was drawn is laid over the new ground. Growing from 100 to 120 pixels in width keeps
    // the old 100 columns and shows back colour and picture in the other 20; shrinking loses what
    // is cut off for good. The size is at least 1 by 1 because a painter can't open on an empty
    // pixmap.
    const QPixmap former = std::exchange(m_canvas, QPixmap(size().expandedTo(QSize(1, 1))));
    m_canvas.fill(backPaint());
    QPainter painter(&m_canvas);
    painter.drawPixmap(0, 0, m_picture);
    painter.drawPixmap(0, 0, former);
}

void PictureBox::clear() {
    m_at = {};
    onCanvas([this](QPainter &painter) {
        painter.fillRect(m_canvas.rect(), backPaint());
        painter.drawPixmap(0, 0, m_picture);
    });
}

QPixmap PictureBox::image() const {
    fitCanvas();
    // Later drawing doesn't change the returned pixmap, since QPixmap copies its data on write.
    return m_canvas;
}

void PictureBox::setBackColor(int color) {
    if (color == backColor())
        return;
    Widget::setBackColor(color);
    // The old colour is part of the canvas, so a new one wipes all drawing; the same colour,
    // caught above, keeps it.
    clear();
    askForPainting();
}

QPen PictureBox::pen(int color) const {
    QPen pen(color == -1 ? forePaint() : toQColor(color), m_drawWidth);
    pen.setCapStyle(Qt::FlatCap);
    pen.setJoinStyle(Qt::MiterJoin);
    return pen;
}

void PictureBox::drawLine(double x1, double y1, double x2, double y2, int color) {
    onCanvas([&](QPainter &painter) {
        // Upright and level lines fall on whole pixels.
        const bool straight = x1 == x2 || y1 == y2;
        painter.setRenderHint(QPainter::Antialiasing, !straight);
        painter.setPen(pen(color));
        painter.drawLine(QPointF(x1, y1), QPointF(x2, y2));
    });
    m_at = {x2, y2};
}

void PictureBox::drawBox(double x1, double y1, double x2, double y2, int color, bool filled) {
    onCanvas([&](QPainter &painter) {
        painter.setRenderHint(QPainter::Antialiasing, false);
        const QRectF box = QRectF(QPointF(x1, y1), QPointF(x2, y2)).normalized();
        // The outline also covers the pixels at the right and bottom ends: from 10 to 20 it takes
        // 11 pixels, so the filling is one wider and higher than the box.
        if (filled)
            painter.fillRect(box.adjusted(0, 0, 1, 1), pen(color).color());
        painter.setPen(pen(color));
        painter.drawRect(box);
    });
    m_at = {x2, y2};
}

void PictureBox::drawCircle(double x, double y, double radius, int color, bool filled) {
    onCanvas([&](QPainter &painter) {
        painter.setPen(pen(color));
        if (filled)
            painter.setBrush(toQColor(m_fillColor));
        painter.drawEllipse(QPointF(x, y), radius, radius);
    });
    m_at = {x, y};
}

void PictureBox::drawText(double x, double y, const QString &text) {
    onCanvas([&](QPainter &painter) {
        painter.drawText(QRectF(x, y, 1, 1), Qt::AlignLeft | Qt::AlignTop | Qt::TextDontClip, text);
    });
    // The next text can go on at the left edge below this one.
    m_at = {0, y + textHeight(text)};
}

void PictureBox::drawRotatedText(double x, double y, double angle, const QString &text) {
    onCanvas([&](QPainter &painter) {
        painter.translate(x, y);
        // Qt turns clockwise for positive angles, here they turn the other way. Moving the origin
        // first makes the text turn about its top left corner.
        painter.rotate(-angle);
        painter.drawText(QRectF(0, 0, 1, 1), Qt::AlignLeft | Qt::AlignTop | Qt::TextDontClip, text);
    });
}

void PictureBox::drawGlyph(const QRectF &box, const QString &glyph, int color) {
    onCanvas([&](QPainter &painter) { fonts::drawGlyph(painter, box, glyph, toQColor(color)); });
}

void PictureBox::drawPicture(const QPixmap &source, const QRectF &from, const QRectF &to) {
    onCanvas([&](QPainter &painter) {
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawPixmap(to, source, from.isEmpty() ? QRectF(source.rect()) : from);
    });
}

int PictureBox::pixel(int x, int y) const {
    fitCanvas();
    const QImage image = m_canvas.copy(x, y, 1, 1).toImage();
    // The pixel is read only inside the canvas; outside, the result is -1.
    return m_canvas.rect().contains(x, y) ? fromQColor(image.pixelColor(0, 0)) : -1;
}

void PictureBox::clipToDrawing() {
    // The mask is made from the canvas as it is now; after further drawing it has to be made
    // again.
    setMask(image().createMaskFromColor(backPaint(), Qt::MaskInColor));
}

void PictureBox::askForPainting() {
    // The order matters: a hidden box returns before m_asked is set, so the request from showEvent
    // still gets through.
    if (!isVisible() || std::exchange(m_asked, true))
        return;
    QMetaObject::invokeMethod(
        this,
        [this] {
            // Reset before the signal, so that a handler which changes the size or back colour can
            // ask again.
            m_asked = false;
            emit painted();
        },
        Qt::QueuedConnection);
}

void PictureBox::resizeEvent(QResizeEvent *event) {
    Widget::resizeEvent(event);
    fitCanvas();
    askForPainting();
}

void PictureBox::showEvent(QShowEvent *event) {
    Widget::showEvent(event);
    askForPainting();
}

void PictureBox::paintEvent(QPaintEvent *event) {
    fitCanvas();
    QPainter(this).drawPixmap(event->rect(), m_canvas, event->rect());
}

} // namespace ui

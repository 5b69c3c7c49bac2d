/*
 * Shows a picture in a box whose window mask leaves out the transparent pixels. A new picture,
 * style or size goes through showPicture, which renders m_image for the present style and box and
 * then lets applyShape make the mask from it. Painting only copies m_image and adds the border, so
 * whatever changes the look of the picture has to render it again first.
 */
#include "controls/button/TransPictureBox.h"
#include "platform/RunTimeError.h"

#include <QBitmap>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

// The pixels that are seen. A picture with see-through parts of its own keeps its soft edges.
QBitmap shapeOf(const QImage &image, int transparentColor) {
    // Without alpha the pixels of exactly transparentColor are cut out; with alpha that colour
    // plays no part.
    if (!image.hasAlphaChannel())
        return QPixmap::fromImage(image).createMaskFromColor(ui::toQColor(transparentColor), Qt::MaskInColor);
    QImage mask(image.size(), QImage::Format_Mono);
    // Index 1 is black, which a QBitmap takes as set and a mask as visible. A pixel of alpha 1
    // still belongs to the shape, only alpha 0 is cut.
    mask.setColorTable({qRgb(255, 255, 255), qRgb(0, 0, 0)});
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x)
            mask.setPixel(x, y, qAlpha(image.pixel(x, y)) > 0);
    }
    return QBitmap::fromImage(mask);
}

} // namespace

TransPictureBox::TransPictureBox(QWidget *parent) : ui::Widget(parent) {
    setBackColor(0);
    applyShape();
}

void TransPictureBox::setPictureFile(const QPixmap &picture) {
    showPicture(picture, true);
    emit propertyChanged(u"PictureFile"_s);
}

void TransPictureBox::setStyle(int style) {
    // Checked before m_style is set, so a refused value leaves the old style and picture.
    if (style < Natural || style > Stretch)
        throw RunTimeError(RunTimeError::InvalidPropertyValue, u"Invalid property value"_s);
    m_style = style;
    showPicture(m_picture, true);
    emit propertyChanged(u"Style"_s);
}

void TransPictureBox::setTransparentColor(int color) {
    // With m_syncTransparentColor on, this colour lasts until the picture is rendered again and
    // the top left pixel replaces it.
    m_transparentColor = color;
    applyShape();
    emit propertyChanged(u"TransparentColor"_s);
}

void TransPictureBox::setSyncTransparentColor(bool on) {
    // Read only while rendering: switching it on leaves the present colour until the next picture,
    // style or size.
    m_syncTransparentColor = on;
    emit propertyChanged(u"SyncTransparentColor"_s);
}

void TransPictureBox::setBorderStyle(int style) {
    m_borderStyle = style;
    update();
    emit propertyChanged(u"BorderStyle"_s);
}

void TransPictureBox::setMousePointer(int pointer) {
    // 11 wins over the icon; with other numbers the icon is used if there is one.
    m_mousePointer = pointer;
    if (pointer == 11)
        setCursor(Qt::WaitCursor);
    else if (m_mouseIcon.isNull())
        unsetCursor();
    else
        setCursor(QCursor(m_mouseIcon));
    emit propertyChanged(u"MousePointer"_s);
}

void TransPictureBox::setMouseIcon(const QPixmap &picture) {
    m_mouseIcon = picture;
    // Applies the new icon at once, unless the pointer is 11. Listeners hear of MousePointer
    // before MouseIcon.
    setMousePointer(m_mousePointer);
    emit propertyChanged(u"MouseIcon"_s);
}

QImage TransPictureBox::rendered() const {
    if (m_style == Natural)
        return m_picture.toImage();
    // The surface has the size of the box, which must not be empty here; showPicture sees to that.
    QPixmap surface(size());
    surface.fill(Qt::transparent);
    {
        QPainter painter(&surface);
        // Smoothing a picture without alpha would blend the transparent colour with its
        // neighbours, and the mask would miss the mixed pixels at the edges.
        painter.setRenderHint(QPainter::SmoothPixmapTransform, m_picture.hasAlphaChannel());
        if (m_style == Stretch)
            painter.drawPixmap(rect(), m_picture);
        else
            painter.drawTiledPixmap(rect(), m_picture);
    }
    const QImage image = surface.toImage();
    // The transparent surface brings an alpha channel with it. It is dropped for an opaque
    // picture, or shapeOf would go by alpha instead of the colour.
    return m_picture.hasAlphaChannel() ? image : image.convertToFormat(QImage::Format_RGB32);
}

void TransPictureBox::showPicture(const QPixmap &picture, bool resizeBox) {
    m_picture = picture;
    // Stays null for an empty picture, or for a box without area in the tiled and stretched
    // styles; applyShape then clears the mask.
    m_image = {};
    if (picture.isNull()) {
        m_transparentColor = 0;
    } else if (m_style == Natural || !size().isEmpty()) {
        m_image = rendered();
        // Taken before applyShape, so that the mask is already made with the new colour.
        if (m_syncTransparentColor)
            m_transparentColor = ui::fromQColor(m_image.pixelColor(0, 0));
        // Only the natural style can differ from the box. The resize comes back through
        // resizeEvent with resizeBox false, which ends the round.
        if (resizeBox && m_image.size() != size())
            resize(m_image.size());
    }
    applyShape();
}

void TransPictureBox::applyShape() {
    // Without a picture there is nothing to press.
    setAttribute(Qt::WA_TransparentForMouseEvents, m_image.isNull());
    if (m_image.isNull())
        clearMask();
    else
        setMask(shapeOf(m_image, m_transparentColor));
    update();
}

void TransPictureBox::resizeEvent(QResizeEvent *event) {
    ui::Widget::resizeEvent(event);
    // Tiles and stretching depend on the size of the box. A natural picture doesn't pull the box
    // back to its own size here.
    showPicture(m_picture, false);
}

void TransPictureBox::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.drawImage(0, 0, m_image);
    if (m_borderStyle) {
        painter.setPen(Qt::black);
        // The pen draws one pixel beyond the width and height: in a box 100 wide the right line
        // falls on x = 99.
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
}

TransPictureBox::Properties TransPictureBox::savedProperties() const {
    Properties all{{u"PictureFile"_s, m_picture},
                   {u"TransparentColor"_s, m_transparentColor},
                   {u"BackColor"_s, backColor()},
                   {u"Style"_s, m_style},
                   {u"SyncTransColor"_s, m_syncTransparentColor}};
    // Left out at 1 because readProperties takes 1 for a missing entry; a new box has 0, which is
    // therefore saved.
    if (m_borderStyle != 1)
        all.append({u"BorderStyle"_s, m_borderStyle});
    all.append({{u"MouseIcon"_s, m_mouseIcon},
                {u"MousePointer"_s, m_mousePointer},
                {u"Enabled"_s, enabled()},
                {u"Width"_s, float(width())},
                {u"Height"_s, float(height())}});
    return all;
}

void TransPictureBox::readProperties(const QVariantMap &entries) {
    setTransparentColor(entries.value(u"TransparentColor"_s, 0).toInt());
    setBackColor(entries.value(u"BackColor"_s, 0).toInt());
    setStyle(entries.value(u"Style"_s, int(Repeat)).toInt());
    setSyncTransparentColor(entries.value(u"SyncTransColor"_s, true).toBool());
    setBorderStyle(entries.value(u"BorderStyle"_s, 1).toInt());
    setMouseIcon(entries.value(u"MouseIcon"_s).value<QPixmap>());
    setMousePointer(entries.value(u"MousePointer"_s, 0).toInt());
    setEnabled(entries.value(u"Enabled"_s, true).toBool());
    if (entries.contains(u"Width"_s))
        setWidth(entries.value(u"Width"_s).toDouble());
    if (entries.contains(u"Height"_s))
        setHeight(entries.value(u"Height"_s).toDouble());
    // Last, so that style, size and the sync flag are set when it is rendered. In natural style
    // the picture's size replaces the width and height read above.
    setPictureFile(entries.value(u"PictureFile"_s).value<QPixmap>());
}

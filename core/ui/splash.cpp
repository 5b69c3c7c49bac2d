#include "core/ui/splash.h"

#include "controls/button/Icons.h"
#include "platform/ui/colors.h"
#include "platform/ui/fonts.h"

#include <QPainter>

QPixmap splash::background(const QSize &size) {
    QPixmap picture(size);
    const QColor ground(248, 248, 248);
    picture.fill(ground);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const double high = size.height();
    const QColor pale = ui::mix(accent, ground, 0.06); // a transparent colour would take much longer
    fonts::drawIcon(painter, {size.width() - 0.95 * high, 0.1 * high, high, high}, IC_Plant, pale);
    fonts::drawIcon(painter, {40, 40, 64, 64}, IC_Plant, accent);
    painter.fillRect(QRectF(0, high - 6, size.width(), 6), accent);
    return picture;
}

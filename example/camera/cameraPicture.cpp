/*
 * Paints a machine in a hall as a camera would see it, back to front, in fixed coordinates of 640
 * by 480 pixels. The scene decides which lamp is lit, what the counter shows and how the grain
 * falls. Grain is added once painting is finished, and only then is the picture brought to the
 * size asked for.
 */
#include "example/camera/cameraPicture.h"

#include "platform/ui/fonts.h"

#include <QPainter>
#include <QRandomGenerator>

namespace {

// The glow reaches 110 pixels beyond the glass and comes first, so that the glass covers its
// brightest part. It tints what was painted before: the green lamp's glow falls on the amber one.
void paintLamp(QPainter &painter, const QRectF &glass, const QColor &color, bool isLit) {
    if (isLit) {
        QRadialGradient glow(glass.center(), 110);
        glow.setColorAt(0, QColor(color.red(), color.green(), color.blue(), 150));
        glow.setColorAt(1, Qt::transparent);
        painter.fillRect(glass.adjusted(-110, -110, 110, 110), glow);
    }
    QLinearGradient round(glass.topLeft(), glass.topRight());
    const QColor edge = isLit ? color : color.darker(420);
    round.setColorAt(0, edge.darker(140));
    round.setColorAt(0.45, isLit ? color.lighter(185) : color.darker(260));
    round.setColorAt(1, edge.darker(150));
    painter.fillRect(glass, round);
}

void paintCounter(QPainter &painter, int count) {
    painter.fillRect(QRectF(60, 300, 250, 92), QColor(28, 28, 30));
    QFont font = fonts::font(QStringLiteral("Roboto Condensed"), 44);
    font.setPixelSize(58);
    painter.setFont(font);
    // Only the last five digits fit on the wheels: 12480 gives "12480", 100007 gives "00007".
    const QString digits = QStringLiteral("%1").arg(count % 100000, 5, 10, QLatin1Char('0'));
    for (int i = 0; i < 5; ++i) {
        const QRectF wheel(70 + 47 * i, 310, 42, 72);
        QLinearGradient round(wheel.topLeft(), wheel.bottomLeft());
        round.setColorAt(0, QColor(120, 118, 112));
        round.setColorAt(0.5, QColor(236, 233, 224));
        round.setColorAt(1, QColor(110, 108, 102));
        painter.fillRect(wheel, round);
        painter.setPen(QColor(20, 20, 20));
        painter.drawText(wheel, Qt::AlignCenter, digits.mid(i, 1));
    }
}

// Grain as a cheap camera has it in a hall's light.
void addNoise(QImage &picture, quint32 seed) {
    // The same seed gives the same grain.
    QRandomGenerator random(seed);
    for (int y = 0; y < picture.height(); ++y) {
        // Each of a pixel's three bytes gets its own shift of -7 to 7. The bounds keep 250 + 7
        // from wrapping round to 1.
        uchar *byte = picture.scanLine(y);
        for (uchar *end = byte + 3 * picture.width(); byte < end; ++byte)
            *byte = uchar(qBound(0, *byte + random.bounded(-7, 8), 255));
    }
}

} // namespace

QImage cameraPicture(const CameraScene &scene, QSize size) {
    QImage picture(640, 480, QImage::Format_BGR888);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    QLinearGradient wall(0, 0, 640, 480);
    wall.setColorAt(0, QColor(150, 152, 150));
    wall.setColorAt(1, QColor(92, 94, 98));
    painter.fillRect(picture.rect(), wall);
    // The machine's housing with its door, and the tower of lamps on it.
    QLinearGradient housing(0, 210, 0, 480);
    housing.setColorAt(0, QColor(86, 116, 122));
    housing.setColorAt(1, QColor(48, 68, 74));
    painter.fillRect(QRectF(24, 226, 592, 254), housing);
    painter.fillRect(QRectF(24, 222, 592, 7), QColor(150, 172, 176));
    painter.fillRect(QRectF(350, 262, 236, 218), QColor(38, 52, 56));
    painter.fillRect(QRectF(364, 276, 208, 204), QColor(60, 78, 80));
    painter.fillRect(QRectF(478, 60, 46, 166), QColor(40, 40, 42));
    paintLamp(painter, QRectF(470, 48, 62, 50), QColor(226, 40, 34), !scene.isProducing);
    paintLamp(painter, QRectF(470, 104, 62, 50), QColor(230, 170, 20), false);
    paintLamp(painter, QRectF(470, 160, 62, 50), QColor(40, 215, 90), scene.isProducing);
    paintCounter(painter, scene.count);
    // The painter must let go of the picture before addNoise writes into its bytes.
    painter.end();
    addNoise(picture, scene.noise);
    // A size that isn't 4:3 distorts the picture. Scaling may change the format, hence the
    // conversion.
    return picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
        .convertToFormat(QImage::Format_BGR888);
}

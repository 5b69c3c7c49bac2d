/*
 * Converts colours between 32-bit values and Qt's form, derives readable shades from them and
 * holds the one look that all controls share. setLook() replaces that look and passes it on to
 * Qt's palettes; look(), accentOn() and the system's selection colour read it at each call, so a
 * colour kept from earlier doesn't follow a change. The derived shades rest on mix() and on two
 * measures of brightness, a quick weighted sum and the contrast ratio.
 */
#include "platform/ui/colors.h"

#include <QApplication>
#include <QPainter>
#include <QPalette>
#include <QToolTip>
#include <QWidget>
#include <cmath>

namespace ui {

namespace {

// Made at the first call, so it is ready whenever another function asks for it.
Look &currentLook() {
    static Look look;
    return look;
}

QColor colorOfSystem(int number) {
    switch (number) {
    case 0x05: // window
    case 0x09: // caption text
        return Qt::white;
    case 0x0D: // selected
        return currentLook().accent;
    case 0x0F: // button face
        return QColor(238, 238, 238);
    case 0x10: // button shadow
        return QColor(190, 190, 190);
    case 0x15: // dark shadow
        return QColor(110, 110, 110);
    default:
        return Qt::black;
    }
}

} // namespace

QColor toQColor(int color) {
    const auto bits = unsigned(color);
    if (bits & 0x80000000u)
        return colorOfSystem(int(bits & 0xFF));
    return QColor(int(bits & 0xFF), int(bits >> 8 & 0xFF), int(bits >> 16 & 0xFF));
}

// The result is always a plain colour: a system colour that went through toQColor() comes back as
// its fixed value. Alpha is dropped.
int fromQColor(const QColor &color) {
    return color.red() | color.green() << 8 | color.blue() << 16;
}

double luminance(const QColor &color) {
    return 0.2126 * color.red() + 0.7152 * color.green() + 0.0722 * color.blue();
}

QColor contrastTo(const QColor &background) {
    return luminance(background) > 127 ? Qt::black : Qt::white;
}

QColor mix(const QColor &first, const QColor &second, double weight) {
    const auto channel = [weight](int a, int b) {
        // Halves go to the even number in the default rounding mode: 2.5 gives 2.
        return int(std::nearbyint(a * weight + b * (1 - weight)));
    };
    return QColor(channel(first.red(), second.red()), channel(first.green(), second.green()),
                  channel(first.blue(), second.blue()));
}

QColor outlineOf(const QColor &face) {
    // A light face of 238 gets a line of 186, since 238 * 0.78 is 185.64.
    return mix(face, Qt::black, luminance(face) > 127 ? 0.78 : 0.25);
}

void paintWindowEdge(QWidget *window, const QColor &face) {
    QPainter painter(window);
    painter.setPen(mix(contrastTo(face), face, 0.35));
    // A pen one pixel wide draws the right and bottom edges just outside the rectangle, so it is
    // made smaller by one to stay in the window.
    painter.drawRect(window->rect().adjusted(0, 0, -1, -1));
}

bool tellsState(const QColor &color) {
    constexpr int grey = 40;
    // Saturation is relative to the brightest channel: (200, 180, 180) has about 25 and counts as
    // grey, (200, 100, 100) about 127 and doesn't.
    return color.hsvSaturation() > grey;
}

void paintStateMark(QPainter &painter, const QRectF &square, const QColor &color, const QColor &ink) {
    const bool wasSmooth = painter.testRenderHint(QPainter::Antialiasing);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(mix(color, ink, 0.65)); // pale marks stand out, too
    painter.setBrush(color);
    const double radius = square.width() / 5;
    // Half a pixel inwards, the outline falls on whole pixels and stays inside the square. Pen and
    // brush remain changed for the caller, only the smoothing is put back.
    painter.drawRoundedRect(square.adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.setRenderHint(QPainter::Antialiasing, wasSmooth);
}

const Look &look() {
    return currentLook();
}

QColor clearOn(const QColor &color, const QColor &face) {
    constexpr double clear = 80;
    const bool isClear = std::abs(luminance(color) - luminance(face)) >= clear;
    // On a grey of 110, the accent (0, 120, 215) differs by only about 9, so it moves towards
    // white and becomes (102, 174, 231).
    return isClear ? color : mix(color, contrastTo(face), 0.6);
}

QColor readableOn(const QColor &color, const QColor &face) {
    constexpr double readable = 80;
    return std::abs(luminance(color) - luminance(face)) >= readable ? color : contrastTo(face);
}

static double brightness(const QColor &color) {
    const auto linear = [](double part) {
        return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

double contrastRatio(const QColor &first, const QColor &second) {
    // The braces choose the overload that returns values; the one for two arguments would return
    // references to temporaries that are gone by the next line.
    const auto [darker, lighter] = std::minmax({brightness(first), brightness(second)});
    return (lighter + 0.05) / (darker + 0.05);
}

QColor paleOn(const QColor &color, const QColor &face) {
    constexpr double readable = 4.5;
    double weight = 0.4;
    // Steps from 40 % of the colour towards all of it until the ratio suffices. A colour that
    // never reaches it comes back unmixed; the limit below catches a sum that rounding carried
    // past 1.
    while (weight < 1 && contrastRatio(mix(color, face, weight), face) < readable)
        weight += 0.05;
    return mix(color, face, std::min(weight, 1.0));
}

QColor accentOn(const QColor &face) {
    return clearOn(look().accent, face);
}

void setLook(const Look &look) {
    // Stored before any repaint is requested, so that paint code which asks look() finds the new
    // colours.
    currentLook() = look;
    QPalette palette = QApplication::palette();
    palette.setColor(QPalette::Window, look.window);
    palette.setColor(QPalette::Base, look.window);
    palette.setColor(QPalette::Button, mix(look.window, look.text, 0.93));
    palette.setColor(QPalette::ToolTipBase, look.window);
    for (const auto role :
         {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText})
        palette.setColor(role, look.text);
    palette.setColor(QPalette::Highlight, look.accent);
    palette.setColor(QPalette::HighlightedText, contrastTo(look.accent));
    QApplication::setPalette(palette);
    QToolTip::setPalette(palette);
    const auto windows = QApplication::topLevelWidgets();
    for (QWidget *window : windows)
        window->update();
}

} // namespace ui

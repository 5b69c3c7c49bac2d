// Colours: the 32-bit values that windows exchange, their Qt form, and the few colours that belong to no
// single control.
#pragma once
#include <QColor>
#include <QRectF>

class QPainter;
class QWidget;

namespace ui {

// 0x00BBGGRR, red in the lowest byte; 0x800000nn is a colour of the system.
QColor toQColor(int color);
int fromQColor(const QColor &color);

constexpr int systemColor(int number) {
    return int(0x80000000u | unsigned(number));
}
constexpr int ButtonFace = systemColor(0x0F);
constexpr int ButtonShadow = systemColor(0x10);
constexpr int DarkShadow = systemColor(0x15);

// 0 (black) to 255 (white), as the eye weighs the three channels.
double luminance(const QColor &color);
double contrastRatio(const QColor &first, const QColor &second); // 1 to 21
// Black or white, whichever can be read on the colour.
QColor contrastTo(const QColor &background);
// weight 1 gives the first colour, 0 the second.
QColor mix(const QColor &first, const QColor &second, double weight);
// The thin line around a box of this colour.
QColor outlineOf(const QColor &face);
// Sets a small window apart from the one below.
void paintWindowEdge(QWidget *window, const QColor &face);

// Colours that are no grey tell a state.
bool tellsState(const QColor &color);
// The small square with which a state's colour stands before its name.
void paintStateMark(QPainter &painter, const QRectF &square, const QColor &color, const QColor &ink);

// What all controls share; filled from the colour scheme of the terminal.
struct Look {
    QColor accent{0, 120, 215};   // selected row, focus, marks
    QColor window{255, 255, 255}; // menus, lists that drop down, message boxes
    QColor text{0, 0, 0};
    QColor button{238, 238, 238};

    bool operator==(const Look &) const = default;
};

const Look &look();
// A colour for lines and signs on this face: lighter or darker where it would hardly be seen.
QColor clearOn(const QColor &color, const QColor &face);
QColor accentOn(const QColor &face);
// The same for texts, which need more contrast: black or white where the colour can't be read.
QColor readableOn(const QColor &color, const QColor &face);
// As pale as a text may be that is less important, and still everybody can read.
QColor paleOn(const QColor &color, const QColor &face);
// Takes the new colours into use and repaints every window.
void setLook(const Look &look);

} // namespace ui

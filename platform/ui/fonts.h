// The fonts that windows know by their established names, and the icon font. All are loaded from the
// files of the system's packages, so that widths are the same on every machine.
#pragma once
#include <QFont>
#include <QSizeF>
#include <QString>

class QColor;
class QPainter;
class QRectF;

namespace fonts {

// The size is in points at 96 dots an inch; for names that begin with "AF" it is the established size of
// the grid fonts (14 fits a row of 16 pixels, 22 one of 23).
QFont font(const QString &name, double size, int weight = QFont::Normal);
QSizeF measure(const QString &text, const QFont &font);

// The sign that stands for a character of a symbol font ("tarskZ9Icons", "Wingdings", "Wingdings 2"), to
// be drawn with drawGlyph(); empty for other fonts and unknown characters.
QString glyph(const QString &fontName, int code);
bool isSymbolFont(const QString &fontName);

// Signs of the icon font that are parts of controls.
inline constexpr QChar ArrowDown{0xF140}, ArrowLeft{0xF141}, ArrowRight{0xF142}, ArrowUp{0xF143};
inline constexpr QChar Tick{0xF12C}, EmptyBox{0xF131}, TickedBox{0xF135};

// The same for an icon number.
QString icon(int number);
// Centred in the box; nothing for an unknown number.
void drawIcon(QPainter &painter, const QRectF &box, int number, const QColor &color);
void drawGlyph(QPainter &painter, const QRectF &box, const QString &glyph, const QColor &color);

} // namespace fonts

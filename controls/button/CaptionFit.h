// How many lines a caption takes in a given width, and the font size with which it fills its button.
#pragma once
#include <QFontMetricsF>
#include <QString>

namespace captionfit {

// Where lines may end: behind blanks, which stay at the end of their word, behind "/" and "-", and between
// Chinese characters.
QStringList wordsOf(const QString &text);
bool isBreakable(const QString &caption);
int linesOfText(const QString &text, const QFontMetricsF &metrics, int width); // broken anywhere
int countWrappedLines(const QString &caption, const QFont &font, int width);

// The largest size, in steps of half a point, with which the lines take at most four fifths of the height.
// Shrinks to 2.5 points at the least, grows to 100 at the most.
double fittingSize(const QString &caption, const QString &fontName, double size, int weight, int width,
                   int height);

constexpr double smallestSize = 7.5; // points; below that nobody can read a caption
// No word is broken and no line is cut.
bool isWhole(const QString &caption, const QFont &font, int width, int height);
// The given size, or the smaller one with which the caption is whole.
double readableSize(const QString &caption, const QString &fontName, double size, int weight, int width,
                    int height);

// The letters of grids, which need less room.
QFont narrowFont(double size, int weight);
// The font in that size or a little smaller; narrow letters where the caption would not be whole.
QFont readableFont(const QString &caption, const QString &fontName, double size, int weight, int width,
                   int height);

} // namespace captionfit

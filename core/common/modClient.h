// Colour numbers (red + 256 * green + 65536 * blue) and the texts "#RRGGBB" that web pages use.
#pragma once
#include <QString>

namespace modClient {

struct Rgb {
    int red = 0;
    int green = 0;
    int blue = 0;
};
// A negative colour counts by its absolute value.
Rgb ColorToRGB(int color);
QString ColorToHtml(int color);
// Throws a type mismatch for a text that is no colour.
int HtmlToColor(const QString &text);

} // namespace modClient

// A line that is longer than its place moves through it, letter by letter.
#pragma once
#include <QString>
#include <functional>

using WidthOf = std::function<double(const QString &text)>;
// What the place shows when the text begins with that letter; behind its end it begins again. A text that
// fits stands still.
QString tickerText(const QString &text, qsizetype first, double width, const WidthOf &widthOf);

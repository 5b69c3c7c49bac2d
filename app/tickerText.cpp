#include "app/tickerText.h"

QString tickerText(const QString &text, qsizetype first, double width, const WidthOf &widthOf) {
    if (widthOf(text) <= width)
        return text;
    const QString round = text.mid(first) + QStringLiteral("  ") + text.left(first);
    qsizetype length = 1;
    while (length < round.size() && widthOf(round.left(length)) < width)
        ++length;
    return round.left(length);
}

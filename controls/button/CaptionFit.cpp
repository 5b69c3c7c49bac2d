/*
 * Estimates how many lines a caption takes in a given width, and steps a font size by half points
 * until the caption suits its box. Sizes are judged with countWrappedLines(), which splits at line
 * breaks, cuts the parts with wordsOf() and fills lines greedily. One search fills the height and
 * may grow or shrink; the others only shrink and stop as soon as isWhole() agrees. Nothing is kept
 * between calls, so a caller that asks often has to store the answer itself.
 */
#include "controls/button/CaptionFit.h"
#include "platform/ui/fonts.h"

using namespace Qt::StringLiterals;

namespace captionfit {

namespace {

// Only the full pair of carriage return and line feed splits a caption, so a carriage return on
// its own can get here; it counts as a blank.
double measure(const QString &text, const QFontMetricsF &metrics) {
    return metrics.horizontalAdvance(QString(text).replace(u'\r', u' '));
}

// Chinese and Japanese lines end behind any character.
bool endsWord(QChar character) {
    const char16_t code = character.unicode();
    return code == u' ' || code == u'/' || code == u'-' || (code >= 0x2E80 && code < 0xA000) ||
           (code >= 0xFF00 && code < 0xFFF0);
}

QString withoutBlankEnd(const QString &text) {
    return text.endsWith(u' ') ? text.chopped(1) : text;
}

// Fills lines greedily; the blank that ends a line doesn't count toward its width. A word too wide
// for a line of its own adds as many lines as linesOfText() gives it.
int linesOfWords(const QStringList &words, const QFontMetricsF &metrics, int width) {
    int lines = 1;
    QString running;
    for (const QString &word : words) {
        if (measure(withoutBlankEnd(running + word), metrics) <= width) {
            running += word;
            continue;
        }
        running = word;
        const QString alone = withoutBlankEnd(word);
        lines += measure(alone, metrics) <= width ? 1 : linesOfText(alone, metrics, width);
    }
    running = withoutBlankEnd(running);
    return measure(running, metrics) >= width ? lines + linesOfText(running, metrics, width) : lines;
}

} // namespace

int linesOfText(const QString &text, const QFontMetricsF &metrics, int width) {
    const int wide = int(std::nearbyint(measure(text, metrics)));
    // Rounds up: 250 pixels in a width of 100 give (250 + 99) / 100 = 3 lines. A width of 0 or
    // less gives one line and never reaches the division.
    return wide < width || width <= 0 ? 1 : (wide + width - 1) / width;
}

QStringList wordsOf(const QString &text) {
    // Starts with an empty word so that last() always exists: "a/b c" becomes "a/", "b " and "c".
    // A break at the very end leaves an empty word, removed below; an empty text gives an empty
    // list.
    QStringList words{QString()};
    for (const QChar character : text) {
        words.last() += character;
        if (endsWord(character))
            words << QString();
    }
    if (words.last().isEmpty())
        words.removeLast();
    return words;
}

bool isBreakable(const QString &caption) {
    return caption.contains("\r\n"_L1) || wordsOf(caption).size() > 1;
}

int countWrappedLines(const QString &caption, const QFont &font, int width) {
    const QFontMetricsF metrics(font);
    int lines = 0;
    const QStringList parts = caption.split("\r\n"_L1);
    for (const QString &part : parts) {
        const QStringList words = wordsOf(part);
        // A part without a place to break, an empty one too, is counted by its length in 95 % of
        // the width and takes one line at least.
        lines += words.size() > 1 ? linesOfWords(words, metrics, width)
                                  : linesOfText(part, metrics, int(std::nearbyint(width * 0.95)));
    }
    return lines;
}

double fittingSize(const QString &caption, const QString &fontName, double size, int weight, int width,
                   int height) {
    const bool breakable = isBreakable(caption);
    struct Measured {
        int lines;
        double high;
    };
    const auto at = [&](double points) {
        const QFont font = fonts::font(fontName, points, weight);
        const int lines = countWrappedLines(caption, font, width);
        return Measured{lines, lines * QFontMetricsF(font).height()};
    };
    const auto isTooLarge = [&](const Measured &now) {
        // At 40 pixels of height, lines that take 32 are already too large. So is a single word
        // that needs a second line, since it would be broken inside.
        return height * 0.8 <= now.high || (now.lines >= 2 && !breakable);
    };
    Measured now = at(size);
    if (isTooLarge(now)) {
        while (size > 2.5 && isTooLarge(now))
            now = at(size -= 0.5);
        return size;
    }
    while (size < 100 && !isTooLarge(now))
        now = at(size += 0.5);
    return size - 0.5;
}

bool isWhole(const QString &caption, const QFont &font, int width, int height) {
    const QFontMetricsF metrics(font);
    // Line breaks have to end words here too, else the words on both sides of one would be
    // measured as one.
    const QStringList words = wordsOf(QString(caption).replace("\r\n"_L1, " "_L1));
    const bool hasWholeWords = std::all_of(words.begin(), words.end(), [&](const QString &word) {
        return metrics.horizontalAdvance(withoutBlankEnd(word)) <= width;
    });
    return hasWholeWords && countWrappedLines(caption, font, width) * metrics.height() <= height;
}

double readableSize(const QString &caption, const QString &fontName, double size, int weight, int width,
                    int height) {
    while (size > smallestSize && !isWhole(caption, fonts::font(fontName, size, weight), width, height))
        size -= 0.5;
    return size;
}

QFont narrowFont(double size, int weight) {
    QFont font = fonts::font(u"AFPalm"_s, size, weight);
    // 96 pixels to 72 points: 9 points are 12 pixels.
    font.setPixelSize(qRound(size * 4 / 3));
    return font;
}

QFont readableFont(const QString &caption, const QString &fontName, double size, int weight, int width,
                   int height) {
    // From 11.25 points the usual letters are tried down to 8.75, as 8.25 is below three quarters
    // (8.4375). A size under 7.5 is tried just once.
    const double least = std::min(size, std::max(smallestSize, size * 0.75));
    for (double points = size; points >= least; points -= 0.5) {
        if (const QFont font = fonts::font(fontName, points, weight); isWhole(caption, font, width, height))
            return font;
    }
    // The narrow letters start again from the full size, so they may stand larger than the last
    // usual ones tried.
    double points = size;
    while (points > smallestSize && !isWhole(caption, narrowFont(points, weight), width, height))
        points -= 0.5;
    return narrowFont(points, weight);
}

} // namespace captionfit

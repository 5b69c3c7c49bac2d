#include "platform/ui/fonts.h"

#include <QFontDatabase>
#include <QFontMetricsF>
#include <QGuiApplication>
#include <QPainter>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

static void openFontResources() {
    Q_INIT_RESOURCE(platform_ui);
}

namespace fonts {

namespace {

constexpr auto Window = "Inter"_L1;
constexpr auto Grid = "Roboto Condensed"_L1;
constexpr auto Chinese = "WenQuanYi Micro Hei"_L1;
constexpr auto Icons = "Material Design Icons"_L1;

const char *const files[] = {
    "opentype/inter/Inter-Regular.otf",
    "opentype/inter/Inter-Medium.otf",
    "opentype/inter/Inter-SemiBold.otf",
    "opentype/inter/Inter-Bold.otf",
    "truetype/roboto/unhinted/RobotoCondensed-Regular.ttf",
    "truetype/roboto/unhinted/RobotoCondensed-Medium.ttf",
    "truetype/roboto/unhinted/RobotoCondensed-Bold.ttf",
    "truetype/wqy/wqy-microhei.ttc",
    "truetype/materialdesignicons-webfont/materialdesignicons-webfont.ttf",
};

struct SymbolMark {
    const char *font;
    int code;
    QChar glyph;
};

// Marks that grids show in their first column.
const SymbolMark symbolMarks[] = {
    {"Wingdings", '*', QChar(0xF1EE)}, // envelope: not yet sent
    {"Wingdings", '>', QChar(0xF339)}, // chain: belongs to the line above
    {"Wingdings 2", 163, EmptyBox},      {"Wingdings 2", 82, TickedBox},
    {"Wingdings 2", 169, QChar(0xF375)}, // partly ticked box
};

QHash<int, QString> readIcons() {
    openFontResources();
    QHash<int, QString> icons;
    QFile file(u":/platform_ui/icons.tsv"_s);
    if (!file.open(QIODevice::ReadOnly))
        return icons;
    const QStringList lines = QString::fromUtf8(file.readAll()).split(u'\n', Qt::SkipEmptyParts);
    for (const QString &line : lines.sliced(1)) {
        const QStringList fields = line.split(u'\t');
        icons.insert(fields.at(0).toInt(), QString(QChar(fields.at(3).mid(2).toUShort(nullptr, 16))));
    }
    return icons;
}

void loadFiles() {
    for (const char *file : files) {
        const QString path =
            QStandardPaths::locate(QStandardPaths::GenericDataLocation, "fonts/"_L1 + QLatin1String(file));
        if (path.isEmpty() || QFontDatabase::addApplicationFont(path) < 0)
            qWarning("The font file %s is missing", file);
    }
}

void ensureLoaded() {
    static const bool loaded = (loadFiles(), true);
    Q_UNUSED(loaded)
}

// Height of the letters' box for the established sizes of the grid fonts: 14 is 11, 22 is 16, 28 is 20.
double gridPixels(double size) {
    return size < 22 ? 0.625 * size + 2.25 : size * 16 / 22;
}

} // namespace

QFont font(const QString &name, double size, int weight) {
    ensureLoaded();
    const bool grid = name.startsWith("AF"_L1);
    const double pixels = grid ? gridPixels(size) : size * 4 / 3;
    QFont font;
    font.setFamilies({grid ? Grid : isSymbolFont(name) ? Icons : Window, Chinese});
    font.setPixelSize(std::max(1, qRound(pixels)));
    font.setWeight(QFont::Weight(weight));
    return font;
}

QSizeF measure(const QString &text, const QFont &font) {
    const QFontMetricsF metrics(font);
    return {metrics.horizontalAdvance(text), metrics.height()};
}

bool isSymbolFont(const QString &fontName) {
    return fontName == "tarskZ9Icons"_L1 || fontName.startsWith("Wingdings"_L1);
}

QString glyph(const QString &fontName, int code) {
    if (fontName == "tarskZ9Icons"_L1)
        return icon(code - 32);
    for (const SymbolMark &mark : symbolMarks) {
        if (mark.code == code && fontName == QLatin1String(mark.font))
            return mark.glyph;
    }
    return {};
}

QString icon(int number) {
    static const QHash<int, QString> icons = readIcons();
    return icons.value(number);
}

QFont iconFont(double pixels) {
    ensureLoaded();
    QFont font{QString(Icons)};
    font.setPixelSize(std::max(1, int(pixels)));
    font.setWeight(QFont::Normal); // else a painter takes its control's, and loads the font once more
    return font;
}

void drawGlyph(QPainter &painter, const QRectF &box, const QString &glyph, const QColor &color) {
    if (glyph.isEmpty())
        return;
    // The glyphs fill a square of the font's size, so a whole number of pixels keeps their edges sharp.
    const int size = int(std::min(box.width(), box.height()));
    const QRect square(qRound(box.center().x() - size / 2.0), qRound(box.center().y() - size / 2.0), size,
                       size);
    painter.setPen(color);
    // Loading the font in yet another size takes longer than to scale its outlines, which large signs are
    // drawn from anyway.
    constexpr int largestLoaded = 64;
    const double scale = std::max(1.0, double(size) / largestLoaded);
    painter.save();
    painter.translate(square.topLeft());
    painter.scale(scale, scale);
    painter.setFont(iconFont(size / scale));
    painter.drawText(QRectF(0, 0, size / scale, size / scale), Qt::AlignCenter | Qt::TextDontClip, glyph);
    painter.restore();
}

void drawIcon(QPainter &painter, const QRectF &box, int number, const QColor &color) {
    drawGlyph(painter, box, icon(number), color);
}

} // namespace fonts

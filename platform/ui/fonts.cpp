#include "platform/ui/fonts.h"

#include <QFontDatabase>
#include <QFontMetricsF>
#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QRawFont>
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

const char *const files[] = {
    "opentype/inter/Inter-Regular.otf",
    "opentype/inter/Inter-Medium.otf",
    "opentype/inter/Inter-SemiBold.otf",
    "opentype/inter/Inter-Bold.otf",
    "truetype/roboto/unhinted/RobotoCondensed-Regular.ttf",
    "truetype/roboto/unhinted/RobotoCondensed-Medium.ttf",
    "truetype/roboto/unhinted/RobotoCondensed-Bold.ttf",
    "truetype/wqy/wqy-microhei.ttc",
};
constexpr auto iconFile = "truetype/materialdesignicons-webfont/materialdesignicons-webfont.ttf"_L1;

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

QString locate(QLatin1String file) {
    const QString path = QStandardPaths::locate(QStandardPaths::GenericDataLocation, "fonts/"_L1 + file);
    if (path.isEmpty())
        qWarning().noquote() << "The font file is missing:" << file;
    return path;
}

void loadFiles() {
    for (const char *file : files)
        QFontDatabase::addApplicationFont(locate(QLatin1String(file)));
}

void ensureLoaded() {
    static const bool loaded = (loadFiles(), true);
    Q_UNUSED(loaded)
}

// Outlines of the icon font, each in a square of this size with the base line at 7/8 of its height. They are
// read once and drawn in any size, while a font would be loaded for each size anew.
constexpr double outlineSize = 512;
constexpr double baseLine = 0.875;

const QPainterPath &outline(QChar glyph) {
    static const QRawFont font(locate(iconFile), outlineSize, QFont::PreferNoHinting);
    static QHash<QChar, QPainterPath> outlines;
    auto known = outlines.constFind(glyph);
    if (known == outlines.cend())
        known = outlines.insert(glyph, font.pathForGlyph(font.glyphIndexesForString(glyph).value(0)));
    return *known;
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
    font.setFamilies({grid ? Grid : Window, Chinese});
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

void drawGlyph(QPainter &painter, const QRectF &box, const QString &glyph, const QColor &color) {
    if (glyph.isEmpty())
        return;
    // Whole numbers of pixels for the size and the base line keep the edges sharp.
    const int size = int(std::min(box.width(), box.height()));
    painter.save();
    painter.translate(qRound(box.center().x() - size / 2.0),
                      qRound(box.center().y() - size / 2.0) + int(baseLine * size));
    painter.scale(size / outlineSize, size / outlineSize);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(outline(glyph.front()), color);
    painter.restore();
}

void drawIcon(QPainter &painter, const QRectF &box, int number, const QColor &color) {
    drawGlyph(painter, box, icon(number), color);
}

} // namespace fonts

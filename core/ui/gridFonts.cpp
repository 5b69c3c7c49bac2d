#include "core/ui/gridFonts.h"
#include "core/ui/display.h"
#include "platform/ui/fonts.h"

using namespace Qt::StringLiterals;

namespace modMain {

static GridFonts makeGridFonts() {
    return {fonts::font(VarnekUti::GetScreenFontName(), VarnekUti::GetScreenFontSize()),
            fonts::font(u"AFPalm"_s, 11)};
}

static GridFonts &keptFonts() {
    static GridFonts kept = makeGridFonts();
    return kept;
}

const GridFonts &gridFonts() {
    return keptFonts();
}
void InitGridFonts() {
    keptFonts() = makeGridFonts();
}

int MeasureTextWidth(ui::Widget *control, const QString &text, const QString &fontName, double fontSize,
                     int *height) {
    if (control && !fontName.startsWith("AF"_L1)) {
        control->setFontTo(fontName, fontSize);
        return int(std::ceil(control->textWidth(text)));
    }
    const QSizeF size = fonts::measure(text, fonts::font(fontName, fontSize));
    if (height)
        *height = int(std::ceil(size.height()));
    return int(std::ceil(size.width()));
}

QString FitTextToWidth(ui::Widget *control, const QString &text, const QString &fontName, double fontSize,
                       int width) {
    const auto fits = [&](const QString &candidate) {
        return MeasureTextWidth(control, candidate, fontName, fontSize) <= width;
    };
    if (fits(text))
        return text;
    const QString ending = text.endsWith(u':') ? u".:"_s : u"."_s;
    for (qsizetype length = text.size(); length > 0; --length) {
        if (const QString candidate = text.left(length) + ending; fits(candidate))
            return candidate;
    }
    return {};
}

} // namespace modMain

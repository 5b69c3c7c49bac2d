#include "core/common/modClient.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace modClient {

Rgb ColorToRGB(int color) {
    const qint64 value = std::abs(qint64(color));
    return {int(value & 0xFF), int(value >> 8 & 0xFF), int(value >> 16 & 0xFF)};
}

QString ColorToHtml(int color) {
    const auto [red, green, blue] = ColorToRGB(color);
    return u'#' + QString::number(red << 16 | green << 8 | blue, 16).rightJustified(6, u'0').toUpper();
}

int HtmlToColor(const QString &text) {
    int color = 0;
    for (const int position : {5, 3, 1}) {
        bool isHex = false;
        const int part = text.mid(position, 2).toInt(&isHex, 16);
        if (!isHex || part < 0)
            throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
        color = color * 256 + part;
    }
    return color;
}

} // namespace modClient

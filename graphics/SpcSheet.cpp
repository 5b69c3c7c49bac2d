/*
 * Holds the font, line height and colours that charts on one surface share, and draws their common
 * parts. The constructor takes paper and ink from the surface as it finds it, and fits the other
 * colours to that paper, so the surface must be set up before. The drawing methods leave their pen
 * and brush behind; callers set their own before they go on.
 */
#include "graphics/SpcSheet.h"

#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "platform/ui/colors.h"
#include "platform/ui/fonts.h"

#include <QFontMetricsF>

using namespace Qt::StringLiterals;

SpcSheet::SpcSheet(ui::Surface &drawnOn, const QFont &letters)
    : surface(drawnOn), font(letters), line(std::ceil(fonts::measure(u"0"_s, letters).height())),
      ink(drawnOn.textColor()), m_paper(drawnOn.brushColor()) {
    surface.setFont(font);
    grid = ui::fromQColor(ui::mix(ui::toQColor(ink), ui::toQColor(m_paper), 0.18));
    // visible() compares with m_paper, which the initialiser list has set by now.
    control = visible(modCommon::PresentColor(modCommon::GREEN));
    centre = visible(modCommon::PresentColor(modCommon::BLUE));
    specification = outside = visible(modCommon::PresentColor(modCommon::RED));
}

int SpcSheet::visible(int color) const {
    return ui::fromQColor(ui::clearOn(ui::toQColor(color), ui::toQColor(m_paper)));
}

int SpcSheet::colorOf(const MeasureSeries &measure) const {
    return visible(measure.measure.Color);
}

double SpcSheet::widthOf(const QString &text) const {
    return fonts::measure(text, font).width();
}

void SpcSheet::writeCentred(double x, double top, const QString &text) {
    surface.drawText(std::round(x - widthOf(text) / 2), std::round(top), text);
}

void SpcSheet::drawTitle(const QRectF &place, const MeasureSeries &measure, bool atRight) {
    const QString &name = measure.measure.Desc;
    // A measure without a description is called by its program and code.
    QString text = name.isEmpty() ? measure.program + u'-' + measure.code : name;
    if (!measure.unit.isEmpty())
        text += u" ("_s + measure.unit + u')';
    if (measure.samples.isEmpty())
        text += u": "_s + VarnekLan::TranslateText(u"NoData"_s);
    const double mark = std::round(line * 0.6), gap = mark / 2;
    // Shortened before the left edge is worked out, which at the right depends on the final width.
    // With a line of 20 the dot is 12 and the gap 6, so a place of 200 leaves 182 for the text.
    text = QFontMetricsF(font).elidedText(text, Qt::ElideRight, place.width() - mark - gap);
    const double left = atRight ? std::floor(place.right() - mark - gap - widthOf(text)) : place.left();
    surface.setPenColor(colorOf(measure));
    surface.setBrushColor(colorOf(measure));
    surface.drawEllipse(left, std::round(place.top() + (line - mark) / 2), mark, mark);
    surface.drawText(left + mark + gap, place.top(), text);
}

void SpcSheet::tellNoData() {
    const QRectF cell = surface.cell();
    writeCentred(cell.center().x(), cell.center().y() - line / 2, VarnekLan::TranslateText(u"NoData"_s));
}

QList<SpcSheet::Limit> SpcSheet::limitsOf(const Meas &measure) const {
    QList<Limit> limits;
    if (measure.hasControlLimits())
        limits << Limit{measure.LCL, control} << Limit{measure.UCL, control}
               << Limit{(double(measure.LCL) + measure.UCL) / 2, centre};
    if (measure.hasTolerance())
        limits << Limit{measure.LL, specification} << Limit{measure.UL, specification};
    return limits;
}

void SpcSheet::drawLimit(const QPointF &from, const QPointF &to, int color, int dots) {
    const auto draw = [&](int width, int pattern, int pen) {
        surface.setPenWidth(width);
        surface.setPenPattern(pattern);
        surface.setPenColor(pen);
        surface.drawLine(std::round(from.x()), std::round(from.y()), std::round(to.x()), std::round(to.y()));
    };
    draw(2, ui::PenSolid, color);
    // The thin dots go over the solid line, so the order matters. Only the pattern is put back
    // afterwards; width 1 and the colour of the dots remain.
    draw(1, ui::PenDotted, dots);
    surface.setPenPattern(ui::PenSolid);
}

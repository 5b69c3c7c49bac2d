/*
 * Turns boxes, lines and texts into commands for a canvas context; each shape sets its own colour
 * and closes its own output line, so they can follow each other in any order.
 */
#include "station/ChartText.h"

using namespace Qt::StringLiterals;

namespace {

QString numbers(std::initializer_list<double> values) {
    QStringList texts;
    for (const double value : values)
        texts << QString::number(qRound(value));
    return u'(' + texts.join(u',') + u')';
}

} // namespace

void ChartText::box(const QString &color, const QRectF &place) {
    const double left = qRound(place.left()), top = qRound(place.top());
    command(u"fillStyle='%1'"_s.arg(color));
    // The edges are rounded, not the size, and one pixel stays free at the right and bottom: from
    // 10.4 to 20.4 gives left 10 and width 9.
    command(u"fillRect"_s +
            numbers({left, top, qRound(place.right()) - left - 1, qRound(place.bottom()) - top - 1}));
    endLine();
}

void ChartText::line(const QString &color, int width, const QList<QPointF> &points) {
    if (points.isEmpty())
        return;
    command(u"strokeStyle='%1'"_s.arg(color));
    command(u"lineWidth=%1"_s.arg(width));
    command(u"moveTo"_s + numbers({points.first().x(), points.first().y()}));
    for (const QPointF &point : points.sliced(1))
        command(u"lineTo"_s + numbers({point.x(), point.y()}));
    // The other shapes set no width, so it has to go back to 1 here.
    command(u"lineWidth=1"_s);
    endLine();
}

void ChartText::text(const QString &color, Align align, QPointF at, const QString &text) {
    static constexpr const char *names[] = {"left", "center", "right"};
    QString plain = text;
    plain.replace(u'\'', QChar(0x2019));
    for (const QChar special : u";\r\n"_s)
        plain.replace(special, u' ');
    command(u"fillStyle='%1'"_s.arg(color));
    command(u"textAlign='%1'"_s.arg(QLatin1String(names[align])));
    command(u"textBaseline='middle'"_s);
    // Of "(10,20)" the first bracket is dropped, because the one of fillText is already open.
    command(u"fillText('"_s + plain + u"',"_s + numbers({at.x(), at.y()}).mid(1));
    endLine();
}

/*
 * Keeps the place of the access letter as a dynamic property on the control and underlines that
 * letter when the caption is painted.
 */
#include "platform/ui/accessKey.h"

#include <QPainter>
#include <QVariant>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace ui {

static constexpr char property[] = "accessKey";

void setAccessKey(QWidget &control, int place) {
    control.setProperty(property, place);
}

void paintCaption(QPainter &painter, const QWidget &control, const QRect &box, int flags,
                  const QString &caption) {
    const QVariant place = control.property(property);
    // Without a place the mnemonic flag stays off, so ampersands are drawn as they stand.
    if (!place.isValid())
        return painter.drawText(box, flags, caption);
    const auto plain = [&](qsizetype from, qsizetype length) {
        return caption.mid(from, length).replace(u'&', u"&&"_s);
    };
    // With place 2, "R&D" becomes "R&&&D": the doubled ampersand is drawn as one, the single one
    // underlines the D.
    painter.drawText(box, flags | Qt::TextShowMnemonic,
                     plain(0, place.toInt()) + u'&' + plain(place.toInt(), -1));
}

} // namespace ui

// The letter that leads to a control with Alt is underlined in its caption, on the control itself or on the
// label before it.
#pragma once
#include <QString>

class QPainter;
class QRect;
class QWidget;

namespace ui {

// The place of the letter in the caption of that control.
void setAccessKey(QWidget &control, int place);
void paintCaption(QPainter &painter, const QWidget &control, const QRect &box, int flags,
                  const QString &caption);

} // namespace ui

#include "platform/ui/Label.h"

#include <QFontMetrics>
#include <QPainter>

namespace ui {

Label::Label(QWidget *parent) : Widget(parent) {}

void Label::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setPen(inkFor(forePaint(), palette().color(QPalette::Window)));
    // Beside an entry the text stands at its middle; a taller box is a text area and fills from the top.
    const bool oneLine = height() < 3 * QFontMetrics(font()).height();
    int flags = oneLine ? Qt::AlignVCenter : Qt::AlignTop;
    flags |= m_alignment == TextRight    ? Qt::AlignRight
             : m_alignment == TextCentre ? Qt::AlignHCenter
                                         : Qt::AlignLeft;
    if (m_wordWrap)
        flags |= Qt::TextWordWrap;
    painter.drawText(rect(), flags, m_caption);
}

} // namespace ui

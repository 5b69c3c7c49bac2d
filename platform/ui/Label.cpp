#include "platform/ui/Label.h"
#include "platform/ui/accessKey.h"

#include <QFontMetrics>
#include <QPainter>

namespace ui {

Label::Label(QWidget *parent) : Widget(parent) {}

void Label::setBackColor(int color) {
    if (m_plate == NoPlate)
        m_plate = Plate;
    Widget::setBackColor(color);
}

void Label::setFilled(bool on) {
    assign(m_plate, on ? FullPlate : NoPlate);
}

bool Label::showsMark() const {
    return m_plate == Plate && tellsState(backPaint());
}

// A face opposite to the window would shout; it takes the window's own.
QColor Label::face() const {
    const auto *container = dynamic_cast<const Widget *>(parentWidget());
    const QColor window = container ? container->backPaint() : look().window;
    const bool isOpposite = std::abs(backPaint().lightness() - window.lightness()) >= 128;
    return m_plate == NoPlate || (m_plate == Plate && (showsMark() || isOpposite)) ? window : backPaint();
}

QRect Label::captionBox() const {
    if (m_plate == NoPlate)
        return rect();
    const int margin = std::min(rounded(em() * 0.6), width() / 8);
    const int mark = showsMark() ? markSize() + rounded(em() / 2) : 0;
    return rect().adjusted(margin + mark, 0, -margin, 0);
}

void Label::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    const QColor behind = face();
    const QColor ink = m_plate == NoPlate ? forePaint() : readableOn(forePaint(), behind);
    const QRect room = captionBox();
    if (m_isCovering)
        painter.fillRect(rect(), behind);
    if (m_plate != NoPlate) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(mix(outlineOf(behind), behind, 0.6));
        painter.setBrush(behind);
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 4, 4);
    }
    if (showsMark()) {
        const int size = markSize();
        const int left = room.left() - size - rounded(em() / 2);
        paintStateMark(painter, QRect(left, (height() - size) / 2, size, size), backPaint(), ink);
    }
    painter.setPen(enabled() ? ink : paleOn(ink, behind)); // beside a locked entry it tells what is meant
    // Beside an entry the text stands at its middle; a taller box is a text area and fills from the top, as
    // does a text with more lines than its box.
    const QFontMetrics metrics(font());
    const bool hasMoreLines = m_wordWrap && metrics.boundingRect(room, Qt::TextWordWrap, m_caption).height() >
                                                height() + metrics.height() / 2;
    int flags = height() < 3 * metrics.height() && !hasMoreLines ? Qt::AlignVCenter : Qt::AlignTop;
    flags |= m_alignment == TextRight    ? Qt::AlignRight
             : m_alignment == TextCentre ? Qt::AlignHCenter
                                         : Qt::AlignLeft;
    if (m_wordWrap)
        flags |= Qt::TextWordWrap;
    paintCaption(painter, *this, room, flags, m_caption);
}

} // namespace ui

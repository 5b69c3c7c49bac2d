/*
 * Implements the controls that have a mark and a caption. MarkedCaption does the layout, the space
 * key and the painting, and asks its subclass through isOn(), paintMark() and press(). A press
 * ends in the subclass's setValue(), which stores the value, repaints and raises `clicked`. An
 * option that goes on switches its group off through the same setValue(), which stays silent for
 * off.
 */
#include "platform/ui/CheckBox.h"
#include "platform/ui/accessKey.h"
#include "platform/ui/fonts.h"

#include <QFontMetrics>
#include <QKeyEvent>
#include <QPainter>

namespace ui {

MarkedCaption::MarkedCaption(QWidget *parent) : Widget(parent) {
    setAttribute(Qt::WA_AcceptTouchEvents);
    setFocusPolicy(Qt::StrongFocus);
    setFontSize(11.25);
}

void MarkedCaption::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Space)
        press();
}

// At the left, as high as the text but never too small for the eye.
QRect MarkedCaption::markBox() const {
    // In a control 40 high with a font 16 high the mark gets 20 pixels. The control's own height
    // has the last word: at a height of 12 the mark has 10, in spite of the minimum of 16.
    const int size = std::min(height() - 2, std::max(16, QFontMetrics(font()).height() * 5 / 4));
    return {1, (height() - size) / 2, size, size};
}

QRect MarkedCaption::captionBox() const {
    return rect().adjusted(markBox().right() + int(em() / 2), 0, 0, 0);
}

void MarkedCaption::paintEvent(QPaintEvent *) {
    const QRect box = markBox();
    const QColor face = backPaint();
    // A disabled control keeps the plain face even when it is on. The paintMark() methods choose
    // their colour by the same test, so the mark stands out from the face it gets.
    const bool lit = isOn() && enabled();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(hasFocus() ? QPen(accentOn(face), 2)
                   : lit      ? QPen(look().accent, 1)
                              : QPen(mix(ink(), face, 0.45), 1.5));
    painter.setBrush(lit ? look().accent : face);
    paintMark(painter, box);
    painter.setFont(font());
    // paintMark() may leave another pen behind, so the caption sets its own.
    painter.setPen(ink());
    paintCaption(painter, *this, captionBox(), Qt::AlignVCenter | Qt::AlignLeft | Qt::TextWordWrap,
                 m_caption);
}

void CheckBox::setValue(int value) {
    // The range is tested first, so a value such as 3 is never stored. The exchange then stores
    // the value and tells in one go whether it is a new one.
    if (value < CheckClear || value > CheckGrey || std::exchange(m_value, value) == value)
        return;
    update();
    emit clicked();
}

void CheckBox::press() {
    // A grey box becomes ticked, not clear. The lock holds back presses only; setValue() still
    // works by code.
    if (!m_locked)
        setValue(m_value == CheckTicked ? CheckClear : CheckTicked);
}

void CheckBox::paintMark(QPainter &painter, const QRect &box) const {
    painter.drawRoundedRect(QRectF(box).adjusted(1, 1, -1, -1), 4, 4);
    if (m_value == CheckTicked)
        fonts::drawGlyph(painter, box, fonts::Tick, enabled() ? contrastTo(look().accent) : ink());
    else if (m_value == CheckGrey)
        painter.fillRect(QRectF(box).adjusted(6, 6, -6, -6), mix(ink(), backPaint(), 0.5));
}

bool OptionButton::isGroupedWith(const OptionButton &other) const {
    // Options with an index belong together when they share a name; those without one form a
    // single group. One with and one without an index are never grouped.
    if (index() >= 0 || other.index() >= 0)
        return index() >= 0 && other.index() >= 0 && name() == other.name();
    return true;
}

void OptionButton::setValue(bool on) {
    // The value is stored before the others are told. Their setValue(false) returns before the
    // loop, so the calls go no deeper than one level.
    if (std::exchange(m_value, on) == on)
        return;
    update();
    if (!on)
        return;
    // Only direct children of the same parent count, so options inside a nested container are a
    // group of their own.
    const auto others = parent() ? parent()->findChildren<OptionButton *>(Qt::FindDirectChildrenOnly)
                                 : QList<OptionButton *>();
    for (OptionButton *other : others) {
        if (other != this && isGroupedWith(*other))
            other->setValue(false);
    }
    // By now the others are off, and a slot finds only this one on in its group.
    emit clicked();
}

void OptionButton::paintMark(QPainter &painter, const QRect &box) const {
    const QRectF circle = QRectF(box).adjusted(1, 1, -1, -1);
    painter.drawEllipse(circle);
    if (!m_value)
        return;
    painter.setPen(Qt::NoPen);
    painter.setBrush(enabled() ? contrastTo(look().accent) : ink());
    // The inset on both sides leaves 40 percent for the dot: a circle of 20 pixels gets a dot of
    // 8.
    const double inset = circle.width() * 0.3;
    painter.drawEllipse(circle.adjusted(inset, inset, -inset, -inset));
}

} // namespace ui

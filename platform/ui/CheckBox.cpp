#include "platform/ui/CheckBox.h"
#include "platform/ui/fonts.h"

#include <QFontMetrics>
#include <QKeyEvent>
#include <QPainter>

namespace ui {

namespace {

// Where the box or circle stands: at the left, as high as the text but never too small for the eye.
QRect markBox(const QWidget &control) {
    const int size =
        std::min(control.height() - 2, std::max(20, QFontMetrics(control.font()).height() * 5 / 4));
    return {1, (control.height() - size) / 2, size, size};
}

void drawCaption(QPainter &painter, const Widget &control, const QString &caption, const QColor &ink) {
    const QRect box = control.rect().adjusted(markBox(control).right() + int(control.em() / 2), 0, 0, 0);
    painter.setFont(control.font());
    painter.setPen(ink);
    painter.drawText(box, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextWordWrap, caption);
}

QPen markPen(const QColor &face, const QColor &ink, bool focused) {
    return focused ? QPen(accentOn(face), 2) : QPen(mix(ink, face, 0.45), 1.5);
}

} // namespace

CheckBox::CheckBox(QWidget *parent) : Widget(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setFontSize(11.25);
}

void CheckBox::setValue(int value) {
    if (value < CheckClear || value > CheckGrey || std::exchange(m_value, value) == value)
        return;
    update();
    emit clicked();
}

void CheckBox::setCaption(const QString &caption) {
    m_caption = caption;
    update();
}

void CheckBox::press() {
    if (!m_locked)
        setValue(m_value == CheckTicked ? CheckClear : CheckTicked);
}

void CheckBox::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Space)
        press();
}

void CheckBox::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // Written in black or white, the text is read on the window; the box has a face of its own.
    const QColor face = backPaint();
    const QColor ink = inkFor(forePaint(), face);
    const QRect box = markBox(*this);
    const bool ticked = m_value == CheckTicked && enabled();
    painter.setPen(ticked && !hasFocus() ? QPen(look().accent, 1) : markPen(face, ink, hasFocus()));
    painter.setBrush(ticked ? look().accent : face);
    painter.drawRoundedRect(QRectF(box).adjusted(1, 1, -1, -1), 4, 4);
    if (m_value == CheckTicked)
        fonts::drawGlyph(painter, box, fonts::Tick, ticked ? contrastTo(look().accent) : ink);
    else if (m_value == CheckGrey)
        painter.fillRect(QRectF(box).adjusted(6, 6, -6, -6), mix(ink, face, 0.5));
    drawCaption(painter, *this, m_caption, ink);
}

OptionButton::OptionButton(QWidget *parent) : Widget(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setFontSize(11.25);
}

bool OptionButton::isGroupedWith(const OptionButton &other) const {
    if (index() >= 0 || other.index() >= 0)
        return index() >= 0 && other.index() >= 0 && name() == other.name();
    return true;
}

void OptionButton::setValue(bool on) {
    if (std::exchange(m_value, on) == on)
        return;
    update();
    if (!on)
        return;
    const auto others = parent() ? parent()->findChildren<OptionButton *>(Qt::FindDirectChildrenOnly)
                                 : QList<OptionButton *>();
    for (OptionButton *other : others) {
        if (other != this && isGroupedWith(*other))
            other->setValue(false);
    }
    emit clicked();
}

void OptionButton::setCaption(const QString &caption) {
    m_caption = caption;
    update();
}

void OptionButton::press() {
    setValue(true);
}

void OptionButton::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Space)
        press();
}

void OptionButton::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor face = backPaint();
    const QColor ink = inkFor(forePaint(), face);
    const QRectF circle = QRectF(markBox(*this)).adjusted(1, 1, -1, -1);
    const bool lit = m_value && enabled();
    painter.setPen(lit && !hasFocus() ? QPen(look().accent, 1) : markPen(face, ink, hasFocus()));
    painter.setBrush(lit ? look().accent : face);
    painter.drawEllipse(circle);
    if (m_value) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(lit ? contrastTo(look().accent) : ink);
        const double inset = circle.width() * 0.3;
        painter.drawEllipse(circle.adjusted(inset, inset, -inset, -inset));
    }
    drawCaption(painter, *this, m_caption, ink);
}

} // namespace ui

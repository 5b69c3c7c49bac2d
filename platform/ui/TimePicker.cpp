/*
 * Lets a time be set part by part with buttons, digits, arrow keys or wheel. The format decides
 * how many parts there are, and the width is shared evenly among them. Input ends in step or
 * typeDigit, which handle the active part and leave the new time to change; that one raises
 * changed only if the time is valid and new.
 */
#include "platform/ui/TimePicker.h"
#include "platform/ui/fonts.h"

#include <QKeyEvent>
#include <QPainter>
#include <QWheelEvent>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

// First value that is too high for hours, minutes and seconds, by the number of the part.
constexpr int limits[] = {24, 60, 60};

} // namespace

TimePicker::TimePicker(QWidget *parent) : Widget(parent), m_format(u"HH:mm"_s) {
    setFocusPolicy(Qt::StrongFocus);
    setFontSize(13.5);
}

void TimePicker::setValue(const QTime &time) {
    // An invalid time is ignored and the old one stays, so m_value is valid throughout.
    if (time.isValid())
        m_value = time;
    update();
}

void TimePicker::setCustomFormat(const QString &format) {
    m_format = format;
    // From three parts to two, an active part 2 becomes 1.
    m_active = std::min(m_active, parts() - 1);
    update();
}

QRectF TimePicker::partBox(int part) const {
    const double wide = width() / double(parts());
    return {part * wide, 0, wide, double(height())};
}

// Low pickers have the buttons at the right of the digits, higher ones above and below.
QRectF TimePicker::laterBox(int part) const {
    // In a picker 60 high, a part ending at 100 has its upper button from 70 to 100, 30 high.
    const QRectF box = partBox(part);
    if (height() < 90)
        return {box.right() - height() / 2.0, 0, height() / 2.0, height() / 2.0};
    return {box.left(), 0, box.width(), height() / 3.0};
}

QRectF TimePicker::earlierBox(int part) const {
    // The same box moved to the bottom edge: at height 90 the buttons take 0 to 30 and 60 to 90.
    const QRectF above = laterBox(part);
    return above.translated(0, height() - above.height());
}

int TimePicker::partValue(int part) const {
    return part == 0 ? m_value.hour() : part == 1 ? m_value.minute() : m_value.second();
}

void TimePicker::change(int part, int value) {
    // Without a part for them, seconds become 0 with the change.
    const int seconds = parts() < 3 ? 0 : part == 2 ? value : m_value.second();
    const QTime time(part == 0 ? value : m_value.hour(), part == 1 ? value : m_value.minute(), seconds);
    if (!time.isValid() || time == m_value)
        return;
    setValue(time);
    emit changed();
}

void TimePicker::step(int part, int by) {
    m_active = part;
    m_typing = false;
    update();
    // Goes round without touching the other parts: hour 0 down is (0 - 1 + 24) % 24 = 23, minute
    // 59 up is 0 in the same hour.
    change(part, (partValue(part) + by + limits[part]) % limits[part]);
}

void TimePicker::press() {
    for (int part = 0; part < parts(); ++part) {
        // The buttons lie within the part's box, so they are asked first. A step of 0 serves to
        // make a part the active one.
        if (laterBox(part).contains(pressedAt()))
            return step(part, 1);
        if (earlierBox(part).contains(pressedAt()))
            return step(part, -1);
        if (partBox(part).contains(pressedAt()))
            return step(part, 0);
    }
}

// 1 then 2 gives hour 1, then 12. With 2 then 7, 27 is too high, so 7 starts afresh and, as 70 is
// too high as well, the minutes are next.
void TimePicker::typeDigit(int digit) {
    const int longer = partValue(m_active) * 10 + digit;
    const bool isSecond = m_typing && longer < limits[m_active];
    change(m_active, isSecond ? longer : digit);
    m_typing = !isSecond && digit * 10 < limits[m_active]; // 7 is a whole hour, 1 may become 12
    // The last part stays active, and further digits overwrite it.
    if (!m_typing && m_active < parts() - 1)
        ++m_active;
    update();
}

void TimePicker::keyPressEvent(QKeyEvent *event) {
    const int key = event->key();
    if (key >= Qt::Key_0 && key <= Qt::Key_9)
        return typeDigit(key - Qt::Key_0);
    if (key == Qt::Key_Up || key == Qt::Key_Down)
        return step(m_active, key == Qt::Key_Up ? 1 : -1);
    if (key == Qt::Key_Colon && !m_typing) // the digits before it have led on already
        return;
    if (key == Qt::Key_Left || key == Qt::Key_Right || key == Qt::Key_Colon)
        return step(std::clamp(m_active + (key == Qt::Key_Left ? -1 : 1), 0, parts() - 1), 0);
}

// Who comes back types a whole time again.
void TimePicker::focusInEvent(QFocusEvent *event) {
    m_active = 0;
    m_typing = false;
    Widget::focusInEvent(event);
}

void TimePicker::wheelEvent(QWheelEvent *event) {
    if (const int steps = m_wheel.take(*event))
        step(m_active, steps);
    // An accepted event does not go on to a scrolling parent, even if no whole step came of it.
    event->accept();
}

void TimePicker::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    paintEntryFrame(painter, hasFocus());
    const QColor ink = inkFor(forePaint(), backPaint());
    const double arrow = std::min(28.0, laterBox(0).height());
    for (int part = 0; part < parts(); ++part) {
        const auto drawArrow = [&](const QRectF &box, QChar sign) {
            QRectF square(0, 0, arrow, arrow);
            square.moveCenter(box.center());
            fonts::drawGlyph(painter, square, sign, mix(ink, backPaint(), 0.7));
        };
        drawArrow(laterBox(part), fonts::ArrowUp);
        drawArrow(earlierBox(part), fonts::ArrowDown);
        QRectF digits = partBox(part);
        // The digits are centred in what the buttons at the right leave free.
        if (height() < 90)
            digits.setRight(laterBox(part).left());
        painter.setFont(font());
        painter.setPen(hasFocus() && part == m_active ? accentOn(backPaint()) : ink);
        painter.drawText(digits, Qt::AlignCenter, u"%1"_s.arg(partValue(part), 2, 10, QChar(u'0')));
        if (part > 0) {
            painter.setPen(ink);
            // Centred on the border between two parts.
            painter.drawText(QRectF(partBox(part).left() - 10, 0, 20, height()), Qt::AlignCenter, u":"_s);
        }
    }
}

} // namespace ui

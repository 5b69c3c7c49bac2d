/*
 * Turns the gestures of a finger into mouse or touch events and hands them synchronously to Qt's
 * window system interface. Every gesture ends up in send(), which stamps its event with
 * QTest::lastMouseTimestamp; time passes by advancing that number, not by waiting. down() fixes
 * the window and the origin that moveTo() and up() then rely on, so it has to come first. All
 * fingers share one map of touches, because a touch event describes the whole panel.
 */
#include "tests/support/ui/Finger.h"

#include <QTest>
#include <QWindow>
#include <qpa/qwindowsysteminterface.h>

namespace hand {

namespace {

using TouchPoint = QWindowSystemInterface::TouchPoint;

constexpr int contact = 80; // milliseconds that a press takes

// Those that are on the panel now.
QMap<int, TouchPoint> &touches() {
    static QMap<int, TouchPoint> points;
    return points;
}

const QPointingDevice *panelDevice() {
    static const QPointingDevice *const device = QTest::createTouchDevice(); // lives as long as the program
    return device;
}

} // namespace

void Finger::wait(int milliseconds) {
    QTest::lastMouseTimestamp += milliseconds;
}

// The clock is shared by all fingers. It gains 900 ms plus the real time since the last rest:
// after 250 ms of work that makes 1150, so long work in a test doesn't leave the panel's time
// behind.
void Finger::rest() {
    static QElapsedTimer sinceLast;
    wait(900 + int(sinceLast.isValid() ? sinceLast.elapsed() : 0));
    sinceLast.start();
}

void Finger::send(QEvent::Type type) {
    // The window may have been destroyed by an earlier event of the same gesture; the rest of it
    // then goes nowhere.
    QWindow *window = m_window ? m_window->windowHandle() : nullptr;
    if (!window)
        return;
    const auto time = ulong(QTest::lastMouseTimestamp);
    if (m_panel == Panel::Mouse) {
        const bool isMove = type == QEvent::MouseMove;
        // Qt wants the buttons that are down after the event, so a release reports none, while a
        // move reports the left one as held but none as its cause.
        const auto held = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
        QWindowSystemInterface::handleMouseEvent<QWindowSystemInterface::SynchronousDelivery>(
            window, time, window->mapFromGlobal(m_place), m_place, held,
            isMove ? Qt::NoButton : Qt::LeftButton, type);
        return;
    }
    // Only this finger changes with the event; the others are listed as lying still.
    for (TouchPoint &other : touches())
        other.state = QEventPoint::Stationary;
    TouchPoint &own = touches()[m_number];
    own.id = m_number;
    own.area = QRectF(m_place - QPointF(4, 4), QSizeF(8, 8));
    own.state = type == QEvent::MouseMove            ? QEventPoint::Updated
                : type == QEvent::MouseButtonRelease ? QEventPoint::Released
                                                     : QEventPoint::Pressed;
    // Copied before the removal, since the release event must still contain the point that is
    // lifted.
    const QList<TouchPoint> present = touches().values();
    if (type == QEvent::MouseButtonRelease)
        touches().remove(m_number);
    QWindowSystemInterface::handleTouchEvent<QWindowSystemInterface::SynchronousDelivery>(
        window, time, panelDevice(), present);
}

void Finger::down(QWidget &control, QPoint at) {
    m_window = control.window();
    // Kept from the press on, so that later points don't shift when the control moves or
    // disappears under the finger.
    m_origin = control.mapToGlobal(QPointF(0, 0));
    m_place = m_origin + (at == QPoint(-1, -1) ? control.rect().center() : at);
    send(QEvent::MouseButtonPress);
}

void Finger::moveTo(QPoint at) {
    wait(10);
    m_place = m_origin + at;
    send(QEvent::MouseMove);
}

void Finger::up() {
    wait(contact);
    send(QEvent::MouseButtonRelease);
}

void Finger::press(QWidget &control, QPoint at) {
    rest();
    down(control, at);
    up();
}

void Finger::pull(QWidget &control, QPoint from, QPoint to) {
    constexpr int steps = 8;
    rest();
    down(control, from);
    // From x 10 to 26 the moves go to 12, 14 and so on up to 26. Eight moves of 10 ms and the
    // contact of 80 ms put 160 ms between press and release.
    for (int step = 1; step <= steps; ++step)
        moveTo(from + (to - from) * step / steps);
    up();
}

void Finger::tremble(QWidget &control, QPoint at) {
    const QPoint middle = at == QPoint(-1, -1) ? control.rect().center() : at;
    rest();
    down(control, middle);
    for (const QPoint by : {QPoint(2, 1), QPoint(-1, 3), QPoint(1, -2)})
        moveTo(middle + by);
    up();
}

void Finger::pressTwice(QWidget &control, QPoint at, int pause) {
    // The first press may destroy the control, and the reference must not be used after that. The
    // second one calls down() and up() directly, because press() would rest first and stretch the
    // pause by 900 ms or more.
    const QPointer<QWidget> alive(&control);
    press(control, at);
    wait(pause);
    if (!alive)
        return;
    down(control, at);
    up();
}

} // namespace hand

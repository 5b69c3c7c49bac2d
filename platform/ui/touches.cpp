/*
 * Turns the touches of a control into mouse events, so that several controls can be pressed at the
 * same time. pressByTouch goes through the points of an event, notes in holds which finger has
 * pressed the control, and lets sendMouse deliver press, move and release. The table and the last
 * tap are shared by the controls, so a finger's hold must be taken out when it lifts or its touch
 * is cancelled.
 */
#include "platform/ui/touches.h"
#include "platform/ui/Widget.h"
#include "platform/ui/secondPress.h"

#include <QApplication>
#include <QMouseEvent>
#include <QTouchEvent>

namespace ui {

namespace {

// Which control each finger on the panel holds.
QHash<int, QPointer<Widget>> &holds() {
    static QHash<int, QPointer<Widget>> controls;
    return controls;
}

struct Tap {
    QPointer<Widget> control;
    quint64 time = 0;
    QPointF place;
};

// Compares the press with the one before it, whichever control that was on, and remembers the new
// one at once. The times are unsigned: one earlier than the former wraps round to a huge
// difference and so counts as no second tap.
bool isSecondTap(Widget &control, quint64 time, QPointF place) {
    static Tap last;
    const Tap former = std::exchange(last, {&control, time, place});
    return former.control == &control && time - former.time < quint64(QApplication::doubleClickInterval()) &&
           (place - former.place).manhattanLength() < fingerPlay();
}

// Mouse events change the first point of their device, which the panel still needs for its fingers.
const QPointingDevice *fingerDevice() {
    static const QPointingDevice device(QStringLiteral("fingers"), -1, QInputDevice::DeviceType::TouchScreen,
                                        QPointingDevice::PointerType::Finger,
                                        QInputDevice::Capability::Position, 1, 1);
    return &device;
}

void sendMouse(Widget &control, const QTouchEvent &event, QEvent::Type type, QPointF at) {
    const bool isMove = type == QEvent::MouseMove, isRelease = type == QEvent::MouseButtonRelease;
    // A move changes no button but has the left one held; a release names the left one and has
    // none held any more.
    QMouseEvent mouse(type, at, control.mapTo(control.window(), at), control.mapToGlobal(at),
                      isMove ? Qt::NoButton : Qt::LeftButton, isRelease ? Qt::NoButton : Qt::LeftButton,
                      event.modifiers(), fingerDevice());
    mouse.setTimestamp(event.timestamp());
    QCoreApplication::sendEvent(&control, &mouse);
}

} // namespace

void pressByTouch(Widget &control, QTouchEvent &event) {
    const QPointer<Widget> alive(&control);
    event.accept();
    if (event.type() == QEvent::TouchCancel) {
        if (const int finger = holds().key(&control, -1); finger >= 0) {
            holds().remove(finger);
            sendMouse(control, event, QEvent::MouseButtonRelease, {-1, -1}); // as if it had slid off
        }
        return;
    }
    const QList<QEventPoint> points = event.points();
    for (const QEventPoint &point : points) {
        const QPointF at = point.position();
        // Handling the mouse event of an earlier point may have deleted the control.
        if (!alive)
            return;
        if (point.state() == QEventPoint::Pressed) {
            if (control.childAt(at.toPoint()))
                return event.ignore(); // such as a scroll bar, which knows only a mouse
            const bool isHeld = std::ranges::any_of(points, [&](const QEventPoint &other) {
                return other.id() != point.id() && holds().value(other.id()) == &control;
            });
            if (isHeld)
                continue; // a control has one finger
            holds().insert(point.id(), alive);
            const bool isSecond = isSecondTap(control, event.timestamp(), point.globalPosition());
            sendMouse(control, event, isSecond ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress, at);
        } else if (holds().value(point.id()) == &control && point.state() != QEventPoint::Stationary) {
            const bool isLifted = point.state() == QEventPoint::Released;
            // The hold goes before the release is sent, since its handler may delete the control
            // or lead to further touches.
            if (isLifted)
                holds().remove(point.id());
            sendMouse(control, event, isLifted ? QEvent::MouseButtonRelease : QEvent::MouseMove, at);
        }
    }
}

} // namespace ui

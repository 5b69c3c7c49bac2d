#include "platform/ui/secondPress.h"
#include "platform/clock.h"
#include "platform/ui/Widget.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QPointer>
#include <QScreen>
#include <QWidget>

namespace ui {

namespace {

bool isSeenAt(const QWidget *widget, const QPointF &place) {
    return widget && widget->isVisible() && widget->rect().contains(widget->mapFromGlobal(place).toPoint());
}

constexpr quint64 doublePress = 400; // milliseconds

class PressWatch : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject *watched, QEvent *event) override {
        if (watched->isWindowType() && event->isInputEvent()) // as it comes from the panel or keyboard
            see(*static_cast<QInputEvent *>(event));
        switch (event->type()) {
        case QEvent::Show:
            m_replaced = m_replaced || watched == m_pressed;
            [[fallthrough]];
        case QEvent::Hide:
            if (watched->isWidgetType() && static_cast<QWidget *>(watched)->isWindow())
                m_turned[watched] = time();
            return false;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            return watched->isWidgetType() &&
                   isIgnored(static_cast<QWidget *>(watched), *static_cast<QMouseEvent *>(event));
        case QEvent::MouseButtonRelease:
            return watched->isWidgetType() && endPress(watched, *static_cast<QMouseEvent *>(event));
        default:
            return false;
        }
    }

    void replace() { m_replaced = true; }
    void cover(QWidget *place) {
        m_unasked = place;
        m_unaskedSince = clockwork::tickCount();
    }
    // Milliseconds in which a second press may still follow.
    int remaining(const QWidget *control) const {
        const quint64 since = time() - m_time;
        return control == m_pressed && since < doublePress ? int(doublePress - since) : 0;
    }
    quint64 time() const { return m_seen + quint64(m_sinceSeen.isValid() ? m_sinceSeen.elapsed() : 0); }

private:
    enum Meaning { Press, SecondHalf, Nothing };

    bool isIgnored(QWidget *target, const QMouseEvent &event) {
        if (std::exchange(m_isReplaced, false))
            return false;
        const Meaning meaning = meaningOf(target, event);
        if (meaning == Nothing) {
            m_ignored = target;
            return true;
        }
        m_pressed = target;
        m_place = event.globalPosition();
        m_time = event.timestamp();
        m_replaced = false;
        m_hasSecondHalf = meaning == SecondHalf;
        if (meaning == Press || event.type() == QEvent::MouseButtonDblClick)
            return false;
        // Qt takes it for a press of its own when the finger came down some pixels beside the first one.
        QMouseEvent second(QEvent::MouseButtonDblClick, event.position(), event.scenePosition(),
                           event.globalPosition(), event.button(), event.buttons(), event.modifiers(),
                           event.pointingDevice());
        second.setTimestamp(event.timestamp());
        m_isReplaced = true;
        QCoreApplication::sendEvent(target, &second);
        return true;
    }

    // Who loses his patience while the program works presses what he sees: a window that is gone by now, or
    // what stood where the next one has come.
    bool isForAnotherWindow(const QWidget *window, quint64 time) const {
        constexpr quint64 longestWait = 60'000; // milliseconds; a panel's clock may begin anew
        return time && m_turned.value(window) - time - 1 < longestWait;
    }

    Meaning meaningOf(QWidget *target, const QMouseEvent &event) {
        constexpr quint64 lostContact = 40;     // milliseconds
        const double play = 1.5 * fingerPlay(); // no finger hits the same place twice
        constexpr qint64 reaction = 600;
        const QPointF place = event.globalPosition();
        const auto isNear = [&](QPointF other) { return (place - other).manhattanLength() < play; };
        const auto isWithin = [&](quint64 time, quint64 span) {
            return time && event.timestamp() - time < span;
        };
        const bool isUnasked = m_unasked && (m_unasked == target || m_unasked->isAncestorOf(target));
        if (isUnasked && clockwork::tickCount() - m_unaskedSince < reaction)
            return Nothing;
        if (isForAnotherWindow(target->window(), event.timestamp()))
            return Nothing;
        if (target == m_pressed && isWithin(m_released, lostContact) && isNear(m_releasedAt))
            return Nothing;
        if (!isWithin(m_time, doublePress))
            return Press;
        // A neighbour of what was pressed is no surprise, what covers it or stands in its place is.
        const bool isNew = target == m_pressed ? m_replaced
                                               : m_replaced || !m_pressed || !m_pressed->isVisible() ||
                                                     isSeenAt(m_pressed, place);
        if (isNew && isNear(m_place))
            return Nothing;
        const auto *control = qobject_cast<const Widget *>(target);
        if (!control || target != m_pressed ||
            control->meansBoth(control->mapFromGlobal(m_place), event.position()))
            return Press;
        if (control->hearsDoublePresses() && !m_hasSecondHalf)
            return SecondHalf;
        m_time = event.timestamp(); // however often somebody hammers on it
        return Nothing;
    }

    bool endPress(const QObject *target, const QMouseEvent &event) {
        m_released = event.timestamp();
        m_releasedAt = event.globalPosition();
        const bool isIgnored = target == m_ignored; // other fingers go on
        if (isIgnored)
            m_ignored = nullptr;
        return isIgnored;
    }

    void see(const QInputEvent &event) {
        if (!event.timestamp())
            return; // Qt has made it, as when a window comes under the pointer
        m_seen = event.timestamp();
        m_sinceSeen.start();
    }

    QPointer<QWidget> m_pressed;
    QPointF m_place;
    quint64 m_time = 0;
    QPointF m_releasedAt;
    quint64 m_released = 0;
    bool m_replaced = false;      // since the last press
    bool m_hasSecondHalf = false; // the last press was one
    bool m_isReplaced = false;    // the event that comes now stands for another one
    QPointer<QWidget> m_ignored;  // the press on it: its release means nothing either
    QPointer<QWidget> m_unasked;
    qint64 m_unaskedSince = 0;
    QHash<const QObject *, quint64> m_turned; // when each window came or went last
    quint64 m_seen = 0;                       // the time of the last event
    QElapsedTimer m_sinceSeen;
};

QPointer<PressWatch> watch;

} // namespace

void ignoreSecondPresses() {
    if (watch)
        return;
    watch = new PressWatch(qApp);
    qApp->installEventFilter(watch);
}

void tellContentReplaced() {
    if (watch)
        watch->replace();
}

void tellUnasked(QWidget *place) {
    if (watch)
        watch->cover(place);
}

// Panels tell their size in pixels rightly, in millimetres often not: 12 to 24 inches are 768 to 2160 pixels
// high.
double fingerPlay() {
    constexpr double usual = 12, usualHeight = 768;
    const QScreen *screen = QGuiApplication::primaryScreen();
    return screen ? usual * std::max(1.0, screen->geometry().height() / usualHeight) : usual;
}

void afterPress(QWidget *control, const std::function<void()> &action) {
    const int wait = watch ? watch->remaining(control) : 0;
    if (wait <= 0)
        return action();
    QTimer::singleShot(wait, control, [=] { afterPress(control, action); });
}

quint64 inputTime() {
    return watch ? watch->time() : 0;
}

} // namespace ui

#include "platform/ui/secondPress.h"
#include "platform/clock.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPointer>
#include <QWidget>

namespace ui {

namespace {

bool isSeenAt(const QWidget *widget, const QPointF &place) {
    return widget && widget->isVisible() && widget->rect().contains(widget->mapFromGlobal(place).toPoint());
}

class PressWatch : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject *watched, QEvent *event) override {
        switch (event->type()) {
        case QEvent::Show:
            m_replaced = m_replaced || watched == m_pressed;
            return false;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            return watched->isWidgetType() &&
                   isIgnored(static_cast<QWidget *>(watched), *static_cast<QMouseEvent *>(event));
        case QEvent::MouseButtonRelease:
            return watched->isWidgetType() && std::exchange(m_ignoresRelease, false);
        default:
            return false;
        }
    }

    void replace() { m_replaced = true; }
    void cover(QWidget *place) {
        m_unasked = place;
        m_unaskedSince = clockwork::tickCount();
    }

private:
    bool isIgnored(QWidget *target, const QMouseEvent &event) {
        constexpr quint64 doublePress = 400; // milliseconds
        constexpr double play = 20;          // no finger hits the same pixel twice
        constexpr qint64 reaction = 600;
        const bool isUnasked = m_unasked && (m_unasked == target || m_unasked->isAncestorOf(target));
        if (isUnasked && clockwork::tickCount() - m_unaskedSince < reaction)
            return m_ignoresRelease = true;
        const QPointF place = event.globalPosition();
        const bool isSecond =
            m_time && event.timestamp() - m_time < doublePress && (place - m_place).manhattanLength() < play;
        // A neighbour of what was pressed is no surprise, what covers it or stands in its place is.
        const bool isNew = target == m_pressed ? m_replaced
                                               : m_replaced || !m_pressed || !m_pressed->isVisible() ||
                                                     isSeenAt(m_pressed, place);
        m_ignoresRelease = isSecond && isNew;
        if (m_ignoresRelease)
            return true;
        m_pressed = target;
        m_place = place;
        m_time = event.timestamp();
        m_replaced = false;
        return false;
    }

    QPointer<QWidget> m_pressed;
    QPointF m_place;
    quint64 m_time = 0;
    bool m_replaced = false; // since the last press
    bool m_ignoresRelease = false;
    QPointer<QWidget> m_unasked;
    qint64 m_unaskedSince = 0;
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

} // namespace ui

/*
 * Drives a QTimer that runs only while enabled and with an interval above 0; each setter starts
 * the count anew.
 */
#include "platform/ui/Timer.h"
#include "platform/ui/afterHandler.h"

namespace ui {

Timer::Timer(QObject *parent, const QString &name, int interval, bool enabled)
    : QObject(parent), Control(this), m_enabled(enabled) {
    setName(name);
    setInterval(interval);
    connect(&m_timer, &QTimer::timeout, this, &Timer::tick);
}

void Timer::setInterval(int milliseconds) {
    // A negative interval becomes 0 and so stops the timer.
    m_interval = std::max(0, milliseconds);
    restart();
}

void Timer::setEnabled(bool on) {
    m_enabled = on;
    restart();
}

void Timer::restart() {
    if (m_enabled && m_interval > 0)
        m_timer.start(m_interval);
    else
        m_timer.stop();
}

void Timer::tick() {
    // A slot may run its own event loop, in which the timer goes on firing.
    if (m_inHandler)
        return;
    const auto end = afterHandler(this, [this] { m_inHandler = false; });
    m_inHandler = true;
    emit ticked();
}

} // namespace ui

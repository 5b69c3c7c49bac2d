// Ticks at an interval; a tick is dropped while the handler of the last one still runs.
#pragma once
#include "platform/ui/Control.h"

#include <QTimer>

namespace ui {

class Timer : public QObject, public Control {
    Q_OBJECT
    Q_PROPERTY(int interval READ interval WRITE setInterval)
    Q_PROPERTY(bool enabled READ enabled WRITE setEnabled)

public:
    explicit Timer(QObject *parent = nullptr, const QString &name = {}, int interval = 0,
                   bool enabled = true);

    // Milliseconds; 0 stops.
    int interval() const { return m_interval; }
    void setInterval(int milliseconds);
    bool enabled() const override { return m_enabled; }
    // Switching on starts the count anew.
    void setEnabled(bool on);

signals:
    void ticked();

private:
    void restart();
    void tick();

    QTimer m_timer;
    int m_interval = 0;
    bool m_enabled;
    bool m_inHandler = false;
};

} // namespace ui

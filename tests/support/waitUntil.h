// For tests without windows that wait for other programs.
#pragma once
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QTimer>
#include <functional>

// Handles events until the condition holds; false when it did not within the limit.
inline bool waitUntil(const std::function<bool()> &condition, int milliseconds = 20'000) {
    QTimer look; // some events come from outside
    look.start(10);
    const QDeadlineTimer end(milliseconds);
    while (!condition()) {
        if (end.hasExpired())
            return false;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return true;
}

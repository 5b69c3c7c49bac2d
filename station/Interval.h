// When something that is done again and again is due.
#pragma once
#include "platform/clock.h"

#include <optional>

class Interval {
public:
    // True the first time, and when so long has passed since it was true last.
    bool hasPassed(qint64 milliseconds) {
        const qint64 now = clockwork::tickCount();
        if (m_last && now - *m_last < milliseconds)
            return false;
        m_last = now;
        return true;
    }

    void begin() { m_last = clockwork::tickCount(); }

private:
    std::optional<qint64> m_last;
};

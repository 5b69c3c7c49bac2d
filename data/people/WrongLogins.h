// Who guesses a password or a badge waits ever longer, and the message register tells of it: the same rule
// for every way in, since the weakest one decides.
#pragma once
#include "data/record/Regi.h"

class WrongLogins {
public:
    // After an attempt that failed: how many seconds to wait before the next one. The first ones are free.
    int add();
    int secondsLeft() const;
    int secondsSinceWait() const;
    int count() const { return m_count; }
    // That the password was wrong, and how long to wait.
    QString text() const;

    // The entry that belongs to an attempt with a wait. person: empty where nobody has the id that was typed,
    // which may be a password.
    static Regi entry(const QString &person, const QString &place);

private:
    int m_count = 0;
    qint64 m_end = 0; // tick count
};

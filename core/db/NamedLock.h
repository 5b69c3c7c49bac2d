// What only one terminal at a time may do, over several statements and transactions.
#pragma once
#include "core/db/EDB.h"

// False when another one did not end in time. Take it before the transaction: it waits. A terminal that works
// on its own copies has nobody to wait for.
class NamedLock {
public:
    explicit NamedLock(const QString &name, int seconds = 5);
    ~NamedLock();
    NamedLock(const NamedLock &) = delete;
    NamedLock &operator=(const NamedLock &) = delete;
    explicit operator bool() const { return m_isHeld; }

private:
    QString m_name;
    bool m_isHeld = false;
};

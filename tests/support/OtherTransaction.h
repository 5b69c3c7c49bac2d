// Another terminal is in the middle of a transaction over the same rows.
#pragma once
#include <QStringList>
#include <functional>

struct OtherTransaction {
    QStringList before;      // statements, done when the change begins
    QStringList whenAwaited; // done when the change waits for its rows
    bool commits = true;
};
void meet(const OtherTransaction &other, const std::function<void()> &change);
// Somebody else holds all orders for longer than the change waits.
void whileOrdersAreHeld(const std::function<void()> &change);

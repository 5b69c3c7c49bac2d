// What a person does at a window: press, type, choose, look; and pictures of it for the developer.
#pragma once
#include "platform/ui/ComboBox.h"
#include "platform/ui/Form.h"
#include "tests/support/ui/Finger.h"

#include <QTimer>
#include <functional>

namespace hand {

// The control of this name; the test fails and gets an exception when the window has none of that kind.
[[noreturn]] void missing(const ui::Form &form, const QString &name, int index);
template <typename T = ui::Widget>
T &control(const ui::Form &form, const QString &name, int index = -1) {
    if (T *found = form.find<T>(name, index))
        return *found;
    missing(form, name, index);
}

// At the middle of the control, or at a point in it.
void click(QWidget &control, QPoint at = {-1, -1}, Qt::MouseButton button = Qt::LeftButton);
// Into whatever part of the control takes keys.
void type(QWidget &control, const QString &text);
void key(QWidget &control, Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::NoModifier);
// Drops the list down and presses the entry.
void choose(ui::ComboBox &combo, const QString &text);

// Handles events until the condition holds; False when it did not within the limit.
bool waitUntil(const std::function<bool()> &condition, int milliseconds = 20'000);
// Something that comes in between while this window asks: happens once, and the timer is active until then.
std::unique_ptr<QTimer> onceOpen(const QString &window, std::function<void()> happens);

// Writes the window as a PNG into the folder that TARSK_SHOTS names; nothing without one.
void shot(QWidget &window, const QString &name);

} // namespace hand

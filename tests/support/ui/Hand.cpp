/*
 * Plays a person's mouse and keyboard on a window through QTest. A click goes to the innermost
 * part under the point, after the focus has been moved as Qt would do it, and keys go to the focus
 * proxy if there is one. choose() is built on click(), and the clicks share QTest's timestamp with
 * the events of Finger. The other functions wait for a condition or a window, or report a control
 * that can't be found.
 */
#include "tests/support/ui/Hand.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/secondPress.h"

#include <QDir>
#include <QTest>
#include <gtest/gtest.h>
#include <stdexcept>

using namespace Qt::StringLiterals;

namespace hand {

namespace {

// The part of the control that lies under the point, as the mouse finds it.
std::pair<QWidget *, QPoint> under(QWidget &control, QPoint at) {
    // A negative x stands for the middle. The point is returned in the coordinates of the part,
    // not of the control.
    if (at.x() < 0)
        at = control.rect().center();
    QWidget *part = control.childAt(at);
    return part ? std::pair(part, part->mapFrom(&control, at)) : std::pair(&control, at);
}

QWidget &keyTaker(QWidget &control) {
    return control.focusProxy() ? *control.focusProxy() : control;
}

} // namespace

void missing(const ui::Form &form, const QString &name, int index) {
    const std::string text = "no such control on " + form.name().toStdString() + ": " + name.toStdString() +
                             (index >= 0 ? "(" + std::to_string(index) + ")" : std::string());
    ADD_FAILURE() << text;
    // The caller has no reference to return, so the test can't go on; ADD_FAILURE alone would only
    // record the fault.
    throw std::runtime_error(text);
}

// As Qt does before it hands a press over: the nearest one that takes the focus gets it.
static void giveFocus(QWidget *pressed) {
    // Ends at a part that already has the focus, or at the window, so a press on something that
    // takes no focus leaves it where it is.
    for (QWidget *widget = pressed; widget && !widget->hasFocus(); widget = widget->parentWidget()) {
        if (widget->isEnabled() && widget->focusPolicy() & Qt::ClickFocus)
            return widget->setFocus(Qt::MouseFocusReason);
        if (widget->isWindow())
            return;
    }
}

void click(QWidget &control, QPoint at, Qt::MouseButton button) {
    const auto [part, point] = under(control, at);
    if (button == Qt::LeftButton)
        giveFocus(part);
    // After a finger the panel's clock goes on, and what is older counts as having waited for the program.
    QTest::lastMouseTimestamp = std::max(QTest::lastMouseTimestamp, int(ui::inputTime()));
    QTest::mouseClick(part, button, {}, point);
}

void type(QWidget &control, const QString &text) {
    // The key code is that of the capital letter, but the text keeps its case: "a" is sent as
    // Key_A with the text "a".
    for (const QChar character : text)
        QTest::sendKeyEvent(QTest::Click, &keyTaker(control), Qt::Key(character.toUpper().unicode()),
                            QString(character), {});
}

void key(QWidget &control, Qt::Key key, Qt::KeyboardModifiers modifiers) {
    QTest::keyClick(&keyTaker(control), key, modifiers);
}

void choose(ui::ComboBox &combo, const QString &text) {
    combo.showList();
    ui::ListBox *list = combo.openList();
    // ASSERT leaves only this function; the calling test goes on with its failure recorded.
    ASSERT_TRUE(list) << "the list of " << combo.name().toStdString() << " does not open";
    const int index = list->indexOf(text);
    ASSERT_GE(index, 0) << "no entry " << text.toStdString() << " in " << combo.name().toStdString();
    list->ensureVisible(index);
    // topIndex has to be read after scrolling. For entry 7 with 5 on top and rows of 20, y is 2 +
    // 40 + 10 = 52, the middle of the third visible row.
    click(*list, {10, 2 + (index - list->topIndex()) * list->rowHeight() + list->rowHeight() / 2});
}

bool waitUntil(const std::function<bool()> &condition, int milliseconds) {
    return QTest::qWaitFor(condition, milliseconds);
}

std::unique_ptr<QTimer> onceOpen(const QString &window, std::function<void()> happens) {
    auto timer = std::make_unique<QTimer>();
    timer->callOnTimeout([window, happens = std::move(happens), timer = timer.get()] {
        const ui::Form *form = ui::findForm(window);
        if (!form || !form->visible())
            return;
        // Stopped first, because happens() may run an event loop of its own, in which the timer
        // would fire again.
        timer->stop();
        happens();
    });
    // With 0 the timer fires whenever the event loop is idle, also in the nested loop of a modal
    // window. The caller owns it: letting go of the pointer cancels the wait.
    timer->start(0);
    return timer;
}

void shot(QWidget &window, const QString &name) {
    const QString folder = qEnvironmentVariable("TARSK_SHOTS");
    if (!folder.isEmpty() && QDir().mkpath(folder))
        window.grab().save(QDir(folder).filePath(name + ".png"_L1));
}

} // namespace hand

// Gloves press twice. The second half of a double press does nothing where one is meant (Widget::meansBoth),
// nor in a window or control that has just appeared under the finger: it would pick what nobody has read yet.
// What loses contact for a moment has pressed once.
#pragma once

#include <functional>

class QWidget;

namespace ui {

// For the whole program, once.
void ignoreSecondPresses();
// To be called when controls stay where they are but mean something else now: a page was turned, a group
// opened.
void tellContentReplaced();
// A window has come by itself, or buttons have got another meaning: for a moment, presses on them were meant
// for what stood there before.
void tellUnasked(QWidget *place);
// How far a finger that means to keep still may move, in pixels: some 4 mm on every panel.
double fingerPlay();
// What moves the contents of a control waits until no second press can follow on it: at once, without a
// press.
void afterPress(QWidget *control, const std::function<void()> &action);
// What the panel's clock shows, by which presses are stamped. Those that waited for the program are older.
quint64 inputTime();

} // namespace ui

// Gloves press twice. The second half of a double press does nothing in a window or control that has just
// appeared under the finger, or it would pick what nobody has read yet.
#pragma once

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

} // namespace ui

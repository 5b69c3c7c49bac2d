// Gloves press twice. The second half of a double press does nothing in a window or control that has just
// appeared under the finger, or it would pick what nobody has read yet.
#pragma once

namespace ui {

// For the whole program, once.
void ignoreSecondPresses();
// To be called when controls stay where they are but mean something else now: a page was turned, a group
// opened.
void tellContentReplaced();

} // namespace ui

// Panels that tell of touches: every finger presses its own control, also while others type or something
// rests on the edge of the panel. Qt alone makes mouse events of the first finger only.
#pragma once

class QTouchEvent;

namespace ui {

class Widget;

// For a control that accepts touches: it gets mouse events of them, with the finger's time and device.
void pressByTouch(Widget &control, QTouchEvent &event);

} // namespace ui

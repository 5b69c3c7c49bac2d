// Presses and closings that are to be lost while an operation waits and the windows go on.
#pragma once

namespace ui {

// Calls nest: input counts again when each block has ended.
void blockInput(bool isBlocked);

} // namespace ui

// Puts the texts of the current language on the controls of a window.
#pragma once
#include "platform/ui/Form.h"

namespace VarnekLan {

// Captions by the controls' tags, menu entries by their names, tool tips by their own first text. May be
// called again after the language has changed.
void TranslateForm(ui::Form *form);

// Message boxes come as windows from now on, also for errors that nothing caught. Once at the start of a
// program.
void useMessageBoxes();

} // namespace VarnekLan

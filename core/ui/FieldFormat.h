// Date and time boxes put in their separators while people type.
#pragma once
#include "platform/ui/TextBox.h"

namespace FieldFormat {

// While it is on, OnChange leaves every box alone: for code that writes whole values.
void FormatDisable(bool on);

// To be called when the box has changed. The type is one of VarnekUtiCommon::ValueType.
void OnChange(ui::TextBox &box, int type);
// For the window's key handler. Backspace behind a separator takes the character before it too; the key is
// then swallowed.
void OnKeyDown(ui::Control *activeControl, int &keyCode);

// The caret as an index into the box's text, where a line end has two characters.
int SafeSelStart(const ui::TextBox &box);
// What a key on the screen types: it replaces the selection. A full box takes nothing more.
void InsertChar(ui::TextBox &box, const QString &text);

} // namespace FieldFormat

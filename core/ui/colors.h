// Colours of windows and their controls. A scheme is a number of the device's setting `Theme`.
#pragma once
#include "platform/ui/Form.h"

namespace modGUI_Uti {

// Paints a form and all its controls by the prefixes of their names.
void ApplyFormColors(ui::Form *form, int scheme);
// Holds the scheme for this terminal and repaints every loaded form; storing it is the caller's business.
void ChangeTheme(int scheme);
// Is the background a state colour of any scheme? With remap it becomes the one of the present scheme.
bool RemapStatusBackColor(ui::Control *control, bool remap);
// The colour that the same state has in the present scheme; other colours stay.
int PresentStateColor(int color);
// Dark or light text, whichever can be read on the control's background.
void SetContrastForeColor(ui::Control *control);
int ColorLuminance(int color); // 0 black to 255 white

} // namespace modGUI_Uti

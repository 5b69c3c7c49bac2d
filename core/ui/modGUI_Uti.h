// What all windows share: colours, size and place, indicators, and small helpers for their controls. Each
// section has a source file.
#pragma once
#include "platform/ui/Form.h"

#include <QSize>
#include <QStringList>

namespace modGUI_Uti {

// --- Colours (modGUI_Uti_colors.cpp). A scheme is a number of the device's setting `Theme`.

// Paints a form and all its controls by the prefixes of their names.
void ApplyFormColors(ui::Form *form, int scheme);
// Holds the scheme for this terminal and repaints every loaded form; storing it is the caller's business.
void ChangeTheme(int scheme);
// Is the background a state colour of any scheme? With remap it becomes the one of the present scheme.
bool RemapStatusBackColor(ui::Control *control, bool remap);
// Dark or light text, whichever can be read on the control's background.
void SetContrastForeColor(ui::Control *control);
int ColorLuminance(int color); // 0 black to 255 white

// --- Size and place (modGUI_Uti_scale.cpp)

// Brings a form from its designed size to the one of this terminal. Never load a form from `resized`: it
// would stay as designed.
void ScaleFormControls(ui::Form *form);
void PlaceForm(ui::Form *form);
// After the setting `Resize` has changed.
void RescaleAllForms();
// Outer size in pixels for the setting `Resize`.
QSize GetTargetSize(const ui::Form *form);
void CenterFormOnScreen(ui::Form *form);
// Over the form of that name; without one over the main window, or on the screen before that has been shown.
void CenterOnForm(ui::Form *form, const QString &owner = {});
QString WindowCaption(const QString &text);

// --- Indicators and loaded forms (modGUI_Uti_forms.cpp)

// The icons `graTransmitt` and `graDatabase` of a form; without one, of the active window.
void UpdateStatusIcons(ui::Form *form = nullptr);
int LevelIconNumber(int level); // of a message register entry; 0: none
bool IsFormLoaded(const QString &name);
ui::Form *GetLoadedForm(const QString &name);
QStringList VisibleFormNames();
// Brings a form back that lies off the screen. False when no window can be seen.
bool RecoverHiddenForm();
void HideFormsExcept(const QString &name);
void UnloadAllForms();

// Text boxes become read-only, other controls disabled; icons stay as they are.
void SetControlsEnabled(ui::Form *form, bool enabled, const QStringList &except = {});
// How many lines a text takes in the form's font.
int TextLineCount(const ui::Form *form, const QString &text, int width);
int TextLinesForWidth(const ui::Form *form, const QString &text, int width);

// The choices of screen sizes; behind the first entry, the one at position n is the setting n + 2.
QStringList FillResizeList();
struct UpdateTexts {
    QString message;
    QString link;
};
UpdateTexts UpdateNeededTexts();

} // namespace modGUI_Uti

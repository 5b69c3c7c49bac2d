// Loaded windows, their indicators, and small helpers for what they show.
#pragma once
#include "platform/ui/Form.h"

#include <QStringList>

namespace modGUI_Uti {

// The icons `graTransmitt` and `graDatabase` of a form; without one, of all that are on the screen.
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

// The first-use guide: a speech balloon explains one control of a window after another.
//
// A window takes part by adding the balloon (ui::addBalloon), and on each activation, unless TooltipsOff():
//     BindTooltipControls(this);
//     FindFormTooltip(this, u"tINIcmdSearch"_s, u"AutoctrlWindow.html"_s); // for each tip, in its order
//     ResumeTooltips(this);
// When it closes or hides it calls HideTooltip().
#pragma once
#include "core/common/ChangeRecord.h"
#include "platform/ui/Form.h"

#include <functional>

namespace modTooltips {

// On while the balloons are off for this run; nearly all calls below then do nothing. Owner: the log-on.
bool TooltipsOff();
void setTooltipsOff(bool off);

// Makes this window's balloon the one that is used, and connects its buttons.
void BindTooltipControls(ui::Form *form);
// A tip's key is "tINI" and the name of its control, with the index in parentheses in an array; with the
// window's own name the tip stands in the middle of the window.
void FindFormTooltip(ui::Form *form, const QString &key, const QString &helpPage);
// Shows the next tip when none is shown; else that one lies in front again.
void ResumeTooltips(ui::Form *form);
void ShowNextTooltip();
void OpenTooltipHelp();
void HideTooltip();
void MarkTooltipShown(const QString &formName, const QString &key);
// Every tip may come again.
void ResetTooltips();

// For the user who is logged on. When asked to, the program asks whether the tips shall come back with the
// next log-on.
void DisableTooltips(bool ask);
void EnableTooltips();

// Sends the person's choice to the others. It lies above this folder; the program puts it in at its start.
extern std::function<bool(const QString &subject, const ChangeRecord &change)> sendChange;

} // namespace modTooltips

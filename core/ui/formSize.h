// Size and place of windows.
#pragma once
#include "platform/ui/Form.h"

#include <QRectF>
#include <QSize>

namespace modGUI_Uti {

// Brings a form from its designed size to the one of this terminal. Never load a form from `resized`: it
// would stay as designed.
void ScaleFormControls(ui::Form *form);
void PlaceForm(ui::Form *form);
// Before the form is loaded: lists and charts get more rows on a larger screen, not larger ones.
void UseRoomAsRows(ui::Form *form);
// After somebody else than the program has changed the window's size.
void FollowWindowSize(ui::Form *form);
// A title bar is known only when the window stands on the screen; the window gives up what it takes.
void KeepWithinScreen(ui::Form *form);

// As the window was built; its controls have their places there and are scaled from them.
QSizeF DesignedSize(ui::Form *form);
struct DesignedPlace {
    ui::Widget *control;
    QRectF place; // of a line: from its first end to the second
};
void ChangeDesignedPlaces(ui::Form *form, const QList<DesignedPlace> &places);

// After the setting `Resize` has changed.
void RescaleAllForms();
// Outer size in pixels for the setting `Resize`.
QSize GetTargetSize(const ui::Form *form);
void CenterFormOnScreen(ui::Form *form);
// Over the form of that name; without one over the main window, or on the screen before that has been shown.
void CenterOnForm(ui::Form *form, const QString &owner = {});
QString WindowCaption(const QString &text);

} // namespace modGUI_Uti

// The window that lays unattended messages over the others.
#pragma once
#include <QStringList>
#include <functional>

namespace modPr {

// The window plugs itself in here.
struct PopUpWindow {
    std::function<bool()> isVisible;
    std::function<void(const QStringList &messages)> show; // rows of Regi::GetPopUpRecords
    std::function<void()> close;
};
extern PopUpWindow popUpWindow;

// Brings it up to date with the register: for this terminal, and if wanted for the person.
void ShowPopUpWindow(bool alsoForUsers);

} // namespace modPr

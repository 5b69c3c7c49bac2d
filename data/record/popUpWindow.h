// The window that lays unattended messages over the others.
#pragma once
#include "data/record/Regi.h"

namespace modPr {

// The window plugs itself in here.
struct PopUpWindow {
    std::function<bool()> isVisible;
    std::function<void(const QList<Regi> &messages)> show;
    std::function<void()> close;
};
extern PopUpWindow popUpWindow;

// Brings it up to date with the register: for this terminal, and if wanted for the person.
void ShowPopUpWindow(bool alsoForUsers);

} // namespace modPr

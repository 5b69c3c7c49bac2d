// The nine controls of a window's speech balloon, which explains one of its controls after another.
#pragma once
#include "platform/ui/Form.h"

class TarskButton;
class TransPictureBox;

namespace ui {

class Label;

struct Balloon {
    TransPictureBox *balloon; // tonshaTooltip
    // tonshaCloud1 to tonshaCloud4, one for each quarter of the window.
    std::array<TransPictureBox *, 4> clouds;
    Label *label;         // tonlblToolTip, inside the balloon
    TarskButton *ok;      // toncmdTooltipOk: the next tip
    TarskButton *help;    // toncmdTooltipHelp: its tag holds the help page
    TarskButton *disable; // toncmdDisableTooltips: its tag is the key of its caption
};

struct BalloonColors {
    int paper = 0xFFFFFF;
    int text = 0;
    int button = 0xEEEEEE;
    int stroke = 0xDCDCDC;
};

// Makes them, all hidden.
Balloon addBalloon(Form *form);
void paintBalloon(const Balloon &parts, const BalloonColors &colors);
// Those of a form that has them.
std::optional<Balloon> findBalloon(const Form &form);

} // namespace ui

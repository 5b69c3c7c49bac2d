// Which build of the console runs here; a press closes it.
#pragma once
#include "console/words.h"
#include "platform/ui/Label.h"

namespace console {

class frmAbout : public ConsoleWindow {
    Q_OBJECT
public:
    frmAbout();

private:
    ui::Label *lblName = nullptr;
    ui::Label *Label1 = nullptr;
    ui::Label *lblVersion = nullptr;
    ui::Label *lblMsgSize = nullptr;
};

} // namespace console

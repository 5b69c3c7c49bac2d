// The first window of the console.
#pragma once
#include "console/words.h"
#include "platform/ui/Label.h"

namespace console {

class frmSplash : public ConsoleWindow {
    Q_OBJECT
public:
    frmSplash();

private:
    ui::Label *lblName = nullptr;
    ui::Label *Label1 = nullptr;
    ui::Label *lblVersion = nullptr;
};

} // namespace console

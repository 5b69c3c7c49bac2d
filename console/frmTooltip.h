// The state of a terminal's local copies. Stays open until somebody closes it.
#pragma once
#include "console/ConsoleWindow.h"
#include "platform/ui/Label.h"

namespace console {

class frmTooltip : public ConsoleWindow {
    Q_OBJECT
public:
    explicit frmTooltip(const QString &device = {}, const QString &text = {});

private:
    ui::Label *lblStatus = nullptr;
};

} // namespace console

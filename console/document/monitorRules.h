// What must hold before a monitor is stored.
#pragma once
#include "console/document/settingsRules.h"

namespace console {

// The first entry that can't be stored; some are corrected. With them go the settings of the monitor service
// that stand on the same page.
std::optional<settings::Fault> ValidateMonitor(ui::Form &form);

} // namespace console

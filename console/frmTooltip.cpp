#include "console/frmTooltip.h"

#include "console/words.h"

using namespace Qt::StringLiterals;

namespace console {

frmTooltip::frmTooltip(const QString &device, const QString &text) : ConsoleWindow(u"frmTooltip"_s) {
    using namespace layout;
    setCaption(u"Local DB status of "_s + device);
    build(column({worded(label(lblStatus, "lblStatus"), text).height(stretch)}), {360, 480});
}

} // namespace console

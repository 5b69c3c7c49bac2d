/*
 * Provides the selection form with a few groups and with a long list of products. Both clear the
 * history, add their choices and call ShowIt last.
 */
#include "app/frmSelect.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

namespace {

void showGroups(frmSelect &form) {
    form.ClearHistory();
    // A choice has a code, a name and a colour; the two below add a line of examples.
    form.AddToChoices({u"MICR"_s, u"Short stop"_s, modCommon::YELLOW});
    form.AddToChoices({u"MAT"_s, u"Material"_s, modCommon::WHITE, u"No material · Material not dry"_s});
    form.AddToChoices({u"MOLD"_s, u"Tool and mould"_s, modCommon::WHITE,
                       u"Mould change · Mould heating up · Mould broken · Ejector jammed"_s});
    form.ShowIt({}, {});
}

void showProducts(frmSelect &form) {
    form.ClearHistory();
    // Fifty choices, HOUS100B to HOUS149B, to fill more than one page.
    for (int i = 0; i < 50; ++i)
        form.AddToChoices({u"HOUS%1B"_s.arg(100 + i), u"Pump housing %1, explosion-proof"_s.arg(100 + i),
                           modCommon::GREEN});
    form.ShowIt({}, {});
}

const Windows windows{
    window<frmSelect>("frmSelect", showGroups),
    window<frmSelect>("frmSelect.pages", showProducts),
};

} // namespace

/*
 * Shows frmAutoCont for machine IM01 in three views, which differ in how often cmdViewType is
 * pressed after opening.
 */
#include "inspections/frmAutoCont.h"
#include "core/localstore/VarnecPDB.h"
#include "core/ui/modTooltips.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static std::function<void(frmAutoCont &)> view(int presses) {
    return [presses](frmAutoCont &form) {
        // Both settings come before ShowIt, so the form opens with them whatever was stored
        // earlier.
        modTooltips::setTooltipsOff(true);
        VarnecPDB::PdbSetValue(u"Opti"_s, u"AutocontrolInForm"_s, u"0"_s);
        form.ShowIt({.machine = u"IM01"_s});
        if (presses == 0) { // the list has answered ones, too
            form.find<ui::ComboBox>(u"cmbStatus"_s)->setListIndex(0);
            emit form.find<TarskButton>(u"cmdSearch"_s)->clicked();
        }
        // One press leads to the cards, two to the single view; with 0 the loop does nothing.
        for (int i = 0; i < presses; ++i)
            emit form.find<TarskButton>(u"cmdViewType"_s)->clicked();
    };
}

static const Windows windows{
    window<frmAutoCont>("frmAutoCont", view(0)),
    window<frmAutoCont>("frmAutoCont.cards", view(1)),
    window<frmAutoCont>("frmAutoCont.single", view(2)),
};

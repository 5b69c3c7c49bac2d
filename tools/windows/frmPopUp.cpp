/*
 * Provides the pop-up form with the Regi records that have PopUp set to 1.
 */
#include "messages/frmPopUp.h"
#include "data/record/Regi.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmPopUp>(
        "frmPopUp",
        [](frmPopUp &form) { form.ShowIt(record::load<Regi>({.table = u"Regi"_s, .where = u"PopUp=1"_s})); }),
};

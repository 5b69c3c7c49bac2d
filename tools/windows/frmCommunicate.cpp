/*
 * Opens a new message for machine IM03 with its text already filled in; nothing here sends it.
 */
#include "app/frmCommunicate.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmCommunicate>("frmCommunicate",
                           [](frmCommunicate &form) {
                               form.ShowNew(
                                   {.machine = u"IM03"_s, .text = u"The mould leaks at cavity 3."_s});
                           }),
};

/*
 * Provides the synchronisation form as it opens, and in the middle of receiving data.
 */
#include "app/frmSync.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmSync>("frmSync", [](frmSync &form) { form.ShowIt(nullptr); }),
    window<frmSync>("frmSync.receiving",
                    [](frmSync &form) {
                        // The progress is given by the counts: 30 of 120 received is a quarter.
                        // The period runs over three days, from 3 to 6 January 2024.
                        form.ShowForm({.origin = u"CENTRAL"_s,
                                       .destinations = u"T01"_s,
                                       .group = 21,
                                       .from = u"20240103000000"_s,
                                       .to = u"20240106000000"_s,
                                       .statusKey = u"ReceivingSync"_s,
                                       .total = 120,
                                       .received = 30,
                                       .progressBar = true});
                    }),
};

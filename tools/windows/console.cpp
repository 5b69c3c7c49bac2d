// The windows of the console.
#include "console/document/frmDocument.h"
#include "console/frmAbout.h"
#include "console/frmLogin.h"
#include "console/frmMain.h"
#include "console/frmSplash.h"
#include "console/frmViewLog.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;
using namespace console;

static WindowEntry document(const char *name, int page) {
    return window<frmDocument>(name, [page](frmDocument &form) { form.showPage(page); });
}

static void fillLog(frmViewLog &form) {
    form.find<ui::ListView>(u"lstLog"_s)->setFocus();
    const QString central = u"CENTRAL"_s, host = u"SRV01"_s;
    form.add({{1, host, 2210, central, u"tarsk Z9 Central.Ports"_s, u"20240301081434"_s, 2,
               u"TERM2 has connected"_s},
              {2, host, 2244, central, u"tarsk Z9 Central.CalcOEE"_s, u"20240301081441"_s, 2,
               u"OEE of 12 processes calculated"_s},
              {3, host, 2231, central, u"tarsk Z9 Monitor.OPCUA"_s, u"20240301081452"_s, 3,
               u"No answer from 10.0.0.22 for 30 seconds"_s},
              {4, host, 2231, central, u"tarsk Z9 Monitor.OPCUA"_s, u"20240301081455"_s, 4,
               u"08S01 Server has gone away"_s},
              {5, host, 2310, central, u"tarsk Z9 Console.SaveChanges"_s, u"20240301081501"_s, 2,
               u"Configuration was changed by user root"_s}});
}

static const Windows windows{
    window<console::frmMain>("console.frmMain",
                             [](console::frmMain &form) {
                                 auto *document = new frmDocument;
                                 form.frame().add(document, ui::MdiFrame::Fixed);
                             }),
    window<console::frmSplash>("console.frmSplash", [](console::frmSplash &) {}),
    window<frmAbout>("console.frmAbout", [](frmAbout &) {}),
    window<frmLogin>("frmLogin", [](frmLogin &form) { form.ShowStatus(u"Connecting to server..."_s); }),
    window<frmViewLog>("frmViewLog", &fillLog),
    document("frmDocument", 0),
    document("frmDocument.general", 1),
    document("frmDocument.notifications", 2),
    document("frmDocument.calculations", 3),
    document("frmDocument.monitor", 4),
    document("frmDocument.supervisor", 5),
    document("frmDocument.interfaces", 6),
    document("frmDocument.behavior", 7),
    document("frmDocument.reports", 8),
    document("frmDocument.company", 9),
    document("frmDocument.ai", 10),
    document("frmDocument.tools", 11),
};

// The windows of the console.
#include "console/document/ActivityPage.h"
#include "console/document/MonitorPage.h"
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "console/frmAbout.h"
#include "console/frmLogin.h"
#include "console/frmMain.h"
#include "console/frmSplash.h"
#include "console/frmTooltip.h"
#include "console/frmViewLog.h"
#include "console/server/VarnecDbWin.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;
using namespace console;

// Makes an entry that opens frmDocument and turns to one page. The page number is captured by
// value, since the function kept in the entry runs after this call has returned.
static WindowEntry document(const char *name, int page) {
    return window<frmDocument>(name, [page](frmDocument &form) { form.showPage(page); });
}

// Gives the activity page fixed rows, so the list looks the same whatever runs on the machine. The
// rows mix servers, ports and tasks; the port of OFFICE is the one without a connection, which
// leaves its user empty.
static void fillActivity(frmDocument &form) {
    const QString host = u"SRV01"_s, port = u"Port"_s, name = u"CENTRALMPORT"_s, version = u"202407 684"_s;
    const QString today = u"20240301081500"_s;
    auto &activity = form.part<ActivityPage>();
    activity.showProcesses(
        {{u"Srv"_s, u"CENTRAL"_s, {}, host, 2210, u"CENTRAL"_s, 1001, u"1"_s, {}, 0, u"Running"_s, today},
         {port, name, u"11002"_s, host, 2210, u"TERM1"_s, 11002, u"1"_s, u"ERICCI"_s, 0, version, today},
         {port, name, u"11003"_s, host, 2210, u"TERM2"_s, 11003, u"1"_s, u"ANOVAK"_s, 0, version, today},
         {port, name, u"11004"_s, host, 2210, u"OFFICE"_s, 11004, u"0"_s, {}, 0, u"Not connected"_s, today},
         {u"Srv"_s, u"MONITOR"_s, {}, host, 2231, {}, 0, u"1"_s, {}, 0, u"12 signals"_s, today},
         {u"Task"_s, u"CALCOEE"_s, {}, host, 2244, {}, 0, u"1"_s, {}, 62.5, u"IM04"_s, today},
         {u"Task"_s, u"AUTOCALENDAR"_s, {}, host, 2260, {}, 0, u"1"_s, {}, 18, u"AS02"_s, today}});
    form.find<ui::ListView>(u"lstProcs"_s)->selectRecord(2);
    activity.showWorkload(12, {});
    activity.showWorkload(8, u"20240301081300"_s);
}

// The second text of the tooltip window. Each of the three head lines ends with a line break, so
// the table summary starts on a line of its own.
static QString copiesText() {
    // All 26 counts start as 128 and then the last one, index 25, becomes 2944, so one number is
    // wider than the rest. The list must keep at least 26 items for that index to exist.
    QStringList counts(26, u"128"_s);
    counts[25] = u"2944"_s;
    return u"Updated: 01/03/2024 08:15:00\r\nSince: 01/02/2024\r\nTo: Not updated.\r\n"_s +
           VarnecDbWin::BuildTableSummary(counts);
}

// Turns to the monitor page, then fills its list and its entries from one sample monitor.
static void fillMonitors(frmDocument &form) {
    form.showPage(settings::monitor);
    // Designated initialisers have to follow the order in which Moni declares its fields; a field
    // left out, such as Id, keeps its default.
    const Moni shots{.Host = u"SRV01"_s,
                     .Id_Devi = u"TERM1"_s,
                     .OpcServer = u"10.0.0.21"_s,
                     .Id_Vendor = Moni::OPCUA,
                     .URL = u"opc.tcp://10.0.0.21:4840"_s,
                     .Topic = u"IM01"_s,
                     .Item = u"ns=2;s=Shots"_s,
                     .SType = Moni::Counter,
                     .Desc = u"Shots"_s,
                     .Id_Mach = u"IM01"_s,
                     .MinSpeed = 20,
                     .Trace = 1,
                     .StoreDB = 1,
                     .Val = u"18240"_s,
                     .Upd = u"20240301081502"_s,
                     .User = u"reader"_s,
                     .Password = u"secret"_s};
    // Twelve copies of the sample, which the loop then makes different.
    QList<Moni> monitors(12, shots);
    for (int i = 0; i < monitors.size(); ++i) {
        // Ids count from 1 and PType from 0: the first copy gets Id 1 and PType 0, the last one Id
        // 12 and PType 11.
        monitors[i].Id = i + 1;
        monitors[i].PType = quint8(i);
        // Only the fourth copy, with Id 4, has Trace off, so the list holds both states.
        monitors[i].Trace = i != 3;
    }
    auto &page = form.part<MonitorPage>();
    // The places offered are the Id_Devi and Id_Mach of the sample, so its values are among the
    // choices when the entries are shown below.
    page.entries().offerPlaces({u"TERM1"_s}, {u"IM01"_s});
    page.show(monitors);
    form.find<ui::ListView>(u"lstTopics"_s)->selectRecord(0);
    // Shows the sample itself, not one of the numbered copies. It comes after the selection, so
    // these are the last values put into the entries.
    page.entries().show(shots, {});
}

// Adds five messages numbered 1 to 5 in order of time, from 08:14:34 to 08:15:01, with texts of
// different length and three different values in the seventh field.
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

// Each entry pairs a name with a function that brings the window into the state to be shown. A
// suffix after the dot tells apart several states of one class. The monitor page has its own
// function because it needs data; the other numbered pages are shown as they open.
static const Windows windows{
    window<console::frmMain>("console.frmMain",
                             [](console::frmMain &form) {
                                 // Made on the heap because the document has to live on after this
                                 // function returns, inside the frame it is added to.
                                 auto *document = new frmDocument;
                                 form.frame().add(document, ui::MdiFrame::Fixed);
                             }),
    window<console::frmSplash>("console.frmSplash", [](console::frmSplash &) {}),
    window<frmAbout>("console.frmAbout", [](frmAbout &) {}),
    window<frmLogin>("frmLogin", [](frmLogin &form) { form.ShowStatus(u"Connecting to server..."_s); }),
    window<frmViewLog>("frmViewLog", &fillLog),
    {u"frmTooltip"_s,
     [] {
         // Written out without window<>, because this form needs its two texts when it is
         // constructed. The entry therefore also has to load the form itself before it hands over
         // ownership.
         auto form = std::make_unique<frmTooltip>(u"TERM1"_s, copiesText());
         form->load();
         return form;
     }},
    window<frmDocument>("frmDocument", &fillActivity),
    document("frmDocument.general", 1),
    document("frmDocument.notifications", 2),
    document("frmDocument.calculations", 3),
    window<frmDocument>("frmDocument.monitor", &fillMonitors),
    document("frmDocument.supervisor", 5),
    document("frmDocument.interfaces", 6),
    document("frmDocument.behavior", 7),
    document("frmDocument.reports", 8),
    document("frmDocument.company", 9),
    document("frmDocument.ai", 10),
    document("frmDocument.tools", 11),
};

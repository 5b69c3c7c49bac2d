/*
 * Provides the materials form for two callers: the latest production record of a pump, and the
 * relations of the product itself. Both go through open, which adds a caller form to the request,
 * shows the form and sends it a Down key.
 */
#include "production/frmIO.h"
#include "data/record/Tspr.h"
#include "tools/windows/AllWindows.h"

#include <QKeyEvent>

using namespace Qt::StringLiterals;

// With its first row in the entries.
static void open(frmIO &form, const QString &callerName, Screens::MaterialsRequest request) {
    // Static so that the pointer in the request stays valid after this function. Both entries
    // share it, so the name is set on each call.
    static ui::Form caller;
    caller.setObjectName(callerName);
    request.returnTo = &caller;
    form.ShowIt(request);
    QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
    QCoreApplication::sendEvent(&form, &down);
}

// What went into the latest pump.
static void showProduction(frmIO &form) {
    const QList<Tspr> made = record::load<Tspr>(
        {.table = u"TSPR"_s, .where = u"Id_Prod='PUMP150'"_s, .orderBy = u"Created DESC"_s, .limit = 1});
    // Without a record, value(0) gives a default Tspr, and the form opens with that record's
    // default fields.
    const Tspr last = made.value(0);
    open(form, u"frmTimeProduct"_s,
         {.product = last.Id_Prod,
          .owner = last.Id,
          .orderId = last.PN,
          .machDate = last.MachDate,
          .edit = true});
}

static const Windows windows{
    window<frmIO>("frmIO", &showProduction),
    window<frmIO>(
        "frmIO.relations",
        [](frmIO &form) { open(form, u"frmConfProducts"_s, {.product = u"PUMP150"_s, .edit = true}); }),
};

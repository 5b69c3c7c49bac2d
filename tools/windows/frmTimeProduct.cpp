/*
 * Provides the production form for one machine, plain or with a record being edited.
 */
#include "production/frmTimeProduct.h"
#include "tools/windows/AllWindows.h"

#include <QKeyEvent>

using namespace Qt::StringLiterals;

// The newest record in the entries.
static void editLast(frmTimeProduct &form) {
    form.ShowIt({.machine = u"IM03"_s});
    // The key goes to the form before the button is pressed, because the edit needs a selected
    // record.
    QKeyEvent up(QEvent::KeyPress, Qt::Key_Up, Qt::NoModifier);
    QCoreApplication::sendEvent(&form, &up);
    emit form.find<TarskButton>(u"cmdEditProd"_s)->clicked();
}

static const Windows windows{
    window<frmTimeProduct>("frmTimeProduct",
                           [](frmTimeProduct &form) { form.ShowIt({.machine = u"IM03"_s}); }),
    window<frmTimeProduct>("frmTimeProduct.edit", &editLast),
};

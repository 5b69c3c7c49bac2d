/*
 * Provides the consumption form for one machine: as it opens, with cmdEditI pressed, and with an
 * entry being edited.
 */
#include "consumption/frmTimeCons.h"
#include "tools/windows/AllWindows.h"

#include <QKeyEvent>

using namespace Qt::StringLiterals;

// The newest entry is being changed.
static void editLast(frmTimeCons &form) {
    form.ShowIt({.machine = u"IM03"_s});
    // The Up key selects the entry before cmdEditC is pressed. sendEvent delivers it at once, so
    // the event can live on the stack.
    QKeyEvent up(QEvent::KeyPress, Qt::Key_Up, Qt::NoModifier);
    QCoreApplication::sendEvent(&form, &up);
    emit form.find<TarskButton>(u"cmdEditC"_s)->clicked();
}

static const Windows windows{
    window<frmTimeCons>("frmTimeCons", [](frmTimeCons &form) { form.ShowIt({.machine = u"IM03"_s}); }),
    window<frmTimeCons>("frmTimeCons.issue",
                        [](frmTimeCons &form) {
                            form.ShowIt({.machine = u"IM03"_s});
                            emit form.find<TarskButton>(u"cmdEditI"_s)->clicked();
                        }),
    window<frmTimeCons>("frmTimeCons.entry", &editLast),
};

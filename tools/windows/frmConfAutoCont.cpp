/*
 * Searches the tasks of all machines in frmConfAutoCont and chooses one, the second state with
 * cmdMore1 pressed as well.
 */
#include "inspections/frmConfAutoCont.h"
#include "app/frmEnterNumber.h"
#include "tools/windows/AllWindows.h"

#include <QTimer>

using namespace Qt::StringLiterals;

// The tasks of all machines, and one of them in the entries.
static void chooseTask(frmConfAutoCont &form) {
    form.ShowIt();
    // Plays the user at the keypad. The click on cmdSearch below has to run an event loop while
    // the keypad is open; only then can this timer answer it.
    QTimer person;
    person.callOnTimeout([&] {
        auto &keypad = the<frmEnterNumber>();
        if (!keypad.visible())
            return;
        // Stopped before the keypad is used, so it's answered just once.
        person.stop();
        auto *machines = keypad.find<ui::ListBox>(u"lstSelect"_s);
        for (int i = 0; i < machines->listCount(); ++i)
            machines->setSelected(i, true);
        emit keypad.find<TarskButton>(u"cmdEnter"_s)->clicked();
    });
    // An interval of 0 asks again at each turn of the event loop until the keypad is visible.
    person.start(0);
    emit form.find<TarskButton>(u"cmdSearch"_s)->clicked();
    auto *tasks = form.find<ui::FlexGrid>(u"mshAuto"_s);
    tasks->setRow(std::min(1, tasks->rows() - 1));
    emit tasks->clicked();
}

static const Windows windows{
    window<frmConfAutoCont>("frmConfAutoCont", &chooseTask),
    window<frmConfAutoCont>("frmConfAutoCont.more",
                            [](frmConfAutoCont &form) {
                                chooseTask(form);
                                emit form.find<TarskButton>(u"cmdMore1"_s)->clicked();
                            }),
};

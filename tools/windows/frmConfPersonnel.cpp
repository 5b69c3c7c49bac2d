/*
 * Opens frmConfPersonnel on each of its three pages with the same person, row 2, chosen first.
 */
#include "config/frmConfPersonnel.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

// On one of the three pages, with the list of the same number.
static void choosePerson(frmConfPersonnel &form, int page) {
    form.ShowIt();
    auto *persons = form.find<ui::ListGrid>(u"grdPersonnel"_s);
    persons->setRow(2);
    emit persons->clicked();
    // Presses both buttons once less than the page number: none for page 1, two for page 3.
    // Pressing them in pairs keeps the page and the list in step.
    for (int i = 1; i < page; ++i) {
        emit form.find<TarskButton>(u"cmdMore1"_s)->clicked();
        emit form.find<TarskButton>(u"cmdMoreLists"_s)->clicked();
    }
}

static const Windows windows{
    window<frmConfPersonnel>("frmConfPersonnel", [](frmConfPersonnel &form) { choosePerson(form, 1); }),
    window<frmConfPersonnel>("frmConfPersonnel.places",
                             [](frmConfPersonnel &form) { choosePerson(form, 2); }),
    window<frmConfPersonnel>("frmConfPersonnel.start", [](frmConfPersonnel &form) { choosePerson(form, 3); }),
};

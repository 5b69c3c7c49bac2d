/*
 * Brings frmAssignPers into four states: for a machine, by person, for planning and for the
 * responsibles of a task. Opening and pressing go through two helpers, which both end with
 * ScreenReader::finish(), so that the next step starts after it.
 */
#include "config/frmAssignPers.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static void open(frmAssignPers &form, const frmAssignPers::Opening &opening) {
    form.ShowIt(nullptr, opening);
    ScreenReader::finish();
}

// Sends the button's own signal, so the form's handler runs as it does for a user.
static void press(const frmAssignPers &form, const QString &button) {
    emit form.find<TarskButton>(button)->clicked();
    ScreenReader::finish();
}

static const Windows windows{
    window<frmAssignPers>("frmAssignPers",
                          [](frmAssignPers &form) {
                              open(form, {.machine = u"AS02"_s});
                              // The list index has to be set before cmdInsert is pressed, as the
                              // press itself doesn't say which person is meant.
                              form.find<CardBox>(u"lstPersonnel"_s)->setListIndex(2);
                              press(form, u"cmdInsert"_s);
                          }),
    window<frmAssignPers>("frmAssignPers.person",
                          [](frmAssignPers &form) {
                              open(form, {});
                              press(form, u"lblByPerson"_s);
                          }),
    window<frmAssignPers>("frmAssignPers.plan",
                          [](frmAssignPers &form) {
                              // A span of eight hours, from 06:00 to 14:00 of one day.
                              open(form, {.purpose = frmAssignPers::Opening::Planning,
                                          .from = u"20270102060000"_s,
                                          .to = u"20270102140000"_s});
                          }),
    window<frmAssignPers>("frmAssignPers.task",
                          [](frmAssignPers &form) {
                              open(form, {.purpose = frmAssignPers::Opening::Responsibles,
                                          .machine = u"IM01"_s,
                                          .tasks = {u"IM01-WEIGH"_s}});
                          }),
};

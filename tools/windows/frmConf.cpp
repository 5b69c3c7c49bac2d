/*
 * Shows the configuration menu for the current person and for two other sets of roles, and opens
 * some of the windows that belong to it. Where a grid row is chosen, the row is set first and the
 * click sent afterwards, so the form's handler finds the new row.
 */
#include "config/frmConf.h"
#include "config/frmConfOptions.h"
#include "config/frmConfTimeUsages.h"
#include "config/frmConfUnitsM.h"
#include "data/people/Pers.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

// What somebody with these roles gets.
static void showTo(frmConf &form, qint64 roles) {
    // The current person is shared by the whole program, so it is replaced only while ShowIt runs
    // and then put back. The roles are replaced, not added to: 0 leaves none at all.
    const Pers former = CurrentPerson();
    Pers person = former;
    person.Roles = roles;
    SetCurrentPerson(person);
    form.ShowIt(nullptr);
    SetCurrentPerson(former);
}

static void chooseBreak(frmConfTimeUsages &form) {
    form.ShowIt();
    auto *states = form.find<ui::FlexGrid>(u"mshTimeUsages"_s);
    // Takes row 11, or the last one of a shorter grid: with 8 rows that is row 7.
    states->setRow(std::min(11, states->rows() - 1));
    emit states->clicked();
}

static const Windows windows{
    window<frmConf>("frmConf", [](frmConf &form) { form.ShowIt(nullptr); }),
    window<frmConf>("frmConf.consumption",
                    [](frmConf &form) { showTo(form, qint64(1) << Pers::ConfiguresConsumption); }),
    window<frmConf>("frmConf.operator", [](frmConf &form) { showTo(form, 0); }),
    window<frmConfOptions>("frmConfOptions", [](frmConfOptions &form) { form.ShowIt(nullptr); }),
    window<frmConfTimeUsages>("frmConfTimeUsages", &chooseBreak),
    window<frmConfTimeUsages>("frmConfTimeUsages.more",
                              [](frmConfTimeUsages &form) {
                                  // The state has to be chosen before cmdMore shows more of it.
                                  chooseBreak(form);
                                  emit form.find<TarskButton>(u"cmdMore"_s)->clicked();
                              }),
    window<frmConfUnitsM>("frmConfUnitsM",
                          [](frmConfUnitsM &form) {
                              form.ShowIt();
                              auto *units = form.find<ui::ListGrid>(u"grdUnits"_s);
                              units->setRow(1);
                              emit units->clicked();
                          }),
};

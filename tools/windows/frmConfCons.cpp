/*
 * Opens the windows for consumption, its assignment, issues and types, and for currencies. ShowIt
 * comes first in each entry; chooseIn then picks a record in the window's grid, so that the form's
 * click handler runs for it.
 */
#include "consumption/frmConfCons.h"
#include "consumption/frmConfConsAssign.h"
#include "consumption/frmConfConsIssues.h"
#include "consumption/frmConfConsTypes.h"
#include "consumption/frmConfCurrency.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

// One of its records is chosen.
template <typename Form>
static void chooseIn(const Form &form, const QString &list, int row) {
    // Looks for the common base class, so one helper serves grids of different types. The word
    // template is needed because the type of the form is a template parameter.
    auto *records = form.template find<ui::GridBase>(list);
    // Keeps the row inside the grid: row 3 of a grid with 2 rows becomes row 1.
    records->setRow(std::min(row, records->rows() - 1));
    emit records->clicked();
}

static const Windows windows{
    window<frmConfCons>("frmConfCons",
                        [](frmConfCons &form) {
                            // The same window serves machines and products; the owner's kind tells
                            // how the code after it is to be read.
                            form.ShowIt(nullptr, {ConsumptionOwner::Machine, u"IM03"_s});
                            chooseIn(form, u"grdCons"_s, 0);
                        }),
    window<frmConfCons>("frmConfCons.product",
                        [](frmConfCons &form) {
                            // No record is chosen here, so the window stays as ShowIt leaves it.
                            form.ShowIt(nullptr, {ConsumptionOwner::Product, u"HOUS150"_s});
                        }),
    window<frmConfConsAssign>("frmConfConsAssign",
                              [](frmConfConsAssign &form) {
                                  form.ShowIt(nullptr, {ConsumptionOwner::Machine, u"IM03"_s});
                                  chooseIn(form, u"grdConsTarget"_s, 0);
                              }),
    window<frmConfConsIssues>("frmConfConsIssues",
                              [](frmConfConsIssues &form) {
                                  form.ShowIt();
                                  // Row 3, or the last row if there are fewer than four.
                                  chooseIn(form, u"mshConsIssues"_s, 3);
                              }),
    window<frmConfConsTypes>("frmConfConsTypes",
                             [](frmConfConsTypes &form) {
                                 form.ShowIt();
                                 chooseIn(form, u"grdConsTypes"_s, 0);
                             }),
    window<frmConfCurrency>("frmConfCurrency",
                            [](frmConfCurrency &form) {
                                form.ShowIt();
                                chooseIn(form, u"grdCurrency"_s, 0);
                            }),
};

/*
 * Opens the SPC windows: the program of a product, its limits, the data sources and the issues.
 * Those with a grid get a row chosen after ShowIt; the limits come from a measure made up here.
 */
#include "config/frmConfSPC.h"
#include "config/frmConfSPCDataSource.h"
#include "config/frmConfSPCIssues.h"
#include "config/frmConfSPCLimits.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

// Chooses the row it is given, not always the first. The row must exist, as it goes to the grid
// unchanged.
static void chooseFirst(const ui::Form &form, const QString &name, int row) {
    auto *grid = form.find<ui::GridBase>(name);
    grid->setRow(row);
    emit grid->clicked();
}

static const Windows windows{
    window<frmConfSPC>("frmConfSPC",
                       [](frmConfSPC &form) {
                           form.ShowIt();
                           form.find<ui::TextBox>(u"txtProductId"_s)->setText(u"HOUS150"_s);
                           // Setting the text from code doesn't move the focus, so the handler for
                           // leaving the box is called directly. It has to run before a row of the
                           // program is chosen.
                           form.txtProductId_LostFocus();
                           chooseFirst(form, u"mshProgram"_s, 1);
                       }),
    window<frmConfSPCLimits>("frmConfSPCLimits",
                             [](frmConfSPCLimits &form) {
                                 Meas measure;
                                 // Three pairs of limits lie evenly around 24: 0.06 to either side
                                 // here, then 0.04, then 0.1, so no two lines fall together.
                                 measure.UL = 24.06F;
                                 measure.LL = 23.94F;
                                 measure.UCL = 24.04F;
                                 measure.LCL = 23.96F;
                                 measure.UAL = 24.1F;
                                 measure.LAL = 23.9F;
                                 // The accepted limits go to a function that drops them, as there
                                 // is no window to take them.
                                 form.ShowIt(nullptr, u"D1-Bore diameter"_s, measure, [](const Meas &) {});
                             }),
    window<frmConfSPCDataSource>("frmConfSPCDataSource",
                                 [](frmConfSPCDataSource &form) {
                                     form.ShowIt();
                                     chooseFirst(form, u"grdSource"_s, 0);
                                 }),
    window<frmConfSPCIssues>("frmConfSPCIssues",
                             [](frmConfSPCIssues &form) {
                                 form.ShowIt();
                                 chooseFirst(form, u"mshSPCIssues"_s, 1);
                             }),
};

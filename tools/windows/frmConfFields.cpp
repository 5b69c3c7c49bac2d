/*
 * Opens frmConfFields for one product and for two tasks at once, and frmConfFiFi for ProF. Only
 * the product's state has a field chosen.
 */
#include "config/frmConfFields.h"
#include "config/frmConfFiFi.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static const Windows windows{
    window<frmConfFields>("frmConfFields",
                          [](frmConfFields &form) {
                              form.ShowIt(nullptr, frmConfFields::Product, {u"HOUS100"_s});
                              auto *fields = form.find<ui::FlexGrid>(u"mshFields"_s);
                              // Row 2, or the last one of a shorter grid, set before the click
                              // that makes the form read it.
                              fields->setRow(std::min(2, fields->rows() - 1));
                              emit fields->clicked();
                          }),
    window<frmConfFields>("frmConfFields.tasks",
                          [](frmConfFields &form) {
                              form.ShowIt(nullptr, frmConfFields::Tasks, {u"M01-1"_s, u"M01-2"_s});
                          }),
    window<frmConfFiFi>("frmConfFiFi", [](frmConfFiFi &form) { form.ShowIt(nullptr, u"ProF"_s); }),
};

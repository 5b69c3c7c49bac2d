/*
 * Opens frmConfRoutes with a description typed in, and enters the steps of a new order in
 * frmConfRouteSteps.
 */
#include "config/frmConfRoutes.h"
#include "config/frmConfRouteSteps.h"
#include "tools/windows/AllWindows.h"

using namespace Qt::StringLiterals;

static void type(const ui::Form &form, const QString &box, const QString &text) {
    form.find<ui::TextBox>(box)->setText(text);
}

static void enterSteps(frmConfRouteSteps &form) {
    form.ShowIt({.order = u"new"_s});
    // Pairs of step and share in percent. Step 2 comes twice, divided 60 to 40 between two
    // entries, and adds up to 100 like the others.
    const QList<std::pair<int, int>> shares{{1, 100}, {2, 60}, {2, 40}, {3, 100}};
    for (const auto &[step, share] : shares) {
        type(form, u"txtStep"_s, QString::number(step));
        type(form, u"txtWorkload"_s, QString::number(share));
        type(form, u"txtCycleT"_s, u"12.5"_s);
        auto *machines = form.find<ui::ComboBox>(u"cmbMach"_s);
        // The step also serves as the index of the machine, limited to the last one in the list.
        machines->setListIndex(std::min(step, machines->listCount() - 1));
        // Inserts only past index 0: a list with a single item gives min(1, 0) = 0 and nothing is
        // inserted.
        if (machines->listIndex() > 0)
            emit form.find<TarskButton>(u"cmdInsert"_s)->clicked();
    }
}

static const Windows windows{
    window<frmConfRoutes>("frmConfRoutes",
                          [](frmConfRoutes &form) {
                              form.ShowIt();
                              type(form, u"txtDescription"_s, u"Moulding and assembly"_s);
                          }),
    window<frmConfRouteSteps>("frmConfRouteSteps", &enterSteps),
};

#include "config/frmConfUnitsM.h"
#include "core/ui/gridBars.h"

using namespace Qt::StringLiterals;

frmConfUnitsM::frmConfUnitsM()
    : ConfigurationOf(
          u"frmConfUnitsM"_s,
          {.record = "AUnit", .columns = {"grtUnits", {{"0NL", &Units::Order}, {"30AL", &Units::Id}}}}) {
    using namespace layout;
    buildFrame({
        .title = u"UnitMeas"_s,
        .helpPage = u"confunitsmeas.html"_s,
        .records = records("grtUnits", "grdUnits"),
        .entries = {field(label(lblDesc, "lblDesc").key(u"lblCod"_s), text(txtId, "txtId")).width(320)},
        .hasOrder = true,
    });
    m_entries.text(txtId, &Units::Id, "lblCod", {.mandatory = true, .isId = true});
}

QString frmConfUnitsM::usersOf(const Units &unit) const {
    return usersOf::unit(unit.Id);
}

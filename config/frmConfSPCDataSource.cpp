/*
 * Gives the base window what is particular to sources of measured values: grid columns, an order
 * by description, entries bound to the fields, and the checks before storing. The unit is the one
 * field that is chosen from other records. readAll fills its list before it reads the sources, and
 * newRecord and mayStore both work with that list.
 */
#include "config/frmConfSPCDataSource.h"

using namespace Qt::StringLiterals;

frmConfSPCDataSource::frmConfSPCDataSource()
    : ConfigurationOf(
          u"frmConfSPCDataSource"_s,
          {.record = "ESPCDataSource",
           .columns =
               {"grtSource",
                {{"5AL", &Sour::Id}, {"20AL", &Sour::Desc}, {"5AL", &Sour::Id_Unit}, {"10NR", &Sour::Res}}},
           .isBefore = [](const Sour &a, const Sour &b) { return a.Desc < b.Desc; }}) {
    using namespace layout;
    buildFrame({
        .title = u"MeasDisp"_s,
        .records = records("grtSource", "grdSource"),
        .entries = {row({field(label(lblCod, "lblCod"), text(txtId, "txtId")).width(208),
                         field(label(lblDesc, "lblDesc"), text(txtDescription, "txtDescription"))}),
                    row({field(label(lblUnits, "lblUnits"), combo(cmbUnit, "cmbUnit")).width(208),
                         field(label(lblResolutions, "lblResolutions"), text(txtResolution, "txtResolution"))
                             .width(208),
                         space()})},
    });
    m_entries.text(txtId, &Sour::Id, "lblName", {.mandatory = true, .isId = true})
        .text(txtDescription, &Sour::Desc, "lblDescKeyb", freeText)
        .item(cmbUnit, &Sour::Id_Unit)
        .number(txtResolution, &Sour::Res, "lblResolutions", {.mandatory = true});
}

QList<Sour> frmConfSPCDataSource::readAll() {
    {
        // The inner block ends the filling state before the sources are read.
        const ScopedValue filling(m_isFilling, true);
        cmbUnit->clear();
        cmbUnit->addItems(columnTexts({.table = u"Unit"_s, .fields = u"Id"_s, .orderBy = u"z9unit.Order"_s}));
    }
    // Without an answer for the units the sources are not asked for, and the grid gets none.
    return wasAnswered() ? ConfigurationOf::readAll() : QList<Sour>();
}

// The only unit needs no choice.
Sour frmConfSPCDataSource::newRecord() const {
    Sour source;
    // With no unit or with several, the choice is left to the person.
    if (cmbUnit->listCount() == 1)
        source.Id_Unit = cmbUnit->list(0);
    return source;
}

bool frmConfSPCDataSource::mayStore(Sour &typed, const Sour *) const {
    takeInCapitals(typed);
    // The unit's entry is bound without being mandatory, so a missing choice is caught here, after
    // the characters of the description.
    return checkCharacters(txtDescription, u"CodOrDescrition"_s) &&
           (cmbUnit->listIndex() >= 0 || refuseMissing(cmbUnit));
}

QString frmConfSPCDataSource::usersOf(const Sour &source) const {
    return usersOf::measureSource(source.Id);
}

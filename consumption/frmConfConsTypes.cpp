/*
 * Edits the consumption types with their unit, equivalent, currency and three check marks. readAll
 * fills the lists of units and currencies before it loads the types, and gives no types if a list
 * couldn't be read. The constructor binds each control to a field of the record, and mayStore adds
 * the checks that these bindings don't make.
 */
#include "consumption/frmConfConsTypes.h"
#include "core/ui/gridBars.h"
#include "data/consumption/Currency.h"
#include "data/record/Units.h"

using namespace Qt::StringLiterals;

frmConfConsTypes::frmConfConsTypes()
    : ConfigurationOf(u"frmConfConsTypes"_s,
                      {.record = "EconsType",
                       .columns = {"grtConsTypes",
                                   {{"8AL", &ConsType::Id},
                                    {"20AL", &ConsType::Desc},
                                    {"5NR", &ConsType::Equiv},
                                    {"8AL", &ConsType::Id_Unit},
                                    {"3AL", &ConsType::Cost, &asTick},
                                    {"8AL", &ConsType::Id_Curr},
                                    {"3AL", &ConsType::Auto, &asTick},
                                    {"3AL", &ConsType::Incentive, &asTick}}},
                       .isBefore = [](const ConsType &a, const ConsType &b) { return a.Id < b.Id; }}) {
    using namespace layout;
    // Has to come before the bindings below, which need the controls that the layout sets up.
    buildFrame({
        .title = u"ConsConfTypes"_s,
        .records = records("grtConsTypes", "grdConsTypes"),
        .entries = {row({
                        field(label(lblCod, "lblCod"), text(txtId, "txtId")).width(208),
                        field(label(lblDesc, "lblDesc"), text(txtDescription, "txtDescription")),
                    }),
                    row({
                        field(label(lblUnit, "lblUnit").key(u"lblUnits"_s), combo(cmbUnit, "cmbUnit")),
                        field(label(lblEquivalents, "lblEquivalents").key(u"EquivalentQ"_s),
                              text(txtEquivalents, "txtEquivalents")),
                        field(label(lblCurrency, "lblCurrency").key(u"CurrencyUnit"_s),
                              combo(cmbCurrency, "cmbCurrency")),
                    }),
                    row({
                        unlabelled(check(chkAuto, "chkAuto")),
                        unlabelled(check(chkIncentive, "chkIncentive")),
                        unlabelled(check(chkCost, "chkCost")),
                    })},
    });
    constexpr double largest = 999'999;
    // An equivalent from 0 to 999,999 is accepted, both ends included.
    m_entries.text(txtId, &ConsType::Id, "ConsumptionCode", {.mandatory = true, .isId = true})
        .text(txtDescription, &ConsType::Desc, "lblDescKeyb", freeText)
        .number(txtEquivalents, &ConsType::Equiv, "EquivalentQ",
                {.mandatory = true, .min = 0, .max = largest})
        .item(cmbUnit, &ConsType::Id_Unit)
        .item(cmbCurrency, &ConsType::Id_Curr)
        .check(chkAuto, &ConsType::Auto)
        .check(chkIncentive, &ConsType::Incentive)
        .check(chkCost, &ConsType::Cost);
}

QList<ConsType> frmConfConsTypes::readAll() {
    const ScopedValue filling(m_isFilling, true);
    // Created ahead of the queries, so that areAll can speak for both lists.
    const Answers answers;
    cmbUnit->clear();
    cmbUnit->addItems(columnTexts({.table = u"Unit"_s, .fields = u"Id"_s, .orderBy = u"z9unit.Order"_s}));
    cmbCurrency->clear();
    // The empty first item lets a type go without a currency. The unit has no such item, and
    // mayStore insists on one.
    cmbCurrency->addItem({});
    cmbCurrency->addItems(columnTexts({.table = u"Curr"_s, .fields = u"Id"_s, .orderBy = u"z9curr.Order"_s}));
    // With an incomplete list, a type's unit or currency might have no item to select, so no types
    // are loaded at all.
    return answers.areAll() ? ConfigurationOf::readAll() : QList<ConsType>();
}

// A new type starts with an equivalent of 1; the other fields keep their defaults.
ConsType frmConfConsTypes::newRecord() const {
    return {.Equiv = 1};
}

bool frmConfConsTypes::mayStore(ConsType &typed, const ConsType *) const {
    takeInCapitals(typed);
    // The description is checked first, and a refusal there skips the unit, so the user is told of
    // one problem at a time.
    return checkCharacters(txtDescription, u"lblDescKeyb"_s) &&
           (!typed.Id_Unit.isEmpty() || refuseMissing(cmbUnit));
}

QString frmConfConsTypes::usersOf(const ConsType &type) const {
    return usersOf::consumptionType(type.Id);
}

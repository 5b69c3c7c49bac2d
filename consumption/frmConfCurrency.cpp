/*
 * Edits the currencies and their equivalents, in an order that the user sets. The base currency
 * isn't marked by a field of its own: it is the one whose equivalent is 1. base finds it,
 * rowsShown puts its name beside the entries, and accept refuses to finish while there is none.
 */
#include "consumption/frmConfCurrency.h"
#include "core/ui/gridBars.h"

using namespace Qt::StringLiterals;

frmConfCurrency::frmConfCurrency()
    : ConfigurationOf(u"frmConfCurrency"_s, {.record = "Acurrency",
                                             .columns = {"grtCurrency",
                                                         {{"0NL", &CurrencyRow::Order},
                                                          {"30AL", &CurrencyRow::Id},
                                                          {"10NR", &CurrencyRow::Equiv}}}}) {
    using namespace layout;
    buildFrame({
        .title = u"ConfCurrencyTypes"_s,
        .helpPage = u"confcurrencies.html"_s,
        .records = records("grtCurrency", "grdCurrency"),
        .entries = {row({
            field(label(lblDesc, "lblDesc").key(u"CurrencyUnit"_s), text(txtId, "txtId")).width(208),
            field(label(lblEquiv, "lblEquiv"), text(txtEquiv, "txtEquiv")).width(208),
            column({space(), label(lblEuro, "lblEuro", 44).key({}).letters(12)}),
        })},
        .hasOrder = true,
    });
    constexpr double least = 1e-6; // with 0 everything would be free
    constexpr double most = 1e6;
    m_entries.text(txtId, &CurrencyRow::Id, "lblDescKeyb", {.mandatory = true, .isId = true})
        .number(txtEquiv, &CurrencyRow::Equiv, "lblEquiv", {.mandatory = true, .min = least, .max = most});
}

bool frmConfCurrency::mayStore(CurrencyRow &typed, const CurrencyRow *) const {
    takeInCapitals(typed);
    return true;
}

QString frmConfCurrency::usersOf(const CurrencyRow &currency) const {
    return usersOf::currency(currency.Id);
}

QString frmConfCurrency::base() const {
    // An exact comparison works, as a float holds 1 without rounding; 0.999 is no base. If several
    // currencies have 1, the first in the list's order counts.
    const auto found = std::ranges::find(list(), 1.F, &CurrencyRow::Equiv);
    return found == list().end() ? QString() : found->Id;
}

void frmConfCurrency::rowsShown() {
    // Renewed with the rows, because an edit or removal can change the base. Without one the
    // caption is empty.
    lblEuro->setCaption(base());
}

void frmConfCurrency::accept() {
    // Only the message appears then, and the base class's accept isn't called.
    if (base().isEmpty())
        VarnekLan::ShowMessage(u"Equiv"_s);
    else
        ConfigurationOf::accept();
}

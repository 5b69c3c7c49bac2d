/*
 * Edits the routes of products and leads on to the steps of the chosen one. The base class carries
 * the list, the entries and the saving; the code here adds the product lookup. Its answer stays in
 * m_productType, where mayStore reads it instead of asking again, so the lookup must have run for
 * the text now in the entry. Leaving the entry, a taken entry and the picker all end in that one
 * lookup.
 */
#include "config/frmConfRoutes.h"
#include "app/frmSelect.h"
#include "app/productEntries.h"
#include "config/frmConfRouteSteps.h"

using namespace Qt::StringLiterals;

frmConfRoutes::frmConfRoutes()
    : ConfigurationOf(
          u"frmConfRoutes"_s,
          {.record = "Routes",
           .columns = {"grtRoutes", {{"0AL", &rout::Id}, {"20AL", &rout::Desc}, {"20AL", &rout::Id_Prod}}},
           .isBefore = [](const rout &a, const rout &b) { return a.Desc < b.Desc; }}) {
    using namespace layout;
    const Item product = row({
        text(txtId_Prod, "txtId_Prod", 160),
        label(lblProduct, "lblProduct", stretch).height(44).key({}),
    });
    buildFrame({
        .title = u"Routes"_s,
        .helpPage = u"confroutes.html"_s,
        .records = records("grtRoutes", "grdRoutes"),
        .entries = {field(label(lblDesc, "lblDesc"), text(txtDescription, "txtDescription")),
                    field(label(lblProd, "lblProd"), product)},
        .others = {more(cmdRoute, "cmdRoute", IC_Routes, 144).key(u"TheRoutes"_s)},
    });
    m_entries.text(txtDescription, &rout::Desc, "lblDescKeyb", freeText)
        .text(txtId_Prod, &rout::Id_Prod, "ProductCode", {.operation = ProductOfRoute});
    connect(txtId_Prod, &ui::Widget::lostFocus, this, &frmConfRoutes::txtId_Prod_LostFocus);
    connect(lblProduct, &ui::Widget::clicked, this, &frmConfRoutes::pickProduct);
    connect(cmdRoute, &TarskButton::clicked, this, &frmConfRoutes::showSteps);
}

void frmConfRoutes::entriesShown() {
    // Dropping the former answer makes the lookup run for the record now shown, even if its
    // product is the same.
    m_productType.reset();
    txtId_Prod_LostFocus();
    cmdRoute->setEnabled(chosen() != nullptr);
}

// --- The product

void frmConfRoutes::entryTaken(int operation, const QString &) {
    if (operation == ProductOfRoute)
        txtId_Prod_LostFocus();
}

void frmConfRoutes::txtId_Prod_LostFocus() {
    // A lookup without an answer leaves m_productType empty, so the same text is tried again next
    // time.
    if (m_productType && txtId_Prod->text() == m_product)
        return;
    m_productType = modMain::ValidateProductInput({txtId_Prod, lblProduct}, {});
    m_product = txtId_Prod->text();
}

void frmConfRoutes::pickProduct() {
    const ui::WaitCursor wait(this);
    the<frmSelect>().ChoicesBuildProd({.window = this,
                                       .take =
                                           [this](const QString &product, int) {
                                               txtId_Prod->setText(product);
                                               txtId_Prod_LostFocus();
                                           }},
                                      {.text = txtId_Prod->text(), .showAll = true});
}

bool frmConfRoutes::mayStore(rout &, const rout *) const {
    if (!checkCharacters(txtDescription, u"lblDescKeyb"_s))
        return false;
    // No answer is not the same as no product: nothing can be told about the text, so it is not
    // refused as missing.
    if (!m_productType)
        return refuse(txtId_Prod, u"DatabaseAway"_s);
    return *m_productType != modMain::NoProduct || refuseMissing(txtId_Prod);
}

// --- Saving, and the steps

bool frmConfRoutes::remove(const rout &gone, QString *reason) {
    QList<rout::Row> none;
    return rout::Update({gone.Id}, none, reason); // with its steps
}

// A new route must be there before it gets steps.
void frmConfRoutes::showSteps() {
    if (!chosen())
        return;
    // Taken before save(), so the call below does not depend on what chosen() gives afterwards. If
    // save() fails, the steps stay closed.
    const QString route = chosen()->Id;
    if (isStored(*chosen()) || save())
        the<frmConfRouteSteps>().ShowIt({.route = route, .returnTo = this});
}

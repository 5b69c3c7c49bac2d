/*
 * Edits which products run on one chosen machine, with an equivalence, a weight and target figures
 * for each relation. Choosing a machine in selectMachine() sets m_machine and m_beginning, from
 * which readAll() builds the key to load. Leaving the product entry looks the product up and keeps
 * the answer in m_product and m_productType. mayStore() relies on that answer, so the lookup has
 * to be up to date before a record is inserted or modified. The target figures live in m_targets,
 * outside the bound entries, and are shown, compared and stored by separate steps.
 */
#include "config/frmConfMaPr.h"
#include "app/frmSelect.h"
#include "app/productEntries.h"
#include "core/common/capitals.h"
#include "core/db/keyRange.h"
#include "core/ui/gridBars.h"
#include "data/machine/Mach.h"
#include "data/order/Prod.h"
#include "data/order/productTypes.h"
#include "data/people/Pers.h"
#include "data/recordsById.h"

using namespace Qt::StringLiterals;

namespace {

using Product = ProductOnMachine;

// Gives the first character of the type's text, so types whose texts begin alike look the same in
// the list.
QString typeLetter(const Product &product) {
    return modMain::GetProdTypeText(product.type).left(1);
}

} // namespace

frmConfMaPr::frmConfMaPr()
    : ConfigurationOf(
          u"frmConfMaPr"_s,
          {.record = "Product",
           .columns =
               {"grtProducts",
                {{"15AL", &Product::Id_Prod}, {"25AL", &Product::description}, {"2AL", &typeLetter},
                 {"0NR", &Targets::Y0},       {"0NR", &Targets::G0},           {"0NR", &Targets::y1},
                 {"0NR", &Targets::G1},       {"0NR", &Targets::y2},           {"0NR", &Targets::G2},
                 {"0NR", &Targets::Y3},       {"0NR", &Targets::G3},           {"4NR", &Targets::Y4},
                 {"4NR", &Targets::G4},       {"4NR", &Targets::Y5},           {"4NR", &Targets::G5},
                 {"4NR", &Targets::Y6},       {"4NR", &Targets::G6},           {"0NR", &Targets::Y7},
                 {"0NR", &Targets::G7},       {"5NR", &Mapr::Equiv},           {"5NR", &Mapr::Weight}}},
           .isBefore = [](const Product &a, const Product &b) { return a.Id_Prod < b.Id_Prod; }}) {
    // Must come first: it creates the controls, and the pointers used below are null until then.
    describe();
    txtProductId->setMaxLength(25);
    txtEquiv->setMaxLength(6);
    txtWeight->setMaxLength(9);
    // Both factors share this range, but mayStore() also refuses an equivalence of 0, so only the
    // weight may be 0.
    constexpr EntryRule factor{.mandatory = true, .min = 0, .max = 999999};
    m_entries
        .text(txtProductId, &Product::Id_Prod, "ProductCode",
              {.mandatory = true, .operation = ProductOfMachine})
        .number(txtEquiv, &Mapr::Equiv, "EquivalentQ", factor)
        .number(txtWeight, &Mapr::Weight, "lblWeight", factor);
    // The targets are not part of m_entries, so they need their own connection to update the next
    // step.
    m_targets.connectTo(this, [this] { showNextStep(); });
    connect(cmbMachine, &ui::Widget::clicked, this, &frmConfMaPr::selectMachine);
    connect(txtProductId, &ui::Widget::lostFocus, this, &frmConfMaPr::txtProductId_LostFocus);
    connect(lblProduct, &ui::Widget::clicked, this, &frmConfMaPr::pickProduct);
}

void frmConfMaPr::describe() {
    using namespace layout;
    buildFrame({
        .title = u"MPRelations"_s,
        .helpPage = u"confrelpr.html"_s,
        .records = column({combo(cmbMachine, "cmbMachine").width(320), records("mshProducts")}),
        .entries = {row({field(label(lblProductId, "lblProductId").key(u"lblProduct"_s),
                               text(txtProductId, "txtProductId"))
                             .width(208),
                         unlabelled(label(lblProduct, "lblProduct").height(44).key({})),
                         field(label(lblEquiv, "lblEquiv"), text(txtEquiv, "txtEquiv")).width(120),
                         field(label(lblWeight, "lblWeight"),
                               row({text(txtWeight, "txtWeight"), label(lblUnit, "lblUnit", 28)}))
                             .width(152)}),
                    row({m_targets.figure(TargetBoxes::OEE), m_targets.figure(TargetBoxes::OperativeOEE),
                         m_targets.figure(TargetBoxes::OCE)})},
    });
}

// --- Opening, and the machine

void frmConfMaPr::ShowIt(ui::Form *returnTo) {
    {
        // selectMachine() returns at once while this flag is set. The inner block ends before the
        // window is shown, so later choices count again.
        const ScopedValue filling(m_isFilling, true);
        m_machines.clear();
        cmbMachine->clear();
        // Rows hold the id and the description, parted by a tab: "M1", tab, "Press" is listed as
        // "M1-Press". m_machines gets the bare id at the same index, which selectMachine() depends
        // on.
        for (const QString &row : Mach::LoadIdDesc(!CurrentPerson().HasRole(Pers::SuperAdministrator))) {
            m_machines << row.section(u'\t', 0, 0);
            cmbMachine->addItem(m_machines.last() + u'-' + row.section(u'\t', 1, 1));
        }
        cmbMachine->setListIndex(-1);
    }
    // With no machine, readAll() returns an empty list without asking the database.
    m_machine.clear();
    m_beginning.clear();
    ConfigurationWindow::ShowIt(returnTo);
    enableEntries();
}

// What somebody has typed for a new product narrows the list.
void frmConfMaPr::selectMachine() {
    // An index of -1 gives an empty id, which equals m_machine as long as nothing has been chosen.
    const QString machine = m_machines.value(cmbMachine->listIndex());
    if (m_isFilling || machine == m_machine)
        return;
    // Unless the answer is Yes, the list goes back to the former machine, or to -1 if there was
    // none. The flag keeps that step back from being taken as a new choice.
    if (hasChanges() && VarnekLan::ShowMessage(u"6"_s) != VarnekLan::Yes) {
        const ScopedValue filling(m_isFilling, true);
        cmbMachine->setListIndex(int(m_machines.indexOf(m_machine)));
        return;
    }
    const ui::WaitCursor wait(this);
    m_machine = machine;
    // Text counts as a beginning only while no listed row is shown; " ab" becomes "AB". It is
    // taken before the records are read and put back into the entry afterwards.
    m_beginning = m_shownRow < 0 ? inCapitals(txtProductId->text().trimmed()) : QString();
    if (!readRecords())
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    enableEntries();
    txtProductId->setText(m_beginning);
    showProduct();
}

// The product entry is left out on purpose of the rule: it can be typed in before a machine is
// chosen, to narrow the list.
void frmConfMaPr::enableEntries() {
    const bool hasMachine = !m_machine.isEmpty();
    for (ui::Widget *control :
         std::initializer_list<ui::Widget *>{lblProduct, txtEquiv, txtWeight, cmdInsert})
        control->setEnabled(hasMachine);
    for (ui::Widget *box : m_targets.boxes())
        box->setEnabled(hasMachine);
}

QList<Product> frmConfMaPr::readAll() {
    if (m_machine.isEmpty())
        return {};
    // Keys are the machine, a hyphen and the product. Machine M1 with beginning AB reads keys that
    // start with "M1-AB"; an empty beginning reads every product of M1.
    QList<Product> relations =
        record::load<Product>({.table = u"MaPr"_s, .where = keyBegins(m_machine + u'-' + m_beginning)});
    if (!wasAnswered())
        return {};
    QStringList ids;
    for (Product &relation : relations) {
        // Takes what follows the first hyphen, so "M1-AB-7" gives "AB-7". Product ids may contain
        // hyphens, but a machine id with one would be cut in the wrong place.
        relation.Id_Prod = relation.Id.section(u'-', 1);
        ids << relation.Id_Prod;
    }
    // The products are fetched together, not one by one for each relation.
    const auto products = record::loadByIds<Prod>(ids);
    for (Product &relation : relations) {
        // The result is looked up by the id in capitals. A product that was not found gives a
        // default Prod, and the relation stays in the list.
        const Prod product = products.value(relation.Id_Prod.toUpper());
        relation.description = product.DescByLang(program().person.Lang);
        relation.type = product.ProdType;
    }
    return relations;
}

// --- One product

Product frmConfMaPr::newRecord() const {
    Product product;
    // mayStore() refuses 0, so a new relation starts with a factor that can be stored.
    product.Equiv = 1;
    return product;
}

void frmConfMaPr::entriesShown() {
    // The bound entries do not cover the targets, so they are filled from the shown record here.
    m_targets.set(shown());
    m_targets.show();
    showProduct();
}

bool frmConfMaPr::isEdited() const {
    return ConfigurationOf::isEdited() || m_targets.differFrom(shown());
}

void frmConfMaPr::showProduct() {
    m_productType = modMain::ValidateProductInput({txtProductId, lblProduct}, {});
    // Read after the validation, so that it holds the text as that call left it.
    m_product = txtProductId->text();
}

void frmConfMaPr::txtProductId_LostFocus() {
    // The same text with an answer needs no second lookup, which would also overwrite factors
    // typed since. Without an answer the lookup is tried again.
    if (m_productType && txtProductId->text() == m_product)
        return;
    showProduct();
    Prod product;
    // Without an answer, or if the text is no product, the factors stay as they are.
    if (!modMain::isProduct(m_productType) || !record::loadById(m_product, product))
        return;
    txtEquiv->setText(VarnekUtiCommon::FieldToText(product.Equiv));
    txtWeight->setText(VarnekUtiCommon::FieldToText(product.Weight));
}

void frmConfMaPr::entryTaken(int operation, const QString &) {
    if (operation == ProductOfMachine)
        txtProductId_LostFocus();
}

void frmConfMaPr::pickProduct() {
    const ui::WaitCursor wait(this);
    the<frmSelect>().ChoicesBuildProd(
        {.window = this,
         .take =
             [this](const QString &product, int) {
                 txtProductId->setText(product);
                 // Setting the text does not leave the entry, so the lookup is started here.
                 txtProductId_LostFocus();
             }},
        {.machine = m_machine, .text = txtProductId->text(), .filter = true, .refresh = true});
}

bool frmConfMaPr::mayStore(Product &typed, const Product *) const {
    // No value means that the lookup got no answer, which is different from the answer that there
    // is no such product.
    if (!m_productType)
        return refuse(txtProductId, u"DatabaseAway"_s);
    if (*m_productType == modMain::NoProduct)
        return refuseMissing(txtProductId);
    if (typed.Equiv <= 0)
        return refuse(txtEquiv, u"EquivalentQ"_s,
                      VarnekLan::GetMessageText(u"NumberMustBeGreaterThan"_s, u"0"_s));
    // Copies just the Targets part of the record; the id, equivalence and weight that were typed
    // stay untouched.
    static_cast<Targets &>(typed) = m_targets.targets();
    // The counterpart of the split in readAll(): M1 and AB-7 become "M1-AB-7".
    typed.Id = m_machine + u'-' + typed.Id_Prod;
    typed.description = lblProduct->caption();
    typed.type = *m_productType;
    return true;
}

// The keyboard presses buttons without leaving the entry.
void frmConfMaPr::insertRecord() {
    // Otherwise mayStore() would use the type and caption of the product shown before.
    txtProductId_LostFocus();
    ConfigurationOf::insertRecord();
}

void frmConfMaPr::modifyRecord() {
    txtProductId_LostFocus();
    ConfigurationOf::modifyRecord();
}

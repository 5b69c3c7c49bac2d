#include "config/frmConfProducts.h"
#include "app/choices.h"
#include "app/recordLinks.h"
#include "core/ui/colors.h"
#include "core/ui/gridBars.h"
#include "data/order/productTypes.h"
#include "data/people/Pers.h"
#include "data/people/session.h"

using namespace Qt::StringLiterals;

namespace {

constexpr float secondsOfDay = 86400;
constexpr double highest = 999999;

QString described(const Prod &product) {
    return product.DescByLang(program().person.Lang);
}
// What says nothing stays empty in the list.
template <auto Member>
QString unless0(const Prod &product) {
    return product.*Member == 0 ? QString() : VarnekUtiCommon::FieldToText(product.*Member);
}
template <auto Member>
QString daysUnless0(const Prod &product) {
    return product.*Member == 0 ? QString() : VarnekUtiCommon::FieldToText(product.*Member / secondsOfDay);
}

} // namespace

frmConfProducts::frmConfProducts()
    : ConfigurationOf(
          u"frmConfProducts"_s,
          {.record = "EProduct",
           .columns = {
               "grtProducts3",
               {{"15AL", &Prod::Id},
                {"30AL", &described},
                {"8AL", [](const Product &product) { return modMain::GetProdTypeText(product.ProdType); },
                 [](const Product &product) {
                     return modCommon::PresentColor(modCommon::ProductStateColorRole(product.ProdType));
                 }},
                {"5NR", &Prod::Equiv},
                {"5NR", &unless0<&Prod::Weight>},
                {"2AL", &Prod::Group, &asTick},
                {"2AL", &Prod::InPct, &asTick},
                {"25AL", &Prod::Url},
                {"2AL", &Prod::InterIgn, &asTick},
                {"0NR", &Prod::Y0},
                {"0NR", &Prod::G0},
                {"0NR", &Prod::y1},
                {"0NR", &Prod::G1},
                {"0NR", &Prod::y2},
                {"0NR", &Prod::G2},
                {"0NR", &Prod::Y3},
                {"0NR", &Prod::G3},
                {"4NR", &unless0<&Prod::Y4>},
                {"4NR", &unless0<&Prod::G4>},
                {"4NR", &unless0<&Prod::Y5>},
                {"4NR", &unless0<&Prod::G5>},
                {"4NR", &unless0<&Prod::Y6>},
                {"4NR", &unless0<&Prod::G6>},
                {"0NR", &Prod::Y7},
                {"0NR", &Prod::G7},
                {"4NR", &daysUnless0<&Prod::Replacement>},
                {"4NR", &daysUnless0<&Prod::Expiration>},
                {"4NR", &unless0<&Prod::MinStock>},
                {"2AL", &Prod::Recurring, &asTick}}}}) {
    describe();
    bindEntries();
    connectEntries();
    connectLinks();
}

void frmConfProducts::describe() {
    using namespace layout;
    const auto icon = [](TarskButton *&made, const char *name, int icon, double width = 44) {
        return button(made, name, icon, width).key({}).tip(QString::fromLatin1(name));
    };
    const auto measured = [](Item entry, Item unit) {
        return row({entry.width(stretch), unit.width(52)}).spacing(4);
    };
    const auto days = [&](ui::TextBox *&made, const char *name, int index) {
        return measured(text(made, name), label(lblDays, index, "lblDays").key(u"days"_s));
    };
    const Item name = row({
        field(label(lblCod, "lblCod"), text(txtId, "txtId")).width(200),
        field(label(lblDesc, "lblDesc"),
              row({combo(cmbLang, "cmbLang", 76), text(txtDescription, "txtDescription"),
                   icon(cmdFilter, "cmdFilter", IC_Search)})),
        field(label(lblType, "lblType"), combo(cmbProdType, "cmbProdType")).width(160),
    });
    const Item links = row({
        field(label(lblURL, "lblURL"), row({text(txtURL, "txtURL"), icon(cmdSel, "cmdSel", IC_Search_Doc),
                                            icon(cmdURL, "cmdURL", IC_Link).disabled()})),
        field(label(lblEquivalente, "lblEquivalente"), text(txtEquivalents, "txtEquivalents")).width(120),
        field(label(lblWeight, "lblWeight"),
              row({text(txtWeight, "txtWeight").width(stretch), label(lblUnit, "lblUnit").width(28)})
                  .spacing(4))
            .width(128),
        m_targets.figure(TargetBoxes::OEE).width(128),
        m_targets.figure(TargetBoxes::OperativeOEE).width(152),
        m_targets.figure(TargetBoxes::OCE).width(128),
    });
    const Item measures = row({
        field(label(lblReplacement, "lblReplacement"), days(txtReplacement, "txtReplacement", 0)).width(172),
        field(label(lblExpiration, "lblExpiration"), days(txtExpiration, "txtExpiration", 1)).width(172),
        field(label(lblMinStock, "lblMinStock"), text(txtMinStock, "txtMinStock")),
        more(cmdIO, "cmdIO", IC_In_Out, 144),
    });
    const Item flags =
        row({unlabelled(check(chkGroup, "chkGroup")), unlabelled(check(chkInPct, "chkInPct")).width(88),
             unlabelled(check(chkInterIgn, "chkInterIgn")).width(140),
             unlabelled(check(chkRecurring, "chkRecurring")).width(164),
             icon(cmdCopy, "cmdCopy", IC_Copy, 56).height(stretch),
             icon(cmdPaste, "cmdPaste", IC_Paste, 56).height(stretch)});
    buildFrame({
        .title = u"cmdProducts"_s,
        .helpPage = u"confproducts.html"_s,
        .owner = {space(), icon(cmdQueryPageFirst, "cmdQueryPageFirst", IC_Move_First, 48),
                  icon(cmdQueryPagePrev, "cmdQueryPagePrev", IC_Move_Previous, 48),
                  text(txtQueryPageActual, "txtQueryPageActual", 72),
                  label(lblQueryPageTotal, "lblQueryPageTotal", 64).key({}),
                  icon(cmdQueryPageNext, "cmdQueryPageNext", IC_Move_Next, 48),
                  icon(cmdQueryPageLast, "cmdQueryPageLast", IC_Move_Last, 48), space(24)},
        .records = records("mshProducts"),
        .entries = {name, links, measures, flags},
        .others = {more(cmdFields, "cmdFields", IC_Table),
                   more(cmdConsTarget, "cmdConsTarget", IC_Objectives, stretch),
                   more(cmdConsTheoric, "cmdConsTheoric", IC_Consumption, stretch)},
    });
    // Who opens the window begins with the list.
    txtQueryPageActual->setFocusPolicy(Qt::ClickFocus);
    for (TarskButton *turning : {cmdQueryPageFirst, cmdQueryPagePrev, cmdQueryPageNext, cmdQueryPageLast})
        turning->setFocusPolicy(Qt::NoFocus);
    cdi1 = new ui::FileDialog(this);
    cdi1->setName(u"cdi1"_s);
}

void frmConfProducts::bindEntries() {
    const EntryRule amount{.mandatory = true, .min = 0, .max = highest};
    constexpr double smallest = 0.000001;
    txtId->setMaxLength(25);
    txtDescription->setMaxLength(341);
    txtURL->setMaxLength(1024);
    m_entries.text(txtId, &Prod::Id, "Code", {.mandatory = true, .isId = true})
        .choice(cmbProdType, &Prod::ProdType)
        .text(txtURL, &Prod::Url, "lblURL", {.type = VarnekUtiCommon::PairListValue})
        .number(txtEquivalents, &Prod::Equiv, "lblEquivalente",
                {.mandatory = true, .min = smallest, .max = highest})
        .number(txtWeight, &Prod::Weight, "lblWeight", amount)
        .number(txtMinStock, &Prod::MinStock, "lblMinStock", amount)
        .check(chkGroup, &Prod::Group)
        .check(chkInPct, &Prod::InPct)
        .check(chkInterIgn, &Prod::InterIgn)
        .check(chkRecurring, &Prod::Recurring);
    EntryRule days = amount;
    days.type = VarnekUtiCommon::NumberValue;
    for (const auto &[box, member, name] : {std::tuple{txtReplacement, &Prod::Replacement, "lblReplacement"},
                                            {txtExpiration, &Prod::Expiration, "lblExpiration"}})
        m_entries.text(
            box, name, days,
            [member](const Product &product) {
                return VarnekUtiCommon::FieldToText(product.*member / secondsOfDay);
            },
            [member](Product &product, const QString &typed) {
                product.*member = float(Regional::CSafeDbl(typed)) * secondsOfDay;
            });
}

void frmConfProducts::connectEntries() {
    connectDescription(txtDescription, cmbLang, m_descriptions);
    connect(cmbProdType, &ui::Widget::clicked, this, &frmConfProducts::colorType);
    connect(txtURL, &ui::TextBox::changed, this,
            [this] { cmdURL->setEnabled(txtURL->text().contains(u'=')); });
    m_targets.connectTo(this, [this] { showNextStep(); });

    const auto pressed = [this](TarskButton *button, auto action) {
        connect(button, &TarskButton::clicked, this, action);
    };
    pressed(cmdFilter, &frmConfProducts::Search);
    pressed(cmdQueryPageFirst, [this] { ShowPage(1); });
    pressed(cmdQueryPagePrev, [this] { ShowPage(m_page - 1); });
    pressed(cmdQueryPageNext, [this] { ShowPage(m_page + 1); });
    pressed(cmdQueryPageLast, [this] { ShowPage(m_pages); });
    modGUI_Uti::ConnectEntry(txtQueryPageActual, u"Page"_s,
                             {.operation = PageOfProducts, .type = VarnekUtiCommon::DigitsValue});
    connect(txtQueryPageActual, &ui::Widget::keyPressed, this, [this](int &code) {
        if (code != Qt::Key_Return && code != Qt::Key_Enter)
            return;
        code = 0;
        UpdateQueryPageUponTextField();
    });
    // Whoever only leaves the box is neither asked nor held there.
    connect(txtQueryPageActual, &ui::Widget::lostFocus, this, [this] {
        if (!hasChanges())
            ShowPage(txtQueryPageActual->text().trimmed().toInt());
        txtQueryPageActual->setText(QString::number(m_page));
    });
}

// --- Reading a page

QList<ConfiguredProduct> frmConfProducts::readAll() {
    fillChoices();
    const int rows = rowsOfPage();
    m_filter.language = program().person.Lang;
    ProdSet::Page page = ProdSet::LoadPage(m_filter, (m_page - 1) * rows, rows);
    m_pages = (page.total + rows - 1) / rows;
    if (m_page > std::max(m_pages, 1)) { // others have deleted some
        m_page = std::max(m_pages, 1);
        page = ProdSet::LoadPage(m_filter, (m_page - 1) * rows, rows);
    }
    txtQueryPageActual->setText(QString::number(m_page));
    lblQueryPageTotal->setCaption(u"/ "_s + QString::number(m_pages));
    for (TarskButton *back : {cmdQueryPageFirst, cmdQueryPagePrev})
        back->setEnabled(m_page > 1);
    for (TarskButton *on : {cmdQueryPageNext, cmdQueryPageLast})
        on->setEnabled(m_page < m_pages);

    QList<Product> products;
    for (const Prod &read : std::as_const(page.products)) {
        Product product;
        static_cast<Prod &>(product) = read;
        product.storedId = read.Id;
        products << product;
    }
    return products;
}

// An empty page would say that there are none.
void frmConfProducts::readPage() {
    if (!readRecords())
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
}

// Wholly visible ones, below the captions and above the bar.
int frmConfProducts::rowsOfPage() const {
    const int room = m_flex->height() - (scrHoriz->visible() ? 0 : int(scrHoriz->height()));
    return std::max(1, room / std::max(1, m_flex->rowHeight(0)) - 1);
}

void frmConfProducts::fillChoices() {
    const ScopedValue filling(m_isFilling, true);
    if (!visible()) // who turns the pages keeps the language chosen there
        modGUI_Uti::FillLanguageCombo(cmbLang);
    modMain::FillProdTypeCombo(cmbProdType);
    const Pers &person = CurrentPerson();
    cmdIO->setEnabled(person.HasRole(Pers::SeesInputs) || person.HasRole(Pers::SeesOutputs));
}

// The next time all are there again, from the first.
void frmConfProducts::leave() {
    m_page = 1;
    m_filter = {};
    ConfigurationOf::leave();
}

// What was changed on the page that is left is saved first.
void frmConfProducts::ShowPage(int page) {
    if (page < 1 || page > m_pages || page == m_page || !mayDropEntries() || (hasChanges() && !save()))
        return;
    const ui::WaitCursor wait(this);
    m_page = page;
    readPage();
}

void frmConfProducts::UpdateQueryPageUponTextField() {
    bool isNumber = false;
    const int page = txtQueryPageActual->text().trimmed().toInt(&isNumber);
    if (isNumber && page >= 1 && page <= m_pages)
        ShowPage(page);
    else if (modGUI_Uti::SafeSetFocus(txtQueryPageActual))
        VarnekUti::SelectAllText(txtQueryPageActual);
}

void frmConfProducts::entryTaken(int operation, const QString &) {
    if (operation == PageOfProducts)
        UpdateQueryPageUponTextField();
}

// What was typed beside that which is looked for.
bool frmConfProducts::mayDropOthers() const {
    Product sought = shownRecord();
    sought.Id = txtId->text();
    const bool isEdited =
        m_entries.differsFrom(sought) || (m_shownRow >= 0 && m_targets.differFrom(shownRecord()));
    return !isEdited || mayDropEntries();
}

// By code and description. Of a chosen product only what somebody has typed over counts, if anything.
void frmConfProducts::Search() {
    const Product shown = shownRecord();
    QString id = txtId->text().trimmed();
    QString description = txtDescription->text().trimmed();
    const bool isOtherId = id != shown.Id;
    const bool isOtherDescription = description != shown.DescByLang(cmbLang->text());
    if (m_shownRow >= 0 && isOtherId != isOtherDescription)
        (isOtherId ? description : id).clear();
    if (!mayDropOthers() || (hasChanges() && !save()))
        return;
    const ui::WaitCursor wait(this);
    m_filter.ids = id;
    m_filter.descriptions = description;
    m_page = 1;
    readPage();
    m_showsFilter = true;
    m_descriptions = shownRecord();
    {
        const ScopedValue filling(m_isFilling, true);
        txtId->setText(id);
        showDescription(txtDescription, cmbLang, m_descriptions);
    }
    showNextStep();
}

// --- One product

ConfiguredProduct frmConfProducts::newRecord() const {
    Product product;
    product.ProdType = modMain::NoProduct; // nothing is chosen
    product.Equiv = 1;
    return product;
}

ConfiguredProduct frmConfProducts::shownRecord() const {
    Product shown = m_shownRow < 0 ? newRecord() : list()[m_shownRow];
    if (m_shownRow < 0 && m_showsFilter) {
        shown.Id = m_filter.ids;
        shown.setDescription(cmbLang->text(), m_filter.descriptions);
    }
    return shown;
}

// A new product after a chosen one keeps what that one is measured by.
void frmConfProducts::entriesShown() {
    m_showsFilter = false;
    const Product shown = shownRecord();
    m_descriptions = shown;
    if (m_shownRow >= 0)
        m_targets.set(shown);
    showDescription(txtDescription, cmbLang, m_descriptions);
    m_targets.show();
    colorType();
    cmdURL->setEnabled(txtURL->text().contains(u'='));
}

bool frmConfProducts::isEdited() const {
    const Product shown = shownRecord();
    return m_entries.differsFrom(shown) || !record::isSame<Descriptions>(m_descriptions, shown) ||
           (m_shownRow >= 0 && m_targets.differFrom(shown));
}

void frmConfProducts::colorType() {
    const int type = cmbProdType->listIndex();
    cmbProdType->setBackColor(type < 0 ? cmbLang->backColor()
                                       : modCommon::PresentColor(modCommon::ProductStateColorRole(type)));
    if (type < 0)
        cmbProdType->setForeColor(cmbLang->foreColor());
    else
        modGUI_Uti::SetContrastForeColor(cmbProdType);
}

int frmConfProducts::placeOf(const Product &typed, int former) const {
    if (former >= 0 && typed.Id == typed.storedId)
        return former;
    const auto next =
        std::ranges::find_if(list(), [&](const Product &product) { return product.Id > typed.Id; });
    return int(next - list().begin());
}

// The entries of one input or output, and what fills and checks them.
#include "app/frmCalendar.h"
#include "app/frmSelect.h"
#include "app/periodEntries.h"
#include "app/productEntries.h"
#include "core/common/Regional.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "core/ui/typedValues.h"
#include "data/record/usedMaterials.h"
#include "data/recordChanges.h"
#include "platform/regional.h"
#include "production/CheckIn.h"
#include "production/frmIO.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// Ties the boxes to their labels, value types and limits. CheckEntry tests the same types again
// before anything is stored.
void frmIO::connectEntries() {
    using modGUI_Uti::ConnectEntry;
    constexpr double most = 999'999;
    ConnectEntry(txtTime, u"lblTime"_s, {.type = TimeWithSecondsValue});
    ConnectEntry(txtPN, u"ProductionOrder"_s, {.type = TextValue});
    ConnectEntry(txtProductId2, u"ProductCode"_s,
                 {.operation = ProductOfProduction, .type = TextValue, .replaceERPChars = true});
    ConnectEntry(txtQT, u"Qt"_s, {.type = NumberValue, .maxNumber = most});
    ConnectEntry(txtTarget, u"Target"_s, {.type = NumberValue, .maxNumber = most});
    ConnectEntry(txtRef, u"lblRef"_s, {.type = TextValue});
    txtProductId->setLocked(true);
    // These are the boxes whose texts m_entries remembers after loadRow and ClearEntry and follows
    // when the lists are read again. The order number and the locked product are not among them,
    // as they don't belong to a row.
    m_entries.boxes = {txtDate, txtTime, txtProductId2, txtQT, txtTarget, txtRef};
    connect(txtDate, &ui::Widget::clicked, this, [this] { modGUI_Uti::PickDateForControl(txtDate); });
    connect(txtDate, &ui::TextBox::changed, this, [this] { FieldFormat::OnChange(*txtDate, DateValue); });
    connect(txtTime, &ui::TextBox::changed, this,
            [this] { FieldFormat::OnChange(*txtTime, TimeWithSecondsValue); });
    connect(txtProductId2, &ui::TextBox::changed, this, [this] {
        enableInsert();
        modMain::FilterTextChars(*txtProductId2);
    });
    connect(txtProductId2, &ui::Widget::lostFocus, this, &frmIO::txtProductId2_LostFocus);
    connect(lblProduct2, &ui::Widget::clicked, this, &frmIO::PickProduct);
}

void frmIO::entryTaken(int operation, const QString &) {
    if (operation == ProductOfProduction)
        txtProductId2_LostFocus();
}

// --- Selecting

void frmIO::SelectPage(Page page) {
    const ui::WaitCursor wait(this);
    if (page == ActivePage)
        return;
    ShowPage(page);
    // The selection belongs to a list, so it is taken again once the page has changed. Without a
    // row there the entries are emptied, or they would still show a material of the former page.
    SelectedRow = selectedRow();
    if (SelectedRow < 0)
        ClearEntry();
    showSelected();
}

// Its values, and what may be done with it.
void frmIO::showSelected() {
    // listed gives nothing for row -1. Then the boxes keep what they hold, and a visible fields
    // panel gets the fields proposed for the typed product as a new record.
    const auto row = listed(SelectedRow);
    if (row && m_caller != OtherWindow)
        loadRow(*row);
    else if (m_fields.IsFieldsPanelVisible())
        showFieldsOfNew(txtProductId2->text());
    enableForSelected();
}

void frmIO::enableForSelected() {
    const auto row = listed(SelectedRow);
    EnableCommands(row ? row->Id2 == ParentId : EditMode, RefChangeAllowed && RefChangeRule());
}

// The lists were read again. What was chosen stays so, as long as it is there, and keeps what this person has
// typed.
void frmIO::follow(const modIO::Material &chosen) {
    // Finds the chosen record by its Id, since rows may have come or gone before it: what was row
    // 2 may be row 4 now. If it is gone, the selection ends and the entries are emptied.
    const QList<modIO::Material> materials = m_materials.value(ActivePage);
    const auto now = std::ranges::find(materials, chosen.Id, &modIO::Material::Id);
    if (now == materials.end())
        return endSelection();
    SelectedRow = int(now - materials.begin());
    grid(ActivePage)->setRow(SelectedRow);
    grid(ActivePage)->ensureRowVisible(SelectedRow);
    const bool isSame = record::isSameToPeople<tsio>(*now, chosen);
    if (!isSame && chkKg->isTicked()) { // what was typed in kilograms would count as pieces
        loadRow(*now);
    } else if (!isSame) {
        // loadRow marks the product it loads as checked. If the person had typed another one and
        // it was kept, the box differs from that mark and the next call checks it; otherwise that
        // call returns at once.
        m_entries.follow([&] { loadRow(*now); });
        txtProductId2_LostFocus();
    }
    enableForSelected();
}

// A second press on the same row ends its selection.
void frmIO::rowPressed() {
    const ui::WaitCursor wait(this);
    ui::DrawGrid *list = grid(ActivePage);
    // SelectedRow still holds the row from before the press. With 3 selected, a press on 3 sets
    // the list to -1 and SelectedRow follows; a press on 5 makes it 5.
    if (list->row() == SelectedRow)
        list->setRow(-1);
    SelectedRow = list->row();
    if (SelectedRow >= 0)
        VarnekUti::KeepGridRowInView(list);
    showSelected();
}

// Fills the entries and the fields panel from a row of the list, with BusyFlag up for as long as
// that takes. The product counts as checked without being asked for, so leaving the box untouched
// causes no second check.
void frmIO::loadRow(const modIO::Material &row) {
    const ScopedValue busy(BusyFlag, true);
    chkKg->setValue(ui::CheckClear); // the list is in the product's unit
    if (showsRecords()) {
        SetDateTimeFields(row.DateTime());
        chkKg->setEnabled(EditMode && row.unit.weight != 0);
        cmdStock->setEnabled(EditMode && ActivePage == Inputs && CanEditActivePage(true));
    }
    txtProductId2->setText(row.Id_Prod);
    m_checkedProduct = row.Id_Prod;
    m_isProductValid = true;
    lblProduct2->setCaption(row.unit.description);
    modMain::SetControlColors(modMain::GetProdType(row.Id_Prod), txtProductId2, lblProduct2);
    // Stored quantities are in the base unit and are shown in the counted one, the reverse of
    // toStoredUnit: 12 stored with an equivalence of 4 appears as 3.
    txtQT->setText(FieldToText(row.counted(row.Qt)));
    txtTarget->setText(FieldToText(row.counted(row.Target)));
    txtRef->setText(row.Ref);
    // Must come after the last box has its text, as this state is the one that later typing is
    // compared with.
    m_entries.remember();
    chkConfirm->setValue(int(row.Confirm == 1));
    chkProduce->setValue(int(row.Produce == 1));
    if (EditMode)
        modGUI_Uti::SafeSetFocus(txtQT); // what is changed most
    if (showsRecords())
        showFields(row.Id_Prod, row.Id);
}

// Loads the product's fields into the shared set of modFields, puts the given answers over the
// values of the record, and then refreshes the panel. With grouping on the panel is left alone,
// since a row may then stand for several records.
void frmIO::showFields(const QString &product, const QString &record, const FieldAnswers &changed) {
    m_fields.ClearFieldsModified();
    modFields::PrepareOwnerFields({.owner = product,
                                   .record = record,
                                   .kind = ActivePage,
                                   .machine = MachineId,
                                   .stockMode = ActivePage == Inputs && !InterfaceIgnored});
    for (int i = 0; i < modFields::fields().size(); ++i) {
        if (const auto texts = modFields::answerFor(modFields::fields()[i], changed))
            modFields::SetFieldValues(i, *texts);
    }
    if (!chkGroup->isTicked())
        m_fields.RefreshFieldsPanel(MachineId);
}

// As it will be stored, unless somebody types something else.
void frmIO::showFieldsOfNew(const QString &product) {
    // The template's values serve as the proposal. For an input of a production record the
    // template is read in full first, because TakenFromPieces needs it to work out the answers
    // that go over these values.
    tsio source{.Id = templateRecord(product), .Id_Prod = product};
    const bool isUsed = m_caller == ProductionRecord && ActivePage == Inputs;
    if (isUsed)
        source.GetRecord(source.Id);
    showFields(product, source.Id, isUsed ? modIO::TakenFromPieces(ParentId, source) : FieldAnswers());
}

bool frmIO::RefChangeRule() const {
    return m_caller == ProductionRecord ||
           (m_caller == OrderViewer && chkGroup->isTicked() && chkResults->isTicked());
}

void frmIO::SetDateTimeFields(const QString &stamp) {
    txtDate->setText(stamp.isEmpty() ? QString() : localform::shortDate(StampToDate(stamp)));
    txtTime->setText(stamp.isEmpty() ? QString() : StampToTimeText(stamp));
}

// --- The product

void frmIO::ClearProductLbl() {
    modMain::SetControlColors(modMain::NoProduct, txtProductId2, lblProduct2);
    modMain::SetSelectPrompt({txtProductId2, lblProduct2});
}

void frmIO::enableInsert() {
    cmdIns->setEnabled(EditMode && CanEditActivePage(false) &&
                       (!chkGroup->isTicked() || !txtProductId2->text().isEmpty()));
}

void frmIO::txtProductId2_LostFocus() {
    // Comparing with the product checked last makes a repeated call cheap, so CheckEntry,
    // PickProduct and follow can call this without knowing whether the box has changed.
    if (txtProductId2->text() == m_checkedProduct)
        return;
    const ui::WaitCursor wait(this);
    chkKg->setValue(ui::CheckClear); // the weight was that of the former product
    const ScopedValue busy(BusyFlag, true);
    const std::optional<int> type = modMain::ValidateProductInput({txtProductId2, lblProduct2}, {});
    m_isProductValid = modMain::isProduct(type);
    m_checkedProduct = type ? txtProductId2->text() : QString();
    const auto factors = modIO::unitOf(m_checkedProduct, {});
    chkKg->setEnabled(EditMode && factors.weight != 0);
    const auto row = listed(SelectedRow);
    if (!row)
        txtQT->setText(u"1"_s);
    if (row && showsRecords()) // those of another material say nothing about this one
        showFields(m_checkedProduct, row->Id_Prod == m_checkedProduct ? row->Id : QString());
    else if (showsRecords())
        showFieldsOfNew(m_checkedProduct);
    enableInsert();
}

void frmIO::PickProduct() {
    if (m_caller == OrderViewer || !EditMode)
        return;
    const ui::WaitCursor wait(this);
    // Setting the text from here doesn't take the focus out of the box, so the check is called
    // directly.
    const auto take = [this](const QString &product, int) {
        txtProductId2->setText(product);
        txtProductId2_LostFocus();
    };
    // Materials that are bought have no standard on any machine.
    the<frmSelect>().ChoicesBuildProd(
        {.window = this, .take = take},
        {.dateTime = GetNowStamp(), .showAll = true, .filter = true, .onlyWithStandards = false});
}

// --- Inserting

bool frmIO::CheckOperatorIn() {
    CheckIn checkIn;
    return checkIn.ask(MachineId) && checkIn.apply();
}

// Checks the entries and returns the list row where the material belongs by its product, or a
// negative number when it is refused. The refusals made here put the focus on the box concerned
// and tell the person why.
int frmIO::CheckEntry(bool allowPresent) {
    const auto refuse = [](ui::TextBox *box, int type) {
        modGUI_Uti::SafeSetFocus(box);
        modMain::GetValueTypeText(type);
        return -1;
    };
    // The box may still have the focus when the entry is taken, so its product is checked now;
    // m_isProductValid is read further down and has to fit the present text.
    txtProductId2_LostFocus();
    if (txtDate->visible() && !IsValidValue(txtDate->text(), DateValue))
        return refuse(txtDate, DateValue);
    if (txtDate->visible() && !IsValidValue(txtTime->text(), TimeWithSecondsValue))
        return refuse(txtTime, TimeWithSecondsValue);
    // Nothing is used up in the future; the record itself may come from a clock that is ahead.
    if (m_caller == ProductionRecord &&
        StampOf(entered().MachDate) > std::max(GetNowStamp(), StampOf(MachDate))) {
        // With the record at 10:05 and the clock at 10:00, an entry of 10:03 passes and one of
        // 10:06 ends here.
        modGUI_Uti::SafeSetFocus(txtDate);
        VarnekLan::ShowMessage(u"FuturDateTimeNotAllowed"_s);
        return -1;
    }
    const QString product = txtProductId2->text().trimmed();
    if (product.isEmpty() || !m_isProductValid) {
        modGUI_Uti::SafeSetFocus(txtProductId2);
        if (!product.isEmpty() && VarnekUti::TellUnanswered({}))
            m_checkedProduct.clear(); // to be asked again
        else
            refuseMissing(txtProductId2);
        return -1;
    }
    for (ui::TextBox *number : {txtQT, txtTarget}) {
        if (!IsValidValue(number->text(), NumberValue))
            return refuse(number, NumberValue);
        if (Regional::CSafeDbl(number->text()) < 0) {
            modGUI_Uti::SafeSetFocus(number);
            VarnekLan::ShowMessage(u"VALTYPE"_s, VarnekLan::TranslateText(u"NumberGreatherThan0"_s));
            return -1;
        }
    }
    // Relation lists lack one of the columns that stand before the product in record lists.
    const int productColumn = m_caller == ProductRelations ? 4 : 5;
    return VarnekUti::FindGridInsertRow(grid(ActivePage), {.keyColumn = productColumn,
                                                           .key = product,
                                                           .name = VarnekLan::TranslateText(u"EProduct"_s),
                                                           .sortColumn = productColumn,
                                                           .sortValue = product,
                                                           .repeatsAllowed = allowPresent});
}

// Empties the entries and disables the commands that need a selected row. The checked product is
// emptied together with its box, so leaving the empty box asks nothing.
void frmIO::ClearEntry() {
    const ScopedValue busy(BusyFlag, true);
    txtProductId2->setText({});
    m_checkedProduct.clear();
    m_isProductValid = false;
    ClearProductLbl();
    txtTarget->setText(u"0"_s);
    txtQT->setText(u"0"_s);
    txtRef->setText({});
    m_entries.remember();
    m_fields.ShowFieldsPanel(false);
    for (ui::CheckBox *flag : {chkKg, chkConfirm, chkProduce})
        flag->setValue(ui::CheckClear);
    chkKg->setEnabled(false);
    for (TarskButton *command : {cmdStock, cmdMod, cmdDel})
        command->setEnabled(false);
    allowEntries(true);
}

// Checks and adds one material. Relations may not hold a product twice, records may. With
// keepEntry the boxes stay filled for the next copy.
bool frmIO::InsertEntry(bool keepEntry) {
    cmdIns->setEnabled(false); // a second press would insert it twice
    const bool isAdded = CheckEntry(m_caller != ProductRelations) >= 0 && AddRecord();
    if (isAdded) {
        cmdAccept->setEnabled(true);
        if (!keepEntry)
            ClearEntry();
    }
    enableInsert();
    return isAdded;
}

void frmIO::insertSeveral() {
    if (m_caller == ProductionRecord && !CheckOperatorIn())
        return;
    const QString title = VarnekLan::TranslateText(u"NumTimes"_s);
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(
        {.prompt = title, .title = title, .type = DigitsValue, .proposal = u"1"_s});
    if (answer.cancelled || !IsValidValue(answer.text, DigitsValue))
        return;
    constexpr int most = 99;
    // toInt gives 0 for digits too long for an int, and the range check below refuses that.
    const int count = answer.text.toInt();
    if (count < 1 || count > most) {
        VarnekLan::ShowMessage(u"77"_s, u"1"_s, QString::number(most));
        return;
    }
    cmdInsX->setEnabled(false);
    int inserted = 0;
    // The entry is kept until the last copy: for 3 copies keepEntry is true, true, false. A
    // refused or cancelled copy ends the loop; rows added before it stay, and so do the entries.
    while (inserted < count && InsertEntry(inserted < count - 1))
        ++inserted;
    grid(ActivePage)->setRow(-1);
    SelectedRow = -1;
    cmdInsX->setEnabled(EditMode && CanEditActivePage(false));
}

// Adds, changes and deletes records of the active page, and exchanges the material of a running order.
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "data/fields/fieldCalculations.h"
#include "data/machine/Mtp2.h"
#include "data/machine/productStandards.h"
#include "data/order/Prod.h"
#include "data/order/modPr.h"
#include "data/order/orderFollowUps.h"
#include "data/order/productionDump.h"
#include "data/order/sche.h"
#include "data/record/materialFields.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"
#include "production/frmIO.h"
#include "production/frmTimeProduct.h"
#include "production/productionEntry.h"
#include "scheduling/frmViewSchedule.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// --- The entries as a record

tsio frmIO::entered() const {
    // The quantities are as typed, in the unit on screen; toStoredUnit must be applied before
    // storing. MachDate is the machine followed by date and time, from which StampOf takes the
    // moment.
    tsio movement;
    movement.IO = ActivePage;
    movement.MachDate = MachineId + modMain::FormatDateText(txtDate->text() + u' ' + txtTime->text());
    movement.Id2 = ParentId;
    movement.Id_Prod = txtProductId2->text();
    movement.Qt = Regional::CSafeDbl(txtQT->text());
    movement.Target = Regional::CSafeDbl(txtTarget->text());
    movement.Ref = txtRef->text();
    movement.Confirm = chkConfirm->isTicked();
    movement.Produce = chkProduce->isTicked();
    return movement;
}

// Collects what storing or deleting a movement has to know, above all the factors between the
// typed and the stored quantity. Nothing is returned when the factors couldn't be read; callers
// must then leave the record alone.
std::optional<modIO::MovementChange> frmIO::changeOf(const QString &product, const QString &record) const {
    const bool isRecorded = m_caller == ProductionRecord; // the ERP system hears of no plans
    modIO::MovementChange how{.orderId = txtPN->text(),
                              .isRecorded = isRecorded,
                              .isReported = isRecorded && !InterfaceIgnored,
                              .isWeighed = chkKg->isTicked()};
    if (!modMain::GetProductWeightAndEquiv(MachineId, product, record, how.weight, how.equivalence)) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return {};
    }
    // Without a record the factor also depends on the fields as they are entered at present, so
    // for a new record changeOf has to run after askFields and before the former field set
    // returns.
    if (record.isEmpty())
        how.equivalence *= modFields::EnteredFactor();
    // Outputs of a production record count for the order when the grouper at the record's time is
    // the product in txtProductId. Two empty texts must not pass as equal, hence the test for
    // empty.
    const QString grouper = Prod::GetGrouper(MachineId, u"0"_s, StampOf(MachDate));
    how.countsForOrder =
        ActivePage == Outputs && isRecorded && !grouper.isEmpty() && grouper == txtProductId->text();
    // What is 0 can't be counted with: the quantity stays as it was typed.
    const auto mend = [&](double &factor, const QString &nameKey, bool isUsed) {
        // toStoredUnit uses the weight for a weighed entry and the equivalence otherwise. The
        // person is told about the factor in use; the other one becomes 1 in silence.
        if (factor != 0)
            return;
        factor = 1;
        if (isUsed)
            VarnekLan::ShowMessage(u"FactorIsZero"_s, VarnekLan::TranslateText(nameKey), product);
    };
    mend(how.weight, u"lblWeight"_s, how.isWeighed);
    mend(how.equivalence, u"EquivalentQ"_s, !how.isWeighed);
    return how;
}

// Quantities are stored in the product's base unit.
void frmIO::toStoredUnit(tsio &movement, const modIO::MovementChange &how) {
    // An entry of 6 kilograms at a weight of 0.5 is stored as 12, and so is one of 3 at an
    // equivalence of 4. changeOf has made sure that neither factor is 0.
    for (double *quantity : {&movement.Qt, &movement.Target})
        *quantity = how.isWeighed ? *quantity / how.weight : *quantity * how.equivalence;
}

// --- Rows

// With what the list shows beside the record.
modIO::Material frmIO::shownIn(modIO::Material material) {
    material.unit = modIO::unitOf(material.Id_Prod, program().person.Lang, material.unit.equivalence);
    return material;
}

// Made from the boxes alone and kept in the list, where listedRelations gathers it. The product
// that owns the relation is left out here, as it is the same for the whole list and is added
// there.
modIO::Material frmIO::enteredRelation() const {
    return shownIn(modPr::materialOf({.IO = quint8(ActivePage),
                                      .Id_Prod2 = txtProductId2->text(),
                                      .Qt = Regional::CSafeDbl(txtQT->text()),
                                      .Confirm = quint8(chkConfirm->isTicked()),
                                      .Produce = quint8(chkProduce->isTicked())}));
}

void frmIO::addRow(const modIO::Material &material, int row) {
    ui::DrawGrid *list = grid(ActivePage);
    m_materials[ActivePage].insert(row, material);
    list->addItem(rowText(material), row);
    list->setRow(row);
    list->ensureRowVisible(row);
    SelectedRow = -1; // a press on it shows its values
    fitColumns(ActivePage);
}

void frmIO::removeRow(int row) {
    m_materials[ActivePage].removeAt(row);
    grid(ActivePage)->removeItem(row);
}

// --- Adding

// Whose values a new record proposes: the selected one, else the last one of these pieces, else that of the
// order, if it is the same product.
QString frmIO::templateRecord(const QString &product) const {
    if (const auto row = listed(selectedRow()); row && row->Id_Prod == product)
        return row->Id;
    const QList<modIO::Material> materials = m_materials.value(ActivePage);
    const auto last = std::ranges::find(materials.rbegin(), materials.rend(), product, &tsio::Id_Prod);
    if (m_caller == ProductionRecord && last != materials.rend())
        return last->Id;
    const QString order =
        txtPN->text().isEmpty()
            ? QString()
            : VarnecPDB::LookupFieldValue(u"Sche"_s, u"OrderId="_s + txtPN->text(), u"Id"_s, true);
    return order.isEmpty()
               ? QString()
               : columnTexts({.table = u"TSIO"_s,
                              .fields = u"Id"_s,
                              .where = u"Id2="_s + sqlText(order) + u" AND Id_Prod="_s + sqlText(product),
                              .limit = 1},
                             "Id")
                     .value(0);
}

// For the current set. Nothing when the operator cancels.
std::optional<modIO::NewFields> frmIO::askFields(const tsio &movement, const QString &source,
                                                 const FieldAnswers &typed) const {
    // Fills one request that serves twice: to ask the person, and afterwards in AddMovement or
    // ChangeMovement together with the answers. The questions work on the shared field set, so
    // callers hold a KeepFieldSet before they call this.
    modIO::NewFields fields;
    modFieldsGen::NewValuesRequest &request = fields.request;
    request.owner = movement.Id_Prod;
    request.record = movement.Id;
    request.kind = ActivePage;
    request.machine = MachineId;
    request.machDate = MachDate;
    request.previousRecord = source;
    request.typed = typed;
    request.inherits = true;
    request.skipsOrderFields = movement.Qt == 0;
    request.isPlanned = m_caller == OrderEditor;
    request.title = VarnekLan::TranslateText(ActivePage == Inputs ? u"Inputs"_s : u"Outputs"_s);
    if (!modFieldsGen::AskFields(request, fields.answers))
        return {};
    request.reload = false;
    return fields;
}

// Adds the entries as a new last row; the place that CheckEntry found is not used for this. A
// relation goes into the list alone, while a movement is stored first and listed when that has
// succeeded.
bool frmIO::AddRecord() {
    const int last = grid(ActivePage)->rows();
    if (m_caller == ProductRelations) {
        addRow(enteredRelation(), last);
        return true;
    }
    if (!showsRecords())
        return false;
    tsio movement = entered();
    movement.FillRecord();
    if (m_caller == ProductionRecord)
        movement.Target = 0; // these pieces used it, the next ones need no more than before
    const auto typed = m_fields.typedFor(movement.Id_Prod);
    if (!typed)
        return false;
    const modFields::KeepFieldSet panel;
    const auto fields = askFields(movement, templateRecord(movement.Id_Prod), *typed);
    const auto how = fields ? changeOf(movement.Id_Prod) : std::nullopt;
    if (!how)
        return false;
    toStoredUnit(movement, *how);
    QString completeOrder;
    if (!modIO::AddMovement(movement, *how, *fields, completeOrder))
        return false;
    addRow(shownIn({movement, {.equivalence = how->equivalence}}), last);
    offerToFinish(completeOrder);
    return true;
}

void frmIO::offerToFinish(const QString &completeOrder) {
    if (!completeOrder.isEmpty() && WantsToEnd(completeOrder))
        the<frmViewSchedule>().ShowIn(completeOrder, this);
}

// --- Changing

bool frmIO::MyMod() {
    // Replaces the selected row by the entries. The steps that can refuse come before removeRow,
    // so a failed change doesn't take the old row out of the list.
    const int selected = selectedRow();
    const auto row = listed(selected);
    if (!row || !EditMode)
        return false;
    // With an unchanged product its own row is in the list and must not count as a repeat; another
    // product may not be there already.
    int place = CheckEntry(row->Id_Prod == txtProductId2->text());
    if (place < 0)
        return false;
    // The place was found with the old row still in the list. If row 2 goes to 5, removing it
    // moves the rest up and 4 is right; going to 1 stays 1.
    place -= int(selected < place); // the old row goes first
    modIO::Material changed;
    QString completeOrder;
    if (m_caller == ProductRelations) {
        changed = enteredRelation();
    } else {
        if (!CanEditActivePage(true) || row->Id2 != ParentId)
            return false;
        // Reads the record again, because somebody may have changed it since the list was filled.
        // A different Modified or a missing record ends the change and shows the present state; no
        // answer from the database isn't taken as a missing record.
        tsio before;
        const bool isThere = before.GetRecord(row->Id);
        if (!isThere && VarnekUti::TellUnanswered({}))
            return false;
        if (!isThere || before.Modified != row->Modified) {
            RefreshWindow();
            VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
            return false;
        }
        tsio after = entered();
        // Another product can have other fields, so they are asked anew. With the same product
        // those in the panel are used, and the mandatory ones must be filled.
        const bool isOther = after.Id_Prod != before.Id_Prod;
        const auto typed = m_fields.typedFor(after.Id_Prod);
        if (!typed || (!isOther && m_fields.HasEmptyMandatoryField()))
            return false;
        // entered makes a record without identity, so the Id and what is known of its creation
        // come over from the stored one.
        after.Id = before.Id;
        after.Id_Author = before.Id_Author;
        after.Created = before.Created;
        const modFields::KeepFieldSet panel;
        const auto newFields = isOther ? askFields(after, {}, *typed) : std::nullopt;
        const auto how = isOther && !newFields ? std::nullopt : changeOf(after.Id_Prod);
        if (!how)
            return false;
        toStoredUnit(after, *how);
        // What was only looked at stays to the last digit.
        const auto keep = [&](const ui::TextBox *entry, double tsio::*quantity) {
            // What is shown can be rounded: 10 stored at equivalence 3 may read 3.33, which would
            // go back as 9.99. If unit and text are unchanged, the stored number is taken instead.
            if (!how->isWeighed && how->equivalence == row->unit.equivalence &&
                entry->text() == FieldToText(row->counted(before.*quantity)))
                after.*quantity = before.*quantity;
        };
        keep(txtQT, &tsio::Qt);
        keep(txtTarget, &tsio::Target);
        if (!modIO::ChangeMovement(before, after, *how, completeOrder, newFields))
            return false;
        changed = shownIn({after, {.equivalence = how->equivalence}});
    }
    removeRow(selected);
    addRow(changed, place);
    endSelection();
    offerToFinish(completeOrder);
    return true;
}

// After a change: nothing is selected, and the entries are empty.
void frmIO::endSelection() {
    // The grid and SelectedRow are reset together; with the old number left in SelectedRow,
    // rowPressed would take a new press on that row for a second one.
    grid(ActivePage)->setRow(-1);
    SelectedRow = -1;
    cmdAccept->setEnabled(true);
    ClearEntry();
    grid(ActivePage)->setFocus(); // the commands that had it are disabled now
}

// --- Deleting

void frmIO::deleteSelected() {
    const int selected = selectedRow();
    const auto row = listed(selected);
    if (!row)
        return;
    const double quantity = row->counted(m_caller == ProductionRecord ? row->Qt : row->Target);
    if (showsRecords() && !VarnekLan::ConfirmsDeletion({u"%1-%2, %3"_s.arg(
                              row->Id_Prod, row->unit.description, modCommon::FormatNumberText(quantity))}))
        return;
    if (m_caller == ProductionRecord && !CheckOperatorIn())
        return;
    if (showsRecords()) {
        tsio movement;
        // With the record's Id, changeOf leaves out the factor of the fields being entered, which
        // may belong to something else than the stored record.
        const auto how = changeOf(row->Id_Prod, row->Id);
        if (!how)
            return;
        const bool isThere = movement.GetRecord(row->Id);
        if (!isThere && VarnekUti::TellUnanswered({}))
            return;
        if (isThere && movement.Modified != row->Modified) {
            RefreshWindow();
            VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
            return;
        }
        // A record that is no longer there counts as deleted, and its row goes. Failed leaves row
        // and selection as they are; Kept leaves the row but ends the selection.
        const auto result = isThere ? modIO::DeleteMovement(movement, *how) : modIO::DeletedMovement::Deleted;
        if (result == modIO::DeletedMovement::Failed)
            return;
        if (result == modIO::DeletedMovement::Kept)
            return endSelection();
    }
    removeRow(selected);
    fitColumns(ActivePage);
    endSelection();
}

// --- Another material for the running order

void frmIO::putReference() {
    if (m_caller != ProductionRecord && m_caller != OrderViewer)
        return;
    if (ActivePage != Inputs || selectedRow() < 0) {
        VarnekLan::ShowMessage(u"NeedSelectedRowAndResults"_s, VarnekLan::TranslateText(u"chkResults"_s));
        return;
    }
    // Becomes true where the person has stopped or the reason was dealt with already, so that the
    // general refusal below isn't shown on top.
    bool cancelled = false;
    if (ReplaceInputProduct(cancelled)) {
        endSelection(); // the new material was typed there, and is none of these pieces
        RefreshWindow();
    } else if (!cancelled)
        record::tellRefused(VarnekLan::TranslateText(u"TheIO"_s).toLower());
}

// Replaces the selected input by the product in the box while the order runs. The order must be
// working on the machine, the questions for finishing are asked, and then the production window
// opens and records the change. One stamp serves the order check, the questions and the standard,
// so they refer to the same moment.
bool frmIO::ReplaceInputProduct(bool &cancelled) {
    const auto row = listed(selectedRow());
    const QString now = GetNowStamp();
    if (!txtPN->text().isEmpty() && !sche().OrderIsWorkingOnMach(MachineId, txtPN->text(), now)) {
        cancelled = true;
        if (!VarnekUti::TellUnanswered({})) // the one that works now has other materials
            VarnekLan::ShowMessage(u"NeedCurrentOrderOnMach"_s);
        return false;
    }
    const auto refuse = [](const QString &detail) {
        VarnekLan::ShowMessage(u"CouldNotFinishFields"_s, detail);
        return false;
    };
    QList<modFieldsGen::FinishAnswer> answers;
    // Cancelled questions return quietly; another failure is told with a number that says which of
    // the two steps it was.
    if (!modFieldsGen::AskFieldsOnFinish(MachineId, txtProductId2->text(), now, answers, cancelled))
        return !cancelled && refuse(u"(2)"_s);
    if (!modScheOperations::AskFieldsOnFinish(MachineId, now, answers))
        return refuse(u"(1)"_s);
    modScheOperations::WaitForProductionDump(MachineId, true);
    const auto product = modGUI_Uti::FindProductByCode(txtProductId2->text(), program().person.Lang);
    if (!product || product->isEmpty()) {
        cancelled = true;
        return false;
    }

    auto &recording = the<frmTimeProduct>();
    if (!recording.ShowIt({.machine = MachineId, .returnTo = this}) || !recording.visible())
        return false;
    sche order;
    order.GetRecordById(ParentId);
    const QString standard = Mtp2::GetId(MachineId, order.Id_TU, txtProductId->text(), now);
    modFields::PrepareOwnerFields(
        {.owner = txtProductId->text(), .owner2 = standard, .record = ParentId, .machine = MachineId});
    modFieldsGen::LoadGenericFields();

    modIO::Material replacement;
    replacement.Id_Prod = *product;
    // Materials from an earlier use of the window have to go first. The selected input is then
    // handed over as it is listed, and the replacement with just its product, so its quantity is
    // not set from here.
    recording.IOFree();
    recording.IOInputAdd(*row);
    recording.IOInputToReplaceAdd(replacement);
    const auto change = recording.ProdChange(txtProductId->text(),
                                             {.orderId = txtPN->text(),
                                              .link = ParentId,
                                              .standard = standard,
                                              .title = order.Comment,
                                              .reference = order.Ref,
                                              .inheritsFields = true,
                                              .materialSource = modGUI_Uti::MaterialQuestion::Confirmed});
    if (!change.isStored) {
        // The window knows whether the person cancelled, which decides if putReference reports a
        // refusal. After a stored change it isn't sent back from here.
        cancelled = recording.EntryWasCancelled();
        recording.goBack();
    }
    return change.isStored;
}

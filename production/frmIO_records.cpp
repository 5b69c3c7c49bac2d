// Adds, changes and deletes records of the active page, and exchanges the material of a running order.
#include "core/common/Regional.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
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
#include "scheduling/frmViewSchedule.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// --- The entries as a record

tsio frmIO::entered() const {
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

modIO::MovementChange frmIO::changeOf(const QString &product, const QString &record) const {
    modIO::MovementChange how{
        .orderId = txtPN->text(), .isReported = !InterfaceIgnored, .isWeighed = chkKg->isTicked()};
    modMain::GetProductWeightAndEquiv(MachineId, product, record, how.weight, how.equivalence);
    const QString grouper = Prod::GetGrouper(MachineId, u"0"_s, StampOf(MachDate));
    how.countsForOrder = ActivePage == Outputs && !grouper.isEmpty() && grouper == txtProductId->text();
    // What is 0 can't be counted with: the quantity stays as it was typed.
    const auto mend = [&](double &factor, const QString &name, bool isUsed) {
        if (factor != 0)
            return;
        factor = 1;
        if (isUsed)
            VarnekLan::ShowMessage(u"79"_s, name + u" of result "_s + product + u" is zero."_s);
    };
    mend(how.weight, u"Weight"_s, how.isWeighed);
    mend(how.equivalence, u"Equivalence"_s, !how.isWeighed);
    return how;
}

// Quantities are stored in the product's base unit.
void frmIO::toStoredUnit(tsio &movement, const modIO::MovementChange &how) {
    for (double *quantity : {&movement.Qt, &movement.Target})
        *quantity = how.isWeighed ? *quantity / how.weight : *quantity * how.equivalence;
}

// --- Rows

QString frmIO::rowText(const tsio &movement, const modIO::MovementChange &how) const {
    return modIO::BuildIORow(movement,
                             modIO::unitOf(movement.Id_Prod, program().person.Lang, true, how.equivalence));
}

QString frmIO::relationText() const {
    const Prpr relation{.Id_Prod1 = txtProductId->text(),
                        .IO = quint8(ActivePage),
                        .Id_Prod2 = txtProductId2->text(),
                        .Qt = float(Regional::CSafeDbl(txtQT->text())),
                        .Confirm = quint8(chkConfirm->isTicked()),
                        .Produce = quint8(chkProduce->isTicked())};
    return modPr::BuildRelationRow(relation, modIO::unitOf(relation.Id_Prod2, program().person.Lang, true));
}

void frmIO::addRow(const QString &text, int row) {
    ui::DrawGrid *list = grid(ActivePage);
    list->addItem(text, row);
    list->setRow(row);
    list->ensureRowVisible(row);
    SelectedRow = row;
    fitColumns(ActivePage);
}

// --- Adding

// Whose values a new record proposes: the selected one, else the same product of the order.
QString frmIO::templateRecord(const QString &product) const {
    if (const auto row = listed(selectedRow()))
        return row->Id;
    const QString order =
        VarnecPDB::LookupFieldValue(u"Sche"_s, u"OrderId="_s + txtPN->text(), u"Id"_s, true);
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
std::optional<modIO::NewFields> frmIO::askFields(const tsio &movement, const QString &source) const {
    modIO::NewFields fields;
    modFieldsGen::NewValuesRequest &request = fields.request;
    request.owner = movement.Id_Prod;
    request.record = movement.Id;
    request.kind = ActivePage;
    request.machine = MachineId;
    request.machDate = MachDate;
    request.previousRecord = source;
    request.inherits = true;
    request.skipsOrderFields = movement.Qt == 0;
    request.title = VarnekLan::TranslateText(ActivePage == Inputs ? u"Inputs"_s : u"Outputs"_s);
    if (!modFieldsGen::AskFields(request, fields.answers))
        return {};
    request.reload = false;
    return fields;
}

bool frmIO::AddRecord() {
    const int last = grid(ActivePage)->rows();
    if (m_caller == ProductRelations) {
        addRow(relationText(), last);
        return true;
    }
    if (!showsRecords())
        return false;
    tsio movement = entered();
    const QString source = templateRecord(movement.Id_Prod);
    const modIO::MovementChange change = changeOf(movement.Id_Prod, source);
    modIO::MovementChange how = change;
    how.isReported &= m_caller == ProductionRecord;
    toStoredUnit(movement, how);
    movement.FillRecord();

    const modFields::KeepFieldSet panel;
    const auto fields = askFields(movement, source);
    if (!fields || !modIO::AddMovement(movement, how, *fields))
        return false;
    addRow(rowText(movement, how), last);
    return true;
}

// --- Changing

bool frmIO::MyMod() {
    const int selected = selectedRow();
    const auto row = listed(selected);
    if (!row || !EditMode)
        return false;
    int place = CheckEntry(row->Id_Prod == txtProductId2->text());
    if (place < 0)
        return false;
    place -= int(selected < place); // the old row goes first
    QString text;
    if (m_caller == ProductRelations) {
        text = relationText();
    } else {
        if (!CanEditActivePage(true) || row->Id2 != ParentId)
            return false;
        tsio before;
        if (!before.GetRecord(row->Id) || modMain::DateWithMidnight(before.Modified) != row->Modified) {
            RefreshWindow();
            VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
            return false;
        }
        tsio after = entered();
        const bool isOther = after.Id_Prod != before.Id_Prod; // the panel shows what the old product has
        if (!isOther && (m_fields.ValidateFieldValue() || m_fields.HasEmptyMandatoryField()))
            return false;
        const modIO::MovementChange how = changeOf(after.Id_Prod, row->Id);
        toStoredUnit(after, how);
        after.Id = before.Id;
        after.Id_Author = before.Id_Author;
        after.Created = before.Created;
        const modFields::KeepFieldSet panel;
        const auto newFields = isOther ? askFields(after, {}) : std::nullopt;
        bool targetReached = false;
        if ((isOther && !newFields) || !modIO::ChangeMovement(before, after, how, targetReached, newFields))
            return false;
        text = rowText(after, how);
        if (targetReached && VarnekLan::ShowMessage(u"OrderShouldFinish"_s) == VarnekLan::Yes)
            the<frmViewSchedule>().ShowIt({.from = StampOf(MachDate),
                                           .machine = MachineId,
                                           .refresh = true,
                                           .filter = txtPN->text(),
                                           .search = true,
                                           .returnTo = this});
    }
    grid(ActivePage)->removeItem(selected);
    addRow(text, place);
    endSelection();
    return true;
}

// After a change: nothing is selected, and the entries are empty.
void frmIO::endSelection() {
    grid(ActivePage)->setRow(-1);
    SelectedRow = -1;
    cmdAccept->setEnabled(true);
    ClearEntry();
    modGUI_Uti::SafeSetFocus(grid(ActivePage)); // the commands that had it are disabled now
}

// --- Deleting

void frmIO::deleteSelected() {
    const int selected = selectedRow();
    const auto row = listed(selected);
    if (!row || (m_caller == ProductionRecord && !CheckOperatorIn()))
        return;
    if (m_caller == ProductRelations) {
        // Its fields go when the others are stored: until then somebody may still leave.
        m_removedRelations << txtProductId->text() + u'-' + QString::number(ActivePage) + u'-' + row->Id_Prod;
    } else if (showsRecords()) {
        tsio movement;
        modIO::MovementChange how = changeOf(row->Id_Prod, row->Id);
        how.isReported &= m_caller == ProductionRecord;
        const auto result = movement.GetRecord(row->Id) ? modIO::DeleteMovement(movement, how)
                                                        : modIO::DeletedMovement::Deleted;
        if (result == modIO::DeletedMovement::Failed)
            return;
        if (result == modIO::DeletedMovement::Kept)
            return endSelection();
    }
    grid(ActivePage)->removeItem(selected);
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
    bool cancelled = false;
    if (ReplaceInputProduct(cancelled))
        RefreshWindow();
    else if (!cancelled)
        record::tellRefused(u"TSIO"_s);
}

bool frmIO::ReplaceInputProduct(bool &cancelled) {
    const auto row = listed(selectedRow());
    const QString now = GetNowStamp();
    const auto refuse = [](const QString &detail) {
        VarnekLan::ShowMessage(u"CouldNotFinishFields"_s, detail);
        return false;
    };
    QList<modFieldsGen::FinishAnswer> answers;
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
    txtProductId2->setText(*product);

    auto &recording = the<frmTimeProduct>();
    if (!recording.ShowIt({.machine = MachineId, .returnTo = this}) || !recording.visible())
        return false;
    sche order;
    order.GetRecordById(ParentId);
    const QString standard = Mtp2::GetId(MachineId, order.Id_TU, txtProductId->text(), now);
    modFields::PrepareOwnerFields(
        {.owner = txtProductId->text(), .owner2 = standard, .record = ParentId, .machine = MachineId});
    modFieldsGen::LoadGenericFields();

    tsio replaced = *row;
    replaced.MachDate = MachineId + modMain::FormatDateText(row->dateText);
    replaced.Id.clear();
    replaced.Qt = replaced.Target = replaced.QTPrev = 0;
    tsio replacement;
    replacement.MachDate = replaced.MachDate;
    replacement.Id_Prod = *product;
    recording.IOFree();
    recording.IOInputAdd(modIO::BuildIORow(replaced, {}));
    recording.IOInputToReplaceAdd(modIO::BuildIORow(replacement, {}));
    return recording
        .ProdChange({.product = txtProductId->text(),
                     .orderId = txtPN->text(),
                     .order = order.Id,
                     .reference = order.Ref,
                     .standard = standard,
                     .title = order.Comment,
                     .link = ParentId,
                     .inheritsFields = true,
                     .materialSource = modGUI_Uti::MaterialQuestion::Confirmed})
        .isStored;
}

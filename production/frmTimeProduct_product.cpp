// The machine makes another product: from here, from a paused record, or because another window says so.
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "data/record/materialFields.h"
#include "data/record/presentStamp.h"
#include "production/frmTimeProduct.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

// Nothing is stored before InsertProductChange: each step up to there may end the change.
void frmTimeProduct::StartProductChange() {
    if (BolCurrentPeriod && !showPresent())
        return;
    readRules();
    if (!clockIsTrusted())
        return;
    if (m_showsPaused && singleRow() < 1) {
        VarnekLan::ShowMessage(u"SelPaused"_s);
        return;
    }
    // The order counts: followMachineNow fills the entries with what the machine makes, and
    // takeGoodProduct then corrects the product in them.
    if (!checkIn() || !followMachineNow() || !takeGoodProduct())
        return;
    // A paused record brings its product along; otherwise the record is made once a product has
    // been chosen and stands in the box.
    if (m_showsPaused)
        InsertProductChange();
    else
        chooseProduct(modMain::GoodProduct, txtProductId->text(), false, false,
                      [this] { return InsertProductChange(); });
}

// In the view of paused productions the selected one goes on.
bool frmTimeProduct::InsertProductChange() {
    const bool goesOn = m_showsPaused;
    const QString paused = goesOn && singleRow() > 0 ? listed(singleRow()).Id : QString();
    if (goesOn && paused.isEmpty()) {
        VarnekLan::ShowMessage(u"SelPaused"_s);
        return false;
    }
    m_fields.ShowFieldsPanel(false);
    m_fields.ResetFieldSet();
    EnableProdChangeButton(false);
    // Enables the button on every way out, also when an exception passes through.
    const auto enableAgain = qScopeGuard([this] { EnableProdChangeButton(true); });
    if (BolRefreshPending && !goesOn) {
        unselectRows(); // else the entries would follow the record
        reload();
    }
    SetTimeBox();
    for (ui::TextBox *quantity : txtQ)
        quantity->setText(u"0"_s);

    // A change counts no pieces, whatever the boxes lead to. Only a production that goes on refers
    // to a paused record and counts as reported.
    const auto complete = [&](PreparedProduction &prepared) {
        prepared.entry.quantity = 0;
        prepared.entry.pausedRecord = paused;
        prepared.entry.isReported = goesOn;
        return true;
    };
    const Inserted inserted = record({.orderId = txtPN->text(),
                                      .previousRecord = paused,
                                      .isNewProduct = !goesOn,
                                      .isGrouper = isGrouper(modMain::PresentStamp(StrId_Process)),
                                      .inheritsFields = goesOn,
                                      .waitsForCounts = true},
                                     CollectBoxQuantities(false), complete);
    // Only after storing: a failed attempt leaves the pause as it was.
    if (goesOn && inserted.isStored)
        SetPauseState(true);
    // Queued, because this may run inside the selection dialog, which has to return first. The
    // order is copied, as the result is gone by then.
    if (!inserted.orderToFinish.isEmpty())
        QMetaObject::invokeMethod(
            this, [this, order = inserted.orderToFinish] { finishOrder(order); }, Qt::QueuedConnection);
    if (inserted.hasLaunched)
        QMetaObject::invokeMethod(this, &frmTimeProduct::openInspections, Qt::QueuedConnection);
    return inserted.isStored;
}

// Empties the material lists that ProdChange passes on unless the stored material is to be used.
void frmTimeProduct::IOFree() {
    m_inputs.clear();
    m_outputs.clear();
    m_replaced.clear();
}

frmTimeProduct::Inserted frmTimeProduct::ProdChange(const QString &product, ProductionRequest request) {
    SetTimeBox();
    txtProductId->setText(product);
    txtProductId_LostFocus();
    for (ui::TextBox *quantity : txtQ)
        quantity->setText(u"0"_s);
    showModeless();

    // A missing or unreadable option gives 0 as well, and then the order in the box replaces that
    // of the request.
    if (VarnecPDB::PdbGetValue(u"Opti"_s, u"DumpOItoPN"_s).toDouble() == 0)
        request.orderId = txtPN->text();
    if (request.materialSource != modGUI_Uti::MaterialQuestion::Stored) {
        request.inputs = m_inputs;
        request.outputs = m_outputs;
        request.replaced = m_replaced;
    }
    const Inserted inserted = record(request, CollectBoxQuantities(false), [&](PreparedProduction &prepared) {
        prepared.entry.quantity = 0;
        return true;
    });
    // The window goes back only when no order is left to finish; after a failure it stays.
    BolEntered = inserted.isStored;
    if (!inserted.orderToFinish.isEmpty())
        finishOrder(inserted.orderToFinish);
    else if (inserted.isStored)
        goBack();
    return inserted;
}

// Changes productions to what stands in the entries. One record takes all of them; several take product,
// order and user-defined fields (frmTimeProduct_modifyMany.cpp).
#include "app/recordLinks.h"
#include "core/common/Regional.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/ui/checkedRows.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/Macs.h"
#include "data/machine/Mtp2.h"
#include "data/order/orderOfPieces.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/recordTexts.h"
#include "platform/regional.h"
#include "production/frmTimeProduct.h"
#include "production/productionChange.h"

using namespace Qt::StringLiterals;

// --- Rights and entries

bool frmTimeProduct::mayModify(const QList<ListedProduction> &records, const QString &stamp,
                               RecordRights &rights) {
    // Refusals go from cheap to costly: role first, then the entries, then the rights for each
    // record. True means that none of them objected.
    const bool isOne = records.size() == 1;
    const bool hasProduct = !txtProductId->text().isEmpty();
    const auto isBad = [](const ListedProduction &record) { return record.prodType != modMain::GoodProduct; };
    // A product in the entries decides for all records, as they will take its type. With the entry
    // empty they keep their own, so a single bad one among them is enough to need the role.
    const bool touchesScrap =
        hasProduct ? BytProdType != modMain::GoodProduct : std::any_of(records.begin(), records.end(), isBad);
    if (touchesScrap && !CurrentPerson().HasRole(Pers::RecordsScrap)) {
        VarnekLan::ShowMessage(u"NeedRole"_s);
        return false;
    }
    // Both checks answer true when they refuse. One record takes all entries and so has them all
    // checked; of several only the order number is looked at here, and the product below.
    if (isOne ? CheckEntryFields(false) : RefusesOrderNumber(txtPN->text()))
        return false;
    if (!isOne && hasProduct && !m_isProductValid) {
        SetEditorMode(Editor);
        return refuseMissing(txtProductId);
    }
    // CheckRecordOwnership answers true for an objection, and none_of stops at the first. Several
    // records keep their own times, so each is judged at its own; a single one is judged at the
    // time it is to get.
    return std::none_of(records.begin(), records.end(), [&](const ListedProduction &record) {
        return rights.CheckRecordOwnership(record, {.stamp = isOne ? stamp : record.DateTime(),
                                                    .prodType = hasProduct ? BytProdType : record.prodType});
    });
}

// Settles the time, asks for rights and check-in, then hands over to the way for one record or for
// several. The same RecordRights serves mayModify and modifyOne, which asks it again once the new
// quantity is known.
void frmTimeProduct::modify() {
    if (!mayTakeEntries())
        return;
    const QList<ListedProduction> records = selectedRecords();
    if (records.isEmpty()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    QString stamp = GetRecordDateTime();
    // Another product without a typed time, on a machine that needs no order, goes to the moment
    // lastMomentOf finds for the order. Where it finds none, the time from the entries stays.
    if (records.size() == 1 && !m_isTimeTyped && m_machine.LimProdToSche == 0 &&
        txtProductId->text() != records[0].Id_Prod) {
        const QString formerly = lastMomentOf(txtPN->text(), stamp);
        stamp = formerly.isEmpty() ? stamp : formerly;
    }
    RecordRights rights(place(), txtPN->text(), txtProductId->text());
    if (!mayModify(records, stamp, rights) || !checkIn())
        return;
    if (records.size() == 1)
        modifyOne(records.first(), stamp, rights);
    else
        modifyMany(records);
}

// --- One record

// The record goes to another order: it takes the order's product, and its fields are entered again. Nothing:
// it keeps its fields, or the person has left the questions: then it stays where it is.
std::optional<ChangedFields> frmTimeProduct::ChangeOrderFields(const ListedProduction &record,
                                                               const QString &timeUsage, const QString &stamp,
                                                               bool isEmpty, bool &hasLeft) {
    // Both an order that isn't found and questions left unanswered return nothing; hasLeft is what
    // tells the caller to stop in the second case only.
    hasLeft = false;
    const QList<orderOfPieces::Found> working = orderOfPieces::workingAt(StrId_Process, record.DateTime());
    const auto found = std::ranges::find(working, txtPN->text(), &orderOfPieces::Found::OrderId);
    if (found == working.end())
        return {};
    const sche order = *found;
    // The entry itself is changed, since modifyOne reads the product from there afterwards. Its
    // handler is called by hand to follow up the new text.
    txtProductId->setText(order.Id_Prod);
    txtProductId_LostFocus();

    // One request is used twice: first it names the order, to prepare and load the fields, then
    // the record, for the questions. The block between ends the life of callers before anything is
    // asked.
    modFieldsGen::NewValuesRequest request;
    request.owner = order.Id_Prod;
    request.owner2 = Mtp2::GetId(StrId_Process, timeUsage, order.Id_Prod, stamp);
    request.record = order.Id;
    request.machine = StrId_Process;
    {
        const modFields::KeepFieldSet callers;
        modFields::PrepareOwnerFields(request);
        modFieldsGen::LoadGenericFields();
    }
    request.record = record.Id;
    request.machDate = StrId_Process + record.DateTime();
    request.title = VarnekLan::TranslateText(u"ProductionOrder"_s);
    request.inherits = true;
    request.force = true;
    request.isConfirmed = true;
    request.skipsOrderFields = isEmpty;
    const auto entered = EnterFieldsAnew(request);
    hasLeft = !entered;
    return entered;
}

// A failed query counts as a refusal: the person is told, and the change stops instead of going on
// unchecked.
bool frmTimeProduct::mayCountForOrder(const QString &orderId, const QString &stamp) {
    try {
        return MayCountForOrder(place(), txtProductId->text(), orderId, stamp);
    } catch (const RunTimeError &failure) {
        tellNoAnswer(failure);
        return false;
    }
}

// With an order its whole quantity counts: without what this record had, when it stays there. Scrap has no
// limit; that there is none of it may be a mistake.
bool frmTimeProduct::mayPassLimits(const Tspr &before, const Tspr &after) {
    const double total = after.Qt;
    const QString stamp = after.DateTime();
    // A record that keeps quantity and product isn't asked about its quantity again, so its time
    // or order can be corrected without that question.
    const bool isOther = total != before.Qt || after.Id_Prod != before.Id_Prod;
    if (isOther && !MayBeQuantity(place(), after))
        return false;
    if (BytProdType != modMain::GoodProduct)
        return total != 0 || VarnekLan::ShowMessage(u"TSPRQtZero"_s) != VarnekLan::No;
    if (total == 0)
        return true;
    if (m_machine.LimProdToSche == 0)
        return CheckProdLimits(place(), total,
                               [&] { return TargetUntil(place(), after.Id_Prod, stamp, before.Id); });
    double made = 0;
    const double target = sche::TargetFind(StrId_Process, after.PN, stamp, made);
    // Bad pieces were taken off what the order has made.
    const bool wasGood = modMain::GetProdType(before.Id_Prod) == modMain::GoodProduct;
    // What the record contributed is taken out before the new total goes in. With 100 made and a
    // change from 20 good to 25, 100 - 20 + 25 = 105. Had it been 5 bad pieces, 100 + 5 + 25 =
    // 130. Coming from another order it contributed nothing here: 100 + 25 = 125.
    const double former = before.PN != after.PN ? 0 : wasGood ? before.Qt : -before.Qt;
    return CheckProdLimits(place(), made - former + total, [target] { return target; });
}

// The last moment allowed is now or just before the period's limit, whichever is earlier, but
// never before the record's own. With a limit of 14:00 at 10:00 now, a record at 09:00 may move up
// to 10:00, while one at 10:05 may stay there.
bool frmTimeProduct::mayStandAt(const QString &stamp, const Tspr &record) {
    // Its own moment counts, and so does the present one.
    const QString last =
        std::max(record.DateTime(),
                 std::min(VarnekUtiCommon::StampAfter(StrDateTimeLimit, -1), VarnekUtiCommon::GetNowStamp()));
    if (modMain::ValidatePeriod(
            {.end = stamp, .windowStart = StrDateTime, .windowEnd = last, .skipStart = true}, shaSelect))
        return false;
    // Only an order the person left alone is looked up anew. This may rewrite the entry, so it has
    // to come before isMoved compares it.
    if (txtPN->text() == record.PN)
        txtPN->setText(OrderAsCorrected(record, txtProductId->text(), stamp));
    const bool isMoved =
        stamp != record.DateTime() || txtPN->text() != record.PN || txtProductId->text() != record.Id_Prod;
    return !tellLostOrder() && (!isMoved || mayCountForOrder(txtPN->text(), stamp));
}

// Where results need an order, corrected ones keep theirs or get another.
bool frmTimeProduct::tellLostOrder() const {
    // True means the person has been told and the change must stop; refuseMissing answers false,
    // hence the negation. Records that had no order may stay without one.
    const auto hasOrder = [](const ListedProduction &record) { return !record.PN.isEmpty(); };
    return program().options->RequireOrderOnResults && txtPN->text().isEmpty() &&
           std::ranges::any_of(selectedRecords(), hasOrder) && !refuseMissing(txtPN);
}

void frmTimeProduct::modifyOne(const ListedProduction &record, const QString &stamp, RecordRights &rights) {
    constexpr quint8 paused = 1, changed = 2; // Tspr.Paused
    ChangedProduction change;
    change.prodTypeBefore = record.prodType;
    change.isReported = isReportedToErp();
    // The list may be out of date, so the stored record is read into change.before, and the change
    // starts from that. If it differs from the list, the list is reloaded and nothing is written.
    const Present present = readPresent(record, change.before);
    if (present != Present::AsListed)
        return present == Present::Changed ? reload() : void();
    // This may put another order into the entry, so it must precede all that reads txtPN below.
    if (!mayStandAt(stamp, change.before))
        return;
    if (m_fields.ValidateFieldValue() || m_fields.HasEmptyMandatoryField())
        return;

    const QString timeUsage = TimeUsageForStandards(StrId_Process, stamp);
    bool hasLeft = false;
    if (BytProdType == modMain::GoodProduct && m_machine.LimProdToSche != 0 && record.PN != txtPN->text())
        change.fields = ChangeOrderFields(record, timeUsage, stamp, true, hasLeft);
    if (hasLeft)
        return;
    // Looked up only now, as ChangeOrderFields may have put the order's product into the entry.
    const QString standard = Mtp2::GetId(StrId_Process, timeUsage, txtProductId->text(), stamp);
    Tspr &after = change.after = change.before;
    after.MachDate = StrId_Process + stamp;
    after.PN = txtPN->text();
    after.Id_Prod = txtProductId->text();
    bool fieldsChanged = change.fields.has_value();
    // Another product needs its fields even if nobody entered any, so change.fields can be filled
    // while fieldsChanged stays false.
    if (!change.fields && (!modFields::fields().isEmpty() || after.Id_Prod != record.Id_Prod)) {
        fieldsChanged = !modFields::enteredAnswers().isEmpty();
        change.fields = CurrentFieldsFor(after, change.before, standard);
    }

    const QStringList quantities = CollectBoxQuantities(true);
    after.Qa = Regional::CSafeDbl(quantities[0]);
    after.Qb = Regional::CSafeDbl(quantities[1]);
    after.Qc = Regional::CSafeDbl(quantities[2]);
    // Only the three partial quantities come from the entries; the comparison and the limits below
    // use the total Qt, so they have to wait for this.
    if (!CountAnew(change, m_calculation, fieldsChanged))
        return;
    // So 12.3 and 12.3000000000004 give the same text and don't count as a changed quantity.
    constexpr int digits = 9; // calculated anew, the same quantity may differ behind them
    const auto essence = [](double quantity) { return localform::numberText(quantity, digits); };
    const bool isOther = essence(after.Qt) != essence(change.before.Qt);
    if (rights.CheckRecordOwnership(
            record,
            {.changesQuantity = isOther, .stamp = stamp, .prodType = BytProdType, .asksAboutOrder = false}))
        return;
    if (!mayPassLimits(change.before, after))
        return;

    // Another product or other fields turn any mark into 2. Otherwise 1 becomes 0 and 2 stays 2.
    if (after.Id_Prod != record.Id_Prod || fieldsChanged)
        after.Paused = changed;
    else if (after.Paused == paused) // a change of product stays one at another time
        after.Paused = 0;
    change.prodType = BytProdType;
    if (RewriteProduction(change) != ChangeResult::Changed)
        return;

    followChange(change, standard, fieldsChanged);
}

void frmTimeProduct::followChange(const ChangedProduction &change, const QString &standard,
                                  bool fieldsChanged) {
    const Tspr &before = change.before, &after = change.after;
    // Has to be found out before the reload below, which fills the list anew.
    const bool wasNewest = before.Id == listed(mshProducts->rows() - 1).Id;
    showStored([this] {
        reload();
        if (singleRow() > 0)
            LoadRowIntoEntry(singleRow()); // as it was stored
    });
    if (change.prodType == modMain::GoodProduct && (after.Id_Prod != before.Id_Prod || fieldsChanged))
        propagate(after, standard, u"(2)"_s);
    // For a record moved from 09:00 to 11:00 this is 09:00, and the same the other way round, so
    // both places are covered.
    tellChanged(std::min(after.DateTime(), before.DateTime())); // figures from there on are others
    if (wasNewest && BolCurrentPeriod && !m_machine.counts(modMain::GoodProduct))
        Macs::QuickUpdSet(StrId_Process, 0, true);
}

// Where the standard says so, the machines before and behind this one make the same.
void frmTimeProduct::propagate(const Tspr &record, const QString &standardId, const QString &detail) {
    Mtp2 standard;
    if (!standard.GetRecordById(standardId) || standard.Propagate == 0)
        return;
    // Comes before the new fields are prepared and spread, so that the former ones don't remain
    // beside them.
    CorrectLinkedMachines(record, {}); // what it has brought there before has the former fields
    const modFields::KeepFieldSet callers;
    modFields::PrepareOwnerFields(
        {.owner = record.Id_Prod, .owner2 = standardId, .record = record.Id, .machine = StrId_Process});
    modScheOperations::LinkedProductions linked;
    // Fills linked, which PropagateProduction then takes along with the source.
    if (!PropagateFields(StrId_Process, record.DateTime(), record.Id_Prod, false, linked))
        return;
    const modScheOperations::PropagatedProduct source = {
        .machine = StrId_Process, .stamp = record.DateTime(), .product = record.Id_Prod};
    // The record itself is already stored by now; a failure here is told but takes nothing back.
    if (modScheOperations::PropagateProduction(source, linked) != modScheOperations::Propagated)
        tellNotSaved(u"ImputProduct"_s, detail);
}

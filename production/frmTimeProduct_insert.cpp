// Records from the entries, and what all ways of recording end with.
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "production/CheckIn.h"
#include "production/frmTimeProduct.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

ProductionPlace frmTimeProduct::place() const {
    return {m_machine, m_calculation, StrDateTime, StrDateTimeLimit};
}

ProductionEntries frmTimeProduct::entries(const QStringList &quantities) const {
    return {txtProductId->text(), BytProdType, txtPN->text(), quantities};
}

// complete: what only the caller knows of the record.
frmTimeProduct::Inserted frmTimeProduct::record(const ProductionRequest &request,
                                                const QStringList &quantities,
                                                const std::function<bool(PreparedProduction &)> &complete,
                                                bool automatic) {
    PreparedProduction prepared;
    const bool isReady = PrepareProduction(place(), entries(quantities), request, prepared);
    BolCancelled = prepared.cancelled;
    if (!isReady || !complete(prepared))
        return {.hasFailed = prepared.isUnanswered};
    prepared.entry.isReported &= isReportedToErp();
    const StoredProduction stored = StoreProduction(prepared.entry, automatic);
    if (!stored.isStored)
        return {.hasFailed = true};
    showStored([&] {
        if (BolRefreshPending) { // the machine has recorded something, too
            reload();
            selectRecord(prepared.entry.record);
            m_hasChosen = false;
        } else {
            showNewRows(prepared.entry);
        }
    });
    tellChanged(stored.stamp);
    return {.isStored = true,
            .quantity = prepared.entry.quantity,
            .stamp = stored.stamp,
            .hasLaunched = stored.hasLaunched,
            .orderShouldFinish = stored.orderShouldFinish};
}

void frmTimeProduct::tellChanged(const QString &stamp) {
    const ScopedValue own(m_tellsItself, true);
    emit plantChanges().changed(PlantChanges::Production, StrId_Process, stamp);
}

void frmTimeProduct::insertFromEntries() {
    readRules();
    CheckIn checkIn;
    if (CheckEntryFields(false, true) || !checkIn.ask(StrId_Process))
        return;
    const auto typed = m_fields.typedFor(txtProductId->text());
    if (!typed || !followShiftWithEntries())
        return;
    cmdInsert->setEnabled(false);
    const auto enableAgain = qScopeGuard([this] { cmdInsert->setEnabled(true); });
    const bool isNow = BolCurrentPeriod && !m_isTimeTyped;
    const QString stamp = isNow ? VarnekUtiCommon::GetNowStamp() : GetRecordDateTime();
    sche order;
    if (m_machine.LimProdToSche != 0 && !order.OrderWasWorkingOnMach(StrId_Process, txtPN->text(), stamp) &&
        !AskOrNotify(CurrentPerson().HasRole(Pers::Supervisor), u"NeedCurrentOrderSure"_s,
                     u"NeedCurrentOrder"_s))
        return;
    const auto complete = [&](PreparedProduction &) { return checkIn.apply(); };
    const Inserted inserted = record({.stamp = isNow ? QString() : stamp,
                                      .orderId = txtPN->text(),
                                      .link = order.Id,
                                      .fields = *typed,
                                      .reference = order.Ref,
                                      .isGrouper = isGrouper(stamp),
                                      .ignoresLink = true,
                                      .waitsForCounts = true},
                                     CollectBoxQuantities(false), complete);
    if (inserted.orderShouldFinish)
        showOrders(true);
}

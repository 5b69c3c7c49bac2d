// Records from the entries, and what all ways of recording end with.
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"
#include "data/record/productionRegistration_steps.h"
#include "data/recordTexts.h"
#include "production/CheckIn.h"
#include "production/frmTimeProduct.h"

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
    if (RefusesHistory(request.stamp)) // the time may have been asked for on the way
        return {};
    PreparedProduction prepared;
    const bool isReady = PrepareProduction(place(), entries(quantities), request, prepared);
    BolCancelled = prepared.cancelled;
    if (!isReady || !complete(prepared))
        return {.hasFailed = prepared.isUnanswered};
    prepared.entry.isReported &= isReportedToErp();
    const ScopedValue<const QString *> own(m_ownChange, &prepared.entry.stamp);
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
    return {.isStored = true,
            .quantity = prepared.entry.quantity,
            .stamp = stored.stamp,
            .hasLaunched = stored.hasLaunched,
            .orderToFinish = stored.orderToFinish};
}

void frmTimeProduct::tellChanged(const QString &stamp) {
    const ScopedValue own(m_ownChange, &stamp);
    modScheOperations::tellResult(StrId_Process, stamp);
}

// A second press, or one after "Delete", is a slip as a rule, and who changes the lot of a record has made no
// more pieces. Who may not type quantities, since the machine counts them, tells with a record of none what
// it makes from now on.
bool frmTimeProduct::mayInsert(bool isTyped, const QStringList &quantities) const {
    const bool mayCount = txtQ(0)->enabled();
    const bool isRecorded = singleRow() > 0 && mayCount && !m_isCounted;
    const bool isNothing =
        (!isTyped || mayCount) && std::ranges::all_of(quantities, [](const QString &quantity) {
            return Regional::CSafeDbl(quantity) == 0;
        });
    return (!isRecorded && !isNothing) ||
           VarnekLan::ShowMessage(isNothing ? u"TSPRQtZero"_s : u"RecordSameAgain"_s) == VarnekLan::Yes;
}

bool frmTimeProduct::followShiftWithEntries() {
    const QString shown = StrDateTime;
    return followShift(m_isTimeTyped ? txtTime->text() : QString(), m_entries,
                       [this] { SetEditorMode(Editor); }) &&
           (StrDateTime == shown || // else they show what was made at the time that was typed
            (followMachineNow() && !CheckEntryFields(false, true)));
}

// That the entries are for; none may work. False: nothing is to be recorded, and the person knows why.
bool frmTimeProduct::findOrder(const QString &stamp, bool standsForOthers, sche &order) {
    if (program().options->RequireOrderOnResults && txtPN->text().isEmpty() && !standsForOthers)
        return refuseMissing(txtPN);
    if (m_machine.LimProdToSche == 0 ||
        (order.OrderWasWorkingOnMach(StrId_Process, txtPN->text(), stamp) &&
         (BytProdType != modMain::GoodProduct || standsForOthers || order.Id_Prod == txtProductId->text())))
        return true;
    const bool mayDecide = CurrentPerson().HasRole(Pers::Supervisor);
    if (txtPN->text().isEmpty() && order.Id.isEmpty() && !mayDecide) {
        tellNotWorking({});
        return false;
    }
    return ConfirmsOrder(order, txtProductId->text(), mayDecide);
}

void frmTimeProduct::insertFromEntries() {
    if (RefusesHistory(moment()) || !mayTakeEntries() || !leaveDeletedRecord())
        return;
    const QString shown = txtProductId->text();
    // They go with the record that they are shown for.
    const std::optional<Deleted> replaced = m_deleted;
    const auto typed = replaced ? std::optional(replaced->fieldsFor(shown)) : m_fields.typedFor(shown);
    const auto making = typed ? followMachineNow() : std::nullopt;
    CheckIn checkIn;
    if (!making || CheckEntryFields(false, true))
        return;
    const QString asked = modMain::PresentStamp(StrId_Process);
    const bool isTyped = hasTyped();
    const QStringList quantities = CollectBoxQuantities(false);
    if (!mayInsert(isTyped, quantities) || !checkIn.ask(StrId_Process))
        return;
    // More pieces like a chosen record are made now, unless the machine has gone on to something else.
    const bool isLate = making->hasLeft && chosenRow() > 0;
    if (!isLate && !followShiftWithEntries())
        return;
    const bool isUntimed = BolCurrentPeriod && !m_isTimeTyped && !isLate;
    // Where a machine needs an order, people are asked about another one.
    const bool isOther = m_machine.LimProdToSche == 0 && txtProductId->text() != making->product;
    const QString formerly = isUntimed && isOther ? lastMomentOf(txtPN->text(), asked) : QString();
    const bool isNow = isUntimed && formerly.isEmpty();
    const QString stamp = isNow ? asked : isUntimed ? formerly : GetRecordDateTime();
    const bool standsForOthers = isGrouper(stamp);
    sche order;
    if (!findOrder(stamp, standsForOthers, order))
        return;
    const bool staysNow = isNow && !modMain::HasGoneOn(StrId_Process, asked);
    // What somebody has said of the deleted record is true of this one.
    const bool keepsOrder =
        replaced && replaced->record.PN == txtPN->text() && replaced->record.Id_Prod == txtProductId->text();
    const auto complete = [&](PreparedProduction &) { return checkIn.apply(); };
    const Inserted inserted = record({.stamp = staysNow ? QString() : stamp,
                                      .made = &*making,
                                      .orderId = txtPN->text(),
                                      .link = order.Id,
                                      .fields = txtProductId->text() == shown ? *typed : FieldAnswers(),
                                      .reference = order.Ref,
                                      .isGrouper = standsForOthers,
                                      .ignoresLink = true,
                                      .keepsOrder = keepsOrder,
                                      .waitsForCounts = true,
                                      .deleted = replaced ? replaced->asRecorded : std::nullopt},
                                     quantities, complete);
    followMachine();
    if (!inserted.orderToFinish.isEmpty())
        finishOrder(inserted.orderToFinish);
}

/*
 * Decides whether a production record may be changed or deleted, and tells the person when it may
 * not. CheckRecordOwnership asks in turn whether the record is archived, whether its order lets
 * the change pass and whether Tspr restricts it; the first refusal ends the checks.
 * CheckOrderStart answers the other way round, true for going on, and keeps a yes in
 * m_orderIsSettled, so that later records of the same command don't repeat the question.
 */
#include "production/recordRights.h"

#include "core/lang/VarnekLan.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/realTime.h"
#include "data/record/Tspr.h"

using namespace Qt::StringLiterals;

bool AskOrNotify(bool mayDecide, const QString &question, const QString &notice) {
    // The box appears in both cases, but its answer counts only for somebody who may decide; a
    // notice always ends in false.
    const int answer = VarnekLan::ShowMessage(mayDecide ? question : notice);
    return mayDecide && answer == VarnekLan::Yes;
}

bool RefusesArchived(const QString &table, const QString &id, const QString &stamp) {
    if (!realTime::isArchived(table, id, stamp))
        return false;
    VarnekLan::ShowMessage(u"RecordArchived"_s);
    return true;
}

bool RefusesHistory(const QString &stamp) {
    if (stamp.isEmpty() || !realTime::isHistory(stamp))
        return false;
    VarnekLan::ShowMessage(u"NotOwnerIns"_s);
    return true;
}

// Only machines that produce for orders have such rules.
bool RecordRights::CheckOrderStart(const ListedProduction &record, const Change &change) {
    if (!m_place.needsOrder())
        return true;
    const bool mayDecide = CurrentPerson().HasRole(Pers::Supervisor);
    const QString &machine = m_place.machine.Id;
    const QString &product = m_product.isEmpty() ? record.Id_Prod : m_product; // several keep theirs
    const QString &orderId = change.isDeletion ? record.PN : m_orderId;
    if (sche::checkIfStartingProduction(machine, record.PN, record.DateTime()))
        return m_orderIsSettled = AskOrNotify(mayDecide, u"OrderStartRecordSure"_s, u"OrderStartRecord"_s);
    sche order;
    // This silent pass leaves m_orderIsSettled false, so the next record is looked up again. The
    // product is compared only after the lookup has succeeded.
    if (order.OrderWasWorkingOnMach(machine, orderId, change.stamp) && order.Id_Prod == product)
        return true;
    return m_orderIsSettled = ConfirmsOrder(order, product, mayDecide);
}

bool RecordRights::CheckRecordOwnership(const ListedProduction &record, const Change &change) {
    if (RefusesArchived(u"TSPR"_s, record.Id, record.DateTime()))
        return true;
    if (change.prodType == modMain::GoodProduct && change.asksAboutOrder && !m_orderIsSettled &&
        !CheckOrderStart(record, change))
        return true;
    Tspr::Change asked{.isDeletion = change.isDeletion,
                       .changesQuantity = change.changesQuantity,
                       .newDateTime = change.stamp,
                       .dateTime = record.DateTime(),
                       .author = record.Id_Author,
                       .prodType = record.prodType,
                       .lockMinutes = m_place.machine.LockRec};
    if (!Tspr::CheckIfRestricted(asked))
        return false;
    // Whoever may delete a record corrects its quantity by recording it anew.
    asked.isDeletion = true;
    // The refusal already stands; this second check only picks the message. A quantity change that
    // would pass as a deletion gets OwnQuantityLocked, the rest go to TellNotOwner.
    asked.changesQuantity = false;
    if (change.changesQuantity && !Tspr::CheckIfRestricted(asked))
        VarnekLan::ShowMessage(u"OwnQuantityLocked"_s);
    else
        modMain::TellNotOwner(record.Id_Author);
    return true;
}

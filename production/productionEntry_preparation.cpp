// The checks and questions before a production, in their order.
#include "comm/VarnekCom.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "data/fields/fieldCalculations.h"
#include "data/fields/fieldChanges.h"
#include "data/fields/fieldTexts.h"
#include "data/machine/Mtp2.h"
#include "data/machine/productStandards.h"
#include "data/order/Prpr.h"
#include "data/order/Scst.h"
#include "data/order/orderOfPieces.h"
#include "data/order/productionDump.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/quality/Caut.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"
#include "data/record/activeProduction.h"
#include "data/record/materialFields.h"
#include "data/record/openLots.h"
#include "data/record/presentStamp.h"
#include "data/record/timeUsageAt.h"
#include "data/recordTexts.h"
#include "production/productionEntry.h"

using namespace Qt::StringLiterals;
using modScheOperations::LaunchedTasks;
using modScheOperations::ProductionEntry;
using modScheOperations::RelatedProduction;
using VarnekUtiCommon::GetNowStamp;

namespace {

// The id is made before anything is stored, so that the fields asked for and the record written
// later can share it.
QString newId() {
    return modCommon::MakeUniqueName(program().device.CurrentDeviceId);
}

// The station begins no self-inspections of a product while the operator enters those that it launches.
class HeldInspections {
public:
    // The subject is complete but for its last character, the state: for machine M1 and product
    // P7, hold() sends "[AP]|M1|P7|1" and the destructor "[AP]|M1|P7|0".
    HeldInspections(const QString &machine, const QString &product)
        : m_subject(u"[AP]|"_s + machine + u'|' + product + u'|') {}
    // Runs on each way out of prepareFollowers, also when an entry is left or a RunTimeError
    // passes through, so a hold does not outlive the questions. Without a hold before it, nothing
    // is sent.
    ~HeldInspections() {
        if (m_isHeld)
            send(u'0');
    }
    // A copy would carry m_isHeld along and release the station a second time, possibly while the
    // first still holds it.
    HeldInspections(const HeldInspections &) = delete;
    HeldInspections &operator=(const HeldInspections &) = delete;
    // May be called for each group of tasks: std::exchange returns the old flag, so only the first
    // call sends a message.
    void hold() {
        if (!std::exchange(m_isHeld, true))
            send(u'1');
    }

private:
    void send(QChar state) const {
        VarnekCom::SendDirectMessage(GetNowStamp(), u"CENTRAL"_s, m_subject + state);
    }
    QString m_subject;
    bool m_isHeld = false;
};

// One pass through the checks and questions for a single record. The steps hand their results on
// through the members and through m_entry, which is the caller's prepared.entry, so they work only
// in the order of run(). They also share the global set modFields::fields(), which several steps
// load anew or overwrite; m_fields keeps the entered state to put back.
class Preparation {
public:
    Preparation(const ProductionPlace &place, const ProductionEntries &entries,
                const ProductionRequest &request, PreparedProduction &prepared)
        : m_place(place), m_entries(entries), m_request(request), m_prepared(prepared),
          m_entry(prepared.entry) {
        // A link that is to be ignored is treated as none from here on. Later steps ask m_isLinked
        // and not the request, and it decides where fields, standards and materials come from.
        m_isLinked = !request.link.isEmpty() && !request.ignoresLink;
        m_inherits = request.inheritsFields;
    }

    // The first step that returns false ends the chain. The order is binding: mayRecord sets the
    // stamp that the others use, calculate gives the quantity that fieldsOf looks at,
    // findMaterials finds the lots that askFields proposes, and askFields applies the factor
    // before mayPassLimits compares the total.
    bool run() {
        return mayRecord() && settleOrder() && mayRecordThen() && calculate() && settlePredecessor() &&
               settleFields() && findMaterials() && askFields() && mayPassLimits() && askMaterials() &&
               prepareFollowers();
    }

private:
    const QString &machine() const { return m_place.machine.Id; }
    // Machine and stamp joined without a separator, for the MachDate of records and for the
    // questions about fields and materials. It holds only after mayRecord has set the stamp.
    QString machDate() const { return machine() + m_entry.stamp; }
    bool isGood() const { return m_entries.prodType == modMain::GoodProduct; }

    bool mayRecord();
    bool settleOrder();
    bool mayRecordThen() const;
    bool calculate();
    bool settlePredecessor();
    bool settleFields();
    QString standardIn(const QString &timeUsageBefore) const;
    bool mayInherit();
    void checkMeasures(const QString &standard) const;
    bool findMaterials();
    void findPiecesOfOrder();
    QStringList changedSince(const QString &table, const QString &column) const;
    bool askFields();
    bool mayPassLimits();
    bool mayBeSoMany() const;
    bool areSamePieces(const Tspr &deleted) const;
    bool askMaterials();

    bool prepareFollowers();
    bool addRelated(int prodType);
    bool askTasks(const QStringList &tasks, LaunchedTasks &launched) const;
    modFieldsGen::NewValuesRequest fieldsOf(const QString &product, const QString &standard,
                                            const QString &record) const;

    const ProductionPlace &m_place;
    const ProductionEntries &m_entries;
    const ProductionRequest &m_request;
    PreparedProduction &m_prepared;
    // Refers to prepared.entry. What the steps have filled in stays there when one of them fails,
    // so the caller must go by the result of PrepareProduction.
    ProductionEntry &m_entry;

    bool m_isLinked;
    bool m_inherits;
    bool m_hasOwnFields = false; // the current set has the definitions of the new record
    bool m_orderChanged = false;
    // Read only for a new product without a quantity on a machine that needs orders; otherwise it
    // stays 0.
    int m_orderStatus = 0;
    double m_total = 0;                 // of the order, with this quantity
    modMain::ActiveProduction m_before; // what this one follows
    Tspr m_ofOrder;                     // its last pieces, when an order goes on
    QStringList m_replanned;            // its fields that a planner has changed since
    modIO::MaterialLists m_used;        // what the pieces are made of, if nobody says otherwise
    QHash<QString, QString> m_openLots; // see NewValuesRequest
    QString m_timeUsage;                // at the moment of the record, and before
    QString m_timeUsageBefore;
    FieldSet m_fields; // as they were entered
};

bool Preparation::mayRecord() {
    if (!isGood() && !CurrentPerson().HasRole(Pers::RecordsScrap)) {
        VarnekLan::ShowMessage(u"NeedRole"_s);
        return false;
    }
    // Set before the lock is looked at, since a record of now is exempt from it. For an earlier
    // moment only a supervisor gets past a locked stamp.
    m_entry.isNow = m_request.stamp.isEmpty();
    m_entry.stamp = m_entry.isNow ? modMain::PresentStamp(machine()) : m_request.stamp;
    if (m_entry.isNow || CurrentPerson().HasRole(Pers::Supervisor) ||
        !Tstu::IsLocked(m_entry.stamp, m_place.machine.LockRec))
        return true;
    VarnekLan::ShowMessage(u"NotOwnerIns"_s);
    return false;
}

// Works on prepared.orderId in place: it starts as the order of the request, and may become the
// expected one or the one that is typed. Only when this is settled is it copied to the entry, and
// then MayCountForOrder has the last word.
bool Preparation::settleOrder() {
    QString &orderId = m_prepared.orderId;
    // Of this very second: others may have corrected an earlier one while the person was asked something.
    const bool isKnown = m_entry.isNow && m_request.made && m_request.made->stamp == m_entry.stamp;
    const MadeThen *known = isKnown ? m_request.made : nullptr;
    m_before = known ? known->last
                     : modMain::GetMachineActiveProduction(machine(), m_entry.stamp, modMain::NoProduct);
    // Compared before the questions below can replace orderId, thus with the order of the request.
    // prepareFollowers uses it to choose the tasks of an order change. A first record, with no
    // order before it, is no change.
    m_orderChanged = (!m_before.PN.isEmpty() && m_before.PN != orderId) || m_request.quantityWasReset;
    bool isForOthers = false;
    orderOfPieces::Found expected;
    if (!m_request.keepsOrder && !m_request.isGrouper) {
        requireAnswer(); // no record is not the same as no answer
        const Tspr last = lastRecord(machine(), m_before);
        const orderOfPieces::Pieces pieces{machine(), m_place.needsOrder(), m_entries.product, m_entry.stamp};
        // The list of working orders that was read already serves only good pieces of the same
        // stamp; for scrap and rework, or another moment, find looks for them itself.
        expected = known && isGood() ? orderOfPieces::find(pieces, known->working, last)
                                     : orderOfPieces::find(pieces, last);
        isForOthers = m_request.isNewProduct && !orderOfPieces::fits(pieces, orderId);
        // Nobody has left it empty: what the machine made before had none.
        if (isForOthers || (m_request.isNewProduct && orderId.isEmpty()))
            orderId = expected.OrderId;
        const bool asks = !VarnekUtiCommon::IsBitSet(program().link.Integration, 0);
        // If the expected order was just taken over above, the two are equal and nobody is asked.
        // Otherwise No takes the expected order, Cancel ends the preparation, and another answer
        // keeps the order as it is. Bit 0 of Integration suppresses the question, and then the
        // order stays too.
        if (!expected.OrderId.isEmpty() && expected.OrderId != orderId && asks) {
            const int answer =
                VarnekLan::ShowMessage(u"FieldChange"_s, VarnekLan::TranslateText(u"TheProdOrder"_s),
                                       VarnekLan::TranslateText(u"TheFem"_s));
            if (answer == VarnekLan::No)
                orderId = expected.OrderId;
            m_prepared.cancelled = answer == VarnekLan::Cancel;
        }
    }
    const bool mayBeOther = m_request.isNewProduct && !m_request.isGrouper && !m_request.keepsOrder;
    if (!m_prepared.cancelled && mayBeOther && (isForOthers || program().options->RequireOrderOnResults)) {
        const std::optional<QString> asked = AskOrder(m_place, orderId);
        // No value means that the person has left the question, which differs from an empty order
        // number: that one is accepted here. When it was left, orderId keeps its value.
        m_prepared.cancelled = !asked;
        orderId = asked.value_or(orderId);
    }
    m_entry.orderId = m_request.isGrouper ? QString() : orderId;
    // An order that is found at work here needs no further question. For a product that stands for
    // others nothing was looked up, so expected is empty and this is false.
    const bool worksHere = !expected.since.isEmpty() && expected.OrderId == m_entry.orderId;
    if (!m_prepared.cancelled && !m_request.keepsOrder && !worksHere)
        m_prepared.cancelled = !MayCountForOrder(m_place, m_entries.product, m_entry.orderId, m_entry.stamp);
    return !m_prepared.cancelled;
}

// Nothing is made in the future.
bool Preparation::mayRecordThen() const {
    const QString now = GetNowStamp();
    // A record of now is spared only the comparison with the clock, as its stamp comes from
    // PresentStamp and not from GetNowStamp. It must still lie in the period that is looked at.
    if (Shif::Holds(m_place.from, m_place.to, m_entry.stamp) && (m_entry.isNow || m_entry.stamp <= now))
        return true;
    // The message names the earlier of the two limits: with a period until 22:00 and a clock at
    // 14:30, the person reads 14:30. Stamps are compared as text.
    const QString end = std::min(m_place.to, now);
    VarnekLan::ShowMessage(u"OutOfWindow"_s, modMain::DateWithMidnight(m_place.from),
                           modMain::DateWithMidnight(end));
    return false;
}

bool Preparation::calculate() {
    // value() gives an empty text beyond the end of the list, so a calculation with fewer
    // variables than there are places does not read outside it.
    for (size_t i = 0; i < m_entry.rawQuantities.size(); ++i)
        m_entry.rawQuantities[i] = Regional::CSafeDbl(m_entries.quantities.value(qsizetype(i)));
    const Tspr::Formula formula = {m_place.calculation.Alg, m_place.calculation.Vars, m_entries.quantities};
    const bool isOnlyChange = m_request.isNewProduct || !m_request.previousRecord.isEmpty(); // without pieces
    // A calculation must exist in any case, even for a mere change of product. In that case
    // CalcProduction is not called, and the quantity stays as the new entry had it.
    if (!m_place.calculation.Alg.isEmpty() &&
        (isOnlyChange ||
         Tspr::CalcProduction(machine(), m_entries.product, {}, {}, formula, m_entry.quantity)))
        return true;
    VarnekLan::ShowMessage(u"NeedCalc"_s);
    return false;
}

// What the machine made before: it is finished now, or pauses.
bool Preparation::settlePredecessor() {
    // Two ways to find what this record follows. Without a previous record it is what the machine
    // was making, and m_before from settleOrder serves if it is of the same good product. With
    // one, that record replaces m_before; if it can't be read, m_before stays as it was.
    if (m_request.previousRecord.isEmpty()) {
        const bool isOfProduct = isGood() && m_before.Id_Prod == m_entries.product;
        if (!isOfProduct) // scrap and rework don't end what the machine makes
            m_before = modMain::GetMachineActiveProduction(machine(), m_entry.stamp);
    } else {
        Tspr previous;
        if (previous.GetRecord(m_request.previousRecord)) {
            m_before = {.Id = previous.Id,
                        .Id_Prod = previous.Id_Prod,
                        .PN = previous.PN,
                        .start = previous.DateTime(),
                        .QT = previous.Qt};
            const orderOfPieces::Pieces pieces{machine(), m_place.needsOrder(), previous.Id_Prod,
                                               m_entry.stamp};
            // A record that goes on with another takes over its order as well, in place of what
            // settleOrder decided: the earlier order if it still fits the product and the moment,
            // else the one that find gives.
            m_entry.orderId = m_prepared.orderId =
                orderOfPieces::fits(pieces, previous.PN) ? previous.PN : orderOfPieces::find(pieces).OrderId;
        }
    }
    // With nothing before it, the product counts as its own predecessor. Later comparisons then
    // see no change of product, so no pause is asked for and no tasks of a product change are
    // launched.
    if (m_before.Id_Prod.isEmpty())
        m_before.Id_Prod = m_entries.product;
    m_timeUsage = TimeUsageForStandards(machine(), m_entry.stamp);
    const bool isSameProduct = !m_request.isNewProduct && m_before.Id_Prod == m_entries.product;
    // The usage at the earlier start is looked up only when it can matter. Without a start there
    // is none to ask for, and for the same product with GenAutoMTP at 0 the present usage is taken
    // for both.
    m_timeUsageBefore = m_before.start.isEmpty() || (isSameProduct && program().options->GenAutoMTP == 0)
                            ? m_timeUsage
                            : TimeUsageForStandards(machine(), m_before.start);
    m_entry.activeSince = m_before.start;
    m_entry.timeUsage = m_timeUsageBefore;

    // A pause makes sense only if an existing record of another product gives way to a new one;
    // AllowPause must permit it too.
    if (!m_request.isNewProduct || !program().options->AllowPause || m_before.Id.isEmpty() ||
        m_before.Id_Prod == m_entries.product)
        return true;
    const int answer = VarnekLan::ShowMessage(u"ProdChange1"_s);
    // No means that the earlier product is not finished. Its record is then marked as paused here
    // and now, not later with StoreProduction. Cancel ends the preparation, and another answer
    // goes on without a change.
    if (answer != VarnekLan::No)
        return answer != VarnekLan::Cancel;
    const bool isPaused = VarnekCom::SendChange(
        u"Pause TSPR"_s, ChangeRecord::update(u"TSPR"_s).set(u"Paused"_s, 1).where(u"Id"_s, m_before.Id));
    if (!isPaused)
        tellNotSaved(u"ImputProduct"_s);
    return isPaused;
}

// --- Fields

// A machine may make the product in this time usage for the first time.
QString Preparation::standardIn(const QString &timeUsageBefore) const {
    // If the usage has changed, PropagateMTP2 is tried first, to carry the standard of the earlier
    // usage to the present one. When it leaves no Id, or GenAutoMTP is 0, the standard in force at
    // the stamp is looked up.
    if (m_timeUsage != timeUsageBefore && program().options->GenAutoMTP != 0) {
        Mtp2 standard;
        standard.PropagateMTP2(machine(), timeUsageBefore, m_timeUsage, m_entries.product);
        if (!standard.Id.isEmpty())
            return standard.Id;
    }
    return Mtp2::GetId(machine(), m_timeUsage, m_entries.product, m_entry.stamp);
}

bool Preparation::settleFields() {
    if (m_request.isGrouper)
        return true;
    // For a linked record the starting point is usage "0" and not that of the machine before,
    // because its fields also come from the standard of that usage.
    m_entry.standard = standardIn(m_isLinked ? u"0"_s : m_timeUsageBefore);
    QString product = m_before.Id_Prod;
    QString standard;
    // Chooses whose field definitions are loaded. A linked record uses its own product with the
    // requested standard or that of usage "0"; an unchanged product in an unchanged usage uses the
    // standard of the new record; otherwise those of the predecessor at its start are loaded,
    // since its values may be inherited.
    if (m_isLinked) {
        product = m_entries.product;
        standard = m_request.standard.isEmpty() ? Mtp2::GetId(machine(), u"0"_s, product, m_entry.stamp)
                                                : m_request.standard;
    } else if (m_timeUsageBefore == m_timeUsage && product == m_entries.product) {
        standard = m_entry.standard;
    } else {
        standard = Mtp2::GetId(machine(), m_timeUsageBefore, product, m_before.start);
    }
    modFields::LoadOwnerFieldDefs(u"ProF"_s, product, standard, modFields::OrderFields, machine());
    // False after a change of product or standard: the set then belongs to the predecessor, and
    // askFields must load the definitions of the new record before it asks.
    m_hasOwnFields = product == m_entries.product && standard == m_entry.standard;
    // Without fields there is nothing to inherit by question, so m_inherits stays as the request
    // had it.
    if (modFields::fields().isEmpty())
        return true;
    checkMeasures(standard);
    return mayInherit();
}

// The product changes: the measures that watch the fields of the one before look at them a last time.
void Preparation::checkMeasures(const QString &standard) const {
    // The third part of the standard's Id, split at hyphens, is taken as its product: "a-b-P7"
    // gives "P7". If that is the product to be recorded, it has not changed and no measure needs a
    // last look.
    if (standard.isEmpty() || standard.section(u'-', 2, 2) == m_entries.product)
        return;
    for (const Field &field : std::as_const(modFields::fields())) {
        // checkMeasure can be unset, so it is tested before the call. Fields without a variable
        // have nothing that a measure could watch.
        if (!field.Var.isEmpty() && modFields::checkMeasure)
            modFields::checkMeasure(m_before.Id_Prod, machine(), field.Var, {}, {});
    }
}

bool Preparation::mayInherit() {
    // Decides whether all values are taken over. They are for linked records, where no fields are
    // to be asked, and on machines that need orders. If single fields say themselves that they
    // inherit, only those do. Only when neither holds is the person asked, and Cancel ends the
    // preparation.
    if (m_isLinked || !m_request.asksForFields || m_place.needsOrder()) {
        m_inherits = true;
    } else if (modFieldsGen::AnyFieldInherits()) {
        m_inherits = false;
    } else {
        const int answer = VarnekLan::ShowMessage(u"NewProd"_s);
        m_inherits = answer == VarnekLan::Yes;
        return answer != VarnekLan::Cancel;
    }
    return true;
}

// Common ground for the questions about the product, its materials, its scrap and rework, and the
// tasks; callers change what differs. It reads the stamp and the quantity from m_entry, so it must
// not be called before calculate.
modFieldsGen::NewValuesRequest Preparation::fieldsOf(const QString &product, const QString &standard,
                                                     const QString &record) const {
    modFieldsGen::NewValuesRequest request;
    request.owner = product;
    request.owner2 = standard;
    request.record = record;
    request.machine = machine();
    request.machDate = machDate();
    request.title = m_request.title;
    request.inherits = true;
    request.isConfirmed = m_request.startsOrder;
    request.skipsOrderFields = m_entry.quantity == 0;
    request.nextNumbers = m_request.isNewProduct;
    return request;
}

// An order that was interrupted goes on with what its last pieces had, and not as it was planned once.
void Preparation::findPiecesOfOrder() {
    // Leaves m_ofOrder without an Id when the record has no link, stands for others or had its
    // quantity reset, when the order never started, or when it has no pieces of this product here.
    // Later steps test that Id to tell whether an order goes on.
    if (!m_isLinked || m_request.isGrouper || m_request.quantityWasReset)
        return;
    if (sche order; order.GetRecordById(m_request.link) && !order.Started.isEmpty())
        m_ofOrder = record::load<Tspr>({.table = u"TSPR"_s,
                                        .where = machineRange(machine(), order.Started) +
                                                 u" AND PN=%1 AND Id_Prod=%2"_s.arg(
                                                     sqlText(order.OrderId), sqlText(m_entries.product)),
                                        .orderBy = u"MachDate DESC,Id DESC"_s,
                                        .limit = 1})
                        .value(0);
    // Without this, a failed query would look like an order without pieces, and the planned values
    // would silently be used instead.
    requireAnswer();
}

// In the order's plan, by somebody who knows more than those pieces tell.
QStringList Preparation::changedSince(const QString &table, const QString &column) const {
    const QString stamp = sqlText(m_ofOrder.DateTime());
    // The comparison is strict: a row created or modified at exactly the stamp of the last pieces
    // doesn't count as changed. Both texts go into one arg() call, so a percent sign in the first
    // can't be taken for a place of the second.
    const QStringList changed = columnTexts(
        {.table = table,
         .fields = column,
         .where = u"Id2=%1 AND (Created>%2 OR Modified>%2)"_s.arg(sqlText(m_request.link), stamp)},
        column);
    requireAnswer();
    return changed;
}

bool Preparation::findMaterials() {
    // Waits before the materials are looked up below.
    if (!m_isLinked && m_request.waitsForCounts && m_place.machine.countsAny())
        modScheOperations::WaitForProductionDump(machine(), true);
    // The caller brings the materials itself. Leaving here also skips the search for earlier
    // pieces, so m_ofOrder, m_replanned and m_openLots stay empty in askFields.
    if (m_request.materialSource == modGUI_Uti::MaterialQuestion::Given)
        return true;
    findPiecesOfOrder();
    modIO::Pieces pieces{.machine = machine(),
                         .product = m_entries.product,
                         .stamp = m_entry.stamp,
                         .orderId = m_entry.orderId,
                         .reference = m_request.isGrouper ? QString() : m_request.reference};
    const bool isSameProduct = m_before.Id_Prod == m_entries.product;
    // The materials of the last pieces go on only if no planned material of the link was changed
    // after them. One changed row is enough to go back to the plan as the source.
    if (!m_ofOrder.Id.isEmpty() && changedSince(u"TSIO"_s, u"Id"_s).isEmpty()) {
        pieces.orderGoesOn = true;
    } else if (m_isLinked) {
        pieces.source = m_request.link;
        pieces.isNewProduct = m_request.isNewProduct;
    } else {
        pieces.source = isSameProduct && !m_request.previousRecord.isEmpty() ? m_before.Id : QString();
        pieces.isNewProduct = m_request.isNewProduct && !isSameProduct;
    }
    const auto used = modIO::MaterialsOf(pieces);
    // No value means that there was no answer; an empty list is a valid result, for a product
    // without materials.
    if (!used) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        m_prepared.isUnanswered = true;
        return false;
    }
    m_used = *used;
    if (m_ofOrder.Id.isEmpty())
        return true;
    m_replanned = changedSince(u"PrFi"_s, u"Id_Field"_s);
    // The inputs are passed only if they are those of the last pieces. Where the plan was changed
    // they come from the link, and an empty list is passed instead.
    m_openLots = modIO::OpenLots(m_request.link, m_ofOrder.Id,
                                 pieces.orderGoesOn ? m_used.inputs : QList<IORecordWithFieldValues>());
    // A field that was planned anew follows the plan, so no open lot of the earlier pieces may be
    // proposed for it.
    for (const QString &field : std::as_const(m_replanned))
        m_openLots.remove(field);
    return true;
}

bool Preparation::askFields() {
    m_entry.record = newId();
    modFieldsGen::NewValuesRequest request = fieldsOf(m_entries.product, m_entry.standard, m_entry.record);
    // settleFields has loaded the definitions of the predecessor in this case. The new ones must
    // be in place before the factor is searched for and the questions are asked, as both use the
    // current set.
    if (!m_hasOwnFields)
        modFields::LoadOwnerFieldDefs(request.definitions, request.owner, request.owner2, request.kind,
                                      machine());
    // All values of the record before are kept, or those of the fields that say so.
    if (m_inherits || modFieldsGen::AnyFieldInherits())
        request.previousRecord = m_isLinked ? m_request.link : m_before.Id;
    request.beginsOrder = m_isLinked && m_request.startsOrder;
    if (!m_ofOrder.Id.isEmpty()) {
        // Lives only to the end of this block, so that reading the old values leaves the
        // definitions for AskFields as they were loaded.
        const modFields::KeepFieldSet asked;
        request.copied = modFieldsGen::ValuesOf({m_ofOrder.Id}, request);
        requireAnswer();
    }
    // Put in front of the values copied from the last pieces, so that the lot of the next
    // container comes before the one used then.
    for (const auto &[field, lot] : modIO::LotsOfNextContainers(m_used.inputs).asKeyValueRange())
        request.copied.prepend({field, {}, {lot}});
    // Must follow both sources above: it takes out replanned fields whether their value came from
    // the last pieces or from a container.
    request.copied.removeIf([&](const FieldAnswer &value) { return m_replanned.contains(value.field); });
    request.openLots = m_openLots;
    request.typed = m_request.fields;
    request.force = m_inherits;
    request.isConfirmed |= m_inherits;
    // The definitions are loaded already, by settleFields or at the top of this method.
    request.reload = false;
    // Who has slipped types the quantity again, and nothing else.
    const bool hasFactor = std::ranges::find(modFields::fields(), quint8(modFields::EquivalenceFactor),
                                             &Field::FClass) != modFields::fields().end();
    // Without a factor the quantity is final now, so it is checked before anybody answers the
    // fields. With one it can be judged only afterwards: 50 entered with a factor of 2 are 100
    // pieces, and the 100 must be plausible. In either case it is checked once.
    if (!hasFactor && !mayBeSoMany())
        return false;
    const bool isComplete = modFieldsGen::AskFields(request, m_entry.fields);
    m_prepared.cancelled = !isComplete;
    // Kept at once, because the questions about materials, scrap, rework and tasks work on the
    // same global set.
    m_fields = modFields::fields();
    m_entry.quantity *= modFields::EnteredFactor();
    return isComplete && (!hasFactor || mayBeSoMany());
}

// --- Quantity and materials

bool Preparation::mayBeSoMany() const {
    const modFields::KeepFieldSet callers;
    // For a replacement the Id of the deleted record goes along, otherwise an empty one. The
    // quantity is the one at the time of the call, with the factor if that was applied already.
    return MayBeQuantity(m_place, {.Id = m_request.deleted ? m_request.deleted->record.Id : QString(),
                                   .MachDate = machDate(),
                                   .PN = m_entry.orderId,
                                   .Id_Prod = m_entries.product,
                                   .Qt = m_entry.quantity});
}

bool Preparation::mayPassLimits() {
    double target = 0;
    // Starts with the new quantity alone, which is also what remains for scrap and rework. If the
    // machine needs orders, what was made of the order is added: 40 made and 10 entered give 50,
    // and this is compared with the target.
    m_total = m_entry.quantity;
    if (m_entry.quantity != 0 && isGood()) {
        if (m_place.needsOrder()) {
            double made = 0;
            target = sche::TargetFind(machine(), m_prepared.orderId, m_entry.stamp, made);
            m_total += made;
        }
        // CheckProdLimits calls this only if the target counts. For an order it is known from
        // TargetFind; the costlier TargetUntil is put off until then.
        const auto goal = [&] {
            if (!m_place.needsOrder())
                target = TargetUntil(m_place, m_entries.product, m_entry.stamp);
            return target;
        };
        if (!CheckProdLimits(m_place, m_total, goal))
            return false;
    } else if (m_entry.quantity == 0 && m_request.isNewProduct && !m_entry.orderId.isEmpty() &&
               m_place.needsOrder()) {
        // A new product without a quantity may stand for an order that is being stopped.
        // prepareFollowers needs the status to tell that from a real change of order; if the order
        // can't be read, it stays 0.
        sche order;
        if (order.GetRecordById(m_request.link))
            m_orderStatus = order.Status;
    }
    return true;
}

// Scrap and rework of an order is of its good pieces, whatever was wrong with them.
bool Preparation::areSamePieces(const Tspr &deleted) const {
    if (isGood())
        return deleted.Id_Prod == m_entries.product;
    // For scrap and rework the order decides and not the product: if scrap is corrected to rework
    // of the same order, the materials recorded before still apply.
    return deleted.PN == m_entry.orderId && modMain::GetProdType(deleted.Id_Prod) != modMain::GoodProduct;
}

// Over several lots.
bool isDivided(const QList<IORecordWithFieldValues> &materials) {
    QStringList products;
    for (const IORecordWithFieldValues &material : materials)
        products << material.IORecord.Id_Prod;
    // removeDuplicates returns how many entries it took out. Products A, A, B give 1, so A comes
    // from several lots; A, B give 0.
    return products.removeDuplicates() > 0;
}

bool Preparation::askMaterials() {
    const bool areGiven = m_request.materialSource == modGUI_Uti::MaterialQuestion::Given;
    modFieldsGen::NewValuesRequest fields = fieldsOf({}, {}, {});
    // A copy, so that the materials can be dropped below without changing the request. The record
    // that is replaced stays named in it and goes to the entry.
    auto deleted = m_request.deleted;
    if (deleted && !areSamePieces(deleted->record))
        deleted->materials = {};
    const bool isAsBefore = deleted && !deleted->materials.isEmpty();
    // Scrap is of pieces that have said it, and what is given or divided was asked about before.
    fields.isConfirmed |=
        m_inherits || !isGood() || areGiven || (isAsBefore && isDivided(deleted->materials.inputs));
    // Linked records are left out, as are scrap and rework.
    fields.asksForLots = isGood() && !m_isLinked;
    fields.openLots = m_openLots;
    // Materials that inherit take what was entered for the product.
    modFields::fields() = m_fields;
    modFieldsGen::LoadGenericFields();
    modGUI_Uti::Materials materials;
    // Materials of a replaced record, if they are still of the same pieces, go before those that
    // findMaterials has found.
    const bool isComplete = modGUI_Uti::AskMaterialFields({.stored = isAsBefore ? deleted->materials : m_used,
                                                           .machDate = machDate(),
                                                           .source = m_request.materialSource,
                                                           .inputs = m_request.inputs,
                                                           .outputs = m_request.outputs,
                                                           .confirmed = m_request.replaced,
                                                           .language = program().person.Lang,
                                                           .fields = fields},
                                                          materials);
    // The generic fields loaded above are kept only if everything is inherited.
    if (!m_inherits)
        modFieldsGen::ResetGenericFields();
    m_prepared.cancelled = !isComplete;
    m_entry.deleted = deleted;
    m_entry.inputs = materials.inputs;
    m_entry.outputs = materials.outputs;
    return isComplete;
}

// --- What comes with it

// Scrap or rework of a new product gets a record of its own, so that its quantities find one. False, and the
// person was told, when an entry was left.
bool Preparation::addRelated(int prodType) {
    QList<quint8> confirm;
    // Several products may be related, but only the first gets a record. The query also fills
    // confirm, whose first value decides below about the question for materials.
    const QStringList products = Prpr::ProdBadRel(m_entries.product, prodType, &confirm);
    if (products.isEmpty())
        return true;
    const modMain::StandardResult setUp =
        modMain::CreateProductionRecord({.machine = machine(),
                                         .product = products.first(),
                                         .dateTime = m_entry.stamp,
                                         .allowCreate = true,
                                         .allowFromStandard = program().options->GenAutoMTP != 0});
    // No record could be set up for the related product. That doesn't stop the product itself, so
    // nothing is asked and the caller goes on.
    if (!setUp)
        return true;
    RelatedProduction related;
    related.product = products.first();
    related.prodType = prodType;
    related.record = newId();
    Mtp2 standard;
    standard.GetRecordById(setUp.recordId);

    const auto used = modIO::MaterialsOf(
        {.machine = machine(), .product = related.product, .good = {m_entries.product, {}}});
    modGUI_Uti::Materials materials;
    // Materials that could not be read are treated like an entry that was left, since the first
    // condition already fails. In the source, value(0) is 0 for an empty list: a confirm of 0
    // gives source 0, and 1 gives that of the request.
    const bool hasMaterials =
        used && modGUI_Uti::AskMaterialFields({.stored = *used,
                                               .machDate = machDate(),
                                               .source = confirm.value(0) * m_request.materialSource,
                                               .language = program().person.Lang,
                                               .fields = fieldsOf({}, {}, {})},
                                              materials);
    if (!hasMaterials) {
        // The "(1)" stands for the materials and the "(2)" below for the fields, so that the
        // person can tell which of the two was not completed.
        tellNotSaved(u"ImputProduct"_s, u"(1)"_s);
        return false;
    }
    related.inputs = materials.inputs;
    related.outputs = materials.outputs;

    // Its fields take over what was entered for the product.
    modFields::fields() = m_fields;
    // The generic fields are derived from the current set, so it had to be put back first; the
    // materials above may have changed it.
    modFieldsGen::LoadGenericFields();
    modFieldsGen::NewValuesRequest request = fieldsOf(related.product, standard.Id, related.record);
    request.inherits = true;
    if (!modFieldsGen::AskFields(request, related.fields)) {
        tellNotSaved(u"ImputProduct"_s, u"(2)"_s);
        return false;
    }
    if (standard.Propagate != 0)
        PropagateFields(machine(), m_entry.stamp, related.product, m_request.startsOrder, related.linked);
    // Added only when all is answered, so that a half-entered record never reaches the entry.
    m_entry.related << related;
    return true;
}

// For each task a record id of its own is made, and task, id and answers are appended together:
// the same index in the three lists belongs to one task. The first one that is left ends the loop.
bool Preparation::askTasks(const QStringList &tasks, LaunchedTasks &launched) const {
    for (const QString &task : tasks) {
        modFieldsGen::NewValuesRequest request = fieldsOf(task, {}, newId());
        request.definitions = u"CAuF"_s;
        request.values = u"CtFi"_s;
        request.kind = modFields::AllKinds;
        modFieldsGen::EnteredValues entered;
        if (!modFieldsGen::AskFields(request, entered))
            return false;
        launched.tasks << task;
        launched.records << request.record;
        launched.fields << entered;
    }
    return true;
}

bool Preparation::prepareFollowers() {
    if (m_request.isNewProduct && modMain::GetProdType(m_entries.product) == modMain::GoodProduct) {
        Mtp2 standard;
        // Propagate belongs to the standard, so without one, or if it can't be read, nothing is
        // carried to the neighbouring machines.
        if (!m_entry.standard.isEmpty() && standard.GetRecordById(m_entry.standard) &&
            standard.Propagate != 0) {
            // PropagateFields takes its values from the current set, which askMaterials has used
            // for the materials since.
            modFields::fields() = m_fields;
            PropagateFields(machine(), m_entry.stamp, m_entries.product, m_request.startsOrder,
                            m_entry.linked);
        }
        if (VarnecPDB::PdbGetValue(u"Opti"_s, u"AutoInsBadProd"_s).toDouble() != 0) {
            for (const int prodType : {modMain::Scrap, modMain::Rework}) {
                if (!addRelated(prodType))
                    return true; // the product itself counts
            }
        }
    }

    // Lives until the method returns, so one hold spans all three groups of tasks below.
    HeldInspections held(machine(), m_entries.product);
    const auto launch = [&](const QStringList &tasks, LaunchedTasks &launched) {
        // The station hears of it only if there is something to enter; without tasks no message
        // goes out at all.
        if (!tasks.isEmpty())
            held.hold();
        return askTasks(tasks, launched);
    };
    const Caut::Situation situation = {
        .stamp = m_entry.stamp, .machine = machine(), .product = m_entries.product};
    // A record without a quantity for a paused or prefinished order marks its stop. The tasks that
    // a change of order launches are then held back, while those of a product change still come.
    const bool isStopping = m_orderStatus == Scst::Paused || m_orderStatus == Scst::Prefinished;
    const QStringList ofChange = Caut::LaunchWhenProdOrScheChange_Check(
        situation, m_before.Id_Prod != m_entries.product, m_entries.orderId, m_orderChanged && !isStopping);
    if (!launch(ofChange, m_entry.changeTasks))
        return false;
    // The tasks launched by fields depend on the entered values, so they can be asked for only
    // now, and only for good pieces when an order starts.
    if (isGood() && m_request.startsOrder &&
        !launch(Caut::LaunchWhenFieldChange_Check(situation, m_before.Id, m_entry.fields),
                m_entry.fieldTasks))
        return false;
    // m_total includes what was made of the order before. A start without a new quantity leaves it
    // at 0, as does scrap or rework through the first condition, and then no tasks are launched by
    // quantity.
    return !isGood() || m_total == 0 ||
           launch(Caut::LaunchWhenManual_Check(situation), m_entry.quantityTasks);
}

} // namespace

bool PrepareProduction(const ProductionPlace &place, const ProductionEntries &entries,
                       const ProductionRequest &request, PreparedProduction &prepared) {
    constexpr quint8 newProduct = 2, goesOn = 3; // Tspr.Paused
    // Declared before the preparation, so that it outlives all steps: they replace the global
    // field set, and the caller must find its own again on each return.
    const modFields::KeepFieldSet callers;
    // Clears what an earlier call left, so it must come before the order is set and the steps
    // begin to fill the entry.
    prepared = PreparedProduction();
    prepared.orderId = request.orderId;
    Preparation preparation(place, entries, request, prepared);
    try {
        // False without an exception means that a check refused the record or a question was left.
        // A database that gives no answer ends in the catch below, which sets isUnanswered, so the
        // caller can tell the two apart.
        if (!preparation.run())
            return false;
    } catch (const RunTimeError &failure) { // what decides about the record could not be asked
        prepared.isUnanswered = true;
        tellNoAnswer(failure);
        return false;
    }

    ProductionEntry &entry = prepared.entry;
    entry.machine = place.machine.Id;
    entry.product = entries.product;
    entry.prodType = entries.prodType;
    // Going on with a record comes before a new product: with both set the kind is 3. A new
    // product alone gives 2, and a plain quantity gives 0.
    entry.kind = !request.previousRecord.isEmpty() ? goesOn : request.isNewProduct ? newProduct : 0;
    entry.isNewProduct = request.isNewProduct;
    entry.isReported = !request.startsOrder;
    entry.startOrder = request.startOrder;
    entry.advancesOrder = true;
    // A machine that counts its good pieces itself is left out here.
    entry.wantsQuickUpdate = !place.machine.counts(modMain::GoodProduct);
    entry.startsTimeUsage = place.machine.GenPStart != 0;
    entry.needsProductChange = program().options->RequireProductChangeBeforeInsert;
    entry.allowsNewStandards = program().options->GenAutoMTP != 0;
    return true;
}

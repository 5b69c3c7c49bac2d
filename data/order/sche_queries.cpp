/*
 * Answers questions about stored orders: which one a machine has, when it is free, and what
 * belongs to an id, number or reference. Small helpers build conditions as text and fetch the
 * first row, often with just the columns the answer needs. Some methods put what they find into
 * this object, others return it and leave the object alone. MachDate, the machine followed by a
 * 14-character stamp, carries both the search by machine and the sequence in time. Questions about
 * a past moment go to orderOfPieces or to the periods in Scst, because a row's status tells only
 * how it stands now.
 */
#include "data/order/sche.h"

#include "core/common/Pieces.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/machine/Mach.h"
#include "data/order/Scst.h"
#include "data/order/ScstSet.h"
#include "data/order/orderOfPieces.h"
#include "data/record/Tstu.h"

using namespace Qt::StringLiterals;

namespace {

bool loadFirst(const QString &condition, sche &target) {
    const EdbRows rows({.table = u"Sche"_s, .where = condition, .limit = 1});
    return rows && record::read(rows.number(), target);
}

// Emptying the target first means that a miss leaves a blank order, not the previous one. loadLast
// doesn't do this.
bool readFirst(const QString &condition, sche &target) {
    target = {};
    return loadFirst(condition, target);
}

// Just the named columns are read and other fields keep their defaults, so a caller has to name
// every column it goes on to use, including those its methods need.
std::optional<sche> firstOf(const QString &condition, const QString &columns) {
    sche found;
    const EdbRows rows({.table = u"Sche"_s, .fields = columns, .where = condition, .limit = 1});
    return rows && record::read(rows.number(), found) ? std::optional(found) : std::nullopt;
}

QString byId(const QString &id) {
    return u"Id="_s + sqlText(id);
}
QString byNumber(const QString &orderId) {
    return u"OrderId="_s + sqlText(orderId);
}
QString onMachine(const QString &machine, const QString &orderId) {
    return machineRange(machine) + u" AND "_s + byNumber(orderId);
}
QString begunUntil(const QString &dateTime) {
    return u" AND Started<="_s + sqlText(dateTime);
}
QString inStatus(int status) {
    return u" AND Status="_s + QString::number(status);
}

// A cycle needs both.
bool takeCycles(const std::optional<sche> &order, float &cycleTime, float &cycleQuantity) {
    // A time of 30 with a quantity of 0 counts as unknown, and both results become 0, so no half
    // of a cycle gets out.
    const bool isKnown = order && order->CycleT != 0 && order->CycleQ != 0;
    cycleTime = isKnown ? order->CycleT : 0;
    cycleQuantity = isKnown ? order->CycleQ : 0;
    return isKnown;
}

QString startOf(const QString &interval) {
    // An interval is written as order|start|end, so the second part is its start.
    return interval.section(u'|', 1, 1);
}

} // namespace

// --- Orders of one machine

QList<sche> sche::ProcessHasOrdersInStatus(const QString &machine, int status) {
    QList<sche> orders =
        record::load<sche>({.table = u"Sche"_s, .where = machineRange(machine) + inStatus(status)});
    // An empty list is taken to mean that there are no such orders, so the answer is checked
    // before the list is handed out.
    requireAnswer();
    return orders;
}

bool sche::ProcessHasOrderInStatus(const QString &machine, int status) {
    return readFirst(machineRange(machine) + inStatus(status), *this);
}

bool sche::OrderIsScheduled(const QString &machine, const QString &orderId) {
    return firstOf(onMachine(machine, orderId) + inStatus(Scst::Scheduled), u"MachDate"_s).has_value();
}

bool sche::OrderIsWorkingOnMach(const QString &machine, const QString &orderId, const QString &dateTime) {
    const auto working = firstOf(onMachine(machine, orderId) + inStatus(Scst::Working) + begunUntil(dateTime),
                                 u"Id,MachDate"_s);
    if (!working)
        return false;
    // Only the id is taken over; the other fields of this object stay as they were.
    Id = working->Id;
    // The row tells that the order works now and began by then. Whether it was at work at that
    // very moment, and not paused in between, is left to its periods.
    return Scst().OrderWasWorkingAt(Id, machine, dateTime);
}

bool sche::OrderWasWorkingOnMach(const QString &machine, const QString &orderId, const QString &dateTime) {
    try {
        // Several orders may be at work at that moment, so the list is searched for the number,
        // ignoring letter case.
        for (const orderOfPieces::Found &order : orderOfPieces::workingAt(machine, dateTime)) {
            if (order.OrderId.compare(orderId, Qt::CaseInsensitive) != 0)
                continue;
            *this = order;
            return true;
        }
        // The answer remains false here, yet this object receives the order found by its number,
        // so a caller can still read it.
        if (const auto worked = orderOfPieces::ofNumber(machine, orderId, dateTime))
            *this = *worked;
    } catch (const RunTimeError &) { // nobody knows whether it did
    }
    return false;
}

double sche::TargetFind(const QString &machine, const QString &orderId, const QString &dateTime,
                        double &quantity) {
    try {
        const auto order = orderOfPieces::ofNumber(machine, orderId, dateTime);
        // Without an order the caller's quantity stays as it was, and the target returned is 0.
        quantity = order ? order->Qt : quantity;
        return order ? order->Target : 0;
    } catch (const RunTimeError &) { // without a target nothing is within its limits
        return 0;
    }
}

QString sche::GetNextProduct(const QString &machine, const QString &from, QString *planned) {
    const auto next = firstOf(machineRange(machine, from), u"Id_Prod,MachDate"_s);
    // The planned date is written only if an order was found.
    if (next && planned)
        *planned = next->PlannedDate();
    return next ? next->Id_Prod : QString();
}

// Parts of an order may have the same number: the one that works, else the one that began last.
bool sche::GetRecordByProcessAndOrder(const QString &machine, const QString &orderId) {
    // The comparison gives 0 for status 2 and 1 for others, so the working order comes first even
    // if another began later. MachDate and Id settle ties, which makes the choice repeatable.
    const EdbRows present({.table = u"Sche"_s,
                           .where = onMachine(machine, orderId),
                           .orderBy = u"Status<>2,Started DESC,MachDate,Id"_s,
                           .limit = 1});
    return present && record::read(present.number(), *this);
}

bool sche::GetCurrentInfoByOrderIdAndProcess(const QString &orderId, const QString &machine) {
    *this = {};
    // GetRecordByProcessAndOrder leaves the object untouched when no row matches, hence the
    // emptying before it.
    return GetRecordByProcessAndOrder(machine, orderId);
}

QString sche::ExistsByRef(const QString &machine, const QString &reference) {
    for (EdbRows rows({.table = u"Sche"_s,
                 .fields = u"Id,Ref,MachDate"_s,
                 .where = machineRange(machine) + u" AND Ref="_s + sqlText(reference)});
         rows; rows.next()) {
        // The database can match more loosely than this comparison, for instance in letter case,
        // so rows are passed over until reference and machine agree exactly.
        if (rows.text("Ref") == reference && VarnekUtiCommon::WithoutStamp(rows.text("MachDate")) == machine)
            return rows.text("Id");
    }
    return {};
}

QString sche::TakenSince() const {
    // Past Paused the real end counts, before that the estimated one.
    const QString &end = Status > Scst::Paused ? Ended : EstiDateTime;
    // Planned for 10:00, but begun at 7:00 and ended at 9:00, an order would end before its
    // planned start, so it counts from 7:00. Had it ended at 12:00, it would count from 10:00.
    const bool hasBegunEarly = Status >= Scst::Paused && !end.isEmpty() && end < PlannedDate();
    return !Started.isEmpty() && (Status == Scst::Working || hasBegunEarly) ? Started : PlannedDate();
}

QString sche::LoadAvailableDate(const QString &machine) {
    QString free = VarnekUtiCommon::GetNowStamp();
    // Starts from now and keeps the latest end, so gaps between orders aren't offered: with ends
    // at 9:00 and 15:00 the answer is 15:00. TakenUntil has just these two columns to work with;
    // if it needs another, it must be loaded here.
    for (const sche &order : record::load<sche>({.table = u"Sche"_s,
                             .fields = u"EstiDateTime,DueDate"_s,
                             .where = machineRange(machine) + u" AND Status>=1 AND Status<=3"_s}))
        free = std::max(free, order.TakenUntil());
    return free;
}

void sche::GetPendingOders(const QStringList &machines, QStringList &intervals) {
    // Cutting the 14 characters of the stamp leaves the machine, so one query serves the whole
    // list of machines.
    const QString pending =
        u"Status>0 AND Status<4 AND LEFT(MachDate,CHAR_LENGTH(MachDate)-14) IN (%1)"_s.arg(
            sqlTextList(machines));
    // Keyed in upper case, and looked up so below, because a machine may be written differently in
    // its orders and in the list.
    QHash<QString, QStringList> orders;
    for (const sche &order : record::load<sche>({.table = u"Sche"_s, .where = pending})) {
        if (const QString end = order.TakenUntil(); !end.isEmpty()) // without one the calendar can't show it
            orders[order.Id_Mach().toUpper()]
                << QStringList{order.OrderId, order.TakenSince(), end}.join(u'|');
    }
    for (const QString &machine : machines) {
        // Each text holds a machine, a colon and its intervals separated by tabs. An existing text
        // is extended, and a machine with neither text nor orders still gets one that ends at the
        // colon.
        const auto known = std::find_if(intervals.begin(), intervals.end(), [&](const QString &one) {
            return one.contains(u':') && one.section(u':', 0, 0) == machine;
        });
        QStringList all;
        if (known != intervals.end())
            all = known->section(u':', 1).split(u'\t', Qt::SkipEmptyParts);
        for (const QString &order : orders.value(machine.toUpper())) {
            // Inserting before the first later start keeps a sorted list sorted: a start at 10:00
            // goes between 10:00 and 12:00, after the equal one.
            const auto place = std::find_if(
                all.begin(), all.end(), [&](const QString &one) { return startOf(one) > startOf(order); });
            all.insert(place, order);
        }
        const QString text = machine + u':' + all.join(u'\t');
        // The iterator is still valid, as nothing has been added to intervals since it was found.
        if (known == intervals.end())
            intervals << text;
        else
            *known = text;
    }
}

bool sche::GetCyclesByProcessAndDateAndTime(const QString &machine, const QString &dateTime, float &cycleTime,
                                            float &cycleQuantity) {
    sche order;
    const EdbRows last({.table = u"Sche"_s,
                        .fields = u"CycleT,CycleQ"_s,
                        .where = machineUntil(machine, dateTime),
                        .orderBy = u"MachDate DESC,Id"_s,
                        .limit = 1});
    // Goes by the planned start, whether or not the order was at work. If no row is found,
    // takeCycles isn't reached and the caller's values stay, whereas ActiveGetCycles sets them to
    // 0.
    return last && record::read(last.number(), order) && takeCycles(order, cycleTime, cycleQuantity);
}

bool sche::ActiveGetCycles(const QString &machine, const QString &dateTime, float &cycleTime,
                           float &cycleQuantity) {
    return takeCycles(orderOfPieces::atWork(machine, dateTime), cycleTime, cycleQuantity);
}

// --- Lookups

QString sche::GetMachById(const QString &id) {
    const auto order = firstOf(byId(id), u"MachDate"_s);
    return order ? order->Id_Mach() : QString();
}

int sche::GetStatusById(const QString &id) {
    const auto order = firstOf(byId(id), u"Status"_s);
    // 0 is returned both for an order in status 0 and for an unknown id.
    return order ? order->Status : 0;
}

bool sche::GetOrderAndProdById(const QString &id, QString &order, QString &product, QString *operation) {
    const auto found = firstOf(byId(id), u"OrderId,Id_Prod"_s);
    if (!found)
        return false;
    // Order() and Operation() have to manage with the stored number, the only column loaded
    // besides the product. On a miss the results stay untouched.
    order = found->Order();
    product = found->Id_Prod;
    if (operation)
        *operation = found->Operation();
    return true;
}

bool sche::GetCyclesById(const QString &id, float &cycleTime, float &cycleQuantity) {
    const auto order = firstOf(byId(id), u"CycleT,CycleQ"_s);
    if (!order)
        return false;
    // The values are passed on as stored, even if one is 0, unlike in takeCycles.
    cycleTime = order->CycleT;
    cycleQuantity = order->CycleQ;
    return true;
}

bool sche::GetUnfinishedByOrderId(const QString &id, const QString &orderId) {
    // The order itself is left out, so the answer concerns other rows with the same number; one
    // that isn't in status 5 is enough.
    return firstOf(byNumber(orderId) + u" AND Id<>"_s + sqlText(id) + u" AND Status<>5"_s, u"Status"_s)
        .has_value();
}

QString sche::GetResultByOrderId(const QString &orderId) {
    const auto order = firstOf(byNumber(orderId), u"Id_Prod"_s);
    return order ? order->Id_Prod : QString();
}

QList<sche> sche::GetScheIdAndStatusByOrderId(const QString &orderId) {
    return record::load<sche>(
        {.table = u"Sche"_s, .fields = u"Id,Status,Id_Author"_s, .where = byNumber(orderId)});
}

// The last one of the table's order counts.
static bool loadLast(const QString &condition, sche &target) {
    // MachDate begins with the machine, so the machine decides before the time: a row of M2 wins
    // over a later one of M1.
    const EdbRows rows(
        {.table = u"Sche"_s, .where = condition, .orderBy = u"MachDate DESC,Id DESC"_s, .limit = 1});
    return rows && record::read(rows.number(), target);
}

bool sche::GetRecordByRef(const QString &reference) {
    // An empty reference would match orders that have none, so it is refused before the query. A
    // miss leaves this object as it was.
    return !reference.isEmpty() && loadLast(u"Ref="_s + sqlText(reference), *this);
}

bool sche::GetRecordByComment(const QString &beginning) {
    // The start of the comment is compared as plain text, so a percent sign or underscore in the
    // beginning has no special meaning, as it would with LIKE.
    return !beginning.isEmpty() &&
           loadLast(u"LEFT(Comment,CHAR_LENGTH(%1))=%1"_s.arg(sqlText(beginning)), *this);
}

bool sche::checkIfStartingProduction(const QString &machine, const QString &orderId,
                                     const QString &dateTime) {
    return ScstSet::checkIfStarting(orderId, machine, dateTime);
}

QString sche::getLastWorkingDateTime(const QString &orderId) {
    const auto order = firstOf(byNumber(orderId), u"Id,MachDate"_s);
    Scst period;
    // The period is looked up only if an order was found. Otherwise, or if it never worked there,
    // the text is empty.
    return order && period.getLastByMachineAndStatus(order->Id, order->Id_Mach(), Scst::Working)
               ? period.Created
               : QString();
}

bool sche::FindFirstFAI(const QString &id, QString &machDate) {
    machDate.clear();
    // Loading the order fills this object, from which machine and start are taken below, so it has
    // to come first.
    if (!GetRecordById(id) || !Mach::GetLimProdToSche(Id_Mach()))
        return false;
    machDate = Tstu::MachFindFirstFAI(Id_Mach(), Started, VarnekUtiCommon::GetNowStamp());
    return !machDate.isEmpty();
}

QString sche::ProdGetUnit(int index, const QString &units, const QString &orderId) {
    // A value stored for the order itself comes before the list. Otherwise index 1 of "pcs,kg"
    // gives kg and index 5 an empty text, while "pcs" without a comma serves for any index.
    const auto order = orderId.isEmpty() ? std::nullopt : firstOf(byNumber(orderId), u"Id"_s);
    const QString own = order ? columnTexts({.table = u"PrFi"_s,
                                             .fields = u"Val"_s,
                                             .where = u"z9prfi.Id2="_s + sqlText(order->Id),
                                             .join1 = u"ProF"_s,
                                             .whereJoin1 = u"z9prfi.Id_Field=z9prof.Id AND z9prof.FClass=1"_s,
                                             .limit = 1},
                                            "Val")
                                    .value(0)
                              : QString();
    if (!own.isEmpty() || !units.contains(u','))
        return own.isEmpty() ? units : own;
    return units.split(u',').value(index);
}

bool sche::LoadFilter(const QString &filter, const QString &productDescription) const {
    bool hasTerm = false;
    for (const QString &part : filter.split(u',')) {
        const QString term = part.trimmed();
        if (term.isEmpty())
            continue;
        // One matching term is enough. A filter of blanks and commas has no term at all and lets
        // the order pass, which differs from having terms that match nothing.
        hasTerm = true;
        for (const QString &text : {OrderId, Id_Prod, Comment, Ref, productDescription}) {
            if (Pieces::StrIncludesWords(text, false, {term}))
                return true;
        }
    }
    return !hasTerm;
}

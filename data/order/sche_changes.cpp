/*
 * Writes changes of work orders: whole records, single columns, quantities, and the notices that
 * tell persons about them. Pieces made pass through UpdateOrder, which locks the order, adds to it
 * and to its history, and reports when the target is reached. When an order gets another number,
 * MoveRecords renames what was recorded and then has the orders of both numbers counted anew.
 */
#include "data/order/sche.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/area/LiMa.h"
#include "data/area/links.h"
#include "data/machine/Mach.h"
#include "data/order/Scst.h"
#include "data/order/linkedRecords.h"
#include "data/order/orderOfPieces.h"
#include "data/order/quantities.h"
#include "data/people/Pers.h"
#include "data/record/Regi.h"
#include "data/record/erpLedger.h"
#include "data/recordChanges.h"
#include "data/recordsById.h"
#include "data/stationNotices.h"

using namespace Qt::StringLiterals;

namespace {

ChangeRecord update() {
    return ChangeRecord::update(u"Sche"_s);
}

// Adds the person and time to the assignments; the condition is added afterwards, as UpdateComment
// does.
ChangeRecord signedByUser(ChangeRecord assignments) {
    return assignments.setKey(u"Id_Mod"_s, program().person.Id)
        .set(u"Modified"_s, VarnekUtiCommon::GetNowStamp());
}

// Quantities are shown with three decimals; small ones count as they are.
bool reaches(double quantity, double target) {
    // Both sides are rounded to thousandths: for a target of 10, 9.9996 is enough (10000 >= 10000)
    // and 9.9994 is not (9999). A target of 0.0004 would round to 0 and be reached by nothing made
    // at all, so such targets are compared unrounded. A target of zero or less is never reached.
    constexpr double shown = 1000;
    const double goal = std::round(target * shown);
    return target > 0 && (goal > 0 ? std::round(quantity * shown) >= goal
                                   : quantity > target || quantities::isSame(quantity, target));
}

QString noticeText(const sche::ChangeNotice &notice) {
    switch (notice.type) {
    case sche::StatusAsked:
        return VarnekLan::GetMessageText(u"OrderChangeStatusRequest"_s, notice.orderId,
                                         Scst::StatusText(notice.newStatus));
    case sche::HasMoved:
        return VarnekLan::GetMessageText(
            u"OrderRescheduleMsg"_s, notice.orderId,
            notice.machine + u'-' +
                VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + notice.machine, u"Desc"_s));
    case sche::HasPrefinished:
    case sche::HasEnded:
    case sche::HasChanged:
        return VarnekLan::GetMessageText(u"OrderChangeStatusMsg"_s, notice.orderId,
                                         Scst::StatusText(notice.previousStatus),
                                         Scst::StatusText(notice.newStatus));
    default:
        return {};
    }
}

QString fullNoticeText(const sche::ChangeNotice &notice) {
    constexpr qsizetype longest = 341; // of the column
    QString text = noticeText(notice);
    if (!notice.comment.isEmpty())
        text += u"\r\n"_s + VarnekLan::TranslateText(u"lblOrder"_s) + u' ' + notice.comment;
    // The dots count towards the limit: 400 characters become 338 and the three dots, while a text
    // of exactly 341 stays whole.
    return text.size() > longest ? text.left(longest - 3) + u"..."_s : text;
}

// The message and the order that leads to it.
bool tellPerson(const sche::ChangeNotice &notice, const QString &person, const QString &text) {
    return runInTransaction([&] {
        Regi message{.DestinationType = Regi::Person,
                     .Destination = person,
                     .DateTime = VarnekUtiCommon::GetNowStamp(),
                     .Level = quint8(notice.type),
                     .Id_Author = notice.sender,
                     .Id_Mach = notice.machine,
                     .Subject = text,
                     .Link = u"Sche"_s + notice.order,
                     .PopUp = 1};
        // Each receiver's message writes the same Link column, so with several receivers the order
        // ends up with the link of the last one stored.
        QString link;
        return message.Insert(&link) &&
               VarnekCom::SendChange(u"Upd Sche "_s + notice.order + u" link"_s,
                                     update().setKey(u"Link"_s, link).where(u"Id"_s, notice.order));
    });
}

// Takes the order by its id if one is given, else looks for the one of that number on the machine
// at that moment. Either way it asks for a lock, because the caller computes the new quantity from
// the one read here. An empty result means that there is no such order; requireAnswer() keeps a
// failed query from looking the same.
std::optional<sche> locked(const sche::Quantity &made) {
    if (made.order.isEmpty())
        return orderOfPieces::ofNumber(made.machine, made.orderId, made.dateTime, orderOfPieces::Lock,
                                       made.onlyWorking);
    sche order;
    const bool isThere = order.LockRecordById(made.order);
    requireAnswer();
    return isThere ? std::optional(order) : std::nullopt;
}

// A recurring order counts from its last start on, perhaps at another machine than these pieces are of.
bool isOfLastStart(const sche &order, const sche::Quantity &made) {
    // Looks for the latest start on the pieces' machine up to their time. If the order started at
    // 06:00 and again at 14:00, pieces of 13:50 find the start of 06:00, which is before Started,
    // and do not count. Stamps can be compared as text because their length is fixed and the year
    // comes first.
    const auto work = edb().query(
        u"SELECT MAX(Created) FROM z9scst WHERE Id2=? AND Id_Mach=? AND Status=? AND Created<=?"_s,
        {order.Id, made.machine, Scst::Working, made.dateTime});
    requireAnswer();
    return work && work->text(0, 0) >= order.Started;
}

} // namespace

// Uses the same rounding as UpdateOrder, so both agree on when an order is complete.
bool sche::isComplete() const {
    return reaches(Qt, Target);
}

// Id_Sche and Work are stored empty; the caller's record keeps its values, as only the copy is
// cleared.
bool sche::Insert(QString *error) const {
    sche added = *this;
    added.Id_Sche.clear();
    added.Work.clear();
    return record::sendNew(added, error);
}

bool sche::Update(Written written, QString *error) const {
    // What only the insert or the station writes.
    QByteArrayList others{"Id_Sche", "Work", "IFlag", "IDateTime"};
    // Pieces may have been added since this record was loaded, and writing its old quantity would
    // lose them.
    if (!written.quantity)
        others << "QT";
    if (!written.estimate)
        others << "Esti"
               << "EstiDateTime";
    return record::sendUpdate<sche>(Id, record::assignments(*this, "Id", others), error);
}

bool sche::UpdateFields(const QString &id, ChangeRecord assignments, QString *error) {
    return record::sendUpdate<sche>(id, signedByUser(std::move(assignments)), error);
}

// Not signed: Id_Mod and Modified stay, unlike in UpdateFields.
bool sche::Update_Line(const QString &line, QString *error) const {
    return record::sendUpdate<sche>(Id, update().setKey(u"Id_Line"_s, line), error);
}

bool sche::FollowMachine(const QString &machine, const QString &line, QString *error) {
    QStringList lines = links::firstsOf(links::tableOf<LiMa>(), machine);
    lines.removeAll(u"0"_s); // the top
    // Must come before the test for an empty list, since a failed query would otherwise pass for a
    // machine without areas.
    requireAnswer();
    if (lines.isEmpty())
        return true;
    // The given area is taken only if the machine really belongs to it. With areas A and B, B
    // stays B, while C or an empty one becomes A.
    const QString place = lines.contains(line, Qt::CaseInsensitive) ? line : lines.first();
    // Orders that already are in one of the machine's areas keep it. The list for NOT IN cannot be
    // empty here, which SQL would refuse.
    const QList<sche> orders =
        record::load<sche>({.table = u"Sche"_s,
                            .where = u"%1 AND Status<=%2 AND Id_Line NOT IN (%3)"_s.arg(
                                machineRange(machine), QString::number(Scst::Paused), sqlTextList(lines))});
    requireAnswer();
    // Stops at the first order that fails. No transaction is opened here, so undoing the earlier
    // ones takes one of the caller's.
    return std::ranges::all_of(orders, [&](const sche &order) { return order.Update_Line(place, error); });
}

// An off-line terminal may start the order under its former number. What is recorded for that goes along,
// unless others have it, too.
static bool moveLateRecords(const QString &id, const QString &former, const QString &orderId,
                            QString *error) {
    const auto orders = answerTo(
        u"SELECT Id,Created FROM z9sche WHERE OrderId=? UNION SELECT Id,'' FROM z9sche_h WHERE OrderId=?"_s,
        {former, former});
    // The records carry only the number, not the order's id. They can be assigned only if this
    // order alone has the former number, counting the history table too; a second holder gives a
    // second row, and nothing is moved.
    if (former.isEmpty() || orders->rowCount() != 1 || orders->text(0, 0) != id)
        return true;
    // MachDate is the machine followed by a stamp of 14 characters, so cutting these off leaves
    // the machine. Each machine gives one row with its first and last record after the order was
    // created.
    const auto late = answerTo(
        u"SELECT LEFT(MachDate,CHAR_LENGTH(MachDate)-14),MIN(RIGHT(MachDate,14)),MAX(RIGHT(MachDate,14)) "
        u"FROM "
        "z9tspr WHERE PN=? AND RIGHT(MachDate,14)>? GROUP BY 1"_s,
        {former, orders->text(0, 1)});
    for (int i = 0; i < late->rowCount(); ++i) {
        const QString machine = late->text(i, 0);
        // The end is put just after the last record, so that the range still includes it.
        const QString time =
            machineRange(machine, late->text(i, 1), VarnekUtiCommon::StampAfter(late->text(i, 2), 1));
        if (Mach::IsLinkedWithErp(machine) && !erpLedger::settleNumber(time, former, orderId))
            return false;
    }
    const auto move = [&](const QString &table) {
        return VarnekCom::SendChange(u"Upd %1 PN"_s.arg(table),
                                     ChangeRecord::update(table)
                                         .setKey(u"PN"_s, orderId)
                                         .where(u"PN"_s, former)
                                         .where(u"MachDate"_s, orders->text(0, 1), u"(RG)"_s),
                                     error);
    };
    // Inspections are moved even when the query above found no production records.
    return move(u"TSPR"_s) && move(u"Ctrl"_s);
}

bool sche::MoveRecords(const QString &id, const QString &former, const QString &orderId, QString *error) {
    // Other orders may have worked under the same number; their periods are left alone.
    for (const orderOfPieces::Work &work : orderOfPieces::workOn(former)) {
        if (work.Id2 != id)
            continue;
        // A period that is still open gets "21" as its end. As text this sorts after every stamp
        // that begins with 20, so the conditions below need no special case.
        const QString end = work.countsUntil.isEmpty() ? u"21"_s : work.countsUntil; // of this century
        if (Mach::IsLinkedWithErp(work.Id_Mach) &&
            !erpLedger::settleNumber(machineRange(work.Id_Mach, work.Created, end), former, orderId))
            return false;
        // The order may go on for so long that its first records are old ones. Inspections also begin with
        // its stop.
        for (const QString &table : {u"TSPR"_s, u"TSPR_h"_s, u"Ctrl"_s, u"Ctrl_h"_s}) {
            // For a period from 08:00 to 10:00, a TSPR record of 10:00 stays, as it belongs to
            // what follows, but a Ctrl record of 10:00 goes along.
            const ChangeRecord change =
                ChangeRecord::update(table)
                    .setKey(u"PN"_s, orderId)
                    .where(u"PN"_s, former)
                    .where(u"MachDate"_s, work.Id_Mach + work.Created, u">="_s)
                    .where(u"MachDate"_s, work.Id_Mach + end, table.startsWith(u"Ctrl") ? u"<="_s : u"<"_s);
            if (!VarnekCom::SendChange(u"Upd %1 PN"_s.arg(table), change, error))
                return false;
        }
    }
    // Some of the new number may have waited for it, and others of these numbers share theirs anew.
    return moveLateRecords(id, former, orderId, error) && CountLater(former) && CountLater(orderId);
}

void sche::UpdateComment(const QString &id, const QString &comment) {
    const ChangeRecord change = signedByUser(update().set(u"Comment"_s, comment)).where(u"Id"_s, id);
    if (!VarnekCom::SendChange(u"Upd Sche "_s + id + u" comment"_s, change))
        record::tellRefused(VarnekLan::TranslateText(u"Schedule"_s));
}

bool sche::UpdateOrder(const Quantity &made, QString &complete) {
    // Other terminals add to the same order.
    QString reached;
    // Lock, quantity and history share one transaction, so neither sum is stored without the
    // other.
    const bool added = runInTransaction([&] {
        const std::optional<sche> order = locked(made);
        if (!order)
            return true;
        // Pieces from an earlier run of a recurring order leave its quantity alone, but still go
        // into the history.
        const bool counts = order->Recurring == 0 || isOfLastStart(*order, made);
        // With 90 made of 100, 10 good pieces give 100 and reach the target; 10 scrap pieces give
        // 80.
        const double quantity = order->Qt + (made.kind == Good ? made.quantity : -made.quantity);
        const bool canEnd = counts && order->Status < Scst::Ended;
        // Set in both cases, so that nothing would remain from before if this body were run again.
        reached = canEnd && reaches(quantity, order->Target) ? order->Id : QString();
        return (!counts || UpdateFields(order->Id, update().set(u"QT"_s, quantity))) &&
               Scst::UpdateQuantity(order->Id, made.dateTime, made.quantity, made.kind, made.machine);
    });
    // Handed out only once the transaction has succeeded; otherwise the caller's value stays.
    // Scrap never completes an order: 5 taken off 120 leave 115 of 100, but that target was
    // reached before.
    if (made.kind == Good && added && !reached.isEmpty())
        complete = reached;
    return added;
}

bool sche::AskToCount() const {
    return stationNotices::countOrder({Id_Mach(), Id});
}

// An empty number would match every order that has none, so nothing is asked for. The first
// request that fails ends the loop, and the orders after it are not asked about.
bool sche::CountLater(const QString &orderId) {
    if (orderId.isEmpty())
        return true;
    const QList<sche> orders =
        record::load<sche>({.table = u"Sche"_s, .where = u"OrderId="_s + sqlText(orderId)});
    return std::all_of(orders.begin(), orders.end(), [](const sche &order) { return order.AskToCount(); });
}

bool sche::DelAllByRef(const QString &prefix, const QString &olderThan) {
    if (prefix.isEmpty())
        return true; // it would be every old order
    const QString older = sqlText(olderThan);
    QStringList ids;
    // An order that was never changed has an empty Modified, which is less than any stamp, so
    // Created alone decides about it.
    EdbRows rows({.table = u"Sche"_s,
                  .fields = u"Id,Ref"_s,
                  .where = keyBegins(prefix, u"Ref"_s) + u" AND Modified<%1 AND Created<%1"_s.arg(older)});
    // Leaves before anything is deleted when the list could not be read.
    if (rows.failed())
        return false;
    for (; rows; rows.next()) {
        // This comparison respects letter case, so a row that the database matched more loosely is
        // kept.
        if (rows.text("Ref").startsWith(prefix))
            ids << rows.text("Id");
    }
    return ids.isEmpty() || modMain::DeleteLinkedRecords(ids.join(u','));
}

bool sche::SendMessageOnScheduledChange(const ChangeNotice &notice) {
    const QString text = fullNoticeText(notice);
    QStringList receivers = notice.receivers;
    receivers.removeDuplicates();
    // Loads all receivers at once; the result is keyed by ids in upper case, hence toUpper()
    // below.
    const QHash<QString, Pers> persons = record::loadByIds<Pers>(receivers);
    bool allTold = true;
    for (const QString &id : std::as_const(receivers)) {
        const auto person = persons.constFind(id.toUpper());
        // Persons who are unknown or have Notify 0 are passed over and do not count as failures.
        // The &= still calls tellPerson after a failure, so the remaining persons get their
        // message.
        if (person != persons.constEnd() && person->Notify != 0)
            allTold &= tellPerson(notice, person->Id, text);
    }
    return allTold;
}

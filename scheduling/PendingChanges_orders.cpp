// Writes new and changed orders with their history, and tells whom it concerns.
#include "comm/VarnekCom.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/productStandards.h"
#include "data/order/RouteStep.h"
#include "data/order/Scst.h"
#include "data/order/linkedRecords.h"
#include "data/order/orderHistory.h"
#include "data/people/Pers.h"
#include "data/record/Tstu.h"
#include "data/record/erpLedger.h"
#include "data/record/orderQuantities.h"
#include "data/record/tsio.h"
#include "data/record/usedMaterials.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"
#include "data/recordsById.h"
#include "data/stationNotices.h"
#include "scheduling/PendingChanges.h"
#include "scheduling/orderChanges.h"
#include "scheduling/periodProduction.h"
#include "scheduling/scheduleFields.h"

using namespace Qt::StringLiterals;

namespace {

// --- History

bool enter(const sche &order, int status, const QString &stamp, QString &error) {
    // The stamp is the moment at which the status began, which need not be now; the author is
    // whoever is logged on.
    Scst period{.Id2 = order.Id,
                .Id_Mach = order.Id_Mach(),
                .Status = quint8(status),
                .Id_Author = program().person.Id,
                .Created = stamp,
                .DueDate = order.DueDate};
    return period.Insert(&error);
}

// Without a former stamp there is no period to move, so one is entered; otherwise the period that
// began at the former stamp gets the new stamp and status.
bool moveOrEnter(const sche &order, int status, const QString &before, const QString &after, QString &error) {
    return before.isEmpty() ? enter(order, status, after, error)
                            : Scst::UpdateCreatedAndStatus(order.Id, before, after, status);
}

// Covers all periods of the order until the caller narrows it by further conditions.
ChangeRecord removePeriods(const sche &order) {
    return ChangeRecord::remove(u"Scst"_s).where(u"Id2"_s, order.Id);
}

// Somebody has corrected when the order started or ended.
bool correctHistory(const sche &before, const sche &order, QString &error) {
    // Runs inside the transaction of update(), so a false from here also takes back what was
    // already changed.
    const QString subject = u"Del Scst "_s + order.Id;
    if (order.Started.isEmpty() && order.Ended.isEmpty() && order.Status <= Scst::Scheduled) {
        // Planned again: only the periods as a scheduled one stay.
        return VarnekCom::SendChange(
                   subject, removePeriods(order).where(u"Status"_s, int(Scst::Scheduled), u">"_s), &error) &&
               VarnekCom::SendChange(
                   subject, removePeriods(order).where(u"Status"_s, int(Scst::Scheduled), u"<"_s), &error);
    }
    // Only a start that is set and differs is entered here; one that was cleared passes on to the
    // end.
    if (!order.Started.isEmpty() && order.Started != before.Started &&
        !moveOrEnter(order, Scst::Working, before.Started, order.Started, error))
        return false;
    if (order.Ended.isEmpty()) {
        // An order that had ended and works again loses the period that began at its former end,
        // on its former machine. Otherwise that period would still follow the working one.
        const bool runsAgain = order.Status == Scst::Working && !before.Ended.isEmpty();
        return !runsAgain || VarnekCom::SendChange(subject,
                                                   removePeriods(order)
                                                       .where(u"Id_Mach"_s, before.Id_Mach())
                                                       .where(u"Created"_s, before.Ended),
                                                   &error);
    }
    return order.Ended == before.Ended || moveOrEnter(order, order.Status, before.Ended, order.Ended, error);
}

// What it has made together with others is shared anew.
bool shareAnew(const sche &before, const sche &order) {
    // An empty stamp stands for now. If an order that was still running gets 10:00 as its end, the
    // time between now and 10:00 is counted again; equal stamps need nothing.
    const auto isAsked = [&](const QString &former, const QString &stamp) {
        const QString now = VarnekUtiCommon::GetNowStamp();
        return former == stamp ||
               orderQuantities::countLater(order.OrderId, before.Id_Mach(), former.isEmpty() ? now : former,
                                           stamp.isEmpty() ? now : stamp);
    };
    return isAsked(before.Started, order.Started) && isAsked(before.Ended, order.Ended);
}

// Orders that work together share what they make by their targets: all of this time by the new one, or they
// would not be complete together.
bool shareByTarget(const sche &order, QString &error) {
    // Without a working period on this machine there is nothing to share, which counts as success.
    // Otherwise the target is put on that period before the count from its beginning until now,
    // which is to go by it.
    Scst work;
    return !work.getLastByMachineAndStatus(order.Id, order.Id_Mach(), Scst::Working) ||
           (Scst::Update(work.Id, ChangeRecord::update(u"Scst"_s).set(u"Target"_s, order.Target), &error) &&
            orderQuantities::countLater(order.OrderId, work.Id_Mach, work.Created,
                                        VarnekUtiCommon::GetNowStamp()));
}

// A status that came without a time, and another machine, hold from now on. Else the machine would go on with
// the order for ever.
bool enterStatus(const sche &order, QString &error) {
    // The Id decides between periods with the same stamp.
    const auto last = edb().query(
        u"SELECT Status,Id_Mach FROM z9scst WHERE Id2=? ORDER BY Created DESC,Id DESC LIMIT 1"_s, {order.Id});
    requireAnswer();
    // correctHistory runs earlier and may have entered this very status with the typed time; then
    // the last period fits and no second one is added. A change of machine alone is enough for a
    // new period.
    return (last->rowCount() > 0 && last->text(0, 0).toInt() == order.Status &&
            last->text(0, 1).compare(order.Id_Mach(), Qt::CaseInsensitive) == 0) ||
           enter(order, order.Status, VarnekUtiCommon::GetNowStamp(), error);
}

// --- What goes with it

bool moveMaterials(const sche &order, QString &error) {
    // Inputs and outputs carry the MachDate of their order, so they must follow when it moves.
    return VarnekCom::SendChange(
        u"Upd TSIO"_s,
        ChangeRecord::update(u"TSIO"_s).setKey(u"MachDate"_s, order.MachDate).where(u"Id2"_s, order.Id),
        &error);
}

// A failed lookup gives nobody, and notify() then sends nothing; the order is written all the
// same.
QStringList schedulersOf(const sche &order) {
    QStringList persons;
    return Pers::ResponsiblesActive(order.Id_Mach(), order.Id_Line, program().person.Id, Pers::SchedulesAreas,
                                    persons)
               ? persons
               : QStringList();
}

void notify(const sche &order, const QStringList &receivers, int type, int statusBefore = 0,
            int statusNow = 0) {
    if (receivers.isEmpty())
        return;
    sche::SendMessageOnScheduledChange({.sender = program().person.Id,
                                        .machine = order.Id_Mach(),
                                        .order = order.Id,
                                        .orderId = order.OrderId,
                                        .comment = order.Comment,
                                        .receivers = receivers,
                                        .type = type,
                                        .previousStatus = statusBefore,
                                        .newStatus = statusNow});
}

void notifyOfChange(const sche &before, const sche &order) {
    // Status and move are told separately, so an order that changes both causes two messages.
    if (before.Status != order.Status)
        notify(order, schedulersOf(order), sche::HasChanged, before.Status, order.Status);
    // A draft tells nobody of a move, nor does a new time on the same machine.
    if (order.Status == Scst::Draft || order.Id_Mach() == before.Id_Mach())
        return;
    QStringList receivers;
    // People of the former machine are asked for first, since the order disappears from there.
    if (!before.Id_Mach().isEmpty()) {
        receivers = CurrentPerson().CheckUserProcessRelation(before.Id_Mach());
        Pers::ResponsibleValidated(program().person.Id, receivers);
    }
    receivers << schedulersOf(order);
    // Somebody who belongs to both machines gets one message.
    receivers.removeDuplicates();
    notify(order, receivers, sche::HasMoved);
}

// --- Other programs

void tellStatus(const sche &order) {
    // Called after every successful update, even if the status stayed the same; up to Scheduled
    // there is nothing to tell.
    if (order.Status <= Scst::Scheduled)
        return;
    stationNotices::orderWasCorrected({order.Id_Mach(), order.Id}, order.Status);
    // The last argument is false only for a cancelled order.
    if (order.Status > Scst::Working)
        erpLedger::tellStatus(order.Id, order.Status, order.Status != Scst::Cancelled);
}

// --- What others have done

// The order, who has changed it last, when, and what it is now.
QStringList lastChangeOf(const sche &order, bool ofStatus) {
    const auto last = edb().query(
        u"SELECT Id_Author,Created,Status FROM z9scst WHERE Id2=? ORDER BY Created DESC,Id DESC LIMIT 1"_s,
        {order.Id});
    // The last period names the person only if it has the present status and, unless the status
    // itself is the question, isn't older than the record. With a period of 09:00 and a record
    // modified at 10:00, the record's own person and time are shown.
    const bool isOfStatus = last && last->rowCount() > 0 && last->text(0, 2).toInt() == order.Status &&
                            (ofStatus || last->text(0, 1) >= order.Modified);
    QStringList person{isOfStatus ? last->text(0, 0) : order.Id_Mod};
    CurrentPerson().AddNameAndLastNameToList(person);
    return {order.OrderId, person.first(),
            modMain::DateWithMidnight(isOfStatus ? last->text(0, 1) : order.Modified),
            Scst::StatusText(order.Status)};
}

// Any answer but Yes keeps what others have stored.
bool mayOverwrite(const sche &order) {
    return VarnekLan::showFilledMessage(u"OrderChangedMeanwhile"_s, lastChangeOf(order, false)) ==
           VarnekLan::Yes;
}

// The machine and the area that the planner has chosen may be gone, or have another id: nobody would see the
// order there. The others can be written.
bool isPlaceGone(const std::optional<sche> &shown, const sche &order, QString &error) {
    // A new order has no shown and counts as moved. One that stays where it was isn't checked, so
    // a change of something else can still be written.
    const bool isMoved = !shown || order.MachDate != shown->MachDate;
    if (isMoved && !order.Id_Mach().isEmpty() && !Tstu::HoldToRecord(order.Id_Mach(), &error))
        return true;
    if ((shown && order.Id_Line == shown->Id_Line) || order.Id_Line.isEmpty() ||
        edb().ExistsRecordById(u"Line"_s, order.Id_Line))
        return false;
    // The lookup also finds nothing when the database gives no answer; that must not be taken for
    // an area that is gone.
    requireAnswer();
    error = VarnekLan::GetMessageText(u"NOTAREA"_s, order.Id_Line);
    return true;
}

// --- What belongs to the order

// before: the order as it was stored until now.
bool writeBelongings(const sche &order, const OrderBelongings &belongings, const sche &before,
                     QString &error) {
    FieldSet formerFields;
    // Another product needs this even without typed values, because the fields are prepared from
    // the order.
    if (!belongings.fields.isEmpty() || order.Id_Prod != before.Id_Prod) {
        const modFields::KeepFieldSet others;
        // Read before the new values are saved, since PassOnFields needs the former ones at the
        // end.
        modFields::ReadFieldValuesInto(formerFields, u"ProF"_s, u"PrFi"_s, order.Id);
        requireAnswer();
        modFields::PrepareOwnerFields(modGUI_Uti::FieldsOf(order));
        modGUI_Uti::TakeTypedFields(belongings.fields);
        if (!modFields::SaveFieldValues(u"PrFi"_s, order.Id_Mach(), {}, order.Id)) {
            error = VarnekLan::TranslateText(u"cmdFields"_s);
            return false;
        }
    }
    // Records prepared under a temporary owner become the order's by getting its id.
    const auto takeOver = [&](const QString &table, ChangeRecord change, const QString &owner) {
        return VarnekCom::SendChange(u"Upd "_s + table,
                                     change.setKey(u"Id2"_s, order.Id).where(u"Id2"_s, owner), &error);
    };
    // For an order from the list the stored target is the base unless the belongings name another
    // number.
    const double materialsFor = belongings.materialsFor.value_or(before.Target);
    // The order's own records go before the prepared ones take its id, or the deletion would take
    // both. The quantities follow afterwards: materials for 100 pieces and a target of 150 are
    // brought from 100 to 150, while equal numbers leave them alone. The route is replaced in the
    // same way, and the fields are passed on last.
    return (belongings.materials.isEmpty() ||
            (tsio::Delete(order.Id) &&
             takeOver(u"TSIO"_s, ChangeRecord::update(u"TSIO"_s).setKey(u"MachDate"_s, order.MachDate),
                      belongings.materials))) &&
           (materialsFor == order.Target ||
            tsio::RSchedule(order.Id, materialsFor, order.Id_Mach(), order.Target)) &&
           (belongings.route.isEmpty() ||
            (Rost::DeleteRoute(order.Id) &&
             takeOver(u"Rost"_s, ChangeRecord::update(u"Rost"_s), belongings.route))) &&
           modIO::PassOnFields(order.Id, order.Id_Mach(), formerFields);
}

// A refusal is told but doesn't stop the order. It is called ahead of the transaction, so what it
// stores stays even if the order is taken back.
void ensureStandard(const sche &order) {
    if (program().options->GenAutoMTP == 0 || order.Id_Mach().isEmpty() || order.Id_Prod.isEmpty())
        return;
    QString error;
    if (modMain::EnsureStandard(order.Id_Mach(), u"0"_s, order.Id_Prod, order.PlannedDate(), error).isEmpty())
        record::tellRefused(u"MTP2"_s);
}

void addOnce(QStringList &list, const QString &text) {
    if (!text.isEmpty() && !list.contains(text))
        list << text;
}

} // namespace

// --- Deleting

// False: it stays.
bool PendingChanges::mayDelete(const sche &order, bool hadBegun) {
    // Comes before the question of what was confirmed: even an order that the planner saw begun
    // stays while it works.
    if (order.Status == Scst::Working) {
        VarnekLan::showFilledMessage(u"OrderRunsMeanwhile"_s, lastChangeOf(order, true));
        return false;
    }
    // Asks only when the order was still waiting for the planner and has got beyond working since.
    return hadBegun || order.Status < Scst::Working || mayOverwrite(order);
}

// What the planner has confirmed is compared again under the lock: somebody may start an order meanwhile.
bool PendingChanges::applyDeletions() {
    // Each round reads, asks and deletes. It begins again when a status has changed between the
    // question and the lock.
    while (!m_deletedOrders.isEmpty() || !m_leftovers.isEmpty()) {
        const QHash<QString, sche> orders = record::loadByIds<sche>(m_deletedOrders.keys());
        if (!m_deletedOrders.isEmpty()) // else nobody was asked
            requireAnswer();
        for (const sche &order : orders) {
            if (mayDelete(order, m_deletedOrders.value(order.Id)))
                continue;
            // The wish to delete is given up rather than kept waiting, so the next round and the
            // next writing don't ask again.
            m_deletedOrders.remove(order.Id);
            m_isOverruled = true;
        }
        const QStringList deleted = m_deletedOrders.keys();
        // Ids of orders that were not found stay in the list, because records may still be stored
        // under them.
        const QStringList ids = deleted + m_leftovers;
        if (ids.isEmpty())
            break;
        // Tells the two reasons for a failed deletion apart: a changed status leads to another
        // round, anything else ends the writing.
        bool hasOther = false;
        const auto areStillSo = [&] {
            const QList<sche> now = record::loadFrom<sche>(
                u"SELECT * FROM z9sche WHERE Id IN (%1) FOR UPDATE"_s.arg(sqlTextList(ids)));
            requireAnswer();
            hasOther = std::any_of(now.begin(), now.end(), [&](const sche &order) {
                // Compares the status alone. Leftovers were not read before, so they have nothing
                // to be compared with. The keys of the hash are in upper case.
                const auto seen = orders.constFind(order.Id.toUpper());
                return seen != orders.constEnd() && seen->Status != order.Status;
            });
            return !hasOther;
        };
        if (modMain::DeleteLinkedRecords(ids.join(u','), areStillSo)) {
            for (const QString &id : deleted) {
                // An order that was no longer there has no machine or moment to tell the station
                // about.
                const auto order = orders.constFind(id.toUpper());
                if (order == orders.constEnd())
                    continue;
                addOnce(m_machines, order->Id_Mach());
                addOnce(m_moments, order->MachDate);
            }
            m_deletedOrders.clear();
            m_leftovers.clear();
        } else if (!hasOther) {
            // The lists are still filled, so a later apply() tries the same deletions again.
            return false;
        }
    }
    return true;
}

// --- Calendars

// Somebody may have entered a holiday since.
void PendingChanges::followCalendars() {
    // Each machine's calendar is read once, however many orders stand on it.
    QHash<QString, QList<Tstu::Interval>> calendars;
    for (Waiting &waiting : m_orders) {
        // An end that the planner hasn't changed isn't touched, nor one for which no calendar
        // could be read.
        if (!waiting.calendar || (waiting.shown && waiting.shown->EstiDateTime == waiting.order.EstiDateTime))
            continue;
        const QString machine = waiting.order.Id_Mach();
        if (!calendars.contains(machine))
            calendars.insert(machine, modScheOperations::calendarOf(machine));
        m_isOverruled |=
            modScheOperations::followCalendar(waiting.order, *waiting.calendar, calendars[machine]);
        // Kept with the order, so that another attempt after a refusal or failure moves the end
        // only for what has changed from here on.
        waiting.calendar = calendars[machine];
    }
}

// --- Persons

// Before the first order is written: afterwards others may stand where it did.
void PendingChanges::findCrews() {
    // New orders have no persons yet to take along.
    QStringList changed, moving;
    for (const Waiting &waiting : std::as_const(m_orders)) {
        if (!waiting.shown)
            continue;
        changed << waiting.order.Id; // with what others have changed, it may end at another time
        if (waiting.order.MachDate != waiting.shown->MachDate)
            moving << waiting.order.Id;
    }
    m_crews = plannedCrews::of(changed, moving);
}

// --- Writing

bool PendingChanges::applyOrders(const std::function<void(double done)> &showProgress) {
    // Fixed before the loop, because written orders leave the list.
    const qsizetype count = m_orders.size();
    // Comes first, as it may change the ends by which rooms and persons are judged.
    followCalendars();
    const bool writesPlanned = mayKeepRooms();
    findCrews();
    // With A, B and C waiting and B refused, A is taken from place 0, B stays there and next
    // becomes 1, where C is found.
    qsizetype next = 0; // what is refused stays before it
    for (qsizetype i = 0; i < count; ++i) {
        // Shown for every third order: with six orders at 1/6 and 4/6.
        if (showProgress && i % 3 == 0)
            showProgress(double(i + 1) / double(count));
        // A copy, because write() may replace the order by what was really stored.
        const sche wanted = m_orders[next].order;
        // Just the orders that still stand in the room found for them are held back; others are
        // written even after a No.
        const bool waits = !writesPlanned && m_rooms.value(wanted.Id) == wanted.MachDate;
        const Outcome outcome = waits ? Outcome::Refused : write(m_orders[next]);
        // What was written has left the list already; this order and those after it stay for
        // another attempt.
        if (outcome == Outcome::Failed)
            return false;
        if (outcome == Outcome::Refused) {
            ++next;
            continue;
        }
        const sche written = m_orders.takeAt(next).order;
        m_rooms.remove(written.Id);
        // From now on it is one of the known ones, or the next order on this machine would take it
        // for somebody else's.
        m_known[written.Id_Mach().toUpper()].insert(written.Id + written.MachDate);
        // Others' values may have been merged in or have won; then the window must show what is
        // stored.
        m_isOverruled |= !orderChanges::columns(wanted, written, true).isEmpty();
    }
    return true;
}

// Somebody else's, who was faster. So many of the changed orders had their turn.
std::optional<sche> PendingChanges::otherInRoomOf(const sche &order, qsizetype written) const {
    // Without a noted room, or after a Yes that removed it, nobody is looked for.
    if (m_rooms.value(order.Id) != order.MachDate) // or the planner has moved it since
        return {};
    const QSet<QString> known = m_known.value(order.Id_Mach().toUpper());
    // Reads those that end after the planned start; for an order without an end its due date
    // counts instead.
    const QList<sche> others = record::load<sche>(
        {.table = u"Sche"_s,
         .where = machineRange(order.Id_Mach()) +
                  u" AND Status<=3 AND (EstiDateTime>%1 OR (EstiDateTime='' AND DueDate>%1))"_s.arg(
                      sqlText(order.PlannedDate()))});
    requireAnswer();
    const auto movesAway = [&](const sche &other) { // as soon as its turn comes
        // Only orders whose turn is still to come make room. One that was refused stands before
        // written and stays where it is stored, so it counts. So does one that somebody has moved
        // since the planner saw it.
        const qsizetype place = placeOf(other.Id);
        return place >= written && m_orders[place].shown && m_orders[place].shown->MachDate == other.MachDate;
    };
    // Times that only touch don't overlap: 8 to 10 and 10 to 12 stand side by side.
    const auto isInside = [&](const sche &other) {
        return other.Id != order.Id && other.TakenSince() < order.TakenUntil() &&
               order.TakenSince() < other.TakenUntil() && !known.contains(other.Id + other.MachDate) &&
               !isDeleted(other.Id) && !movesAway(other);
    };
    const auto other = std::ranges::find_if(others, isInside);
    return other == others.end() ? std::nullopt : std::optional(*other);
}

bool PendingChanges::mayStand(const sche &order, const sche &other) {
    return VarnekLan::ShowMessage(u"MachinePlannedMeanwhile"_s, order.OrderId, other.OrderId,
                                  other.Id_Mach()) == VarnekLan::Yes;
}

// The orders that the program has planned stand in each other's former places: all of them wait when one
// can't come. False: they do.
bool PendingChanges::mayKeepRooms() {
    // Asks about the first conflict only, and that answer holds for all orders.
    for (const Waiting &waiting : std::as_const(m_orders)) {
        const auto other = otherInRoomOf(waiting.order, 0);
        if (!other)
            continue;
        const bool stands = mayStand(waiting.order, *other);
        m_isOverruled |= !stands;
        // After a Yes no rooms are left to check, so the single orders don't raise the question
        // again. After a No they stay, for applyOrders to know which ones wait.
        if (stands)
            m_rooms.clear();
        return stands;
    }
    return true;
}

// He has come while these were written.
PendingChanges::Outcome PendingChanges::writeBeside(Waiting &waiting, const sche &other) {
    // Asked after the transaction has ended, so no lock is held while the planner thinks.
    if (!mayStand(waiting.order, other)) {
        m_isOverruled = true;
        return Outcome::Refused;
    }
    // Without its room the order finds nobody in the second attempt, so this doesn't go round in
    // circles.
    m_rooms.remove(waiting.order.Id);
    return write(waiting);
}

PendingChanges::Outcome PendingChanges::write(Waiting &waiting) {
    ensureStandard(waiting.order);
    return waiting.shown ? update(waiting) : insert(waiting);
}

PendingChanges::Outcome PendingChanges::insert(Waiting &waiting) {
    const sche &order = waiting.order;
    // Set within the transaction and read after it, to tell why nothing was stored.
    bool hasNoPlace = false;
    std::optional<sche> other;
    QString error;
    const bool isStored = runInTransaction(
        [&] {
            // Takes author and time from the order, unlike enter(), which uses the person who is
            // logged on.
            Scst period{.Id2 = order.Id,
                        .Id_Mach = order.Id_Mach(),
                        .Status = order.Status,
                        .Id_Author = order.Id_Author,
                        .Created = order.Created,
                        .DueDate = order.DueDate};
            hasNoPlace = isPlaceGone({}, order, error);
            // Looked for again here, as somebody may have come since mayKeepRooms.
            other = hasNoPlace ? std::nullopt : otherInRoomOf(order, placeOf(order.Id));
            // A false takes all of it back, so no order is left without its first period or its
            // materials. entered shows whether the order was moved after its materials were
            // stored.
            return !hasNoPlace && !other && order.Insert(&error) && period.Insert(&error) &&
                   (order.MachDate == waiting.entered.MachDate || moveMaterials(order, error)) &&
                   writeBelongings(order, waiting.belongings, waiting.entered,
                                   error); // it may have been changed since
        },
        &error);
    if (other)
        return writeBeside(waiting, *other);
    if (!isStored) {
        VarnekLan::ShowMessage(u"79"_s, error);
        // A missing machine or area concerns this order alone, and the next ones go on; any other
        // error stops the writing.
        return hasNoPlace ? Outcome::Refused : Outcome::Failed;
    }
    if (order.Status != Scst::Draft && !order.Id_Mach().isEmpty())
        notify(order, schedulersOf(order), sche::HasMoved);
    addOnce(m_machines, order.Id_Mach());
    addOnce(m_moments, order.MachDate);
    return Outcome::Written;
}

void PendingChanges::dropBelongings(Waiting &waiting) {
    // Emptied as they are read, so that neither discard() nor another attempt refers to the
    // deleted records.
    const QStringList owners = std::exchange(waiting.belongings, {}).owners();
    if (!owners.isEmpty())
        modMain::DeleteLinkedRecords(owners.join(u','));
}

// Somebody else has changed the same meanwhile. What was written becomes the order that was waiting.
PendingChanges::Outcome PendingChanges::updateOverOthers(Waiting &waiting, const sche &stored) {
    if (stored.Status == Scst::Working && waiting.shown->Status != Scst::Working) {
        // What runs stays where and as it is; the rest of the change counts.
        VarnekLan::showFilledMessage(u"OrderRunsMeanwhile"_s, lastChangeOf(stored, true));
        m_isOverruled = true;
        // Remembered because the next call may give the order back the product that the machine is
        // working on.
        const QString product = waiting.order.Id_Prod;
        orderChanges::leaveToTheMachine(stored, *waiting.shown, waiting.order);
        // The typed fields, materials and route were meant for the other product.
        if (waiting.order.Id_Prod != product)
            dropBelongings(waiting);
        if (!waiting.belongings.isEmpty() ||
            !orderChanges::columns(*waiting.shown, waiting.order, waiting.withQuantity).isEmpty())
            return update(waiting);
        // Nothing of the change is left. Taking over the stored order and reporting it as written
        // removes it from the list.
        waiting.order = stored;
        return Outcome::Written;
    }
    if (!mayOverwrite(stored)) {
        // The planner has given way: the prepared records go, and the difference between wanted
        // and stored makes applyOrders note that the change was overruled.
        dropBelongings(waiting);
        waiting.order = stored;
        return Outcome::Written;
    }
    // Now the planner knows, and overwrites no more than that.
    if (waiting.shown->Status < Scst::Working && stored.Status > Scst::Working) {
        const bool goesOn = stored.Status == Scst::Paused; // then another machine may make the rest
        (goesOn ? orderChanges::leaveProgress : orderChanges::leaveToTheMachine)(stored, *waiting.shown,
                                                                                 waiting.order);
    }
    // The merge needs the former base, so shown is replaced only afterwards. With the confirmed
    // state as base, a further change by others leads to a new question.
    waiting.order = orderChanges::merge(*waiting.shown, waiting.order, stored, waiting.withQuantity);
    waiting.shown = stored;
    return update(waiting);
}

PendingChanges::Outcome PendingChanges::update(Waiting &waiting) {
    // before is the record as read under the lock, order what is to be stored after merging.
    sche before, order;
    bool hasNoPlace = false, isGone = false, isContradicted = false;
    std::optional<sche> other;
    QString error;
    const auto writeAll = [&] {
        hasNoPlace = isPlaceGone(waiting.shown, waiting.order, error);
        other = hasNoPlace ? std::nullopt : otherInRoomOf(waiting.order, placeOf(waiting.order.Id));
        if (hasNoPlace || other)
            return false;
        // From here the record is locked, so what is compared below is still true when it is
        // written.
        if (!before.LockRecordById(waiting.order.Id)) {
            // Without an answer the order is not gone; only after this check does a missing record
            // mean that.
            requireAnswer();
            isGone = true;
            return false;
        }
        isContradicted =
            orderChanges::contradict(*waiting.shown, waiting.order, before, waiting.withQuantity);
        if (isContradicted)
            return false;
        // If the planner has changed the machine and somebody else the comment, both changes stay.
        order = orderChanges::merge(*waiting.shown, waiting.order, before, waiting.withQuantity);
        const QByteArrayList changed = orderChanges::columns(before, order, waiting.withQuantity);
        // The columns that stay as they are, named so that the update leaves them out.
        QByteArrayList others;
        record::forEachColumn<sche>([&](const auto &column) {
            if (!changed.contains(column.name))
                others << column.name;
        });
        // An order that has started and changes its machine needs a new period even with the same
        // status.
        const bool goesOnElsewhere = !order.Started.isEmpty() && order.Id_Mach() != before.Id_Mach();
        const bool hasOtherTimes = order.Started != before.Started || order.Ended != before.Ended;
        // Each step is either not needed or must succeed, and the first failure takes back the
        // earlier ones. Times are corrected before the status is entered, since enterStatus looks
        // at the last period that this leaves.
        return (order.OrderId == before.OrderId ||
                sche::MoveRecords(order.Id, before.OrderId, order.OrderId, &error)) &&
               sche::UpdateFields(order.Id, record::assignments(order, "Id", others), &error) &&
               (!hasOtherTimes || (correctHistory(before, order, error) && shareAnew(before, order))) &&
               ((order.Status == before.Status && !goesOnElsewhere) || enterStatus(order, error)) &&
               (order.Status != Scst::Working || order.Target == before.Target ||
                shareByTarget(order, error)) &&
               (order.MachDate == before.MachDate || moveMaterials(order, error)) &&
               ((order.MachDate == before.MachDate && order.EstiDateTime == before.EstiDateTime) ||
                plannedCrews::move(m_crews.value(order.Id.toUpper()), before, order)) &&
               writeBelongings(order, waiting.belongings, before, error);
    };
    std::optional<orderHistory::Overlap> atWork;
    // A correction also gets those that are to be written after this one, as their stored times
    // are about to change.
    const auto steps = [&] {
        return waiting.correctsHistory() ? orderHistory::correct(waiting.order.Id, writeAll, atWork,
                                                                 corrections(placeOf(waiting.order.Id) + 1))
                                         : writeAll();
    };
    if (!runInTransaction(steps, &error)) {
        // The reasons are looked at one after the other; what remains without any of them is a
        // real failure.
        if (other)
            return writeBeside(waiting, *other);
        if (atWork) {
            VarnekLan::ShowMessage(u"3"_s, waiting.order.OrderId,
                                   VarnekLan::GetMessageText(u"StartTimeHadOtherOrder"_s, atWork->orderId));
            return Outcome::Refused;
        }
        if (isGone) {
            VarnekLan::ShowMessage(u"OrderGone"_s, waiting.order.OrderId);
            // Set here because the order itself stays as wanted, so the comparison in applyOrders
            // would find no difference.
            m_isOverruled = true;
            dropBelongings(waiting);
            return Outcome::Written;
        }
        if (!isContradicted) {
            record::tellRefused(VarnekLan::TranslateText(u"Schedule"_s), error);
            return hasNoPlace ? Outcome::Refused : Outcome::Failed;
        }
        // Outside the transaction, as the planner may be asked; a renewed update() locks and
        // compares again.
        return updateOverOthers(waiting, before);
    }
    // applyOrders takes this, with what was merged in, as the order that was written.
    waiting.order = order;
    // Only a start that was there and has become another has a record to move.
    if (!before.Started.isEmpty() && !order.Started.isEmpty() && order.Started != before.Started)
        moveStartRecord({.machine = before.Id_Mach(),
                         .from = before.Started,
                         .to = before.Ended,
                         .orderId = order.OrderId,
                         .product = order.Id_Prod},
                        order.Started);
    // Messages go out after the transaction, so nobody hears of a change that was taken back.
    notifyOfChange(before, order);
    tellStatus(order);
    for (const sche *plan : {&order, &before}) { // whoever had it hears that it is gone
        addOnce(m_machines, plan->Id_Mach());
        addOnce(m_moments, plan->MachDate);
    }
    return Outcome::Written;
}

void PendingChanges::tellStation() {
    // The list is emptied as it is read, so a later apply() doesn't tell the same moments again.
    for (const QString &moment : std::exchange(m_moments, {}))
        orderChanges::tellStation(moment);
    const QStringList machines = std::exchange(m_machines, {});
    // Without a changed machine neither the message nor the signals are sent.
    if (machines.isEmpty())
        return;
    const QString now = VarnekUtiCommon::GetNowStamp();
    VarnekCom::SendMessage(now, u"CENTRAL"_s, u"[AC]||"_s + machines.join(u','), {});
    for (const QString &machine : machines) // the station tells the other terminals
        emit plantChanges().changed(PlantChanges::Orders, machine, now);
}

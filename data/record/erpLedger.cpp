/*
 * Compares what an ERP system has confirmed of productions, movements and time usages with what
 * the plant has stored, and keeps the differences as entries until they are sent or cancelled.
 * begin() marks an entry before a change is asked for; keep(), stayWithdrawn() or settle() end
 * that mark, and tellAnew() deals with one that nobody has ended. settle() itself sends nothing:
 * it leaves entries to send or to take back, which sendOpen() works off and sendOpenSoon() repeats
 * from a timer. An order's entry holds no values, since its status and place are read when they
 * are sent. An empty list of entries can also mean that the database was silent, so wasAnswered()
 * has to be asked right after loading.
 */
#include "data/record/erpLedger.h"

#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "data/record/Regi.h"
#include "data/record/Tspr.h"
#include "data/record/timeUsageChange_steps.h"
#include "data/recordChanges.h"

#include <QCoreApplication>
#include <QScopeGuard>
#include <QTimer>
#include <QUrl>

using namespace Qt::StringLiterals;
using namespace modInterfaceClient;
using VarnekUtiCommon::GetNowStamp;

namespace erpLedger {
namespace {

// Together with the link it finds a message again: tellRefused() looks for it before writing
// another one, and tellSettled() marks it as viewed.
constexpr quint8 erpLevel = 15; // of messages
// Start of an order's link. It has four letters like the table codes TSPR, TSIO and TSTU, so
// left(4) and mid(4) split these links into table and id.
const QString orders = u"Sche"_s;
const QString timesOnly = u"onlytimes"_s; // an order's status: others of that number go on
const QString place = u"place"_s;         // not its status, but its machine and quantity
// How long a marked or taken entry is left alone. If nobody has settled or postponed it by then,
// sendOpen() may pick it up.
constexpr int longestAnswer = 120;        // seconds

// --- Reports as text

constexpr std::array texts{&Performance::machine,
                           &Performance::orderId,
                           &Performance::production,
                           &Performance::movement,
                           &Performance::timeUsage,
                           &Performance::product,
                           &Performance::segmentLocation,
                           &Performance::materialLocation,
                           &Performance::lot,
                           &Performance::use,
                           &Performance::unit,
                           &Performance::start,
                           &Performance::end,
                           &Performance::fields};

// The order of `texts` is the stored format: 14 texts at positions 0 to 13, then the quantity at
// 14 and the class at 15. Inserting or moving a member would make stored entries unreadable. The
// encoding keeps a "&" within a value from splitting it, and noteHeld() compares these strings as
// a whole.
QString packed(const Performance &report) {
    QStringList values;
    for (const auto member : texts)
        values << QString::fromLatin1(QUrl::toPercentEncoding(report.*member));
    values << QString::number(report.quantity, 'g', 15) << QString::number(report.timeUsageClass);
    return values.join(u'&');
}

// Values missing at the end become empty texts or 0, so a shorter string is read without an error.
// The words that an order's entry has instead of values must not come here: "place" would be read
// as a machine.
Performance unpacked(const QString &text) {
    const QStringList values = text.split(u'&');
    Performance report;
    for (size_t i = 0; i < texts.size(); ++i)
        report.*texts[i] = QUrl::fromPercentEncoding(values.value(qsizetype(i)).toLatin1());
    report.quantity = values.value(qsizetype(texts.size())).toDouble();
    report.timeUsageClass = values.value(qsizetype(texts.size()) + 1).toInt();
    return report;
}

// Productions are told when they are recorded, whatever is switched on; only corrections may leave them out.
bool isLeftOut(const Performance &report, Result answer) {
    const MessageKind kind = report.timeUsage.isEmpty() ? ProductionPerformance : TimeUsagePerformance;
    // NotSent counts as tried, and it is what settle() assumes by default. So a production that
    // couldn't be told is noted although such messages are switched off, while a time usage is
    // left out then.
    const bool wasTried =
        answer == NotSent || answer == modInterfaceClient::Refused || answer == RefusedWithId;
    return answer == SwitchedOff || (!isSwitchedOn(kind) && !(kind == ProductionPerformance && wasTried));
}

bool isConnected() {
    const LinkState &link = program().link;
    return VarnekUtiCommon::IsBitSet(link.Integration, 0) && !link.IntegrationURL.isEmpty();
}

// Quantities travel with three decimals.
bool isSame(const Performance &one, const Performance &other) {
    // Start and end matter for a time usage alone; a production that differs just in its times
    // counts as the same. The tolerance is half of the third decimal: 12.3451 and 12.3454 are the
    // same, 12.345 and 12.346 are not.
    const bool sameTimes = one.timeUsage.isEmpty() || (one.start == other.start && one.end == other.end);
    return sameTimes && std::abs(one.quantity - other.quantity) < 0.0005 && one.orderId == other.orderId &&
           one.product == other.product && one.lot == other.lot && one.timeUsageClass == other.timeUsageClass;
}

// --- Entries

QList<ErpL> entriesOf(const QString &link) {
    // Oldest first; lastTold() relies on it when it takes the last one.
    return record::load<ErpL>(
        {.table = u"ErpL"_s, .where = u"Link="_s + sqlText(link), .orderBy = u"Created,Id"_s});
}

// From then on it may be sent.
QString due(int seconds) {
    return VarnekUtiCommon::StampAfter(GetNowStamp(), seconds);
}

// Its id; empty: it could not be written.
QString add(const QString &link, ErpL::Agreement state, const QString &syncId, const QString &report,
            int secondsToWait = 0) {
    const QString id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    // The last value is the time from which sendOpen() may take the entry, so it lies ahead of the
    // creation stamp when there is something to wait for.
    const ErpL entry{id, link, state, syncId, report, GetNowStamp(), due(secondsToWait)};
    const ChangeRecord insertion = record::insertion(entry);
    // Nobody else has that id: one question to the server is enough, where sendNew() takes four.
    const bool isWritten = record::isTooLong(insertion) ? record::sendNew(entry)
                                                        : VarnekCom::SendChange(u"New ErpL"_s, insertion);
    return isWritten ? id : QString();
}

bool mark(const QString &entry, ErpL::Agreement state, int secondsToWait = 0) {
    return record::sendUpdate<ErpL>(
        entry,
        ChangeRecord::update(u"ErpL"_s).set(u"State"_s, int(state)).set(u"Modified"_s, due(secondsToWait)));
}

// Writes nothing if the state already holds, and so keeps the time of the next try: an entry to
// take back that was put off by ten minutes stays put off when settle() meets it again.
bool change(const ErpL &entry, ErpL::Agreement state) {
    return entry.State == state || mark(entry.Id, state);
}

// Somebody has to settle it there; what is only to be told again is not his matter. Once since that stamp.
void tellRefused(const QString &link, const QString &report, const QString &since) {
    Performance about;
    if (!link.startsWith(orders)) {
        // An order's entry has no packed report, so what the message says is read from the order
        // itself.
        about = unpacked(report);
    } else if (sche order; order.GetRecordById(link.mid(orders.size()))) {
        about = {.machine = order.Id_Mach(), .orderId = order.OrderId, .product = order.Id_Prod};
    }
    Regi known;
    // A message that nobody has viewed is enough. A viewed one is enough if it is not older than
    // `since`: for an entry created at 10:00 and a message of 10:05, another refusal at 10:15
    // stays silent. Callers that pass the present time get a new message once the old one was
    // viewed.
    if (known.GetRecordByLink(link) && known.Level == erpLevel &&
        (known.Viewed.isEmpty() || known.DateTime >= since))
        return;
    Regi message{.Destination = program().person.Id,
                 .DateTime = GetNowStamp(),
                 .Level = erpLevel,
                 .Id_Mach = about.machine,
                 .Subject = VarnekLan::GetMessageText(u"ERPOpen"_s, about.orderId, about.product),
                 .Link = link};
    message.Insert();
}

bool isRefusal(Result result) {
    return result == modInterfaceClient::Refused || result == RefusedWithId;
}

// Both sides agree: nobody needs to look after it any more.
void tellSettled(const QString &link) {
    // Limited to messages not viewed yet, so that the stamp of those a person has viewed stays as
    // it was.
    VarnekCom::SendChange(u"Upd Regi"_s, ChangeRecord::update(u"Regi"_s)
                                             .set(u"Viewed"_s, GetNowStamp())
                                             .where(u"Link"_s, link)
                                             .where(u"Level"_s, int(erpLevel))
                                             .where(u"Viewed"_s, QString()));
}

// The record has the id of its report, also when it has become history meanwhile.
void noteId(const QString &link, const QString &syncId) {
    for (const QString &table : {link.left(4), link.left(4) + u"_h"_s})
        record::sendUpdate(table, link.mid(4), ChangeRecord::update(table).setKey(u"Id_Sync"_s, syncId));
}
// Else nobody would tell it when its order is over.
void forgetId(const ErpL &entry) {
    // The id is part of the condition: a record that has received another one meanwhile keeps it.
    const QString table = entry.Link.left(4);
    VarnekCom::SendChange(u"Upd "_s + table, ChangeRecord::update(table)
                                                 .setKey(u"Id_Sync"_s, {})
                                                 .where(u"Id"_s, entry.Link.mid(4))
                                                 .where(u"Id_Sync"_s, entry.Id_Sync));
}

// Refused ones count as open although waiting() doesn't select them for sending: a person still
// has to see to them. One being changed doesn't count.
bool isOpen(const ErpL &entry) {
    return entry.State == ErpL::ToSend || entry.State == ErpL::ToTakeBack || entry.State == ErpL::Refused;
}

// An order without a machine may come from there.
bool isReported(const sche &order) {
    // Without an answer from the database the order counts as reported, so that doubt doesn't keep
    // its status from being told.
    return order.Id_Mach().isEmpty() || !Mach::InterfIgn(order.Id_Mach()) || !wasAnswered();
}

Result sendPlace(const QString &id) {
    sche order;
    if (order.GetRecordById(id))
        return TellSchedulePlace(id, order.Id_Mach(), order.Target);
    // Accepted lets sendOrder() drop the entry of a deleted order; NotSent keeps it for later, as
    // the database may merely be away.
    return wasAnswered() ? Accepted : NotSent; // a deleted one has none
}

} // namespace

// The order of the questions matters: a report that names both a movement and a production belongs
// to the movement.
QString linkOf(const Performance &report) {
    return !report.movement.isEmpty()     ? u"TSIO"_s + report.movement
           : !report.production.isEmpty() ? u"TSPR"_s + report.production
                                          : u"TSTU"_s + report.timeUsage;
}

// --- Before a change

std::optional<Asked> begin(const QString &link, const QString &syncId,
                           const std::function<Performance()> &plant) {
    const QList<ErpL> entries = entriesOf(link);
    if (!wasAnswered())
        return {};
    // The record's own id leads to its entry. Where it leads nowhere, or to one already taken
    // back, an entry that is still held takes its place.
    auto held = isReported(syncId) ? std::ranges::find(entries, syncId, &ErpL::Id_Sync) : entries.end();
    if (held == entries.end() || held->State == ErpL::TakenBack) // the record could not get the present id
        held = std::ranges::find(entries, quint8(ErpL::Held), &ErpL::State);
    if (held == entries.end()) {
        // The record's id is believed only if the link has no entry at all. If there are entries
        // and none is held, the new one gets no id, which says that nothing is held there.
        const QString id =
            isReported(syncId) && entries.isEmpty() ? syncId : QString(); // before there was a ledger
        Asked asked{plant(), id};
        asked.entry = noteAsked(asked.report, id);
        return asked.entry.isEmpty() ? std::nullopt : std::optional(asked);
    }
    // This has to be stored before the ERP system is asked. If the program ends in between, the
    // mark is what leads tellAnew() to the record.
    if (!mark(held->Id, ErpL::BeingChanged, longestAnswer))
        return {};
    // mark() has changed the table but not this copy, so the state here is the one from before:
    // being changed means that an earlier request was never brought to an end.
    return Asked{unpacked(held->Report), held->Id_Sync, held->Id, held->State == ErpL::BeingChanged};
}

QString noteAsked(const Performance &plant, const QString &syncId) {
    return add(linkOf(plant), ErpL::BeingChanged, syncId, packed(plant), longestAnswer);
}

void keep(const Asked &asked) {
    // Without an id the entry was just a note of what the plant had, and nothing is held there
    // that it could stand for.
    if (asked.syncId.isEmpty())
        record::sendRemoval<ErpL>(asked.entry);
    else
        mark(asked.entry, ErpL::Held);
}

// The entries stay in the table, so lastTold() can still find what was told, while begin() and
// settle() no longer count them as held.
void stayWithdrawn(const QString &link) {
    VarnekCom::SendChange(u"Upd ErpL"_s, ChangeRecord::update(u"ErpL"_s)
                                             .set(u"State"_s, int(ErpL::TakenBack))
                                             .where(u"Link"_s, link)
                                             .where(u"State"_s, int(ErpL::BeingChanged)));
}

// --- What the ERP system has confirmed

bool noteHeld(const Performance &report, const QString &syncId) {
    const QString link = linkOf(report), values = packed(report);
    // After the filter this list has the entries to delete. Others that are held, to be taken back
    // or being changed stay in the table, unless they have the same id and the same values as the
    // new one.
    QList<ErpL> former = entriesOf(link);
    former.removeIf([&](const ErpL &entry) {
        const bool hasWaited =
            entry.State == ErpL::ToSend || entry.State == ErpL::Refused || entry.State == ErpL::TakenBack;
        // A system that knows repeats holds this one still: it must not be taken back any more.
        const bool isRepeat = entry.Id_Sync == syncId && entry.Report == values;
        return !hasWaited && !isRepeat;
    });
    const auto replace = [&] {
        return std::ranges::all_of(former,
                                   [](const ErpL &entry) { return record::sendRemoval<ErpL>(entry.Id); }) &&
               !add(link, ErpL::Held, syncId, values).isEmpty();
    };
    // Removing and adding belong together: if the new entry can't be written, the former ones have
    // to remain. Where there is nothing to remove, a single insertion needs no transaction.
    return former.isEmpty() ? replace() : runInTransaction(replace);
}

bool isReported(const QString &syncId) {
    return !syncId.isEmpty() && !syncId.startsWith(u'*');
}

void noteReported(const Performance &report, const QString &syncId) {
    if (!isReported(syncId) || !isSwitchedOn(modInterfaceClient::StockPerformance))
        return;
    const QString link = linkOf(report);
    // Without the second question a silent database would look like a record without entries, and
    // it could get a second one.
    if (entriesOf(link).isEmpty() && wasAnswered())
        add(link, ErpL::Held, syncId, packed(report));
}

std::optional<Performance> lastTold(const QString &table, const QString &record) {
    const QList<ErpL> entries = entriesOf(table + record);
    return entries.isEmpty() ? std::nullopt : std::optional(unpacked(entries.last().Report));
}

// --- After a change

void settle(const Performance &plant, Result answer) {
    const QString link = linkOf(plant);
    QList<ErpL> entries = entriesOf(link);
    if (!wasAnswered() && (answer == Accepted || answer == SwitchedOff))
        return; // nothing is known to be missing there
    // Entries taken back just leave this list. Those being changed are deleted from the table too,
    // which ends the mark of begin(); if that fails, the entry stays in the list and is compared
    // like the others.
    entries.removeIf([](const ErpL &entry) {
        return entry.State == ErpL::TakenBack ||
               (entry.State == ErpL::BeingChanged && record::sendRemoval<ErpL>(entry.Id));
    });
    // What takes the place of a report follows it, also when such messages are switched off for now.
    bool isMissing = plant.quantity != 0 && (!entries.isEmpty() || !isLeftOut(plant, answer));
    bool hasOther = false, wasOpen = false;
    for (const ErpL &entry : std::as_const(entries)) {
        wasOpen |= isOpen(entry);
        // Unsent reports are dropped instead of compared: if something is missing, one new entry
        // with the present values replaces them.
        if (entry.State == ErpL::ToSend || entry.State == ErpL::Refused) {
            record::sendRemoval<ErpL>(entry.Id); // what the plant had meanwhile
            continue;
        }
        // A very small quantity is told as 0.
        const bool isRight = (isMissing || plant.quantity == 0) && isSame(unpacked(entry.Report), plant);
        // The first entry that fits uses up what is missing. If the plant has 50 and the entries
        // held say 40, 50 and 50, then 40 is to be taken back, the first 50 stays held, and the
        // second 50 is to be taken back as well. With 40 alone, 50 is added as to be sent.
        isMissing &= !isRight;
        hasOther |= !isRight;
        // A fitting entry that was waiting to be taken back becomes held again, which spares both
        // the cancellation and a new report.
        change(entry, isRight ? ErpL::Held : ErpL::ToTakeBack);
    }
    const bool isRefused = isRefusal(answer);
    if (isMissing)
        add(link, isRefused ? ErpL::Refused : ErpL::ToSend, {}, packed(plant));
    if (isMissing && isRefused)
        tellRefused(link, packed(plant), GetNowStamp());
    else if (wasOpen && !isMissing && !hasOther)
        tellSettled(link);
}

void settleGone(const QString &table, const QString &record) {
    for (const ErpL &entry : entriesOf(table + record)) {
        // What the ERP system still holds needs a cancellation, so its entry has to outlive the
        // record. Entries in the other states are deleted at once.
        if (entry.State == ErpL::Held || entry.State == ErpL::ToTakeBack)
            change(entry, ErpL::ToTakeBack);
        else
            record::sendRemoval<ErpL>(entry.Id);
    }
}

void takeBack(const Performance &told, const QString &syncId) {
    if (syncId.isEmpty())
        return; // it has heard of nothing
    const QString link = linkOf(told);
    QString error;
    // An id with "*" marks a refused report: nothing is asked then, and the entries go. If the
    // cancellation fails, settleGone() leaves it to sendOpen().
    if (syncId.startsWith(u'*') || SendCancellation(told, syncId, true, error) == Accepted)
        VarnekCom::SendChange(u"Del ErpL"_s, ChangeRecord::remove(u"ErpL"_s).where(u"Link"_s, link));
    else
        settleGone(link.left(4), link.mid(4));
}

// What has no entry, but an id: the central station has told it, or somebody has before there was a ledger.
static void noteReportedIn(const QString &machineTime, const QString &orderId) {
    for (const QString &age : {QString(), u"_h"_s}) {
        // Finds records that have an id but no entry under their link, in the present table or in
        // the one with "_h".
        const auto unknown = [&](const QString &table) {
            return u"SELECT * FROM %1%2 r WHERE %3 AND Id_Sync<>'' AND "
                   "NOT EXISTS (SELECT 1 FROM z9erpl WHERE Link=CONCAT('%4',r.Id))"_s.arg(
                       sqlTable(table), age, machineTime, table);
        };
        for (const Tspr &made : record::loadFrom<Tspr>(unknown(u"TSPR"_s) + u" AND PN="_s + sqlText(orderId)))
            noteReported(newPerformance(StockProduction{.production = made.Id,
                                                        .machine = made.Machine(),
                                                        .product = made.Id_Prod,
                                                        .orderId = made.PN,
                                                        .start = made.DateTime(),
                                                        .end = made.DateTime(),
                                                        .newQuantity = made.Qt}),
                         made.Id_Sync);
        // Periods aren't limited to the order here, unlike the productions; settleNumber() sorts
        // out other numbers when it reads the entries.
        for (const Tstu &period : record::loadFrom<Tstu>(unknown(u"TSTU"_s)))
            modMain::timeLine::noteReported(period);
    }
}

// machineTime is an SQL condition that has to fit the columns of all three tables and of their
// "_h" counterparts. The missing entries must be noted first, since the query below sees just
// records that have one.
bool settleNumber(const QString &machineTime, const QString &former, const QString &orderId) {
    noteReportedIn(machineTime, former);
    QStringList links;
    for (const QString &table : {u"TSPR"_s, u"TSIO"_s, u"TSTU"_s}) {
        for (const QString &age : {QString(), u"_h"_s})
            links << u"SELECT CONCAT('%1',Id) Link FROM %2%3 WHERE %4"_s.arg(table, sqlTable(table), age,
                                                                             machineTime);
    }
    const QList<ErpL> entries = record::loadFrom<ErpL>(
        u"SELECT e.* FROM (%1) r JOIN z9erpl e ON e.Link=r.Link WHERE e.State IN (%2,%3,%4) ORDER BY "
        "e.Created,e.Id"_s.arg(links.join(u" UNION ALL "_s), QString::number(ErpL::Held),
                               QString::number(ErpL::ToSend), QString::number(ErpL::Refused)));
    // An empty list from a silent database would otherwise pass as nothing to change, and the
    // order would get its new number without the ERP system hearing of it.
    requireAnswer();
    bool isChanged = false;
    for (const ErpL &entry : entries) {
        Performance told = unpacked(entry.Report);
        if (told.orderId.compare(former, Qt::CaseInsensitive) != 0)
            continue;
        told.orderId = orderId;
        // Held under 4711 with 50 pieces becomes to be taken back, and a new entry sends 50 under
        // 4712. Unsent and refused ones are replaced, so a refused report is tried again under the
        // new number. False at the first failure lets the caller give up the whole step.
        const bool isFreed =
            entry.State == ErpL::Held ? change(entry, ErpL::ToTakeBack) : record::sendRemoval<ErpL>(entry.Id);
        if (!isFreed || add(entry.Link, ErpL::ToSend, {}, packed(told)).isEmpty())
            return false;
        isChanged = true;
    }
    // This merely starts a timer; the sending has to happen outside the transaction that this step
    // belongs to.
    if (isChanged)
        sendOpenSoon();
    return true;
}

// Without what was taken back, or will be.
static QList<ErpL> validEntriesOf(const QString &link) {
    QList<ErpL> entries = entriesOf(link);
    entries.removeIf(
        [](const ErpL &entry) { return entry.State == ErpL::ToTakeBack || entry.State == ErpL::TakenBack; });
    return entries;
}

bool settleLast(const QString &link, const QString &entry) {
    const QList<ErpL> entries = validEntriesOf(link);
    const auto last = std::ranges::find(entries, entry, &ErpL::Id);
    // An order's entry has no values to compare, and a single entry contradicts nobody.
    if (link.startsWith(orders) || entries.size() < 2 || last == entries.end())
        return false;
    // With 40 and 50 both held and the entry of 50 given, settle() keeps 50 and has 40 taken back.
    settle(unpacked(last->Report));
    return true;
}

bool settleNumberOf(const QString &link, const QString &former, const QString &orderId) {
    for (const ErpL &entry : validEntriesOf(link)) {
        Performance plant = unpacked(entry.Report);
        if (plant.orderId.compare(former, Qt::CaseInsensitive) != 0)
            continue;
        plant.orderId = orderId;
        // settle() goes through the whole link, so the first entry with the former number is
        // enough.
        settle(plant);
        return true;
    }
    return false;
}

bool tellStatus(const QString &id, int status, bool onlyTimes, QString *refusal) {
    sche order;
    // True also means that there is nobody to tell. An order that can't be found is told all the
    // same, by its id.
    if (!isConnected() || (order.GetRecordById(id) && !isReported(order)))
        return true;
    QString error;
    const Result result = ModConsData::TellScheduleStatus(id, status, onlyTimes, true, &error);
    if (result == Accepted || result == SwitchedOff) {
        sendOpenSoon();
        return true;
    }
    if (refusal && result != NotSent)
        *refusal = error;
    const QString link = orders + id;
    const QList<ErpL> entries = entriesOf(link);
    // One open entry is enough for the status, as sendOrder() reads the present one. An entry
    // about the place is another matter and doesn't count.
    const auto open = std::find_if(entries.begin(), entries.end(),
                                   [](const ErpL &entry) { return isOpen(entry) && entry.Report != place; });
    // An entry for the times alone is widened when the status itself has to be told, but never
    // narrowed: otherwise a later change of times would swallow an untold status.
    if (open == entries.end())
        add(link, ErpL::ToSend, {}, onlyTimes ? timesOnly : QString());
    else if (!onlyTimes && !open->Report.isEmpty())
        record::sendUpdate<ErpL>(open->Id, ChangeRecord::update(u"ErpL"_s).set(u"Report"_s, QString()));
    if (result != NotSent)
        tellRefused(link, {}, GetNowStamp());
    return false;
}

void tellPlace(const QString &id) {
    const Result result = sendPlace(id);
    // The word is enough: machine and quantity are read again when the entry is sent.
    if (result != Accepted && result != SwitchedOff)
        add(orders + id, ErpL::ToSend, {}, place);
    if (isRefusal(result))
        tellRefused(orders + id, place, GetNowStamp());
}

// --- Sending again

namespace {

bool postpone(const ErpL &entry, int seconds) {
    return record::sendUpdate<ErpL>(entry.Id,
                                    ChangeRecord::update(u"ErpL"_s).set(u"Modified"_s, due(seconds)));
}

// Nobody else sends it meanwhile.
bool take(const ErpL &entry) {
    // The row stays locked until the transaction ends. If two programs have loaded an entry due at
    // 10:00, the first moves it two minutes ahead; the second then finds another stamp than it has
    // loaded and leaves it alone. Should the first one break off, the entry is due again after
    // that time.
    return runInTransaction([&] {
        const QList<ErpL> now =
            record::loadFrom<ErpL>(u"SELECT * FROM z9erpl WHERE Id=%1 FOR UPDATE"_s.arg(sqlText(entry.Id)));
        return !now.isEmpty() && now.first().State == entry.State && now.first().Modified == entry.Modified &&
               postpone(entry, longestAnswer);
    });
}

Result sendOrder(const ErpL &entry) {
    sche order;
    const QString id = entry.Link.mid(orders.size());
    if (entry.Report == place) {
        const Result result = sendPlace(id);
        if (result == Accepted || result == SwitchedOff)
            record::sendRemoval<ErpL>(entry.Id);
        return result;
    }
    const bool isThere = order.GetRecordById(id);
    // A silent database must not pass for a deleted order, whose entry would be removed below
    // without telling anything.
    if (!isThere && !wasAnswered())
        return NotSent;
    const auto othersGoOn = [&] { // perhaps only since then
        return order.Status != Scst::Cancelled && sche::GetUnfinishedByOrderId(id, order.OrderId);
    };
    const Result result = isThere && isReported(order)
                              ? ModConsData::TellScheduleStatus(
                                    id, order.Status, entry.Report == timesOnly || othersGoOn(), true)
                              : Accepted;
    if (result != Accepted && result != SwitchedOff)
        return result;
    record::sendRemoval<ErpL>(entry.Id); // nobody wants to know it, or it is known
    return Accepted;
}

Result sendReport(const ErpL &entry) {
    const Performance report = unpacked(entry.Report);
    // The entry stays as it is, and sendOpen() puts it off until such messages may be switched on
    // again.
    if (isLeftOut(report, NotSent))
        return SwitchedOff;
    QString syncId, error;
    const Result result = ModConsData::SendSyncProductionPerformance(report, true, syncId, error);
    if (result == Accepted)
        noteId(entry.Link, syncId);
    else if (result != NotSent)
        change(entry, ErpL::Refused); // it waits for a person
    return result;
}

Result sendCancellation(const ErpL &entry) {
    QString error;
    const Result result = SendCancellation(unpacked(entry.Report), entry.Id_Sync, true, error);
    // The state is written before the id is cleared from the record. Otherwise the entry still has
    // to be taken back and is tried again later.
    if (result == Accepted) {
        change(entry, ErpL::TakenBack);
        forgetId(entry);
    }
    return result;
}

// The change was never stored. What the ERP system refuses to take back it has taken back already.
Result tellAnew(const ErpL &entry) {
    QString error;
    const Result result = entry.Id_Sync.isEmpty()
                              ? Accepted
                              : SendCancellation(unpacked(entry.Report), entry.Id_Sync, true, error);
    // Nothing has been taken back, so the entry remains marked as being changed and is tried
    // again.
    if (result == NotSent || result == SwitchedOff)
        return result;
    if (entry.Link.startsWith("TSTU"_L1)) // the time line changes before the ERP system hears of it, or after
        modMain::SettleTimeUsage(entry.Link.mid(4));
    else
        settle(unpacked(entry.Report));
    return Accepted;
}

// While nothing can be taken back, what takes its place would count beside it.
QString waiting() {
    // If 40 is to be taken back and 50 to be sent in its place, sending 50 first would make the
    // ERP system count 90.
    const QString toTakeBack = u"State="_s + QString::number(ErpL::ToTakeBack);
    const QString toSend = u"State="_s + QString::number(ErpL::ToSend);
    const QString beingChanged = u"State="_s + QString::number(ErpL::BeingChanged);
    // The brackets are needed because sendOpen() appends another condition with AND.
    return isSwitchedOn(StockPerformance)
               ? u"(%1 OR %2 OR %3)"_s.arg(toSend, toTakeBack, beingChanged)
               : u"%1 AND Link NOT IN (SELECT Link FROM z9erpl WHERE %2)"_s.arg(toSend, toTakeBack);
}

} // namespace

bool sendOpen(int atMost) {
    constexpr int untilNextTry = 600; // of what was refused
    static bool isSending = false;
    // The connection is asked first, so the flag is set only where the guard below will clear it.
    // The flag keeps a second run out, should the timer call while an answer is awaited.
    if (!isConnected() || std::exchange(isSending, true))
        return false;
    const auto end = qScopeGuard([] { isSending = false; });
    // settle() marks what is to be taken back before it adds the replacement, so by these stamps
    // the cancellation comes first unless it was put off.
    const QList<ErpL> open =
        record::load<ErpL>({.table = u"ErpL"_s,
                            .where = waiting() + u" AND Modified<="_s + sqlText(GetNowStamp()),
                            .orderBy = u"Modified,Created,Id"_s,
                            .limit = atMost});
    bool wasSent = false;
    for (const ErpL &entry : open) {
        if (!take(entry))
            continue;
        wasSent = true;
        const Result result = entry.State == ErpL::ToTakeBack     ? sendCancellation(entry)
                              : entry.State == ErpL::BeingChanged ? tellAnew(entry)
                              : entry.Link.startsWith(orders)     ? sendOrder(entry)
                                                                  : sendReport(entry);
        if (isRefusal(result))
            tellRefused(entry.Link, entry.Report, entry.Created);
        // If the ERP system is away, the entry is due again at once instead of after the time set
        // by take(). After a refusal it rests for ten minutes, so that it doesn't hold up the
        // others.
        if (result != Accepted)
            postpone(entry, result == NotSent ? 0 : untilNextTry);
        // The remaining entries would wait for the same silent system. False also ends the chain
        // of sendOpenSoon().
        if (result == NotSent)
            return false;
        const QList<ErpL> left = entriesOf(entry.Link);
        if (std::none_of(left.begin(), left.end(), isOpen))
            tellSettled(entry.Link);
    }
    return wasSent;
}

void sendOpenSoon() {
    constexpr int pause = 100; // milliseconds
    static bool isComing = false;
    // Several calls within the pause share one timer.
    if (std::exchange(isComing, true))
        return;
    QTimer::singleShot(pause, qApp, [] {
        // Cleared before sending, or the call below would find the flag set and the chain would
        // end after one entry.
        isComing = false;
        if (sendOpen(1))
            sendOpenSoon();
    });
}

} // namespace erpLedger

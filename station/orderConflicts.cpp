#include "station/orderConflicts.h"

#include "core/common/modCommon.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "station/TerminalQueue.h"
#include "station/database.h"
#include "station/personMessages.h"
#include "station/workOrders.h"

using namespace Qt::StringLiterals;

namespace {

// The present status of the order, as its history has it.
Scst latestOf(const QString &order) {
    return record::load<Scst>({.table = u"Scst"_s,
                               .where = u"Id2="_s + sqlText(order),
                               .orderBy = u"Created DESC,Id DESC"_s,
                               .limit = 1})
        .value(0);
}

// Did the message reach the terminal only after that moment, or does it still wait? Then it could not know.
bool wasUnknownTo(const QString &terminal, const Scst &period, const QString &moment) {
    return TerminalQueue::insertedSince(terminal, u"Scst"_s, moment).contains(period.Id);
}

void setStatus(const QString &order, const Scst &period) {
    database::write(ChangeRecord::update(u"Sche"_s)
                        .set(u"Status"_s, int(period.Status))
                        .set(u"Ended"_s, period.Status == Scst::Working ? QString() : period.Created)
                        .where(u"Id"_s, order));
}

// Who starts or stops an order may not know that somebody has moved it. Before its start the plan alone tells
// where it is.
void setPlace(const sche &order, const Scst &latest) {
    if (latest.Status < Scst::Working || latest.Id_Mach.isEmpty() || order.Id_Mach() == latest.Id_Mach)
        return;
    const auto move = [&](const QString &table, const QString &column) {
        database::write(ChangeRecord::update(table)
                            .setKey(u"MachDate"_s, latest.Id_Mach + order.PlannedDate())
                            .where(column, order.Id));
    };
    move(u"Sche"_s, u"Id"_s);
    move(u"TSIO"_s, u"Id2"_s); // its planned materials
}

// Has a planner given it to another product, or deleted it, before the terminal could know?
bool wasChangedBefore(const Scst &start, const QString &terminal, bool isThere) {
    const QStringList changes = TerminalQueue::changesSince(terminal, u"Sche"_s, start.Created);
    return !isThere || std::ranges::any_of(changes, [&](const QString &text) {
        const Change change(text);
        return change.id() == start.Id2 && change.assignedColumns().contains(u"Id_Prod"_s);
    });
}

// Whoever changes the status changes the order first. A period that says something else is of an order that
// was moved by somebody who didn't know its status: it goes on with that of the period before. What is
// entered afterwards for former times says what was then.
void goOn(const QString &period) {
    Scst moved;
    sche order;
    if (!record::loadById(period, moved) || !order.LockRecordById(moved.Id2) ||
        order.Status == moved.Status || latestOf(moved.Id2).Id != period)
        return;
    const auto before = record::load<Scst>(
        {.table = u"Scst"_s,
         .where = u"Id2=%1 AND Created<%2"_s.arg(sqlText(moved.Id2), sqlText(moved.Created)),
         .orderBy = u"Created DESC,Id DESC"_s,
         .limit = 1});
    if (!before.isEmpty() && before.first().Status == order.Status)
        database::write(
            ChangeRecord::update(u"Scst"_s).set(u"Status"_s, int(order.Status)).where(u"Id"_s, period));
}

bool wasEnteredOffline(const Scst &period) {
    return database::query(u"SELECT 1 FROM z9devi WHERE KI<>0 AND Id=?"_s, {database::makerOf(period.Id)})
               ->rowCount() > 0;
}

void tell(const Scst &overruled, QStringList &persons) {
    sche order;
    order.GetRecordById(overruled.Id2);
    personMessages::write(
        overruled.Id_Author, u"ChangedElsewhere"_s,
        order.OrderId.isEmpty() ? overruled.Id_Mach : order.OrderId,
        {.machine = overruled.Id_Mach, .link = u"Sche"_s + overruled.Id2, .when = overruled.Created});
    persons << overruled.Id_Author;
}

// As if the later start had been asked about the one that ran.
void pause(const Scst &running, const Scst &later) {
    Scst paused;
    paused.Id = modCommon::MakeUniqueName(u"CENTRAL"_s);
    paused.Id2 = running.Id2;
    paused.Id_Mach = running.Id_Mach;
    paused.Status = Scst::Paused;
    paused.Id_Author = later.Id_Author;
    // Of two statuses in one second nobody knows which came last.
    paused.Created = std::max(later.Created, VarnekUtiCommon::StampAfter(running.Created, 1));
    database::write(record::insertion(paused));
    setStatus(running.Id2, paused);
    workOrders::recompute(running.Id2);
}

bool isStep(const Change &change) {
    return change.isInsertion() && change.table.compare(u"Scst", Qt::CaseInsensitive) == 0;
}

} // namespace

void OrderConflicts::note(const Change &change, const QString &terminal) {
    if (!isStep(change))
        return;
    const bool isNew = change.operation == u"I"; // no copy that is handed over
    m_entries.append({change.id(), terminal, isNew});
    if (isNew)
        goOn(change.id());
}

void OrderConflicts::noteLate(const Change &change) {
    if (isStep(change))
        m_late << change.id();
}

QStringList OrderConflicts::settle() {
    QStringList persons;
    for (const QString &period : std::as_const(m_late)) {
        Scst started;
        if (!record::loadById(period, started) || started.Status != Scst::Working ||
            latestOf(started.Id2).Id != period)
            continue;
        for (const sche &other : sche::ProcessHasOrdersInStatus(started.Id_Mach, Scst::Working)) {
            const Scst running = latestOf(other.Id);
            if (running.Created <= started.Created || !wasEnteredOffline(running))
                continue;
            pause(started, running);
            tell(started, persons);
            break;
        }
    }
    for (const Entry &entry : std::as_const(m_entries)) {
        Scst entered;
        if (!record::loadById(entry.period, entered))
            continue;
        const Scst latest = latestOf(entered.Id2);
        sche order;
        const bool isOwn = std::any_of(m_entries.begin(), m_entries.end(),
                                       [&](const Entry &one) { return one.period == latest.Id; });
        const bool isThere = order.LockRecordById(entered.Id2);
        if (isThere)
            setPlace(order, latest);
        if (isThere && !isOwn) { // somebody has gone on with the order
            if (order.Status != latest.Status)
                setStatus(order.Id, latest);
            tell(entered, persons);
        }
        if (latest.Id != entered.Id || entered.Status != Scst::Working)
            continue;
        if (entry.isNew && wasChangedBefore(entered, entry.terminal, isThere))
            tell(entered, persons);
        for (const sche &other : sche::ProcessHasOrdersInStatus(entered.Id_Mach, Scst::Working)) {
            const Scst running = latestOf(other.Id);
            const bool isLater = running.Created > entered.Created;
            if (other.Id == entered.Id2 || running.Status != Scst::Working ||
                (!isLater && !wasUnknownTo(entry.terminal, running, entered.Created)))
                continue;
            const Scst &overruled = isLater ? entered : running;
            pause(overruled, isLater ? running : entered);
            tell(overruled, persons);
            if (isLater)
                break;
        }
    }
    persons.removeDuplicates();
    return persons;
}

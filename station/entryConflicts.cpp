/*
 * Watches corrections, finds out whose entries they overrule and lets those persons know. For each
 * change, note compares the row as it stands with what the terminal could know; it has to run
 * before the change, which would overwrite the former author and approvals. After the changes,
 * settle joins the approvals again and writes the messages. Approvals take their own path and lead
 * to no message.
 */
#include "station/entryConflicts.h"

#include "core/common/VarnekUtiCommon.h"
#include "station/TerminalQueue.h"
#include "station/database.h"
#include "station/personMessages.h"

using namespace Qt::StringLiterals;

namespace {

constexpr auto inspections = "Ctrl"_L1;

// Has the terminal got the correction only since it sent the message, or does it still wait? Then it could
// not know.
bool isUnknownTo(const TerminalMessage &message, const QString &table, const QString &id,
                 const QString &modified) {
    // The text of a change begins with its table and ends with its id. The tab before Id keeps out
    // other columns whose names end alike.
    const QString begin = table + u'\t', end = u"\tId="_s + id;
    const QString since = message.id.left(VarnekUtiCommon::stampLength);
    for (const QString &text : TerminalQueue::deliveredSince(message.sender, table, since)) {
        if (text.endsWith(end) && text.contains(modified))
            return true;
    }
    // What still waits in the queue is compared by the same beginning and end. LEFT and RIGHT take
    // no character of an id for a wildcard, as LIKE would.
    return database::query(
               u"SELECT 1 FROM z9sybu WHERE `To`=? AND LEFT(DbOper,?)=? AND RIGHT(DbOper,?)=? AND "
               "LOCATE(?,DbOper)>0 AND Content<>? LIMIT 1"_s,
               {message.sender, begin.size(), begin, end.size(), end, modified, QString(TerminalQueue::own)})
               ->rowCount() > 0;
}

// No row and an empty column both give an empty list, not a list with one empty name.
QStringList approvalsOf(const QString &inspection) {
    return database::query(u"SELECT Approvs FROM z9ctrl WHERE Id=?"_s, {inspection})
        ->texts(0)
        .value(0)
        .split(u',', Qt::SkipEmptyParts);
}

// Materials are corrected with their production.
bool isTold(const QString &person, const QString &what) {
    // The end of the subject is machine and time. Once the message has been viewed, the same entry
    // may be told again.
    return database::query(
               u"SELECT 1 FROM z9regi WHERE DestinationType=0 AND Destination=? AND Viewed='' AND "
               "Id_Author='CENTRAL' AND RIGHT(Subject,?)=? LIMIT 1"_s,
               {person, what.size(), what})
               ->rowCount() > 0;
}

} // namespace

void EntryConflicts::note(const Change &change, const TerminalMessage &message) {
    static const QStringList entries{u"TSTU"_s, u"TSPR"_s, u"TSIO"_s, u"TsCo"_s, u"TsTc"_s, inspections};
    const QString &table = change.table, id = change.id();
    // A new row overrules nobody, and without an id there is no row to compare with.
    if (!entries.contains(table) || change.isInsertion() || id.isEmpty())
        return;
    if (table == inspections && !change.assigned(u"Approvs"_s).isEmpty()) {
        // Read now, because the change replaces the whole list. Several approvals of one
        // inspection add up here until settle.
        m_approvals[id] += approvalsOf(id);
        return;
    }
    if (table == inspections && change.assignedColumns().contains(u"Approvs"_s))
        m_approvals.remove(id); // they were for another answer, or other results
    const QString person = change.assigned(u"Id_Mod"_s);
    if (person.isEmpty() && !change.isRemoval())
        return; // follows from another entry
    const auto row =
        database::query(u"SELECT Id_Mod,Modified,MachDate FROM %1 WHERE Id=?"_s.arg(sqlTable(table)), {id});
    // A removal assigns no columns, so the moment of its message stands in for the time of the
    // correction.
    const QString modified =
        change.isRemoval() ? message.id.left(VarnekUtiCommon::stampLength) : change.assigned(u"Modified"_s);
    const QString place = change.assigned(u"MachDate"_s);
    // As long as no row is found, it is the sender whose correction comes to nothing. A removal
    // names no person, so removing what is already gone tells nobody.
    Overruled overruled{person, table + id, place.isEmpty() ? modified : place}; // the entry is gone
    if (row->rowCount() > 0) {
        // Corrected off line at 10:00 and by somebody else at 10:30: the later one is overruled.
        // An earlier correction counts too if the terminal had not heard of it. Nobody is told of
        // overruling themselves.
        const bool isLater = row->text(0, 1) > modified;
        if (row->text(0, 0) == person || !(isLater || isUnknownTo(message, table, id, row->text(0, 1))))
            return;
        overruled.person = row->text(0, 0);
        overruled.place = row->text(0, 2);
    }
    if (!overruled.person.isEmpty())
        m_overruled << overruled;
}

QStringList EntryConflicts::settle() {
    for (auto former = m_approvals.cbegin(); former != m_approvals.cend(); ++former) {
        const QStringList present = approvalsOf(former.key());
        // A and B from before and C from the change give A, B and C. Sorting brings duplicates
        // together and gives a fixed order to compare by.
        QStringList all = former.value() + present;
        all.sort();
        all.removeDuplicates();
        if (all != present)
            database::write(ChangeRecord::update(inspections)
                                .setKey(u"Approvs"_s, all.join(u','))
                                .where(u"Id"_s, former.key()));
    }
    QStringList persons;
    for (const Overruled &one : std::as_const(m_overruled)) {
        const QString now = VarnekUtiCommon::GetNowStamp();
        const QString machine = VarnekUtiCommon::WithoutStamp(one.place);
        const QDateTime time = VarnekUtiCommon::StampToDate(VarnekUtiCommon::StampOf(one.place));
        // Where the place is a stamp alone, the machine is empty and the leading blank has to go.
        const QString what = (machine + time.toString(u" yyyy-MM-dd HH:mm"_s)).trimmed();
        if (isTold(one.person, what))
            continue;
        personMessages::write(one.person, u"ChangedElsewhere"_s, what,
                              {.machine = machine, .link = one.link, .when = now});
        persons << one.person;
    }
    // Several entries of one person make several messages, but one name in the answer.
    persons.removeDuplicates();
    return persons;
}

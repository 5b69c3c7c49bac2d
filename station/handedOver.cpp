/*
 * Decides for each change of a handover whether it may touch what others have done without the
 * terminal's knowledge. For each table the ids concerned are gathered once and then kept, so the
 * first message that asks sets the moment for those after it. True means that the change needs no
 * further carrying out.
 */
#include "station/handedOver.h"

#include "comm/SyncRange.h"
#include "core/common/Change.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

// The reference points into the hash and holds until another table is added.
const HandedOver::Records &HandedOver::unknownTo(const TerminalMessage &message, const QString &table) {
    const auto known = m_unknown.constFind(table);
    if (known != m_unknown.cend())
        return *known;
    // The tables were read before they were sent, and a terminal confirms messages before it carries them
    // out.
    const QString since = VarnekUtiCommon::StampAfter(message.id.left(VarnekUtiCommon::stampLength), -60);
    Records records;
    // Of those whose messages are still on their way here. Their ids begin with the moment.
    const auto latest =
        database::query(u"SELECT Id FROM %1 WHERE Id>=? AND Id<'3'"_s.arg(sqlTable(table)), {since});
    for (const QString &id : latest->texts(0))
        records.insert(id, IsThere);
    // Changes override what the table has shown, and later ones override earlier ones: added and
    // then removed ends as gone. Ids still to come are entered last and count as there.
    for (const QString &text : TerminalQueue::changesSince(message.sender, table, since)) {
        const Change change(text);
        if (!change.id().isEmpty())
            records.insert(change.id(), change.isRemoval() ? IsGone : IsThere);
    }
    for (const QString &id : TerminalQueue::idsToCome(message.sender, table))
        records.insert(id, IsThere);
    return m_unknown[table] = records;
}

bool HandedOver::settles(const TerminalMessage &message) {
    const Change change(message.change);
    const bool isRecorded = !SyncRange(change.table, {}, {}).isWholeTable();
    if (message.content != u"[SM]" || !isRecorded || change.operation == u"X")
        return false;
    const Records &unknown = unknownTo(message, change.table);
    if (!change.isRemoval()) {
        const QString id = change.id();
        // The terminal's version is dropped if others have removed the row or if theirs exists. A
        // row that should be there but isn't may be written.
        return unknown.contains(id) &&
               (unknown.value(id) == IsGone || edb().ExistsRecordById(change.table, id));
    }
    // With no ids to spare, the removal can run as it came, and NOT IN would have nothing to list.
    if (unknown.isEmpty())
        return false;
    const QString table = sqlTable(change.table);
    const QString range =
        modCommon::BuildConditionList(*edb().ConWrite(), change.conditions, table, u" AND "_s);
    // If the range holds 1, 2 and 3 and the terminal doesn't know of 3, then 1 and 2 go and 3
    // stays.
    database::execute(
        u"DELETE FROM %1 WHERE %2 AND Id NOT IN (%3)"_s.arg(table, range, sqlTextList(unknown.keys())));
    return true;
}

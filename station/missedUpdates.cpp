#include "station/missedUpdates.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "data/record/erpLedger.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

// Does the correction set a value that all rows had to lose?
bool bringsBack(const Change &correction, const Change &missed) {
    const QStringList conditions = missed.conditions.split(u'|');
    return std::ranges::any_of(missed.assignedColumns(), [&](const QString &column) {
        const QString value = correction.assigned(column);
        return !value.isEmpty() && conditions.contains(column + u'=' + value);
    });
}

bool concernsMany(const Change &change) {
    const bool isOfAPerson = change.assignedColumns().contains(u"Viewed"_s); // who has seen what was there
    return change.isUpdate() && change.id().isEmpty() && !isOfAPerson;
}

// In the row that was written. False: it isn't concerned.
bool makeIn(const Change &written, const Change &missed) {
    odbc::Connection &connection = *edb().ConWrite();
    const QString table = sqlTable(written.table);
    QString update;
    if (!(written.isInsertion() || bringsBack(written, missed)) ||
        !modCommon::BuildChangeSql(connection, table, missed.operation, missed.values, missed.conditions,
                                   false, update))
        return false;
    const QString row = written.isInsertion() ? modCommon::KeyCondition(connection, table, written.values)
                                              : u"Id="_s + sqlText(written.id());
    return database::execute(update + u" AND "_s + row) > 0;
}

// A report to the ERP system names the order of its pieces, which follow the order's new number.
bool settleReport(const QString &link, const Change &missed) {
    const QString number = missed.assigned(u"PN"_s), record = link.mid(4);
    if (missed.table != u"TSPR"_s || number.isEmpty())
        return false;
    const bool hasFollowed = database::query(u"SELECT 1 FROM z9tspr WHERE PN=? AND Id IN (?,(SELECT Id2 FROM "
                                             "z9tsio WHERE Id=?))"_s,
                                             {number, record, record})
                                 ->rowCount() > 0;
    const QString former = missed.conditions.section(u"PN="_s, 1).section(u'|', 0, 0);
    const database::WritesOfData writes;
    return hasFollowed && erpLedger::settleNumberOf(link, former, number);
}

// What the ERP system is to hear of it: of new pieces perhaps before they are stored.
QString reportedBy(const Change &written) {
    if (written.table == u"ErpL"_s && written.isInsertion())
        return written.values.section(u'|', 1, 1);
    return written.table == u"TSPR"_s ? written.table + written.id() : QString();
}

// One side has deleted a record, the other one has corrected it: the ERP system keeps nothing of it. It may
// hear of new pieces before they are stored; what is still to be told follows them.
bool settleGone(const Change &written) {
    const bool isToSend = written.table == u"ErpL"_s && written.isInsertion() &&
                          written.values.section(u'|', 2, 2).toInt() == ErpL::ToSend;
    if (written.isInsertion() && !isToSend)
        return false;
    const QString link = isToSend ? written.values.section(u'|', 1, 1) : written.table + written.id();
    const QString table = link.left(4), id = link.mid(4);
    if (id.isEmpty() || (table != u"TSPR"_s && table != u"TSIO"_s))
        return false;
    const auto rows = database::query(
        u"SELECT 1 FROM %1 WHERE Id=? UNION SELECT 1 FROM %1_h WHERE Id=?"_s.arg(sqlTable(table)), {id, id});
    if (rows->rowCount() == 0)
        erpLedger::settleGone(table, id);
    return rows->rowCount() == 0;
}

// What off-line terminals have brought lately.
struct Brought {
    QString stamp;
    Change change;
};
QList<Brought> brought;

void remember(const Change &written) {
    constexpr int day = 86400; // who has made a change and gone home may bring it the next morning
    const QString now = VarnekUtiCommon::GetNowStamp(), oldest = VarnekUtiCommon::StampAfter(now, -day);
    brought.erase(brought.begin(),
                  std::ranges::find_if(brought, [&](const Brought &one) { return one.stamp >= oldest; }));
    brought.append({now, written});
}

} // namespace

const QList<Change> &MissedUpdates::missedBy(const TerminalMessage &message, const QString &table) {
    const auto known = m_missed.constFind(table);
    if (known != m_missed.cend())
        return *known;
    QList<Change> &missed = m_missed[table];
    const QString since = message.id.left(VarnekUtiCommon::stampLength);
    for (const QString &text : TerminalQueue::changesSince(message.sender, table, since)) {
        if (const Change change(text); concernsMany(change))
            missed << change;
    }
    return missed;
}

bool MissedUpdates::repeat(const TerminalMessage &message) {
    const Change written(message.change);
    const database::WritesOfData writes;
    const bool isHandedOver = message.content == u"[SM]"_s; // the records may follow
    if (!isHandedOver && settleGone(written))
        return written.isInsertion();
    if (written.id().isEmpty() || written.isRemoval())
        return false;
    remember(written);
    bool isAnother = false;
    for (const Change &missed : missedBy(message, written.table))
        isAnother |= makeIn(written, missed);
    const QString link = reportedBy(written);
    if (link.isEmpty())
        return isAnother;
    for (const Change &missed : missedBy(message, u"TSPR"_s))
        isAnother |= settleReport(link, missed);
    if (written.table == u"ErpL"_s)
        isAnother |= erpLedger::settleLast(link, written.id());
    return isAnother;
}

QList<Change> MissedUpdates::repeatLate(const TerminalMessage &message) {
    QList<Change> followed;
    const Change late(message.change);
    if (!concernsMany(late))
        return followed;
    const QString since = message.id.left(VarnekUtiCommon::stampLength);
    const auto first = std::ranges::find_if(brought, [&](const Brought &one) { return one.stamp >= since; });
    for (auto row = first; row != brought.end(); ++row) {
        if (row->change.table == late.table && makeIn(row->change, late))
            followed << row->change;
    }
    for (auto row = first; row != brought.end(); ++row) {
        if (const QString link = reportedBy(row->change); !link.isEmpty())
            settleReport(link, late);
    }
    return followed;
}

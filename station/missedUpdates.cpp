#include "station/missedUpdates.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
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

} // namespace

const QList<Change> &MissedUpdates::missedBy(const TerminalMessage &message, const QString &table) {
    const auto known = m_missed.constFind(table);
    if (known != m_missed.cend())
        return *known;
    QList<Change> &missed = m_missed[table];
    const QString since = message.id.left(VarnekUtiCommon::stampLength);
    for (const QString &text : TerminalQueue::changesSince(message.sender, table, since)) {
        const Change change(text);
        const bool isOfAPerson =
            change.assignedColumns().contains(u"Viewed"_s); // who has seen what was there
        if (change.isUpdate() && change.id().isEmpty() && !isOfAPerson)
            missed << change;
    }
    return missed;
}

bool MissedUpdates::repeat(const TerminalMessage &message) {
    const Change written(message.change);
    const QString table = sqlTable(written.table), id = written.id();
    if (id.isEmpty() || written.isRemoval())
        return false;
    odbc::Connection &connection = *edb().ConWrite();
    bool isAnother = false;
    for (const Change &missed : missedBy(message, written.table)) {
        QString update;
        if ((written.isInsertion() || bringsBack(written, missed)) &&
            modCommon::BuildChangeSql(connection, table, missed.operation, missed.values, missed.conditions,
                                      false, update)) {
            const QString row = written.isInsertion()
                                    ? modCommon::KeyCondition(connection, table, written.values)
                                    : u"Id="_s + sqlText(id);
            isAnother |= database::execute(update + u" AND "_s + row) > 0;
        }
    }
    return isAnother;
}

#include "console/company/processChanges.h"

#include "console/company/processIds.h"
#include "console/messageRows.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/runInTransaction.h"
#include "core/db/statements.h"
#include "data/machine/formerIds.h"
#include "data/record/Tstu.h"

using namespace Qt::StringLiterals;

namespace {

using modCommon::Mention;
using Changes = QList<modCommon::ProcessIdChange>;

qint64 update(const modCommon::ProcessIdChange &change) {
    QStringList assignments;
    for (const auto &[column, expression] : change.values)
        assignments << sqlColumn(column) + u'=' + expression;
    return database::execute(u"UPDATE "_s + sqlTable(change.table) + u" SET "_s + assignments.join(u',') +
                             u" WHERE "_s + change.condition);
}

qint64 remove(const modCommon::ProcessIdChange &change) {
    return database::execute(u"DELETE FROM "_s + sqlTable(change.table) + u" WHERE "_s + change.condition);
}

QString unknown(const QString &id) {
    return u"Process id %1 was not found."_s.arg(id);
}

// Rows that only their monitors and favourites lead to.
void removeWhatHangsOnRows(const QString &process) {
    for (const QString &table : {u"z9viar"_s, u"z9visi"_s})
        database::execute(
            u"DELETE FROM %1 WHERE Id_Moni IN (SELECT Id FROM z9moni WHERE Id_Mach=?)"_s.arg(table),
            {process});
    database::execute(u"DELETE FROM z9pefv WHERE Id_Refa IN (SELECT Id FROM z9refa WHERE Id_Mach=?)"_s,
                      {process});
}

} // namespace

QString modCommon::storedId(const QString &table, const QString &id) {
    return database::query(u"SELECT Id FROM %1 WHERE Id=?"_s.arg(sqlTable(table)), {id})->texts(0).value(0);
}

void modCommon::tellTerminals(const QString &former, const QString &now) {
    if (database::query(u"SELECT 1 FROM z9devi WHERE KI<>0 LIMIT 1"_s)->rowCount() == 0)
        return;
    if (!former.isEmpty() && !now.isEmpty())
        formerIds::note(former, now);
    const bool hasRecords = !former.isEmpty();
    QString error;
    if (!VarnekComWin::InsertMessageRow({.stamp = VarnekUtiCommon::GetNowStamp(),
                                         .destination = u"CENTRAL"_s,
                                         .subject = hasRecords ? u"[PR]"_s : u"[PR]|0"_s},
                                        &error))
        throw RunTimeError(edb().writeError().number, error);
}

QString modCommon::refusalOfProcessId(const QString &id) {
    constexpr int longest = 20;
    if (id.size() > longest)
        return u"Process id %1 is longer than %2 characters."_s.arg(id).arg(longest);
    return HasInvalidNameChars(QString(id).remove(u'\'')) || id.contains(u'.')
               ? u"Process id %1 may only hold letters without accents, digits and \\ / _ '"_s.arg(id)
               : QString();
}

QString modCommon::refusalOfUsedId(const QString &id, const QString &own) {
    const QString used = storedId(u"Mach"_s, id);
    return used.isEmpty() || used == own ? QString() : u"Process id %1 is used already."_s.arg(id);
}

bool modCommon::RenameProcess(const QString &former, const QString &now, const Progress &progress,
                              QString &error) {
    error = refusalOfProcessId(now);
    if (!error.isEmpty())
        return false;
    return runInTransaction(
        [&] {
            // What people type counts without regard to letter case, names within texts do not.
            const QString stored = storedId(u"Mach"_s, former);
            const QString current = stored.isEmpty() ? former : stored;
            if (!stored.isEmpty())
                error = refusalOfUsedId(now, stored);
            if (!error.isEmpty())
                return false;
            Tstu::HoldTimeLine(current); // whoever records something there waits, and hears of it
            Changes changes = BuildProcessIdChanges(current, now, false);
            for (const Mention kind : {Mention::OfItsOwn, Mention::InPassing, Mention::ForEver})
                changes << processMentions(current, now, kind);
            const int steps = int(changes.size()) + 1;
            int step = 0;
            progress(step, steps);
            qint64 changed = 0;
            for (const ProcessIdChange &change : std::as_const(changes)) {
                progress(++step, steps);
                changed += update(change);
            }
            if (changed == 0 && stored.isEmpty()) {
                error = unknown(former);
                return false;
            }
            tellTerminals(current, now);
            progress(++step, steps);
            return true;
        },
        &error);
}

bool modCentralWin::DeleteRows(const QString &process, QString &error) {
    error.clear();
    return runInTransaction(
        [&] {
            const QString stored = modCommon::storedId(u"Mach"_s, process);
            const QString id = stored.isEmpty() ? process : stored;
            Tstu::HoldTimeLine(id);
            removeWhatHangsOnRows(id);
            qint64 changed = 0;
            for (const auto &change : modCommon::BuildProcessIdChanges(id, {}, false) +
                                          modCommon::processMentions(id, {}, Mention::OfItsOwn))
                changed += remove(change);
            for (const auto &change : modCommon::processMentions(id, {}, Mention::InPassing))
                changed += update(change);
            if (changed == 0)
                error = unknown(process);
            else
                modCommon::tellTerminals(id, {});
            return error.isEmpty();
        },
        &error);
}

#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/localstore/TableSum.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace VarnecPDB {
namespace {

struct Changes {
    QHash<QString, quint64> counts; // by lower-case table code
    quint64 ofAll = 0;
    QSet<QString> undecided; // tables that a transaction has changed
};
Changes &changes() {
    static sides::Copied<Changes> all;
    return *all;
}

// Others' changes are heard of from the central station. While it can't be reached, what was read counts for
// a second at most; and else for a minute, since not all can tell: a terminal may have lost its link, and
// other programs write as well.
quint64 timeOfReading() {
    if (edb().BolOnlyOffline())
        return 0;
    const quint64 seconds = quint64(clockwork::tickCount()) / 1000;
    return program().link.connected ? seconds / 60 : seconds;
}

// By condition and field, until the table changes.
QHash<QString, QString> &remembered(const QString &table) {
    struct Known {
        quint64 changes = 0;
        QHash<QString, QString> values;
    };
    static sides::Own<QHash<QString, Known>> tables; // by lower-case code
    Known &known = (*tables)[table.toLower()];
    const quint64 now = ChangesOf(table);
    if (std::exchange(known.changes, now) != now)
        known.values.clear();
    return known.values;
}

// Nothing when the question could not be asked.
std::optional<QString> readDatabase(const QString &table, const VarnekUtiCommon::Condition &condition,
                                    const QString &field) {
    const auto row =
        edb().query(u"SELECT %1 FROM %2 WHERE %3%4? LIMIT 1"_s.arg(
                        sqlColumn(field), sqlTable(table), sqlColumn(condition.left), condition.operation),
                    {condition.right});
    if (!row)
        return {};
    return row->rowCount() > 0 ? row->text(0, 0) : QString();
}

std::optional<QString> readCopy(const QString &table, const VarnekUtiCommon::Condition &condition,
                                const QString &field) {
    RecordFile file;
    // Only who works on copies misses one; others wait for the server.
    const bool showError = program().device.KI && !edb().inTransaction();
    if (!OpenPdbTable(file, table, showError, RecordFile::Read))
        return {};
    return file.find(file.columnIndex(condition.left), condition.right) ? file.text(field) : QString();
}

} // namespace

QString LookupFieldValue(const QString &table, const QString &conditionText, const QString &field,
                         bool refresh) {
    const bool keeps = modCommon::IsLocalCopyTable(table);
    const QString key = (conditionText + u' ' + field).toUpper();
    if (keeps && !refresh) {
        const auto &values = remembered(table);
        const auto known = values.constFind(key);
        if (known != values.cend())
            return *known;
    }
    const auto condition = VarnekUtiCommon::SplitCondition(conditionText);
    const auto value =
        edb().BolOnline() ? readDatabase(table, condition, field) : readCopy(table, condition, field);
    // What a transaction sees may be rolled back.
    if (keeps && value && !edb().inTransaction())
        remembered(table).insert(key, *value);
    return value.value_or(QString());
}

void ForgetLookups(const QString &table) {
    const QString code = table.toLower();
    ++changes().counts[code];
    if (edb().inTransaction())
        changes().undecided.insert(code);
}

quint64 ChangesOf(const QString &table) {
    Changes &all = changes();
    const QString code = table.toLower();
    if (all.undecided.contains(code)) {
        ++all.counts[code];
        if (!edb().inTransaction())
            all.undecided.remove(code);
    }
    return all.counts.value(code) + all.ofAll + timeOfReading();
}

void ForgetAllLookups() {
    ++changes().ofAll;
}

bool Watch::haveChanged() {
    quint64 all = 0;
    for (const QString &table : std::as_const(m_tables))
        all += ChangesOf(table);
    return std::exchange(*m_seen, all) != all;
}

int TableChecksum(const QString &table, const QString &from, const QString &to) {
    return TableChecksums(table, {from, to}).first();
}

QList<int> TableChecksums(const QString &table, const QStringList &stamps) {
    RecordFile file;
    if (!OpenPdbTable(file, table, false, RecordFile::Read))
        return QList<int>(stamps.size() - 1, 0);
    TableSum sum(table, file.columns(), stamps);
    for (file.first(); !file.atEnd(); file.next())
        sum.add([&file](int column) { return file.text(column); });
    return sum.sums();
}

} // namespace VarnecPDB

/*
 * Reads and writes tables that consist of pairs of ids. Operations on two lists go through
 * forEachPair, which calls addOne, removeOne or a variant for each combination in one transaction.
 * The larger operations, such as replace, update, change and takeOver, join these steps in a
 * transaction of their own, and the order of adding and removing differs between them for a
 * reason.
 */
#include "data/area/links.h"

#include "comm/VarnekCom.h"
#include "core/db/runInTransaction.h"

using namespace Qt::StringLiterals;

namespace links {
namespace {

QStringList column(const Table &table, const QString &wanted, const QString &given, const QString &id) {
    return columnTexts({.table = table.code, .fields = wanted, .where = given + u'=' + sqlText(id)}, wanted);
}

bool addOne(const Table &table, const QString &first, const QString &second, QString *error) {
    return VarnekCom::SendChange(u"New %1 %2"_s.arg(table.code, second),
                                 ChangeRecord::insert(table.code).key(first).key(second), error);
}

bool send(const ChangeRecord &removal, const Table &table, QString *error) {
    return VarnekCom::SendChange(u"D "_s + table.code, removal, error);
}

bool removeOne(const Table &table, const QString &first, const QString &second, QString *error) {
    const QString all = u"*"_s;
    // A star leaves its column out of the condition, so the removal covers all records of that
    // side. With two stars no condition is left, and wholeTable has to say that this is meant.
    ChangeRecord change = ChangeRecord::remove(table.code);
    if (first != all)
        change.where(table.first, first);
    if (second != all)
        change.where(table.second, second);
    if (first == all && second == all)
        change.wholeTable();
    return send(change, table, error);
}

template <typename Change>
bool forEachPair(const Change &change, const Table &table, const QStringList &firsts,
                 const QStringList &seconds, QString *error) {
    // An empty list makes no pairs, which counts as success.
    if (firsts.isEmpty() || seconds.isEmpty())
        return true;
    return runInTransaction(
        [&] {
            for (const QString &first : firsts) {
                for (const QString &second : seconds) {
                    // The first pair that fails ends both loops; returning false tells the
                    // transaction that the pairs before it must not stay.
                    if (!change(table, first, second, error))
                        return false;
                }
            }
            return true;
        },
        error);
}

} // namespace

QStringList ids(const QString &commaList) {
    QStringList ids;
    for (const QString &id : commaList.split(u',')) {
        if (!id.trimmed().isEmpty())
            ids << id.trimmed();
    }
    return ids;
}

// Example: present A, C, D with former "A,B" and now "B,E" gives C, D, E. B isn't brought back: it
// was not changed here, so somebody else's removal holds.
QStringList withChanges(QStringList present, const QString &former, const QString &now) {
    const QStringList before = ids(former);
    const QStringList wanted = ids(now);
    present.removeIf([&](const QString &id) { return before.contains(id) && !wanted.contains(id); });
    for (const QString &id : wanted) {
        if (!before.contains(id) && !present.contains(id))
            present << id;
    }
    return present;
}

QStringList secondsOf(const Table &table, const QString &first) {
    return column(table, table.second, table.first, first);
}

QStringList firstsOf(const Table &table, const QString &second) {
    return column(table, table.first, table.second, second);
}

bool add(const Table &table, const QStringList &firsts, const QStringList &seconds, QString *error) {
    return forEachPair(addOne, table, firsts, seconds, error);
}

bool addMissing(const Table &table, const QStringList &firsts, const QStringList &seconds, QString *error) {
    // Read once before the loop, for the given firsts only. Capitals on both sides make "a" and
    // "A" the same link, as they are for the database.
    QSet<std::pair<QString, QString>> known; // upper case
    for (EdbRows rows({.table = table.code, .where = table.first + u" IN ("_s + sqlTextList(firsts) + u')'});
         rows; rows.next())
        known.insert({rows.text(table.first).toUpper(), rows.text(table.second).toUpper()});
    const auto addUnknown = [&](const Table &, const QString &first, const QString &second, QString *reason) {
        return known.contains({first.toUpper(), second.toUpper()}) || addOne(table, first, second, reason);
    };
    return forEachPair(addUnknown, table, firsts, seconds, error);
}

bool remove(const Table &table, const QStringList &firsts, const QStringList &seconds, QString *error) {
    return forEachPair(removeOne, table, firsts, seconds, error);
}

bool removeFirst(const Table &table, const QString &first, QString *error) {
    return send(ChangeRecord::remove(table.code).where(table.first, first), table, error);
}

bool removeSecond(const Table &table, const QString &second, QString *error) {
    return send(ChangeRecord::remove(table.code).where(table.second, second), table, error);
}

// The removal comes first, since it takes every link of the first record, new ones included.
// Without seconds the record ends up with no links.
bool replace(const Table &table, const QString &first, const QStringList &seconds, QString *error) {
    return runInTransaction(
        [&] { return removeFirst(table, first, error) && add(table, {first}, seconds, error); }, error);
}

bool update(const Table &table, const QString &first, const QStringList &seconds, QStringList present,
            QString *error) {
    // The database takes "a" for "A": removing one would take the other away.
    present.removeIf([&](const QString &id) { return seconds.contains(id, Qt::CaseInsensitive); });
    // By now present holds only what isn't wanted. Present A, B with seconds b, C adds b and C,
    // then removes A alone.
    return runInTransaction(
        [&] { return add(table, {first}, seconds, error) && remove(table, {first}, present, error); }, error);
}

bool change(const Table &table, const QString &first, const QStringList &former, const QStringList &now,
            QString *error) {
    const auto without = [](QStringList list, const QStringList &others) {
        list.removeIf([&](const QString &id) { return others.contains(id, Qt::CaseInsensitive); });
        return list;
    };
    return runInTransaction(
        [&] {
            // Former A, B and now B, C adds only C and removes only A; ids in both lists or in
            // neither aren't touched.
            return addMissing(table, {first}, without(now, former), error) &&
                   remove(table, {first}, without(former, now), error);
        },
        error);
}

bool takeOver(const Table &table, const QString &first, const QStringList &seconds, QString *error) {
    return runInTransaction(
        [&] {
            // Each second record loses all its links, one to first included, before the new ones
            // are added; the other way round the new links would go too. If a removal fails, add
            // isn't reached.
            return std::all_of(seconds.begin(), seconds.end(),
                               [&](const QString &second) { return removeSecond(table, second, error); }) &&
                   add(table, {first}, seconds, error);
        },
        error);
}

} // namespace links

/*
 * Compares the elements of a picture with what the database holds now and writes the differences.
 * Both functions read the present rows through presentOf, which locks them inside a transaction.
 * With areContradicted and then store in the same transaction, the rows found by the check are
 * still the same when they are written.
 */
#include "data/area/layoutChanges.h"

#include "core/db/requireAnswer.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// One of the two must be set: without now, former is read unchecked.
const QString &idOf(const LayoutChange &change) {
    return change.now ? change.now->Id : change.former->Id;
}

// As the database has them now, by id in capitals.
QHash<QString, GrLi> presentOf(const QList<LayoutChange> &changes) {
    QHash<QString, GrLi> present;
    if (changes.isEmpty())
        return present;
    QStringList ids;
    for (const LayoutChange &change : changes)
        ids << idOf(change);
    const QString condition = u"Id IN (%1)"_s.arg(sqlTextList(ids));
    if (edb().inTransaction()) {
        edb().query(u"SELECT Id FROM %1 WHERE %2 FOR UPDATE"_s.arg(sqlTable(u"GrLi"_s), condition), {});
        requireAnswer();
    }
    for (const GrLi &element : record::load<GrLi>({.table = u"GrLi"_s, .where = condition}))
        present.insert(element.Id.toUpper(), element);
    requireAnswer();
    return present;
}

} // namespace

bool layoutChanges::areContradicted(const QList<LayoutChange> &changes) {
    const QHash<QString, GrLi> present = presentOf(changes);
    return std::ranges::any_of(changes, [&](const LayoutChange &change) {
        const auto there = present.constFind(idOf(change).toUpper());
        // A missing row matches a side that is empty. A row that already equals now is no
        // contradiction either, so a change that was stored before passes again.
        const auto isAsIn = [&](const std::optional<GrLi> &element) {
            return there == present.constEnd() ? !element : element && record::isSame(*there, *element);
        };
        return !isAsIn(change.former) && !isAsIn(change.now);
    });
}

bool layoutChanges::store(const QList<LayoutChange> &changes, QString *reason) {
    const QHash<QString, GrLi> present = presentOf(changes);
    return std::ranges::all_of(changes, [&](const LayoutChange &change) {
        const auto there = present.constFind(idOf(change).toUpper());
        const bool isThere = there != present.constEnd();
        // Removing what is gone already counts as done.
        if (!change.now)
            return !isThere || record::sendRemoval<GrLi>(there->Id, reason);
        if (!isThere)
            return record::sendNew(*change.now, reason);
        return record::isSame(*there, *change.now) ||
               record::sendUpdate<GrLi>(there->Id, record::changedAssignments(*there, *change.now), reason);
    });
}

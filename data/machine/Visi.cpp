/*
 * Reads and replaces the rows that belong to one monitor in two tables, through two templates that
 * take table name and columns from the row types. A console loads both parts as a StoredCamera and
 * later hands its new values to Replace. That loads again inside a transaction and compares with
 * what the console had read, so it only saves over rows that are still the same.
 */
#include "data/machine/Visi.h"

#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/db/statements.h"

using namespace Qt::StringLiterals;

namespace {

template <typename T>
QList<T> rowsOf(int monitor, const QString &order) {
    const QList<T> rows = record::load<T>({.table = QLatin1StringView(T::table),
                                           .where = u"Id_Moni="_s + QString::number(monitor),
                                           .orderBy = order});
    // An empty list has to mean that there are no rows; a failed load must not look like that.
    requireAnswer();
    return rows;
}

template <typename T>
void insertAll(const QList<T> &rows) {
    // Without rows the statement would end at VALUES, which is not valid SQL.
    if (rows.isEmpty())
        return;
    QVariantList values;
    for (const T &row : rows)
        record::forEachColumn<T>([&](const auto &column) {
            const auto &value = row.*column.member;
            if constexpr (std::is_integral_v<std::decay_t<decltype(value)>>)
                values << int(value);
            else
                values << value;
        });
    // One group of question marks per row: two areas of ten columns give two groups of ten, and
    // the twenty values above follow in the same order.
    const QString places = u'(' + QStringList(record::columnCount<T>, u"?"_s).join(u',') + u')';
    database::execute(u"INSERT INTO %1 (%2) VALUES %3"_s.arg(sqlTable(QLatin1StringView(T::table)),
                                                             record::columnNames<T>().join(u','),
                                                             QStringList(rows.size(), places).join(u',')),
                      values);
}

} // namespace

QList<Viar> Viar::LoadByMoni(int monitor) {
    return rowsOf<Viar>(monitor, u"Id"_s);
}

std::optional<Visi> Visi::LoadByMoni(int monitor) {
    const QList<Visi> rows = rowsOf<Visi>(monitor, {});
    return rows.isEmpty() ? std::nullopt : std::optional(rows.first());
}

StoredCamera StoredCamera::Load(int monitor) {
    return {Visi::LoadByMoni(monitor), Viar::LoadByMoni(monitor)};
}

static bool isSame(const StoredCamera &one, const StoredCamera &other) {
    // Once both or neither have a camera, testing one is enough before dereferencing both. The
    // areas are compared by position, which works because they are loaded sorted by Id.
    return one.camera.has_value() == other.camera.has_value() &&
           (!one.camera || record::isSame(*one.camera, *other.camera)) &&
           std::ranges::equal(one.areas, other.areas, record::isSame<Viar>);
}

bool StoredCamera::Replace(const Visi &now, const QList<Viar> &nowAreas, QString &error) {
    const int monitor = now.Id_Moni;
    return runInTransaction(
        [&] {
            // A second console waits here until the first has finished, then loads what that one
            // stored. The monitor's own row is locked because a camera row may not exist yet.
            database::query(u"SELECT Id FROM z9moni WHERE Id=? FOR UPDATE"_s, {monitor}); // one at a time
            const StoredCamera present = Load(monitor);
            if (!isSame(present, *this)) {
                *this = present;
                error =
                    u"Nothing was saved: somebody else has changed this camera meanwhile. \"Accept\" again "
                    "stores your values."_s;
                return false;
            }
            for (const QString &table : {u"z9viar"_s, u"z9visi"_s})
                database::execute(u"DELETE FROM %1 WHERE Id_Moni=?"_s.arg(table), {monitor});
            // The deletion goes by the camera's Id_Moni, but each area is inserted with its own,
            // so the areas must carry the same monitor.
            insertAll(QList{now});
            insertAll(nowAreas);
            return true;
        },
        &error);
}

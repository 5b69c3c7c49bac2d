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
    requireAnswer();
    return rows;
}

template <typename T>
void insertAll(const QList<T> &rows) {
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

bool Visi::Save(const QList<Viar> &areas, QString &error) const {
    return runInTransaction(
        [&] {
            for (const QString &table : {u"z9viar"_s, u"z9visi"_s})
                database::execute(u"DELETE FROM %1 WHERE Id_Moni=?"_s.arg(table), {Id_Moni});
            insertAll(QList{*this});
            insertAll(areas);
            return true;
        },
        &error);
}

/*
 * Reads what a machine consumed and works out a rate for each record, in passes over one list. The
 * record before the period comes first, then those of the period. Each starts with its quantity as
 * the rate, takeCauses() fills in product and pieces, and measureTime() adds the seconds between
 * records without a product. The passes build on each other, so their order matters.
 */
#include "data/consumption/ConsumptionSet.h"

#include "core/db/requireAnswer.h"
#include "data/realTime.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace {

using Records = QList<RecordedConsumption>;

// The answers follow each other in the order of the tables, so the whole is in time order only if
// the tables are. A limit in the query counts for each table on its own.
Records load(const QStringList &tables, EdbQuery query) {
    Records records;
    for (const QString &table : tables) {
        query.table = table;
        records += record::load<RecordedConsumption>(query);
        requireAnswer();
    }
    return records;
}

// Since the person's former record. What pieces have taken lies between the readings of a meter.
void measureTime(Records &records) {
    QHash<QString, QString> latest; // stamps by person
    for (RecordedConsumption &record : records) {
        if (!record.Id_Prod.isEmpty())
            continue;
        // A person's first record finds an empty stamp here and keeps 0 seconds. Records without a
        // person share the empty key, so meter readings are measured from one another.
        QString &former = latest[record.Id_Pers];
        if (!former.isEmpty())
            record.LngTimeElapse = int(clockwork::secondsBetween(
                VarnekUtiCommon::StampToDate(former), VarnekUtiCommon::StampToDate(record.GetDate())));
        former = record.GetDate();
    }
}

// The product and pieces of what caused them: productions or movements.
void takeCauses(Records &records, const QString &cause, const QString &table) {
    QStringList ids;
    for (const RecordedConsumption &record : std::as_const(records)) {
        if (record.Link.startsWith(cause))
            ids << record.Link.sliced(cause.size());
    }
    // Without ids the brackets of IN would stay empty.
    if (ids.isEmpty())
        return;
    QHash<QString, std::pair<QString, double>> causes;
    for (EdbRows rows(
             {.table = table, .fields = u"Id,Id_Prod,QT"_s, .where = u"Id IN ("_s + sqlTextList(ids) + u')'});
         rows; rows.next())
        causes.insert(cause + rows.text("Id"), {rows.text("Id_Prod"), rows.real("QT")});
    requireAnswer();
    for (RecordedConsumption &record : records) {
        const auto found = causes.constFind(record.Link);
        // The cause may be of another kind or in another table, so what an earlier call filled in
        // has to stay.
        if (found == causes.cend())
            continue;
        std::tie(record.Id_Prod, record.pieces) = *found;
        // 12 consumed for 4 pieces is a rate of 3; with 0 pieces the quantity stays the rate.
        if (record.pieces != 0)
            record.ConsRate = float(record.Cons / record.pieces);
    }
}

} // namespace

QStringList ConsumptionPeriod::tablesSince(const QString &table, const QString &stamp) const {
    return withHistory ? realTime::tablesSince(table, stamp) : QStringList{table};
}

QList<RecordedConsumption> ConsumptionSet::LoadByPeriod(const ConsumptionPeriod &period) {
    QString condition = u" AND Id_CoTy="_s + sqlText(period.type);
    if (!period.person.isEmpty())
        condition += u" AND Id_Pers="_s + sqlText(period.person);
    const auto lastSince = [&](const QString &oldest, const QString &kind) {
        const Records last =
            load(period.tablesSince(u"TsCo"_s, oldest),
                 {.where = machineRange(period.machine, oldest, period.from) + condition + kind,
                  .orderBy = u"MachDate DESC,Id DESC"_s,
                  .limit = 1});
        // Each table gives one record at most. The one from the last table that has any is kept,
        // otherwise the list is empty.
        return last.sliced(std::max<qsizetype>(0, last.size() - 1));
    };
    // The first reading of a meter counts since the one before, whatever was made between them.
    constexpr int day = 24 * 3600;
    Records records = lastSince(VarnekUtiCommon::StampAfter(period.from, -day),
                                u" AND LEFT(Link,4) NOT IN ('TSPR','TSIO')"_s);
    if (records.isEmpty())
        records = lastSince(VarnekUtiCommon::StampAfter(realTime::before(period.from), 1), {});
    for (RecordedConsumption &previous : records)
        previous.IsPrevious = true;
    records += load(period.tables(u"TsCo"_s),
                    {.where = machineRange(period.machine, period.from, period.to) + condition});
    // Has to come before the causes, which replace it where pieces are known.
    for (RecordedConsumption &record : records)
        record.ConsRate = record.Cons;
    for (const QString &cause : {u"TSPR"_s, u"TSIO"_s}) {
        for (const QString &table : period.tables(cause))
            takeCauses(records, cause, table);
    }
    // Needs Id_Prod from the causes, since records with a product are passed over.
    measureTime(records);
    return records;
}

QStringList ConsumptionSet::LoadTypes(const ConsumptionPeriod &period) {
    QStringList types;
    for (const QString &table : period.tables(u"TsCo"_s)) {
        types += columnTexts({.table = table,
                              .fields = u"Id_CoTy"_s,
                              .where = machineRange(period.machine, period.from, period.to)},
                             u"Id_CoTy"_s);
        requireAnswer();
    }
    // A type may occur in more than one table; its first place is kept.
    types.removeDuplicates();
    return types;
}

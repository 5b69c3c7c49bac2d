/*
 * Connects quantities of a product with the user-defined fields of their records. Movements are
 * read from a live table and, for stamps far enough back, from its history table, and each one is
 * marked with where it came from. That mark later decides for which records field values are also
 * looked up in the history. The values then become one text for each record, or totals grouped by
 * the next field of a question.
 */
#include "data/record/stockFields.h"

#include "data/fields/fieldTexts.h"
#include "data/realTime.h"

using namespace Qt::StringLiterals;

static QStringList idsOf(const QList<StockQuantity> &records) {
    QStringList ids;
    for (const StockQuantity &record : records)
        ids << record.record;
    return ids;
}

// What the fields of the set say for each record, written as in what is made of it. The values of old records
// go to history by and by.
static QHash<QString, FieldSet> valuesOf(QList<StockQuantity> records, const FieldSet &set,
                                         const QString &definitions, const QString &table) {
    // Live values are read for all records, also old ones, because record and values move to
    // history separately. The list is taken by value, since it is cut down to the old records for
    // the second read.
    auto values = modFields::ReadFieldValuesOf(idsOf(records), set, definitions, table);
    records.removeIf([](const StockQuantity &record) { return !record.isOld; });
    const auto old = modFields::ReadFieldValuesOf(idsOf(records), set, definitions, table + u"_h"_s);
    for (const auto &[record, fields] : old.asKeyValueRange()) {
        FieldSet &known = values[record];
        for (qsizetype i = 0; i < fields.size(); ++i) {
            // Live values win; history only fills fields that are still empty. Both reads use the
            // same set, so index i has to mean the same field in each.
            if (known[i].ValueTexts.isEmpty())
                known[i] = fields[i];
        }
    }
    for (FieldSet &fields : values) {
        for (Field &field : fields) {
            for (QString &text : field.ValueTexts)
                text = ChangeRecord::withBlanks(text);
        }
    }
    return values;
}

// Returns either a list of quoted ids or a subselect; both fit between the brackets of an IN
// condition, which an empty list would break.
QString fieldsCalled(const QString &variable) {
    const QString isCalled = u"Var="_s + sqlText(variable);
    const QStringList ids = columnTexts({.table = u"ProF"_s, .fields = u"Id"_s, .where = isCalled});
    // Without an answer the server looks for them itself.
    return ids.isEmpty() ? u"SELECT Id FROM z9prof WHERE "_s + isCalled : sqlTextList(ids);
}

// The texts stay in the order of the records, one each, so callers can match them by index.
QStringList stockFieldTexts(const QString &product, const QList<StockQuantity> &records, int kind) {
    const FieldSet set = modFields::ownerFieldDefs(u"ProF"_s, product, {}, kind);
    const auto values = valuesOf(records, set, u"ProF"_s, u"PrFi"_s);
    QStringList texts;
    for (const StockQuantity &record : records)
        texts << modFields::GetFieldValuesByTypeText(true, modFields::AnyType, values.value(record.record));
    return texts;
}

QList<StockQuantity> movedStock(const StockMoves &moves, const QString &product, const QString &from,
                                const QStringList &ofLots) {
    // Wraps one REPLACE around another until each of the four separators becomes a blank. A stock
    // value "A#1" is thus matched by a movement that says "A#1" or "A 1".
    QString recorded = u"c.Val"_s;
    for (const QChar separator : u"#|~\t"_s)
        recorded = u"REPLACE(%1,'%2',' ')"_s.arg(recorded, separator);
    // True for a movement that shares at least one field value with one of the lots. This is a
    // coarse filter: a match in any field is enough.
    const auto isOfLots = [&](const QString &age) {
        return u"EXISTS (SELECT 1 FROM z9prfi%1 v JOIN z9prfi c ON c.Id_Field=v.Id_Field AND v.Val IN "
               "(c.Val,%2) WHERE v.Id2=t.Id AND c.Id2 IN (%3))"_s.arg(age, recorded, sqlTextList(ofLots));
    };
    // age is empty or "_h"; it serves both as the suffix of the table and as the column that later
    // sets isOld.
    const auto select = [&](const QString &age) {
        QString condition = moves.condition;
        if (!ofLots.isEmpty())
            condition += u" AND (%1%2)"_s.arg(isOfLots({}), age.isEmpty() ? age : u" OR "_s + isOfLots(age));
        return u"SELECT Id,%1,MachDate,'%2' age FROM %3%2 t WHERE Id_Prod=%4 AND QT<>0 AND "
               "RIGHT(MachDate,14)>%5%6"_s.arg(moves.quantity, age, moves.table, sqlText(product),
                                               sqlText(from), condition);
    };
    // Without a stamp only live records are read, and comparing with the empty text then lets
    // every stamp through.
    const bool withOld = !from.isEmpty() && realTime::isHistory(from);
    const QString old = withOld ? u" UNION ALL "_s + select(u"_h"_s) : QString();
    const auto rows = edb().query(select({}) + old + u" ORDER BY MachDate,Id"_s);
    QList<StockQuantity> moved;
    // If the query gives no answer, the list stays empty.
    for (int row = 0; rows && row < rows->rowCount(); ++row)
        moved.append({rows->text(row, 0), rows->utf8(row, 1).toDouble(),
                      VarnekUtiCommon::StampOf(rows->text(row, 2)), !rows->text(row, 3).isEmpty()});
    return moved;
}

StockTotals stockByNextField(const StockQuestion &question, const QList<StockQuantity> &records, int kind) {
    if (question.variables.isEmpty())
        return {};
    const FieldSet set =
        modFields::ownerFieldDefs(question.definitions, question.product, question.owner2, kind);
    // The fields before this index are compared, and the field at it supplies the key. If the
    // question names as many variables as there are fields, no key is left and the totals stay
    // empty.
    const qsizetype compared = std::min(question.variables.size(), set.size());
    const auto values = valuesOf(records, set, question.definitions, question.fieldValues);
    // Fields that the question doesn't name at their place are not compared.
    const auto fits = [&](const FieldSet &fields) {
        // With variable LOT and value "A1", a record whose first field LOT says "a1" fits; one
        // with an empty LOT does not.
        for (qsizetype i = 0; i < compared; ++i) {
            if (fields[i].Var == question.variables[i] &&
                (fields[i].ValueTexts.isEmpty() ||
                 fields[i].firstValue().compare(question.values.value(i), Qt::CaseInsensitive) != 0))
                return false;
        }
        return true;
    };
    StockTotals totals;
    for (const StockQuantity &record : records) {
        const FieldSet fields = values.value(record.record);
        // The size check comes first: a record without values has an empty set, which must not be
        // indexed.
        if (compared < fields.size() && !fields[compared].ValueTexts.isEmpty() && fits(fields))
            totals.add(fields[compared].firstValue(), record.quantity);
    }
    return totals;
}

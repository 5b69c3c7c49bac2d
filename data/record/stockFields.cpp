#include "data/record/stockFields.h"

#include "data/fields/fieldTexts.h"

using namespace Qt::StringLiterals;

static QStringList idsOf(const QList<StockQuantity> &records) {
    QStringList ids;
    for (const StockQuantity &record : records)
        ids << record.record;
    return ids;
}

QStringList stockFieldTexts(const QString &product, const QList<StockQuantity> &records, int kind) {
    const modFields::KeepFieldSet callers;
    modFields::LoadOwnerFieldDefs(u"ProF"_s, product, {}, kind);
    const QStringList ids = idsOf(records);
    const auto values = modFields::ReadFieldValuesOf(ids, modFields::fields(), u"ProF"_s, u"PrFi"_s);
    QStringList texts;
    for (const QString &id : ids) {
        modFields::fields() = values.value(id);
        texts << modFields::GetFieldValuesByTypeText(true);
    }
    return texts;
}

QString mayBeOfLots(const QString &table, const QStringList &stockRecords) {
    return stockRecords.isEmpty()
               ? QString()
               : u" AND EXISTS (SELECT 1 FROM z9prfi v JOIN z9prfi c ON c.Id_Field=v.Id_Field AND "
                 u"c.Val=v.Val "
                 "WHERE v.Id2=%1.Id AND c.Id2 IN (%2))"_s.arg(table, sqlTextList(stockRecords));
}

void addStock(const QString &product, const QList<StockQuantity> &records, StockTotals &totals) {
    const QStringList texts = stockFieldTexts(product, records);
    for (qsizetype i = 0; i < records.size(); ++i)
        totals.add(texts[i], records[i].quantity);
}

StockTotals stockByNextField(const StockQuestion &question, const QList<StockQuantity> &records, int kind) {
    if (question.variables.isEmpty())
        return {};
    const modFields::KeepFieldSet callers;
    modFields::LoadOwnerFieldDefs(question.definitions, question.product, question.owner2, kind);
    const qsizetype compared = std::min(question.variables.size(), modFields::fields().size());
    const auto values = modFields::ReadFieldValuesOf(idsOf(records), modFields::fields(),
                                                     question.definitions, question.fieldValues);
    // Fields that the question doesn't name at their place are not compared.
    const auto fits = [&](const FieldSet &fields) {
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
        if (compared < fields.size() && !fields[compared].ValueTexts.isEmpty() && fits(fields))
            totals.add(fields[compared].firstValue(), record.quantity);
    }
    return totals;
}

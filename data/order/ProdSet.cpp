#include "data/order/ProdSet.h"

#include "platform/regional.h"

using namespace Qt::StringLiterals;

// The columns in the order of the configuration's grid, each followed by a tab.
static QString gridRow(const Prod &product) {
    constexpr int url = 11;
    constexpr int group = 12;
    constexpr int targets = 13;
    constexpr int inPct = 29;
    constexpr int interIgn = 30;
    const auto days = [](float seconds) { return localform::numberText(double(seconds) / 86400); };
    const QStringList columns = record::texts(product, record::Numbers::Regional);
    QStringList cells = columns.first(url);
    cells << columns[group] << columns[inPct] << columns[url] << columns[interIgn];
    cells += columns.sliced(targets, inPct - targets);
    cells << days(product.Replacement) << days(product.Expiration) << columns.last(2);
    return cells.join(u'\t') + u'\t';
}

QStringList ProdSet::Load(const Prod::Filter &filter) {
    QStringList rows;
    for (const Prod &product : record::load<Prod>({.table = u"Prod"_s})) {
        if (filter.accepts(product.Id, product.DescByLang(filter.language), product.ProdType))
            rows << gridRow(product);
    }
    return rows;
}

QList<Prod> ProdSet::LoadByType(int type, const QString &product) {
    QStringList conditions;
    if (type != Prod::AllTypes)
        conditions << u"ProdType="_s + QString::number(type);
    if (!product.isEmpty())
        conditions << u"Id="_s + sqlText(product);
    return record::load<Prod>({.table = u"Prod"_s, .where = conditions.join(u" AND "_s)});
}

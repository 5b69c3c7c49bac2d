/*
 * Builds product lists in three ways. Load reads the whole table and lets Filter::accepts choose
 * in memory, then turns each product into a tabbed row. LoadPage puts the same kind of filter into
 * SQL, so that the database counts the matches and cuts out the page. LoadByType asks for exact
 * values only.
 */
#include "data/order/ProdSet.h"

#include "platform/regional.h"

using namespace Qt::StringLiterals;

// The columns in the order of the configuration's grid, each followed by a tab.
static QString gridRow(const Prod &product) {
    // Positions in Prod::columns(), counted from 0. A column added or moved there shifts them, and
    // the cells would land under wrong headings. Replacement, Expiration, MinStock and Recurring
    // follow interIgn, so last(2) below means the final two.
    constexpr int url = 11;
    constexpr int group = 12;
    constexpr int targets = 13;
    constexpr int inPct = 29;
    constexpr int interIgn = 30;
    // 129600 seconds become 1.5.
    const auto days = [](float seconds) { return localform::numberText(double(seconds) / 86400); };
    const QStringList columns = record::texts(product, record::Numbers::Regional);
    QStringList cells = columns.first(url);
    cells << columns[group] << columns[inPct] << columns[url] << columns[interIgn];
    // The 29 - 13 = 16 columns of Targets, in their own order.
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

// A word in the column is enough.
static QString holdsWord(const QString &column, const QString &words) {
    // Callers pass only text with a word in it, as no words would leave "()", which isn't valid
    // SQL.
    QStringList conditions;
    for (const QString &word : VarnekUtiCommon::RemoveLineBreaks(words).split(u' ', Qt::SkipEmptyParts))
        conditions << u"INSTR(REPLACE(%1,'''','’'),%2)>0"_s.arg(column,
                                                                sqlText(ChangeRecord::withApostrophes(word)));
    return u'(' + conditions.join(u" OR "_s) + u')';
}

ProdSet::Page ProdSet::LoadPage(const Prod::Filter &filter, int first, int count) {
    // Keeps the WHERE clause valid when the filter narrows nothing.
    QStringList conditions{u"TRUE"_s};
    if (filter.type != Prod::AllTypes)
        conditions << u"ProdType="_s + QString::number(filter.type);
    if (!filter.ids.trimmed().isEmpty())
        conditions << holdsWord(u"Id"_s, filter.ids);
    if (!filter.descriptions.trimmed().isEmpty())
        conditions << holdsWord(descColumn(filter.language), filter.descriptions);
    // Count and page share this text, so the total fits the rows. The arg calls below act on the
    // last literal alone, so a % in a searched word isn't taken for a place marker.
    const QString found = u" FROM z9prod WHERE "_s + conditions.join(u" AND "_s);
    Page page;
    if (const auto total = edb().query(u"SELECT COUNT(*)"_s + found))
        page.total = total->text(0, 0).toInt();
    // The whole rows only of those that are shown.
    page.products = record::loadFrom<Prod>(
        u"SELECT p.* FROM z9prod p JOIN (SELECT Id"_s + found +
        u" ORDER BY Id LIMIT %1 OFFSET %2) shown ON shown.Id=p.Id ORDER BY p.Id"_s.arg(count).arg(first));
    return page;
}

QList<Prod> ProdSet::LoadByType(int type, const QString &product) {
    QStringList conditions;
    if (type != Prod::AllTypes)
        conditions << u"ProdType="_s + QString::number(type);
    if (!product.isEmpty())
        conditions << u"Id="_s + sqlText(product);
    return record::load<Prod>({.table = u"Prod"_s, .where = conditions.join(u" AND "_s)});
}

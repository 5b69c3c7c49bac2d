/*
 * Finds dashboards by a list of ids, and among them one that has reports on it.
 */
#include "data/machine/ReTa.h"

using namespace Qt::StringLiterals;

// An empty list would make IN (), which standard SQL does not allow, so both callers return before
// that.
static QString listOf(const QList<int> &ids) {
    QStringList texts;
    for (const int id : ids)
        texts << QString::number(id);
    return texts.join(u',');
}

QList<ReTa> ReTa::LoadByIds(const QList<int> &ids) {
    if (ids.isEmpty())
        return {};
    return record::load<ReTa>(
        {.table = u"ReTa"_s, .where = u"Id IN ("_s + listOf(ids) + u')', .orderBy = u"Id"_s});
}

int ReTa::FirstFilled(const QList<int> &ids) {
    if (ids.isEmpty())
        return 0;
    // The lowest filled id wins, not the first in the list: with 7 and 3 both filled the answer is
    // 3.
    const EdbRows filled({.table = u"PeFV"_s,
                          .fields = u"Id_Reta"_s,
                          .where = u"Id_Reta<>0 AND Id_Reta IN ("_s + listOf(ids) + u')',
                          .orderBy = u"Id_Reta"_s,
                          .limit = 1});
    return filled ? int(filled.integer("Id_Reta")) : 0;
}

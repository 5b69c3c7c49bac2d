/*
 * Lists the units as sortable text lines and sends new and removed ones as record changes.
 */
#include "data/record/Units.h"

#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

QStringList Units::Load(const QString &id) {
    QList<Units> units =
        record::load<Units>({.table = u"Unit"_s, .where = id.isEmpty() ? QString() : u"Id="_s + sqlText(id)});
    // Rows come by id; units of one order stand with the later id first.
    std::reverse(units.begin(), units.end());
    QStringList entries;
    // Leading zeros make text order equal number order: 00007 comes before 00012, while 7 would
    // come after 12.
    for (const Units &unit : units)
        entries << QString::number(unit.Order).rightJustified(5, u'0') + u'\t' + unit.Id + u'\t';
    // Only the part before the tab is compared, so units of equal order keep their reversed
    // sequence.
    std::stable_sort(entries.begin(), entries.end(), [](const QString &a, const QString &b) {
        return QStringView(a).left(a.indexOf(u'\t')) < QStringView(b).left(b.indexOf(u'\t'));
    });
    return entries;
}

bool Units::Insert(QString *error) {
    if (edb().ExistsRecordById(u"Unit"_s, Id))
        return true;
    Order = record::nextOrder<Units>();
    return record::sendNew(*this, error);
}

bool Units::Delete(const QString &id) {
    return record::sendRemoval<Units>(id);
}

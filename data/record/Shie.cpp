/*
 * Gives the date rules of one shift as tab-separated rows: DateMach is cut into day, month, year
 * and machine, so "20240500M1" starts a row with "00", "05", "2024".
 */
#include "data/record/Shie.h"

using namespace Qt::StringLiterals;

QStringList Shie::Load(const QString &shift) {
    QStringList rows;
    for (const Shie &rule :
         record::load<Shie>({.table = u"Shie"_s, .where = u"Id_Shift="_s + sqlText(shift)}))
        rows << QStringList{
            rule.DateMach.mid(6, 2),
            rule.DateMach.mid(4, 2),
            rule.DateMach.left(4),
            rule.Id_TU,
            rule.DateMach.mid(8),
            QString::number(rule.OrderActive),
            QString::number(rule.Include),
            rule.DateMach + rule.Id_TU,
            {}}.join(u'\t');
    return rows;
}

#include "data/fields/Comv.h"

using namespace Qt::StringLiterals;

QStringList Comv::Load(const QString &list) {
    QStringList values;
    if (list.isEmpty())
        return values;
    for (const Comv &value : record::load<Comv>({.table = u"ComV"_s, .where = u"Id_Comb="_s + sqlText(list)}))
        values.append(value.Val);
    return values;
}

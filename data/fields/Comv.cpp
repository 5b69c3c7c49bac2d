/*
 * Keeps each value of a list as a row of its own, tied to the list by Id_Comb.
 */
#include "data/fields/Comv.h"

#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

QStringList Comv::Load(const QString &list) {
    QStringList values;
    // Without a list the database isn't asked.
    if (list.isEmpty())
        return values;
    for (const Comv &value : record::load<Comv>({.table = u"ComV"_s, .where = u"Id_Comb="_s + sqlText(list)}))
        values.append(value.Val);
    return values;
}

bool Comv::Insert(const QString &list, const QString &value, QString *error) {
    return VarnekCom::SendChange(u"New Comb Val "_s + list, record::insertion(Comv{list, value}), error);
}

bool Comv::Delete(const QString &list, QString *error) {
    // The list is the only condition, so its values go all at once.
    return VarnekCom::SendChange(u"Del Comb Val "_s + list,
                                 ChangeRecord::remove(u"ComV"_s).where(u"Id_Comb"_s, list), error);
}

/*
 * Deletes or renames the rows that hang on a person's identifier. They come in two groups: tables
 * with a column that names the person, and consumption tables whose Id starts with the identifier
 * and a hyphen. Both operations run through runInTransaction and stop at the first change that
 * fails, with the caller's error pointer handed to each change.
 */
#include "data/people/belongings.h"

#include "comm/VarnekCom.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "data/recordChanges.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace belongings {
namespace {

struct Owned {
    QString table;
    QString column; // that names the person
};
const QList<Owned> &owned() {
    static const QList<Owned> tables{
        {u"PeLi"_s, u"Id_Pers"_s}, {u"PeMa"_s, u"Id_Pers"_s}, {u"PeFP"_s, u"Id_Pers"_s},
        {u"PeFA"_s, u"Id_Pers"_s}, {u"ReFa"_s, u"Id_Pers"_s}, {u"ReTa"_s, u"Id_Pers"_s},
        {u"CAuP"_s, u"Id_Pers"_s}, {u"Subs"_s, u"Id_Pers"_s}, {u"GamP"_s, u"Id"_s}};
    return tables;
}

struct Key {
    QString table;
    QString id;
};
// What the person consumes stands under keys that begin with the identifier.
QList<Key> consumption(const QString &person) {
    QList<Key> keys;
    for (const QString &table : {u"CoMe"_s, u"CoPe"_s}) {
        // The hyphen belongs to the searched beginning, so that person 12 doesn't catch the keys
        // of person 123.
        for (const QString &key :
             columnTexts({.table = table, .fields = u"Id"_s, .where = keyBegins(person + u'-')}))
            keys.append({table, key});
        // Asked after each table, because a question without an answer would look like a person
        // who consumed nothing.
        requireAnswer();
    }
    return keys;
}

} // namespace

bool remove(const QString &person, QString *error) {
    return runInTransaction(
        [&] {
            // The consumption keys are read only after the changes to the other tables have
            // succeeded.
            return std::ranges::all_of(owned(),
                                       [&](const Owned &each) {
                                           return VarnekCom::SendChange(
                                               u"Del "_s + each.table,
                                               ChangeRecord::remove(each.table).where(each.column, person),
                                               error);
                                       }) &&
                   std::ranges::all_of(consumption(person), [&](const Key &each) {
                       return record::sendRemoval(each.table, each.id, error);
                   });
        },
        error);
}

bool move(const QString &former, const QString &now, QString *error) {
    const auto rename = [&](const Owned &in, const QString &from, const QString &to) {
        return VarnekCom::SendChange(
            u"Upd "_s + in.table + u' ' + to,
            ChangeRecord::update(in.table).setKey(in.column, to).where(in.column, from), error);
    };
    return runInTransaction(
        [&] {
            // The two identifiers must differ, since this first step would otherwise delete the
            // very rows that are to be moved.
            return remove(now, error) && // left by somebody who had that identifier before
                   std::ranges::all_of(owned(),
                                       [&](const Owned &each) { return rename(each, former, now); }) &&
                   std::ranges::all_of(consumption(former), [&](const Key &each) {
                       // Only the beginning of the key is exchanged: from 12 to 345, the key 12-7
                       // becomes 345-7.
                       return rename({each.table, u"Id"_s}, each.id, now + each.id.sliced(former.size()));
                   });
        },
        error);
}

} // namespace belongings

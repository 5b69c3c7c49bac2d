/*
 * Reads the lists in the order in which the database gives them, and sends each change as one of
 * its own.
 */
#include "data/fields/Comb.h"

#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

QStringList Comb::Load() {
    return columnTexts({.table = u"Comb"_s});
}

QStringList Comb::LoadFull() {
    QStringList rows;
    for (const Comb &list : record::load<Comb>({.table = u"Comb"_s}))
        rows << list.Id + u'\t' + list.Desc;
    return rows;
}

bool Comb::Insert(const QString &id, const QString &description, QString *error) {
    return record::sendNew(Comb{id, description}, error);
}

bool Comb::Modify(const QString &id, const QString &description, QString *error) {
    // Only the description is set: the id has to stay, since the values refer to their list by it.
    return record::sendUpdate<Comb>(id, ChangeRecord::update(u"Comb"_s).set(u"Desc"_s, description), error);
}

bool Comb::Delete(const QString &id, QString *error) {
    return record::sendRemoval<Comb>(id, error);
}

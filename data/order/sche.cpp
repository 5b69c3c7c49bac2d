/*
 * Finds single work orders by id: to load one, to lock it for a change, or just to see whether it
 * exists.
 */
#include "data/order/sche.h"

using namespace Qt::StringLiterals;

bool sche::GetRecordById(const QString &id) {
    return record::loadById(id, *this);
}

// The lock needs a transaction that is already open, as none is begun here.
bool sche::LockRecordById(const QString &id) {
    const QList<sche> found =
        record::loadFrom<sche>(u"SELECT * FROM z9sche WHERE Id=%1 FOR UPDATE"_s.arg(sqlText(id)));
    if (found.isEmpty())
        return false;
    *this = found.first();
    return true;
}

bool sche::ExistsById(const QString &id) {
    return bool(
        EdbRows({.table = u"Sche"_s, .fields = u"Id"_s, .where = u"Id="_s + sqlText(id), .limit = 1}));
}

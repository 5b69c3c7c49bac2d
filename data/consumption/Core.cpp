/*
 * Reads versions of a relation: ids end with a stamp, so the greatest one up to a given stamp is
 * the version in force then.
 */
#include "data/consumption/Core.h"

#include "core/db/keyRange.h"

using namespace Qt::StringLiterals;

bool Core::ReadRecord(int db) {
    return record::read(db, *this) && !Id.isEmpty();
}

void Core::Load(const QString &id, const QString &table) {
    EdbRows rows(
        {.table = table,
         .where = machineUntil(VarnekUtiCommon::WithoutStamp(id), VarnekUtiCommon::StampOf(id), u"Id"_s),
         .orderBy = u"Id DESC"_s,
         .limit = 1});
    if (rows)
        ReadRecord(rows.number());
}

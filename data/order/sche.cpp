#include "data/order/sche.h"

#include "core/db/keyRange.h"

using namespace Qt::StringLiterals;

namespace {

bool readFirst(const QString &condition, sche &target) {
    target = {};
    const EdbRows rows({.table = u"Sche"_s, .where = condition, .limit = 1});
    return rows && record::read(rows.number(), target);
}

} // namespace

bool sche::GetRecordById(const QString &id) {
    return record::loadById(id, *this);
}

bool sche::ProcessHasOrderInStatus(const QString &machine, int status) {
    return readFirst(machineRange(machine) + u" AND Status="_s + QString::number(status), *this);
}

bool sche::GetCurrentInfoByOrderIdAndProcess(const QString &orderId, const QString &machine) {
    return readFirst(machineRange(machine) + u" AND OrderId="_s + sqlText(orderId), *this);
}

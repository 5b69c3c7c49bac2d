#include "data/order/Scst.h"

using namespace Qt::StringLiterals;

bool Scst::ProcessHadOrderInStatus(const QString &machine, const QString &dateTime, int status,
                                   QString &order) {
    order.clear();
    const QString until = u" AND Created<="_s + sqlText(dateTime);
    Scst entered;
    const EdbRows last(
        {.table = u"Scst"_s,
         .where = u"Id_Mach="_s + sqlText(machine) + u" AND Status="_s + QString::number(status) + until,
         .orderBy = u"Created DESC,Id DESC"_s,
         .limit = 1});
    if (!last || !record::read(last.number(), entered))
        return false;
    order = entered.Id2;
    // Did the order leave the status before that moment, on whatever machine?
    return !EdbRows({.table = u"Scst"_s,
                     .fields = u"Id2"_s,
                     .where = u"Id2="_s + sqlText(order) + u" AND Status<>"_s + QString::number(status) +
                              until + u" AND Created>"_s + sqlText(entered.Created),
                     .limit = 1});
}

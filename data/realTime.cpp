#include "data/realTime.h"

#include "core/localstore/VarnecPDB.h"

using namespace Qt::StringLiterals;

// The central station notes it. An empty answer is asked for again.
QString realTime::historyUntil() {
    static VarnecPDB::Kept<QString> known({u"Conf"_s});
    const auto stamp = known.now();
    if (stamp->isEmpty())
        *stamp = columnTexts({.table = u"Conf"_s,
                              .fields = u"Val"_s,
                              .where = u"Id_Devi='CENTRAL' AND Var='HistoryUntil'"_s},
                             "Val")
                     .value(0);
    return *stamp;
}

// Whole days go there. How far that has come, terminals may learn a minute late.
QString realTime::startOfLiveRecords() {
    const bool mayBeOld = program().options.RealTimeDays > 0;
    const QString firstDay =
        mayBeOld ? before(VarnekUtiCommon::GetNowStamp()).left(8) + u"000000"_s : QString();
    return std::max(firstDay, historyUntil());
}

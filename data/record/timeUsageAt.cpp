#include "data/record/timeUsageAt.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/ProgramState.h"
#include "data/machine/Macs.h"
#include "data/record/Tstu.h"

using namespace Qt::StringLiterals;

QString modMain::GetMachineTimeUsageAt(const QString &machine, const QString &dateTime, int type,
                                       QString *start) {
    Macs now;
    if (now.GetRecordById(machine)) {
        const bool production = type == 0;
        const QString &since = production ? now.Id_TU_ProdSince : now.Id_TUSince;
        if (!since.isEmpty() && dateTime >= since)
            return production ? now.Id_TU_Prod : now.Id_TU;
    }
    Tstu period;
    if (!period.GetStatusByTime(machine, dateTime, type == AnyTimeUsage ? Tstu::AnyType : type))
        return {};
    const QDateTime oldest = VarnekUtiCommon::StampToDate(dateTime).addDays(-program().options.RealTimeDays);
    if (period.StartTime() <= VarnekUtiCommon::DateToStamp(oldest))
        return {};
    if (start)
        *start = period.StartTime();
    return period.Id_TU;
}

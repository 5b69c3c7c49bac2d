// Live records are searched a limited number of days back from a moment, and forth: the option RealTimeDays.
#pragma once
#include "core/common/VarnekUtiCommon.h"
#include "core/system/ProgramState.h"

namespace realTime {

inline QString shifted(const QString &stamp, int days) {
    return VarnekUtiCommon::DateToStamp(VarnekUtiCommon::StampToDate(stamp).addDays(days));
}
inline QString before(const QString &stamp) {
    return shifted(stamp, -program().options.RealTimeDays);
}
inline QString after(const QString &stamp) {
    return shifted(stamp, program().options.RealTimeDays);
}

} // namespace realTime

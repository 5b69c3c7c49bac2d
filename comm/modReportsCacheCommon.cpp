#include "comm/modReportsCacheCommon.h"

#include "platform/paths.h"
#include "platform/services.h"

using namespace Qt::StringLiterals;

namespace modReportsCacheCommon {

static const QString formerTask = u"tarskZ9_Reports_Cache"_s;

static bool isDone(int code, const QString &procedure, const QString &text, QString &message) {
    if (code == services::Done)
        return true;
    message = u"Error in %1: %2-%3"_s.arg(procedure, QString::number(code), text);
    return false;
}

bool ReportsCacheSchedule(const QString &company, int port, const QString &folder, QString &message) {
    if (!ReportsCacheUnschedule(company, false, message))
        return false;
    const int code = services::manager().schedule(formerTask + u'_' + company,
                                                  paths::toOpen(folder + u"/tarskZ9_ReportsCache"_s),
                                                  {u"127.0.0.1"_s, QString::number(port), company});
    return isDone(code, u"ReportsCacheSchedule"_s, u"The task could not be scheduled"_s, message);
}

bool ReportsCacheUnschedule(const QString &company, bool keepOld, QString &message) {
    int code = services::manager().unschedule(formerTask + u'_' + company);
    if (code == services::Done && !keepOld)
        code = services::manager().unschedule(formerTask);
    return isDone(code, u"ReportsCacheUnschedule"_s, u"The task could not be removed"_s, message);
}

} // namespace modReportsCacheCommon

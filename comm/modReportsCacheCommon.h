// The cache of a company's reports: the system of this computer starts a program every minute that renews it.
#pragma once
#include <QString>

namespace modReportsCacheCommon {

// Replaces the company's former task; the program stands in that folder. False, and a message that tells why,
// when the system refuses.
bool ReportsCacheSchedule(const QString &company, int port, const QString &folder, QString &message);
// A missing task is no error. Installations from before there were several companies have one task for all
// of them, which goes, too, unless it is to be kept.
bool ReportsCacheUnschedule(const QString &company, bool keepOld, QString &message);

} // namespace modReportsCacheCommon

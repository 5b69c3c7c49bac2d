#include "controls/dashboard/DashboardSettings.h"

#include "controls/dashboard/dashboardTime.h"
#include "platform/clock.h"
#include "platform/registry.h"

using namespace Qt::StringLiterals;

namespace {

using registry::Root;

constexpr std::pair<const char *, quint8 DashboardSettings::*> numbers[] = {
    {"Planned", &DashboardSettings::Planned},
    {"RatiosType", &DashboardSettings::RatiosType},
    {"RatiosTypeTarget", &DashboardSettings::RatiosTypeTarget},
    {"Produced", &DashboardSettings::Produced},
    {"Bad", &DashboardSettings::Bad},
    {"Good", &DashboardSettings::Good},
    {"Difference", &DashboardSettings::Difference}};
constexpr std::pair<const char *, bool DashboardSettings::*> flags[] = {
    {"Accumulated", &DashboardSettings::Accumulated}, {"HoursExtraAdd", &DashboardSettings::HoursExtraAdd}};

} // namespace

QString DashboardSettings::key() const {
    return u"SOFTWARE\\tarsk\\tarskZ9\\Dashboard\\"_s + registry::keyPart(Company) + u'\\' +
           registry::keyPart(Process);
}

void DashboardSettings::LoadSettings() {
    for (const auto &[name, member] : numbers)
        this->*member = quint8(registry::read(Root::User, key(), QLatin1String(name)).toUInt());
    for (const auto &[name, member] : flags)
        this->*member = registry::read(Root::User, key(), QLatin1String(name)).toInt() != 0;
}

void DashboardSettings::SaveSettings() const {
    constexpr int yes = 255;
    for (const auto &[name, member] : numbers)
        registry::write(Root::User, key(), QLatin1String(name), QString::number(this->*member));
    for (const auto &[name, member] : flags)
        registry::write(Root::User, key(), QLatin1String(name), QString::number(this->*member ? yes : 0));
}

void DashboardSettings::ClampPeriod() {
    constexpr qint64 longest = 999'999 * qint64(3600);
    if (StartDate.isEmpty() || EndDate.isEmpty())
        return;
    const QDateTime start = dashboardTime::ToDate(StartDate), end = dashboardTime::ToDate(EndDate);
    if (start.secsTo(end) <= longest)
        return;
    if (end > clockwork::localNow())
        EndDate = dashboardTime::FormatYYYYMMDDhhmmss(start.addSecs(longest));
    else
        StartDate = dashboardTime::FormatYYYYMMDDhhmmss(end.addSecs(-longest));
}

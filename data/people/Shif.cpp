#include "data/people/Shif.h"

#include "core/common/Regional.h"
#include "data/people/ShiftsAt.h"

using namespace Qt::StringLiterals;

namespace {

// Does a date say nothing about this plant's time?
bool isFarAway(const QDateTime &date, const QDateTime &now) {
    constexpr int mostMonths = 2400;
    const auto months = [](const QDateTime &when) { return when.date().year() * 12 + when.date().month(); };
    return std::abs(months(date) - months(now)) > mostMonths;
}

} // namespace

QStringList Shif::Load() {
    QStringList rows;
    QList<Shif> shifts = record::load<Shif>({.table = u"Shif"_s});
    std::stable_sort(shifts.begin(), shifts.end(), [](const Shif &a, const Shif &b) { return a.Id < b.Id; });
    for (const Shif &shift : shifts)
        rows << QStringList{shift.Id, shift.Desc, shift.TimeStart, shift.TimeEnd, shift.Id_Resp, {}}.join(
            u'\t');
    return rows;
}

QDateTime Shif::GetTime(const QString &machine, const QDateTime &moment, bool wantEnd, QDateTime &start,
                        QDateTime &end, QString &shift) {
    if (const Period found = ShiftsAt(moment).shiftOf(machine); !found.shift.isEmpty()) {
        start = found.start;
        end = found.end;
        shift = found.shift;
    }
    const QDateTime now = Regional::SafeNow();
    if (isFarAway(start, now))
        start = now.addSecs(-usualSeconds);
    if (isFarAway(end, now))
        end = now;
    return wantEnd ? end : start;
}

Shif::Period Shif::PeriodAt(const QString &machine, const QDateTime &moment) {
    return ShiftsAt(moment).periodOf(machine);
}

Shif::Period Shif::PresentPeriod(const QString &machine) {
    return PeriodAt(machine, Regional::SafeNow());
}

QString Shif::GetTimeStart(const QString &shift) {
    Shif found;
    if (record::loadById(shift, found) && !found.TimeStart.isEmpty())
        return found.TimeStart;
    return VarnekUtiCommon::DateToStamp(Regional::SafeNow().addSecs(-usualSeconds));
}

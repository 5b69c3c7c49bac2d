#include "data/people/Shif.h"

#include "core/common/Regional.h"
#include "core/db/requireAnswer.h"
#include "core/system/RunTimeError.h"
#include "data/record/modExceptions.h"
#include "data/record/timeUsageAt.h"

using namespace Qt::StringLiterals;

namespace {

QList<Shif> timesOfShifts() {
    QList<Shif> shifts = record::load<Shif>({.table = u"Shif"_s, .fields = u"Id,TimeStart,TimeEnd"_s});
    shifts.removeIf([](const Shif &one) {
        return !VarnekUtiCommon::IsValidTimeText(one.TimeStart, false) ||
               !VarnekUtiCommon::IsValidTimeText(one.TimeEnd, false);
    });
    return shifts;
}

// The turn of a shift that the moment falls into, or the one nearest to it.
Shif::Period turnAt(const Shif &shift, const QDateTime &moment) {
    const QDateTime start = VarnekUtiCommon::DateWithTimeText(moment, shift.TimeStart);
    const QDateTime end = VarnekUtiCommon::DateWithTimeText(moment, shift.TimeEnd);
    if (start < end)
        return {start, end, shift.Id};
    return moment < end ? Shif::Period{start.addDays(-1), end, shift.Id}
                        : Shif::Period{start, end.addDays(1), shift.Id};
}

// Its date rules may take a shift off the machine's calendar.
bool shiftApplies(const QString &shift, const QString &machine, const QDateTime &start) {
    if (machine.isEmpty())
        return true;
    const auto all = modExceptions::LoadRules(u"Shie"_s, u"Id_Shift"_s, {shift});
    if (!all)
        return false;
    const auto rules = all->value(shift.toUpper());
    if (rules.isEmpty()) // as a rule: what the machine did then matters to nobody
        return true;
    const QString timeUsage =
        modMain::GetMachineTimeUsageAt(machine, VarnekUtiCommon::DateToStamp(start), modMain::AnyTimeUsage);
    try {
        return modExceptions::AllowMoment(rules, {machine, start, timeUsage});
    } catch (const RunTimeError &) { // whether an order works could not be asked
        return false;
    }
}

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
    for (const Shif &one : timesOfShifts()) {
        const Period turn = turnAt(one, moment);
        if (!turn.contains(moment) || !shiftApplies(one.Id, machine, turn.start))
            continue;
        start = turn.start;
        end = turn.end;
        shift = turn.shift;
    }
    const QDateTime now = Regional::SafeNow();
    if (isFarAway(start, now))
        start = now.addSecs(-usualSeconds);
    if (isFarAway(end, now))
        end = now;
    return wantEnd ? end : start;
}

Shif::Period Shif::PeriodAt(const QString &machine, const QDateTime &moment) {
    Period found;
    GetTime(machine, moment, false, found.start, found.end, found.shift);
    if (!found.shift.isEmpty())
        return found;
    found.isCertain = wasAnswered();
    const QDateTime hour = moment.addSecs(-moment.time().minute() * 60 - moment.time().second());
    found.start = hour.addSecs(-usualSeconds);
    found.end = hour.addSecs(usualSeconds);
    for (const Shif &next : timesOfShifts()) {
        const QDateTime today = VarnekUtiCommon::DateWithTimeText(moment, next.TimeStart);
        found.end = std::min(found.end, today > moment ? today : today.addDays(1));
    }
    return found;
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

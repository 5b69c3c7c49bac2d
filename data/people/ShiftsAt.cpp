/*
 * Works out which shift is on at one fixed moment. The constructor does the reading that machines
 * share: it lays the times of each shift around the moment, keeps the turns that contain it and
 * loads the rules of those shifts. shiftOf then puts these turns through applies for one machine,
 * and periodOf builds a substitute period when none is left. Both leave the members unchanged, so
 * one object answers for many machines.
 */
#include "data/people/ShiftsAt.h"

#include "core/db/requireAnswer.h"
#include "core/system/RunTimeError.h"
#include "data/record/timeUsageAt.h"

using namespace Qt::StringLiterals;

namespace {

QList<Shif> timesOfShifts() {
    QList<Shif> shifts = record::load<Shif>({.table = u"Shif"_s, .fields = u"Id,TimeStart,TimeEnd"_s});
    // turnAt builds its dates from both texts, so a shift without a valid start and end is dropped
    // before it gets there.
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
    // The shift runs over midnight, so the moment decides which day it began. For 22:00 to 06:00,
    // 02:00 gives yesterday 22:00 to today 06:00, and 23:00 gives today 22:00 to tomorrow 06:00.
    // Equal times give a turn of a whole day.
    return moment < end ? Shif::Period{start.addDays(-1), end, shift.Id}
                        : Shif::Period{start, end.addDays(1), shift.Id};
}

} // namespace

ShiftsAt::ShiftsAt(const QDateTime &moment) : m_moment(moment), m_shifts(timesOfShifts()) {
    QStringList ids;
    for (const Shif &one : std::as_const(m_shifts)) {
        const Shif::Period turn = turnAt(one, moment);
        if (!turn.contains(moment))
            continue;
        m_turns << turn;
        ids << one.Id;
    }
    if (!ids.isEmpty())
        m_rules = modExceptions::LoadRules(u"Shie"_s, u"Id_Shift"_s, ids);
    m_isCertain = wasAnswered();
}

// Its date rules may take a shift off the machine's calendar.
bool ShiftsAt::applies(const Shif::Period &turn, const QString &machine, bool &isCertain) const {
    if (machine.isEmpty())
        return true;
    // Rules are loaded whenever there is a turn, so none here means that loading gave no result,
    // and the turn is not taken.
    if (!m_rules)
        return false;
    const auto rules = m_rules->value(turn.shift.toUpper());
    modExceptions::Moment moment{machine, turn.start};
    try {
        // What the machine did then matters to few rules.
        if (std::ranges::any_of(rules, [](const auto &rule) { return !rule.Id_TU.isEmpty(); })) {
            moment.timeUsage = modMain::GetMachineTimeUsageAt(
                machine, VarnekUtiCommon::DateToStamp(turn.start), modMain::AnyTimeUsage);
            requireAnswer();
        }
        return modExceptions::AllowMoment(rules, moment);
    } catch (const RunTimeError &) { // whether an order works could not be asked
        return isCertain = false;
    }
}

Shif::Period ShiftsAt::shiftOf(const QString &machine) const {
    Shif::Period found;
    // Starts from how the loading went; applies can only turn it to false. It is passed on just
    // when no shift is found.
    bool isCertain = m_isCertain;
    // There is no break: where several turns apply, the last one in the order of loading wins.
    for (const Shif::Period &turn : m_turns) {
        if (applies(turn, machine, isCertain))
            found = turn;
    }
    if (found.shift.isEmpty())
        found.isCertain = isCertain;
    return found;
}

Shif::Period ShiftsAt::periodOf(const QString &machine) const {
    Shif::Period found = shiftOf(machine);
    if (!found.shift.isEmpty())
        return found;
    const QDateTime hour = m_moment.addSecs(-m_moment.time().minute() * 60 - m_moment.time().second());
    const Shif::Period around{hour.addSecs(-Shif::usualSeconds), hour.addSecs(Shif::usualSeconds), {}};
    const Shif::Period &turn = m_turns.isEmpty() ? around : m_turns.last(); // of a shift that is free
    // Only the times are taken over. The shift stays empty, by which the caller sees that none
    // works.
    found.start = turn.start;
    found.end = turn.end;
    // The substitute may not reach into the next start of a shift. At 14:37, a start at 22:00 caps
    // the end at today 22:00, and one at 06:00 at tomorrow 06:00. A start at the very moment
    // counts as tomorrow's.
    for (const Shif &next : m_shifts) {
        const QDateTime today = VarnekUtiCommon::DateWithTimeText(m_moment, next.TimeStart);
        found.end = std::min(found.end, today > m_moment ? today : today.addDays(1));
    }
    return found;
}

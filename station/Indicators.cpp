#include "station/Indicators.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "data/people/Shif.h"
#include "data/record/Peri.h"
#include "data/record/Tstu.h"
#include "platform/clock.h"
#include "station/Settings.h"
#include "station/areaMachines.h"
#include "station/database.h"
#include "station/machineStates.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int slotCount = Indicators::slotCount;
using machineFigures::Figures;
using Slots = Indicators::Slots;

// Terminals share the figures: their week begins on the day on which it does for most of them.
int firstDayOfWeek() {
    constexpr int monday = 1;
    const auto days =
        database::query(u"SELECT FDOW FROM z9devi GROUP BY FDOW ORDER BY COUNT(*) DESC LIMIT 1"_s);
    return days->rowCount() > 0 ? days->text(0, 0).toInt() : monday;
}

// The periods from the shortest on; the empty date for one without a start.
QList<QDateTime> periodStarts(const QDateTime &now) {
    const int firstDay = firstDayOfWeek();
    QList<QDateTime> starts;
    for (const Peri &period : record::load<Peri>({.table = u"Peri"_s, .limit = slotCount - 1}))
        starts << period.startAt(now, firstDay);
    return starts;
}

// The machine's current shift comes first. What has no start shows the shift, as windows do.
QList<QDateTime> slotStarts(const QString &machine, const QDateTime &now, QList<QDateTime> starts) {
    starts.prepend(Shif::PeriodAt(machine, now).start);
    std::ranges::replace(starts, clockwork::emptyDate(), starts.first());
    return starts;
}

QStringList stampsOf(const QList<QDateTime> &moments) {
    QStringList stamps;
    for (const QDateTime &moment : moments)
        stamps << VarnekUtiCommon::DateToStamp(moment);
    return stamps;
}

// On which the slots began that reach behind a moment.
QList<QDate> daysBefore(const QString &moment, const QList<QDateTime> &starts) {
    QList<QDate> days;
    for (const QDateTime &start : starts)
        days << (VarnekUtiCommon::DateToStamp(start) < moment ? start.date() : QDate());
    return days;
}

// Terminals make and delete the rows.
void writeRow(const QString &table, const QString &id, const QList<std::pair<QString, double>> &values,
              const QString &updateColumn, const QString &stamp) {
    QStringList assignments;
    for (const auto &[column, value] : values)
        assignments << column + u'=' + ChangeRecord::numberText(value);
    database::execute(
        u"UPDATE %1 SET %2,%3=? WHERE Id=?"_s.arg(sqlTable(table), assignments.join(u','), updateColumn),
        {stamp, id});
}

void writeOee(const QString &table, const QString &id, const Slots &figures, const QString &stamp) {
    QList<std::pair<QString, double>> values;
    for (int slot = 0; slot < slotCount; ++slot) {
        const QString name = u"OEE"_s + QString::number(slot);
        const Figures &one = figures[slot];
        values << std::pair{name + u"TT"_s, one.base} << std::pair{name + u'A', one.availability}
               << std::pair{name + u'O', one.operativeAvailability} << std::pair{name + u'P', one.performance}
               << std::pair{name + u'Q', one.quality};
    }
    writeRow(table, id, values, u"OEELastUpdate"_s, stamp);
}

void writeFailures(const QString &id, const Slots &figures, const QString &stamp) {
    QList<std::pair<QString, double>> failures;
    for (int slot = 0; slot < slotCount; ++slot) {
        const Figures &one = figures[slot];
        const QString number = QString::number(slot);
        const auto minutesEach = [&](double seconds) {
            return std::floor(modCommon::SafeDivide(seconds / 60, one.failures));
        };
        failures << std::pair{u"MTBF"_s + number, minutesEach(one.base - one.failureSeconds)}
                 << std::pair{u"MTTR"_s + number, minutesEach(one.failureSeconds)}
                 << std::pair{u"MTBFQ"_s + number, double(one.failures)};
    }
    writeRow(u"MTB2"_s, id, failures, u"MTBFLastUpdate"_s, stamp);
}

// Without limits everything is as planned.
void writeConsumption(const QString &id, const Slots &figures, const QList<double> &efficiencies,
                      const QString &stamp) {
    QList<std::pair<QString, double>> values;
    for (int slot = 0; slot < slotCount; ++slot) {
        const double percent = efficiencies.value(slot, 100);
        values << std::pair{u"OCE"_s + QString::number(slot), percent}
               << std::pair{u"OPCE"_s + QString::number(slot), percent * figures[slot].oee()};
    }
    writeRow(u"OCEs"_s, id, values, u"OCELastUpdate"_s, stamp);
}

Slots together(const QList<Slots> &members) {
    Slots area;
    for (int slot = 0; slot < slotCount; ++slot) {
        QList<Figures> figures;
        for (const Slots &member : members)
            figures << member[slot];
        area[slot] = machineFigures::together(figures);
    }
    return area;
}

} // namespace

void Indicators::tick(const QList<Mach> &machines) {
    constexpr int minuteMs = 60'000;
    if (m_left.isEmpty()) {
        const int minutes = m_isOutdated ? 1 : settings().number(u"CalcOEEEvery"_s);
        if (machines.isEmpty() || !m_round.hasPassed(minutes * minuteMs))
            return;
        m_isOutdated = false;
        for (const Mach &machine : machines)
            m_left << machine.Id;
        m_countsConsumption = m_consumptionRound.hasPassed(settings().number(u"CalcOCEEvery"_s) * minuteMs);
        if (m_countsConsumption) {
            m_efficiencies.clear();
            m_limitedTypes.clear();
            if (settings().isOn(u"CalcOCE"_s))
                m_limitedTypes = consumptionFigures::limitedTypes();
        }
    }
    const qsizetype atOnce = m_countsConsumption ? 10 : 40; // it takes longer
    const QStringList now = m_left.mid(0, atOnce);
    m_left = m_left.mid(atOnce);
    QList<Mach> part = machines;
    part.removeIf([&](const Mach &machine) { return !now.contains(machine.Id); });
    m_left = computeMachines(part) + m_left;
    if (m_left.isEmpty())
        computeAreas();
}

void Indicators::machineChanged(const QString &machine, const QString &since) {
    machineChanged();
    if (since < m_histories.value(machine).until)
        m_histories.remove(machine);
}

QStringList Indicators::computeMachines(const QList<Mach> &machines) {
    const QDateTime now = Regional::SafeNow();
    const QString stamp = VarnekUtiCommon::DateToStamp(now);
    const QList<QDateTime> startsOfPeriods = periodStarts(now);
    const QString live = machineFigures::startOfLiveRecords();
    const QHash<QString, int> types = machineStates::types();
    bool hasReadHistory = false; // a year of one machine takes a moment
    QStringList waiting;
    for (const Mach &machine : machines) {
        const QList<QDateTime> starts = slotStarts(machine.Id, now, startsOfPeriods);
        const QStringList startStamps = stampsOf(starts);
        const QString earliest = *std::ranges::min_element(startStamps);
        const QList<QDate> oldDays = daysBefore(live, starts);
        History &history = m_histories[machine.Id];
        if (earliest >= live)
            history = {};
        else if (history.until != live || history.since != oldDays) {
            if (std::exchange(hasReadHistory, true)) {
                waiting << machine.Id;
                continue;
            }
            history = historyOf(machine, types, starts, live);
        }
        const QString since = std::max(earliest, live);
        const QList<Tstu> periods = machineFigures::periods(machine.Id, since, stamp);
        const auto records = machineFigures::records(machine, periods, types, since);
        const QDateTime begin = VarnekUtiCommon::StampToDate(since);
        Slots &figures = m_figures[machine.Id];
        for (int slot = 0; slot < starts.size(); ++slot) {
            machineFigures::Sums sums =
                starts[slot] < begin ? history.sums[size_t(slot)] : machineFigures::Sums();
            sums +=
                machineFigures::sums(machine, periods, types, records, std::max(starts[slot], begin), now);
            figures[slot] = Figures(sums);
        }
        writeOee(u"OEEs"_s, machine.Id, figures, stamp);
        writeFailures(machine.Id, figures, stamp);
        if (m_countsConsumption && m_limitedTypes.contains(machine.Id)) {
            consumptionFigures::Sums consumed = history.consumed;
            consumptionFigures::count(consumed, machine.Id, m_limitedTypes[machine.Id], startStamps, since,
                                      stamp);
            m_efficiencies[machine.Id] = consumptionFigures::efficiencies(consumed, starts.size());
        }
        writeConsumption(machine.Id, figures, m_efficiencies.value(machine.Id), stamp);
    }
    return waiting;
}

// What was made before the records of daily work begin stays as it is: counted once a day.
Indicators::History Indicators::historyOf(const Mach &machine, const QHash<QString, int> &types,
                                          const QList<QDateTime> &starts, const QString &until) const {
    History history{.until = until, .since = daysBefore(until, starts)};
    const QDateTime end = VarnekUtiCommon::StampToDate(until);
    const QStringList startStamps = stampsOf(starts);
    const QString from = *std::ranges::min_element(startStamps);
    const QList<Tstu> periods = machineFigures::periods(machine.Id, from, until);
    const auto records = machineFigures::records(machine, periods, types, from, until);
    for (int slot = 0; slot < starts.size(); ++slot) {
        if (starts[slot] < end)
            history.sums[size_t(slot)] =
                machineFigures::sums(machine, periods, types, records, starts[slot], end);
    }
    consumptionFigures::count(history.consumed, machine.Id, m_limitedTypes.value(machine.Id), startStamps,
                              from, until);
    return history;
}

void Indicators::computeAreas() const {
    const QHash<QString, QStringList> areas = areaMachines();
    for (auto area = areas.begin(); area != areas.end(); ++area) {
        QList<Slots> members;
        for (const QString &machine : area.value())
            members << m_figures.value(machine);
        writeOee(u"OEEL"_s, area.key(), together(members), VarnekUtiCommon::GetNowStamp());
    }
}

/*
 * Keeps the figures of machines and areas up to date for a fixed number of slots: the current
 * shift, then the periods. beginRound lists the machines with the areas behind them, and tick
 * works the list off in slices of about 100 ms. For each machine, compute adds what was recorded
 * since yesterday's midnight to the days that historyOf keeps, writes the rows and leaves the
 * figures in m_figures, from which computeAreas puts the areas together. A machine whose history
 * doesn't reach back far enough yet gets another turn after the list, and the areas are then done
 * again.
 */
#include "station/Indicators.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "data/people/Shif.h"
#include "data/realTime.h"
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
const QString areas; // in a round, behind the machines
using machineFigures::Figures;
using machineFigures::Recorded;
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
    // One slot is left for the shift, which slotStarts puts in front.
    for (const Peri &period : record::load<Peri>({.table = u"Peri"_s, .limit = slotCount - 1}))
        starts << period.startAt(now, firstDay);
    requireAnswer();
    return starts;
}

// The machine's current shift comes first. What has no start shows the shift, as windows do.
QList<QDateTime> slotStarts(const QString &machine, const QDateTime &now, QList<QDateTime> starts) {
    starts.prepend(Shif::PeriodAt(machine, now).start);
    // With a shift from 06:00 and the periods 00:00 and empty, the result is 06:00, 00:00, 06:00.
    std::ranges::replace(starts, clockwork::emptyDate(), starts.first());
    return starts;
}

QStringList stampsOf(const QList<QDateTime> &moments) {
    QStringList stamps;
    for (const QDateTime &moment : moments)
        stamps << VarnekUtiCommon::DateToStamp(moment);
    return stamps;
}

// In UTC each midnight exists and each day has 24 hours, also when the clocks change.
QDateTime midnightOf(const QDate &day) {
    return {day, QTime(0, 0), Qt::UTC};
}
// The border between the days that are kept and what is counted anew each time: on 5 May at 14:00
// it is 4 May, 00:00.
QDateTime yesterdayAt(const QDateTime &now) {
    return midnightOf(now.date().addDays(-1));
}

// What pieces and states count as may be corrected, too. By machine; the empty one stands for all. A new good
// product has no past.
QHash<QString, QString> sumsOfStandards() {
    // Checksums that tell whether the standards are still those with which a history was counted;
    // historyOf compares them. Being sums, they don't depend on the order of the rows. The three
    // under the empty key stay apart, so that a change in one can't cancel out a change in
    // another.
    const auto rows = database::query(
        u"SELECT LEFT(Id,LOCATE('-',Id)-1),SUM(CRC32(CONCAT_WS('-',Id,CycleT,CycleQ,Id_Calc))) FROM z9mtp2 "
        "GROUP BY 1 UNION ALL SELECT '',CONCAT_WS('-',(SELECT SUM(CRC32(CONCAT_WS('-',Id,TUType))) FROM "
        "z9tius),(SELECT SUM(CRC32(CONCAT_WS('-',Id,ProdType))) FROM z9prod WHERE ProdType<>0),"
        "(SELECT SUM(CRC32(CONCAT_WS('-',Id,Vars,Alg))) FROM z9calc))"_s);
    QHash<QString, QString> sums;
    for (int row = 0; row < rows->rowCount(); ++row)
        sums.insert(rows->text(row, 0), rows->text(row, 1));
    return sums;
}

// Terminals make the other rows, and delete all.
void addMissingRows() {
    // writeRow only updates, so a machine without a row would get no figures here.
    for (const QString &table : {u"z9mtb2"_s, u"z9oces"_s})
        database::execute(
            u"INSERT IGNORE INTO %1 (Id) SELECT Id FROM z9mach WHERE Id NOT IN (SELECT Id FROM %1)"_s.arg(
                table));
}

void writeRow(const QString &table, const QString &id, const QList<std::pair<QString, double>> &values,
              const QString &updateColumn, const QString &stamp) {
    // The stamp comes first, which also keeps the statement whole when no slot has values.
    QStringList assignments{updateColumn + u"=?"_s};
    for (const auto &[column, value] : values)
        assignments << column + u'=' + ChangeRecord::numberText(value);
    database::execute(u"UPDATE %1 SET %2 WHERE Id=?"_s.arg(sqlTable(table), assignments.join(u',')),
                      {stamp, id});
}

void writeOee(const QString &table, const QString &id, const Slots &figures, const QString &stamp) {
    QList<std::pair<QString, double>> values;
    for (int slot = 0; slot < slotCount; ++slot) {
        // The columns of a slot without figures keep what they said before; this happens while the
        // history is still being counted.
        if (!figures[slot])
            continue;
        const QString name = u"OEE"_s + QString::number(slot);
        const Figures &one = *figures[slot];
        values << std::pair{name + u"TT"_s, one.base} << std::pair{name + u'A', one.availability}
               << std::pair{name + u'O', one.operativeAvailability} << std::pair{name + u'P', one.performance}
               << std::pair{name + u'Q', one.quality};
    }
    writeRow(table, id, values, u"OEELastUpdate"_s, stamp);
}

void writeFailures(const QString &id, const Slots &figures, const QString &stamp) {
    QList<std::pair<QString, double>> failures;
    for (int slot = 0; slot < slotCount; ++slot) {
        if (!figures[slot])
            continue;
        const Figures &one = *figures[slot];
        const QString number = QString::number(slot);
        // Whole minutes, rounded down. A base of 28800 seconds with 3600 of failure and 4 failures
        // gives 105 minutes between them and 15 for each.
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
        if (!figures[slot])
            continue;
        // The percentage scales the OEE: 90 and an oee() of 0.8 give 72.
        const double percent = efficiencies.value(slot, 100);
        values << std::pair{u"OCE"_s + QString::number(slot), percent}
               << std::pair{u"OPCE"_s + QString::number(slot), percent * figures[slot]->oee()};
    }
    writeRow(u"OCEs"_s, id, values, u"OCELastUpdate"_s, stamp);
}

Slots together(const QList<Slots> &members) {
    Slots area;
    for (int slot = 0; slot < slotCount; ++slot) {
        QList<Figures> figures;
        for (const Slots &member : members) {
            if (member[slot])
                figures << *member[slot];
        }
        // An area has figures for a slot only when each of its members has, or it would show the
        // sum of some as that of all.
        if (figures.size() == members.size())
            area[slot] = machineFigures::together(figures);
    }
    return area;
}

} // namespace

void Indicators::tick(const QList<Mach> &machines) {
    constexpr int minuteMs = 60'000;
    // After a change the next round comes after a minute instead of the usual interval.
    const int minutes = m_isOutdated ? 1 : settings().number(u"CalcOEEEvery"_s);
    if (m_left.isEmpty() && !machines.isEmpty() && m_round.hasPassed(minutes * minuteMs))
        beginRound(machines);
    if (m_left.isEmpty() && m_unfinished.isEmpty())
        return;
    constexpr int mostMs = 100;
    const qint64 began = clockwork::tickCount();
    // Shared by all machines of this slice, so that their figures end at the same time. It asks
    // the database, hence only after it is known that there is work.
    const Moment moment;
    while (clockwork::tickCount() - began <= mostMs) {
        if (m_left.isEmpty()) {
            if (m_unfinished.isEmpty())
                return;
            // Each further pass reaches further back for these machines. The areas follow again,
            // since their members may have got more slots. Consumption doesn't depend on these
            // histories and is not counted again.
            m_left = std::exchange(m_unfinished, {}) << areas;
            m_countsConsumption = false;
        }
        const QString next = m_left.takeFirst(); // when it is refused, the others don't wait for it
        const auto machine = std::ranges::find(machines, next, &Mach::Id);
        if (next == areas)
            computeAreas();
        else if (machine != machines.end() && !compute(*machine, moment))
            m_unfinished << next;
    }
}

void Indicators::beginRound(const QList<Mach> &machines) {
    constexpr int minuteMs = 60'000;
    // Reset at the beginning and not at the end, so that a change during the round still brings
    // the next one soon.
    m_isOutdated = false;
    m_unfinished.clear();
    addMissingRows();
    for (const Mach &machine : machines)
        m_left << machine.Id;
    // Behind the machines, as the areas are made of what compute leaves in m_figures.
    m_left << areas;
    m_standards = sumsOfStandards();
    m_countsConsumption = m_consumptionRound.hasPassed(settings().number(u"CalcOCEEvery"_s) * minuteMs);
    if (!m_countsConsumption)
        return;
    m_limitedTypes =
        settings().isOn(u"CalcOCE"_s) ? consumptionFigures::limitedTypes() : QHash<QString, QStringList>();
    // Without limits a machine must fall back to 100 percent instead of keeping its last
    // efficiencies.
    m_efficiencies.removeIf([this](const auto &known) { return !m_limitedTypes.contains(known.key()); });
}

void Indicators::machineChanged(const QString &machine, const QString &since) {
    machineChanged();
    // Anything later is counted anew with each round, so the history may stay.
    if (VarnekUtiCommon::StampToDate(since) < yesterdayAt(Regional::SafeNow()))
        m_histories.remove(machine);
}

// yesterday and periodStarts are made from now, so now must be declared before them in the class:
// members are initialized in that order.
Indicators::Moment::Moment()
    : now(Regional::SafeNow()), yesterday(yesterdayAt(now)), periodStarts(::periodStarts(now)),
      types(machineStates::types()) {}

bool Indicators::compute(const Mach &machine, const Moment &moment) {
    const Answers answers;
    const QString stamp = VarnekUtiCommon::DateToStamp(moment.now);
    const QList<QDateTime> starts = slotStarts(machine.Id, moment.now, moment.periodStarts);
    const QDateTime earliest = *std::ranges::min_element(starts);
    // Loads nothing older than yesterday's midnight, however long the periods are; the history has
    // the rest.
    const QDateTime begin = std::max(earliest, moment.yesterday);
    const History &history = historyOf(machine, moment, starts);
    const Recorded recorded(machine, moment.types, begin, moment.now);
    Slots figures;
    // Slots beyond the periods there are keep these default figures and are written with them. The
    // others are emptied in the loop and stay out of the tables until the history reaches their
    // start.
    figures.fill(Figures());
    for (int slot = 0; slot < starts.size(); ++slot) {
        figures[slot].reset();
        if (!history.reaches(starts[slot]))
            continue;
        machineFigures::Sums sums = history.since(starts[slot]);
        // On 5 May, a period since 1 May at 06:00 has the rest of 1 May and the whole of 2 and 3
        // May from the history, and everything from 4 May, 00:00, from recorded.
        figures[slot] = Figures(sums += recorded.sums(std::max(starts[slot], begin), moment.now));
    }
    // Stands before anything is kept or written, so that m_figures and the tables only get what
    // was counted from answers.
    answers.require();
    constexpr int notProductive = 0; // a store or an office is no part of its area's figures
    // The machine's own rows are written all the same.
    if (VarnekUtiCommon::IsBitSet(machine.ProcessType, notProductive))
        m_figures.remove(machine.Id);
    else
        m_figures[machine.Id] = figures;
    m_nextWithin[machine.Id] = recorded.nextWithin;
    writeOee(u"OEEs"_s, machine.Id, figures, stamp);
    writeFailures(machine.Id, figures, stamp);
    if (m_countsConsumption && m_limitedTypes.contains(machine.Id)) {
        // A copy, to which the live records are added; the kept sums must stay as they are for the
        // next time.
        consumptionFigures::Sums consumed = formerlyConsumed(machine.Id, starts);
        const QString since =
            std::max(VarnekUtiCommon::DateToStamp(earliest), realTime::startOfLiveRecords());
        consumptionFigures::count(consumed, machine.Id, m_limitedTypes[machine.Id], stampsOf(starts), since,
                                  stamp);
        m_efficiencies[machine.Id] = consumptionFigures::efficiencies(consumed, starts.size());
    }
    // Also when consumption wasn't counted now: the OEE in the product has changed, and the last
    // known efficiencies still hold.
    writeConsumption(machine.Id, figures, m_efficiencies.value(machine.Id), stamp);
    return history.reaches(earliest);
}

// --- What was until yesterday: counted once, and when something of it was corrected

machineFigures::Sums Indicators::History::since(const QDateTime &start) const {
    // The part covers the rest of the day on which the period starts, the loop the whole days
    // after it. The start may lie at most one day before firstDay, otherwise the index would be
    // negative; callers ask reaches first. For a start since yesterday nothing is added.
    machineFigures::Sums sums = parts.value(start);
    for (qsizetype day = firstDay.daysTo(start.date()) + 1; day < days.size(); ++day)
        sums += days[day];
    return sums;
}

// Terminals wait meanwhile: some weeks at a time, the latest first.
const Indicators::History &Indicators::historyOf(const Mach &machine, const Moment &moment,
                                                 const QList<QDateTime> &starts) {
    constexpr int atOnce = 28, stillChanging = 7; // days; an order's cycle may be corrected while it goes on
    // The first day of the longest period is covered by its part, so whole days are wanted only
    // from the next one on.
    const QDate yesterday = moment.yesterday.date(), wanted = std::ranges::min(starts).date().addDays(1);
    const QVariantList basis{machine.CycleT, machine.CycleQ, m_standards.value({}),
                             m_standards.value(machine.Id)};
    History &history = m_histories[machine.Id];
    // Other standards make all days wrong, and an end after yesterday means that the clock went
    // back. Starting over also drops the kept consumption. days[i] is the day firstDay + i
    // throughout.
    if (history.basis != basis || history.end() > yesterday)
        history = {.basis = basis, .firstDay = yesterday};
    const auto count = [&](const QDate &first, const QDate &end) {
        QList<machineFigures::Sums> days;
        const Recorded recorded(machine, moment.types, midnightOf(first), midnightOf(end));
        for (QDate day = first; day < end; day = day.addDays(1))
            days << recorded.sums(midnightOf(day), midnightOf(day.addDays(1)));
        return days;
    };
    if (history.end() < yesterday) {
        // When a day has passed, the last seven are counted again with it: 40 days that end before
        // 4 May shrink to 33, and those from 27 April to 4 May make them 41. The parts go as well,
        // because their days may be among these.
        history.days.resize(std::max<qsizetype>(0, history.days.size() - stillChanging));
        history.parts.clear();
        history.days += count(history.end(), yesterday);
    }
    // A period of 90 days takes four turns, with 28, 56, 84 and 90 days. first never goes past
    // what is wanted, and firstDay moves together with the days put in front.
    if (const QDate first = std::max(wanted, history.firstDay.addDays(-atOnce)); first < history.firstDay) {
        history.days = count(first, history.firstDay) + history.days;
        history.firstDay = first;
    }
    // A period that ends now begins elsewhere each time.
    QHash<QDateTime, machineFigures::Sums> parts;
    for (const QDateTime &start : starts) {
        const QDateTime end = midnightOf(start.date().addDays(1));
        // Later starts lie wholly in what compute counts itself. A start that is still the same
        // keeps its part instead of having it loaded again.
        if (start < moment.yesterday && history.reaches(start))
            parts.insert(start, history.parts.contains(start)
                                    ? history.parts.value(start)
                                    : Recorded(machine, moment.types, start, end).sums(start, end));
    }
    history.parts = parts;
    return history;
}

const consumptionFigures::Sums &Indicators::formerlyConsumed(const QString &machine,
                                                             const QList<QDateTime> &starts) {
    const QString live = realTime::startOfLiveRecords();
    const QStringList startStamps = stampsOf(starts), types = m_limitedTypes.value(machine);
    QVariantList basis{live, types};
    // Only the day of a start counts here, so a period whose start moves with the clock is counted
    // once a day and not each time. Starts among the live records leave no trace, since this count
    // ends where those begin.
    for (const QString &start : startStamps)
        basis << (start < live ? start.left(8) : QString());
    History &history = m_histories[machine];
    if (history.consumedBasis == basis)
        return history.consumed;
    consumptionFigures::Sums consumed; // nothing of it when something is refused
    if (const QString from = std::ranges::min(startStamps); from < live)
        consumptionFigures::count(consumed, machine, types, startStamps, from, live);
    history.consumedBasis = basis;
    return history.consumed = consumed;
}

void Indicators::computeAreas() const {
    const QHash<QString, QStringList> areas = areaMachines();
    for (auto area = areas.begin(); area != areas.end(); ++area) {
        QList<Slots> members;
        for (const QString &machine : area.value()) {
            // Machines without figures, such as those that are not productive, are no members at
            // all, so they don't keep the area's slots empty.
            if (const auto figures = m_figures.constFind(machine); figures != m_figures.cend())
                members << *figures;
        }
        writeOee(u"OEEL"_s, area.key(), together(members), VarnekUtiCommon::GetNowStamp());
    }
}

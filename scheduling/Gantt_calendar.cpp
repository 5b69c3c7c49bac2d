/*
 * Tells the chart which times are closed and finds the machines that can take an order. The
 * calendar is read only when something has changed or an earlier read did not finish, and the
 * chart keeps the result. Separately, closed intervals and pending orders become text for the
 * planning. The choice of machines starts from those with a standard for the product and is then
 * narrowed by the area of the route step and by what is productive.
 */
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "data/area/LiMa.h"
#include "data/machine/Mach.h"
#include "data/order/RouteStep.h"
#include "data/order/sche.h"
#include "data/people/Shif.h"
#include "data/record/Tstu.h"
#include "platform/regional.h"
#include "scheduling/Gantt.h"
#include "scheduling/freeDays.h"

using namespace Qt::StringLiterals;

void Gantt::CalendarUpdate(ui::GanttChart *chart) {
    // The watch is asked on every call, even while no read has finished.
    if (!m_calendar.haveChanged() && m_isCalendarDone)
        return;
    // Cleared before anything is read: if a read throws, the flag stays false and the next call
    // tries again, even if the watch then reports no change.
    m_isCalendarDone = false;
    // The span lies on both sides of now: 30 stands for the 30 days before and the 30 days after.
    const int days = program().options->RealTimeDays;
    const QDateTime now = Regional::SafeNow();
    const auto plan = readClosedTimes(Mach::LoadFiltered({}, {.inDepth = true, .ignoreLineAndLoadAll = true}),
                                      now.addDays(-days), now.addDays(days));
    const FreeDays free = freeDays(plan);
    chart->setFreeWeekDays(free.weekDays);
    chart->setFreeDates(free.dates);
    QList<QTime> starts;
    // A shift whose start is not in the form 06:30 is left out; an empty one doesn't count as
    // midnight.
    for (const Shif &shift : record::load<Shif>({.table = u"Shif"_s})) {
        if (const QTime start = QTime::fromString(shift.TimeStart, u"HH:mm"_s); start.isValid())
            starts << start;
    }
    chart->setShiftStarts(starts);
    m_isCalendarDone = true;
}

void Gantt::followCalendar(ui::GanttChart *chart) {
    if (!chart->visible())
        return;
    try {
        CalendarUpdate(chart);
    } catch (const RunTimeError &) { // nobody has asked: the next search tells
    }
}

// An entry such as "M1:A|s1|f1", with further periods after tabs, becomes one Process M1 whose
// Periods hold OrderId A with its start and finish as local dates. Without intervals the text is
// empty, not an empty calendar.
QString Gantt::CreateCalendarJson(const QStringList &machines) {
    QStringList intervals = Tstu::MachGetNotProductiveIntervals(machines);
    sche::GetPendingOders(machines, intervals);
    if (intervals.isEmpty())
        return {};
    const auto date = [](const QString &stamp) {
        return localform::dateText(VarnekUtiCommon::StampToDate(stamp));
    };
    QStringList processes;
    for (const QString &entry : std::as_const(intervals)) {
        // Only the first colon separates the machine from its periods; later ones stay in the
        // periods.
        const qsizetype colon = entry.indexOf(u':');
        if (colon < 0)
            continue;
        QStringList periods;
        for (const QString &period : entry.mid(colon + 1).split(u'\t', Qt::SkipEmptyParts)) {
            const QStringList parts = period.split(u'|');
            periods << u"{'OrderId':'"_s + parts.value(0) + u"','Start':'"_s + date(parts.value(1)) +
                           u"','Finish':'"_s + date(parts.value(2)) + u"'}"_s;
        }
        processes << u"{'Process':'"_s + entry.left(colon) + u"','Periods':["_s + periods.join(u',') +
                         u"]}"_s;
    }
    return u"{'Calendar':["_s + processes.join(u',') + u"]}"_s;
}

// Keys of standards are machine-time usage-product-stamp.
static QStringList machinesOfProduct(const QString &product, const QString &onlyMachine) {
    // The product is counted from the end of the key and the machine from its beginning, so a dash
    // within the usage does no harm: "M1-U-P7-S" gives "P7-S" and then P7.
    QString condition = u"SUBSTRING_INDEX(SUBSTRING_INDEX(Id,'-',-2),'-',1)="_s + sqlText(product);
    if (!onlyMachine.isEmpty())
        condition += u" AND SUBSTRING_INDEX(Id,'-',1)="_s + sqlText(onlyMachine);
    QStringList machines;
    for (EdbRows rows({.table = u"MTP2"_s,
                 .fields = u"DISTINCT(SUBSTRING_INDEX(Id,'-',1)) AS Mach"_s,
                 .where = condition,
                 .orderBy = u"Mach"_s});
         rows; rows.next())
        machines << rows.text("Mach");
    return machines;
}

// The ids come back in upper case, so look them up in upper case too.
static QSet<QString> notProductive(const QStringList &machines) {
    QSet<QString> found;
    for (EdbRows rows({.table = u"Mach"_s,
                 .fields = u"Id,ProcessType"_s,
                 .where = u"Id IN ("_s + sqlTextList(machines) + u')'});
         rows; rows.next()) {
        if (VarnekUtiCommon::IsBitSet(rows.integer("ProcessType"), 0))
            found.insert(rows.text("Id").toUpper());
    }
    return found;
}

// The area in which a step of the order's route is made; empty: at its machine. Nothing: it isn't one.
static std::optional<QString> areaOfStep(const QString &order, const QString &step) {
    std::optional<QString> area;
    for (const Rost &part : Rost::LoadRouteSteps(order)) {
        // Several parts may have the same step number. The first area that isn't empty wins: parts
        // with "", L2 and L3 give L2.
        if (QString::number(part.Step) == step && area.value_or(QString()).isEmpty())
            area = part.Id_Line;
    }
    return area;
}

QStringList Gantt::PossibleMachines(const QString &order, const QString &product, const QString &orderAndStep,
                                    bool keepInSameProcess, const QString &machine, const QString &line) {
    // Keeping the process limits the standards to the order's own machine. If that one is empty,
    // the standards of all machines count.
    const QStringList machines = machinesOfProduct(product, keepInSameProcess ? machine : QString());
    const QString step = modCommon::SplitLastDashPart(orderAndStep).tail;
    const auto area = step.isEmpty() || machines.isEmpty() ? std::nullopt : areaOfStep(order, step);
    if (area && area->isEmpty() && !machine.isEmpty() && !machines.contains(machine, Qt::CaseInsensitive))
        return {machine}; // with the times of the route
    // From here machines are only taken away. With standards on M1, M2 and M3, a step in an area
    // that holds M2 and M3, and M3 not productive, only M2 is left.
    const QSet<QString> others = notProductive(machines);
    const auto possibleIn = [&](const QString &place) {
        const QStringList ofPlace = place.isEmpty() ? machines : LiMa::LoadWithin(place);
        QStringList possible = machines;
        possible.removeIf([&](const QString &one) {
            return one.isEmpty() || others.contains(one.toUpper()) ||
                   !ofPlace.contains(one, Qt::CaseInsensitive);
        });
        return possible;
    };
    const QString place = area.value_or(QString());
    // The area of the step goes before the line of the caller, and its result stands even if it is
    // empty.
    if (!place.isEmpty() || line.isEmpty() || machines.isEmpty())
        return possibleIn(place);
    const QStringList near = possibleIn(line);
    // The line is only a preference: if none of its machines is possible, those of all areas are
    // offered.
    return near.isEmpty() ? possibleIn({}) : near;
}

QString Gantt::WorkingOrderPossibleProcesses(const QString &order, const QString &product,
                                             const QString &orderAndStep, bool keepInSameProcess,
                                             const QString &machine) {
    try {
        // Tells two cases apart: a product without standards gives an empty text, while one whose
        // machines are all ruled out gives a route without entries.
        if (machinesOfProduct(product, keepInSameProcess ? machine : QString()).isEmpty())
            return {};
        const QString step = modCommon::SplitLastDashPart(orderAndStep).tail;
        QStringList entries;
        for (const QString &one : PossibleMachines(order, product, orderAndStep, keepInSameProcess, machine))
            entries << u"{'Step':'"_s + step + u"','Process':'"_s + one + u"'}"_s;
        return u"{'Routes':[{'Route':["_s + entries.join(u',') + u"]}]}"_s;
    } catch (const RunTimeError &error) {
        VarnekLan::ShowMessage(u"79"_s, error.description() + u'-' + QString::number(error.number()));
        return {};
    }
}

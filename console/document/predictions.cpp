/*
 * Compares stored predictions with the failures that were recorded, and finds which part of the
 * history is still to be prepared. verifyPredictions reads the predictions, derives machines and
 * time span from them, loads the failures of that span and matches the two by machine and cause.
 * Most of its reading goes over a table and its history twin together, through recorded().
 * GetBigDataBounds works apart from this: it compares the two ends of the history with the two
 * ends of what is prepared. Stamps are compared as text throughout, which works because they have
 * a fixed width with the largest unit first.
 */
#include "console/document/predictions.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/keyRange.h"
#include "core/db/statements.h"

#include <map>

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampAfter;
using VarnekUtiCommon::StampOf;
using VarnekUtiCommon::WithoutStamp;

namespace console {
namespace {

// Read from the database on each call, so a machine added meanwhile is included. The list may be
// empty, and both callers check for that before they build a condition from it.
QStringList allMachines() {
    return database::query(u"SELECT Id FROM z9mach"_s)->texts(0);
}

// What was recorded in the last months, and what is history by now.
QString recorded(const QString &columns, const QString &table, const QString &condition) {
    // The same columns and condition go to the table and to its twin with the ending _h. UNION ALL
    // removes no duplicates, so a record that stood in both would appear twice. An ORDER BY added
    // by the caller sorts the joined result, and its columns must be among those selected.
    const QString question = u"SELECT %1 FROM %2 WHERE %3"_s;
    // The values are put in with a single arg call. A percent sign with a digit inside a condition
    // is then left alone, where chained calls would replace it.
    return question.arg(columns, table, condition) + u" UNION ALL "_s +
           question.arg(columns, table + u"_h"_s, condition);
}

// Moments of the failures by machine and cause
using Failures = std::map<std::pair<QString, QString>, QStringList>;

// Loads all failures of a span in one query, so that each prediction can be looked up in memory.
// The key is machine and cause, and the stamps in each list ascend, because MachDate holds the
// machine followed by the stamp and the rows are sorted by it. verifyPredictions needs that order
// for its binary search.
Failures failuresBetween(const QStringList &machines, const QString &from, const QString &to) {
    Failures failures;
    // The end is moved on by one second so that a failure at the very last moment is included.
    const auto rows = database::query(
        recorded(u"MachDate,Id_TU"_s, u"z9tstu"_s, machineRanges(machines, from, StampAfter(to, 1))) +
        u" ORDER BY MachDate"_s);
    for (int row = 0; row < rows->rowCount(); ++row)
        failures[{WithoutStamp(rows->text(row, 0)), rows->text(row, 1)}] << StampOf(rows->text(row, 0));
    return failures;
}

// Counts over all machines, not only those with predictions. The join keeps records whose cause is
// of type 3, and drops those whose cause is not found in z9tius.
int countFailures(const QString &from, const QString &to) {
    const QStringList machines = allMachines();
    // Without machines there would be no range to put into the condition.
    if (machines.isEmpty())
        return 0;
    return database::query(
               u"SELECT COUNT(*) FROM (%1) AS stops JOIN z9tius ON z9tius.Id=Id_TU WHERE TUType=3"_s.arg(
                   recorded(u"Id_TU"_s, u"z9tstu"_s, machineRanges(machines, from, StampAfter(to, 1)))))
        ->text(0, 0)
        .toInt();
}

} // namespace

// Goes over the predictions twice: first to learn machines and span, then to match them. A
// prediction is fulfilled when a failure of the same machine and cause lies at its moment or up to
// validMinutes before it. With 240 minutes and a moment of 12:00, a failure at 09:30 fulfils it
// and one at 12:01 doesn't.
PredictionReport verifyPredictions(const QString &start, const QString &end, int validMinutes) {
    // The start belongs to the span and the end doesn't, so adjoining spans count no prediction
    // twice. The order by MachDate brings the predictions of one machine together in time, which
    // the recognition of repeats below depends on.
    const auto rows = database::query(
        recorded(u"MachDate,Id_TU,Id"_s, u"z9envi"_s,
                 u"Notify=0 AND Created>=%1 AND Created<%2"_s.arg(sqlText(start), sqlText(end))) +
        u" ORDER BY MachDate,Id"_s);
    PredictionReport report;
    QStringList machines;
    for (int row = 0; row < rows->rowCount(); ++row) {
        const QString stamp = StampOf(rows->text(row, 0));
        // The first row has to set the value, because an empty string is smaller than any stamp
        // and would stay the minimum. The maximum needs no such care. Both are needed since the
        // rows are sorted by machine first, so their stamps don't simply ascend.
        report.from = row == 0 ? stamp : std::min(report.from, stamp);
        report.to = std::max(report.to, stamp);
        machines << WithoutStamp(rows->text(row, 0));
    }
    // No predictions: the report goes back with zeros and empty stamps, before anything is asked
    // about a span that doesn't exist.
    if (machines.isEmpty())
        return report;
    // The list got one entry for each prediction; each machine should give only one range in the
    // query.
    machines.removeDuplicates();
    // In seconds, as StampAfter takes them: 240 minutes give 14400. The multiplication is done in
    // 64 bits so that a large number of minutes can't overflow.
    const qint64 valid = 60 * qint64(validMinutes);
    // Starts earlier than the first prediction by the time of validity, or the failures that
    // fulfil the earliest predictions would not be loaded.
    const Failures failures = failuresBetween(machines, StampAfter(report.from, -valid), report.to);
    using Event = std::pair<QString, QString>; // moment and cause
    // One memory for each kind, so that an unfulfilled prediction between two that point to the
    // same failure doesn't hide the repeat.
    Event lastFailure, lastUnfulfilled;
    for (int row = 0; row < rows->rowCount(); ++row) {
        const QString moment = StampOf(rows->text(row, 0)), cause = rows->text(row, 1);
        const auto known = failures.find({WithoutStamp(rows->text(row, 0)), cause});
        const QStringList happened = known == failures.end() ? QStringList() : known->second;
        // The first failure not older than the validity allows. If several lie in the window, the
        // earliest is taken, so neighbouring predictions tend to meet at the same one.
        const auto failure = std::ranges::lower_bound(happened, StampAfter(moment, -valid));
        // The end has to be tested first, since there is nothing to read behind the last failure.
        // The second half refuses a failure that came after the predicted moment.
        const bool isFulfilled = failure != happened.end() && *failure <= moment;
        // A fulfilled prediction is known by the moment of its failure, an unfulfilled one by its
        // own. Predictions for 10:00 and 11:00 that both find the failure at 09:30 thus become
        // equal events, and the second is not counted.
        const Event event{isFulfilled ? *failure : moment, cause};
        // The choice yields the variable itself, so exchange stores the new event in the right
        // memory and returns the former one for the comparison. Only the last event of each kind
        // is remembered.
        if (std::exchange(isFulfilled ? lastFailure : lastUnfulfilled, event) == event)
            continue;
        ++report.predicted;
        // Adds 1 for a fulfilled prediction and 0 otherwise, so successes can't exceed predicted.
        report.successes += isFulfilled;
    }
    // Counted from the first predicted moment, not from the earlier start used for matching. A
    // success may therefore rest on a failure that lies before this span.
    report.failures = countFailures(report.from, report.to);
    return report;
}

// The index answers for each machine with a look at either end of its rows.
BigDataBounds GetBigDataBounds(const QString &machine) {
    // An empty name stands for all machines. A given one is used without checking that it exists.
    const QStringList machines = machine.isEmpty() ? allMachines() : QStringList(machine);
    if (machines.isEmpty())
        return {};
    // Two small queries for each machine, one from either end: three machines give six. Their
    // parentheses keep ORDER BY and LIMIT with each part; without them these would apply to the
    // whole union.
    QStringList ends;
    for (const QString &one : machines) {
        for (const QString &order : {QString(), u" DESC"_s})
            ends
                << u"(SELECT RIGHT(MachDate,14) AS Stamp FROM z9tspr_h WHERE %1 ORDER BY MachDate%2 LIMIT 1)"_s
                       .arg(machineRange(one), order);
    }
    // Reduces the ends of all machines to the earliest and the latest stamp. Only the history
    // table is looked at here, not the recent records.
    const auto history =
        database::query(u"SELECT MIN(Stamp),MAX(Stamp) FROM (%1) AS ends"_s.arg(ends.join(u" UNION ALL "_s)));
    const QString first = history->text(0, 0), last = history->text(0, 1);
    // With an empty machine the first comparison is true for every row and the filter falls away,
    // hence the same value bound twice. Where nothing is prepared, COALESCE supplies the highest
    // and lowest text of 14 digits, so the comparisons below return the whole history.
    const auto prepared = database::query(
        u"SELECT COALESCE(MIN(DateTime),'99999999999999'),COALESCE(MAX(DateTime),'00000000000000') FROM "
        u"z9bigd "
        "WHERE ?='' OR Mach_Id=?"_s,
        {machine, machine});
    // Each end is judged for itself. If the history runs from 09:00 to 17:00 and 10:00 to 17:00 is
    // prepared, the start is 09:00 and the end stays empty. A gap in the middle of what is
    // prepared doesn't show.
    return {first < prepared->text(0, 0) ? first : QString(), last > prepared->text(0, 1) ? last : QString()};
}

} // namespace console

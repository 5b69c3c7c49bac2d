/*
 * Works out how many pieces a machine should have made during a run. The production records of the
 * last week are walked from the latest back and cut into parts, each with a start, an end and a
 * production id at the same index. For each part the time usages of the production type are
 * loaded, and their targets are added up. Stamps are compared as text throughout, so they need one
 * fixed format.
 */
#include "data/record/runTarget.h"

#include "core/db/keyRange.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/machine/Tius.h"
#include "data/machine/modTargetCommon.h"
#include "data/order/productTypes.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampAfter;

namespace {

QString aWeekBefore(const QString &stamp) {
    return StampAfter(stamp, -7 * 24 * 3600);
}

// The latest first.
QList<Tspr> productionsOfWeek(const QString &machine, const QString &until) {
    // Id decides the order among records with the same stamp, so that going back is unambiguous.
    return record::load<Tspr>(
        {.table = u"TSPR"_s,
         .where = machineUntil(machine, until) + u" AND MachDate>"_s + sqlText(machine + aWeekBefore(until)),
         .orderBy = u"MachDate DESC,Id DESC"_s});
}

// The run without its pauses, the latest part first. A part may lack its end.
struct Parts {
    QStringList starts;
    QStringList ends;
    QStringList productions;
};

// Example with pauses allowed, until 12:00, and records of the product going on at 10:00, pausing
// at 9:00 and going on at 8:00: the ends become 12:00 and 9:00, the starts 10:00 and 8:00. The
// pause from 9:00 to 10:00 falls out.
Parts partsOf(const modMain::ProductionRun &run) {
    enum Pause { Begins = 1, Changed = 2, GoesOn = 3 };
    const QList<Tspr> records = productionsOfWeek(run.machine, run.until);
    Parts parts{.ends = {run.until}};
    auto record = records.begin();
    if (!run.production.isEmpty()) {
        record =
            std::find_if(record, records.end(), [&](const Tspr &one) { return one.Id == run.production; });
        // A named production that isn't among the week's records gives no parts, and so a sum of
        // 0.
        if (record == records.end())
            return {};
        if (run.skipProduction)
            ++record;
    }
    QString later; // start of the record behind
    for (; record != records.end(); ++record) {
        const QString stamp = record->DateTime();
        const bool isOfRun = record->Id_Prod == run.product;
        if (parts.starts.isEmpty()) {
            const bool counts = record->Qt != 0 || record->Paused == Changed || record->Paused == GoesOn;
            if (counts && modMain::GetProdType(record->Id_Prod) == modMain::GoodProduct) {
                // Another product's last record: the run began with the next one.
                const QString start = isOfRun || later.isEmpty() ? stamp : later;
                // An empty periodStart is less than any stamp, so std::max then leaves the start
                // as it is.
                parts.starts << std::max(start, run.periodStart);
                parts.productions << record->Id;
                if (!program().options->AllowPause)
                    break;
            }
        } else if (!run.periodStart.isEmpty() && stamp <= run.periodStart) {
            break;
        } else if (isOfRun) {
            // Equal sizes mean that the part behind has its start, so a beginning pause is the end
            // of an earlier part.
            if (parts.starts.size() == parts.ends.size() && record->Paused == Begins) {
                parts.ends << stamp;
            } else if (record->Paused == GoesOn ||
                       (parts.ends.size() > parts.starts.size() && record->Paused == Changed)) {
                parts.starts << stamp;
                parts.productions << record->Id;
            }
        }
        later = stamp;
    }
    if (parts.starts.isEmpty()) { // the first pieces after a holiday
        // No record counted, so the part reaches back a week or to periodStart, whichever is
        // later, with no production id.
        parts.starts << std::max(aWeekBefore(run.until), run.periodStart);
        parts.productions << QString();
    }
    if (parts.starts.size() > parts.ends.size())
        parts.ends << later;
    return parts;
}

} // namespace

double modMain::SumProductionQuantity(const ProductionRun &run) {
    const Parts parts = partsOf(run);
    double sum = 0;
    // An end whose start was not found has no partner and is left out.
    for (qsizetype i = 0; i < std::min(parts.starts.size(), parts.ends.size()); ++i)
        sum += SumUsageTargetQuantity(run.machine, run.product, parts.starts[i], parts.ends[i],
                                      parts.productions[i]);
    return sum;
}

double modMain::SumUsageTargetQuantity(const QString &machine, const QString &product, const QString &start,
                                       const QString &end, const QString &production) {
    const modTargetCommon::TargetPeriod period{machine, product, start, end, production};
    double sum = 0;
    for (const Tstu &usage : Tstu::LoadPeriod(machine, start, end)) {
        if (Tius::GetType(usage.Id_TU) == Tius::Production)
            modTargetCommon::AddTimeUsageTarget(period, usage.Id_TU, usage.StartTime(), usage.EndTime, sum);
    }
    return sum;
}

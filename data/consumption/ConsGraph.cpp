/*
 * Turns the consumption records of a period into points of a graph, either as rates with their
 * limits or as sums that grow. For growth each type gets its own curve of running sums; costs in
 * different currencies are converted next, and only then are the curves added into one. The list
 * of curves and the list of currencies run in parallel, so an index means the same type in both.
 */
#include "data/consumption/ConsGraph.h"

#include "core/db/requireAnswer.h"
#include "data/consumption/ConsTypeSet.h"
#include "data/consumption/Currency.h"
#include "data/consumption/consumptionLimits.h"

using namespace Qt::StringLiterals;

namespace modCons {
namespace {

using Values = QList<ConsGraph::Value>;

// The equivalence counts for quantities only; CO2 and cost take their factor from the limits of
// each record. Quantities 2 and 3 with equivalence 0.5 give the points 1 and 2.5. The binary
// search in valueAt relies on the records coming in order of time.
Values growthOf(Growth of, const ConsumptionPeriod &period, double equivalence) {
    Values sums;
    double sum = 0;
    for (const JudgedConsumption &record : LoadConsAndLimits(period).records) {
        if (record.IsPrevious)
            continue;
        sum += double(record.Cons) * (of == Growth::CO2    ? record.limits.Co2
                                      : of == Growth::Cost ? record.limits.Cost
                                                           : equivalence);
        sums.append({record.GetDate(), sum});
    }
    return sums;
}

// A sum grows evenly between its moments. Of two at the same moment the later one counts.
double valueAt(const Values &sums, const QString &moment, const QString &from) {
    // The first point after the moment; the one before it is then the last at or before the
    // moment.
    const auto next =
        std::upper_bound(sums.begin(), sums.end(), moment,
                         [](const QString &stamp, const ConsGraph::Value &sum) { return stamp < sum.stamp; });
    // Ahead of its first point a curve rises from 0 at the start of the period.
    const ConsGraph::Value former = next == sums.begin() ? ConsGraph::Value{from} : *std::prev(next);
    // Behind its last point a curve stays level. A direct hit needs no interpolation.
    if (next == sums.end() || former.stamp == moment)
        return former.value;
    // With 10 at 08:00 and 20 at 09:00, the value at 08:15 is 10 + 0.25 * 10 = 12.5.
    const double part = double(VarnekUtiCommon::SecondsBetween(former.stamp, moment)) /
                        VarnekUtiCommon::SecondsBetween(former.stamp, next->stamp);
    return former.value + part * (next->value - former.value);
}

// The total gets a point wherever one of the curves has one. From 08:00, a curve reaching 4 at
// 10:00 and another reaching 6 at 12:00 give 4 + 3 = 7 at 10:00 and 4 + 6 = 10 at 12:00.
Values addedUp(const QList<Values> &all, const QString &from) {
    QStringList moments;
    for (const Values &sums : all) {
        for (const ConsGraph::Value &sum : sums)
            moments << sum.stamp;
    }
    std::sort(moments.begin(), moments.end());
    moments.erase(std::unique(moments.begin(), moments.end()), moments.end());
    Values total;
    for (const QString &moment : std::as_const(moments)) {
        total.append({moment, 0});
        for (const Values &sums : all)
            total.last().value += valueAt(sums, moment, from);
    }
    return total;
}

// Of different currencies everything becomes the base currency, whose name comes back.
QString convert(QList<Values> &costs, const QStringList &currencies) {
    // True for an empty list as well, which then gives an empty name.
    if (currencies.count(currencies.value(0)) == currencies.size())
        return currencies.value(0);
    QString base;
    QHash<QString, float> equivalences;
    for (const CurrencyRow &currency : record::load<CurrencyRow>({.table = u"Curr"_s})) {
        equivalences.insert(currency.Id, currency.Equiv);
        if (currency.Equiv == 1 && base.isEmpty())
            base = currency.Id;
    }
    // Without the factors, different currencies would be added as if they were equal.
    requireAnswer();
    for (qsizetype i = 0; i < costs.size(); ++i) {
        // A currency that the table doesn't have is taken one to one.
        for (ConsGraph::Value &cost : costs[i])
            cost.value *= equivalences.value(currencies[i], 1);
    }
    return base;
}

} // namespace

ConsGraph LoadConsRates(const ConsumptionPeriod &period) {
    const ConsAndLimits found = LoadConsAndLimits(period);
    ConsGraph graph{.from = period.from, .to = period.to, .unit = found.unit + found.perUnit()};
    for (const JudgedConsumption &record : found.records) {
        if (record.isRateKnown)
            graph.values.append({record.GetDate(), record.ConsRate});
    }
    // Limits are handed on when at least one of them has a minimum or maximum; otherwise the
    // graph's list stays empty.
    if (!std::ranges::all_of(found.limits, &ConsLimits::IsDefault))
        graph.limits = found.limits;
    return graph;
}

ConsGraph LoadGrowth(Growth of, const ConsumptionPeriod &period) {
    const QStringList types =
        period.type.isEmpty() ? ConsumptionSet::LoadTypes(period) : QStringList{period.type};
    QList<Values> all;
    QStringList currencies;
    for (const QString &type : types) {
        ConsumptionPeriod ofType = period;
        ofType.type = type;
        const ConsType known = ConsTypeSet::LoadById(type);
        // A type without a factor above 0 goes into the total with its plain quantity.
        const bool isWeighted = period.type.isEmpty() && known.Equiv > 0;
        all << growthOf(of, ofType, isWeighted ? known.Equiv : 1);
        currencies << known.Id_Curr;
    }
    ConsGraph graph{.from = period.from, .to = period.to};
    graph.unit = of == Growth::CO2    ? u"kg"_s
                 : of == Growth::Cost ? convert(all, currencies)
                                      : ConsTypeSet::UnitFromCoTy(period.type);
    // A single curve keeps its points as they are. Without any type addedUp returns an empty
    // curve, where first() would have nothing to return.
    graph.values = all.size() == 1 ? all.first() : addedUp(all, period.from);
    return graph;
}

} // namespace modCons

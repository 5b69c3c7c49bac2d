#include "station/consumptionFigures.h"

#include "core/common/VarnekUtiCommon.h"
#include "data/consumption/ConsType.h"
#include "data/consumption/consumptionLimits.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace consumptionFigures {

// Costs are no consumption of their own.
QHash<QString, Weights> limitedTypes() {
    Weights weights;
    for (const ConsType &type : record::load<ConsType>({.table = u"CoTy"_s, .where = u"Cost=0"_s}))
        weights.insert(type.Id, type.Equiv > 0 ? type.Equiv : 1);
    QHash<QString, Weights> machines;
    const auto keys = database::query(u"SELECT Id FROM z9comp UNION SELECT Id FROM z9com1 UNION SELECT Id "
                                      "FROM z9com2"_s)
                          ->texts(0);
    for (const QString &key : keys) {
        const QString type = key.section(u'-', -2, -2);
        if (weights.contains(type))
            machines[key.section(u'-', 0, 0)].insert(type, weights[type]);
    }
    return machines;
}

QList<double> efficiencies(const QString &machine, const Weights &types, const QStringList &starts) {
    QList<double> targets(starts.size()), consumed(starts.size());
    for (auto type = types.begin(); type != types.end(); ++type) {
        const auto found = modCons::LoadConsAndLimits(
            {machine, type.key(), *std::ranges::min_element(starts), VarnekUtiCommon::GetNowStamp()});
        for (const modCons::JudgedConsumption &record : found.records) {
            for (qsizetype i = 0; record.target && i < starts.size(); ++i) {
                if (record.GetDate() < starts[i])
                    continue;
                targets[i] += *record.target * type.value();
                consumed[i] += double(record.Cons) * type.value();
            }
        }
    }
    QList<double> percent;
    for (qsizetype i = 0; i < starts.size(); ++i)
        percent << (consumed[i] > 0 ? 100 * targets[i] / consumed[i] : 100);
    return percent;
}

} // namespace consumptionFigures

#include "station/consumptionFigures.h"

#include "core/common/VarnekUtiCommon.h"
#include "data/consumption/consumptionLimits.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace consumptionFigures {

// Costs are no consumption of their own.
QHash<QString, QStringList> limitedTypes() {
    const QStringList costs = columnTexts({.table = u"CoTy"_s, .fields = u"Id"_s, .where = u"Cost<>0"_s});
    const auto keys = database::query(u"SELECT Id FROM z9comp UNION SELECT Id FROM z9com1 UNION SELECT Id "
                                      "FROM z9com2"_s)
                          ->texts(0);
    QHash<QString, QStringList> machines;
    for (const QString &key : keys) {
        const QString type = key.section(u'-', -2, -2);
        QStringList &types = machines[key.section(u'-', 0, 0)];
        if (!types.contains(type) && !costs.contains(type))
            types << type;
    }
    return machines;
}

QList<double> efficiencies(const QString &machine, const QStringList &types, const QStringList &starts) {
    struct Sum {
        double target = 0;
        double consumed = 0;
    };
    QList<int> counts(starts.size());
    QList<double> shares(starts.size()); // of their targets, added up
    for (const QString &type : types) {
        const auto found = modCons::LoadConsAndLimits(
            {machine, type, *std::ranges::min_element(starts), VarnekUtiCommon::GetNowStamp()});
        QList<Sum> sums(starts.size());
        for (const modCons::JudgedConsumption &record : found.records) {
            for (qsizetype i = 0; record.target && i < starts.size(); ++i) {
                if (record.GetDate() < starts[i])
                    continue;
                sums[i].target += *record.target;
                sums[i].consumed += double(record.Cons);
            }
        }
        for (qsizetype i = 0; i < starts.size(); ++i) {
            if (sums[i].target <= 0)
                continue;
            ++counts[i];
            shares[i] += sums[i].consumed / sums[i].target;
        }
    }
    QList<double> percent;
    for (qsizetype i = 0; i < starts.size(); ++i)
        percent << (shares[i] > 0 ? 100 * counts[i] / shares[i] : 100);
    return percent;
}

} // namespace consumptionFigures

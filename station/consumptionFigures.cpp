/*
 * Finds out which types each machine has limits for, adds up targets and consumption, and turns
 * the sums into percentages. The lists of types are meant for count, which may run for several
 * machines in turn on the same sums. Efficiencies reads them by position, so it needs the number
 * of starts that count was given.
 */
#include "station/consumptionFigures.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "data/consumption/consumptionLimits.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace consumptionFigures {

// Costs are no consumption of their own.
QHash<QString, QStringList> limitedTypes() {
    const QStringList costs = columnTexts({.table = u"CoTy"_s, .fields = u"Id"_s, .where = u"Cost<>0"_s});
    // Without an answer the list of costs would be empty, and costs would pass for consumption
    // below.
    requireAnswer();
    const auto keys = database::query(u"SELECT Id FROM z9comp UNION SELECT Id FROM z9com1 UNION SELECT Id "
                                      "FROM z9com2"_s)
                          ->texts(0);
    QHash<QString, QStringList> machines;
    for (const QString &key : keys) {
        // The type is the last part but one: A-x-T-y gives machine A and type T.
        const QString type = key.section(u'-', -2, -2);
        QStringList &types = machines[key.section(u'-', 0, 0)];
        if (!types.contains(type) && !costs.contains(type))
            types << type;
    }
    return machines;
}

void count(Sums &sums, const QString &machine, const QStringList &types, const QStringList &starts,
           const QString &from, const QString &to) {
    for (const QString &type : types) {
        QList<Sum> &ofType = sums[type];
        // Sums of machines counted before stay; new places begin at zero.
        ofType.resize(starts.size());
        const auto found = modCons::LoadConsAndLimits(
            {.machine = machine, .type = type, .from = from, .to = to, .withHistory = true});
        for (const modCons::JudgedConsumption &record : found.records) {
            for (qsizetype i = 0; record.target && i < starts.size(); ++i) {
                // Stamps compare as text. With starts at 06:00 and 14:00, a record of 10:00 counts
                // for the first alone.
                if (record.GetDate() < starts[i])
                    continue;
                ofType[i].target += *record.target;
                ofType[i].consumed += double(record.Cons);
            }
        }
    }
}

QList<double> efficiencies(const Sums &sums, qsizetype starts) {
    QList<double> percent;
    for (qsizetype i = 0; i < starts; ++i) {
        int types = 0;
        double shares = 0; // of their targets, added up
        for (const QList<Sum> &ofType : sums) {
            if (ofType[i].target <= 0)
                continue;
            ++types;
            shares += ofType[i].consumed / ofType[i].target;
        }
        // Targets 80 and 50 with 100 and 50 consumed give shares of 1.25 and 1, so 100 * 2 / 2.25
        // = 88.9 percent.
        percent << (shares > 0 ? 100 * types / shares : 100);
    }
    return percent;
}

} // namespace consumptionFigures

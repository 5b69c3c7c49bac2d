/*
 * Creates a standard for a machine, time usage and product where none is found, with fixed
 * starting values.
 */
#include "scheduling/orderStandards.h"

#include "data/machine/Mtp2.h"
#include "data/order/Prod.h"

using namespace Qt::StringLiterals;

bool orderStandards::ensure(const QString &machine, const QString &timeUsage, const QString &product,
                            const QString &stamp, QString &error) {
    Mtp2 standard;
    if (standard.GetRecord(machine, timeUsage, product))
        return true;
    standard = {};
    standard.SetKey(machine, timeUsage, product, stamp, true);
    standard.ActPct = 100;
    standard.Opers = 10;
    standard.Id_Calc = u"Advance"_s;
    if (!standard.Create(&error))
        return false;
    constexpr int plainProduct = 0; // neither scrap nor rework
    QStringList rows;
    // Only a plain product passes its standard on; for scrap or rework the new standard is enough.
    // False comes with the reason in error.
    return Prod::GetType(product) != plainProduct ||
           standard.PropagateToScrapRework(machine, timeUsage, product, {}, rows, &error);
}

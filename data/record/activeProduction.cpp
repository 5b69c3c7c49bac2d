/*
 * Finds what a machine was producing at a moment, first in the live production records and then in
 * what is remembered with the machine. A second question, whether the machine has moved on since a
 * moment, looks for newly begun productions and, only if there are none, for orders it has left.
 */
#include "data/record/activeProduction.h"

#include "data/machine/Macs.h"
#include "data/order/Scst.h"
#include "data/realTime.h"
#include "data/record/Tspr.h"
#include "data/record/presentStamp.h"

using namespace Qt::StringLiterals;

modMain::ActiveProduction modMain::GetMachineActiveProduction(const QString &machine, const QString &dateTime,
                                                              int prodType, int pause) {
    constexpr int changed = 2, goesOn = 3;
    QString condition = realTime::until(machine, dateTime);
    if (pause == changed)
        condition += u" AND Paused IN (%1,%2)"_s.arg(changed).arg(goesOn);
    else if (pause != AnyPause)
        condition += u" AND Paused="_s + QString::number(pause);
    if (prodType != NoProduct)
        condition += u" AND "_s + IsOfProdType(u"TSPR"_s, prodType);
    // Of records with the same MachDate the one with the highest Id counts as the latest.
    const QList<Tspr> last = record::load<Tspr>(
        {.table = u"TSPR"_s, .where = condition, .orderBy = u"MachDate DESC,Id DESC"_s, .limit = 1});
    if (last.isEmpty()) {
        // It has gone to history by now; the central station remembers it.
        Macs now;
        // Only the plain question can be answered from here, since one last result is kept for the
        // machine. The moment must be later than that result; for an earlier one another
        // production may have been active.
        if (pause == AnyPause && prodType == GoodProduct && now.getDataForMachineActPr(machine) &&
            !now.LastResultId.isEmpty() && dateTime > now.LastResultWhen)
            return {now.LastResultId,
                    now.Id_Prod,
                    now.PN,
                    now.LastResultWhen,
                    now.LastResultId_Paused,
                    now.LastResultModified,
                    now.LastResultPaused};
        // The empty Id tells the caller that nothing was found.
        return {};
    }
    const Tspr &record = last.first();
    return {record.Id,        record.Id_Prod,  record.PN,     record.DateTime(),
            record.Id_Paused, record.Modified, record.Paused, record.Qt};
}

bool modMain::HasGoneOn(const QString &machine, const QString &since) {
    const QString now = PresentStamp(machine);
    if (since.isEmpty() || now <= since) // nothing was asked for before
        return false;
    // Only what came since then is looked through: as a rule nothing did.
    const EdbRows begun(
        {.table = u"TSPR"_s,
         .fields = u"Id"_s,
         .where = machineUntil(machine, now) +
                  u" AND MachDate>%1 AND Paused IN (2,3) AND "_s.arg(sqlText(machine + since)) +
                  IsOfProdType(u"TSPR"_s, GoodProduct),
         .limit = 1});
    if (begun)
        return true;
    // An order counts as left when an entry with a status above Working was created after since.
    // Entries later than the machine's present are not counted, just as with the productions
    // above.
    const EdbRows left({.table = u"Scst"_s,
                        .fields = u"Id"_s,
                        .where = u"Id_Mach=%1 AND Status>%2 AND Created>%3 AND Created<=%4"_s.arg(
                            sqlText(machine), QString::number(Scst::Working), sqlText(since), sqlText(now)),
                        .limit = 1});
    return bool(left);
}

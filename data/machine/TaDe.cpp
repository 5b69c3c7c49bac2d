/*
 * Lists the dashboards assigned to a terminal, narrowed to a machine and an owner when these are
 * given.
 */
#include "data/machine/TaDe.h"

using namespace Qt::StringLiterals;

QList<int> TaDe::LoadByDeviAndMach(const QString &device, const QString &machine, const QString &person) {
    QString where = u"z9tade.Id_Devi="_s + sqlText(device);
    if (!machine.isEmpty())
        where += u" AND z9tade.Id_Mach="_s + sqlText(machine);
    // TaDe holds no person, so the owner is tested on the joined dashboard.
    QString dashboard = u"z9tade.Id_Reta=z9reta.Id"_s;
    if (!person.isEmpty())
        dashboard += u" AND z9reta.Id_Pers="_s + sqlText(person);
    QList<int> dashboards;
    // DISTINCT, as a dashboard assigned for two machines has two rows in TaDe.
    for (EdbRows rows({.table = u"TaDe"_s,
                 .fields = u"DISTINCT z9tade.Id_Reta"_s,
                 .where = where,
                 .join1 = u"ReTa"_s,
                 .whereJoin1 = dashboard,
                 .orderBy = u"z9tade.Id_Reta"_s});
         rows; rows.next())
        dashboards << rows.integer("Id_Reta");
    return dashboards;
}

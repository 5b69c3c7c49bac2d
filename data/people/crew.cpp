/*
 * Fetches a machine's team and persons at a moment with one query, in which each value is a
 * subselect of its own.
 */
#include "data/people/crew.h"

#include "data/realTime.h"

using namespace Qt::StringLiterals;

// As Tste::MachineActTeam and Tspe::ProcessActPersons tell it, in one question.
Crew crewAt(const QString &machine, const QString &moment) {
    const auto inForce = [&](const QString &value, const QString &table) {
        return u"(SELECT %1 FROM (%2) r)"_s.arg(
            value, realTime::latest(table, realTime::until(machine, moment), moment));
    };
    // When the record in force is a clock-out, CASE yields NULL, so the team that left isn't
    // reported.
    const auto row =
        edb().query(u"SELECT "_s + inForce(u"CASE WHEN `InOut`<>0 THEN Id_Team END"_s, u"TsTe"_s) + u',' +
                    inForce(u"OperNames"_s, u"TsPe"_s));
    return row && row->rowCount() > 0 ? Crew{row->text(0, 0), row->text(0, 1)} : Crew();
}

/*
 * Reads and changes which team is active on a machine, which follows from the newest clock record:
 * its team if it is an IN, otherwise none. Changes of team go through MngTeams, which ends the
 * active team's stay and begins the next in one transaction. AutoInsertTeamUponUser calls it for
 * the present, and ClockOutEverywhere calls it with an empty team for each machine where the team
 * is at work.
 */
#include "data/people/Tste.h"

#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/people/clockRecords.h"
#include "data/record/presentStamp.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"

using namespace Qt::StringLiterals;

bool Tste::Load(const QString &machine, const QString &start, const QString &end, QStringList &rows) {
    const auto records = clockRecords::ofPeriod<Tste>(u"TsTe"_s, machine, start, end);
    for (const Tste &record : records)
        rows << QStringList{modMain::InOutText(record.InOut),
                            clockRecords::dateText(VarnekUtiCommon::StampOf(record.MachDate)),
                            record.Id_Team + u'-' +
                                VarnecPDB::LookupFieldValue(u"Team"_s, u"Id="_s + record.Id_Team, u"Desc"_s),
                            record.Id_Author, clockRecords::dateText(record.Created)}
                    .join(u'\t');
    return !records.isEmpty();
}

QString Tste::MachineActTeam(const QString &machine, const QString &moment) {
    const EdbRows rows(clockRecords::inForce(u"TsTe"_s, machine, moment));
    // An OUT in force still names the team that left, so InOut has to be checked before the id is
    // used.
    return rows && rows.integer("InOut") != 0 ? rows.text("Id_Team") : QString();
}

QString Tste::TeamOfMachines(const QStringList &machines, const QString &moment) {
    const QString next = VarnekUtiCommon::StampAfter(moment, 1);
    // The period starts and ends in the second after the moment, so it holds no records of its
    // own, and a record of the moment itself lies before it.
    const auto records = clockRecords::ofMachines<Tste>(machines, next, next);
    QStringList teams;
    for (const QString &machine : machines) {
        const Tste inForce = records.value(machine).value(0);
        teams << (inForce.InOut != 0 ? inForce.Id_Team : QString());
    }
    // T1 and T1 become one entry and give T1. T1 and a machine without a team leave two entries,
    // so the result is empty, as it is without machines.
    teams.removeDuplicates();
    return teams.size() == 1 ? teams.first() : QString();
}

bool Tste::MngTeams(const QString &machine, const QString &moment, const QString &team) {
    // Both records have the same stamp: the one with the later id is in force. The letters in an id may begin
    // anew between two calls.
    const QString &device = program().device.CurrentDeviceId;
    // Sorts the two ids instead of relying on the order in which they were made: if the second
    // call gives the smaller one, that goes to the OUT. The IN then has the later id and is in
    // force.
    const auto [outId, inId] =
        std::minmax({modCommon::MakeUniqueName(device), modCommon::MakeUniqueName(device)});
    const auto send = [&](const QString &id, const QString &which, quint8 inOut) {
        const Tste record{id,    machine + moment,    which,
                          inOut, program().person.Id, VarnekUtiCommon::GetNowStamp()};
        // Without a team there is nothing to record, and that counts as success. So a machine
        // without an active team gets only the IN, and an empty new team only the OUT.
        return which.isEmpty() || record::sendNew(record);
    };
    return runInTransaction([&] {
        const QString active = MachineActTeam(machine, moment);
        // Without an answer, active would be empty and the OUT of a team still there would be left
        // out.
        requireAnswer();
        // A team that is already active gets no new records. The IN is sent only once the OUT has
        // succeeded.
        return active == team || (send(outId, active, 0) && send(inId, team, 1));
    });
}

bool Tste::AutoInsertTeamUponUser(const QString &machine, const QString &team) {
    return MngTeams(machine, modMain::PresentStamp(machine), team);
}

bool Tste::ClockOutEverywhere(const QString &team) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    const QString next = VarnekUtiCommon::StampAfter(now, 1);
    const QStringList machines = columnTexts({.table = u"Mach"_s, .fields = u"Id"_s});
    requireAnswer();
    const auto records = clockRecords::ofMachines<Tste>(machines, next, next);
    requireAnswer();
    // Stops at the first machine that fails; those before it have been handled by then. Machines
    // where the team is not in force count as done.
    return std::all_of(records.keyValueBegin(), records.keyValueEnd(), [&](const auto &ofMachine) {
        // Needs at least one record in each list that ofMachines returns.
        const Tste &inForce = ofMachine.second.constLast();
        const bool isAtWork = inForce.InOut != 0 && inForce.Id_Team.compare(team, Qt::CaseInsensitive) == 0;
        return !isAtWork || MngTeams(ofMachine.first, now, {});
    });
}

#include "data/record/consumptionChange.h"

#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "data/people/rights.h"
#include "data/record/Tstu.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;
using VarnekUtiCommon::StampOf;
using VarnekUtiCommon::WithoutStamp;

namespace consumptionChange {
namespace {

QString newId() {
    return modCommon::MakeUniqueName(program().device.CurrentDeviceId);
}

// The steps get a fresh outcome whenever they run.
template <typename Steps>
Outcome store(PlantChanges::Kind kind, const QString &machine, const QString &since, const Steps &steps) {
    Outcome outcome;
    QString reason;
    const bool isStored = runInTransaction(
        [&] {
            outcome = {};
            Tstu::HoldTimeLine(machine);
            return steps(outcome);
        },
        &reason);
    outcome.isStored = isStored;
    if (outcome.reason.isEmpty())
        outcome.reason = reason;
    if (isStored)
        VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s,
                               QStringList{u"[SR]"_s, QString::number(int(kind)), machine, since}.join(u'|'),
                               {});
    return outcome;
}

template <typename Record>
bool isAsRead(const Record &read, Outcome &outcome) {
    outcome.isChangedElsewhere = !record::holdAsRead(read);
    return !outcome.isChangedElsewhere;
}

template <typename Record>
bool update(const Record &former, Record now, Outcome &outcome) {
    now.Id_Mod = program().person.Id;
    now.Modified = VarnekUtiCommon::GetNowStamp();
    return record::sendUpdate<Record>(former.Id, record::changedAssignments(former, now), &outcome.reason);
}

// Who deletes what is gone already has what they want.
template <typename Record>
Outcome removeRecord(const Record &record, PlantChanges::Kind kind, const QString &since) {
    return store(kind, WithoutStamp(record.MachDate), since, [&](Outcome &outcome) {
        const bool isThere = edb().ExistsRecordById(QLatin1StringView(Record::table), record.Id);
        requireAnswer();
        return !isThere ||
               (isAsRead(record, outcome) && record::sendRemoval<Record>(record.Id, &outcome.reason));
    });
}

// --- Issues and their neighbours of the same type of consumption

constexpr auto noIssue = "0"_L1;

QString sameType(const tstc &issue) {
    return u" AND Id_CoTy="_s + sqlText(issue.Id_CoTy);
}

// The open ones of the last days each end where the next one began.
bool closeOpen(const tstc &added, Outcome &outcome) {
    constexpr int week = 7 * 24 * 3600;
    const QString machine = WithoutStamp(added.MachDate), start = StampOf(added.MachDate);
    const QString oldest = VarnekUtiCommon::StampAfter(start, 1 - week);
    const QList<tstc> issues =
        record::load<tstc>({.table = u"TsTc"_s,
                            .where = machineRange(machine, oldest, VarnekUtiCommon::StampAfter(start, 1)) +
                                     sameType(added),
                            .orderBy = u"MachDate DESC,Id DESC"_s});
    requireAnswer();
    QString end = start;
    for (const tstc &issue : issues) {
        const QString begin = StampOf(issue.MachDate);
        if (issue.EndTime.isEmpty()) {
            tstc closed = issue;
            closed.EndTime = end;
            closed.Secs = SecondsBetween(begin, end);
            if (!update(issue, closed, outcome))
                return false;
        }
        end = begin;
    }
    return true;
}

// Where there was no issue is one now.
bool removeCovered(const tstc &added, Outcome &outcome) {
    const QString start = StampOf(added.MachDate), end = std::max(start, added.EndTime);
    const QList<tstc> covered = record::load<tstc>(
        {.table = u"TsTc"_s,
         .where = machineRange(WithoutStamp(added.MachDate), start, VarnekUtiCommon::StampAfter(end, 1)) +
                  sameType(added) +
                  u" AND Id_ComI=%1 AND EndTime<>'' AND EndTime<=%2"_s.arg(sqlText(QString(noIssue)),
                                                                           sqlText(end))});
    requireAnswer();
    return std::ranges::all_of(
        covered, [&](const tstc &issue) { return record::sendRemoval<tstc>(issue.Id, &outcome.reason); });
}

std::optional<tstc> neighbour(const QString &where, const QString &order) {
    const QList<tstc> found =
        record::load<tstc>({.table = u"TsTc"_s, .where = where, .orderBy = order, .limit = 1});
    requireAnswer();
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

// False: the neighbour stays.
bool mayAdjust(const tstc &issue, bool isPossible, Outcome &outcome) {
    const bool isOwn = issue.Id_ComI == noIssue || modMain::UserCanEdit(issue.Id_Author);
    outcome.hasForeignNeighbour |= isPossible && !isOwn;
    outcome.hasUnmatched |= !isPossible || !isOwn;
    return isPossible && isOwn;
}

// The new issue ends where the next one begins, or the next one begins where the new one ends.
bool meetNext(tstc &issue, const std::optional<tstc> &next, Outcome &outcome) {
    if (!next) {
        issue.EndTime.clear();
        return true;
    }
    const QString start = StampOf(issue.MachDate);
    const QString nextStart = StampOf(next->MachDate);
    if (issue.EndTime.isEmpty()) {
        if (nextStart > start)
            issue.EndTime = nextStart;
        else
            outcome.hasUnmatched = true;
        return true;
    }
    const bool leavesTime = next->EndTime.isEmpty() || next->EndTime > issue.EndTime;
    if (issue.EndTime == nextStart || !mayAdjust(*next, leavesTime, outcome))
        return true;
    tstc moved = *next;
    moved.MachDate = WithoutStamp(next->MachDate) + issue.EndTime;
    if (!next->EndTime.isEmpty())
        moved.Secs = SecondsBetween(issue.EndTime, next->EndTime);
    return update(*next, moved, outcome);
}

// A new one that has ended before the next one begins. Until then there was no issue.
std::optional<tstc> restBehind(const tstc &issue, const std::optional<tstc> &next) {
    const QString until = next ? StampOf(next->MachDate) : QString();
    if (issue.EndTime.isEmpty() || issue.Id_ComI == noIssue || (next && until <= issue.EndTime))
        return {};
    tstc rest = issue;
    rest.MachDate = WithoutStamp(issue.MachDate) + issue.EndTime;
    rest.Id_ComI = noIssue;
    rest.EndTime = until;
    return rest;
}

// One that has been open for longer than a week ends as well, whoever began it.
bool meetFormer(const QString &start, const std::optional<tstc> &former, Outcome &outcome) {
    if (!former || former->EndTime == start ||
        (!former->EndTime.isEmpty() && !mayAdjust(*former, StampOf(former->MachDate) < start, outcome)))
        return true;
    tstc ended = *former;
    ended.EndTime = start;
    ended.Secs = SecondsBetween(StampOf(former->MachDate), start);
    return update(*former, ended, outcome);
}

bool create(tstc issue, Outcome &outcome) {
    issue.Id = newId();
    issue.Created = VarnekUtiCommon::GetNowStamp();
    issue.Secs = issue.EndTime.isEmpty() ? 0 : SecondsBetween(StampOf(issue.MachDate), issue.EndTime);
    return record::sendNew(issue, &outcome.reason);
}

} // namespace

// --- Entries

Outcome insert(const Consumption &entry, const QString &since) {
    return store(PlantChanges::Consumption, WithoutStamp(entry.MachDate), since, [&](Outcome &outcome) {
        Consumption added = entry;
        added.Id = newId();
        added.Id_Author = program().person.Id;
        added.Created = VarnekUtiCommon::GetNowStamp();
        return Tstu::HoldToRecord(WithoutStamp(added.MachDate), &outcome.reason) &&
               record::sendNew(added, &outcome.reason);
    });
}

Outcome change(const Consumption &former, const Consumption &now, const QString &since) {
    return store(PlantChanges::Consumption, WithoutStamp(former.MachDate), since,
                 [&](Outcome &outcome) { return isAsRead(former, outcome) && update(former, now, outcome); });
}

Outcome remove(const Consumption &entry, const QString &since) {
    return removeRecord(entry, PlantChanges::Consumption, since);
}

// --- Issues

Outcome insert(tstc issue) {
    const QString machine = WithoutStamp(issue.MachDate);
    const QString start = StampOf(issue.MachDate);
    issue.Id_Author = program().person.Id;
    return store(PlantChanges::ConsumptionIssues, machine, start, [&](Outcome &outcome) {
        tstc added = issue;
        if (!Tstu::HoldToRecord(machine, &outcome.reason) || !closeOpen(added, outcome) ||
            !removeCovered(added, outcome))
            return false;
        const auto next = neighbour(machineRange(machine, start) + sameType(added), u"MachDate,Id"_s);
        const auto former =
            neighbour(machineUntil(machine, start) + sameType(added), u"MachDate DESC,Id DESC"_s);
        const auto rest = restBehind(added, next);
        return (rest || meetNext(added, next, outcome)) && meetFormer(start, former, outcome) &&
               create(added, outcome) && (!rest || create(*rest, outcome));
    });
}

Outcome change(const tstc &former, tstc now) {
    const QString start = StampOf(now.MachDate);
    const QString end = now.EndTime.isEmpty() ? VarnekUtiCommon::GetNowStamp() : now.EndTime;
    if (now.EndTime != former.EndTime)
        now.Secs = SecondsBetween(start, end);
    else if (now.MachDate != former.MachDate)
        now.Secs = now.EndTime.isEmpty() ? 0 : SecondsBetween(start, end);
    return store(PlantChanges::ConsumptionIssues, WithoutStamp(now.MachDate),
                 std::min(start, StampOf(former.MachDate)),
                 [&](Outcome &outcome) { return isAsRead(former, outcome) && update(former, now, outcome); });
}

Outcome remove(const tstc &issue, const QString &since) {
    return removeRecord(issue, PlantChanges::ConsumptionIssues, since);
}

Outcome divide(const tstc &issue, const QString &at) {
    const QString machine = WithoutStamp(issue.MachDate);
    const QString start = StampOf(issue.MachDate);
    return store(PlantChanges::ConsumptionIssues, machine, start, [&](Outcome &outcome) {
        tstc first = issue;
        first.EndTime = at;
        first.Secs = SecondsBetween(start, at);
        return isAsRead(issue, outcome) && update(issue, first, outcome) &&
               create({.MachDate = machine + at,
                       .Id_CoTy = issue.Id_CoTy,
                       .Id_ComI = unjustified,
                       .EndTime = issue.EndTime,
                       .Id_Author = issue.Id_Author},
                      outcome);
    });
}

} // namespace consumptionChange

/*
 * Stores changes of consumption entries and consumption issues, each in one transaction that holds
 * the machine's time line, and tells the stations afterwards. A record the user had read is first
 * checked against the present one. Issues of one type at a machine should follow each other
 * without gaps, with "No issue" between real ones, so inserting, moving or removing one goes
 * through Sequence: it loads the neighbours, lays them anew in memory and then writes only the
 * differences.
 */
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
#include "data/stationNotices.h"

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
            // Held before the steps read anything, because they work out the new state from what
            // they read and write it back later.
            Tstu::HoldTimeLine(machine);
            return steps(outcome);
        },
        &reason);
    // Set only now, since the steps replace the whole outcome when they start. A reason given by
    // the steps goes before the one of the transaction.
    outcome.isStored = isStored;
    if (outcome.reason.isEmpty())
        outcome.reason = reason;
    if (isStored)
        stationNotices::recordsChanged(kind, machine, since);
    return outcome;
}

// An empty result makes each caller return false, so the steps end before anything is written;
// isChangedElsewhere tells why.
template <typename Record>
std::optional<Record> heldAsRead(const Record &read, Outcome &outcome) {
    const std::optional<Record> present = record::holdAsRead(read);
    outcome.isChangedElsewhere = !present;
    return present;
}

// Who changed it and when are set before the comparison, so they are among the assignments sent.
// Fields that are the same in both are not sent.
template <typename Record>
bool update(const Record &former, Record now, Outcome &outcome) {
    now.Id_Mod = program().person.Id;
    now.Modified = VarnekUtiCommon::GetNowStamp();
    return record::sendUpdate<Record>(former.Id, record::changedAssignments(former, now), &outcome.reason);
}

// Who deletes what is gone already has what they want.
template <typename Record, typename Steps>
Outcome removeRecord(const Record &record, PlantChanges::Kind kind, const QString &since,
                     const Steps &steps) {
    return store(kind, WithoutStamp(record.MachDate), since, [&](Outcome &outcome) {
        const bool isThere = edb().ExistsRecordById(QLatin1StringView(Record::table), record.Id);
        // Without this, a question that got no answer could pass for a record that is gone, and
        // the removal would be reported as done.
        requireAnswer();
        return !isThere || (heldAsRead(record, outcome) && steps(outcome));
    });
}

// --- How issues follow each other

constexpr auto noIssue = "0"_L1;

QString startOf(const tstc &issue) {
    return StampOf(issue.MachDate);
}
// An open one goes on.
QString endOf(const tstc &issue) {
    // Fourteen nines sort behind every real stamp, so an open issue compares as ending last. The
    // value serves comparisons only and is not stored.
    return issue.EndTime.isEmpty() ? QString(14, u'9') : issue.EndTime;
}

int secondsOf(const tstc &issue) {
    return issue.EndTime.isEmpty() ? 0 : SecondsBetween(startOf(issue), issue.EndTime);
}

bool create(tstc issue, Outcome &outcome) {
    issue.Id = newId();
    issue.Created = VarnekUtiCommon::GetNowStamp();
    issue.Secs = secondsOf(issue);
    // The rest of a split issue and the second half of a divided one bring their author along;
    // only a new issue gets the present person.
    if (issue.Id_Author.isEmpty())
        issue.Id_Author = program().person.Id;
    return record::sendNew(issue, &outcome.reason);
}

// The issues of one type at a machine, as far as a change may concern them: from the one before it on. They
// are laid anew here, and then stored.
class Sequence {
public:
    Sequence(const tstc &issue, const QString &since);
    // With the "No issue" that has told its end. What goes on behind it held then, too.
    void takeOut(const tstc &issue);
    // The others make room. An open one goes on until the next one begins.
    void add(tstc issue, Outcome &outcome);
    // Where none holds, though one has ended before, there was no issue.
    void fill(const QString &moment, bool wentOn = false);
    bool store(Outcome &outcome) const;

private:
    // An issue's time before the added one, and behind it.
    static QList<tstc> leftBeside(const tstc &added, const tstc &issue, Outcome &outcome);

    // As the database has them. Left untouched after loading, because store compares m_issues with
    // them to find what to remove, create or update.
    QList<tstc> m_stored;
    QList<tstc> m_issues; // by their start
};

// Loading starts at the last issue before since, because a change may have to lengthen, cut or end
// that one, and it has no upper limit.
Sequence::Sequence(const tstc &issue, const QString &since) {
    const QString machine = WithoutStamp(issue.MachDate);
    const QString sameType = u" AND Id_CoTy="_s + sqlText(issue.Id_CoTy);
    const QList<tstc> before = record::load<tstc>({.table = u"TsTc"_s,
                                                   .where = machineRange(machine, {}, since) + sameType,
                                                   .orderBy = u"MachDate DESC,Id DESC"_s,
                                                   .limit = 1});
    requireAnswer();
    const QString from = before.isEmpty() ? since : startOf(before.first());
    m_stored =
        record::load<tstc>({.table = u"TsTc"_s, .where = tstc::reachesInto(machine, from, {}) + sameType});
    requireAnswer();
    m_issues = m_stored;
    // An issue stored as open ends in fact where the next begins: one open from 08:00 with another
    // from 10:00 gets 10:00 as its end. Only the working copy is changed, so store sees the
    // difference and writes it.
    for (qsizetype next = 1; next < m_issues.size(); ++next) {
        if (tstc &former = m_issues[next - 1]; former.EndTime.isEmpty())
            former.EndTime = startOf(m_issues[next]);
    }
}

// Neighbours are found by touching times. With A until 09:00, the issue taken out until 10:00 and
// A again from 10:00, the first A takes over the end of the second, which goes. Otherwise a "No
// issue" behind goes only if a real issue is taken out, as it merely told the end of that one. The
// freed time itself is left for fill.
void Sequence::takeOut(const tstc &issue) {
    m_issues.removeIf([&](const tstc &one) { return one.Id == issue.Id; });
    const auto before = std::ranges::find(m_issues, startOf(issue), &tstc::EndTime);
    const auto behind = std::ranges::find(m_issues, issue.EndTime, startOf);
    if (behind == m_issues.end())
        return;
    if (before != m_issues.end() && before->Id_ComI == behind->Id_ComI)
        before->EndTime = behind->EndTime;
    else if (behind->Id_ComI != noIssue || issue.Id_ComI == noIssue)
        return;
    m_issues.erase(behind);
}

void Sequence::add(tstc issue, Outcome &outcome) {
    const QString start = startOf(issue);
    if (issue.EndTime.isEmpty()) {
        // A "No issue" does not stop an open issue; only the next real one does.
        const auto next = std::ranges::find_if(
            m_issues, [&](const tstc &one) { return one.Id_ComI != noIssue && startOf(one) > start; });
        if (next != m_issues.end())
            issue.EndTime = startOf(*next);
    }
    // The list is built anew, as each issue may come back whole, cut, in two pieces or not at all.
    for (const tstc &other : std::exchange(m_issues, {}))
        m_issues += leftBeside(issue, other, outcome);
    m_issues += issue;
    std::ranges::stable_sort(m_issues, {}, &tstc::MachDate);
    const bool tellsEnd = issue.Id_ComI == noIssue; // of the one before
    // Looks at the second before the start. If A ended at 09:00 and the new issue runs from 10:00
    // to 11:00, "No issue" is put from 09:00 to 10:00 here and from 11:00 on below. If the added
    // one is itself "No issue", A is lengthened to 10:00 instead.
    fill(VarnekUtiCommon::StampAfter(start, -1), tellsEnd);
    if (!issue.EndTime.isEmpty())
        fill(issue.EndTime);
}

QList<tstc> Sequence::leftBeside(const tstc &added, const tstc &issue, Outcome &outcome) {
    const QString begin = startOf(issue), start = startOf(added), end = endOf(added);
    // Issues that only touch do not overlap and stay as they are.
    if (begin >= end || endOf(issue) <= start)
        return {issue};
    const bool isReal = issue.Id_ComI != noIssue;
    const bool isOpen = issue.EndTime.isEmpty();
    // Of two that go on from the same moment the former one stays to be seen, though it took no time.
    const bool endedAtOnce = isReal && isOpen && added.EndTime.isEmpty() && begin == start;
    const bool hasTimeBefore = begin < start || endedAtOnce;
    const bool hasTimeBehind = endOf(issue) > end;
    // Anybody may cut a "No issue" or end an open issue that began earlier. Cutting a closed one
    // needs the right to edit its author's records, and a real issue that would vanish completely
    // is never cut.
    const bool mayAnybodyEnd = !isReal || (hasTimeBefore && isOpen);
    const bool keepsSome = hasTimeBefore || hasTimeBehind;
    if (!mayAnybodyEnd && !(keepsSome && modMain::UserCanEdit(issue.Id_Author))) {
        // The overlap then stays in the data and the caller is told. With 10:00-11:00 added, a
        // foreign 09:00-10:30 also counts as a foreign neighbour, while 10:15-10:45 is just
        // unmatched, as nothing of it would be left.
        outcome.hasUnmatched = true;
        outcome.hasForeignNeighbour |= keepsSome;
        return {issue};
    }
    QList<tstc> left;
    if (hasTimeBefore) {
        left << issue;
        left.last().EndTime = start;
    }
    // The time behind is not lost when both are "No issue": the fill after the added one lengthens
    // that one up to the next issue.
    if (hasTimeBehind && (isReal || added.Id_ComI != noIssue)) { // two of "No issue" are one
        tstc rest = issue;
        // The piece before keeps the record, so the rest needs an empty Id to be created as a new
        // one. With 09:00-10:00 added to 08:00-12:00, the old record becomes 08:00-09:00 and a new
        // one 10:00-12:00. Without a piece before, the record itself moves to the later start.
        if (hasTimeBefore)
            rest.Id = rest.Link = rest.Notified = QString();
        rest.MachDate = WithoutStamp(issue.MachDate) + end;
        left << rest;
    }
    return left;
}

// Does nothing if an issue holds at the moment or none began by then. Otherwise the one that ended
// last decides: a "No issue" is lengthened to the next start, and so is a real one if it went on
// and the user may edit it; else a "No issue" is inserted from its end. Without a next issue the
// time stays open.
void Sequence::fill(const QString &moment, bool wentOn) {
    qsizetype last = -1, next = 0;
    for (; next < m_issues.size() && startOf(m_issues[next]) <= moment; ++next) {
        if (endOf(m_issues[next]) > moment)
            return;
        if (last < 0 || m_issues[next].EndTime >= m_issues[last].EndTime)
            last = next;
    }
    if (last < 0)
        return;
    const QString until = next < m_issues.size() ? startOf(m_issues[next]) : QString();
    tstc &former = m_issues[last];
    if (former.Id_ComI == noIssue || (wentOn && modMain::UserCanEdit(former.Id_Author)))
        former.EndTime = until;
    else
        m_issues.insert(next, {.MachDate = WithoutStamp(former.MachDate) + former.EndTime,
                               .Id_CoTy = former.Id_CoTy,
                               .Id_ComI = noIssue,
                               .EndTime = until});
}

// Removals go first, then new and changed issues. The first failure ends the work with false, so
// the transaction does not count as stored.
bool Sequence::store(Outcome &outcome) const {
    const auto stays = [&](const tstc &former) {
        return std::ranges::find(m_issues, former.Id, &tstc::Id) != m_issues.end() ||
               record::sendRemoval<tstc>(former.Id, &outcome.reason);
    };
    return std::ranges::all_of(m_stored, stays) && std::ranges::all_of(m_issues, [&](tstc issue) {
               const auto former = std::ranges::find(m_stored, issue.Id, &tstc::Id);
               if (former == m_stored.end())
                   return create(issue, outcome);
               // The length is worked out anew before comparing, since the end may have been
               // moved. Issues that look the same to people are not sent.
               issue.Secs = secondsOf(issue);
               return record::isSameToPeople(*former, issue) || update(*former, issue, outcome);
           });
}

} // namespace

// --- Entries

Outcome insert(const Consumption &entry, const QString &since) {
    return store(PlantChanges::Consumption, WithoutStamp(entry.MachDate), since, [&](Outcome &outcome) {
        // The copy is made inside the steps, so each run starts from the entry as given and takes
        // a new Id.
        Consumption added = entry;
        added.Id = newId();
        added.Id_Author = program().person.Id;
        added.Created = VarnekUtiCommon::GetNowStamp();
        return Tstu::HoldToRecord(WithoutStamp(added.MachDate), &outcome.reason) &&
               record::sendNew(added, &outcome.reason);
    });
}

Outcome change(const Consumption &former, const Consumption &now, const QString &since) {
    return store(PlantChanges::Consumption, WithoutStamp(former.MachDate), since, [&](Outcome &outcome) {
        return heldAsRead(former, outcome) && update(former, now, outcome);
    });
}

Outcome remove(const Consumption &entry, const QString &since) {
    return removeRecord(entry, PlantChanges::Consumption, since, [&](Outcome &outcome) {
        return record::sendRemoval<Consumption>(entry.Id, &outcome.reason);
    });
}

// --- Issues

Outcome insert(const tstc &issue) {
    const QString machine = WithoutStamp(issue.MachDate);
    const QString start = startOf(issue);
    return store(PlantChanges::ConsumptionIssues, machine, start, [&](Outcome &outcome) {
        if (!Tstu::HoldToRecord(machine, &outcome.reason))
            return false;
        Sequence sequence(issue, start);
        sequence.add(issue, outcome);
        return sequence.store(outcome);
    });
}

Outcome change(const tstc &former, const tstc &now) {
    // The earlier of both starts, so that the sequence covers the old place as well as the new
    // one.
    const QString since = std::min(startOf(now), startOf(former));
    const bool isMoved = now.MachDate != former.MachDate || now.EndTime != former.EndTime;
    return store(PlantChanges::ConsumptionIssues, WithoutStamp(now.MachDate), since, [&](Outcome &outcome) {
        const auto present = heldAsRead(former, outcome);
        // With the same times the neighbours are not concerned, and a plain update is enough.
        if (!present || !isMoved)
            return present && update(former, now, outcome);
        tstc moved = now;
        record::keepChangesOfOthers(moved, former, *present);
        Sequence sequence(former, since);
        // Taken out before it is added, or it would be cut by its own former time. The moved issue
        // keeps its Id, so store updates the record rather than replacing it.
        sequence.takeOut(former);
        sequence.add(moved, outcome);
        sequence.fill(startOf(former)); // it may have moved away
        return sequence.store(outcome);
    });
}

Outcome remove(const tstc &issue, const QString &since) {
    return removeRecord(issue, PlantChanges::ConsumptionIssues, since, [&](Outcome &outcome) {
        Sequence sequence(issue, startOf(issue));
        sequence.takeOut(issue);
        // The time of a removed real issue becomes "No issue" if another had ended before it. A
        // removed "No issue" is not filled, or it would come straight back.
        if (issue.Id_ComI != noIssue)
            sequence.fill(startOf(issue));
        return sequence.store(outcome);
    });
}

// Needs no Sequence, as both halves together cover the same time as before. The moment is not
// checked here, so it has to lie inside the issue. The second half starts as unjustified, keeps
// the former end, which may be open, and stays with the same author.
Outcome divide(const tstc &issue, const QString &at) {
    const QString machine = WithoutStamp(issue.MachDate);
    return store(PlantChanges::ConsumptionIssues, machine, startOf(issue), [&](Outcome &outcome) {
        tstc first = issue;
        first.EndTime = at;
        first.Secs = secondsOf(first);
        return heldAsRead(issue, outcome) && update(issue, first, outcome) &&
               create({.MachDate = machine + at,
                       .Id_CoTy = issue.Id_CoTy,
                       .Id_ComI = unjustified,
                       .EndTime = issue.EndTime,
                       .Id_Author = issue.Id_Author},
                      outcome);
    });
}

} // namespace consumptionChange

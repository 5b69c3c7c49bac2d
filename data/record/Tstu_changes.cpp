/*
 * Writes the periods of a machine's time line and decides who may change them. Inserting first
 * closes the periods still open before the new one, then writes it and, where it interrupted the
 * present state, lets that state go on behind it. Inserting, deleting and dividing run in a
 * transaction and first lock the machine's row, so that two changes to one time line wait for each
 * other; inserts meant only for the local device skip the lock. Signals and advice go out after
 * the transaction. The checks at the end only judge an edit and write nothing.
 */
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/machine/Tius.h"
#include "data/people/Pers.h"
#include "data/record/Regi.h"
#include "data/record/Tstu.h"
#include "data/record/maxTime.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::GetNowStamp;
using VarnekUtiCommon::SecondsBetween;

// Stays empty until some other part sets it; adviseOn() does nothing until then.
std::function<void(const QString &id, const Tstu::ShownAdvice &shown)> Tstu::advise;

namespace {

// Open periods that began earlier than this many days before the new start are left open.
constexpr int daysToClose = 7;

// Writes periods of one insert, all with its stamp and to the same destination.
class Writer {
public:
    Writer(const QString &stamp, const Tstu::InsertOptions &options)
        : m_stamp(stamp), m_options(options),
          m_destination(options.onlyLocal ? program().device.CurrentDeviceId : u"1"_s) {}

    QString insert(const Tstu::Place &place) {
        const QString id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        ChangeRecord change = ChangeRecord::insert(m_options.dbTable);
        // The values carry no column names, so their order is fixed and must not be changed here
        // alone.
        change.key(id)
            .key(place.machine + place.start)
            .key(place.timeUsage)
            .value(place.end)
            .value(place.end.isEmpty() ? 0 : SecondsBetween(place.start, place.end))
            .key(place.author)
            .value(m_stamp);
        return send(u"Ins "_s + m_options.dbTable + id, change, id) ? id : QString();
    }

    // The period ends with the next one at the latest; what is over its maximum time becomes a period of its
    // own. Tells what held in the end, nothing when a step was refused.
    std::optional<Tstu::Place> close(const Tstu &open, const QString &following) {
        const QString machine = open.Id_Process();
        // An open period from 08:00 with a maximum of 20 minutes and a successor at 09:00 is
        // closed at 08:20. The excess from 08:20 to 09:00 is inserted with the next time usage,
        // and that excess is what the caller gets back.
        const modMain::LimitedPeriod period =
            modMain::GetMachineMaxTimeAndNext(machine, open.Id_TU, open.StartTime(), following);
        const ChangeRecord change = ChangeRecord::update(m_options.dbTable)
                                        .set(u"EndTime"_s, period.end)
                                        .set(u"Secs"_s, period.secs)
                                        .setKey(u"Id_Mod"_s, program().person.Id)
                                        .set(u"Modified"_s, m_stamp)
                                        .where(u"Id"_s, open.Id);
        if (!send(u"Ins Close TSTU "_s + open.Id, change, open.Id))
            return std::nullopt;
        if (!period.isCut())
            return Tstu::Place{machine, open.StartTime(), period.end, open.Id_TU, open.Id_Author};
        const Tstu::Place excess{
            machine, period.end, following,
            modMain::GetTimeUsageAfterMax(machine, open.StartTime(), open.Id_TU, period.cut), u"CENTRAL"_s};
        return insert(excess).isEmpty() ? std::nullopt : std::optional(excess);
    }

    const QString &error() const { return m_error; }
    const QStringList &written() const { return m_written; }

private:
    bool send(const QString &subject, const ChangeRecord &change, const QString &id) {
        // Each call overwrites the last error, so error() tells about the latest message only. Ids
        // are listed only after their message went through, as they are the ones advised on later.
        m_error = change.error();
        if (!m_error.isEmpty() ||
            !VarnekCom::SendMessage(m_stamp, m_destination, subject, change.text(), &m_error))
            return false;
        m_written << id;
        return true;
    }

    QString m_stamp;
    Tstu::InsertOptions m_options;
    QString m_destination;
    QString m_error;
    QStringList m_written;
};

struct OpenPeriod {
    Tstu period;
    QString following; // start of the next one
    bool isLatest = false;
};

// Those of the week up to the start, the latest first. They are all read before the first one is changed.
QList<OpenPeriod> openPeriods(const QString &dbTable, const QString &machine, const QString &start) {
    QList<OpenPeriod> found;
    // Going backwards, each period must end where the one read before it starts. With a new start
    // at 12:00 and open periods from 10:00 and 08:00, the first gets 12:00 as its limit and the
    // second 10:00.
    QString following = start;
    bool isLatest = true;
    const QString oldest = VarnekUtiCommon::StampAfter(start, -daysToClose * 24 * 3600);
    // Only the fields that closing needs are loaded; whoever uses another field of these records
    // has to add it here.
    for (const Tstu &period : record::load<Tstu>({.table = dbTable,
                              .fields = u"Id,MachDate,Id_TU,EndTime,Id_Author"_s,
                              .where = machineUntil(machine, start) + u" AND MachDate>"_s +
                                                  sqlText(machine + oldest) + Tstu::HoldsTime(),
                              .orderBy = u"MachDate DESC,Id DESC"_s})) {
        if (period.EndTime.isEmpty())
            found.append({period, following, isLatest});
        following = period.StartTime();
        // Cleared after the first record, open or not, so only the period directly before the new
        // one can count as the latest.
        isLatest = false;
    }
    requireAnswer();
    return found;
}

// A period that is over already was inserted into the machine's present state: that one goes on behind it.
// Planned states may leave gaps.
bool leavesStateOpen(const Tstu::Place &place, const QString &now, const QString &dbTable) {
    // An open place has an empty end, which sorts before any start, so this comparison rejects it
    // as well.
    if (dbTable != QLatin1String(Tstu::Recorded) || place.end <= place.start || place.end > now)
        return false;
    // The search begins one second after the start, so records at the start itself don't count as
    // a later period.
    return Tstu::NextStart(place.machine, VarnekUtiCommon::StampAfter(place.start, 1)).isEmpty();
}

void tellOthers(const Tstu::Place &place, const Tstu::InsertOptions &options, const QStringList &ids,
                const Tstu::ShownAdvice &shown) {
    if (options.dbTable == QLatin1String(Tstu::Recorded))
        emit plantChanges().changed(PlantChanges::TimeUsage, place.machine, place.start);
    for (const QString &id : ids)
        Tstu::adviseOn(id, shown);
}

} // namespace

void Tstu::adviseOn(const QString &id, const ShownAdvice &shown) {
    // Whoever is called gets a list in any case. Callers that pass their own share it between
    // several ids.
    if (advise)
        advise(id, shown ? shown : std::make_shared<QList<quint8>>());
}

// Two at a time would each put the neighbours where the other's period no longer is.
static bool holdMachine(const QString &machine) {
    // The row lock lasts until the surrounding transaction ends, so this has to be called inside
    // one. No row means that the machine doesn't exist, and then nothing is locked.
    return answerTo(u"SELECT Id FROM z9mach WHERE Id=? FOR UPDATE"_s, {machine})->rowCount() > 0;
}

void Tstu::HoldTimeLine(const QString &machine) {
    holdMachine(machine);
}

// Unlike HoldTimeLine(), this reports an unknown machine, so that the caller can stop before
// recording for it.
bool Tstu::HoldToRecord(const QString &machine, QString *error) {
    const bool isThere = holdMachine(machine);
    if (!isThere && error)
        *error = VarnekLan::GetMessageText(u"NOTMACHINE"_s, machine);
    return isThere;
}

bool Tstu::HoldUnchanged() const {
    // The time line is held before the record is compared, so that no other holder of it can
    // change the record in between.
    HoldTimeLine(Id_Process());
    return record::holdAsRead(*this).has_value();
}

QString Tstu::Insert(const QString &stamp, const Place &place, const InsertOptions &options,
                     const ShownAdvice &shown, QString *error) {
    std::optional<Writer> writer;
    QString id;
    QString reason;
    bool closed = false;
    const bool done = runInTransaction(
        [&] {
            writer.emplace(stamp, options);
            // The lock must come before openPeriods() reads, or another insert could add a period
            // between reading and closing.
            if (!options.onlyLocal)
                HoldTimeLine(place.machine);
            std::optional<Tstu::Place> present; // the state that the new one interrupts
            if (options.closeOpen) {
                for (const OpenPeriod &open : openPeriods(options.dbTable, place.machine, place.start)) {
                    const auto last = writer->close(open.period, open.following);
                    if (!last)
                        return false;
                    // Inserting 09:00 to 09:30 at 10:00 into a state open since 08:00 closes that
                    // state at 09:00 and opens it again from 09:30. If closing cut it at its
                    // maximum time, the excess is what goes on.
                    if (open.isLatest && leavesStateOpen(place, stamp, options.dbTable))
                        present = last;
                }
            }
            closed = true;
            id = writer->insert(place);
            // The interrupted state is inserted last, open and with its own time usage and author.
            // If that fails, the whole insert counts as failed.
            return !id.isEmpty() &&
                   (!present ||
                    !writer->insert({place.machine, place.end, {}, present->timeUsage, present->author})
                         .isEmpty());
        },
        &reason);
    if (done) {
        // Everything is captured by value, since this may run after the arguments are gone. The
        // ids include the closed periods and the one that goes on, not just the new one.
        VarnekCom::AfterTransaction([=, ids = writer->written()] { tellOthers(place, options, ids, shown); });
        return id;
    }
    // A reason from the transaction itself goes first; the writer's error is used only if there is
    // none and the writer was created.
    if (error)
        *error = reason.isEmpty() && writer ? writer->error() : reason;
    // The number shows how far it got: 1 means that the open periods were closed already, 2 that
    // it failed before that.
    if (options.showMessage)
        record::tellRefused(VarnekLan::TranslateText(u"ImputTIUS"_s).toLower() +
                            (closed ? u" 1"_s : u" 2"_s));
    return {};
}

bool Tstu::Modify(ChangeRecord assignments, const QString &id, QString *error) {
    // Set after the caller's assignments, so that each change made this way carries its person and
    // time.
    assignments.setKey(u"Id_Mod"_s, program().person.Id).set(u"Modified"_s, GetNowStamp());
    return record::sendUpdate<Tstu>(id, assignments, error);
}

bool Tstu::Delete(const QString &dbTable, QString *error) const {
    return runInTransaction(
        [&] {
            HoldTimeLine(Id_Process());
            // The linked entries go first; if that fails, the period itself isn't deleted.
            return Regi::DeleteByLink(dbTable + Id) &&
                   VarnekCom::SendChange(u"Del "_s + dbTable + u' ' + Id,
                                         ChangeRecord::remove(dbTable).where(u"Id"_s, Id), error);
        },
        error);
}

bool Tstu::DivideByTwo(const QString &id, const QString &machine, const QList<Piece> &pieces,
                       const QString &person, ChangeRecord extra, const ShownAdvice &shown, QString *error) {
    // The first piece stays in the existing record, of which only the end and duration change, so
    // it must begin where that record begins. The others are inserted as unjustified. The list
    // needs at least one piece.
    const Piece first = pieces.value(0);
    extra.set(u"EndTime"_s, first.end)
        .set(u"Secs"_s, SecondsBetween(first.start, first.end))
        .setKey(u"Id_Mod"_s, person)
        .set(u"Modified"_s, GetNowStamp());
    return runInTransaction(
        [&] {
            HoldTimeLine(machine);
            return record::sendUpdate<Tstu>(id, extra, error) &&
                   std::all_of(pieces.begin() + 1, pieces.end(), [&](const Piece &piece) {
                       return !Insert(GetNowStamp(), {machine, piece.start, piece.end, unjustified, person},
                                      {.closeOpen = false, .showMessage = false}, shown, error)
                                   .isEmpty();
                   });
        },
        error);
}

// --- Who may change a period

bool Tstu::IsLocked(const QString &start, int lockMinutes) {
    // A limit of 0 means no lock. With 60 minutes, a period is locked from exactly 3600 seconds
    // after its start.
    return lockMinutes != 0 && SecondsBetween(start, GetNowStamp()) >= 60 * qint64(lockMinutes);
}

// What nobody but its author may do to it.
static bool isReserved(const Tstu &before, const Tstu::Edit &edit, const QString &shortStop,
                       const QString &person) {
    const QString oldEnd =
        before.EndTime.isEmpty() ? QString() : VarnekUtiCommon::StampToTimeText(before.EndTime);
    // The edit carries times as text, so the stored stamps are converted before comparing; an open
    // end counts as empty text.
    if (edit.deletes || edit.newEnd != oldEnd ||
        edit.newStart != VarnekUtiCommon::StampToTimeText(before.StartTime()))
        return true;
    const bool becomesProduction = Tius::GetType(edit.newTimeUsage) == Tius::Production;
    // For a short stop only the change to production is reserved; who modified it last doesn't
    // matter.
    if (before.Id_TU == shortStop)
        return becomesProduction;
    if (becomesProduction && Tius::GetType(before.Id_TU) != Tius::Production)
        return true;
    static const QStringList unspecific{u"DEP"_s, unjustified, u"IDL"_s, u"UNS"_s};
    const QString &modifier = before.Id_Mod;
    // A time usage that another person has set is kept from others, unless it is one of the
    // unspecific ones, which still wait for a better answer.
    return !modifier.isEmpty() && modifier != u"CENTRAL" && modifier != person &&
           !unspecific.contains(before.Id_TU);
}

// The period before it has used up its maximum time: this one can't go on with the same time usage.
static bool prolongsExhausted(const Tstu &before, const QString &newTimeUsage) {
    Tstu previous;
    if (!previous.DateTimeBefore(before.Id_Process(), before.StartTime()) || newTimeUsage != previous.Id_TU)
        return false;
    QString next;
    const int most = Mach::GetMaxTimeAndNext(previous.Id_Process(), previous.Id_TU, next);
    // A maximum of 0 means no limit. With 30 minutes, a previous period of 1800 seconds or more
    // has used it up.
    return most != 0 && previous.Secs >= 60 * most;
}

// True means that the edit is barred. A supervisor passes before all other checks. The author is
// spared only the check for reserved changes; the lock and the maximum time hold for the author
// too.
bool Tstu::CheckIfOwner(const Edit &edit, int lockMinutes, const QString &shortStop, const QString &person,
                        qint64 roles) const {
    if (VarnekUtiCommon::IsBitSet(roles, Pers::Supervisor))
        return false;
    return IsLocked(StartTime(), lockMinutes) ||
           (person != Id_Author && isReserved(*this, edit, shortStop, person)) ||
           prolongsExhausted(*this, edit.newTimeUsage);
}

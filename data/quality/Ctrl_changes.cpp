/*
 * Changes one inspection in memory and writes the change if nobody else has interfered. Answer,
 * Begin, MoveTo and Approve touch only the record; Store applies such a change to the freshly
 * locked row, compares that row with the one read earlier, and saves entered results and changed
 * columns in one transaction. It shares the current field set with the input form through
 * modFields::fieldsState(), and puts it back when storing fails. Delete makes the same comparison
 * of the record before it removes anything.
 */
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/fields/fieldChanges.h"
#include "data/quality/Ctrl.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

// With Marked2 or Marked3 and no closing time, Ended stays as it was. Pending empties start, end
// and performer, even if a closing time was given.
void Ctrl::Answer(quint8 status, const QString &now, const QString &person, const QString &closed) {
    Status = status;
    Approvs.clear(); // they were for the former answer
    Id_Perf = status == Pending ? QString() : person;
    if (status == Done || !closed.isEmpty())
        Ended = closed.isEmpty() ? now : closed;
    if (status == Pending) {
        Started.clear();
        Ended.clear();
    }
}

// Status stays as it is. The filled start is what exempts a pending inspection from lapsing when
// TaskGen is called with lapsePending.
void Ctrl::Begin(const QString &when, const QString &person) {
    Started = when;
    Id_Perf = person;
}

void Ctrl::MoveTo(const QString &due) {
    // MachDate is the machine followed by the due stamp, so only its tail is exchanged. Store
    // notices the new key and passes it on to the values.
    MachDate = VarnekUtiCommon::WithoutStamp(MachDate) + due;
    Answer(Pending, {}, {});
}

void Ctrl::Approve(const QString &person) {
    if (IsApprovedBy(person))
        return;
    // Sorting gives the same persons the same text in whatever order they approved, which matters
    // because isAsRead compares texts: b added to a,c gives a,b,c. Without SkipEmptyParts the
    // first approval would start with a comma.
    QStringList persons = Approvs.split(u',', Qt::SkipEmptyParts) << person;
    persons.sort();
    Approvs = persons.join(u',');
}

// They go into the history with their inspection.
static bool moveValues(const Ctrl &control, QString *error) {
    // The values repeat the MachDate of their inspection and are found by its id, which a move
    // doesn't change.
    return VarnekCom::SendChange(
        u"Upd CtFi "_s + control.Id,
        ChangeRecord::update(u"CtFi"_s).setKey(u"MachDate"_s, control.MachDate).where(u"Id2"_s, control.Id),
        error);
}

// As it is now; nobody changes it before the transaction ends. Without an id it is gone.
static Ctrl held(const QString &id) {
    const QList<Ctrl> rows =
        record::loadFrom<Ctrl>(u"SELECT * FROM z9ctrl WHERE Id=%1 FOR UPDATE"_s.arg(sqlText(id)));
    // Without this a failed query would look like a deleted inspection.
    requireAnswer();
    return rows.value(0);
}

// Its results belong to its task, and approvals that somebody hasn't seen aren't taken back.
static bool isAsRead(const Ctrl &read, const Ctrl &present, const Ctrl &now = {}) {
    // A deleted row fails at the id, as held() then returns an empty record. If a was read and a,b
    // is stored, an approval by c may go on, since it leaves a,b,c; an answer empties the list and
    // is stopped. Delete passes no new state, so there the approvals must be equal.
    return read.Id == present.Id && read.Status == present.Status && read.MachDate == present.MachDate &&
           read.Id_Task == present.Id_Task && (read.Approvs == present.Approvs || !now.Approvs.isEmpty());
}

// Of the results that were entered here, has nobody else entered one meanwhile? Or of all of them? The task
// may ask for others, too.
static bool areResultsAsRead(const QString &id, bool all = false) {
    const modFields::FieldsRequest &asked = modFields::fieldsState().request;
    FieldSet present =
        modFields::ownerFieldDefs(asked.definitions, asked.owner, asked.owner2, asked.kind, asked.machine);
    modFields::ReadFieldValuesInto(present, u"CAuF"_s, u"CtFi"_s, id, {.matching = true});
    requireAnswer();
    // Both sets must have the same fields in the same order. The loaded texts are compared, not
    // the entered ones: a value changed elsewhere in a field left alone here matters only with all
    // set.
    return std::ranges::equal(present, modFields::fields(), [all](const Field &now, const Field &read) {
        return now.Id == read.Id && now.Mandat == read.Mandat &&
               (!(all || read.isChanged()) ||
                (now.ValueIds.isEmpty() == read.ValueIds.isEmpty() &&
                 modFields::comparable(now.LoadedTexts) == modFields::comparable(read.LoadedTexts)));
    });
}

Ctrl::Stored Ctrl::Store(const std::function<void(Ctrl &present)> &change, QString *error) {
    const modFields::FieldsState entered = modFields::fieldsState();
    // The current field set may belong to another inspection, whose entries must not be saved
    // here.
    const bool areShown = entered.owner.definitions == u"CAuF" && entered.owner.ValueOwnerId == Id;
    const bool hasResults = areShown && !modFields::enteredAnswers().isEmpty();
    Ctrl present;
    Stored result = Stored::Refused;
    const bool isStored = runInTransaction(
        [&] {
            // Each run starts from what was entered, whatever a former run has left in the shared
            // state.
            modFields::fieldsState() = entered;
            result = Stored::Refused;
            present = held(Id);
            Ctrl now = present;
            if (hasResults)
                now.Approvs.clear(); // they were for the former ones
            // Measured after the clearing above, so that a new approval shows as growth: if two
            // characters were cleared and one is added, 1 > 0 holds, while 1 > 2 would not.
            const qsizetype approved = now.Approvs.size();
            change(now);
            const bool judges = areShown && now.IsAnswered() &&
                                (now.Status != present.Status || now.Approvs.size() > approved);
            // Has to come before the results are saved, because afterwards the stored values would
            // be one's own.
            if (!isAsRead(*this, present, now) || ((hasResults || judges) && !areResultsAsRead(Id, judges))) {
                result = Stored::ChangedElsewhere;
                return false;
            }
            if (hasResults && !modFields::SaveControlFieldValues(u"CtFi"_s))
                return false;
            // Who corrects the results of an answer is named beside who has given it.
            if (!record::isSame(present, now) || (hasResults && present.IsAnswered())) {
                now.Id_Mod = program().person.Id;
                now.Modified = VarnekUtiCommon::GetNowStamp();
            }
            if (record::isSame(present, now)) // also when the same person corrects two in one second
                return true;
            const ChangeRecord changes = record::changedAssignments(present, now);
            // Must be determined before present takes over the new state in the next step.
            const bool hasMoved = now.MachDate != present.MachDate;
            present = now;
            return record::sendUpdate<Ctrl>(Id, changes, error) && (!hasMoved || moveValues(now, error));
        },
        error);
    if (isStored)
        result = Stored::Yes;
    else
        modFields::fieldsState() = entered;
    // After a change elsewhere the caller gets the stored row; after a refusal the record keeps
    // what it had.
    if (result != Stored::Refused)
        *this = present;
    return result;
}

Ctrl::Stored Ctrl::Delete(QString *error) const {
    Stored result = Stored::Refused;
    const bool isDeleted = runInTransaction(
        [&] {
            // Refused is only provisional here: it lets the removal go on, and it remains the
            // result if a step fails.
            result = isAsRead(*this, held(Id)) ? Stored::Refused : Stored::ChangedElsewhere;
            return result == Stored::Refused &&
                   VarnekCom::SendChange(u"Del CtFi "_s + Id,
                                         ChangeRecord::remove(u"CtFi"_s).where(u"Id2"_s, Id), error) &&
                   record::sendRemoval<Ctrl>(Id, error);
        },
        error);
    return isDeleted ? Stored::Yes : result;
}

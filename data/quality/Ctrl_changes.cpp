#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/quality/Ctrl.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

void Ctrl::Answer(quint8 status, const QString &when, const QString &person) {
    Status = status;
    Id_Perf = status == Pending ? QString() : person;
    if (status == Done)
        Ended = when;
    if (status == Pending) {
        Started.clear();
        Ended.clear();
    }
}

void Ctrl::Begin(const QString &when, const QString &person) {
    Started = when;
    Id_Perf = person;
}

void Ctrl::MoveTo(const QString &due) {
    MachDate = VarnekUtiCommon::WithoutStamp(MachDate) + due;
    Answer(Pending, {}, {});
}

void Ctrl::Approve(const QString &person) {
    if (IsApprovedBy(person))
        return;
    QStringList persons = Approvs.split(u',', Qt::SkipEmptyParts) << person;
    persons.sort();
    Approvs = persons.join(u',');
}

// They go into the history with their inspection.
static bool moveValues(const Ctrl &control, QString *error) {
    return VarnekCom::SendChange(
        u"Upd CtFi "_s + control.Id,
        ChangeRecord::update(u"CtFi"_s).setKey(u"MachDate"_s, control.MachDate).where(u"Id2"_s, control.Id),
        error);
}

Ctrl::Stored Ctrl::Store(const std::function<void(Ctrl &present)> &change, QString *error) {
    Ctrl present;
    Stored result = Stored::Refused;
    const bool isStored = runInTransaction(
        [&] {
            const QList<Ctrl> rows =
                record::loadFrom<Ctrl>(u"SELECT * FROM z9ctrl WHERE Id=%1 FOR UPDATE"_s.arg(sqlText(Id)));
            requireAnswer();
            present = rows.value(0);
            const bool isSame = present.Status == Status && present.MachDate == MachDate;
            result = isSame ? Stored::Refused : Stored::ChangedElsewhere;
            if (!isSame)
                return false;
            Ctrl now = present;
            change(now);
            if (record::isSame(present, now))
                return true;
            now.Id_Mod = program().person.Id;
            now.Modified = VarnekUtiCommon::GetNowStamp();
            const ChangeRecord changes = record::changedAssignments(present, now);
            const bool hasMoved = now.MachDate != present.MachDate;
            present = now;
            return record::sendUpdate<Ctrl>(Id, changes, error) && (!hasMoved || moveValues(now, error));
        },
        error);
    if (isStored)
        result = Stored::Yes;
    if (result != Stored::Refused)
        *this = present;
    return result;
}

bool Ctrl::Delete(const QString &id, QString *error) {
    return runInTransaction(
        [&] {
            return VarnekCom::SendChange(u"Del CtFi "_s + id,
                                         ChangeRecord::remove(u"CtFi"_s).where(u"Id2"_s, id), error) &&
                   record::sendRemoval<Ctrl>(id, error);
        },
        error);
}

/*
 * Reads and changes clock records while keeping the list of persons stored in each of them
 * consistent. A list depends on the one before, so a change at one stamp can make later lists
 * wrong. InsertResource therefore writes its record and then calls CorrectLists, which finds out
 * who was there just before and hands over to OperNamesUpdate; that sends what WrongLists has
 * recalculated. UpdateMachDate and DeleteResources change just the record itself.
 */
#include "data/people/Tspe.h"

#include "comm/VarnekCom.h"
#include "core/common/Pieces.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/people/clockRecords.h"
#include "data/record/presentStamp.h"
#include "data/recordTexts.h"

using namespace Qt::StringLiterals;

namespace {

// Skipping empty parts makes an empty list mean nobody, not one person without an id.
QStringList personsIn(const QString &list) {
    return list.split(u',', Qt::SkipEmptyParts);
}

// Who is on the machine after the record, when these were there before.
void apply(const Tspe &record, QStringList &persons) {
    if (record.InOut != 0)
        persons << record.Id_Pers;
    else
        persons.removeAll(record.Id_Pers);
    // InsertResource and WrongLists both get their lists from here. They have to be brought into
    // the same form, since WrongLists compares them as text.
    Pieces::StrPiecesOrderAndUnique(persons);
}

} // namespace

bool Tspe::Load(const QString &machine, const QString &start, const QString &end, QStringList &rows) const {
    const auto records = clockRecords::ofPeriod<Tspe>(code(), machine, start, end);
    for (const Tspe &record : records)
        rows << QStringList{modMain::InOutText(record.InOut),
                            clockRecords::dateText(VarnekUtiCommon::StampOf(record.MachDate)),
                            record.Id_Pers,
                            record.OperNames,
                            record.Id_Author,
                            clockRecords::dateText(record.Created)}
                    .join(u'\t');
    return !records.isEmpty();
}

// Replays the records on top of the given persons, without relying on the stored lists. With A
// there at the stamp, an IN of B that stores "B" comes back with "A,B"; a following OUT of A that
// stores "B" is right and is left out. A stored list with the same persons in another order counts
// as wrong, too.
QList<Tspe> Tspe::WrongLists(const QString &machine, const QString &stamp, const QString &last,
                             const QString &persons) const {
    QList<Tspe> wrong;
    QStringList present = personsIn(persons);
    const QString condition = machineUntil(machine, last) + u" AND MachDate>"_s + sqlText(machine + stamp);
    for (Tspe &record : record::load<Tspe>({.table = code(), .where = condition})) {
        apply(record, present);
        if (const QString names = present.join(u','); names != record.OperNames) {
            record.OperNames = names;
            wrong << record;
        }
    }
    return wrong;
}

bool Tspe::OperNamesUpdate(const QString &machine, const QString &stamp, const QString &persons,
                           QString *error) const {
    // What is planned lies ahead.
    const QString last = Plan ? QString(14, u'9') : modMain::PresentStamp(machine);
    const QList<Tspe> wrong = WrongLists(machine, stamp, last, persons);
    // Without an answer the list of wrong records is empty as well, which would look like success.
    bool done = wasAnswered();
    QString reason = done ? QString() : QString::number(edb().GetLastError(0)) + u'-' + code();
    // Stops at the first change that fails. Those before it have been sent by then, which is why
    // the caller's transaction is needed.
    for (qsizetype i = 0; done && i < wrong.size(); ++i)
        done = VarnekCom::SendChange(u"Upd "_s + code() + u' ' + wrong[i].Id,
                                     ChangeRecord::update(code())
                                         .setKey(u"OperNames"_s, wrong[i].OperNames)
                                         .where(u"Id"_s, wrong[i].Id),
                                     &reason);
    // A caller that passes error gets the reason, or an empty text after success, and no message
    // appears. Within a transaction there is none either: the result alone tells of the failure.
    if (error)
        *error = reason;
    else if (!done && !edb().inTransaction())
        VarnekLan::ShowMessage(u"79"_s, reason);
    return done;
}

// Goes back one second because WrongLists takes only records later than its stamp. For 12:00:00 it
// starts from those present at 11:59:59, so all records of 12:00:00 are replayed as well.
bool Tspe::CorrectLists(const QString &machine, const QString &stamp, QString *error) const {
    const QString before = VarnekUtiCommon::StampAfter(stamp, -1);
    const QString present = ProcessActPersons(machine, before);
    // An unanswered query gives an empty list, too. Going on with it would remove persons from the
    // later records.
    requireAnswer();
    return OperNamesUpdate(machine, before, present, error);
}

// Moves the record only. The lists, its own included, stay as they were until they are corrected
// from the earlier of the two times on.
bool Tspe::UpdateMachDate(const QString &id, const QString &machine, const QString &stamp) const {
    return VarnekCom::SendChange(
        u"Upd "_s + code() + u' ' + id,
        ChangeRecord::update(code()).setKey(u"MachDate"_s, machine + stamp).where(u"Id"_s, id));
}

bool Tspe::InsertResource(const QString &id, const QString &person, const QString &machine,
                          const QString &stamp, float inOut) const {
    Tspe record;
    record.Id = id;
    record.MachDate = machine + stamp;
    record.Id_Pers = person;
    record.InOut = inOut;
    record.Id_Author = program().person.Id;
    record.Created = VarnekUtiCommon::GetNowStamp();
    return runInTransaction([&] {
        QStringList present = personsIn(ProcessActPersons(machine, stamp));
        requireAnswer();
        apply(record, present);
        record.OperNames = present.join(u',');
        ChangeRecord change = ChangeRecord::insert(code());
        record::addValues(change, record);
        // The order matters: CorrectLists reads the table, so the new record must be in it to be
        // replayed with the later ones. If the insertion fails, nothing is corrected.
        return VarnekCom::SendChange(u"New "_s + code() + u' ' + id, change) && CorrectLists(machine, stamp);
    });
}

// The lists of later records still count the deleted one until the caller has them corrected.
bool Tspe::DeleteResources(const QString &id) const {
    return VarnekCom::SendChange(u"Del "_s + code() + u' ' + id,
                                 ChangeRecord::remove(code()).where(u"Id"_s, id));
}

QStringList Tspe::FindNextOut(const QString &machine, const QString &stamp, const QString &persons) const {
    const QStringList wanted = personsIn(persons);
    if (wanted.isEmpty())
        return {};
    struct Next {
        QString when;
        QString out; // empty: the person comes
    };
    QHash<QString, Next> next;
    for (EdbRows rows({.table = code(),
                 .fields = u"Id,MachDate,Id_Pers,`InOut`"_s,
                 .where = machineRange(machine, VarnekUtiCommon::StampAfter(stamp, 1)) +
                          u" AND Id_Pers IN ("_s + sqlTextList(wanted) + u')'});
         rows; rows.next()) {
        const QString when = rows.text("MachDate");
        // The first row read for a person fixes the second that counts, and later rows matter only
        // if they share it. IN at 12:00:00 and OUT at 13:00:00 give no id; OUT and IN both at
        // 12:00:00 give that of the OUT, whichever is read first.
        Next &first = next[rows.text("Id_Pers")];
        if (first.when.isEmpty())
            first.when = when;
        // One stay may end in the second in which another begins.
        if (first.when == when && first.out.isEmpty() && rows.real("InOut") == 0)
            first.out = rows.text("Id");
    }
    QStringList ids;
    for (const QString &person : wanted) {
        if (const QString out = next.value(person).out; !out.isEmpty())
            ids << out;
    }
    return ids;
}

/*
 * Finds the rows of other tables that name a record, and deletes, alters or renames them when the
 * record goes or gets another identifier. A fixed list per kind says which column names it and in
 * what form; each entry yields the column values to look for, and one change is sent per value.
 * Deleting and renaming share that loop and differ in the function that builds the change. The
 * first failure ends the loop and is passed to the surrounding transaction.
 */
#include "data/belongings.h"

#include "comm/VarnekCom.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/recordChanges.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace belongings {
namespace {

// How a column names the record.
enum Place {
    Whole,
    Beginning, // of a key: the rest follows after "-"
    AfterDay,  // of an exception
    InList,    // a comma list: of it only the name goes
    Unread,    // of a message; those that were read stay
    Signal,    // of a machine: without it, it stays switched off
};
struct Owned {
    QString table;
    QString column;
    Place place = Whole;
};

const QList<Owned> &owned(Of kind) {
    static const QHash<Of, QList<Owned>> tables{
        {Of::Person,
         {{u"PeLi"_s, u"Id_Pers"_s},
          {u"PeMa"_s, u"Id_Pers"_s},
          {u"PeFP"_s, u"Id_Pers"_s},
          {u"PeFA"_s, u"Id_Pers"_s},
          {u"ReFa"_s, u"Id_Pers"_s},
          {u"ReTa"_s, u"Id_Pers"_s},
          {u"Reco"_s, u"Id_Pers"_s},
          {u"CAuP"_s, u"Id_Pers"_s},
          {u"Subs"_s, u"Id_Pers"_s},
          {u"GamP"_s, u"Id"_s},
          {u"CoMe"_s, u"Id"_s, Beginning},
          {u"CoPe"_s, u"Id"_s, Beginning},
          {u"TsPF"_s, u"Id_Pers"_s},
          {u"TsPF"_s, u"OperNames"_s, InList},
          {u"Regi"_s, u"Destination"_s, Unread}}},
        {Of::Machine,
         {{u"PeMa"_s, u"Id_Mach"_s},
          {u"DeMa"_s, u"Id_Mach"_s},
          {u"Subs"_s, u"Id_Mach"_s},
          {u"TaDe"_s, u"Id_Mach"_s},
          {u"Gamm"_s, u"Id"_s},
          {u"MTP1"_s, u"Id"_s, Beginning},
          {u"MTP2"_s, u"Id"_s, Beginning},
          {u"MaPr"_s, u"Id"_s, Beginning},
          {u"CoMp"_s, u"Id"_s, Beginning},
          {u"CoPc"_s, u"Id"_s, Beginning},
          {u"CoM1"_s, u"Id"_s, Beginning},
          {u"CoM2"_s, u"Id"_s, Beginning},
          {u"CoPi"_s, u"Id_Process"_s, InList},
          {u"TiEx"_s, u"DateMach"_s, AfterDay},
          {u"Shie"_s, u"DateMach"_s, AfterDay},
          {u"CAuE"_s, u"DateMach"_s, AfterDay},
          {u"Moni"_s, u"Id_Mach"_s, Signal},
          {u"Regi"_s, u"Id_Mach"_s, Unread}}},
        {Of::Terminal,
         {{u"DeLi"_s, u"Id_Devi"_s},
          {u"DeMa"_s, u"Id_Devi"_s},
          {u"TaDe"_s, u"Id_Devi"_s},
          {u"Regi"_s, u"Destination"_s, Unread}}},
        {Of::TimeUsage,
         {{u"TiEx"_s, u"Id_TU"_s},
          {u"TiEx"_s, u"Id_TU2"_s},
          {u"Shie"_s, u"Id_TU"_s},
          {u"CAuE"_s, u"Id_TU"_s}}},
        {Of::Standard, {{u"CoM2"_s, u"Id"_s, Beginning}}},
        {Of::MachineTimeUsage, {{u"CoM1"_s, u"Id"_s, Beginning}}},
        {Of::InspectionTask,
         {{u"CAuF"_s, u"Id2"_s},
          {u"CAuP"_s, u"Id_Task"_s},
          {u"CAuE"_s, u"Id_Task"_s},
          {u"CAPr"_s, u"Id_Caut"_s},
          {u"Catu"_s, u"Id_Caut"_s},
          {u"Conf"_s, u"Var"_s}}}}; // when the last one began, by task
    // Dereferenced without a check, so each value of Of needs its entry in the table above.
    return *tables.constFind(kind);
}

// Length of the day in front of the machine in a DateMach key. SQL counts from 1, so the machine
// starts at position 9.
constexpr int dayLength = 8;

// What the column holds in the rows that name the record.
QStringList valuesOf(const Owned &in, const QString &id) {
    QString condition;
    // The change finds these rows by equality, so nothing is read first, and it goes out even when
    // no row matches.
    if (in.place == Whole || in.place == Unread || in.place == Signal)
        return {id};
    // The dash keeps longer identifiers out: for IM03 the search is for IM03-, with which a key of
    // IM031 doesn't begin.
    if (in.place == Beginning)
        condition = keyBegins(id + u'-', in.column);
    else if (in.place == AfterDay)
        condition = u"SUBSTRING(%1,%2)=%3"_s.arg(in.column).arg(dayLength + 1).arg(sqlText(id));
    else
        condition = u"INSTR(%1,%2)>0"_s.arg(in.column, sqlText(id));
    QStringList values = columnTexts({.table = in.table, .fields = in.column, .where = condition}, in.column);
    // An unanswered query must not pass for an empty list, or the rows would be left out
    // unnoticed.
    requireAnswer();
    values.removeDuplicates();
    // INSTR also finds the identifier inside a longer one, such as M1 in M10,M2, so whole entries
    // are compared here.
    if (in.place == InList)
        values.removeIf([&](const QString &list) { return !list.split(u',').contains(id); });
    return values;
}

// The value has to name the former identifier in the way its place says, which valuesOf sees to.
// From A1 to B22, the key A1-X becomes B22-X, 20240131A1 becomes 20240131B22, and the list A1,C3
// becomes B22,C3.
QString renamed(const Owned &in, const QString &value, const QString &former, const QString &now) {
    switch (in.place) {
    case Beginning:
        return now + value.sliced(former.size());
    case AfterDay:
        return value.first(dayLength) + now;
    case InList: {
        QStringList ids = value.split(u',');
        ids.replace(ids.indexOf(former), now);
        // With an empty new identifier, as removal passes it, the entry disappears: A1,C3 becomes
        // C3.
        ids.removeAll(QString());
        return ids.join(u',');
    }
    default:
        return now;
    }
}

// Lists lose one entry and signal rows get Trace 0, and both rows stay; unread messages are marked
// as viewed by the current person; other rows are deleted. The condition that picks the rows is
// added by changeAll.
ChangeRecord removal(const Owned &in, const QString &value, const QString &id) {
    if (in.place == InList)
        return ChangeRecord::update(in.table).set(in.column, renamed(in, value, id, {}));
    if (in.place == Signal)
        return ChangeRecord::update(in.table).set(u"Trace"_s, 0);
    if (in.place != Unread)
        return ChangeRecord::remove(in.table);
    return ChangeRecord::update(in.table)
        .set(u"Viewed"_s, VarnekUtiCommon::GetNowStamp())
        .setKey(u"Id_Pers_Viewed"_s, program().person.Id);
}

template <typename Change>
bool changeAll(Of kind, const QString &id, const Change &changeOf, QString *error) {
    return std::ranges::all_of(owned(kind), [&](const Owned &in) {
        return std::ranges::all_of(valuesOf(in, id), [&](const QString &value) {
            ChangeRecord change = changeOf(in, value, id);
            change.where(in.column, value);
            // This holds for renaming too, so messages already viewed keep the former identifier.
            if (in.place == Unread)
                change.where(u"Viewed"_s, QString());
            return VarnekCom::SendChange(u"Upd "_s + in.table + u' ' + id, change, error);
        });
    });
}

} // namespace

bool remove(Of kind, const QString &id, QString *error) {
    return runInTransaction([&] { return changeAll(kind, id, removal, error); }, error);
}

bool move(Of kind, const QString &former, const QString &now, QString *error) {
    const auto rename = [&](const Owned &in, const QString &value, const QString &id) {
        return ChangeRecord::update(in.table).setKey(in.column, renamed(in, value, id, now));
    };
    return runInTransaction(
        [&] {
            // The order matters: after the renaming, this removal would delete the rows just
            // moved. It also keeps a list that names both from ending up with the new identifier
            // twice. The two identifiers must differ.
            return remove(kind, now, error) && // left by one that had that identifier before
                   changeAll(kind, former, rename, error);
        },
        error);
}

} // namespace belongings

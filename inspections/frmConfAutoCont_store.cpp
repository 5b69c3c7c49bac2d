// Saving tasks: a record for each machine, with what belongs to it.
#include "comm/VarnecPDB_sending.h"
#include "core/ui/pictures.h"
#include "data/area/links.h"
#include "data/belongings.h"
#include "data/quality/CAPr.h"
#include "data/quality/Catu.h"
#include "data/quality/TaskCopy.h"
#include "data/recordsById.h"
#include "inspections/frmConfAutoCont.h"

using namespace Qt::StringLiterals;

namespace {

// The history of the task shows who has written it.
void sign(Caut &task, const QString &operation) {
    task.Id_Author = program().person.Id;
    task.Id_Device = program().device.CurrentDeviceId;
    task.LastUpdate = VarnekUtiCommon::GetNowStamp();
    task.Operation = operation;
}

// Takes a copy, because signing alters it. The record goes before its links to products and time
// usages, which refer to its id. The first failure ends the chain and leaves its reason; what was
// sent before isn't undone here.
bool sendRecord(Caut task, QString &reason) {
    sign(task, u"I"_s);
    return record::sendNew(task, &reason) &&
           links::add(links::tableOf<CAPr>(), {task.Id}, links::ids(task.Ids_Prod), &reason) &&
           links::add(links::tableOf<Catu>(), {task.Id}, links::ids(task.Ids_TU_St), &reason);
}

// The machine is what stands before the first hyphen: 12-A-7 gives 12. Hyphens in the code do no
// harm, but an id without one comes back whole.
QString machineOf(const QString &id) {
    return id.section(u'-', 0, 0);
}

// The change is queued only after the removal has succeeded, so a refused removal isn't passed on.
bool removeRecord(const QString &id, QString &reason) {
    return belongings::remove(belongings::Of::InspectionTask, id, &reason) &&
           VarnecPDB::QueueRecordChanges(id, u"CAut"_s, VarnekLan::TranslateText(u"cmdAutocontrol"_s));
}

} // namespace

// The linked ids are compared as text, so the same ids in another order count as a change.
bool frmConfAutoCont::isSame(const TaskDefinition &one, const TaskDefinition &other) const {
    return ConfigurationOf::isSame(one, other) && one.Ids_Prod == other.Ids_Prod &&
           one.Ids_TU_St == other.Ids_TU_St;
}

// One task in the list can stand for several records, so it is compared record by record. With 1-A
// and 2-A stored and 1-A and 3-A wanted, only 1-A is looked at here; store() removes 2-A and adds
// 3-A.
QList<frmConfAutoCont::Change> frmConfAutoCont::recordChanges() const {
    QList<Change> changed;
    for (const TaskDefinition &task : list()) {
        const TaskDefinition *former = formerOf(task);
        for (const QString &id : former ? task.storedIds() : QStringList()) {
            const Change change{former->on(id), task.on(id)};
            if (task.RealId.contains(id) && !isSame(change.former, change.now))
                changed << change;
        }
    }
    return changed;
}

// Asks the user about each record that others have changed or deleted in the meantime, before
// anything is written. The answers stay in m_settled for updateRecord() and storeRecords(): true
// lets the change made here count, false lets the others' state stand. A record without conflict
// gets no entry.
bool frmConfAutoCont::settleWithOthers() {
    m_settled.clear();
    const QList<Change> changed = recordChanges();
    QStringList ids;
    for (const Change &change : changed)
        ids << change.now.Id;
    const QHash<QString, TaskDefinition> present = record::loadByIds<TaskDefinition>(ids);
    // If the read failed, present would be empty and each record would look deleted. With no ids
    // there is nothing to ask, so the check is skipped.
    if (!ids.isEmpty() && !wasAnswered())
        return false;
    for (const Change &change : changed) {
        const QString &id = change.now.Id;
        const auto there = present.constFind(id.toUpper());
        const bool isDeleted = there == present.constEnd();
        if (isDeleted || isContradicted(change, *there))
            m_settled[id] = VarnekLan::ShowMessage(isDeleted ? u"DeletedMeanwhile"_s : u"ChangedMeanwhile"_s,
                                                   id) == VarnekLan::Yes;
    }
    return true;
}

bool frmConfAutoCont::storeRecords(QString &reason) {
    // A copy taken before storing, because the pictures and the check for followers below still
    // need the added tasks afterwards.
    const QList<TaskDefinition> added = changes().added;
    if (!ConfigurationOf::storeRecords(reason))
        return false;
    for (const TaskDefinition &task : added) {
        // Pictures are copied only once the records are stored. A task that was never stored takes
        // the picture from pictureOf, any other from the record that each id follows from. Where
        // both ids are equal the picture is already in place.
        for (const QString &id : task.Img.isEmpty() ? QStringList() : task.RealId) {
            const QString origin = task.storedId.isEmpty() ? task.pictureOf : task.originOf(id);
            if (!origin.isEmpty() && origin != id)
                modGUI_Uti::CopyImage(u"CAut"_s, origin, id, task.Img);
        }
    }
    // What others have written counts: the list doesn't show it yet.
    const bool hasFollowers =
        std::ranges::any_of(added, [](const TaskDefinition &task) { return !task.storedId.isEmpty(); });
    if (hasFollowers || m_settled.values().contains(false)) {
        // The id is copied, since reading again replaces the list and the pointer with it. If the
        // task can't be found afterwards, the choice isn't restored.
        const QString chosenId = chosen() ? chosen()->Id : QString();
        const bool isKnown = readRecords();
        const auto again = std::ranges::find(list(), chosenId, &TaskDefinition::Id);
        if (isKnown && again != list().end())
            choose(int(again - list().begin()), Modified);
    }
    return true;
}

// Whatever a new record takes over is read before anything goes: it may follow from a record with another
// code.
bool frmConfAutoCont::store(const Changes &changes, QString &reason) {
    // Sorts all records into kept, added, gone and changed, reads what is needed, and only then
    // writes. The copies are held by origin, because several new machines may follow from the same
    // record and it needs reading only once.
    QHash<QString, TaskCopy> copies;
    QList<TaskDefinition> added;
    QStringList kept;
    const auto collect = [&](const TaskDefinition &task) {
        const QStringList stored = task.storedIds();
        for (const QString &id : task.RealId) {
            if (stored.contains(id)) {
                kept << id;
                continue;
            }
            const QString origin = task.originOf(id);
            added << withChangesOfOthers(task.on(id), origin);
            if (!origin.isEmpty() && !copies.contains(origin))
                copies.insert(origin, TaskCopy::of(origin));
        }
    };
    std::ranges::for_each(list(), collect);
    QStringList gone;
    for (const TaskDefinition &task : changes.removed)
        gone += task.RealId;
    // An id of a removed task may still be in use by a task in the list; such a record must not be
    // deleted.
    gone.removeIf([&](const QString &id) { return kept.contains(id); });

    const QList<Change> changed = recordChanges();
    kept.clear();
    for (const Change &change : changed)
        kept << change.now.Id;
    // Reads the rows again and locks them, so that the conflicts judged in updateRecord() can't
    // change before the update is written. An unanswered query must not pass for deleted records,
    // hence the check after it.
    QHash<QString, TaskDefinition> present;
    if (!kept.isEmpty()) {
        present = record::byId(record::loadFrom<TaskDefinition>(
            u"SELECT * FROM %1 WHERE Id IN (%2) FOR UPDATE"_s.arg(sqlTable(tableName()), sqlTextList(kept))));
        requireAnswer();
    }
    // Having another code means that the origin goes and the machine stays. When 1-A becomes 1-B,
    // the controls in Ctrl and Ctrl_h move to the new id. When 2-A follows from 1-A, it gets a
    // copy of the parts, but the controls stay with machine 1.
    const auto insertWithParts = [&](const TaskDefinition &task) {
        TaskDefinition moved = task;
        moved.storedId = task.originOf(task.Id);
        const bool hasOtherCode =
            gone.contains(moved.storedId) && machineOf(moved.storedId) == machineOf(task.Id);
        return sendRecord(task, reason) &&
               copies.value(moved.storedId).giveTo(task.Id, hasOtherCode, &reason) &&
               (!hasOtherCode || (moveLinks(u"Ctrl"_s, u"Id_Task"_s, moved, &reason) &&
                                  moveLinks(u"Ctrl_h"_s, u"Id_Task"_s, moved, &reason)));
    };
    // Removals come first, then new records, then updates. all_of stops at the first failure, so
    // reason tells about the step that failed.
    return std::ranges::all_of(gone, [&](const QString &id) { return removeRecord(id, reason); }) &&
           std::ranges::all_of(added, insertWithParts) &&
           std::ranges::all_of(changed,
                               [&](const Change &change) { return updateRecord(change, present, reason); });
}

// In the record that it follows from.
TaskDefinition frmConfAutoCont::withChangesOfOthers(TaskDefinition task, const QString &origin) const {
    // A new record is written in full, so it would otherwise bring back values that others have
    // since replaced in its origin. Without a former state, or when the origin is gone, there is
    // nothing to merge and the task stays as it is.
    const TaskDefinition *former = formerOf(task);
    if (!former || origin.isEmpty())
        return task;
    const QList<Caut> present = record::loadFrom<Caut>(
        u"SELECT * FROM %1 WHERE Id=%2 FOR UPDATE"_s.arg(sqlTable(tableName()), sqlText(origin)));
    requireAnswer();
    if (present.isEmpty())
        return task;
    record::keepChangesOfOthers(task, *former, present.first());
    // The links are read afresh and handed over with the lists before and after editing, so that
    // what was changed here can be told from what others have linked.
    const auto linked = [&](const links::Table &table, const QString &before, const QString &now) {
        return links::withChanges(links::secondsOf(table, origin), before, now).join(u',');
    };
    task.Ids_Prod = linked(links::tableOf<CAPr>(), former->Ids_Prod, task.Ids_Prod);
    task.Ids_TU_St = linked(links::tableOf<Catu>(), former->Ids_TU_St, task.Ids_TU_St);
    return task;
}

// Only what was changed here is written.
bool frmConfAutoCont::updateRecord(Change change, const QHash<QString, TaskDefinition> &present,
                                   QString &reason) {
    auto &[former, now] = change;
    const auto there = present.constFind(now.Id.toUpper());
    const bool isDeleted = there == present.constEnd();
    const bool isOpen = isDeleted || isContradicted(change, *there);
    // This conflict arose after the user was asked, so there is no answer to go by. Storing fails
    // with a message instead of overwriting.
    if (isOpen && !m_settled.contains(now.Id)) {
        reason = VarnekLan::GetMessageText(u"ChangedElsewhere"_s);
        return false;
    }
    const bool counts = m_settled.value(now.Id, true);
    // If the user insisted, the deleted record is written anew; otherwise it stays deleted, which
    // counts as success.
    if (isDeleted)
        return !counts || sendRecord(now, reason);
    // A column set back to its former value shows no difference and so isn't written. With 10
    // before, 20 here and 30 stored by others, giving way leaves 30, while insisting writes 20.
    // Columns without conflict are still written.
    if (isOpen && !counts) {
        record::forEachColumn<Caut>([&](const auto &column) {
            if (isContradicted(column, change, *there))
                now.*column.member = former.*column.member;
        });
    }
    // Emptied so that the new signature differs in each of these columns and is written. Otherwise
    // an operation of U on both sides would be left out, although this record may hold I.
    for (QString Caut::*signature : {&Caut::Id_Author, &Caut::Id_Device, &Caut::LastUpdate, &Caut::Operation})
        (former.*signature).clear(); // those of another machine's record may be others
    sign(now, u"U"_s);
    return record::sendUpdate<Caut>(now.Id, record::changedAssignments<Caut>(former, now), &reason) &&
           links::change(links::tableOf<CAPr>(), now.Id, links::ids(former.Ids_Prod),
                         links::ids(now.Ids_Prod), &reason) &&
           links::change(links::tableOf<Catu>(), now.Id, links::ids(former.Ids_TU_St),
                         links::ids(now.Ids_TU_St), &reason);
}

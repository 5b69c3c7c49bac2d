/*
 * Reads the persons, rules and fields of one task and inserts them again under another. First of
 * collects them, then giveTo sends each as a new record, in one transaction that stops at the
 * first failure. The TaskCopy itself stays unchanged and can serve several tasks.
 */
#include "data/quality/TaskCopy.h"

#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/quality/Caup.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

template <typename Part>
static bool send(const Part &part, const QString &table, const QString &task, QString *error) {
    ChangeRecord insertion = ChangeRecord::insert(table);
    record::addValues(insertion, part);
    return VarnekCom::SendChange(u"New %1 %2"_s.arg(table, task), insertion, error);
}

TaskCopy TaskCopy::of(const QString &task) {
    // Created before the first query and asked after the last, so that a copy with an unanswered
    // part is not returned.
    const Answers answers;
    TaskCopy copy{.persons = Caup::GetResps(task), .rules = Caue::Load({task}), .fields = {}};
    copy.fields = record::load<ProF>(
        {.table = u"CAuF"_s, .where = taskParts::ofTasks({task}, u"Id2"_s), .orderBy = u"`Order`,Id"_s});
    answers.require();
    return copy;
}

bool TaskCopy::giveTo(const QString &task, bool keepsFields, QString *error) const {
    const QString machine = task.section(u'-', 0, 0);
    const auto givePerson = [&](const QString &person) {
        return send(Caup{.Id_Task = task, .Id_Pers = person}, u"CAuP"_s, task, error);
    };
    // Changes its own copy of the rule. DateMach contains the machine, so it is rebuilt from the
    // date and the first part of the new task.
    const auto giveRule = [&](Caue rule) {
        rule.Id_Task = task;
        rule.DateMach = rule.date() + machine;
        return send(rule, u"CAuE"_s, task, error);
    };
    const auto giveField = [&](ProF field) {
        if (!keepsFields)
            field.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        field.Id2 = task;
        return send(field, u"CAuF"_s, task, error);
    };
    return runInTransaction(
        [&] {
            return std::ranges::all_of(persons, givePerson) && std::ranges::all_of(rules, giveRule) &&
                   std::ranges::all_of(fields, giveField);
        },
        error);
}

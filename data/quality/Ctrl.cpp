#include "data/quality/Ctrl.h"

#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

static bool lapse(const QString &task, ChangeRecord change, QString *error) {
    return VarnekCom::SendChange(u"Upd Ctrl "_s + task, change.where(u"Id_Task"_s, task), error);
}

static ChangeRecord lapsed() {
    return ChangeRecord::update(u"Ctrl"_s).set(u"Status"_s, int(Ctrl::Lapsed));
}

bool Ctrl::TaskGen(const NewTask &task, const modFieldsGen::EnteredValues &fields, QString *error) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    const Ctrl record{.Id = task.id,
                      .MachDate = task.machine + task.due,
                      .Id_Task = task.task,
                      .Id_Author = program().person.Id,
                      .Created = now,
                      .PN = task.orderId};
    const modFieldsGen::NewValuesRequest values{{.definitions = u"CAuF"_s,
                                                 .values = u"CtFi"_s,
                                                 .owner = task.task,
                                                 .record = task.id,
                                                 .kind = modFields::AllKinds},
                                                {},
                                                record.MachDate};
    const modFields::KeepFieldSet others;
    return runInTransaction(
        [&] {
            return record::sendNew(record, error) && modFieldsGen::InsertFieldValues(values, fields) &&
                   (!task.lapsePending ||
                    lapse(task.task,
                          lapsed().where(u"Status"_s, int(Pending)).where(u"Created"_s, now, u"<"_s),
                          error)) &&
                   lapse(task.task, lapsed().where(u"Status"_s, int(Attention)), error);
        },
        error);
}

#include "data/quality/Caup.h"

#include "core/db/requireAnswer.h"
#include "core/db/valuesByKey.h"

using namespace Qt::StringLiterals;

taskParts::ByTask Caup::partsOf(const QStringList &tasks) {
    const taskParts::ByTask persons =
        valuesByKey({.table = u"CAuP"_s, .where = taskParts::ofTasks(tasks)}, "Id_Task", "Id_Pers");
    requireAnswer();
    return persons;
}

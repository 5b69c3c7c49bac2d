// Who is responsible for a self-inspection task (table CAuP).
#pragma once
#include "core/db/Record.h"
#include "data/quality/taskParts.h"

struct Caup {
    QString Id_Task;
    QString Id_Pers;

    static constexpr const char *table = "CAuP";
    static constexpr auto columns() {
        return record::columns<Caup>({{"Id_Task", &Caup::Id_Task}, {"Id_Pers", &Caup::Id_Pers}});
    }

    static QStringList GetResps(const QString &task) { return partsOf({task}).value(task); }
    static bool CheckEqualResp(const QStringList &tasks) {
        return taskParts::areEqual(partsOf(tasks), tasks);
    }
    static taskParts::ByTask partsOf(const QStringList &tasks); // their persons
};

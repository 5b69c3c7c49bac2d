// On which dates a self-inspection task is launched and on which not (table CAuE), as the editor of date
// rules lists them; modExceptions tells what follows from them.
#pragma once
#include "core/db/Record.h"
#include "data/quality/taskParts.h"

struct Caue {
    QString Id_Task;
    QString DateMach; // yyyymmdd, zeros for any year, month or day; then the machine
    quint8 Include = 0;
    QString Id_TU;          // empty: in any time usage
    quint8 OrderActive = 0; // 0 always, 1 while an order works, 2 while none does

    static constexpr const char *table = "CAuE";
    static constexpr auto columns() {
        return record::columns<Caue>({{"Id_Task", &Caue::Id_Task},
                                      {"DateMach", &Caue::DateMach},
                                      {"Include", &Caue::Include},
                                      {"Id_TU", &Caue::Id_TU},
                                      {"OrderActive", &Caue::OrderActive}});
    }

    QString date() const { return DateMach.left(8); }
    // The same on every machine. A task has one rule for a date and a time usage.
    QString key() const { return date() + Id_TU; }

    static QList<Caue> Load(const QStringList &tasks);
    // Do the tasks have the same rules? Hands out each of them once.
    static bool CheckEqualExcep(const QStringList &tasks, QList<Caue> &distinct);
    static taskParts::ByTask partsOf(const QList<Caue> &rules);
};

// How one machine uses one time usage (table MTP1); its values go before those of the time usage.
#pragma once
#include "core/db/Record.h"

struct Tius;

struct Mtp1 {
    static constexpr int AllTypes = 255;

    QString Id;         // machine-time usage
    qint16 MaxTime = 0; // minutes, 0: no limit
    QString Id_TUNext;
    quint8 Propagate = 0;
    quint8 WDays = 0; // bits 0 to 6
    QString ScheTime; // hhmm
    float ActPct = 0;

    static constexpr const char *table = "MTP1";
    static constexpr auto columns() {
        return record::columns<Mtp1>({{"Id", &Mtp1::Id},
                                      {"MaxTime", &Mtp1::MaxTime},
                                      {"Id_TUNext", &Mtp1::Id_TUNext},
                                      {"Propagate", &Mtp1::Propagate},
                                      {"WDays", &Mtp1::WDays},
                                      {"ScheTime", &Mtp1::ScheTime},
                                      {"ActPct", &Mtp1::ActPct}});
    }

    // Rows of the machine in the order of the outline: time usage-description, type, maximum time, next
    // status, propagation, week days, time, order, week days, hhmm, activity.
    static QStringList Load(const QString &machine, int type, const QString &language);
    static QStringList LoadIds(const QString &machine, int type = AllTypes); // time usages, sorted
    // The same, in the order of the outline; a new machine, for which nobody has chosen any, may have each.
    static QStringList OfferedIds(const QString &machine, int type = AllTypes);
    static QStringList GetMachByTU(const QString &timeUsage); // machines that use it

    static bool IsRef(const QString &machine, const QString &timeUsage);
    // The same, but a new machine may have each.
    static bool MayHave(const QString &machine, const QString &timeUsage) {
        return IsRef(machine, timeUsage) || LoadIds(machine).isEmpty();
    }
    // Without a row the answer is 0, and next and found stay as they are.
    static int GetMaxTimeAndNext(const QString &machine, const QString &timeUsage, QString &next,
                                 bool &found);

    void SetKey(const QString &machine, const QString &timeUsage) { Id = machine + u'-' + timeUsage; }
    // A machine begins with what holds for the time usage everywhere: a limit of 0 would switch that one off.
    void TakeOver(const Tius &timeUsage);
    bool Create(QString *error = nullptr) const;
    enum DeleteResult { Deleted, HasProducts, NotSent };
    static DeleteResult Delete(const QString &machine, const QString &timeUsage);
};

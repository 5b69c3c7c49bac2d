// Which status a work order had from when on, and what it made then (table Scst). A period lasts until the
// next one of its order.
#pragma once
#include "core/db/Record.h"

struct Scst {
    QString Id;            // status period of a work order
    QString Id2;           // work order (Sche.Id)
    QString Id_Mach;       // machine on which the status was entered
    quint8 Status = 0;     // status entered, as Sche.Status
    double Qt = 0;         // good quantity of the period
    double Qt_Scrap = 0;   // scrap quantity
    double Qt_Rework = 0;  // rework quantity
    QString Id_Author;     // person of the change
    QString Created;       // start of the period
    QString Id_Mod;        // person of the last change
    QString Modified;      // last change
    quint8 NeedGoodQt = 0; // 1 good quantity still to report
    quint8 IFlag = 0;      // bits 0,1 wrong start,2 foreign production,3 reassign
    QString IDateTime;     // stamp of IFlag
    QString DueDate;       // due stamp of the order then
    double Target = 0;     // of work: the order's target then; 0 unknown

    static constexpr const char *table = "Scst";
    static constexpr auto columns() {
        return record::columns<Scst>({{"Id", &Scst::Id},
                                      {"Id2", &Scst::Id2},
                                      {"Id_Mach", &Scst::Id_Mach},
                                      {"Status", &Scst::Status},
                                      {"Qt", &Scst::Qt},
                                      {"Qt_Scrap", &Scst::Qt_Scrap},
                                      {"Qt_Rework", &Scst::Qt_Rework},
                                      {"Id_Author", &Scst::Id_Author},
                                      {"Created", &Scst::Created},
                                      {"Id_Mod", &Scst::Id_Mod},
                                      {"Modified", &Scst::Modified},
                                      {"NeedGoodQt", &Scst::NeedGoodQt},
                                      {"IFlag", &Scst::IFlag},
                                      {"IDateTime", &Scst::IDateTime},
                                      {"DueDate", &Scst::DueDate},
                                      {"Target", &Scst::Target}});
    }

    enum OrderStatus { Draft, Scheduled, Working, Paused, Prefinished, Ended, Cancelled, Archived };
    static QString StatusText(int status);

    // --- Questions. Without an answer from the database they tell what permits nothing.
    // The order's last period in a status on a machine.
    bool getLastByMachineAndStatus(const QString &order, const QString &machine, int status);
    // Loads the order's period of that moment, whatever it was.
    bool OrderWasWorkingAt(const QString &order, const QString &machine, const QString &dateTime);
    static bool OrderWasStoppedAfter(const QString &order, const QString &dateTime);
    // Where the order has worked, the machine that it has now first: it may have been moved.
    static QStringList MachinesOf(const QString &order, const QString &present);
    // The order whose good quantity is still to be reported; empty when there is none.
    static QString MachNeedGoodQtSche(const QString &machine, QString *created = nullptr);
    // Rows for the list of an order's periods: 16 fields, each with a tab. Beside them the records.
    static QStringList LoadById(const QString &order, const QString &product, QList<Scst> *periods = nullptr);

    // --- Changes
    // Gives the record a new Id, and work the order's target.
    bool Insert(QString *error = nullptr);
    // Adds the condition, the person and the time to assignments of columns.
    static bool Update(const QString &id, ChangeRecord assignments, QString *error = nullptr);
    // Adds to what the order made in the period that ran then. Kinds as in sche::Quantity.
    static bool UpdateQuantity(const QString &order, const QString &dateTime, double quantity, int kind,
                               const QString &machine, QString *error = nullptr);
    // Moves a period. Those that an earlier start runs over are removed. Tells the user when it fails.
    static bool UpdateCreatedAndStatus(const QString &order, const QString &before, const QString &after,
                                       int status);
    // Removes what stands between an earlier start and the old one and never was a start itself.
    static bool AdvanceStarting(const QString &id, const QString &order, const QString &newStart,
                                const QString &oldStart, QString &error);
};

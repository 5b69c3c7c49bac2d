// Which status a work order had from when on (table Scst).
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
                                      {"DueDate", &Scst::DueDate}});
    }

    enum OrderStatus { Scheduled = 1, Working = 2, Paused = 3, Ended = 5 };
    // The order that the machine had in a status at a moment.
    static bool ProcessHadOrderInStatus(const QString &machine, const QString &dateTime, int status,
                                        QString &order);
};

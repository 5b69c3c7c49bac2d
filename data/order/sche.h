// Work orders (table Sche).
#pragma once
#include "core/db/Record.h"

struct sche {
    QString Id;             // work order: stamp, three letters, device
    QString MachDate;       // machine (may be empty) and planned start
    QString OrderId;        // order number, - and operation
    QString Id_Prod;        // product
    double Qt = 0;          // quantity made, base units
    double Target = 0;      // quantity to make, base units
    float SetupTime = 0;    // set-up, seconds
    float CycleT = 0;       // seconds of one cycle
    float CycleQ = 0;       // pieces of one cycle
    float TeardownTime = 0; // tear-down, seconds
    QString DueDate;        // due stamp
    quint8 Status = 0; // 0 draft,1 scheduled,2 working,3 paused,4 prefinished,5 ended,6 cancelled,7 unused
    QString Started;   // start, empty not started
    QString Ended;     // last stop or end, cleared on start
    QString Comment;   // comment, name on the chart
    QString Ref;       // reference
    QString Id_Author; // person who created it, or CENTRAL
    QString Created;   // creation stamp
    QString Id_Mod;    // person of the last change, empty never
    QString Modified;  // stamp of the last change, empty never
    QString Link;      // linked record: table code and id
    QString Url;       // links, caption=address, comma list
    QString Id_TU;     // time usage set on start, - on request, 0 none
    QString Id_Sche;   // original order, written on insert only
    QString Work;      // written on insert only
    QString WBS;       // work breakdown or priority text
    qint32 Esti = 0;   // estimated seconds, 0 above status 3
    quint8 DisableNotif = 0; // 1 no notifications
    quint8 Planning = 0;     // planning type 0 or 1
    quint8 iFlag = 0;        // error of its periods, 0 none
    QString iDateTime;       // stamp of IFlag
    QString EstiDateTime;    // estimated end, empty unknown
    QString Id_Line;         // area, empty none
    quint8 DueDateCalc = 0;  // 1 due date is calculated
    quint8 Recurring = 0;    // 1 recurring order
    quint8 EstiMethod = 0;   // estimation method, option SchedulingEstimationMethod

    static constexpr const char *table = "Sche";
    static constexpr auto columns() {
        return record::columns<sche>({{"Id", &sche::Id},
                                      {"MachDate", &sche::MachDate},
                                      {"OrderId", &sche::OrderId},
                                      {"Id_Prod", &sche::Id_Prod},
                                      {"QT", &sche::Qt},
                                      {"Target", &sche::Target},
                                      {"SetupTime", &sche::SetupTime},
                                      {"CycleT", &sche::CycleT},
                                      {"CycleQ", &sche::CycleQ},
                                      {"TeardownTime", &sche::TeardownTime},
                                      {"DueDate", &sche::DueDate},
                                      {"Status", &sche::Status},
                                      {"Started", &sche::Started},
                                      {"Ended", &sche::Ended},
                                      {"Comment", &sche::Comment},
                                      {"Ref", &sche::Ref},
                                      {"Id_Author", &sche::Id_Author},
                                      {"Created", &sche::Created},
                                      {"Id_Mod", &sche::Id_Mod},
                                      {"Modified", &sche::Modified},
                                      {"Link", &sche::Link},
                                      {"URL", &sche::Url, nullptr, ColumnKind::Address},
                                      {"Id_TU", &sche::Id_TU},
                                      {"Id_Sche", &sche::Id_Sche},
                                      {"Work", &sche::Work},
                                      {"WBS", &sche::WBS},
                                      {"Esti", &sche::Esti},
                                      {"DisableNotif", &sche::DisableNotif},
                                      {"Planning", &sche::Planning},
                                      {"IFlag", &sche::iFlag},
                                      {"IDateTime", &sche::iDateTime},
                                      {"EstiDateTime", &sche::EstiDateTime},
                                      {"Id_Line", &sche::Id_Line},
                                      {"DueDateCalc", &sche::DueDateCalc},
                                      {"Recurring", &sche::Recurring},
                                      {"EstiMethod", &sche::EstiMethod}});
    }

    QString Machine() const { return VarnekUtiCommon::WithoutStamp(MachDate); }

    bool GetRecordById(const QString &id);
    // The first order that the machine has in a status now; without one the record is emptied.
    bool ProcessHasOrderInStatus(const QString &machine, int status);
    // Target, quantity, comment and due date of an order on a machine; without one the record is emptied.
    bool GetCurrentInfoByOrderIdAndProcess(const QString &orderId, const QString &machine);
};

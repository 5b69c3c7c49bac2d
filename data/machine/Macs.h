// What a machine is doing now (table Macs): one row a machine, written by the central station. Programs
// create and delete the row, plan the next time usage and raise requests in QuickUpd.
#pragma once
#include "data/machine/SignalRoles.h"

struct Macs : SignalRoles {
    QString Id;        // machine
    QString NextPiece; // stamp of the next expected result
    QString Limit;
    QString Id_TUnext;  // follows the current time usage
    QString Id_TUlimit; // until when the current one runs; empty: no limit
    QString Id_TUSince;
    QString Id_TU;
    QString Id_TU_ProdSince;
    QString Id_TU_Prod;
    QString PNSince;
    QString PN; // order number running now
    QString Id_ProdSince;
    QString Id_Prod;
    quint8 GQT_Col = 0;  // colour role of the request for a good quantity
    qint32 QuickUpd = 0; // see QuickUpdSet
    QString QUDateTime;
    float CycleT = 0;
    float CycleQ = 0;
    QString SPCReq;
    QString LastSentPR;
    QString LastResultId;
    QString LastResultWhen;
    quint8 LastResultPaused = 0;
    QString LastResultId_Paused;
    QString LastResultModified;
    quint8 TUTypeCurrent = 0;
    float AvgCycleT = 0;
    float AvgCycleQ = 0;

    static constexpr const char *table = "Macs";
    static constexpr auto columns() {
        return record::joined<Macs>(
            record::columns<Macs>({{"Id", &Macs::Id},
                                   {"NextPiece", &Macs::NextPiece},
                                   {"Limit", &Macs::Limit},
                                   {"Id_TUnext", &Macs::Id_TUnext},
                                   {"Id_TUlimit", &Macs::Id_TUlimit},
                                   {"Id_TUSince", &Macs::Id_TUSince},
                                   {"Id_TU", &Macs::Id_TU},
                                   {"Id_TU_ProdSince", &Macs::Id_TU_ProdSince},
                                   {"Id_TU_Prod", &Macs::Id_TU_Prod},
                                   {"PNSince", &Macs::PNSince},
                                   {"PN", &Macs::PN},
                                   {"Id_ProdSince", &Macs::Id_ProdSince},
                                   {"Id_Prod", &Macs::Id_Prod}}),
            SignalRoles::columns(),
            record::columns<Macs>({{"GQT_Col", &Macs::GQT_Col},
                                   {"QuickUpd", &Macs::QuickUpd},
                                   {"QUDateTime", &Macs::QUDateTime},
                                   {"CycleT", &Macs::CycleT},
                                   {"CycleQ", &Macs::CycleQ},
                                   {"SPCReq", &Macs::SPCReq},
                                   {"LastSentPR", &Macs::LastSentPR},
                                   {"LastResultId", &Macs::LastResultId},
                                   {"LastResultWhen", &Macs::LastResultWhen},
                                   {"LastResultPaused", &Macs::LastResultPaused},
                                   {"LastResultId_Paused", &Macs::LastResultId_Paused},
                                   {"LastResultModified", &Macs::LastResultModified},
                                   {"TUTypeCurrent", &Macs::TUTypeCurrent},
                                   {"AvgCycleT", &Macs::AvgCycleT},
                                   {"AvgCycleQ", &Macs::AvgCycleQ}}));
    }

    // --- The record (Macs.cpp)
    // Columns that lists add behind those of the table; whoever asks for them fills them.
    struct Extras {
        bool area = false;
        bool description = false;
        bool fields = false;
        bool planning = false;
        bool shift = false;
    };
    static QString Properties(const Extras &extras);
    static QString Properties() { return Properties(Extras()); }
    static QString FieldTypes(const Extras &extras); // "String" or "Number" for each

    bool GetRecordById(const QString &machine);
    static QStringList Load(const QString &machine = {});   // rows of all columns, numbers with a point
    static QStringList LoadId(const QStringList &machines); // those that have a row, in the given order
    // As the central station has last seen the machine. Who records or decides something asks
    // modMain::GetMachineActiveProduction and GetMachineTimeUsageAt.
    static QString GetRecordTimeUsageSince(const QString &machine);
    static QString GetRecordPNAct(const QString &machine);

    void MaxMacs(const Macs &other); // raises the colour roles (not GQT_Col) to the other's
    static bool Create(const QString &machine);
    static void DeleteByMach(const QString &machine);

    // A missing key or a value that does not fit throws; what came before it is set.
    QString ExportToJSON() const;
    void ImportFromJSON(const QString &json);

    // --- Short exchanges with the central station (Macs_quick.cpp)
    // Bits of QuickUpd: 0 update wanted; for good, scrap and rework quantity 1-3 request, 4-6 taken up, 7-9
    // done. A bit is seen by others only after the outermost commit.
    static int QuickUpdGet(const QString &machine);
    static bool QuickUpdSet(const QString &machine, int bit, bool set);
    static bool QuickUpdClearAllSendProdBits(const QString &machine); // 1 to 9
    static bool TimeUsageNextUpdate(const QString &machine, const QString &next, const QString &limit);
    static QString SPCReqGet(const QString &machine);
    // Fill only NextPiece, Limit and the colour roles (without GQT_Col); false without a row.
    bool GetRecord_Colours(const QString &machine);
    static QList<Macs> getDevice_Colours(); // of the machines of this terminal
    // Fills only the last result, PN and Id_Prod with their stamps; false without a row.
    bool getDataForMachineActPr(const QString &machine);
};

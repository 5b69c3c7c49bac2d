// Monitors (table Moni): each reads one signal of the plant and says what it means for a machine.
#pragma once
#include "core/db/Record.h"

// A plain value that mirrors one row: columns() pairs the members with their database columns, and
// the enumerations name the codes that the small integer members carry. These are quint8, so a
// code has to stay within 0 to 255.
struct Moni {
    // The numbers are data in existing rows, so an entry can be added but not renumbered. A record
    // that was just built has 0 in Id_Vendor, which is none of these and differs from NoVendor.
    enum Vendor { // how it is read
        Manual = 4,
        Vision = 5,
        OPCDA = 8,
        VisionIP = 9,
        tarskHIP = 11,
        OPCUA = 12,
        tarskBOX_1 = 13,
        tarskSIM_1 = 14,
        MQTT = 15,
        NoVendor = 255
    };
    // Counts from 1, so 0 is no kind.
    enum SignalKind { Counter = 1, Signal = 2, UDL = 3 };
    // The codes have gaps: 4, 11, 15 to 33 and 38 to 42 have no name here, and such a code, say
    // 20, is a plain signal. As Production is 0, a record whose SType was not set carries the code
    // of production.
    enum SignalType { // those with a meaning of their own; the others are signals
        Production = 0,
        Scrap = 1,
        Rework = 2,
        Consumption = 3,
        AvailableProduction = 5,
        Saturation = 6,
        ProductionPulse = 7,
        ScrapPulse = 8,
        ReworkPulse = 9,
        OnOff = 10,
        GoodOfScrap = 12,
        GoodOfRework = 13,
        GoodOfBoth = 14,
        LifeBit = 34,
        Justify = 35,
        JustifyAlways = 36,
        ResultChange = 37,
        MeasureOfResult = 43,
        ResultId = 44,
        Measure = 45
    };

    qint32 Id = 0; // given by the database
    QString Host;  // the computer that reads it
    QString Id_Devi;
    QString OpcServer;
    quint8 Id_Vendor = 0;
    QString URL;
    // One column with three uses; which of them applies depends on how the monitor is read.
    QString DCOM; // OPC UA endpoint, OPC DA program or MQTT template
    QString Topic;
    QString Item;
    quint8 SType = 0;
    QString Desc;
    QString Id_Mach; // empty: of no machine
    quint8 Qn = 0;   // 0 the total, else a variable of the machine's calculation
    QString Id_CoTy;
    quint8 PType = 0;
    double MinSpeed = 0; // percent of the nominal speed
    double MinCycle = 0; // percent
    quint8 Reset = 0;
    qint64 ResetEv = 0;
    QString Id_Prog;
    QString Id_Meas;
    // With this default a new record starts switched off until a value is set.
    quint8 Trace = 0; // 0: switched off
    quint8 StoreDB = 0;
    // What the monitor service has written and read, with stamps and their milliseconds.
    QString ValWrite;
    QString UpdWrite;
    QString UpdWritten;
    QString Val;
    QString Upd;
    // Belongs to the stamp in Upd, as mlsSent does to UpdSent; two readings within one second can
    // be put in order only with both parts.
    qint32 mls = 0;
    QString LastRef;
    QString ValSent;
    QString UpdSent;
    qint32 mlsSent = 0;
    // Its column is called UDL. The member can't be, because the enumerator UDL of SignalKind
    // already takes that name in this struct.
    quint8 ToUDL = 0;
    QString Since;
    quint8 SendDesc = 0;
    QString ResSuff;
    quint8 Id_Even = 0;
    double Deadband = 0; // percent
    qint64 Delay = 0;    // seconds
    QString User;
    QString Password;

    // Written without the z9 that hand-written SQL puts before table names.
    static constexpr const char *table = "Moni";
    // The text is the column's name in the database, the pointer the member that takes its value.
    // A member can be renamed freely as long as its text stays; one that is left out of this list
    // is not carried between the record and the table.
    static constexpr auto columns() {
        // The entry for URL alone has a kind of its own; its nullptr just fills the optional third
        // place before it.
        return record::columns<Moni>({{"Id", &Moni::Id},
                                      {"Host", &Moni::Host},
                                      {"Id_Devi", &Moni::Id_Devi},
                                      {"OpcServer", &Moni::OpcServer},
                                      {"Id_Vendor", &Moni::Id_Vendor},
                                      {"URL", &Moni::URL, nullptr, ColumnKind::Address},
                                      {"DCOM", &Moni::DCOM},
                                      {"Topic", &Moni::Topic},
                                      {"Item", &Moni::Item},
                                      {"SType", &Moni::SType},
                                      {"Desc", &Moni::Desc},
                                      {"Id_Mach", &Moni::Id_Mach},
                                      {"Qn", &Moni::Qn},
                                      {"Id_CoTy", &Moni::Id_CoTy},
                                      {"PType", &Moni::PType},
                                      {"MinSpeed", &Moni::MinSpeed},
                                      {"MinCycle", &Moni::MinCycle},
                                      {"Reset", &Moni::Reset},
                                      {"ResetEv", &Moni::ResetEv},
                                      {"Id_Prog", &Moni::Id_Prog},
                                      {"Id_Meas", &Moni::Id_Meas},
                                      {"Trace", &Moni::Trace},
                                      {"StoreDB", &Moni::StoreDB},
                                      {"ValWrite", &Moni::ValWrite},
                                      {"UpdWrite", &Moni::UpdWrite},
                                      {"UpdWritten", &Moni::UpdWritten},
                                      {"Val", &Moni::Val},
                                      {"Upd", &Moni::Upd},
                                      {"mls", &Moni::mls},
                                      {"LastRef", &Moni::LastRef},
                                      {"ValSent", &Moni::ValSent},
                                      {"UpdSent", &Moni::UpdSent},
                                      {"mlsSent", &Moni::mlsSent},
                                      {"UDL", &Moni::ToUDL},
                                      {"Since", &Moni::Since},
                                      {"SendDesc", &Moni::SendDesc},
                                      {"ResSuff", &Moni::ResSuff},
                                      {"Id_Even", &Moni::Id_Even},
                                      {"Deadband", &Moni::Deadband},
                                      {"Delay", &Moni::Delay},
                                      {"User", &Moni::User},
                                      {"Password", &Moni::Password}});
    }
};

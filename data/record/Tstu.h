// Periods that a machine spent in a time usage (table TSTU). The periods of one machine follow each other
// without gaps; the last one is open.
#pragma once
#include "core/db/Record.h"

struct Tstu {
    QString Id;        // machine state period: stamp, three letters, device
    QString MachDate;  // machine and start stamp
    QString Id_TU;     // time usage
    QString EndTime;   // end, empty while open
    qint32 Secs = 0;   // duration, 0 while open
    QString Id_Author; // person who created it, or CENTRAL
    QString Created;   // creation stamp
    QString Id_Mod;    // person of the last change, empty never
    QString Modified;  // stamp of the last change, empty never
    QString Link;      // message about it: Regi and its id
    QString Notified;  // notification mark
    QString Id_Sync;   // ERP id; leading * refused, empty not reported

    static constexpr const char *table = "TSTU";
    static constexpr auto columns() {
        return record::columns<Tstu>({{"Id", &Tstu::Id},
                                      {"MachDate", &Tstu::MachDate},
                                      {"Id_TU", &Tstu::Id_TU},
                                      {"EndTime", &Tstu::EndTime},
                                      {"Secs", &Tstu::Secs},
                                      {"Id_Author", &Tstu::Id_Author},
                                      {"Created", &Tstu::Created},
                                      {"Id_Mod", &Tstu::Id_Mod},
                                      {"Modified", &Tstu::Modified},
                                      {"Link", &Tstu::Link},
                                      {"Notified", &Tstu::Notified},
                                      {"Id_Sync", &Tstu::Id_Sync}});
    }

    QString Id_Process() const { return VarnekUtiCommon::WithoutStamp(MachDate); }
    QString StartTime() const { return VarnekUtiCommon::StampOf(MachDate); }

    static constexpr int AnyType = 5;
    // The period that holds at a moment; with a type the last one of that type which began until then.
    bool GetStatusByTime(const QString &machine, const QString &dateTime, int type = AnyType);
    // The last period that ended until then, or is open.
    bool GetStatusByEndTime(const QString &machine, const QString &dateTime);
    // In what the machine produced at a moment, "0" when unknown. Without a moment the time of day of the
    // limit counts, on the day of the start or the next one.
    static QString ActTU(const QString &dateTime, const QString &limit, const QString &start,
                         const QString &machine);
    // Every period that touches the time from one stamp up to another, in order.
    static QList<Tstu> LoadPeriod(const QString &machine, const QString &from, const QString &to);
};

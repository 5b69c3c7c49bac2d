// Periods in which a machine used up too much or too little (table TsTc).
#pragma once
#include "core/db/Record.h"

struct tstc {
    QString Id;
    QString MachDate;  // machine and start stamp
    QString Id_CoTy;   // consumption type
    QString Id_ComI;   // issue code; 0, or FAI not justified yet
    QString EndTime;   // end, empty while open
    qint32 Secs = 0;   // duration, 0 while open
    QString Id_Author; // person who created it, or CENTRAL
    QString Created;   // creation stamp
    QString Id_Mod;    // person of the last change, empty never
    QString Modified;  // stamp of the last change, empty never
    QString Link;      // linked record, empty none
    QString Notified;  // notification mark

    static constexpr const char *table = "TsTc";
    static constexpr auto columns() {
        return record::columns<tstc>({{"Id", &tstc::Id},
                                      {"MachDate", &tstc::MachDate},
                                      {"Id_CoTy", &tstc::Id_CoTy},
                                      {"Id_ComI", &tstc::Id_ComI},
                                      {"EndTime", &tstc::EndTime},
                                      {"Secs", &tstc::Secs},
                                      {"Id_Author", &tstc::Id_Author},
                                      {"Created", &tstc::Created},
                                      {"Id_Mod", &tstc::Id_Mod},
                                      {"Modified", &tstc::Modified},
                                      {"Link", &tstc::Link, nullptr, ColumnKind::Key},
                                      {"Notified", &tstc::Notified}});
    }

    // Selects those of a time, also what began before and reaches into it.
    static QString reachesInto(const QString &machine, const QString &from, const QString &to);
    // Those, also where they have gone to history. The condition begins with AND. Throws when the database
    // doesn't answer.
    static QList<tstc> LoadByPeriod(const QString &machine, const QString &from, const QString &to,
                                    const QString &condition = {});
    // Somebody is still to say why.
    bool isPending() const;
    // When the machine's first unjustified issue after the stamp began; empty when there is none until now.
    static QString MachFindFirstFAI(const QString &machine, const QString &dateTime);
};

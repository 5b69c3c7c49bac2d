// Predicted stops (table Envi), written by the prediction service: with which probability a machine will
// enter a time usage, and when.
#pragma once
#include "core/db/Record.h"

struct Envi {
    QString Id;
    QString MachDate; // machine and predicted stamp
    QString Id_TU;
    QString Created;
    float Prob = 0; // 1 = 100 %
    float Error = 0;
    quint8 Notified = 0; // 0: not to be shown
    QString Viewed;      // when a person has seen it
    QString Id_Pers_Viewed;

    static constexpr const char *table = "Envi";
    static constexpr auto columns() {
        return record::columns<Envi>({{"Id", &Envi::Id},
                                      {"MachDate", &Envi::MachDate},
                                      {"Id_TU", &Envi::Id_TU},
                                      {"Created", &Envi::Created},
                                      {"Prob", &Envi::Prob},
                                      {"Error", &Envi::Error},
                                      {"Notify", &Envi::Notified},
                                      {"Viewed", &Envi::Viewed},
                                      {"Id_Pers_Viewed", &Envi::Id_Pers_Viewed}});
    }

    // The most probable one at the next predicted time within four hours. False when there is none that
    // nobody has seen.
    bool GetTU(const QString &machine, const QString &now);
    static bool MarkAsViewed(const QString &id, const QString &person);
};

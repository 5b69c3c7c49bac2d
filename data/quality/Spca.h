// Alerts about measured values (table SPCa): what was found for a measure of a product on a machine.
#pragma once
#include "core/db/Record.h"

struct Spca {
    enum Kind : quint8 { LotRejected = 7, SamplesMissing = 8, ToJustify = 9 };

    QString Id;
    QString DateTime; // the moment it speaks about
    quint8 Type = 0;
    QString Id_Proc;
    QString Id_Prod;
    QString Id_Prog;
    QString Id_Meas;
    QString Params; // by kind: lot; missing samples and lot; justification
    QString Notified;
    quint8 Viewed = 0;
    quint8 Done = 0;

    static constexpr const char *table = "SPCa";
    static constexpr auto columns() {
        return record::columns<Spca>({{"Id", &Spca::Id},
                                      {"DateTime", &Spca::DateTime},
                                      {"Type", &Spca::Type},
                                      {"Id_Proc", &Spca::Id_Proc},
                                      {"Id_Prod", &Spca::Id_Prod},
                                      {"Id_Prog", &Spca::Id_Prog},
                                      {"Id_Meas", &Spca::Id_Meas},
                                      {"Params", &Spca::Params},
                                      {"Notified", &Spca::Notified},
                                      {"Viewed", &Spca::Viewed},
                                      {"Done", &Spca::Done}});
    }

    QString GetId2() const; // with all that it belongs to
    // The earliest one that nobody has viewed, on a machine whose measures are followed.
    bool GetFirst();
    // The latest one of that kind and measure in the period, without its end.
    bool SearchJust(const Spca &wanted, const QString &from, const QString &to);
    static bool JustifyAlert(const QString &id, const QString &text);
};

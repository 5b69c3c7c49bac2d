// Alerts about measured values (table SPCa): what was found for a measure of a product on a machine.
#pragma once
#include "core/db/Record.h"

#include <optional>

struct Spca {
    enum Kind : quint8 {
        ValuesRise = 3, // in time
        ValuesFall,
        AboveCentre,
        BelowCentre,
        LotRejected,
        SamplesMissing,
        ToJustify
    };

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
    // How values drift away; empty for other kinds.
    static QString tendencyText(int kind);
    // Of an alert about missing samples. The lot may hold commas.
    QString missingSamples() const { return Params.section(u',', 0, 0); }
    QString lotWithMissing() const { return Params.section(u',', 1); }

    // The earliest one that nobody has viewed, on a machine whose measures are followed.
    bool GetFirst();
    // The latest one of that kind and measure in the period, without its end.
    bool SearchJust(const Spca &wanted, const QString &from, const QString &to);
    static bool JustifyAlert(const QString &id, const QString &text) { return UpdateAlert(id, text); }

    // --- Lots. The alerts tell of which kind and measure, and for missing samples of which lot.
    // One that nobody has viewed comes first.
    static std::optional<Spca> AlertExists(const Spca &wanted);
    // False also when there is one already that nobody has viewed.
    static bool CreateAlert(Spca alert);
    static bool UpdateAlert(const QString &id, const QString &params);
    // The earliest one about the lot that speaks of another moment.
    static bool DeleteAlertByLot(const Spca &present);
    static bool DeleteRecord(const QString &id); // it stays, as viewed

    // --- Measures that somebody still has to take
    // Those on the machine, since a moment if one is given, earliest first.
    static QList<Spca> MeasuresNotDone(const QString &machine, const QString &since, const QString &product);
    static bool MeasureDone(const QString &id);
};

// What a product changes on a machine (table MaPr): limits of its indicators, equivalence and weight.
#pragma once
#include "core/db/Record.h"
#include "data/machine/Targets.h"

struct Mapr : Targets {
    QString Id;       // machine-product
    float Equiv = 0;  // equivalent units of one counted unit
    float Weight = 0; // kilograms of one equivalent unit

    static constexpr const char *table = "MaPr";
    static constexpr auto columns() {
        return record::joined<Mapr>(
            record::columns<Mapr>({{"Id", &Mapr::Id}}), Targets::columns(),
            record::columns<Mapr>({{"Equiv", &Mapr::Equiv, "equivalence"}, {"Weight", &Mapr::Weight}}));
    }

    // The weight. Without a row the product's own values count; without those 0 and an equivalence of 1. The
    // factor that an owner of fields has multiplies the equivalence.
    static double GetWeightAndEquiv(const QString &machine, const QString &product, double &equiv,
                                    const QString &fieldOwner = {});
    // Many only have an equivalence: then the machine's limits hold.
    bool hasTargets() const;
    // Without any false.
    static bool GetTargets(const QString &machine, const QString &product, Targets &targets);
};

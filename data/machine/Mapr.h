// What a product changes on a machine (table MaPr): limits of its indicators, equivalence and weight.
#pragma once
#include "core/db/Record.h"
#include "data/machine/Targets.h"

struct Mapr {
    QString Id; // machine-product
    float Y0 = 0;
    float G0 = 0;
    float y1 = 0;
    float G1 = 0;
    float y2 = 0;
    float G2 = 0;
    float Y3 = 0;
    float G3 = 0;
    float Y4 = 0;
    float G4 = 0;
    float Y5 = 0;
    float G5 = 0;
    float Y6 = 0;
    float G6 = 0;
    float Y7 = 0;
    float G7 = 0;
    float Equiv = 0;  // equivalent units of one counted unit
    float Weight = 0; // kilograms of one equivalent unit

    static constexpr const char *table = "MaPr";
    static constexpr auto columns() {
        return std::tuple{Column{"Id", &Mapr::Id},        Column{"Y0", &Mapr::Y0},
                          Column{"G0", &Mapr::G0},        Column{"Y1", &Mapr::y1},
                          Column{"G1", &Mapr::G1},        Column{"Y2", &Mapr::y2},
                          Column{"G2", &Mapr::G2},        Column{"Y3", &Mapr::Y3},
                          Column{"G3", &Mapr::G3},        Column{"Y4", &Mapr::Y4},
                          Column{"G4", &Mapr::G4},        Column{"Y5", &Mapr::Y5},
                          Column{"G5", &Mapr::G5},        Column{"Y6", &Mapr::Y6},
                          Column{"G6", &Mapr::G6},        Column{"Y7", &Mapr::Y7},
                          Column{"G7", &Mapr::G7},        Column{"Equiv", &Mapr::Equiv, "equivalence"},
                          Column{"Weight", &Mapr::Weight}};
    }
    static QString Properties(); // header of the rows of Load

    // Product, description, first letter of its type and the values, for the products that begin so.
    static QStringList Load(const QString &machine, const QString &language,
                            const QString &productPrefix = {});
    // The weight. Without a row the product's own values count; without those 0 and an equivalence of 1.
    static double GetWeightAndEquiv(const QString &machine, const QString &product, double &equiv);
    // Without a row false and zeros.
    static bool GetTargets(const QString &machine, const QString &product, Targets &targets);

    bool Create(QString *error = nullptr) const;
    static bool Delete(const QString &id, QString *error = nullptr);
};

// Products (table Prod): what machines make and use up.
#pragma once
#include "core/common/Descriptions.h"
#include "core/db/Record.h"

struct Prod : Descriptions {
    QString Id;            // product, upper case, no - or comma
    quint8 ProdType = 0;   // 0 product,1 scrap,2 rework
    float Equiv = 0;       // base units of one unit
    float Weight = 0;      // kilograms of one base unit
    QString Url;           // links, caption=address, comma list
    quint8 Group = 0;      // 1 groups other products
    float Y0 = 0;          // yellow threshold of availability
    float G0 = 0;          // green threshold of availability
    float Y1 = 0;          // yellow threshold of performance
    float G1 = 0;          // green threshold of performance
    float Y2 = 0;          // yellow threshold of quality
    float G2 = 0;          // green threshold of quality
    float Y3 = 0;          // yellow threshold of operative availability
    float G3 = 0;          // green threshold of operative availability
    float Y4 = 0;          // yellow threshold of number of failures, at most
    float G4 = 0;          // green threshold of number of failures, at most
    float Y5 = 0;          // yellow threshold of MTBF, at least
    float G5 = 0;          // green threshold of MTBF, at least
    float Y6 = 0;          // yellow threshold of MTTR, at most
    float G6 = 0;          // green threshold of MTTR, at most
    float Y7 = 0;          // yellow threshold of OCE
    float G7 = 0;          // green threshold of OCE
    quint8 InPct = 0;      // 1 quantities are fractions shown in percent
    quint8 InterIgn = 0;   // 1 left out of the ERP interface
    float Replacement = 0; // replacement time, seconds
    float Expiration = 0;  // expiration time, seconds
    float MinStock = 0;    // minimum stock
    quint8 Recurring = 0;  // 1 may have recurring orders

    static constexpr const char *table = "Prod";
    static constexpr auto columns() {
        return std::tuple{Column{"Id", &Prod::Id},
                          Column{"Desc_de", &Prod::Desc_de},
                          Column{"Desc_en", &Prod::Desc_en},
                          Column{"Desc_es", &Prod::Desc_es},
                          Column{"Desc_it", &Prod::Desc_it},
                          Column{"Desc_pt", &Prod::Desc_pt},
                          Column{"Desc_sk", &Prod::Desc_sk},
                          Column{"Desc_zh", &Prod::Desc_zh},
                          Column{"ProdType", &Prod::ProdType},
                          Column{"Equiv", &Prod::Equiv},
                          Column{"Weight", &Prod::Weight},
                          Column{"URL", &Prod::Url, nullptr, ColumnKind::Address},
                          Column{"Group", &Prod::Group},
                          Column{"Y0", &Prod::Y0},
                          Column{"G0", &Prod::G0},
                          Column{"Y1", &Prod::Y1},
                          Column{"G1", &Prod::G1},
                          Column{"Y2", &Prod::Y2},
                          Column{"G2", &Prod::G2},
                          Column{"Y3", &Prod::Y3},
                          Column{"G3", &Prod::G3},
                          Column{"Y4", &Prod::Y4},
                          Column{"G4", &Prod::G4},
                          Column{"Y5", &Prod::Y5},
                          Column{"G5", &Prod::G5},
                          Column{"Y6", &Prod::Y6},
                          Column{"G6", &Prod::G6},
                          Column{"Y7", &Prod::Y7},
                          Column{"G7", &Prod::G7},
                          Column{"InPct", &Prod::InPct},
                          Column{"InterIgn", &Prod::InterIgn},
                          Column{"Replacement", &Prod::Replacement},
                          Column{"Expiration", &Prod::Expiration},
                          Column{"MinStock", &Prod::MinStock},
                          Column{"Recurring", &Prod::Recurring}};
    }

    static constexpr int NoType = 255;

    bool GetRecord(const QString &id);
    static int GetType(const QString &id); // NoType without a row
    // The weight; without a row 0, and the equivalence stays as it is.
    static double GetWeightAndEquiv(const QString &id, double &equiv);
};

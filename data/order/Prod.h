// Products (table Prod): what machines make and use up.
#pragma once
#include "core/common/Descriptions.h"
#include "data/machine/Targets.h"

struct Prod : Descriptions, Targets {
    QString Id;            // product, upper case, no - or comma
    quint8 ProdType = 0;   // 0 product,1 scrap,2 rework
    float Equiv = 0;       // base units of one unit
    float Weight = 0;      // kilograms of one base unit
    QString Url;           // links, caption=address, comma list
    quint8 Group = 0;      // 1 groups other products
    quint8 InPct = 0;      // 1 quantities are fractions shown in percent
    quint8 InterIgn = 0;   // 1 left out of the ERP interface
    float Replacement = 0; // replacement time, seconds
    float Expiration = 0;  // expiration time, seconds
    float MinStock = 0;    // minimum stock
    quint8 Recurring = 0;  // 1 may have recurring orders

    static constexpr const char *table = "Prod";
    static constexpr auto columns() {
        return record::joined<Prod>(record::columns<Prod>({{"Id", &Prod::Id}}), Descriptions::columns(),
                                    record::columns<Prod>({{"ProdType", &Prod::ProdType},
                                                           {"Equiv", &Prod::Equiv},
                                                           {"Weight", &Prod::Weight},
                                                           {"URL", &Prod::Url, nullptr, ColumnKind::Address},
                                                           {"Group", &Prod::Group}}),
                                    Targets::columns(),
                                    record::columns<Prod>({{"InPct", &Prod::InPct},
                                                           {"InterIgn", &Prod::InterIgn},
                                                           {"Replacement", &Prod::Replacement},
                                                           {"Expiration", &Prod::Expiration},
                                                           {"MinStock", &Prod::MinStock},
                                                           {"Recurring", &Prod::Recurring}}));
    }

    static constexpr int NoType = 255;

    bool GetRecord(const QString &id);
    static int GetType(const QString &id); // NoType without a row
    // The weight; without a row 0, and the equivalence stays as it is.
    static double GetWeightAndEquiv(const QString &id, double &equiv);
};

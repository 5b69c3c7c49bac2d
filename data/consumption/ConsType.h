// What machines and persons use up (table CoTy): energy, water, money and the like.
#pragma once
#include "core/db/Record.h"

struct ConsType {
    QString Id;           // upper case, no -
    QString Desc;         // description
    float Equiv = 0;      // equivalence factor
    QString Id_Unit;      // unit
    quint8 Cost = 0;      // 1 cost type, only role 29 sees it
    QString Id_Curr;      // currency
    quint8 Auto = 0;      // 1 recorded automatically
    quint8 Incentive = 0; // 1 incentive

    static constexpr const char *table = "CoTy";
    static constexpr auto columns() {
        return record::columns<ConsType>({{"Id", &ConsType::Id},
                                          {"Desc", &ConsType::Desc},
                                          {"Equiv", &ConsType::Equiv},
                                          {"Id_Unit", &ConsType::Id_Unit},
                                          {"Cost", &ConsType::Cost},
                                          {"Id_Curr", &ConsType::Id_Curr},
                                          {"Auto", &ConsType::Auto},
                                          {"Incentive", &ConsType::Incentive}});
    }

    QString ToString() const; // a row of all columns, with X for flags that are set
    bool InsertDB() const;
    bool UpdateDB() const;
};

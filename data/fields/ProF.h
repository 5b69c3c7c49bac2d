// Definitions of the user-defined fields of products, standards, machines and areas (table ProF).
#pragma once
#include "core/db/Record.h"

struct ProF {
    QString Id;            // field definition
    QString Id2;           // product, standard (MTP2.Id), machine, area; empty: numbering
    qint16 Order = 0;      // place among the fields of the owner
    QString Var;           // variable name
    QString Desc;          // label
    QString Values;        // default value, value source or number template
    quint8 FType = 0;      // value type 0-23: 7 choice,8 link,12 choices,15 numbering,16 button
    quint8 Mandat = 0;     // 0 if empty,1 always,2 no,3 order or output,4 on finish,5 forced
    QString Id_Comb;       // value list (Comb) of types 7 and 12
    quint8 IO = 0;         // 0 order,1 input,2 output,3 1+2,4 any,5 0+1,6 0+2
    QString Id_Calc;       // calculation (Calc), empty none
    quint8 FClass = 0;     // 0 generic,1 unit,2 CycleT,3 CycleQ,4 lot,5-18 place,19,20 factor
    qint16 MaxLength = 0;  // longest value, 1 to 341
    quint8 Calculated = 0; // 1 computed
    quint8 Locked = 0;     // 1 read-only
    quint8 Inherits = 0;   // 1 takes the value of the generic field
    quint8 Stock = 0;      // 1 tells stock apart

    static constexpr const char *table = "ProF";
    static constexpr auto columns() {
        return record::columns<ProF>({{"Id", &ProF::Id},
                                      {"Id2", &ProF::Id2},
                                      {"Order", &ProF::Order},
                                      {"Var", &ProF::Var},
                                      {"Desc", &ProF::Desc},
                                      {"Values", &ProF::Values},
                                      {"FType", &ProF::FType},
                                      {"Mandat", &ProF::Mandat},
                                      {"Id_Comb", &ProF::Id_Comb},
                                      {"IO", &ProF::IO},
                                      {"Id_Calc", &ProF::Id_Calc},
                                      {"FClass", &ProF::FClass},
                                      {"MaxLength", &ProF::MaxLength},
                                      {"Calculated", &ProF::Calculated},
                                      {"Locked", &ProF::Locked},
                                      {"Inherits", &ProF::Inherits},
                                      {"Stock", &ProF::Stock}});
    }
};

// What is measured on a product within a program (table Meas). Each change of its settings is a new version,
// whose id ends with the stamp since when it holds.
#pragma once
#include "core/db/Record.h"

struct Meas {
    QString Id; // product-program-measure-stamp
    QString Desc;
    qint16 SizeSb = 0; // values of one sample
    float Res = 0;
    float CPK = 0;
    QString Link;
    float UL = 0; // tolerance
    float LL = 0;
    float UCL = 0; // control
    float LCL = 0;
    float UAL = 0; // alarm
    float LAL = 0;
    QString Id_Sour;
    quint8 AutoLim = 0;
    QString Id_Mach;
    qint16 Every = 0; // minutes between two samples; 0: not periodic
    qint32 Color = 0;
    quint8 Validations = 0;
    QString FieldVar;
    quint8 IgnCheck = 0;
    quint8 Events = 0;

    static constexpr const char *table = "Meas";
    static constexpr auto columns() {
        return record::columns<Meas>({{"Id", &Meas::Id},
                                      {"Desc", &Meas::Desc},
                                      {"SizeSb", &Meas::SizeSb},
                                      {"Res", &Meas::Res},
                                      {"CPK", &Meas::CPK},
                                      {"Link", &Meas::Link, nullptr, ColumnKind::Address},
                                      {"UL", &Meas::UL},
                                      {"LL", &Meas::LL},
                                      {"UCL", &Meas::UCL},
                                      {"LCL", &Meas::LCL},
                                      {"UAL", &Meas::UAL},
                                      {"LAL", &Meas::LAL},
                                      {"Id_Sour", &Meas::Id_Sour},
                                      {"AutoLim", &Meas::AutoLim},
                                      {"Id_Mach", &Meas::Id_Mach},
                                      {"Every", &Meas::Every},
                                      {"Color", &Meas::Color},
                                      {"Validations", &Meas::Validations},
                                      {"FieldVar", &Meas::FieldVar},
                                      {"IgnCheck", &Meas::IgnCheck},
                                      {"Events", &Meas::Events}});
    }
};

// What is measured on a product within a program (table Meas). Each change of its settings is a new version,
// whose id ends with the stamp since when it holds.
#pragma once
#include "core/db/Record.h"

#include <optional>

struct Meas {
    enum Validation { LotCheck = 0 }; // bits of Validations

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
    // Parts of the id; empty when it has fewer than four.
    QString Id_Prog() const { return part(1); }
    QString Id_Meas() const { return part(2); }
    QString Unit() const; // of its source

    // Limits that are equal were never set; but where tolerance and control limits are all the same, just
    // that value is right: 1 for yes, or no crack at all. Six zeros check nothing.
    bool allowsOneValue() const {
        return LL == UL && LCL == UL && UCL == UL && (UL != 0 || LAL != 0 || UAL != 0);
    }
    bool hasTolerance() const { return LL < UL || allowsOneValue(); }
    bool isOutOfControl(float value) const {
        return isOutside(value, LCL, UCL) || (allowsOneValue() && value != UCL);
    }
    bool hasControlLimits() const { return LCL < UCL; }
    bool hasAlarmLimits() const { return LAL < UAL; }
    bool isImpossible(float value) const { return isOutside(value, LAL, UAL); }

    // --- Lots: the value of a production field tells them apart, and samples of each must be good
    // (Meas_lots.cpp)

    // The measure that checks the lots of a field, as it holds at that moment.
    static std::optional<Meas> GetValidation_RD(const QString &product, const QString &machine,
                                                const QString &variable, const QString &stamp);
    // Which values the field took on the machine, the latest first, and the newest production with each.
    struct FieldValue {
        QString value;
        QString stamp;
    };
    static QList<FieldValue> GetFieldValues(const QString &variable, const QString &product,
                                            const QString &machine);

    // Judges the samples of the lot that was made at that moment. Alerts are raised for one that must be
    // rejected and for one that lacks samples; the operator is told, of missing samples only when the lot is
    // finished. Never within a transaction.
    struct LotToCheck {
        QString machine;
        QString product;
        QString program;
        QString measure;
        QString currentLot; // another one is finished; empty: nobody knows
        QString stamp;
        bool withTendency = false; // asks also why values drift away
    };
    struct MissingSamples {
        int count = 0;
        QString lot;
    };
    static MissingSamples SPCCheckAlerts_RD(const LotToCheck &check);

    // Fields that are saved have their lots checked.
    static void plugIn();

private:
    static bool isOutside(float value, float lower, float upper) {
        return lower < upper && (value < lower || value > upper);
    }
    QString part(int place) const { return Id.count(u'-') < 3 ? QString() : Id.section(u'-', place, place); }
};

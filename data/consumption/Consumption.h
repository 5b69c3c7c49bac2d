// What a machine used up at a moment (table TsCo): entered by hand, or caused by a production or a movement
// of material, to which the record then belongs.
#pragma once
#include "core/db/Record.h"

struct Tspr;

struct Consumption {
    QString Id;        // consumption record: stamp, three letters, device
    QString MachDate;  // machine and stamp
    float Cons = 0;    // quantity in the unit of the type
    QString Id_CoTy;   // consumption type
    QString Id_Pers;   // person it is booked for, empty none
    QString Id_Author; // person who created it, or CENTRAL
    QString Created;   // creation stamp
    QString Id_Mod;    // person of the last change, empty never
    QString Modified;  // stamp of the last change, empty never
    QString Link;      // causing record: TSPR or TSIO and its id, empty by hand

    static constexpr const char *table = "TsCo";
    static constexpr auto columns() {
        return record::columns<Consumption>({{"Id", &Consumption::Id},
                                             {"MachDate", &Consumption::MachDate},
                                             {"Cons", &Consumption::Cons},
                                             {"Id_CoTy", &Consumption::Id_CoTy},
                                             {"Id_Pers", &Consumption::Id_Pers},
                                             {"Id_Author", &Consumption::Id_Author},
                                             {"Created", &Consumption::Created},
                                             {"Id_Mod", &Consumption::Id_Mod},
                                             {"Modified", &Consumption::Modified},
                                             {"Link", &Consumption::Link, nullptr, ColumnKind::Key}});
    }
    QString GetDate() const { return VarnekUtiCommon::StampOf(MachDate); }
    QString ToString() const;

    bool InsertDB() const;
    bool UpdateDB() const;

    // --- What a product uses up follows its quantity (tables CoMd)
    struct Cause {
        QString table;  // TSPR or TSIO
        QString record; // its id
        QString product;
        double quantity = 0;
        QString machDate = {};
        int kind = 0; // 0 production,1 input,2 output,255 any
    };
    static Cause causeOf(const Tspr &made);
    // One record a consumption type; true when there is none.
    static bool CreateByLink(const Cause &cause, QString *error = nullptr) {
        return CreateByLink(QList{cause}, error);
    }
    static bool CreateByLink(const QList<Cause> &causes, QString *error = nullptr);
    // The quantity has changed; with another product or moment than the former ones everything is booked
    // anew, or only where something was booked. What somebody has corrected stays.
    struct Former {
        QString product;
        QString machDate;
    };
    static bool UpdateByLink(const Cause &cause, const Former &former = {}, bool onlyBooked = false);
    // Only the moment has changed.
    static bool MoveByLink(const QString &record, const QString &causeTable, const QString &machDate);
    static bool DeleteByLink(const QString &record,
                             const QString &causeTable); // the user is told when it fails
};

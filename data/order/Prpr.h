// What products are made of and with (table PrPr). Scrap and rework have their good product as input.
#pragma once
#include "core/db/Record.h"

struct Prpr {
    QString Id_Prod1;   // product the relation belongs to
    quint8 IO = 0;      // Id_Prod2 is 1 its input,2 its output
    QString Id_Prod2;   // related product
    float Qt = 0;       // quantity of the related product
    quint8 Confirm = 0; // 1 to be confirmed
    quint8 Produce = 0; // 1 produced with it

    static constexpr const char *table = "PrPr";
    static constexpr auto columns() {
        return record::columns<Prpr>({{"Id_Prod1", &Prpr::Id_Prod1},
                                      {"IO", &Prpr::IO},
                                      {"Id_Prod2", &Prpr::Id_Prod2},
                                      {"Qt", &Prpr::Qt},
                                      {"Confirm", &Prpr::Confirm},
                                      {"Produce", &Prpr::Produce}});
    }

    enum Direction { Input = 1, Output = 2 };
    // Scrap (type 1) or rework (2) of a product.
    static QStringList ProdBadRel(const QString &product, int type);
};

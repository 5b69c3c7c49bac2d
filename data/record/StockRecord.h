// What the plant has of each product, as the ERP interface writes it. Two tables have this form; screens add
// their quantities, and while the ERP system is blocked the second one counts alone. What tells lots apart
// are user-defined fields of the product, whose values belong to the stock record.
#pragma once
#include "core/db/Record.h"
#include "data/record/stockTotals.h"

struct StockRecord {
    QString Id;
    QString DateTime; // last update
    QString Id_Prod;
    double QT = 0;    // base units
    quint8 Alive = 0; // 0: does not count

    static constexpr auto columns() {
        return record::columns<StockRecord>({{"Id", &StockRecord::Id},
                                             {"DateTime", &StockRecord::DateTime},
                                             {"Id_Prod", &StockRecord::Id_Prod},
                                             {"QT", &StockRecord::QT},
                                             {"Alive", &StockRecord::Alive}});
    }

    // One record of the stock, and what the fields that tell stock apart say, joined by tabs.
    struct Lot {
        QString id;
        QString fields;
        double quantity = 0;
        QString DateTime;
        bool isOld = false; // see StockQuantity
    };

protected:
    static QList<StockRecord> ofProduct(const char *table, const QString &product);
    static QString latestUpdate(const char *table, const QString &product);
    static StockTotals byNextField(const char *table, const StockQuestion &question);
    static QList<Lot> lots(const char *table, const QString &product);
};

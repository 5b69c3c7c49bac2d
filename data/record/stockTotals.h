// Quantities of one product by what its user-defined fields say: lots, places and the like. Letter cases make
// no difference; the first way to write it stays.
#pragma once
#include <QStringList>

struct StockQuantity {
    QString record; // owner of the values
    double quantity = 0;
    QString stamp = {}; // when it was made or used
    bool isOld = false; // a record in the history
};

struct StockTotals {
    QStringList keys;
    QList<double> quantities; // one each

    qsizetype indexOf(const QString &key) const {
        const auto found = std::ranges::find_if(
            keys, [&](const QString &known) { return known.compare(key, Qt::CaseInsensitive) == 0; });
        return found == keys.end() ? -1 : found - keys.begin();
    }
    void add(const QString &key, double quantity) {
        const qsizetype index = indexOf(key);
        if (index >= 0) {
            quantities[index] += quantity;
            return;
        }
        keys << key;
        quantities << quantity;
    }
};

// Asks for the quantities by the value of one field, where the fields before it have certain values.
struct StockQuestion {
    QString product;
    QString owner2;        // has further field definitions, as a standard does
    QStringList variables; // of the fields before, in their order
    QStringList values;    // one each
    QString definitions = QStringLiteral("ProF");
    QString fieldValues = QStringLiteral("PrFi");
};

// May the person change or delete a production? One object for each command, so that the questions about the
// order come once for all its records.
#pragma once
#include "data/record/periodRows.h"
#include "production/productionEntry.h"

class RecordRights {
public:
    // orderId and product: what stands in the entries. Who deletes records needs neither.
    explicit RecordRights(const ProductionPlace &place, const QString &orderId = {},
                          const QString &product = {})
        : m_place(place), m_orderId(orderId), m_product(product) {}

    struct Change {
        bool isDeletion = false;
        bool changesQuantity = false;
        QString stamp; // that it gets
        int prodType = modMain::GoodProduct;
        bool asksAboutOrder = true; // unless an earlier record has settled it
    };
    // True: refused, and the person was told.
    bool CheckRecordOwnership(const ListedProduction &record, const Change &change);

private:
    bool CheckOrderStart(const ListedProduction &record, const Change &change);

    const ProductionPlace m_place; // callers hand over what they have just made
    QString m_orderId;
    QString m_product;
    bool m_orderIsSettled = false; // the person was asked, and goes on
};

// Nobody changes what has gone to history any more. True: it has, and the person was told.
bool RefusesArchived(const QString &table, const QString &id, const QString &stamp);
// Nor does anybody add to it. An empty stamp is now.
bool RefusesHistory(const QString &stamp);
// Who may decide is asked, others are told. True: go on.
bool AskOrNotify(bool mayDecide, const QString &question, const QString &notice);

// What a machine made in a period of a work order: it may have been recorded for other orders, and belongs to
// that one afterwards.
#pragma once
#include "data/order/Scst.h"

struct sche;

struct OrderPeriod {
    QString machine;
    QString from; // stamps
    QString to;   // not included
    QString orderId;
    QString product;
    QString order = {}; // its record, whose fields the pieces take over
};

// As people read it: some products are counted in percent.
QString quantityText(const QString &product, double quantity);

// When a period of the order begins later, what was made before doesn't count any more, unless it had worked
// at the machine before. Asks the person whether that is meant.
bool mayLosePieces(const sche &order, const QList<Scst> &periods, qsizetype moved, const QString &start);

// Asks the person before pieces are booked to the order, and tells which other orders lose some.
bool mayBook(const QList<OrderPeriod> &periods, const QString &orderId);

// The ERP system takes back what was reported there for other orders. Stops at the first that it refuses.
// Never within a transaction.
bool cancelOthersAtErp(const OrderPeriod &period, QString &error);
// They were not booked to this order after all: the ERP system gets them again.
void tellOthersAgain(const OrderPeriod &period);

// Books the productions of other orders that did not work then to this one, as its product, its scrap or its
// rework; the central station counts those orders anew. False: one could not be written, or its quantity not
// be counted as the other product. The caller holds the transaction.
bool bookToOrder(const OrderPeriod &period, QString &error);

// The order began at another moment than that period. The empty record of its start says from when on the
// machine makes the product, and how many pieces there can be: it moves along, but not in front of other
// products, or the machine would go back to those.
void moveStartRecord(const OrderPeriod &former, const QString &start);

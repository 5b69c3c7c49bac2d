// What a machine made in a period of a work order: it may have been recorded for other orders, and belongs to
// that one afterwards.
#pragma once
#include <QString>

struct OrderPeriod {
    QString machine;
    QString from; // stamps
    QString to;   // not included
    QString orderId;
    QString product;
};

// The ERP system takes back what was reported there for other orders. Stops at the first that it refuses.
// Never within a transaction.
bool cancelOthersAtErp(const OrderPeriod &period, QString &error);

// Books the productions of other orders that did not work then to this one, as its product, its scrap or its
// rework; the central station counts those orders anew. False: one
// could not be written, or its quantity not be counted as the other product. The caller holds the
// transaction.
bool bookToOrder(const OrderPeriod &period, QString &error);

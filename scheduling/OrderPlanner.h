// The planning screen as the order dialog and the import see it: they hand over whole orders, which it shows
// and keeps until the planner applies them.
#pragma once
#include "data/fields/newFieldValues.h"
#include "data/order/sche.h"
#include "scheduling/PendingChanges.h"

struct PlannedOrder {
    sche order;
    sche::RowTexts texts;
    bool withQuantity = false;                              // typed: it replaces what production has recorded
    std::optional<modFieldsGen::EnteredValues> fields = {}; // nothing: a new order asks for them
    OrderBelongings belongings = {}; // of a new one only materialsFor, and fields that were copied
    bool asksForCopied = false;      // where people are asked for fields: it is one order, not many
};

class OrderPlanner {
public:
    virtual ~OrderPlanner() = default;

    virtual bool CheckIfOrderIdExistsInTable(const QString &orderId) const = 0;
    virtual QList<orderHistory::Correction> waitingCorrections() const = 0;
    // False: the planner left the questions for its fields, or was told that they could not be stored.
    virtual bool InsertNew(const PlannedOrder &order) = 0;
    virtual void replaceOrder(const PlannedOrder &order) = 0; // one that it shows
    virtual void ordersEntered() = 0;                         // the dialog is about to close
};

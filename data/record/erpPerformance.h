// Tells the ERP system what machines made, used up and how long they stood.
#pragma once
#include "comm/modInterfaceClient.h"
#include "data/fields/fieldTexts.h"

namespace modInterfaceClient {

// The unit of a product's fields, else that of the machine.
QString unitOf(const QString &machine, const modFields::FieldsByClass &fields);

// One report. The id is what the ERP system gave the record; it goes along when the record changes.
struct Performance {
    QString machine;
    QString orderId;
    QString production; // record ids, as far as there are any
    QString movement;
    QString timeUsage;
    QString product;
    QString segmentLocation;
    QString materialLocation;
    QString lot;
    QString use; // Produced, Consumed
    double quantity = 0;
    QString unit;
    QString start; // empty: that of the production
    QString end;
    QString fields;
    int timeUsageClass = 0;

    bool operator==(const Performance &) const = default;
};
// For a change that is stored next, and settled in the ledger with it.
Result SendCancelProductionPerformance(const Performance &performance, bool quiet, const QString &syncId,
                                       QString &error);
// The request alone.
Result SendCancellation(const Performance &held, const QString &syncId, bool quiet, QString &error);

struct TimeUsageReport {
    QString machine;
    QString orderId;
    QString timeUsage;
    int previousClass = 0;
    int newClass = 0;
    double previousSeconds = 0;
    double newSeconds = 0;
    QString start;
    QString end;
    bool quiet = false;
};
Result ReportErpSyncResult(const TimeUsageReport &report, QString &syncId, QString &error);

// A production record with stock that changes.
struct StockProduction {
    QString production;
    QString machine;
    QString product;
    QString orderId;
    QString start;
    QString end;
    double previousQuantity = 0;
    double newQuantity = 0;
    bool quiet = false;
    std::optional<modFields::FieldsByClass> fields = {}; // that it gets; else those that are stored
    // What the previous quantity was reported for, when it was something else.
    QString previousProduct = {};
    std::optional<QString> previousOrder = {};
};
Performance newPerformance(const StockProduction &record); // the new quantity
Result SyncStockProduction(const StockProduction &record, QString &syncId, QString &error);

// A movement of material that changes.
struct StockMovement {
    QString movement;
    QString production;
    QString machine;
    QString product;
    QString orderId;
    bool isConsumption = true; // else production
    double previousQuantity = 0;
    double newQuantity = 0;
    bool isWeighed = false;
    QString unit; // empty: as the product has it
    QString start;
    QString end;
    bool quiet = false;
    std::optional<modFields::FieldsByClass> fields = {}; // that it gets; else those that are stored
    QString previousProduct = {};                        // when it was another one
};
Performance newPerformance(const StockMovement &record); // the new quantity
Result SyncStockConsumption(const StockMovement &record, QString &syncId, QString &error);

// Take back the previous quantity. What was never reported counts as switched off.
Result CancelStockProduction(const StockProduction &record, const QString &syncId, QString &error);
Result CancelStockConsumption(const StockMovement &record, const QString &syncId, QString &error);
// Takes the report back for a record that is deleted next. False, and the user knows, when the ERP system
// insists on it. What it doesn't hear now the ledger tells later.
bool allowsDeletion(const Performance &performance, const QString &syncId);

} // namespace modInterfaceClient

namespace ModConsData {

modInterfaceClient::Result SendSyncProductionPerformance(const modInterfaceClient::Performance &performance,
                                                         bool quiet, QString &syncId, QString &error);
// The uppermost area that the machine is in.
QString FindRootLine(const QString &machine);

} // namespace ModConsData

// Records what a machine has made, or that it makes another product from now on: the production with its
// fields and materials, the work order's quantity, the same product on linked machines, and whom it concerns.
#pragma once
#include "data/fields/newFieldValues.h"
#include "data/order/orderFollowUps.h"
#include "data/record/usedMaterials.h"

#include <array>

namespace modScheOperations {

// What was entered for one record.
struct EnteredProduction {
    modFieldsGen::EnteredValues fields;
    QList<IORecordWithFieldValues> inputs;
    QList<IORecordWithFieldValues> outputs;
};
// Machines before and behind this one that get the same product, by id.
using LinkedProductions = QHash<QString, EnteredProduction>;

// Scrap or rework that is recorded beside a new product.
struct RelatedProduction : EnteredProduction {
    QString record; // its new id
    QString product;
    int prodType = 0;
    LinkedProductions linked;
    bool isStored = false; // afterwards
};

struct ProductionEntry : EnteredProduction {
    QString machine;
    QString product;
    int prodType = 0;
    QString record; // its new id
    QString stamp;
    bool isNow = false; // the stamp is the moment of recording
    QString orderId;    // empty: none
    double quantity = 0;
    std::array<double, 3> rawQuantities{};
    QString standard; // Mtp2.Id
    quint8 kind = 0;  // as Tspr.Paused
    QString pausedRecord;
    std::optional<modIO::DeletedProduction> deleted; // that this one replaces

    bool isNewProduct = false;       // its scrap, rework and linked machines follow
    bool isReported = true;          // to the ERP system; not at the start of an order
    bool advancesOrder = false;      // adds the quantity to it
    bool wantsQuickUpdate = false;   // the monitor is to read the machine anew
    bool startsTimeUsage = false;    // the machine goes into the time usage of product starts
    bool needsProductChange = false; // option RequireProductChangeBeforeInsert
    bool allowsNewStandards = false; // option GenAutoMTP
    QString activeSince;             // since when the product before was made
    QString timeUsage;               // whose standards count for scrap and rework
    // The order begins together with its production, or neither does.
    std::function<bool(const QString &stamp, QString &error)> startOrder;

    LinkedProductions linked;
    QList<RelatedProduction> related;
    LaunchedTasks changeTasks;    // self-inspections after a change of product or order,
    LaunchedTasks quantityTasks;  // after a good quantity,
    LaunchedTasks fieldTasks;     // and after a change of fields
    QList<quint8> notifiedLevels; // of messages that the person has had about this entry
};

struct Registration {
    enum Code {
        Stored = 0,
        MachineGone = 5,      // renamed or deleted since it was chosen; the text says so
        FieldsNotStored = 10, // nothing is stored up to OrderNotUpdated
        MaterialsNotStored = 40,
        OrderNotStarted = 45,
        ErpRefused = 55,
        NotInserted = 50,
        OrderNotUpdated = 60, // no result: it is stored anew, and the central station counts the order
        RelatedNotInserted = 70,
        RelatedFieldsNotStored = 80,
        RelatedWithoutStandard = 90, // the text names the product
        NotPropagated = 100,         // and the code of PropagateProduction
    };
    int code = Stored;
    QString text;
    bool isStored = false;
    QString stamp;
    QString syncId;  // of the ERP system
    QString message; // link of the one about the ERP system's refusal
    bool wasRefused = false;
    QString erpError;
    QString completeOrder;             // it has all that it was to make, and may end
    bool hasLaunched = false;          // there are self-inspections to do now
    bool isConsumptionMissing = false; // the rest is stored
};
// One transaction for the production, its materials and its order: all or nothing.
Registration RegisterProduction(ProductionEntry &entry);

// Compares the production with earlier ones of the product, and tells who should know. The recommendations
// plug themselves in.
using ProductionReview = std::function<void(const QString &record, const QString &machDate,
                                            const QString &product, QList<quint8> &notifiedLevels)>;
extern ProductionReview reviewProduction;

// --- Linked machines
// Adds every machine that is reached over the ones before and behind, each once.
void CollectLinkedMachines(const QString &machine, QStringList &machines);

struct PropagatedProduct {
    QString machine;
    QString stamp;
    QString product;
    QString orderId;
};
enum PropagateResult {
    Propagated = 0,
    LinkedFieldsNotStored = 1,
    LinkedMaterialsNotStored = 2,
    LinkedNotSent = 3
};
// The linked machines make the product, too, from that moment on, except where an order for another one
// works. Stops at the first that fails.
PropagateResult PropagateProduction(const PropagatedProduct &source, const LinkedProductions &entered);

// --- Steps of a registration that screens also need alone
// The machine goes into the time usage of product starts. False: there is none.
bool SetStatusOnProductStart(const QString &machine, const QString &stamp, bool tellCentral);

struct ReportedProduction {
    QString machine;
    QString product;
    QString record;
    QString orderId;
    double quantity = 0;
    QString start;
    QString stamp;
};
struct ErpAnswer {
    bool isAccepted = true;
    quint8 result = 2; // modInterfaceClient::Result: switched off
    QString syncId;
    QString message; // link of the message to those who are responsible
    QString error;
};
// Reports a quantity with the current user-defined fields. May take long: never inside a transaction.
ErpAnswer SendProductionPerformance(const ReportedProduction &production);

} // namespace modScheOperations

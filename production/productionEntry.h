// What is checked, asked and stored when somebody records a quantity or another product on a machine. No
// window is needed: questions are message boxes and the keypad.
//
//     PreparedProduction prepared;
//     if (PrepareProduction(place, entries, {.stamp = stamp}, prepared))
//         stored = StoreProduction(prepared.entry);
#pragma once
#include "data/fields/Calcs.h"
#include "data/machine/Mach.h"
#include "data/order/orderOfPieces.h"
#include "data/order/productTypes.h"
#include "data/record/Tspr.h"
#include "data/record/activeProduction.h"
#include "data/record/productionRegistration.h"

// The machine and the period that are looked at.
struct ProductionPlace {
    Mach machine;
    Calcs calculation; // of its quantities
    QString from;
    QString to;
    bool needsOrder() const { return machine.LimProdToSche != 0; }
};

// What a machine makes at a moment, and for which order. Where orders say what is made it is their product,
// unless the machine's own stands for others. Throws a RunTimeError when that can't be asked.
struct MadeThen {
    QString product;
    orderOfPieces::Found order;
    bool isGrouper = false;
    // What tells it, for a record of the same moment
    QString stamp;
    modMain::ActiveProduction last; // of any product
    QList<orderOfPieces::Found> working;
};
// As `orderOfPieces::find` wants it.
Tspr lastRecord(const QString &machine, const modMain::ActiveProduction &last);
MadeThen madeAt(const Mach &machine, const QString &stamp);

// What stands in the entries.
struct ProductionEntries {
    QString product;
    int prodType = modMain::GoodProduct;
    QString orderId;
    QStringList quantities; // one for each variable of the calculation
};

struct ProductionRequest {
    QString stamp;                  // empty: now
    const MadeThen *made = nullptr; // what was read for the press already
    QString orderId;
    QString link;           // the order, or the movement of material, that it belongs to
    QString standard;       // of the link, whose fields count; empty: the one in force
    QString title;          // of the questions for fields
    FieldAnswers fields;    // what somebody has typed for them already
    QString reference;      // of the order
    QString previousRecord; // goes on with this one; empty: with what the machine makes
    bool isNewProduct = false;
    bool isGrouper = false; // the product stands for others: no order, no fields
    bool startsOrder = false;
    std::function<bool()> stopOthers; // orders that work until all is answered. False: nothing is stored
    std::function<bool(const QString &stamp, QString &error)> startOrder; // as ProductionEntry has it
    bool ignoresLink = false;
    bool inheritsFields = false; // where the product has none that could be asked about
    bool asksForFields = true;   // false: the fields of the record before are kept
    bool keepsOrder = false;     // no questions about the order
    bool waitsForCounts = false; // the machine's own counts come first
    bool quantityWasReset = false;
    std::optional<modIO::DeletedProduction> deleted; // that this one replaces
    int materialSource = 0;                          // modGUI_Uti::MaterialQuestion::Source
    QList<IORecordWithFieldValues> inputs;
    QList<IORecordWithFieldValues> outputs;
    QList<IORecordWithFieldValues> replaced;
};

struct PreparedProduction {
    modScheOperations::ProductionEntry entry;
    QString orderId; // after the questions about it
    bool cancelled = false;
    bool isUnanswered = false; // the database did not say what is needed
};
// False: it may not be recorded, and the person knows why, or left a question.
bool PrepareProduction(const ProductionPlace &place, const ProductionEntries &entries,
                       const ProductionRequest &request, PreparedProduction &prepared);

struct StoredProduction {
    bool isStored = false;    // else the person knows why
    QString orderToFinish;    // it is complete, and the person wants to end it
    bool hasLaunched = false; // there are self-inspections to do now
    QString stamp;
    QString record;
};
// automatic: nobody is asked whether the order ends.
StoredProduction StoreProduction(modScheOperations::ProductionEntry &entry, bool automatic = false);

// Of an order that has reached its target.
bool WantsToEnd(const QString &id);

// The person is asked about an order that is for another product, or had ended by then, and about one that
// had not begun: what was made before doesn't count for it. False: it is not to be recorded so. Throws a
// RunTimeError when that can't be asked. product: empty for several.
bool MayCountForOrder(const ProductionPlace &place, const QString &product, const QString &orderId,
                      const QString &stamp);
// The order had not been at work then, or is for another product: who may decide is asked, others are told.
// True: go on.
bool ConfirmsOrder(const sche &order, const QString &product, bool mayDecide = true);
// May a total be recorded for a target? The target is worked out only when it counts.
bool CheckProdLimits(const ProductionPlace &place, double total, const std::function<double()> &target);
// A scanned code or a slip of the finger is no quantity: the person is asked about more than a machine can
// make, about more scrap or rework than the order was to make, and about less than was recorded in the
// period.
bool MayBeQuantity(const ProductionPlace &place, const Tspr &made);
// What the run of a product should have made until a moment of the period; 0 outside it.
double TargetUntil(const ProductionPlace &place, const QString &product, const QString &stamp,
                   const QString &record = {});

// Values of the calculation's variables that make this quantity: the first one takes it, as far as the
// formula lets it.
std::array<double, 3> VariablesFor(double quantity, const Calcs &calculation);

// What the machine does at a moment, as standards are kept: "0" when nothing is known.
QString TimeUsageForStandards(const QString &machine, const QString &stamp);
// An order number must not hold the characters that messages are made of. True: it does, and the person was
// told.
bool RefusesOrderNumber(const QString &orderId);
constexpr int longestOrderNumber = 25;
// For which order something is made. Nothing: the person has left.
std::optional<QString> AskOrder(const ProductionPlace &place, const QString &proposal);
// The database did not tell what decides about a record.
void tellNoAnswer(const RunTimeError &failure);
// "3": what could not be saved. detail: which of several.
void tellNotSaved(const QString &what, const QString &detail = {}, const QString &reason = {});
// Of a record that could not be read. True: somebody else has deleted it.
bool tellGone();

// A new product is carried to the machines before and behind this one that are making something: asks for its
// fields and materials there. The fields are those of the current set. False: an entry was left.
bool PropagateFields(const QString &machine, const QString &stamp, const QString &product, bool startsOrder,
                     modScheOperations::LinkedProductions &linked);

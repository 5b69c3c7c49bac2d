// The one answer to "what did these pieces use?", also when it is asked again because they were corrected.
#pragma once
#include "data/fields/FieldSet.h"
#include "data/record/modIO.h"

struct Tspr;

namespace modIO {

struct MaterialLists {
    QList<IORecordWithFieldValues> inputs;
    QList<IORecordWithFieldValues> outputs;
    bool isEmpty() const { return inputs.isEmpty() && outputs.isEmpty(); }
};

// --- Reading. Nothing: there was no answer, which is not the same as no materials.

// Planned for an order, or recorded with a production. Whoever uses them for pieces of another machine names
// that one: it may count them in another unit.
std::optional<MaterialLists> MaterialsOfRecord(const QString &record, const QString &reference = {},
                                               const QString &machine = {});
std::optional<MaterialLists> MaterialsOfProduct(const QString &product); // its relations

struct Pieces {
    QString machine;
    QString product;
    QString stamp;
    QString orderId;           // number of their order
    QString source = {};       // the order that begins, or the record that goes on: counts first
    bool isNewProduct = false; // what the machine used for it before counts no more
    QString goodProduct = {};  // of which scrap and rework are; empty: of what the machine made then
    QString reference = {};    // see tsio::LoadOptions
    QString except = {};       // a record that is being corrected
};
// From the first of these that has materials: the source, the last record of the product that has some, what
// is planned for the order, the product's relations. Lots go along. Scrap and rework are good pieces that
// were recorded before: they take those, not once more what they are made of.
std::optional<MaterialLists> MaterialsOf(const Pieces &made);

// --- Corrections

// What a production used follows its new product, quantity and time. Quantities that somebody has changed by
// hand stay. Fields that inherit follow those of the pieces, where these have had other values
// (formerFields). One step of a transaction; the ERP system hears of it after it (SettleMovements).
bool CorrectMaterials(const Tspr &before, const Tspr &after, const FieldSet &formerFields = {});

} // namespace modIO

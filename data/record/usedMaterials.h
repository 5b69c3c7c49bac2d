// The one answer to "what did these pieces use?", also when it is asked again because they were corrected.
#pragma once
#include "data/fields/FieldSet.h"
#include "data/record/Tspr.h"
#include "data/record/modIO.h"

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
// As recorded with it. What somebody has entered in place of a deleted material has the target of that one.
std::optional<MaterialLists> MaterialsOfProduction(const Tspr &production);

// Good pieces that turned out to be scrap or rework.
struct GoodPieces {
    QString product; // empty: what the machine made then
    QString record;  // that has their lot
};

struct Pieces {
    QString machine;
    QString product;
    QString stamp;
    QString orderId;           // number of their order
    QString source = {};       // the order that begins, or the record that goes on: counts first
    bool isNewProduct = false; // what the machine used for it before counts no more
    bool orderGoesOn = false;  // after others: only what the machine used for it counts
    GoodPieces good = {};      // of which scrap and rework are
    QString reference = {};    // see tsio::LoadOptions
    QString except = {};       // a record that is being corrected
};
// From the first of these that has materials: the source, the last record of the product that has some, what
// is planned for the order, the product's relations. Lots go along. Scrap and rework are good pieces that
// were recorded before: they take those, not once more what they are made of.
std::optional<MaterialLists> MaterialsOf(const Pieces &made);

// --- Corrections

// Corrected pieces have used what they would have, had they been recorded so at once. What somebody has
// entered stays: a lot that isn't that of the pieces, an amount that isn't what they need. Scrap and rework
// stay the same pieces, unless these are `good` now, or of another order; they follow good ones that are
// corrected. One step of a transaction; the ERP system hears of it after it (SettleMovements).
bool CorrectMaterials(const Tspr &before, const Tspr &after, const FieldSet &formerFields = {},
                      const GoodPieces &good = {});
// A production that somebody deletes to enter it again: that is a correction, too.
struct DeletedProduction {
    Tspr record;
    FieldSet fields;
    // With the values that they had of their own, such as another lot than the pieces. The others they take
    // from the new ones.
    MaterialLists materials; // empty: the new one is of other pieces
};
// None when the database gave no answer.
std::optional<DeletedProduction> ReadBeforeDeletion(const Tspr &record);
// The new one was stored with these materials.
bool CorrectReplacement(const DeletedProduction &deleted, const Tspr &made);
// What was recorded as scrap or rework of these pieces: after them, and before the next good ones. What was
// recorded as good has its own lot.
QList<Tspr> BadPiecesOf(const Tspr &good);
// Of a material that is added to recorded pieces, as if it had been recorded with them: values such as their
// lot, unless it had its own ones in the record whose values it gets (source).
FieldAnswers TakenFromPieces(const QString &production, const tsio &source);
// Materials that had taken a value from these pieces, such as their lot, follow when somebody has corrected
// it. owner: a production or an order; formerFields: what it had.
bool PassOnFields(const QString &owner, const QString &machine, const FieldSet &formerFields);

} // namespace modIO

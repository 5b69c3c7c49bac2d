// To which work order do pieces of a moment belong? Recording, limits, tiles, the repair of periods and the
// central station all ask here. Every question throws when it could not be asked.
#pragma once
#include "data/order/Scst.h"
#include "data/order/sche.h"

struct Tspr;

namespace orderOfPieces {

struct Found : sche {
    QString since; // when it began to work at the machine; empty: it doesn't
};

// The orders that worked at these machines at a moment (empty: now), by their history. The one that began
// last comes first.
QHash<QString, QList<Found>> workingAt(const QStringList &machines,
                                       const QString &stamp = {}); // by upper-case id
QList<Found> workingAt(const QString &machine, const QString &stamp);

// Of several the one that the pieces go to: for the times of the machine and the cycles that it should keep.
std::optional<Found> atWork(const QString &machine, const QString &stamp);

// Each time that orders of a number worked, by its start. What is reported for the number while they pause,
// or after their end, was made before: it counts until the next of these times at the same machine.
struct Work : Scst {
    QString stopped;     // empty: it still works
    QString countsUntil; // empty: still
};
QList<Work> workOn(const QString &orderId);
QList<Work> workIn(const QList<Scst> &periods); // in the order of their starts

// The orders that worked at the machine in that time, by their ids. Without an end: until now.
QStringList workedBetween(const QString &machine, const QString &from, const QString &to);

struct Pieces {
    QString machine;
    bool needsOrder = false; // the machine produces for orders only (Mach::LimProdToSche)
    QString product;         // empty: not known yet
    QString stamp;
};
// The order that works there then. Machines that need none take it only for its own product, with its scrap
// and rework. When several work, the last record tells which; when none does, the last record's, unless that
// has ended or gone to another machine. An order that a person has entered instead stays for the next pieces
// of that product, also when it was left empty; what was corrected later says nothing about the next ones.
// Without a record of the order only its number is known; an empty number: the pieces belong to none.
Found find(const Pieces &pieces);
Found find(const Pieces &pieces, const Tspr &last); // for whoever has read the machine's last record
// The same with what has been read for many machines: the machine's last record, and what works there.
Found find(const Pieces &pieces, const QList<Found> &working, const Tspr &last);

// Whose pieces does the machine make then? For what is inspected and measured of them.
Found ofMachine(const QString &machine, const QString &stamp);

// Does an order for that product get the pieces? Scrap and rework are of the products that they are linked
// to; some stands for all, and a product without any of its own has that of all.
bool isMadeFor(const QString &ordered, const QString &product);
// Those of the orders that get them: where pieces are linked to the product of one, only such.
QList<Found> thatGet(const QString &product, QList<Found> orders);
// Is what works there for other products only? The machine goes on with that.
bool isTakenByOthers(const QString &machine, const QString &product, const QString &stamp);
// Is it scrap or rework of the good product that the machine made last? An order that works then for a
// product with a link to it goes first.
bool isBadOf(const QString &good, const Pieces &bad);

// Can they belong to an order of that number? None can when all of these have ended, or are for other
// products.
bool fits(const Pieces &pieces, const QString &orderId);

// Of several orders with that number the one that was worked on last at the machine until then, wherever it
// is now. An order without a history is the first one planned there that had begun. Nothing: there is none.
enum Access { Read, Lock }; // until the end of the transaction, to count pieces: it has worked there
std::optional<sche> ofNumber(const QString &machine, const QString &orderId, const QString &stamp,
                             Access access = Read, bool onlyWorking = false);

} // namespace orderOfPieces

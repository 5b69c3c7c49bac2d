/*
 * Finds the order for a machine, a product and a moment from three sources: the periods in Scst,
 * the orders, and the machine's production records. workingAt gives the candidates, latest start
 * first, thatGet narrows them by product, and find chooses among them by the last record, then by
 * a person's entry, then by the latest start. When no candidate is left, named tries the number of
 * the last record. Nothing is kept between calls, and requireAnswer follows the reads so that a
 * failed one isn't taken for an empty result.
 */
#include "data/order/orderOfPieces.h"

#include "core/db/requireAnswer.h"
#include "data/machine/Mach.h"
#include "data/order/Prpr.h"
#include "data/order/Scst.h"
#include "data/order/productTypes.h"
#include "data/realTime.h"
#include "data/record/Tspr.h"

using namespace Qt::StringLiterals;

namespace orderOfPieces {
namespace {

// The author of records that lastEntered must not take for a person's.
const QString central = u"CENTRAL"_s;
const QString working = QString::number(Scst::Working);

bool isSame(const QString &one, const QString &other) {
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

bool isBad(const QString &product) {
    const int type = modMain::GetProdType(product);
    return type == modMain::Scrap || type == modMain::Rework;
}

// The order of the values counts: thatGet compares them with <, so a closer fit must stand later.
enum Fit { None, Possible, Linked };
// Scrap with A as its father, and among A's linked products, is Linked for an order of A. For an
// order of B that has other scrap of its own it is None.
Fit fitOf(const QString &ordered, const QString &product) {
    // A product that isn't known yet fits any order, so it doesn't narrow the choice.
    if (product.isEmpty() || isSame(ordered, product))
        return Linked;
    // Another good product never fits; links count for scrap and rework alone.
    if (!isBad(product))
        return None;
    const QStringList ofProduct = Prpr::ProdBadRel(ordered, modMain::GetProdType(product));
    requireAnswer();
    // An empty list means that the ordered product has no links of its own, so a match is weaker
    // than a real link.
    if (Prpr::IsAmong(ofProduct, product))
        return ofProduct.isEmpty() ? Possible : Linked;
    // Without a father the scrap or rework stands for all products.
    const bool isOfAll = Prpr::ProdFather(product).isEmpty();
    requireAnswer();
    return isOfAll ? Possible : None;
}

// The id settles records of the same moment. When there is none, an empty record comes back, whose
// number and product are empty too.
Tspr lastRecord(const QString &condition) {
    const QList<Tspr> last = record::load<Tspr>(
        {.table = u"TSPR"_s, .where = condition, .orderBy = u"MachDate DESC,Id DESC"_s, .limit = 1});
    requireAnswer();
    return last.value(0);
}

// Bad pieces are counted with the good ones that the machine makes then.
Pieces withGoodProduct(Pieces pieces) {
    // Works on a copy. The product changes only if the last good one made until then can have
    // these bad pieces; otherwise they keep their own, and find goes on with that.
    if (!isBad(pieces.product))
        return pieces;
    const QString good = lastRecord(realTime::until(pieces.machine, pieces.stamp) + u" AND "_s +
                                    modMain::IsOfProdType(u"TSPR"_s, modMain::GoodProduct))
                             .Id_Prod;
    if (!good.isEmpty() && isBadOf(good, pieces))
        pieces.product = good;
    return pieces;
}

// What a person has entered last for the product since then, and nobody has corrected.
Tspr lastEntered(const Pieces &pieces, const QString &since) {
    // The start itself is excluded. The number of the record may be empty: that is a person's
    // choice too, and find treats it so.
    return lastRecord(machineUntil(pieces.machine, pieces.stamp) +
                      u" AND MachDate>%1 AND Modified='' AND Id_Author<>%2 AND Id_Prod=%3"_s.arg(
                          sqlText(pieces.machine + since), sqlText(central), sqlText(pieces.product)));
}

// Had it not ended by then, nor gone to another machine?
bool wasStillThere(const sche &order, const Pieces &pieces) {
    // The latest period up to the stamp decides, so an order that ended or moved later still
    // counts for earlier pieces. Without any period the order's present status has to do.
    const EdbRows period({.table = u"Scst"_s,
                          .fields = u"Status,Id_Mach"_s,
                          .where = u"Id2=%1 AND Created<=%2"_s.arg(sqlText(order.Id), sqlText(pieces.stamp)),
                          .orderBy = u"Created DESC,Id DESC"_s,
                          .limit = 1});
    requireAnswer();
    return period ? period.integer("Status") < Scst::Ended && isSame(period.text("Id_Mach"), pieces.machine)
                  : order.Status < Scst::Ended;
}

// An order of that number that the pieces can belong to, or the number alone when no order has it. Nothing:
// all have ended, or are for another product.
std::optional<Found> named(const Pieces &pieces, const QString &orderId) {
    // No number is a valid answer, an empty Found, and differs from the nothing that is returned
    // for a refusal.
    if (orderId.isEmpty())
        return Found();
    // Once an order of the number has worked here, it alone decides; others with that number
    // aren't tried.
    if (const auto worked = ofNumber(pieces.machine, orderId, pieces.stamp))
        return isMadeFor(worked->Id_Prod, pieces.product) && wasStillThere(*worked, pieces)
                   ? std::optional(Found{*worked, {}})
                   : std::nullopt;
    const QList<sche> planned =
        record::load<sche>({.table = u"Sche"_s, .where = u"OrderId="_s + sqlText(orderId)});
    requireAnswer();
    // A number that no order has passes. If orders have it, at least one must be open and for this
    // product.
    const bool fits =
        planned.isEmpty() || std::any_of(planned.begin(), planned.end(), [&](const sche &order) {
            return order.Status < Scst::Ended && isMadeFor(order.Id_Prod, pieces.product);
        });
    if (!fits)
        return {};
    Found number;
    number.OrderId = orderId;
    return number;
}

// The pointer is into the list that was passed, so it holds only while that list lives unchanged.
const Found *withNumber(const QList<Found> &orders, const QString &orderId) {
    const auto found = std::find_if(orders.begin(), orders.end(),
                                    [&](const Found &order) { return isSame(order.OrderId, orderId); });
    return found == orders.end() ? nullptr : &*found;
}

} // namespace

QHash<QString, QList<Found>> workingAt(const QStringList &machines, const QString &stamp) {
    QHash<QString, QList<Found>> orders;
    if (machines.isEmpty())
        return orders;
    // What works now is found by the orders themselves: the history is long.
    const QString now = VarnekUtiCommon::GetNowStamp();
    const bool isPresent = stamp.isEmpty() || stamp >= now;
    // NOT EXISTS leaves the last period of an order up to the stamp, the higher id winning a tie;
    // its status must be working. An order that began at 8:00 and paused at 9:00 is found for
    // 8:30, but not for 9:30.
    const auto rows = edb().query(
        u"SELECT o.*,s.Created,s.Id_Mach FROM z9sche o,z9scst s WHERE o.Id=s.Id2 AND s.Id_Mach IN (%1) AND "
        "s.Status=%2 AND s.Created<=%3%4 AND NOT EXISTS (SELECT 1 FROM z9scst l WHERE l.Id2=s.Id2 AND "
        "l.Created<=%3 AND (l.Created>s.Created OR (l.Created=s.Created AND l.Id>s.Id))) "
        "ORDER BY s.Created DESC,s.Id DESC"_s.arg(sqlTextList(machines), working,
                                                  sqlText(stamp.isEmpty() ? now : stamp),
                                                  isPresent ? u" AND o.Status="_s + working : QString()));
    requireAnswer();
    // The columns of the order come first, so the two added ones follow at their count: with 30
    // columns, Created is at 30 and Id_Mach at 31. The select list must keep this order.
    constexpr int since = int(record::columnCount<sche>);
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        Found order;
        if (record::readJoined<sche>(*rows, row, 0, order)) {
            order.since = rows->text(row, since);
            // Rows arrive by descending start, so appending keeps each machine's list in that
            // order, on which find relies.
            orders[rows->text(row, since + 1).toUpper()] << order;
        }
    }
    return orders;
}

QList<Found> workingAt(const QString &machine, const QString &stamp) {
    return workingAt(QStringList{machine}, stamp).value(machine.toUpper());
}

std::optional<Found> atWork(const QString &machine, const QString &stamp) {
    const QList<Found> working = workingAt(machine, stamp);
    // With one order or none there is nothing to choose, and the last record needn't be read.
    if (working.size() < 2)
        return working.isEmpty() ? std::nullopt : std::optional(working.first());
    constexpr bool onlyWorking = true;
    // With an empty product all that work are candidates: the one with the last record's number is
    // taken, else the one that began last.
    return find({machine, onlyWorking, {}, stamp}, working, lastRecord(realTime::until(machine, stamp)));
}

// The periods must be sorted by their start. If A works at 8:00, pauses at 9:00 and works again at
// 10:00 on the same machine, the first work has stopped at 9:00 and counts until 10:00; the second
// has both ends open.
QList<Work> workIn(const QList<Scst> &periods) {
    QList<Work> all;
    for (const Scst &period : periods) {
        for (Work &before : all) {
            if (before.stopped.isEmpty() && before.Id2 == period.Id2)
                before.stopped = period.Created;
            if (before.countsUntil.isEmpty() && period.Status == Scst::Working &&
                isSame(before.Id_Mach, period.Id_Mach))
                before.countsUntil = period.Created;
        }
        // Added after the loop over the earlier ones, so that a period doesn't end itself.
        if (period.Status == Scst::Working)
            all << Work{period, {}, {}};
    }
    return all;
}

QList<Work> workOn(const QString &orderId) {
    // Those that have gone to history keep their pieces.
    QStringList all;
    // Periods are joined with orders of the same age, current with current and history with
    // history. The sorting stands after the union, because workIn needs one sequence over both.
    for (const QString &age : {QString(), u"_h"_s})
        all << u"SELECT s.* FROM z9scst%1 s JOIN z9sche%1 o ON o.Id=s.Id2 WHERE o.OrderId=%2"_s.arg(
            age, sqlText(orderId));
    const QList<Scst> periods =
        record::loadFrom<Scst>(all.join(u" UNION ALL "_s) + u" ORDER BY Created,Id"_s);
    requireAnswer(); // no work would mean no quantity
    return workIn(periods);
}

QStringList workedBetween(const QString &machine, const QString &from, const QString &to) {
    // Those already at work at the start are joined with those that began after it. A start
    // exactly at from is found by the first part, hence the strict comparison; to is excluded as
    // well.
    QStringList orders;
    for (const Found &order : workingAt(machine, from))
        orders << order.Id;
    orders << columnTexts(
        {.table = u"Scst"_s,
         .fields = u"Id2"_s,
         .where = u"Id_Mach=%1 AND Status=%2 AND Created>%3"_s.arg(sqlText(machine), working, sqlText(from)) +
                  (to.isEmpty() ? QString() : u" AND Created<"_s + sqlText(to))},
        "Id2");
    requireAnswer();
    // An order that worked at the start, paused and began again would otherwise be there twice.
    orders.removeDuplicates();
    return orders;
}

bool isMadeFor(const QString &ordered, const QString &product) {
    return fitOf(ordered, product) != None;
}

// If scrap is linked to A's product and merely possible for B's, A alone stays; without a link
// anywhere, all possible ones stay. The sequence of the orders is kept.
QList<Found> thatGet(const QString &product, QList<Found> orders) {
    QHash<QString, Fit> fits;
    for (const Found &order : std::as_const(orders))
        fits.insert(order.Id, fitOf(order.Id_Prod, product));
    const bool isLinked = std::ranges::find(fits, Linked) != fits.end();
    orders.removeIf([&](const Found &order) { return fits[order.Id] < (isLinked ? Linked : Possible); });
    return orders;
}

bool isTakenByOthers(const QString &machine, const QString &product, const QString &stamp) {
    const QList<Found> working = workingAt(machine, stamp);
    // An idle machine isn't taken: without the first test, no candidates would look like a
    // refusal.
    return !working.isEmpty() && thatGet(product, working).isEmpty();
}

bool isBadOf(const QString &good, const Pieces &bad) {
    const Fit fit = fitOf(good, bad.product);
    // A merely possible fit gives way as soon as an order at work there has a real link to the bad
    // product.
    return fit == Linked || (fit == Possible &&
                             std::ranges::none_of(workingAt(bad.machine, bad.stamp), [&](const Found &order) {
                                 return fitOf(order.Id_Prod, bad.product) == Linked;
                             }));
}

Found find(const Pieces &pieces) {
    return find(pieces, lastRecord(realTime::until(pieces.machine, pieces.stamp)));
}

Found find(const Pieces &pieces, const Tspr &last) {
    // Scrap and rework get their good product here. The overload that takes the working orders
    // doesn't do this, so its callers pass the product that they want matched.
    return find(withGoodProduct(pieces), workingAt(pieces.machine, pieces.stamp), last);
}

Found find(const Pieces &pieces, const QList<Found> &working, const Tspr &last) {
    QList<Found> own = thatGet(pieces.product, working);
    if (own.isEmpty() && pieces.needsOrder)
        own = working; // the order says what is made
    // Nothing at work fits, so the last record's number is tried; if that is refused, the pieces
    // belong to no order.
    if (own.isEmpty())
        return named(pieces, last.PN).value_or(Found());
    if (const Found *lasts = withNumber(own, last.PN))
        return *lasts;
    // Only a record made after the latest fitting order began can hold a person's later choice.
    // With A since 8:00 and B since 9:00, a last record of 8:30 under a foreign number leads
    // straight to B.
    if (!pieces.needsOrder && last.DateTime() > own.first().since) {
        const Tspr entered = lastEntered(pieces, own.first().since);
        if (const Found *again = withNumber(own, entered.PN))
            return *again;
        // The test of the id tells an entry with an empty number, which means no order, from no
        // entry at all: named accepts an empty number in both cases.
        if (const auto instead = named(pieces, entered.PN); instead && !entered.Id.isEmpty())
            return *instead;
    }
    return own.first();
}

Found ofMachine(const QString &machine, const QString &stamp) {
    // The last good product stands for what is made at that moment. If there is none, the product
    // stays empty and any order at work fits.
    const Tspr good = lastRecord(realTime::until(machine, stamp) + u" AND "_s +
                                 modMain::IsOfProdType(u"TSPR"_s, modMain::GoodProduct));
    return find({machine, Mach::GetLimProdToSche(machine), good.Id_Prod, stamp});
}

bool fits(const Pieces &pieces, const QString &orderId) {
    // An empty number fits too, since named answers it with an empty Found.
    return named(withGoodProduct(pieces), orderId).has_value();
}

std::optional<sche> ofNumber(const QString &machine, const QString &orderId, const QString &stamp,
                             Access access, bool onlyWorking) {
    // The names are qualified because the condition is used in both queries: in the first, Scst is
    // joined. onlyWorking thus holds for the fallback as well.
    const QString number = u"z9sche.OrderId="_s + sqlText(orderId) +
                           (onlyWorking ? u" AND z9sche.Status="_s + working : QString());
    // The inner select picks the order by its latest working period at this machine until the
    // stamp; the outer one reads its row, and FOR UPDATE stands there.
    const QList<sche> worked = record::loadFrom<sche>(
        u"SELECT * FROM z9sche WHERE Id=(SELECT z9sche.Id FROM z9sche,z9scst WHERE %1 AND "
        "z9scst.Id2=z9sche.Id AND z9scst.Id_Mach=%2 AND z9scst.Status=%3 AND z9scst.Created<=%4 ORDER BY "
        "z9scst.Created DESC,z9scst.Id DESC LIMIT 1)%5"_s.arg(
            number, sqlText(machine), working, sqlText(stamp), access == Lock ? u" FOR UPDATE"_s : u""_s));
    requireAnswer();
    if (!worked.isEmpty())
        return worked.first();
    if (access == Lock)
        return {}; // without work there it has no pieces to count
    // For orders without a working period here: planned at this machine, with a start that is
    // filled in and not after the stamp.
    const QList<sche> begun =
        record::load<sche>({.table = u"Sche"_s,
                            .where = machineRange(machine) + u" AND Started<>'' AND Started<="_s +
                                     sqlText(stamp) + u" AND "_s + number,
                            .limit = 1});
    requireAnswer();
    return begun.isEmpty() ? std::nullopt : std::optional(begun.first());
}

} // namespace orderOfPieces

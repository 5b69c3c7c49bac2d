/*
 * Splits what productions make among work orders and books it. A production of an ordinary product
 * counts for its own order number. For one that groups others, outputsOf and read collect what
 * came out, workFor finds the orders that worked at the machine, and sharesOf divides each output
 * among the best matches by rankOf. The result goes to add, takeAway or change, which update the
 * orders, or to countLater, which asks for a count instead. A correction needs the quantities from
 * before and after it, so they must be taken with of on both sides of the change.
 */
#include "data/record/orderQuantities.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "data/order/Scst.h"
#include "data/order/orderOfPieces.h"
#include "data/record/Tspr.h"
#include "data/record/tsio.h"

using namespace Qt::StringLiterals;

namespace orderQuantities {
namespace {

struct Output {
    QString stamp;
    QString group; // product of the production
    QString product;
    QString reference;
    double quantity = 0;
};

// Of productions (r) of products that group others. An output that the product's relations name without a
// quantity is entered each time.
QString outputsOf(const QString &productions, const QString &age = {}) {
    // The outer joins keep a production without outputs as one row with an empty product, so that
    // read can still work out what usually comes out of it. The last column is filled only where a
    // relation of quantity 0 names the output.
    return u"SELECT r.MachDate,r.Id,r.Id_Prod,r.QT,t.Id_Prod,t.Ref,t.QT,t.Target,e.Id_Prod2 FROM z9tspr%1 r "
           "JOIN z9prod g ON g.Id=r.Id_Prod AND g.`Group`=1 "
           "LEFT JOIN z9tsio%1 t ON t.Id2=r.Id AND t.IO<>%2 "
           "LEFT JOIN z9prpr e ON e.Id_Prod1=r.Id_Prod AND e.IO<>%2 AND e.Id_Prod2=t.Id_Prod AND e.Qt=0 "
           "WHERE %3"_s.arg(age, QString::number(tsio::Input), productions);
}

// What comes out of one piece, by upper-case group, as it was told last: machines that count by themselves
// don't tell it.
using Told = QHash<QString, QList<Output>>;
QList<Output> toldBefore(const QString &machDate, const QString &group);

QList<Output> read(const QString &statement, Told &told) {
    enum Column { MachDate, Production, Group, Pieces, Product, Reference, Quantity, Target, Entered };
    // Sorting by position also works for the union that outOfGroups passes. The order matters
    // twice: the inner loop needs the rows of a production side by side, and earlier productions
    // must come first because told carries what they say on to later ones.
    const auto rows = edb().query(statement + u" ORDER BY 1,2"_s);
    requireAnswer();
    QList<Output> outputs;
    const int count = rows ? rows->rowCount() : 0;
    for (int row = 0; row < count;) {
        const QString machDate = rows->text(row, MachDate), production = rows->text(row, Production);
        const QString stamp = VarnekUtiCommon::StampOf(machDate), group = rows->text(row, Group);
        const double pieces = rows->utf8(row, Pieces).toDouble();
        QList<Output> ofOnePiece; // as this production tells it
        bool isEntered = false;
        for (; row < count && rows->text(row, Production) == production; ++row) {
            if (rows->isNull(row, Product))
                continue;
            Output output{stamp, group, rows->text(row, Product), rows->text(row, Reference),
                          rows->utf8(row, Quantity).toDouble()};
            outputs << output;
            isEntered |= !rows->isNull(row, Entered);
            // A target of 40 from 10 pieces makes 4 for each. Without pieces the target is taken
            // as it is, which avoids a division by zero.
            output.quantity = rows->utf8(row, Target).toDouble() / (pieces == 0 ? 1 : pieces);
            if (output.quantity != 0) // else it came out of these pieces alone
                ofOnePiece << output;
        }
        const QString key = group.toUpper();
        if (!ofOnePiece.isEmpty())
            told[key] = ofOnePiece;
        // Such a production speaks for itself: its stored quantities are already in the list, and
        // nothing is estimated.
        if (!ofOnePiece.isEmpty() || isEntered)
            continue;
        // An empty answer is kept too, so a group that has never told anything is looked up only
        // once for each told.
        if (!told.contains(key))
            told.insert(key, toldBefore(machDate, group));
        // If 4 of a product came out of each piece last time, 5 pieces that a machine counted give
        // 20. When nothing was ever told, the 5 pieces themselves count as the group's product,
        // which rankOf can match with an order for the group.
        for (const Output &one : told.value(key))
            outputs.append({stamp, group, one.product, one.reference, one.quantity * pieces});
        if (told.value(key).isEmpty())
            outputs.append({stamp, group, group, {}, pieces});
    }
    return outputs;
}

// The order may have been paused since.
QList<Output> toldBefore(const QString &machDate, const QString &group) {
    const QString before = machineRange(VarnekUtiCommon::WithoutStamp(machDate), {},
                                        VarnekUtiCommon::StampOf(machDate), u"p.MachDate"_s);
    // The production sought has an output with a target other than 0, so read fills told from it
    // and doesn't have to come back here: the two functions call each other, but not endlessly.
    const QString telling =
        u"r.Id=(SELECT p.Id FROM z9tspr%1 p JOIN z9tsio%1 o ON o.Id2=p.Id AND o.IO<>%2 AND o.Target<>0 WHERE "
        "p.Id_Prod=%3 AND %4 ORDER BY p.MachDate DESC,p.Id DESC LIMIT 1)"_s;
    Told told;
    // The history is asked only if the current tables have no such production.
    for (const QString &age : {QString(), u"_h"_s}) {
        if (told.isEmpty())
            read(outputsOf(telling.arg(age, QString::number(tsio::Input), sqlText(group), before), age),
                 told);
    }
    return told.value(group.toUpper());
}

// A time that an order worked.
struct Work {
    QString order;
    QString product;
    QString reference;
    double target = 0;
    QString from;
    QString to; // empty: it still works
};

QList<Work> workFor(const QList<Output> &outputs, const QString &machine, const QString &from,
                    const QString &to) {
    QStringList products;
    for (const Output &output : outputs)
        products << output.product << output.group;
    products.removeDuplicates();
    // A time of work lasts from its status record to the next one of the same order, whatever
    // status or machine that has; the id decides between records of the same moment. A target of 0
    // in the status record means that the order's own is used.
    const auto rows = edb().query(
        u"SELECT o.Id,o.Id_Prod,o.Ref,COALESCE(NULLIF(w.Target,0),o.Target),w.Created,"
        "(SELECT MIN(n.Created) FROM z9scst n WHERE "
        "n.Id2=w.Id2 AND (n.Created>w.Created OR (n.Created=w.Created AND n.Id>w.Id))) FROM z9scst w "
        "JOIN z9sche o ON o.Id=w.Id2 WHERE w.Id_Mach=%1 AND w.Status=%2 AND w.Created<=%3 AND "
        "o.Id_Prod IN (%4) ORDER BY w.Created,w.Id"_s.arg(sqlText(machine), QString::number(Scst::Working),
                                                          sqlText(to), sqlTextList(products)));
    requireAnswer();
    QList<Work> all;
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        const Work work{rows->text(row, 0), rows->text(row, 1),
                        rows->text(row, 2), rows->utf8(row, 3).toDouble(),
                        rows->text(row, 4), rows->text(row, 5)};
        // Work that ended exactly at the start stays in, since rankOf lets the last moment count.
        if (work.to.isEmpty() || work.to >= from)
            all << work;
    }
    return all;
}

// Whose is it? First the order's whose reference it has, then those for the product, at last for the group.
int rankOf(const Work &work, const Output &output) {
    const auto isFor = [&](const QString &product) {
        return work.product.compare(product, Qt::CaseInsensitive) == 0;
    };
    // The last pieces are reported in the second in which it stops.
    const bool isWorking = work.from <= output.stamp && (work.to.isEmpty() || output.stamp <= work.to);
    if (!isWorking || !(isFor(output.product) || isFor(output.group)))
        return 0;
    // An order for the group alone ranks 1, one for the product 2, and 3 if it has the output's
    // reference too. An empty reference doesn't count as a match, or orders without one would be
    // preferred.
    if (!isFor(output.product))
        return 1;
    return output.reference.isEmpty() || work.reference != output.reference ? 2 : 3;
}

// Several orders of the same rank share it by the targets that they had while they worked: whoever changes or
// splits one later moves no pieces that are made.
QHash<QString, double> sharesOf(const Output &output, const QList<Work> &all) {
    // Starting at 1 shuts out rank 0: if no order worked on this at that moment, there are no
    // owners, the result is empty and the output is added to no order.
    int highest = 1;
    for (const Work &work : all)
        highest = std::max(highest, rankOf(work, output));
    QList<Work> owners = all;
    owners.removeIf([&](const Work &work) { return rankOf(work, output) != highest; });
    double target = 0;
    for (const Work &work : std::as_const(owners))
        target += work.target;
    QHash<QString, double> shares;
    // Targets of 100 and 200 split 90 into 30 and 60; if all targets are 0, each gets an equal
    // part. The shares are added up because one order can have two times of work that meet at this
    // moment.
    for (const Work &work : std::as_const(owners))
        shares[work.order] +=
            output.quantity * (target == 0 ? 1.0 / double(owners.size()) : work.target / target);
    return shares;
}

bool groupsOthers(const QString &product) {
    return VarnecPDB::LookupFieldValue(u"Prod"_s, u"Id="_s + product, u"Group"_s).toInt() != 0;
}

} // namespace

// The entry for an ordinary product names the order by its number, those for a group by id. Both
// forms must be handled wherever a list is used, as countLater does.
Quantities of(const Tspr &production, int prodType) {
    const QString machine = production.Machine(), stamp = production.DateTime();
    if (!groupsOthers(production.Id_Prod)) {
        if (production.PN.isEmpty() || production.Qt == 0)
            return {};
        return {{.orderId = production.PN,
                 .machine = machine,
                 .dateTime = stamp,
                 .quantity = production.Qt,
                 .kind = prodType}};
    }
    Told told;
    const QList<Output> outputs = read(outputsOf(u"r.Id="_s + sqlText(production.Id)), told);
    if (outputs.isEmpty())
        return {};
    // Start and end are the same moment: just the orders at work when the production was recorded
    // can share it.
    const QList<Work> work = workFor(outputs, machine, stamp, stamp);
    QMap<QString, double> made; // orders are changed in the same sequence everywhere
    for (const Output &output : outputs) {
        for (const auto &[order, share] : sharesOf(output, work).asKeyValueRange())
            made[order] += share;
    }
    Quantities all;
    for (const auto &[order, quantity] : made.asKeyValueRange())
        all.append({.order = order, .machine = machine, .dateTime = stamp, .quantity = quantity});
    return all;
}

bool add(const Quantities &made, QString &complete) {
    complete.clear();
    // Stops at the first order that fails, when those before it are already changed. The caller's
    // transaction has to undo them.
    return std::ranges::all_of(made,
                               [&](const sche::Quantity &one) { return sche::UpdateOrder(one, complete); });
}

bool takeAway(const Quantities &made) {
    return std::ranges::all_of(made, [](sche::Quantity one) {
        one.quantity = -one.quantity;
        QString ignored; // it has less now
        return sche::UpdateOrder(one, ignored);
    });
}

bool change(Quantities before, Quantities after, QString &complete) {
    // Equal entries cancel one for one, which is why both lists are copies. With A 10 and B 5
    // before, and A 10 and B 7 after, A isn't touched, while B loses 5 and then gets 7.
    after.removeIf([&](const sche::Quantity &one) { return before.removeOne(one); });
    return takeAway(before) && add(after, complete);
}

bool countLater(const Quantities &made) {
    // Several entries may be for the same order; one request is enough for it.
    QSet<QString> asked;
    return std::ranges::all_of(made, [&](const sche::Quantity &one) {
        const QString &wanted = one.order.isEmpty() ? one.orderId : one.order;
        if (asked.contains(wanted))
            return true;
        asked.insert(wanted);
        sche order;
        return one.order.isEmpty() ? sche::CountLater(one.orderId)
                                   : order.GetRecordById(one.order) && order.AskToCount();
    });
}

bool countLater(const QString &orderId, const QString &machine, const QString &before, const QString &now) {
    Quantities sharing{{.orderId = orderId}};
    // The work may have been moved forwards or back, so the two moments are put in order first.
    // These orders are named by id, the one above by its number.
    for (const QString &order :
         orderOfPieces::workedBetween(machine, std::min(before, now), std::max(before, now)))
        sharing.append({.order = order});
    return countLater(sharing);
}

double outOfGroups(const sche &order, const QString &machine, const QString &from, const QString &to) {
    // The range ends just past the last moment, because pieces may be recorded at the very moment
    // at which the order stops.
    const QString end = to.isEmpty() ? QString() : VarnekUtiCommon::StampAfter(to, 1);
    const QString productions = machineRange(machine, from, end, u"r.MachDate"_s);
    // An order may go on for so long that its first records are old ones.
    Told told;
    const QList<Output> outputs =
        read(outputsOf(productions) + u" UNION ALL "_s + outputsOf(productions, u"_h"_s), told);
    if (outputs.isEmpty())
        return 0;
    const QList<Work> work =
        workFor(outputs, machine, from, to.isEmpty() ? VarnekUtiCommon::GetNowStamp() : to);
    // The work of all orders was loaded, not only of this one: its share depends on who else
    // worked at the same time.
    double made = 0;
    for (const Output &output : outputs)
        made += sharesOf(output, work).value(order.Id);
    return made;
}

} // namespace orderQuantities

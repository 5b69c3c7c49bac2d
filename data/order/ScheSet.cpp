/*
 * Fills the order grid. Load turns the filter into one SQL condition, reads the orders and hands
 * them to OrderRows, which looks up descriptions, products and links in bulk and inserts the rows.
 * The links returned by the first pass lead to the predecessors, which a second pass adds. Failed
 * reads surface as exceptions, which Load turns into a message and false.
 */
#include "data/order/ScheSet.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/order/Prod.h"
#include "data/order/Scsc.h"
#include "data/order/Scst.h"
#include "data/order/orderEstimates.h"
#include "data/people/Pers.h"
#include "data/recordsById.h"

using namespace Qt::StringLiterals;

namespace {

QString statusCondition(const ScheSet::Filter &filter) {
    // activeOnly goes before a chosen status, and a chosen status before withDrafts. If neither is
    // set, status 8 is left out, and 0 too unless drafts are wanted.
    if (filter.activeOnly)
        return filter.withDrafts ? u"Status IN (0,1,2,3)"_s : u"Status IN (1,2,3)"_s;
    if (filter.status < ScheSet::AnyStatus)
        return u"Status="_s + QString::number(filter.status);
    return filter.withDrafts ? u"Status<>8"_s : u"Status NOT IN (0,8)"_s;
}

// An area stands for all that it holds, too. Orders may wait in any of them for their machine.
QString lineCondition(const ScheSet::Filter &filter) {
    if (!filter.line.isEmpty()) {
        const bool seesAll = CurrentPerson().HasRole(Pers::SuperAdministrator); // without links of his own
        return u"Id_Line IN (%1)"_s.arg(
            sqlTextList(modCommon::AreasWithin(seesAll ? QString() : program().person.Id, filter.line)));
    }
    // Empty means no restriction, and conditionOf then leaves the part out. Load has already
    // turned away a filter with neither areas nor allLines.
    return filter.allLines ? QString() : u"Id_Line IN (%1)"_s.arg(sqlTextList(filter.lines));
}

QString machineCondition(const QString &machine) {
    if (!machine.isEmpty())
        return machineRange(machine);
    const QStringList seen = Mach::LoadFiltered({}, {.inDepth = true, .ignoreLineAndLoadAll = true})
                             << QString(); // without machine
    // MachDate is the machine's id followed by a time of 14 characters. With machine M1 it has 16,
    // and cutting 14 leaves "M1"; without a machine nothing is left, which matches the empty entry
    // added above.
    return u"LEFT(MachDate,CHAR_LENGTH(MachDate)-14) IN (%1)"_s.arg(sqlTextList(seen));
}

// What is in work or overdue belongs to the present, and what was finished to that time, whenever it was
// planned.
QString periodCondition(const ScheSet::Filter &filter) {
    const QString to = filter.to.isEmpty() ? u"99999999999999"_s : filter.to;
    const QString planned =
        u"(RIGHT(MachDate,14) BETWEEN %1 AND %2 OR (Status IN (4,5) AND Ended BETWEEN %1 AND %2))"_s.arg(
            sqlText(filter.from), sqlText(to));
    const QString now = VarnekUtiCommon::GetNowStamp();
    // The period counts as present if it contains this moment, or if only active orders are
    // wanted.
    const bool isPresent = filter.activeOnly || (filter.from <= now && now <= to);
    // In the present, orders of status 2 and 3 are added whatever their planned time, and those of
    // status 1 if they were planned before the start.
    return isPresent ? u"(%1 OR Status IN (2,3) OR (Status=1 AND RIGHT(MachDate,14)<%2))"_s.arg(
                           planned, sqlText(filter.from))
                     : planned;
}

QString conditionOf(const ScheSet::Filter &filter) {
    // This question stands alone: no other field of the filter narrows it.
    if (!filter.behind.isEmpty())
        return u"Id IN (SELECT Id_Sche FROM z9scsc WHERE Id_Pred IN (%1))"_s.arg(sqlTextList(filter.behind));
    QString shown = statusCondition(filter);
    if (!filter.from.isEmpty() || !filter.to.isEmpty())
        shown += u" AND "_s + periodCondition(filter);
    // The linked order is let in despite its status or period, but machine, area and order number
    // still apply to it. The brackets keep the OR from reaching over those conditions.
    if (!filter.linked.isEmpty())
        shown = u"(%1 OR Id=%2)"_s.arg(shown, sqlText(filter.linked));
    QStringList all{machineCondition(filter.machine), shown};
    if (const QString lines = lineCondition(filter); !lines.isEmpty())
        all << lines;
    // For 100 this finds 100 and 100-10, but not 1001.
    if (!filter.orderId.isEmpty())
        all << u"(OrderId=%1 OR %2)"_s.arg(sqlText(filter.orderId),
                                           keyBegins(filter.orderId + u'-', u"OrderId"_s));
    return all.join(u" AND "_s);
}

// Descriptions of all areas or machines, by upper-case id.
QHash<QString, QString> descriptionsOf(const QString &table) {
    QHash<QString, QString> descriptions;
    for (EdbRows rows({.table = table, .fields = u"Id,Desc"_s, .orderBy = u"Id"_s}); rows; rows.next())
        descriptions.insert(rows.text("Id").toUpper(), rows.text("Desc"));
    return descriptions;
}

// What the rows show beside their orders, read in one go for all of them.
class OrderRows {
public:
    OrderRows(const ScheSet::Filter &filter, int sortColumn, sche::GridRows &list)
        : m_filter(filter), m_sortColumn(sortColumn), m_list(list), m_lines(descriptionsOf(u"Line"_s)),
          m_machines(descriptionsOf(u"Mach"_s)) {}

    // They are listed all the same. One message, however many there are.
    void tellLackingProducts() const {
        if (!m_withoutProduct.isEmpty())
            VarnekLan::ShowMessage(u"ResultNotExistLoadingOrder"_s, firstOf(m_withoutProduct),
                                   firstOf(m_lackingProducts));
    }

    // Gives the orders that are shown, with their links.
    QList<Scsc> add(const QList<sche> &orders, bool mayBeFiltered) {
        // Set up before the two reads that follow and asked after them, so one check covers both.
        const Answers answers;
        // A baseline stays as it was planned.
        const QHash<QString, QString> ends =
            m_filter.baseline == 0 ? modScheOperations::EndsFromNow(orders) : QHash<QString, QString>();
        // Has to come before textsOf, which looks only among the products already read.
        readProducts(orders);
        answers.require();
        QList<std::pair<const sche *, sche::RowTexts>> shown;
        QStringList ids;
        for (const sche &order : orders) {
            // Made before the search, because LoadFilter also looks at the product's description.
            sche::RowTexts texts = textsOf(order);
            texts.endFromNow = ends.value(order.Id);
            if (mayBeFiltered && !m_filter.search.isEmpty() &&
                !order.LoadFilter(m_filter.search, texts.productDescription))
                continue;
            // The pointers lead into orders, which outlives this list and isn't changed meanwhile.
            shown << std::pair(&order, texts);
            ids << order.Id;
        }
        // One read for all shown orders, after the search, so that links of hidden ones aren't
        // fetched.
        const QHash<QString, QList<Scsc>> links = Scsc::PredecessorsOf(ids);
        QList<Scsc> all;
        for (const auto &[order, texts] : std::as_const(shown)) {
            const QList<Scsc> own = links.value(order->Id.toUpper());
            order->InsGrdRec(texts, m_sortColumn, m_list, &own);
            // Remembered so that addPredecessors doesn't list an order a second time.
            m_loaded.insert(order->Id.toUpper());
            all << own;
        }
        return all;
    }

    // Goes back one link only, since the links that the second add returns aren't followed.
    void addPredecessors(const QList<Scsc> &links) {
        QStringList ids;
        for (const Scsc &link : links) {
            if (!m_loaded.contains(link.Id_Pred.toUpper()))
                ids << link.Id_Pred;
        }
        // Two orders waiting for the same predecessor would otherwise show it twice.
        ids.removeDuplicates();
        const QHash<QString, sche> found = record::loadByIds<sche>(ids);
        requireAnswer();
        QList<sche> pending;
        for (const QString &id : std::as_const(ids)) {
            const auto order = found.constFind(id.toUpper());
            // Predecessors with a status beyond Paused are left out, as are ids for which no order
            // was found.
            if (order != found.constEnd() && order->Status <= Scst::Paused &&
                (order->Status != Scst::Draft || m_filter.withDrafts))
                pending << *order;
        }
        // They are shown for the sake of their successors, so the search words don't apply to
        // them.
        add(pending, false);
    }

private:
    static constexpr qsizetype mostNamed = 10; // of what is lacking

    void readProducts(const QList<sche> &orders) {
        QStringList ids;
        for (const sche &order : orders) {
            // Products from the first pass are kept, so the second pass reads only new ones.
            if (!m_products.contains(order.Id_Prod.toUpper()))
                ids << order.Id_Prod;
        }
        ids.removeDuplicates();
        m_products.insert(record::loadByIds<Prod>(ids));
    }

    static QString firstOf(const QStringList &names) {
        // Of 12 names ten are shown, followed by " ...".
        return names.first(std::min(names.size(), mostNamed)).join(u", "_s) +
               (names.size() > mostNamed ? u" ..."_s : QString());
    }

    sche::RowTexts textsOf(const sche &order) {
        sche::RowTexts texts{.lineDescription = m_lines.value(order.Id_Line.toUpper()),
                             .machineDescription = m_machines.value(order.Id_Mach().toUpper())};
        const auto product = m_products.constFind(order.Id_Prod.toUpper());
        if (product == m_products.constEnd()) {
            m_withoutProduct << order.OrderId;
            // Collects up to 11 ids, one more than are named, so that firstOf can tell that there
            // are more than ten.
            if (m_lackingProducts.size() <= mostNamed &&
                !m_lackingProducts.contains(order.Id_Prod, Qt::CaseInsensitive))
                m_lackingProducts << order.Id_Prod;
            return texts;
        }
        texts.productDescription = product->DescByLang(program().person.Lang);
        texts.inPercent = product->InPct != 0;
        return texts;
    }

    // Filter and list are held by reference and must outlive this object.
    const ScheSet::Filter &m_filter;
    int m_sortColumn;
    sche::GridRows &m_list;
    QHash<QString, QString> m_lines, m_machines;
    QHash<QString, Prod> m_products;
    QSet<QString> m_loaded;
    QStringList m_withoutProduct, m_lackingProducts;
};

} // namespace

QString ScheSet::Properties() {
    return sche::GridNames();
}

bool ScheSet::Load(const Filter &filter, int sortColumn, sche::GridRows &list) {
    if (filter.line.isEmpty() && !filter.allLines && filter.lines.isEmpty())
        return true; // no area, no order; one without an area would match
    // Marks how far the work has come, for the message below: 140 building the condition, 180
    // reading orders, 385 making rows, 490 adding predecessors. Set it before the stage it stands
    // for.
    int step = 140;
    try {
        // Inside the try block, because building the condition already looks up areas and
        // machines.
        const QString condition = conditionOf(filter);
        step = 180;
        const QList<sche> orders = record::load<sche>({.table = filter.isArchived ? u"Sche_h"_s : u"Sche"_s,
                                                       .where = condition,
                                                       .baseline = filter.baseline});
        // Without this check a failed read would look like a period without orders.
        requireAnswer();
        step = 385;
        OrderRows rows(filter, sortColumn, list);
        const QList<Scsc> links = rows.add(orders, true);
        step = 490;
        // If this fails, the list may already hold the rows of the first pass although the result
        // is false.
        if (filter.withPredecessors)
            rows.addPredecessors(links);
        // Comes last, when both passes have noted which products are lacking.
        rows.tellLackingProducts();
        return true;
    } catch (const RunTimeError &failure) {
        // A lost connection gets its own message, without the step.
        if (failure.number() == odbc::Error::ConnectionLost)
            return VarnekLan::ShowMessage(u"DatabaseAway"_s), false;
        VarnekLan::ShowMessage(u"79"_s, u"%1 (procedure ScheSet.Load in line: %2)"_s.arg(
                                            QString::fromUtf8(failure.what()), QString::number(step)));
        return false;
    }
}

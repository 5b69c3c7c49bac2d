/*
 * Works out which materials the orders need and shows the need of one product as the load of the
 * chart, with its stock as the limit. The inputs are read once per refresh into a hash by order,
 * and the later calls add up from there without asking the database for them. Reading appends to
 * that hash, so an order's old entries must be gone before it is read again.
 */
#include "core/common/Descriptions.h"
#include "core/db/keyRange.h"
#include "core/system/RunTimeError.h"
#include "data/order/Prpr.h"
#include "data/order/RouteStep.h"
#include "data/people/Pers.h"
#include "data/record/productStock.h"
#include "data/record/tsio.h"
#include "scheduling/Gantt.h"

using namespace Qt::StringLiterals;

// The others work on the same pieces.
static QList<sche> withoutLaterSteps(QList<sche> orders) {
    // Of each route only the orders at its lowest step stay. That step is looked for among all
    // orders of the route, not just the given ones: if the list holds step 20 and the table has
    // step 10 too, step 20 is dropped. Orders without a route step stay.
    const QHash<QString, int> steps = stepsOfRoutes(orders);
    QStringList routes;
    for (const sche &order : orders) {
        // The dash ends the number, so that order 12 doesn't bring in those of 123.
        if (steps.contains(order.Id))
            routes << keyBegins(order.Order() + u'-', u"OrderId"_s);
    }
    if (routes.isEmpty())
        return orders;
    routes.removeDuplicates();
    const QList<sche> all = record::load<sche>({.table = u"Sche"_s, .where = routes.join(u" OR "_s)});
    const QHash<QString, int> stepsOfAll = stepsOfRoutes(all);
    QHash<QString, int> first; // by the number that their orders share
    for (const sche &order : all) {
        // The step itself is the default, as 0 would win against every real step. Steps 30, 10 and
        // 20 leave 30, 10 and 10.
        if (const auto step = stepsOfAll.constFind(order.Id); step != stepsOfAll.constEnd())
            first[order.Order()] = std::min(first.value(order.Order(), *step), *step);
    }
    orders.removeIf([&](const sche &order) { return steps.value(order.Id) > first.value(order.Order()); });
    return orders;
}

// Of orders without materials of their own: what their products take, as when they are made.
static QList<tsio> inputsOfProducts(const QList<sche> &orders) {
    // Several orders may make the same product. The pointers lead into the caller's list, which
    // must not change while they are in use.
    QMultiHash<QString, const sche *> makers;
    for (const sche &order : orders)
        makers.insert(order.Id_Prod, &order);
    QList<tsio> inputs;
    if (makers.isEmpty())
        return inputs;
    for (const Prpr &relation :
         record::load<Prpr>({.table = u"PrPr"_s,
         .where = u"IO=1 AND Id_Prod1 IN ("_s + sqlTextList(makers.uniqueKeys()) + u')'})) {
        // The relation holds the quantity for one piece: 2 of a material and a target of 50 make
        // 100.
        for (const sche *order : makers.values(relation.Id_Prod1))
            inputs << tsio{
                .Id2 = order->Id, .Id_Prod = relation.Id_Prod2, .Target = relation.Qt * order->Target};
    }
    return inputs;
}

// Kept until the next refresh: the histogram asks for each order again when somebody chooses a product.
void Gantt::readInputs(const QList<sche> &orders) {
    if (orders.isEmpty())
        return;
    QStringList owners;
    for (const sche &order : orders)
        owners << order.Id;
    QList<tsio> inputs =
        record::load<tsio>({.table = u"TSIO"_s, .where = u"Id2 IN ("_s + sqlTextList(owners) + u')'});
    // Filled before the outputs are removed. An order that has only outputs of its own therefore
    // counts as having materials, and nothing is derived from its product.
    QSet<QString> withOwn;
    for (const tsio &material : std::as_const(inputs))
        withOwn.insert(material.Id2);
    QList<sche> others = orders;
    others.removeIf([&](const sche &order) { return withOwn.contains(order.Id); });
    inputs.removeIf([](const tsio &material) { return material.IO != tsio::Input; });
    inputs += inputsOfProducts(withoutLaterSteps(others));
    QStringList ids;
    for (const tsio &input : inputs)
        ids << input.Id_Prod;
    ids.removeDuplicates();
    QHash<QString, QString> names;
    if (!ids.isEmpty()) {
        const QString description = descColumn(CurrentPerson().Lang);
        for (EdbRows rows({.table = u"Prod"_s,
                     .fields = u"Id,"_s + description,
                     .where = u"Id IN ("_s + sqlTextList(ids) + u')'});
             rows; rows.next())
            names.insert(rows.text("Id").toUpper(), rows.text(description));
    }
    // A product without a description keeps its dash, as in "P7-", so that the id can still be cut
    // off before it.
    for (const tsio &input : inputs)
        m_inputs[input.Id2].append(
            {input.Id_Prod + u'-' + names.value(input.Id_Prod.toUpper()), input.Target});
}

double Gantt::WorkingOrderQuantityTargetInput(const QString &order, const QString &product,
                                              QStringList &products) {
    const QList<Input> inputs = m_inputs.value(order);
    // The list must come in sorted, since the search halves it; inserting at the place found keeps
    // it sorted and without duplicates.
    for (const Input &input : inputs) {
        const auto place = std::ranges::lower_bound(products, input.product);
        if (place == products.end() || *place != input.product)
            products.insert(place, input.product);
    }
    // The first product may come from an earlier order. If the list already begins with A1 and
    // this order needs only B2, the result is 0.
    const QString wanted = product.isEmpty() ? products.value(0).section(u'-', 0, 0) : product;
    double total = 0;
    for (const Input &input : inputs) {
        if (input.product.section(u'-', 0, 0) == wanted)
            total += input.quantity;
    }
    return total;
}

double Gantt::StockQt(const QString &product) {
    double total = 0;
    for (const StockRecord::Lot &lot : productStock(product))
        total += lot.quantity;
    return total;
}

void Gantt::ShowNeed(ui::GanttChart *chart, const QString &product) {
    // Without a product the bars and the limit stay as they are.
    if (product.isEmpty())
        return;
    QStringList products;
    chart->beginUpdate();
    for (int i = 0; i < chart->rowCount(); ++i) {
        const int task = chart->rowAt(i);
        // Bars of areas are passed over: their row data is an area's id, not an order's.
        if (chart->barType(task) == ui::GanttChart::TaskBar)
            chart->setBarValue(task, ui::GanttChart::BarLoad,
                               WorkingOrderQuantityTargetInput(chart->rowData(task), product, products));
    }
    chart->setCriticalLoad(StockQt(product));
    chart->endUpdate();
}

void Gantt::ShowNeedOf(ui::GanttChart *chart, int row, const sche &order, const QString &product) {
    QStringList products;
    // Without this the new inputs would be added to the old ones and the need would count twice.
    // If the read fails, nothing has been appended and the load becomes 0.
    m_inputs.remove(order.Id);
    try {
        readInputs({order});
    } catch (const RunTimeError &) { // the order counts again with the next search
    }
    if (!product.isEmpty())
        chart->setBarValue(row, ui::GanttChart::BarLoad,
                           WorkingOrderQuantityTargetInput(order.Id, product, products));
}

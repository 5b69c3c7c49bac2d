#include "core/common/Descriptions.h"
#include "data/people/Pers.h"
#include "data/record/productStock.h"
#include "data/record/tsio.h"
#include "scheduling/Gantt.h"

using namespace Qt::StringLiterals;

// Kept until the next refresh: the histogram asks for each order again when somebody chooses a product.
void Gantt::readInputs(const QStringList &orders) {
    for (const QString &order : orders)
        m_inputs.insert(order, {});
    if (orders.isEmpty())
        return;
    const QList<tsio> inputs = record::load<tsio>(
        {.table = u"TSIO"_s, .where = u"IO=1 AND Id2 IN ("_s + sqlTextList(orders) + u')'});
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
    for (const tsio &input : inputs)
        m_inputs[input.Id2].append(
            {input.Id_Prod + u'-' + names.value(input.Id_Prod.toUpper()), input.Target});
}

double Gantt::WorkingOrderQuantityTargetInput(const QString &order, const QString &product,
                                              QStringList &products) {
    if (!m_inputs.contains(order))
        readInputs({order});
    const QList<Input> inputs = m_inputs.value(order);
    for (const Input &input : inputs) {
        const auto place = std::ranges::lower_bound(products, input.product);
        if (place == products.end() || *place != input.product)
            products.insert(place, input.product);
    }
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
    if (product.isEmpty())
        return;
    QStringList products;
    chart->beginUpdate();
    for (int i = 0; i < chart->rowCount(); ++i) {
        const int task = chart->rowAt(i);
        if (chart->barType(task) == ui::GanttChart::TaskBar)
            chart->setBarValue(task, ui::GanttChart::BarLoad,
                               WorkingOrderQuantityTargetInput(chart->rowData(task), product, products));
    }
    chart->setCriticalLoad(StockQt(product));
    chart->endUpdate();
}

void Gantt::ShowNeedOf(ui::GanttChart *chart, int row, const QString &product) {
    QStringList products;
    m_inputs.remove(chart->rowData(row));
    if (!product.isEmpty())
        chart->setBarValue(row, ui::GanttChart::BarLoad,
                           WorkingOrderQuantityTargetInput(chart->rowData(row), product, products));
}

// The products that can be chosen: all of them, or what some machines can make now.
#include "core/common/Pieces.h"
#include "data/area/PeMa.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/order/Prod.h"

using namespace Qt::StringLiterals;

// The words are made upper case here. A filter of blanks or line breaks alone has no words and
// lets every text pass.
static bool includesWord(const QString &filter, const QString &text) {
    const QStringList words =
        VarnekUtiCommon::RemoveLineBreaks(filter).toUpper().split(u' ', Qt::SkipEmptyParts);
    return words.isEmpty() || Pieces::StrIncludesWords(text, false, words);
}

// All three parts must agree, while within ids or descriptions one word is enough. With type 1 a
// product of type 0 is refused before its texts are looked at.
bool Prod::Filter::accepts(const QString &id, const QString &description, int prodType) const {
    return (type == AllTypes || prodType == type) && (ids.isEmpty() || includesWord(ids, id)) &&
           (descriptions.isEmpty() || includesWord(descriptions, description));
}

QList<MachineProduct> Prod::LoadForSelectionNotFiltered(const Filter &filter) {
    // Only the description column of the filter's language is read, so the words are searched in
    // that language alone.
    const QString description = descColumn(filter.language);
    QList<MachineProduct> products;
    for (EdbRows rows({.table = u"Prod"_s, .fields = u"Id,ProdType,InPct,"_s + description}); rows;
         rows.next()) {
        const MachineProduct product = {.Id = rows.text("Id"),
                                        .Desc = rows.text(description),
                                        .ProdType = quint8(rows.integer("ProdType")),
                                        .InPct = quint8(rows.integer("InPct"))};
        if (filter.accepts(product.Id, product.Desc, product.ProdType))
            products << product;
    }
    return products;
}

QList<MachineProduct> Prod::LoadForSelectionFiltered(const Where &where, const Filter &filter, bool refresh) {
    QStringList machines = where.machines.split(u',', Qt::SkipEmptyParts);
    // The text decides, not the split list: "," names no machine, yet it doesn't fall back to the
    // area or the person.
    if (where.machines.isEmpty()) {
        machines = Mach::LoadIds(false, where.line);
        // The person counts only when the area gives no machines.
        if (machines.isEmpty())
            machines = PeMa::Load(where.person);
    }
    // An empty list would leave nothing between the brackets of the IN condition below.
    if (machines.isEmpty())
        return {};
    // Keyed in upper case, because the ids given by the caller may be written differently from
    // those in the table.
    QHash<QString, QString> productionNow;
    for (EdbRows rows({.table = u"Macs"_s,
                 .fields = u"Id,Id_TU_Prod"_s,
                 .where = u"Id IN ("_s + sqlTextList(machines) + u')'});
         rows; rows.next())
        productionNow.insert(rows.text("Id").toUpper(), rows.text("Id_TU_Prod"));

    // Taken once, so that all machines are asked about the same moment.
    const QString now = VarnekUtiCommon::GetNowStamp();
    QMap<QString, MachineProduct> products; // as the first machine lists them
    for (const QString &machine : std::as_const(machines)) {
        const auto state = productionNow.constFind(machine.toUpper());
        // A machine without a row in Macs adds no products.
        if (state == productionNow.constEnd())
            continue;
        for (const MachineProduct &product : Mtp2::ProductsToChoose(
                 machine, state->isEmpty() ? u"0"_s : *state, now, filter.type, filter.language, refresh)) {
            // If two machines list the same product, the entry of the earlier one stays.
            if (!products.contains(product.Id) && filter.accepts(product.Id, product.Desc, product.ProdType))
                products.insert(product.Id, product);
        }
    }
    // QMap keeps its keys sorted, which puts the products in order of id, whatever the order of
    // the machines.
    return products.values();
}

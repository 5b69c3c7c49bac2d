#include "data/record/usedMaterials.h"

#include "core/db/requireAnswer.h"
#include "data/order/Prpr.h"
#include "data/order/modPr.h"
#include "data/order/orderOfPieces.h"
#include "data/order/productTypes.h"
#include "data/realTime.h"
#include "data/record/Tspr.h"
#include "data/record/movementCells.h"

using namespace Qt::StringLiterals;

namespace modIO {
namespace {

using Rows = QList<IORecordWithFieldValues>;

Rows withoutAnswers(const Materials &materials) {
    Rows records;
    for (const Material &material : materials)
        records.append({material, {}});
    return records;
}

QString madeBefore(const Pieces &made) {
    const QString other = made.except.isEmpty() ? QString() : u" AND Id<>"_s + sqlText(made.except);
    return realTime::until(made.machine, made.stamp) + other;
}

const QString latestFirst = u"MachDate DESC,Id DESC"_s;

QString recordsOf(const Pieces &made, const QString &columns, int count) {
    const QString ofOrder = made.orderGoesOn ? u" AND PN="_s + sqlText(made.orderId) : QString();
    return u"SELECT %1 FROM z9tspr WHERE %2 AND Id_Prod=%3%4 ORDER BY %5 LIMIT %6"_s.arg(
        columns, madeBefore(made), sqlText(made.product), ofOrder, latestFirst, QString::number(count));
}

// An order may have parts on several machines.
std::optional<QString> plannedOrderOf(const Pieces &made) {
    if (made.orderId.isEmpty())
        return QString();
    QString planned;
    EdbRows rows({.table = u"Sche"_s,
                  .fields = u"Id,MachDate"_s,
                  .where = u"OrderId=%1 AND Id_Prod=%2 AND Target<>0"_s.arg(sqlText(made.orderId),
                                                                            sqlText(made.product))});
    if (rows.failed())
        return {};
    for (; rows; rows.next()) {
        const bool isHere = VarnekUtiCommon::WithoutStamp(rows.text("MachDate")) == made.machine;
        if (planned.isEmpty() || isHere)
            planned = rows.text("Id");
        if (isHere)
            break;
    }
    return planned;
}

bool hasTarget(const IORecordWithFieldValues &material) {
    return material.IORecord.Target != 0;
}

auto findProduct(auto &rows, const IORecordWithFieldValues &material) {
    return std::ranges::find(rows, material.IORecord.Id_Prod,
                             [](const IORecordWithFieldValues &row) { return row.IORecord.Id_Prod; });
}

// How many materials do the others lack?
qsizetype countOnlyIn(const Rows &rows, const Rows &others) {
    QSet<QString> products;
    for (const IORecordWithFieldValues &row : rows) {
        if (hasTarget(row) && findProduct(others, row) == others.end())
            products << row.IORecord.Id_Prod;
    }
    return products.size();
}

// Planned for their order, or related to their product. Nobody asks where all that was used has its target.
std::optional<MaterialLists> neededBy(const Pieces &made, const MaterialLists &used) {
    if (std::ranges::all_of(used.inputs + used.outputs, hasTarget))
        return MaterialLists();
    const auto ofProduct = MaterialsOfProduct(made.product);
    const auto order = plannedOrderOf(made);
    const auto planned = order ? MaterialsOfRecord(*order) : std::nullopt;
    if (!ofProduct || !planned)
        return {};
    return MaterialLists{planned->inputs + ofProduct->inputs, planned->outputs + ofProduct->outputs};
}

// What people enter for recorded pieces has no target: it was more for them alone. But in place of what they
// have deleted it is as much as the pieces need. One of several that were added to a machine's own count
// tells nothing of the kind.
Rows withTargets(Rows used, const Rows &needed) {
    std::ranges::sort(used, {}, [](const IORecordWithFieldValues &row) { return row.IORecord.Id; });
    const bool tellsAll =
        std::ranges::any_of(used, hasTarget) || std::ranges::all_of(needed, [&](const auto &material) {
            return findProduct(used, material) != used.end();
        });
    // Something else has taken the place of a material, of which a rest was used beside it.
    const bool isReplaced = countOnlyIn(used, needed) > countOnlyIn(needed, used);
    for (const IORecordWithFieldValues &material : tellsAll && !isReplaced ? needed : Rows()) {
        const auto most = std::ranges::max_element(used, {}, [&](const IORecordWithFieldValues &row) {
            const tsio &one = row.IORecord;
            return std::tuple(one.Id_Prod == material.IORecord.Id_Prod, one.Target, one.Qt);
        });
        if (most != used.end() && most->IORecord.Id_Prod == material.IORecord.Id_Prod && !hasTarget(*most))
            most->IORecord.Target = material.IORecord.ofOnePiece() * most->IORecord.pieces *
                                    movementCells::usedEquivalence(most->IORecord.unit.equivalence);
    }
    return used;
}

// The next pieces need as much, of the lot that was entered last. Some materials have never a target, since
// people enter them each time.
Rows goingOn(const Rows &used, const Rows &needed) {
    Rows next;
    for (const IORecordWithFieldValues &row : withTargets(used, needed)) {
        const auto same = findProduct(next, row);
        const auto need = findProduct(needed, row);
        if (hasTarget(row) || (same == next.end() && need != needed.end() && !hasTarget(*need))) {
            next << row;
        } else if (same != next.end()) {
            same->IORecord.Id = row.IORecord.Id;
            same->IORecord.Id2 = row.IORecord.Id2;
        }
    }
    return next;
}

// Of the latest record of the product that tells what it used. Nearly always that is the last one; machines
// that count by themselves tell nothing.
std::optional<MaterialLists> materialsOfLastRecord(const Pieces &made) {
    constexpr int farEnough = 200;
    const QString telling =
        u"SELECT r.Id FROM (%1) r JOIN z9tsio t ON t.Id2=r.Id ORDER BY t.Target=0,"
        "r.MachDate DESC,r.Id DESC LIMIT 1"_s.arg(recordsOf(made, u"Id,MachDate"_s, farEnough));
    for (const QString &selection : {recordsOf(made, u"Id"_s, 1), telling}) {
        Materials inputs, outputs;
        if (!tsio::LoadOfFound(selection, inputs, outputs, {.reference = made.reference}))
            return {};
        MaterialLists used{withoutAnswers(inputs), withoutAnswers(outputs)};
        const auto needed = neededBy(made, used);
        if (!needed)
            return {};
        used = {goingOn(used.inputs, needed->inputs), goingOn(used.outputs, needed->outputs)};
        if (!used.isEmpty())
            return used;
    }
    return MaterialLists();
}

// Several products may have the same scrap: it is of the one that the machine made.
std::optional<MaterialLists> materialsOfBadPieces(const Pieces &made) {
    auto materials = MaterialsOfProduct(made.product);
    if (!materials)
        return {};
    Tspr good{.Id = made.good.record, .Id_Prod = made.good.product};
    if (good.Id_Prod.isEmpty()) {
        const QList<Tspr> last = record::load<Tspr>(
            {.table = u"TSPR"_s,
             .where = madeBefore(made) + u" AND "_s + modMain::IsOfProdType(u"TSPR"_s, modMain::GoodProduct),
             .orderBy = latestFirst,
             .limit = 1});
        if (!wasAnswered())
            return {};
        good = last.value(0);
    }
    const auto isOther = [&](const IORecordWithFieldValues &input) {
        return input.IORecord.Id_Prod.compare(good.Id_Prod, Qt::CaseInsensitive) != 0;
    };
    const orderOfPieces::Pieces bad{made.machine, false, made.product, made.stamp};
    if (!good.Id_Prod.isEmpty() && std::ranges::all_of(materials->inputs, isOther) &&
        orderOfPieces::isBadOf(good.Id_Prod, bad)) // without a link: the pieces themselves
        materials->inputs =
            withoutAnswers({modPr::materialOf({.IO = Prpr::Input, .Id_Prod2 = good.Id_Prod, .Qt = 1})});
    if (materials->inputs.size() > 1)
        materials->inputs.removeIf(isOther);
    for (IORecordWithFieldValues &input : materials->inputs) {
        if (!isOther(input))
            input.IORecord.Id = good.Id; // the lot is that of the pieces
    }
    return materials;
}

} // namespace

std::optional<MaterialLists> MaterialsOfRecord(const QString &record, const QString &reference,
                                               const QString &machine) {
    Materials inputs, outputs;
    if (!tsio::Load(record, inputs, outputs, {.reference = reference, .machine = machine}))
        return {};
    return MaterialLists{withoutAnswers(inputs), withoutAnswers(outputs)};
}

std::optional<MaterialLists> MaterialsOfProduct(const QString &product) {
    const auto inputs = Prpr::Load(product, Prpr::Input);
    const auto outputs = inputs ? Prpr::Load(product, Prpr::Output) : std::nullopt;
    if (!outputs)
        return {};
    return MaterialLists{withoutAnswers(*inputs), withoutAnswers(*outputs)};
}

std::optional<MaterialLists> MaterialsOfProduction(const Tspr &production) {
    const auto used = MaterialsOfRecord(production.Id);
    const auto needed =
        used ? neededBy(
                   {.machine = production.Machine(), .product = production.Id_Prod, .orderId = production.PN},
                   *used)
             : std::nullopt;
    if (!needed)
        return {};
    return MaterialLists{withTargets(used->inputs, needed->inputs),
                         withTargets(used->outputs, needed->outputs)};
}

std::optional<MaterialLists> MaterialsOf(const Pieces &made) {
    const int type = modMain::GetProdType(made.product);
    if (made.source.isEmpty() && (type == modMain::Scrap || type == modMain::Rework))
        return materialsOfBadPieces(made);

    // True: that is the answer, or there is none.
    std::optional<MaterialLists> found;
    const auto isSettled = [&](std::optional<MaterialLists> materials) {
        found = std::move(materials);
        if (!found)
            return true;
        for (auto *side : {&found->inputs, &found->outputs})
            side->removeIf(
                [](const IORecordWithFieldValues &material) { return material.IORecord.pieces == 0; });
        return !found->isEmpty();
    };
    if ((!made.source.isEmpty() && isSettled(MaterialsOfRecord(made.source, made.reference, made.machine))) ||
        (!made.isNewProduct && isSettled(materialsOfLastRecord(made))))
        return found;
    const std::optional<QString> order = plannedOrderOf(made);
    if (!order || (!order->isEmpty() && isSettled(MaterialsOfRecord(*order, made.reference, made.machine))))
        return order ? found : std::nullopt;
    return MaterialsOfProduct(made.product);
}

} // namespace modIO

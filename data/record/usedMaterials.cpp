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

// The latest one that tells what it used.
QString tellingRecord(const Pieces &made) {
    constexpr int farEnough = 200;
    return u"SELECT r.Id FROM (%1) r JOIN z9tsio t ON t.Id2=r.Id ORDER BY t.Target=0,"
           "r.MachDate DESC,r.Id DESC LIMIT 1"_s.arg(recordsOf(made, u"Id,MachDate"_s, farEnough));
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

// What tells why somebody has entered a material for recorded pieces.
struct Usual {
    Rows planned; // for their order, and related to their product
    Rows before;  // that the pieces before them went on with, else planned
};

bool contains(const Rows &rows, const IORecordWithFieldValues &material) {
    return findProduct(rows, material) != rows.end();
}

double neededBy(const IORecordWithFieldValues &row, const IORecordWithFieldValues &usual) {
    return usual.IORecord.ofOnePiece() * row.IORecord.pieces *
           movementCells::usedEquivalence(row.IORecord.unit.equivalence);
}

double quantityOf(const Rows &rows, const IORecordWithFieldValues &material) {
    double quantity = 0;
    for (const IORecordWithFieldValues &row : rows)
        quantity += row.IORecord.Id_Prod == material.IORecord.Id_Prod ? row.IORecord.Qt : 0;
    return quantity;
}

// What people enter for recorded pieces has no target: it was more for them alone. But in place of what they
// have deleted it is as much as the pieces need. Of a usual material that was used up and the one that has
// taken its place, only the new one has a target.
Rows withTargets(Rows used, const Usual &usual) {
    std::ranges::sort(used, {}, [](const IORecordWithFieldValues &row) { return row.IORecord.Id; });
    if (std::ranges::none_of(used, hasTarget) &&
        !std::ranges::all_of(usual.before, [&](const auto &material) { return contains(used, material); }))
        return used; // added to a machine's own count
    const bool hasSubstitute = std::ranges::any_of(usual.before, [&](const auto &material) {
        return hasTarget(material) && !contains(usual.planned, material);
    });
    const auto isUsual = [&](const IORecordWithFieldValues &material) {
        return contains(usual.before, material) || (!hasSubstitute && contains(usual.planned, material));
    };
    constexpr double rounding = 1e-6;
    for (const IORecordWithFieldValues &material : usual.before + usual.planned) {
        if (!contains(used, material) || !isUsual(material))
            continue;
        const auto most = std::ranges::max_element(used, {}, [&](const IORecordWithFieldValues &row) {
            const tsio &one = row.IORecord;
            return std::tuple(one.Id_Prod == material.IORecord.Id_Prod, one.Target, one.Qt);
        });
        const double needed = neededBy(*most, material);
        const bool isSubstitute = !contains(usual.planned, material);
        const auto other = std::ranges::find_if(used, [&](const IORecordWithFieldValues &row) {
            const auto plan = findProduct(usual.planned, row);
            const bool isBack = isSubstitute && plan != usual.planned.end() && hasTarget(*plan);
            return !isUsual(row) && (hasTarget(*most) ? !hasTarget(row) && isBack : hasTarget(row));
        });
        const bool isRest = other != used.end() && quantityOf(used, material) < needed * (1 - rounding);
        if (isRest && hasTarget(*most)) {
            other->IORecord.Target = neededBy(*other, *findProduct(usual.planned, *other));
            most->IORecord.Target = 0;
        } else if (!isRest && !hasTarget(*most)) {
            most->IORecord.Target = needed;
        }
    }
    return used;
}

// The next pieces need as much, of the lot that was entered last. Some materials have never a target, since
// people enter them each time.
Rows goingOn(const Rows &used, const Usual &usual) {
    Rows next;
    for (const IORecordWithFieldValues &row : withTargets(used, usual)) {
        const auto same = findProduct(next, row);
        const auto need = findProduct(usual.planned, row);
        if (hasTarget(row) || (same == next.end() && need != usual.planned.end() && !hasTarget(*need))) {
            next << row;
        } else if (same != next.end()) {
            same->IORecord.Id = row.IORecord.Id;
            same->IORecord.Id2 = row.IORecord.Id2;
        }
    }
    return next;
}

struct UsualLists {
    Usual inputs;
    Usual outputs;
};

// Nobody asks where all that was used has its target.
std::optional<UsualLists> usualFor(Pieces made, const MaterialLists &used) {
    const Rows all = used.inputs + used.outputs;
    if (std::ranges::all_of(all, hasTarget))
        return UsualLists();
    const auto ofProduct = MaterialsOfProduct(made.product);
    const auto order = plannedOrderOf(made);
    const auto ofOrder = order ? MaterialsOfRecord(*order) : std::nullopt;
    made.stamp = VarnekUtiCommon::StampOf(all.first().IORecord.MachDate);
    made.except = all.first().IORecord.Id2;
    Materials inputs, outputs;
    if (!ofProduct || !ofOrder || !tsio::LoadOfFound(tellingRecord(made), inputs, outputs, {}))
        return {};
    const MaterialLists &first = ofOrder->isEmpty() ? *ofProduct : *ofOrder;
    UsualLists usual{{ofOrder->inputs + ofProduct->inputs, first.inputs},
                     {ofOrder->outputs + ofProduct->outputs, first.outputs}};
    const MaterialLists before{goingOn(withoutAnswers(inputs), usual.inputs),
                               goingOn(withoutAnswers(outputs), usual.outputs)};
    if (!before.isEmpty()) {
        usual.inputs.before = before.inputs;
        usual.outputs.before = before.outputs;
    }
    return usual;
}

// Of the latest record of the product that tells what it used. Nearly always that is the last one; machines
// that count by themselves tell nothing.
std::optional<MaterialLists> materialsOfLastRecord(const Pieces &made) {
    for (const QString &selection : {recordsOf(made, u"Id"_s, 1), tellingRecord(made)}) {
        Materials inputs, outputs;
        if (!tsio::LoadOfFound(selection, inputs, outputs, {.reference = made.reference}))
            return {};
        MaterialLists used{withoutAnswers(inputs), withoutAnswers(outputs)};
        const auto usual = usualFor(made, used);
        if (!usual)
            return {};
        used = {goingOn(used.inputs, usual->inputs), goingOn(used.outputs, usual->outputs)};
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
    const auto usual =
        used ? usualFor(
                   {.machine = production.Machine(), .product = production.Id_Prod, .orderId = production.PN},
                   *used)
             : std::nullopt;
    if (!usual)
        return {};
    return MaterialLists{withTargets(used->inputs, usual->inputs),
                         withTargets(used->outputs, usual->outputs)};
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

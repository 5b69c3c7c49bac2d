#include "data/record/usedMaterials.h"

#include "core/db/requireAnswer.h"
#include "data/order/Prpr.h"
#include "data/order/modPr.h"
#include "data/order/orderOfPieces.h"
#include "data/order/productTypes.h"
#include "data/realTime.h"
#include "data/record/Tspr.h"
#include "data/record/movementCells.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace modIO {
namespace {

using Row = IORecordWithFieldValues;
using Rows = QList<Row>;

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

bool hasTarget(const Row &row) {
    return row.IORecord.Target != 0;
}

bool isSameMaterial(const Row &one, const Row &other) {
    return one.IORecord.Id_Prod == other.IORecord.Id_Prod;
}

// Null: there is none of this material.
auto *findMaterial(auto &rows, const Row &material) {
    const auto found =
        std::ranges::find_if(rows, [&](const Row &row) { return isSameMaterial(row, material); });
    return found == rows.end() ? nullptr : &*found;
}

// What tells why somebody has entered a material for recorded pieces.
struct Usual {
    Rows planned; // for their order, and related to their product
    Rows before;  // that the pieces before them went on with, else planned
};

// What pieces need has a target, also when somebody has changed it to another material. What people enter
// beside it has none: it was more for these pieces alone, unless it takes the place of something usual.
class RecordedMaterials {
public:
    RecordedMaterials(const Rows &used, const Usual &usual)
        : m_used(used), m_usual(usual), m_missing(usual.before) {
        std::ranges::sort(m_used, {}, [](const Row &row) { return row.IORecord.Id; });
        Rows needed = m_used;
        needed.removeIf([](const Row &row) { return !hasTarget(row); });
        m_missing.removeIf([&](const Row &row) { return !hasTarget(row) || findMaterial(needed, row); });
        for (const Row &row : std::as_const(needed)) {
            if (m_missing.isEmpty() || findMaterial(usual.before, row))
                continue;
            const auto hadItsTarget = [&](const Row &former) {
                return std::abs(quantityFor(former, row) - row.IORecord.Target);
            };
            m_missing.erase(std::ranges::min_element(m_missing, {}, hadItsTarget)); // changed to this one
        }
    }

    Rows withTargets() {
        const auto isThere = [&](const Row &material) { return findMaterial(m_used, material); };
        if (std::ranges::none_of(m_used, hasTarget) && !std::ranges::all_of(m_usual.before, isThere))
            return m_used; // added to a machine's own count
        for (Row &row : m_used) {
            const Row *replaced = hasTarget(row) || !isMainLot(row) ? nullptr : replacedBy(row);
            if (replaced)
                row.IORecord.Target = quantityFor(*replaced, row);
        }
        return m_used;
    }

private:
    // Of a material, the lot that has the target, or can get it.
    bool isMainLot(const Row &lot) const {
        const auto main = std::ranges::max_element(m_used, {}, [&](const Row &row) {
            return std::tuple(isSameMaterial(row, lot), row.IORecord.Target, row.IORecord.Qt);
        });
        return main->IORecord.Id == lot.IORecord.Id;
    }

    static double quantityFor(const Row &need, const Row &row) {
        return need.IORecord.ofOnePiece() * row.IORecord.pieces *
               movementCells::usedEquivalence(row.IORecord.unit.equivalence);
    }

    const Row *replacedBy(const Row &entered) {
        if (findMaterial(m_usual.before, entered))
            return findMaterial(m_missing, entered); // null: a rest of what was changed to another one
        const Row *planned = findMaterial(m_usual.planned, entered);
        return planned && hasTarget(*planned) && endsSubstitute() ? planned : nullptr;
    }

    // What the product needs is there again. False: its substitute goes on.
    bool endsSubstitute() {
        bool hasSubstitute = false;
        for (Row &row : m_used) {
            if (!hasTarget(row) || !findMaterial(m_usual.before, row) || findMaterial(m_usual.planned, row))
                continue;
            hasSubstitute = true;
            if (isLessThanNeeded(row)) {
                row.IORecord.Target = 0;
                return true;
            }
        }
        return !hasSubstitute;
    }

    bool isLessThanNeeded(const Row &material) const {
        constexpr double rounding = 1e-6;
        double quantity = 0;
        for (const Row &row : m_used)
            quantity += isSameMaterial(row, material) ? row.IORecord.Qt : 0;
        return quantity < material.IORecord.Target * (1 - rounding);
    }

    Rows m_used;
    const Usual &m_usual;
    Rows m_missing; // what the pieces before had, and somebody has deleted
};

// The next pieces need as much, of the lot that was entered last. Some materials have never a target, since
// people enter them each time.
Rows goingOn(const Rows &used, const Usual &usual) {
    Rows next;
    for (const Row &row : RecordedMaterials(used, usual).withTargets()) {
        Row *same = findMaterial(next, row);
        const Row *planned = findMaterial(usual.planned, row);
        if (hasTarget(row) || (!same && planned && !hasTarget(*planned))) {
            next << row;
        } else if (same) {
            same->IORecord.Id = row.IORecord.Id;
            same->IORecord.Id2 = row.IORecord.Id2;
        }
    }
    for (Row &row : next)
        row.IORecord.isNextLot = findMaterial(used, row)->IORecord.Id != row.IORecord.Id;
    return next;
}

struct UsualLists {
    Usual inputs;
    Usual outputs;
};

std::optional<MaterialLists> materialsOfLastRecord(const Pieces &made, int corrected = 0);

bool haveTargets(const Rows &used) {
    return std::ranges::all_of(used, [&](const Row &lot) {
        return std::ranges::any_of(
            used, [&](const Row &row) { return hasTarget(row) && isSameMaterial(row, lot); });
    });
}

// Nobody asks where all materials have their target. corrected: so many records behind these have not.
std::optional<UsualLists> usualFor(Pieces made, const MaterialLists &used, int corrected = 0) {
    if (haveTargets(used.inputs) && haveTargets(used.outputs))
        return UsualLists();
    const auto ofProduct = MaterialsOfProduct(made.product);
    const auto order = plannedOrderOf(made);
    const auto ofOrder = order ? MaterialsOfRecord(*order) : std::nullopt;
    const tsio any = (used.inputs + used.outputs).first().IORecord;
    made.stamp = any.DateTime();
    made.except = any.Id2;
    constexpr int farEnough = 10;
    const auto before = corrected < farEnough ? materialsOfLastRecord(made, corrected + 1) : MaterialLists();
    if (!ofProduct || !ofOrder || !before)
        return {};
    const MaterialLists &first = !before->isEmpty() ? *before : ofOrder->isEmpty() ? *ofProduct : *ofOrder;
    return UsualLists{{ofOrder->inputs + ofProduct->inputs, first.inputs},
                      {ofOrder->outputs + ofProduct->outputs, first.outputs}};
}

// Of the latest record of the product that tells what it used. Nearly always that is the last one; machines
// that count by themselves tell nothing.
std::optional<MaterialLists> materialsOfLastRecord(const Pieces &made, int corrected) {
    for (const QString &selection : {recordsOf(made, u"Id"_s, 1), tellingRecord(made)}) {
        Materials inputs, outputs;
        if (!tsio::LoadOfFound(selection, inputs, outputs, {.reference = made.reference}))
            return {};
        MaterialLists used{withoutAnswers(inputs), withoutAnswers(outputs)};
        const auto usual = usualFor(made, used, corrected);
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
    const auto isOther = [&](const Row &input) {
        return input.IORecord.Id_Prod.compare(good.Id_Prod, Qt::CaseInsensitive) != 0;
    };
    // Orders that were started together are made as one product: it is of what came out for its own.
    if (!made.orderId.isEmpty() && std::ranges::all_of(materials->inputs, isOther)) {
        const QList<tsio> output = record::load<tsio>(
            {.table = u"TSIO"_s,
             .where = u"IO<>%1 AND Id2=%2 AND Id_Prod IN (SELECT Id_Prod FROM z9sche WHERE OrderId=%3)"_s.arg(
                 QString::number(tsio::Input), sqlText(good.Id), sqlText(made.orderId)),
             .orderBy = u"Id DESC"_s,
             .limit = 1});
        if (!wasAnswered())
            return {};
        if (!output.isEmpty())
            good = {.Id = output.first().Id, .Id_Prod = output.first().Id_Prod};
    }
    const orderOfPieces::Pieces bad{made.machine, false, made.product, made.stamp};
    if (!good.Id_Prod.isEmpty() && std::ranges::all_of(materials->inputs, isOther) &&
        orderOfPieces::isBadOf(good.Id_Prod, bad)) // without a link: the pieces themselves
        materials->inputs =
            withoutAnswers({modPr::materialOf({.IO = Prpr::Input, .Id_Prod2 = good.Id_Prod, .Qt = 1})});
    if (materials->inputs.size() > 1)
        materials->inputs.removeIf(isOther);
    for (Row &input : materials->inputs) {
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
    return MaterialLists{RecordedMaterials(used->inputs, usual->inputs).withTargets(),
                         RecordedMaterials(used->outputs, usual->outputs).withTargets()};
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
            side->removeIf([](const Row &material) { return material.IORecord.pieces == 0; });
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

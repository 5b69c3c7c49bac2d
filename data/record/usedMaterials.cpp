#include "data/record/usedMaterials.h"

#include "core/db/requireAnswer.h"
#include "data/order/Prpr.h"
#include "data/order/modPr.h"
#include "data/order/orderOfPieces.h"
#include "data/order/productTypes.h"
#include "data/realTime.h"
#include "data/record/Tspr.h"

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
    return u"SELECT %1 FROM z9tspr WHERE %2 AND Id_Prod=%3 ORDER BY %4 LIMIT %5"_s.arg(
        columns, madeBefore(made), sqlText(made.product), latestFirst, QString::number(count));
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

bool hasNoTarget(const IORecordWithFieldValues &material) {
    return material.IORecord.Target == 0;
}

auto findProduct(auto &rows, const IORecordWithFieldValues &material) {
    return std::ranges::find_if(rows, [&](const IORecordWithFieldValues &row) {
        return row.IORecord.Id_Prod == material.IORecord.Id_Prod;
    });
}

// What has no target was entered for those pieces. It was more for them alone, unless people enter it each
// time, or had deleted it before, and it is needed. But the next pieces go on with the lot that was entered
// last.
Rows goingOn(const Rows &used, const Rows &needed) {
    Rows next;
    std::ranges::remove_copy_if(used, std::back_inserter(next), hasNoTarget);
    const bool tellsAll = !next.isEmpty() || std::ranges::all_of(needed, [&](const auto &material) {
        return findProduct(used, material) != used.end();
    });
    for (const IORecordWithFieldValues &entered : used) {
        if (!hasNoTarget(entered))
            continue;
        auto same = findProduct(next, entered);
        if (same == next.end() || hasNoTarget(*same)) {
            const auto need = findProduct(needed, entered);
            if (need == needed.end() || !(tellsAll || hasNoTarget(*need)))
                continue;
            same = next.insert(next.end(), *need);
            same->IORecord.Id.clear();
        }
        if (same->IORecord.Id < entered.IORecord.Id) {
            same->IORecord.Id = entered.IORecord.Id;
            same->IORecord.Id2 = entered.IORecord.Id2;
        }
    }
    return next;
}

// False: no answer.
bool leaveOutOthers(const Pieces &made, MaterialLists &used) {
    if (std::ranges::none_of(used.inputs, hasNoTarget) && std::ranges::none_of(used.outputs, hasNoTarget))
        return true;
    const auto needed = MaterialsOfProduct(made.product);
    const auto order = plannedOrderOf(made);
    const auto planned = order ? MaterialsOfRecord(*order) : std::nullopt;
    if (!needed || !planned)
        return false;
    used = {goingOn(used.inputs, planned->inputs + needed->inputs),
            goingOn(used.outputs, planned->outputs + needed->outputs)};
    return true;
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
        if (!leaveOutOthers(made, used))
            return {};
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

/*
 * Sorts products into good ones, scrap and rework, and looks up what a person may see of a
 * product. The numbers 0, 1 and 2 of ProdType are also the places in the lists of IsOfProdType and
 * GetProdTypeText, so the enumeration and both lists have to keep the same order.
 */
#include "data/order/productTypes.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mtp2.h"
#include "data/order/Prod.h"

using namespace Qt::StringLiterals;

int modMain::GetProdType(const QString &product) {
    static const QHash<QString, int> kinds = {
        {u"PRODUCT"_s, GoodProduct}, {u"SCRAP"_s, Scrap}, {u"REWORK"_s, Rework}};
    static VarnecPDB::Kept<QHash<QString, int>> types({u"Prod"_s});
    const auto known = types.now();
    if (product.isEmpty())
        return NoProduct;
    // The three words stand for a kind and not for a stored product, so they are settled before
    // the kept types and the database are asked.
    const auto kind = kinds.constFind(product);
    if (kind != kinds.constEnd())
        return *kind;
    const auto kept = known->constFind(product);
    if (kept != known->constEnd())
        return *kept;
    const int type = Prod::GetType(product);
    // A product without a type isn't kept, so the next call asks for it again.
    if (type != Prod::NoType)
        known->insert(product, type);
    return type;
}

QString modMain::IsOfProdType(const QString &table, int type) {
    // Recorded without a product, but with its kind.
    static const QStringList kinds{u"PRODUCT"_s, u"SCRAP"_s, u"REWORK"_s};
    // For type 1 this takes records whose Id_Prod is SCRAP itself, and those whose product has
    // ProdType 1.
    return u"(Id_Prod=%1 OR (SELECT ProdType FROM z9prod WHERE z9prod.Id=%2.Id_Prod)=%3)"_s.arg(
        sqlText(kinds.value(type)), sqlTable(table), QString::number(type));
}

modMain::VisibleProduct modMain::UserCanSeeProduct(const QString &product, const ProductCheck &check) {
    VisibleProduct found;
    if (product.trimmed().isEmpty())
        return found;
    if (check.useMachineRelation) {
        // The standards of "0" hold where a time usage has none of its own.
        for (const QString &timeUsage : {check.timeUsage, u"0"_s}) {
            // The first time usage that finds the product wins; "0" is asked only if the given one
            // is empty or found nothing.
            if (found.isFound || timeUsage.isEmpty())
                continue;
            found.isFound = Mtp2::UserCanSee(product, timeUsage, check.prodType, found.description,
                                             found.type, found.inPercent);
            // Collected over both tries, so a missing answer to the first isn't forgotten after
            // the second.
            found.isUnknown |= !wasAnswered();
        }
        return found;
    }
    Prod record;
    // A product that isn't there and a question without an answer both end here; only isUnknown
    // tells them apart.
    if (!record.GetRecord(product))
        found.isUnknown = !wasAnswered();
    else if (check.prodType == NoProduct || record.ProdType == check.prodType)
        found = {true, false, record.DescByLang(program().person.Lang), record.ProdType, record.InPct};
    return found;
}

QString modMain::GetProdTypeText(int type) {
    static const QStringList keys = {u"PRODTYPE_PROD"_s, u"PRODTYPE_SCRAP"_s, u"PRODTYPE_REWORK"_s};
    // NoProduct is 255 and lies outside the list, so it gives an empty text.
    return type >= 0 && type < keys.size() ? VarnekLan::TranslateText(keys[type]) : QString();
}

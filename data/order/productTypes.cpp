#include "data/order/productTypes.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "data/order/Prod.h"

using namespace Qt::StringLiterals;

int modMain::GetProdType(const QString &product) {
    static const QHash<QString, int> kinds = {
        {u"PRODUCT"_s, GoodProduct}, {u"SCRAP"_s, Scrap}, {u"REWORK"_s, Rework}};
    static VarnecPDB::Kept<QHash<QString, int>> types({u"Prod"_s});
    QHash<QString, int> &known = types.now();
    if (product.isEmpty())
        return NoProduct;
    const auto kind = kinds.constFind(product);
    if (kind != kinds.constEnd())
        return *kind;
    const auto kept = known.constFind(product);
    if (kept != known.constEnd())
        return *kept;
    const int type = Prod::GetType(product);
    if (type != Prod::NoType)
        known.insert(product, type);
    return type;
}

QString modMain::GetProdTypeText(int type) {
    static const QStringList keys = {u"PRODTYPE_PROD"_s, u"PRODTYPE_SCRAP"_s, u"PRODTYPE_REWORK"_s};
    return type >= 0 && type < keys.size() ? VarnekLan::TranslateText(keys[type]) : QString();
}

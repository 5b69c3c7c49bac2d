/*
 * Answers small questions about machines and products from the nearest source first. A time usage
 * comes from the machine's present state if that already held at the moment, else from the
 * recorded periods. A product's type comes from fixed names, then from a store kept between calls,
 * and last from the database.
 */
#include "core/common/Pieces.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/machine/Macs.h"
#include "data/modMain.h"
#include "data/order/Prod.h"
#include "data/record/Tstu.h"

using namespace Qt::StringLiterals;

QString modMain::IntersectLists(const QString &first, const QString &second) {
    return Pieces::IntersectLists(first, second);
}

QString modMain::GetMachineTimeUsageAt(const QString &machine, const QString &dateTime, int type,
                                       QString *start) {
    Macs now;
    if (now.GetRecordById(machine)) {
        const bool production = type == 0;
        const QString &since = production ? now.Id_TU_ProdSince : now.Id_TUSince;
        if (!since.isEmpty() && dateTime >= since)
            return production ? now.Id_TU_Prod : now.Id_TU;
    }
    Tstu period;
    if (!period.GetStatusByTime(machine, dateTime, type == AnyTimeUsage ? Tstu::AnyType : type))
        return {};
    // The period must have begun less than RealTimeDays before the moment: with 10 days and the
    // 15th at noon, one that began on the 5th at noon or earlier gives an empty answer.
    const QDateTime oldest = VarnekUtiCommon::StampToDate(dateTime).addDays(-program().options.RealTimeDays);
    if (period.StartTime() <= VarnekUtiCommon::DateToStamp(oldest))
        return {};
    if (start)
        *start = period.StartTime();
    return period.Id_TU;
}

int modMain::GetProdType(const QString &product) {
    static const QHash<QString, int> kinds = {
        {u"PRODUCT"_s, GoodProduct}, {u"SCRAP"_s, Scrap}, {u"REWORK"_s, Rework}};
    static VarnecPDB::Kept<QHash<QString, int>> types({u"Prod"_s});
    QHash<QString, int> &known = types.now();
    if (product.isEmpty())
        return NoProduct;
    // These three ids stand for a whole kind and need no query.
    const auto kind = kinds.constFind(product);
    if (kind != kinds.constEnd())
        return *kind;
    const auto kept = known.constFind(product);
    if (kept != known.constEnd())
        return *kept;
    const int type = Prod::GetType(product);
    // An unknown type is not kept, so the next call asks again and finds a product made meanwhile.
    if (type != Prod::NoType)
        known.insert(product, type);
    return type;
}

QString modMain::GetProdTypeText(int type) {
    static const QStringList keys = {u"PRODTYPE_PROD"_s, u"PRODTYPE_SCRAP"_s, u"PRODTYPE_REWORK"_s};
    // The keys stand in the order of ProdType; NoProduct, being 255, gives an empty text.
    return type >= 0 && type < keys.size() ? VarnekLan::TranslateText(keys[type]) : QString();
}

#include "data/order/Prpr.h"

using namespace Qt::StringLiterals;

QStringList Prpr::ProdBadRel(const QString &product, int type, QList<quint8> *flags) {
    QStringList bad;
    for (EdbRows rows(
             {.table = u"PrPr"_s,
        .fields = u"z9prpr.Id_Prod1,z9prpr.Confirm"_s,
        .where = u"z9prpr.Id_Prod2="_s + sqlText(product) + u" AND z9prpr.IO="_s + QString::number(Input),
        .join1 = u"Prod"_s,
        .whereJoin1 = u"z9prpr.Id_Prod1=z9prod.Id AND z9prod.ProdType="_s + QString::number(type)});
         rows; rows.next()) {
        bad << rows.text("Id_Prod1");
        if (flags)
            *flags << quint8(rows.integer("Confirm"));
    }
    return bad;
}

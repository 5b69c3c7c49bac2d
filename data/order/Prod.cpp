#include "data/order/Prod.h"

using namespace Qt::StringLiterals;

bool Prod::GetRecord(const QString &id) {
    return record::loadById(id, *this);
}

int Prod::GetType(const QString &id) {
    const EdbRows rows(
        {.table = u"Prod"_s, .fields = u"ProdType"_s, .where = u"Id="_s + sqlText(id), .limit = 1});
    return rows ? rows.integer("ProdType") : NoType;
}

double Prod::GetWeightAndEquiv(const QString &id, double &equiv) {
    const EdbRows rows(
        {.table = u"Prod"_s, .fields = u"Equiv,Weight"_s, .where = u"Id="_s + sqlText(id), .limit = 1});
    if (!rows)
        return 0;
    equiv = rows.real("Equiv");
    return rows.real("Weight");
}

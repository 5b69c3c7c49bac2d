// Kinds of products.
#pragma once
#include <QString>

namespace modMain {

enum ProdType { GoodProduct, Scrap, Rework, NoProduct = 255 };
int GetProdType(const QString &product);
QString GetProdTypeText(int type);
// A condition on records with the column Id_Prod.
QString IsOfProdType(const QString &table, int type);

struct ProductCheck {
    bool useMachineRelation = false; // only what a machine of the person can make
    QString timeUsage = {};          // in which; empty: any kind of production
    int prodType = NoProduct;        // only of this type
};
struct VisibleProduct {
    bool isFound = false;
    bool isUnknown = false; // there was no answer
    QString description;    // in the person's language
    quint8 type = 0;
    quint8 inPercent = 0;
};
VisibleProduct UserCanSeeProduct(const QString &product, const ProductCheck &check);

} // namespace modMain

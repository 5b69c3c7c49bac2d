// Kinds of products.
#pragma once
#include <QString>

namespace modMain {

enum ProdType { GoodProduct, Scrap, Rework, NoProduct = 255 };
int GetProdType(const QString &product);
QString GetProdTypeText(int type);

} // namespace modMain

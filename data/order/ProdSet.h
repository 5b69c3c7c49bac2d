// Lists of products for the configuration and the program's own questions.
#pragma once
#include "data/order/Prod.h"

class ProdSet {
public:
    // Rows of all columns, times in days.
    static QStringList Load(const Prod::Filter &filter);
    // Some of those that Load finds, by id.
    struct Page {
        QList<Prod> products;
        int total = 0; // of all pages
    };
    static Page LoadPage(const Prod::Filter &filter, int first, int count);
    // Of a type or of all, and only the one with that id if it is given.
    static QList<Prod> LoadByType(int type, const QString &product = {});
};

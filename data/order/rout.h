// Routes (table Rout): the ways to make a product. Their steps are Rous records.
#pragma once
#include "core/db/Record.h"

struct rout {
    QString Id;
    QString Desc;
    QString Id_Prod; // empty: for any product

    static constexpr const char *table = "Rout";
    static constexpr auto columns() {
        return record::columns<rout>({{"Id", &rout::Id}, {"Desc", &rout::Desc}, {"Id_Prod", &rout::Id_Prod}});
    }

    static QList<rout> LoadRoutes(); // by description
    struct Row {
        QString Id; // empty: a new one gets its id
        QString Desc;
        QString Id_Prod;
        bool hasChanged = false;
    };
    // Deletes routes with their steps, then stores those that are new or have changed: all or nothing.
    static bool Update(const QStringList &deleted, QList<Row> &rows, QString *error = nullptr);
};

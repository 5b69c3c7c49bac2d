// What products are made of and with (table PrPr). Scrap and rework have their good product as input.
#pragma once
#include "core/db/Record.h"

#include <optional>

namespace modIO {
struct Material;
}

struct Prpr {
    QString Id_Prod1;   // product the relation belongs to
    quint8 IO = 0;      // Id_Prod2 is 1 its input,2 its output
    QString Id_Prod2;   // related product
    double Qt = 0;      // quantity of the related product
    quint8 Confirm = 0; // 1 to be confirmed
    quint8 Produce = 0; // 1 produced with it

    static constexpr const char *table = "PrPr";
    static constexpr auto columns() {
        return record::columns<Prpr>({{"Id_Prod1", &Prpr::Id_Prod1},
                                      {"IO", &Prpr::IO},
                                      {"Id_Prod2", &Prpr::Id_Prod2},
                                      {"Qt", &Prpr::Qt},
                                      {"Confirm", &Prpr::Confirm},
                                      {"Produce", &Prpr::Produce}});
    }
    enum Direction { Input = 1, Output = 2 };

    // --- Scrap and rework
    // Scrap (type 1) or rework (2) of a product; the flags are the relations' Confirm, one each.
    static QStringList ProdBadRel(const QString &product, int type, QList<quint8> *flags = nullptr);
    static QString ProdFather(const QString &product); // the good product; empty without one
    // Is it the product's, of which ProdBadRel has told these? One without any of its own has that of all.
    static bool IsAmong(const QStringList &ofProduct, const QString &bad) {
        return ofProduct.isEmpty() || ofProduct.contains(bad, Qt::CaseInsensitive);
    }

    // --- Relations of a product
    // For one piece. Nothing when there was no answer.
    static std::optional<QList<modIO::Material>> Load(const QString &product, int direction);
    static QString GetIdProd_1(const QString &related);     // the last product that has it; empty without one
    static QString CheckIfId_Prod2(const QString &related); // all that have it, each followed by a comma
    static bool CheckIfRelationExists(const QString &product, const QString &related, int direction);

    // --- Changes
    bool Create(QString *error = nullptr) const; // replaces the same relation
    // Writes what differs, all or nothing: somebody else may have changed others.
    static bool SavePrPr(const QList<Prpr> &former, const QList<Prpr> &now, QString *error = nullptr);
    bool isOfSame(const Prpr &other) const {
        return std::tie(Id_Prod1, IO, Id_Prod2) == std::tie(other.Id_Prod1, other.IO, other.Id_Prod2);
    }
    static bool DeletePrPr(const QString &product, QString *error = nullptr);
    // What the product is made of; or what ties its scrap and rework to it. As a material it stays in the
    // recipes of others.
    enum Place { OfProduct = 1, WithRelated = 2 };
    static bool Delete(const QString &product, int place, QString *error = nullptr);
};

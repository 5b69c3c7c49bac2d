/*
 * Reads and changes the relations between products. A relation belongs to Id_Prod1, so materials
 * are found by that column, while the scrap and rework of a good product are found the other way
 * round, by Id_Prod2. Changes go out as ChangeRecords through VarnekCom::SendChange, and SavePrPr
 * bundles them in a transaction.
 */
#include "data/order/Prpr.h"

#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "data/order/modPr.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// The database doesn't tell letter cases apart.
QList<Prpr> relationsOf(const QString &product) {
    QList<Prpr> relations =
        record::load<Prpr>({.table = u"PrPr"_s, .where = u"Id_Prod1="_s + sqlText(product)});
    // Asked for "ab", the database may also return the relations of "AB", which are dropped here.
    relations.removeIf([&](const Prpr &relation) { return relation.Id_Prod1 != product; });
    return relations;
}

// The direction isn't looked at: a product that has the related one both as input and as output is
// listed twice.
QStringList productsWith(const QString &related) {
    QStringList products;
    for (const Prpr &relation :
         record::load<Prpr>({.table = u"PrPr"_s, .where = u"Id_Prod2="_s + sqlText(related)})) {
        if (relation.Id_Prod2 == related)
            products << relation.Id_Prod1;
    }
    return products;
}

} // namespace

// --- Scrap and rework

QStringList Prpr::ProdBadRel(const QString &product, int type, QList<quint8> *flags) {
    // The join leaves only owners of the wanted ProdType, so ordinary products that use this one
    // as material don't appear.
    QStringList bad;
    for (EdbRows rows(
             {.table = u"PrPr"_s,
        .fields = u"z9prpr.Id_Prod1,z9prpr.Confirm"_s,
        .where = u"z9prpr.Id_Prod2="_s + sqlText(product) + u" AND z9prpr.IO="_s + QString::number(Input),
        .join1 = u"Prod"_s,
        .whereJoin1 = u"z9prpr.Id_Prod1=z9prod.Id AND z9prod.ProdType="_s + QString::number(type)});
         rows; rows.next()) {
        bad << rows.text("Id_Prod1");
        // Added in step with bad, so flag i belongs to product i as long as the caller's list
        // starts empty.
        if (flags)
            *flags << quint8(rows.integer("Confirm"));
    }
    return bad;
}

QString Prpr::ProdFather(const QString &product) {
    // Takes the first input it meets. That is the good product only if the one asked about is
    // scrap or rework; for another it would be a material.
    for (const Prpr &relation : relationsOf(product)) {
        if (relation.IO == Input)
            return relation.Id_Prod2;
    }
    return {};
}

// --- Relations of a product

std::optional<QList<modIO::Material>> Prpr::Load(const QString &product, int direction) {
    const QList<Prpr> relations = relationsOf(product);
    // Keeps a failed read apart from a product without relations, which gives an empty list.
    if (!wasAnswered())
        return {};
    QList<modIO::Material> materials;
    for (const Prpr &relation : relations) {
        if (relation.IO == direction)
            materials << modPr::materialOf(relation);
    }
    return materials;
}

QString Prpr::GetIdProd_1(const QString &related) {
    const QStringList products = productsWith(related);
    // Last in the order in which the rows were read, as no sorting is asked for.
    return products.isEmpty() ? QString() : products.last();
}

QString Prpr::CheckIfId_Prod2(const QString &related) {
    QString list;
    for (const QString &product : productsWith(related))
        list += product + u',';
    return list;
}

bool Prpr::CheckIfRelationExists(const QString &product, const QString &related, int direction) {
    // One row is enough for the answer. The comparison is left to the database, so unlike in the
    // lists above letter case makes no difference here.
    const EdbRows rows({.table = u"PrPr"_s,
                        .fields = u"Id_Prod1"_s,
                        .where = u"Id_Prod1=%1 AND Id_Prod2=%2 AND IO=%3"_s.arg(
                            sqlText(product), sqlText(related), QString::number(direction)),
                        .limit = 1});
    return bool(rows);
}

// --- Changes

bool Prpr::Create(QString *error) const {
    return VarnekCom::SendChange(u"New PrPr "_s + Id_Prod1 + u'-' + Id_Prod2, record::replacement(*this),
                                 error);
}

// The caller passes the relations as it once read them and as they shall be. With A and B before,
// and B with another quantity and C now, A is removed, B replaced and C created; whatever is in
// neither list stays untouched.
bool Prpr::SavePrPr(const QList<Prpr> &former, const QList<Prpr> &now, QString *error) {
    const auto findIn = [](const QList<Prpr> &relations, const Prpr &searched) {
        return std::find_if(relations.begin(), relations.end(),
                            [&](const Prpr &other) { return other.isOfSame(searched); });
    };
    const auto remove = [&](const Prpr &relation) {
        // A relation that is still wanted counts as done and sends nothing.
        return findIn(now, relation) != now.end() ||
               VarnekCom::SendChange(u"Del PrPr"_s,
                                     ChangeRecord::remove(u"PrPr"_s)
                                         .where(u"Id_Prod1"_s, relation.Id_Prod1)
                                         .where(u"IO"_s, relation.IO)
                                         .where(u"Id_Prod2"_s, relation.Id_Prod2),
                                     error);
    };
    const auto write = [&](const Prpr &relation) {
        const auto before = findIn(former, relation);
        const auto values = [](const Prpr &one) { return std::tie(one.Qt, one.Confirm, one.Produce); };
        // Owner, direction and related product identify a relation; only a difference in these
        // three values makes it worth writing again.
        return (before != former.end() && values(*before) == values(relation)) || relation.Create(error);
    };
    return runInTransaction(
        [&] {
            // Removals go first. all_of stops at the first refusal, and the false result goes to
            // runInTransaction.
            return std::all_of(former.begin(), former.end(), remove) &&
                   std::all_of(now.begin(), now.end(), write);
        },
        error);
}

bool Prpr::DeletePrPr(const QString &product, QString *error) {
    return Delete(product, OfProduct, error);
}

bool Prpr::Delete(const QString &product, int place, QString *error) {
    const auto remove = [](const QString &owner) {
        return ChangeRecord::remove(u"PrPr"_s).where(u"Id_Prod1"_s, owner);
    };
    if (place == OfProduct)
        return VarnekCom::SendChange(u"Del PrPr"_s, remove(product), error);
    // Types 1 and 2, scrap and rework, each of which holds its own relation to the product.
    const QStringList bad = ProdBadRel(product, 1) + ProdBadRel(product, 2);
    // A place other than the two gives false. Without any scrap or rework there is nothing to send
    // and the result is true. Only the input relation to this product goes, so other materials of
    // the scrap remain.
    return place == WithRelated && std::all_of(bad.begin(), bad.end(), [&](const QString &related) {
               return VarnekCom::SendChange(
                   u"Del PrPr"_s, remove(related).where(u"Id_Prod2"_s, product).where(u"IO"_s, int(Input)),
                   error);
           });
}

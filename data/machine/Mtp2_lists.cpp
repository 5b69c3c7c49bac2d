// Lists of standards and of the products that machines can make.
#include "core/common/Descriptions.h"
#include "core/common/Pieces.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mtp1.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/machine/machineProducts.h"

using namespace Qt::StringLiterals;

namespace {

const QString productOfKey = u"SUBSTRING_INDEX(SUBSTRING_INDEX(s.Id,'-',3),'-',-1)"_s;

QString ofType(int type) {
    return type == Mtp2::AllTypes ? QString() : u" AND p.ProdType="_s + QString::number(type);
}

// The standards with their products, in key order. Behind the columns of Mtp2 stand Description, ProdType and
// InPct.
std::shared_ptr<const odbc::ResultSet> standardsWithProducts(const QString &condition,
                                                             const QString &language, int type) {
    return edb().query(u"SELECT s.*,p."_s + descColumn(language) +
                       u" AS Description,p.ProdType,p.InPct FROM z9mtp2 s JOIN z9prod p ON p.Id="_s +
                       productOfKey + u" WHERE ("_s + condition + u')' + ofType(type) + u" ORDER BY s.Id"_s);
}

constexpr int descriptionColumn = int(record::columnCount<Mtp2>);
constexpr int typeColumn = descriptionColumn + 1;
constexpr int inPctColumn = descriptionColumn + 2;

// The last version that began until the date, for each product; tells when the next one begins.
QList<MachineProduct> productsInForce(const odbc::ResultSet &rows, const QString &prefix, const QString &date,
                                      QString &until) {
    QList<MachineProduct> products;
    QString keyOfLast;
    for (int row = 0; row < rows.rowCount(); ++row) {
        Mtp2 standard;
        if (!record::readJoined(rows, row, 0, standard) || !standard.Id.startsWith(prefix))
            continue;
        const QString start = standard.Start();
        if (start > date) {
            if (until.isEmpty() || start < until)
                until = start;
            continue;
        }
        const QString key = standard.Standard();
        if (key == keyOfLast)
            products.removeLast();
        keyOfLast = key;
        products.append({standard.Product(), rows.text(row, descriptionColumn),
                         quint8(rows.utf8(row, typeColumn).toInt()), standard.DisallowConf,
                         quint8(rows.utf8(row, inPctColumn).toInt())});
    }
    return products;
}

} // namespace

QStringList Mtp2::Load(const QString &machine, const QString &timeUsage, const QString &language,
                       const ListFilter &filter) {
    QString prefix = machine + u'-' + timeUsage + u'-';
    if (!filter.product.isEmpty())
        prefix += filter.product + u'-';
    const auto found = standardsWithProducts(keyBegins(prefix, u"s.Id"_s), language, filter.type);
    const QStringList words = filter.words.split(u' ', Qt::SkipEmptyParts);
    QMap<QString, QString> rows; // in the order of the product's id and the start
    for (int row = 0; found && row < found->rowCount(); ++row) {
        Mtp2 standard;
        if (!record::readJoined(*found, row, 0, standard) || !standard.Id.startsWith(prefix))
            continue;
        const QString product = standard.Product();
        if (!words.isEmpty() && !Pieces::StrIncludesWords(product, false, words))
            continue;
        // Versions of one product come by their start: without history the last one stays.
        const QString start = standard.Start();
        const QString place = filter.history ? product + u'-' + start : product + u'-';
        QStringList fields = record::texts(standard, record::Numbers::Plain);
        const QString operationTime = fields.takeLast();
        fields[0] = product;
        fields.insert(1, found->text(row, descriptionColumn));
        fields.insert(2, found->text(row, typeColumn));
        fields << VarnekUtiCommon::FieldToText(VarnekUtiCommon::StampToDate(start)) << start << operationTime
               << found->text(row, inPctColumn);
        rows.insert(place, fields.join(u'\t'));
    }
    return rows.values();
}

bool Mtp2::LFP(const QString &machine, const QString &timeUsage, const QString &productPrefix,
               const QString &date, int type, const QString &language, bool refresh,
               MachineProducts &products) {
    const modGUI_Uti::MachineProductsKey key = {machine, timeUsage, productPrefix, type, language};
    const std::optional<int> kept = modGUI_Uti::FindMachineProductsEntry(key, date, products);
    if (kept && !refresh)
        return !products.products.isEmpty();

    const Answers answers;
    QStringList prefixes;
    if (!timeUsage.isEmpty()) {
        prefixes << machine + u'-' + timeUsage + u'-' + productPrefix;
    } else {
        for (const QString &used : Mtp1::OfferedIds(machine, Tius::Production))
            prefixes << machine + u'-' + used + u'-' + productPrefix;
        if (!answers.areAll())
            return false; // not asked: nothing to keep
    }
    products = {.from = date};
    if (!prefixes.isEmpty()) {
        QStringList conditions;
        for (const QString &prefix : std::as_const(prefixes))
            conditions << keyBegins(prefix, u"s.Id"_s);
        const auto rows = standardsWithProducts(conditions.join(u" OR "_s), language, type);
        if (!rows)
            return false;
        for (const QString &prefix : std::as_const(prefixes))
            products.products += productsInForce(*rows, prefix, date, products.until);
    }
    if (kept)
        modGUI_Uti::UpdateMachineProductsEntry(*kept, products);
    else
        modGUI_Uti::AddMachineProductsEntry(key, products);
    return !products.products.isEmpty();
}

QList<MachineProduct> Mtp2::ProductsToChoose(const QString &machine, const QString &timeUsage,
                                             const QString &date, int type, const QString &language,
                                             bool refresh) {
    MachineProducts own, general;
    LFP(machine, timeUsage, {}, date, type, language, refresh, own);
    if (timeUsage != u"0")
        LFP(machine, u"0"_s, {}, date, type, language, refresh, general);
    // Several time usages may have standards for one product.
    QList<MachineProduct> products;
    QSet<QString> known;
    for (const MachineProduct &product : own.products + general.products) {
        if (!known.contains(product.Id))
            products.append(product);
        known.insert(product.Id);
    }
    return products;
}

bool Mtp2::UserCanSee(const QString &product, const QString &timeUsage, int type, QString &description,
                      quint8 &prodType, quint8 &inPct) {
    description.clear();
    prodType = 0;
    inPct = 0;
    const PersonState &person = program().person;
    const QString key = u'-' + timeUsage + u'-' + product;
    // "." follows "-" in the order of keys.
    const auto rows =
        edb().query(u"SELECT p.%1,p.ProdType,p.InPct FROM z9prod p JOIN z9pema r ON r.Id_Pers=%2 "
                    "JOIN z9mach m ON m.Id=r.Id_Mach JOIN z9mtp2 s ON s.Id>=CONCAT(m.Id,%3) AND "
                    "s.Id<CONCAT(m.Id,%4) WHERE p.Id=%5%6 LIMIT 1"_s.arg(
                        descColumn(person.Lang), sqlText(person.Id), sqlText(key + u'-'), sqlText(key + u'.'),
                        sqlText(product), ofType(type)));
    if (!rows || rows->rowCount() == 0)
        return false;
    description = rows->text(0, 0);
    prodType = quint8(rows->utf8(0, 1).toInt());
    inPct = quint8(rows->utf8(0, 2).toInt());
    return true;
}

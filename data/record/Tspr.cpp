/*
 * Reads productions back from the database, singly, by order, by period or by lot, and computes
 * quantities from formulas. Most queries here rest on MachDate, where the machine stands before
 * the stamp, so one text comparison selects both machine and time. GetQuantityLot does the most
 * work: it walks from the newest record to the oldest and splits them into runs of the latest lot.
 * CalcProduction reads no production; it evaluates a formula and applies the product's equivalence
 * factor.
 */
#include "data/record/Tspr.h"

#include "core/common/Evaluator.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "data/fields/fieldCalculations.h"
#include "data/order/productTypes.h"
#include "data/record/stockFields.h"

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

// The quantity and one more column of a record; without one the quantity stays as it is.
QString columnAndQuantity(const QString &id, const QString &column, double &quantity) {
    // The column name goes into the field list unquoted, so callers must pass a fixed name and no
    // entered text.
    const EdbRows rows(
        {.table = u"TSPR"_s, .fields = column + u",QT"_s, .where = u"Id="_s + sqlText(id), .limit = 1});
    // Leaves before the quantity is written, so the caller's value survives a missing record.
    if (!rows)
        return {};
    quantity = rows.real("QT");
    return rows.text(column);
}

} // namespace

bool Tspr::GetRecord(const QString &id) {
    return record::loadById(id, *this);
}

QString Tspr::GetProd(const QString &id, double &quantity) {
    return columnAndQuantity(id, u"Id_Prod"_s, quantity);
}

QString Tspr::GetMachDateAndQt(const QString &id, double &quantity) {
    return columnAndQuantity(id, u"MachDate"_s, quantity);
}

QList<Tspr> Tspr::LoadByOrderId(const QString &machine, const QString &start, const QString &orderId,
                                bool onlyGood) {
    // The LEFT JOIN keeps productions whose product is missing from z9prod, and COALESCE gives
    // them type 0, so onlyGood lets them pass. An inner join would lose them.
    const auto rows =
        edb().query(u"SELECT t.Id,t.MachDate,t.PN,t.Id_Prod FROM z9tspr t LEFT JOIN z9prod p ON "
                    "p.Id=t.Id_Prod WHERE %1 AND t.PN=%2%3 ORDER BY t.MachDate,t.Id"_s.arg(
                        machineRange(machine, start, {}, u"t.MachDate"_s), sqlText(orderId),
                        onlyGood ? u" AND COALESCE(p.ProdType,0)=0"_s : QString()));
    QList<Tspr> records;
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        // The database doesn't tell letter cases apart.
        if (rows->text(row, 2) == orderId)
            records.append({.Id = rows->text(row, 0),
                            .MachDate = rows->text(row, 1),
                            .PN = orderId,
                            .Id_Prod = rows->text(row, 3)});
    }
    return records;
}

QStringList Tspr::LoadByPeriod(const QString &machine, const QString &from, const QString &limit,
                               bool includesStart) {
    const QString until = limit.isEmpty() ? VarnekUtiCommon::GetNowStamp() : limit;
    // Unlike LoadByOrderId this joins strictly: a production whose product isn't in z9prod gives
    // no row.
    const auto found =
        edb().query(u"SELECT t.*,p.ProdType FROM z9tspr t JOIN z9prod p ON p.Id=t.Id_Prod WHERE %1 AND "
                    "t.MachDate%2%3 ORDER BY t.MachDate,t.Id"_s.arg(
                        machineUntil(machine, until, u"t.MachDate"_s), includesStart ? u">="_s : u">"_s,
                        sqlText(machine + from)));
    // The joined ProdType comes right behind the columns of t.*, so its index equals their number.
    // This holds only while the table and Tspr::columns() have the same number of columns.
    constexpr int prodType = int(record::columnCount<Tspr>);
    const auto number = [](double value) { return VarnekUtiCommon::FieldToText(value); };
    QStringList rows;
    for (int row = 0; found && row < found->rowCount(); ++row) {
        Tspr made;
        if (record::readJoined(*found, row, 0, made))
            rows << QStringList{made.Id,         made.Id_Prod,   made.PN,       found->text(row, prodType),
                                number(made.Qt), made.Id_Sync,   made.MachDate, number(made.Qa),
                                number(made.Qb), number(made.Qc)}
                        .join(u'\t');
    }
    return rows;
}

Tspr::LotQuantity Tspr::GetQuantityLot(const QString &limit, const QString &machine,
                                       const QString &variable) {
    // One row a value of each record. What is bad was recorded as good before.
    const auto rows = edb().query(
        u"SELECT z9tspr.Id,Id_Prod,RIGHT(z9tspr.MachDate,14),QT,v.Val FROM z9tspr JOIN z9prfi v ON "
        "v.Id2=z9tspr.Id WHERE %1 AND v.Id_Field IN (%2) AND %3 ORDER BY z9tspr.MachDate DESC,z9tspr.Id "
        "DESC,v.Id"_s.arg(machineUntil(machine, limit, u"z9tspr.MachDate"_s), fieldsCalled(variable),
                          modMain::IsOfProdType(u"TSPR"_s, modMain::GoodProduct)));
    LotQuantity found;
    // True while the walk is outside a run of the wanted lot. A stamp is noted only when this
    // changes. With A at 10:00, A at 9:00, B at 8:00 and A at 7:00, starts become 10:00 and 7:00,
    // and finishes 8:00.
    bool isOutside = true;
    QString moment;
    for (int row = 0; rows && row < rows->rowCount();) {
        const QString id = rows->text(row, 0);
        const QString product = rows->text(row, 1);
        const double quantity = rows->utf8(row, 3).toDouble();
        moment = rows->text(row, 2);
        // The newest record decides which lot is wanted, by its value with the lowest v.Id.
        if (row == 0) {
            found.lot = rows->text(row, 4);
            found.product = product;
        }
        bool hasLot = false;
        // Passes over all rows of this record, which the query's order keeps together. The
        // quantity was taken once before, so a record with several values isn't added several
        // times.
        for (; row < rows->rowCount() && rows->text(row, 0) == id; ++row)
            hasLot |= rows->text(row, 4) == found.lot;
        // With an empty lot every record belongs, whatever its product; otherwise both lot and
        // product must match.
        const bool belongs = found.lot.isEmpty() || (hasLot && product == found.product);
        if (belongs)
            found.quantity += quantity;
        if (belongs == isOutside) {
            (belongs ? found.starts : found.finishes) << moment;
            isOutside = !belongs;
        }
    }
    // A run still open after the last row has a start but no finish. It gets the stamp of the
    // oldest record: in the example above 7:00 becomes the second finish. Without any rows both
    // lists are empty and nothing is added.
    found.beginsWithOwn = found.starts.size() != found.finishes.size();
    if (found.beginsWithOwn)
        found.finishes << moment;
    return found;
}

QList<StockQuantity> Tspr::LoadStockByProd(const QString &product, const QString &from,
                                           const QStringList &ofLots) {
    return movedStock({.table = u"z9tspr"_s}, product, from, ofLots);
}

bool Tspr::CalcProduction(const QString &machine, const QString &product, const QString &standard,
                          const QString &fieldOwner, const Formula &formula, double &quantity) {
    QString error;
    const int result = Evaluator().Evaluate(
        modCommon::FillQuotedNames(formula.text, formula.variables, formula.values), quantity, error);
    const auto isNothing = [](const QString &value) { return Regional::CSafeDbl(value) == 0; };
    // Only when all entered values are zero does a division by zero mean that nothing was made.
    // With any other value it remains an error and the result is false.
    if (result == Evaluator::DivisionByZero && std::ranges::all_of(formula.values, isNothing)) {
        quantity = 0; // no pieces, whatever they are divided by
        return true;
    }
    if (result != Evaluator::NoError)
        return false;
    // A product that nobody gave a factor counts as it is.
    const double factor = modFields::GetEquivalenceFactor(machine, product, standard, fieldOwner, true);
    // Rounds to nine decimals: 0.1 times a factor of 3 gives 0.30000000000000004 in binary
    // arithmetic and becomes 0.3 here.
    constexpr double precision = 1e9; // what was divided by the factor becomes the same again
    if (factor != 0)
        quantity = std::nearbyint(quantity * factor * precision) / precision;
    return true;
}

/*
 * Works out, field by field, which lots to propose when an order starts again or its next pieces
 * are made. OpenLots gathers the lots of the last pieces and of their materials through lotsOf,
 * which marks those that the order's plan covers, and has newLot search the machine's later
 * records for each material. A material that shares its lot with the pieces is answered under the
 * field of the pieces. LotsOfNextContainers stands apart: one query finds the pieces that follow a
 * newly opened container. The code only reads.
 */
#include "data/record/openLots.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/fields/fieldTexts.h"
#include "data/order/orderOfPieces.h"

using namespace Qt::StringLiterals;

namespace {

struct Lot {
    QString owner; // the pieces, or a material of them
    QString field;
    QString variable;
    QString value;
    bool isPlanned = false;
};

// What was planned for orders, and for their materials: fields and values.
std::shared_ptr<const odbc::ResultSet> planned(const QString &orders) {
    return answerTo(
        u"SELECT v.Id_Field,v.Val FROM (SELECT s.Id FROM z9sche s WHERE %1 UNION ALL SELECT t.Id FROM "
        "z9sche s JOIN z9tsio t ON t.Id2=s.Id WHERE %1) o JOIN z9prfi v ON v.Id2=o.Id AND "
        "v.Val<>''"_s.arg(orders));
}

// A lot counts as planned as soon as the order or one of its materials has a value planned for the
// same field, whatever that value is.
QList<Lot> lotsOf(const QStringList &owners, const QString &order) {
    const QStringList plannedFields = planned(u"s.Id="_s + sqlText(order))->texts(0);
    const auto rows = answerTo(u"SELECT v.Id2,v.Id_Field,f.Var,v.Val FROM z9prfi v JOIN z9prof f ON "
                               "f.Id=v.Id_Field AND f.FClass=%1 WHERE v.Val<>'' AND v.Id2 IN (%2)"_s.arg(
                                   QString::number(modFields::Lot), sqlTextList(owners)));
    QList<Lot> lots;
    for (int row = 0; row < rows->rowCount(); ++row)
        lots.append({rows->text(row, 0), rows->text(row, 1), rows->text(row, 2), rows->text(row, 3),
                     plannedFields.contains(rows->text(row, 1))});
    return lots;
}

// Of the material, since then. Empty: there is none.
QString newLot(const tsio &material, const Lot &former, bool isPlanned) {
    // The latest inputs of the same product, with their values of the former lot's field. All
    // texts go in with one call of arg, so a percent sign in one of them isn't taken for a place
    // marker.
    const auto used = [&](const QString &when, int count) {
        return u"(SELECT Id,Id2,MachDate FROM z9tsio WHERE %1 AND IO=1 AND Id_Prod=%2 ORDER BY MachDate "
               "DESC,Id DESC LIMIT %3) t JOIN z9prfi v ON v.Id2=t.Id AND v.Id_Field=%4"_s.arg(
                   when, sqlText(material.Id_Prod), QString::number(count), sqlText(former.field));
    };
    constexpr int farEnough = 100; // orders that were started by mistake have made nothing
    const auto latest =
        answerTo(u"SELECT v.Val FROM %1 JOIN z9tspr r ON r.Id=t.Id2 WHERE r.QT<>0 AND v.Val<>'' ORDER "
                 "BY t.MachDate DESC,t.Id DESC LIMIT 1"_s.arg(
                     used(machineRange(material.Machine(), material.DateTime()), farEnough)));
    const QString lot = latest->texts(0).value(0);
    if (lot.isEmpty() || lot.compare(former.value, Qt::CaseInsensitive) == 0)
        return {};
    // A planned lot gives way to one that the machine took up since, but not if that was planned
    // for an order that worked there meanwhile: then it is theirs.
    if (isPlanned) {
        const QStringList others = orderOfPieces::workedBetween(material.Machine(), material.DateTime(), {});
        if (planned(u"s.Id IN (%1)"_s.arg(sqlTextList(others)))->texts(1).contains(lot, Qt::CaseInsensitive))
            return {};
    }
    // A lot that was in use before isn't a new container. After A, B and A again, an order that
    // stopped at B isn't offered A.
    const auto before = answerTo(u"SELECT 1 FROM %1 WHERE v.Val=%2 LIMIT 1"_s.arg(
        used(machineUntil(material.Machine(), material.DateTime()), farEnough), sqlText(lot)));
    return before->rowCount() == 0 ? lot : QString();
}

} // namespace

QHash<QString, QString> modIO::OpenLots(const QString &order, const QString &pieces,
                                        const QList<IORecordWithFieldValues> &inputs) {
    QStringList owners{pieces};
    for (const IORecordWithFieldValues &input : inputs)
        owners << input.IORecord.Id;
    const QList<Lot> lots = lotsOf(owners, order);
    QHash<QString, QString> open;
    for (const Lot &lot : lots) {
        // Material that has the lot of its pieces follows them.
        const auto ofPieces = std::ranges::find_if(lots, [&](const Lot &one) {
            return one.owner == pieces && one.variable == lot.variable && one.value == lot.value;
        });
        // The plan that counts is that of the field which is asked for, so a material that follows
        // its pieces goes by their plan.
        const Lot &asked = ofPieces == lots.end() ? lot : *ofPieces;
        const auto input = std::ranges::find(
            inputs, lot.owner, [](const IORecordWithFieldValues &row) { return row.IORecord.Id; });
        const QString other =
            input == inputs.end() ? QString() : newLot(input->IORecord, lot, asked.isPlanned);
        // The rows come in no fixed order, so a new lot overwrites what is there while a former
        // one only fills a gap. Pieces and material both have A1 and the machine has since used
        // A2: the field of the pieces gets A2, whichever comes first.
        if (!other.isEmpty())
            open[asked.field] = other;
        else if (!asked.isPlanned && !open.contains(asked.field))
            open[asked.field] = asked.value;
    }
    return open;
}

QHash<QString, QString> modIO::LotsOfNextContainers(const QList<IORecordWithFieldValues> &inputs) {
    QStringList opened;
    for (const IORecordWithFieldValues &input : inputs) {
        if (input.IORecord.isNextLot)
            opened << input.IORecord.Id;
    }
    QHash<QString, QString> lots;
    if (opened.isEmpty())
        return lots;
    // p is a value of the pieces with the same variable as the opened material's lot. The joins to
    // b and w keep it only if a material of that product in the same production has this very
    // value, so pieces with a lot of their own are left alone.
    const auto rows = answerTo(
        u"SELECT p.Id_Field,v.Val FROM z9tsio t JOIN z9prfi v ON v.Id2=t.Id AND v.Val<>'' JOIN z9prof f ON "
        "f.Id=v.Id_Field AND f.FClass=%1 JOIN z9prfi p ON p.Id2=t.Id2 JOIN z9prof d ON d.Id=p.Id_Field AND "
        "d.Var=f.Var JOIN z9tsio b ON b.Id2=t.Id2 AND b.Id_Prod=t.Id_Prod JOIN z9prfi w ON w.Id2=b.Id AND "
        "w.Id_Field=v.Id_Field AND w.Val=p.Val WHERE t.Id IN (%2)"_s.arg(QString::number(modFields::Lot),
                                                                         sqlTextList(opened)));
    for (int row = 0; row < rows->rowCount(); ++row)
        lots[rows->text(row, 0)] = rows->text(row, 1);
    return lots;
}

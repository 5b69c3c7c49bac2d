#include "station/machineFigures.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "data/machine/Tius.h"
#include "station/Settings.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace machineFigures {

// In this order of tables: the server would rather begin with each product's records of all machines.
QList<Record> records(const QString &machine, const QString &from, const QString &to) {
    const auto rows = database::query(
        u"SELECT STRAIGHT_JOIN RIGHT(r.MachDate,14),r.QT,r.Id_Prod,p.ProdType FROM z9tspr r JOIN z9prod p ON "
        "p.Id=r.Id_Prod WHERE "_s +
        machineRange(machine, from, to, u"r.MachDate"_s));
    QList<Record> found;
    for (int row = 0; row < rows->rowCount(); ++row)
        found.append({VarnekUtiCommon::StampToDate(rows->text(row, 0)), rows->text(row, 1).toDouble(),
                      rows->text(row, 2), rows->text(row, 3) == u"0"_s});
    return found;
}

double piecesIn(const Record &record, const QDateTime &begin, const QDateTime &end) {
    const int secondsOfRecord = std::max(1, settings().number(u"MonProd"_s));
    const QDateTime since = std::max(record.when.addSecs(-secondsOfRecord), begin);
    const double part = double(since.secsTo(std::min(record.when, end))) / secondsOfRecord;
    return record.quantity * std::max(0.0, part);
}

Standard::Standard(const Mach &machine)
    : cycleT(machine.State.CycleT > 0 ? machine.State.CycleT : machine.CycleT),
      cycleQ(machine.State.CycleQ > 0 ? machine.State.CycleQ : machine.CycleQ) {}

Figures of(const Mach &machine, const QList<Tstu> &periods, const QHash<QString, int> &types,
           const QList<Record> &records, const QDateTime &begin, const QDateTime &end) {
    double seconds[5] = {};
    Figures figures;
    for (const Tstu &period : periods) {
        const QDateTime until = period.EndTime.isEmpty() ? end : VarnekUtiCommon::StampToDate(period.EndTime);
        const qint64 part =
            std::max(VarnekUtiCommon::StampToDate(period.StartTime()), begin).secsTo(std::min(until, end));
        const int type = types.value(period.Id_TU, Tius::Failure);
        if (part <= 0 || type > Tius::Unscheduled)
            continue;
        seconds[type] += double(part);
        figures.failures += type == Tius::Failure;
    }
    for (const Record &record : records) {
        const double pieces = piecesIn(record, begin, end);
        figures.pieces += pieces;
        figures.goodPieces += record.isGood ? pieces : 0;
    }
    const double production = seconds[Tius::Production];
    const Standard standard(machine);
    figures.base = production + seconds[Tius::Waiting] + seconds[Tius::LineStop] + seconds[Tius::Failure];
    figures.availability = modCommon::SafeDivide(production, figures.base);
    figures.operativeAvailability = modCommon::SafeDivide(production, figures.base - seconds[Tius::LineStop]);
    figures.performance = modCommon::SafeDivide(
        modCommon::SafeDivide(figures.pieces * standard.cycleT, standard.cycleQ), production);
    figures.quality = modCommon::SafeDivide(figures.goodPieces, figures.pieces);
    figures.failureSeconds = seconds[Tius::Failure];
    return figures;
}

} // namespace machineFigures

#include "station/machineFigures.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/localstore/VarnecPDB.h"
#include "data/machine/Mtp2.h"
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
    std::stable_sort(found.begin(), found.end(),
                     [](const Record &one, const Record &other) { return one.when < other.when; });
    return found;
}

// Of the version that was in force then, else the machine's own.
static double secondsPerPiece(const Mach &machine, const Record &record) {
    static VarnecPDB::Kept<QHash<QString, double>> known({u"MTP2"_s});
    const QString id = Mtp2::GetId(machine.Id, machine.State.Id_TU_Prod, record.product,
                                   VarnekUtiCommon::DateToStamp(record.when));
    QHash<QString, double> &seconds = known.now();
    if (const auto kept = seconds.constFind(id); kept != seconds.constEnd())
        return *kept;
    Mtp2 standard;
    if (id.isEmpty() || !standard.GetRecordById(id))
        return modCommon::SafeDivide(machine.CycleT, machine.CycleQ);
    return *seconds.insert(id, modCommon::SafeDivide(standard.CycleT, standard.CycleQ));
}

QList<Record> records(const Mach &machine, const QString &from, const QString &to) {
    QList<Record> found = records(machine.Id, from, to);
    for (Record &record : found) {
        if (record.isGood)
            record.secondsPerPiece = secondsPerPiece(machine, record);
    }
    return found;
}

// A record stands for the time since the one before: what of it was made in that time.
static double piecesMadeIn(const Record &record, const QDateTime &begin, const QDateTime &end) {
    const int secondsOfRecord = std::max(1, settings().number(u"MonProd"_s));
    const QDateTime since = std::max(record.when.addSecs(-secondsOfRecord), begin);
    const double part = double(since.secsTo(std::min(record.when, end))) / secondsOfRecord;
    return record.quantity * std::max(0.0, part);
}

double possibleIn(const Mach &machine, const QList<Record> &records, const QDateTime &begin,
                  const QDateTime &end) {
    const Standard present(machine);
    double seconds = modCommon::SafeDivide(present.cycleT, present.cycleQ);
    double pieces = 0;
    QDateTime since = begin;
    const auto next =
        std::upper_bound(records.begin(), records.end(), begin,
                         [](const QDateTime &moment, const Record &one) { return moment < one.when; });
    for (auto record = next; record != records.end() && since < end; ++record) {
        if (!record->isGood)
            continue;
        const QDateTime until = std::min(record->when, end);
        pieces += modCommon::SafeDivide(double(since.secsTo(until)), record->secondsPerPiece);
        since = until;
    }
    return since < end ? pieces + modCommon::SafeDivide(double(since.secsTo(end)), seconds) : pieces;
}

Standard::Standard(const Mach &machine)
    : cycleT(machine.State.CycleT > 0 ? machine.State.CycleT : machine.CycleT),
      cycleQ(machine.State.CycleQ > 0 ? machine.State.CycleQ : machine.CycleQ) {}

Figures of(const Mach &machine, const QList<Tstu> &periods, const QHash<QString, int> &types,
           const QList<Record> &records, const QDateTime &begin, const QDateTime &end) {
    double seconds[5] = {};
    Figures figures;
    const Tstu *failure = nullptr; // the last one; an order may have parted it
    for (const Tstu &period : periods) {
        const QDateTime until = period.EndTime.isEmpty() ? end : VarnekUtiCommon::StampToDate(period.EndTime);
        const qint64 part =
            std::max(VarnekUtiCommon::StampToDate(period.StartTime()), begin).secsTo(std::min(until, end));
        const int type = types.value(period.Id_TU, Tius::Failure);
        if (part <= 0 || type > Tius::Unscheduled)
            continue;
        seconds[type] += double(part);
        if (type < Tius::Unscheduled) {
            const QDateTime since = std::max(VarnekUtiCommon::StampToDate(period.StartTime()), begin);
            figures.possiblePieces += possibleIn(machine, records, since, since.addSecs(part));
        }
        if (type != Tius::Failure)
            continue;
        figures.failures +=
            !failure || failure->Id_TU != period.Id_TU || failure->EndTime != period.StartTime();
        failure = &period;
    }
    // The first record of a shift may stand for time before it.
    double made = 0, secondsNeeded = 0;
    for (const Record &record : records) {
        if (record.isGood) {
            const double pieces = piecesMadeIn(record, begin, end);
            made += pieces;
            secondsNeeded += pieces * record.secondsPerPiece;
        }
        if (record.when < begin || record.when >= end)
            continue;
        figures.pieces += record.isGood ? record.quantity : 0;
        figures.goodPieces += record.isGood ? record.quantity : -record.quantity;
    }
    const double production = seconds[Tius::Production];
    figures.base = production + seconds[Tius::Waiting] + seconds[Tius::LineStop] + seconds[Tius::Failure];
    figures.availability = modCommon::SafeDivide(production, figures.base);
    figures.operativeAvailability = modCommon::SafeDivide(production, figures.base - seconds[Tius::LineStop]);
    figures.performance = modCommon::SafeDivide(secondsNeeded, production);
    figures.speed = modCommon::SafeDivide(made * 3600, production);
    figures.quality = std::max(0.0, modCommon::SafeDivide(figures.goodPieces, figures.pieces));
    figures.failureSeconds = seconds[Tius::Failure];
    return figures;
}

} // namespace machineFigures

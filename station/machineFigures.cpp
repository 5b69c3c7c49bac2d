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

QString startOfLiveRecords() {
    const int days = settings().number(u"RealTimeDays"_s);
    return VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp().left(8) + u"000000"_s,
                                       -86'400LL * days);
}

QList<Tstu> periods(const QString &machine, const QString &from, const QString &to) {
    QList<Tstu> found;
    if (from < startOfLiveRecords())
        found = Tstu::LoadPeriod(machine, from, to, u"TSTU_h"_s);
    return found + Tstu::LoadPeriod(machine, from, to);
}

// In this order of tables: the server would rather begin with each product's records of all machines.
static void addRecords(const QString &table, const QString &range, QList<Record> &found,
                       QStringList *orders) {
    const auto rows =
        database::query(u"SELECT STRAIGHT_JOIN RIGHT(r.MachDate,14),r.QT,r.Id_Prod,p.ProdType,r.PN FROM %1 r "
                        u"JOIN z9prod p ON "
                        "p.Id=r.Id_Prod WHERE %2"_s.arg(table, range));
    for (int row = 0; row < rows->rowCount(); ++row) {
        found.append({VarnekUtiCommon::StampToDate(rows->text(row, 0)), rows->text(row, 1).toDouble(),
                      rows->text(row, 2), rows->text(row, 3) == u"0"_s});
        if (orders)
            *orders << rows->text(row, 4);
    }
}

static QList<Record> readRecords(const QString &machine, const QString &from, const QString &to,
                                 QStringList *orders) {
    const QString range = machineRange(machine, from, to, u"r.MachDate"_s) + u" ORDER BY r.MachDate,r.Id"_s;
    QList<Record> found;
    if (from < startOfLiveRecords())
        addRecords(u"z9tspr_h"_s, range, found, orders);
    addRecords(u"z9tspr"_s, range, found, orders);
    return found;
}

QList<Record> records(const QString &machine, const QString &from, const QString &to) {
    return readRecords(machine, from, to, nullptr);
}

static double cycleOf(const Mach &machine) {
    return modCommon::SafeDivide(machine.CycleT, machine.CycleQ);
}

// Of the version that was in force then, else the machine's own.
static double standardAt(const Mach &machine, const Record &record, const QString &state) {
    static VarnecPDB::Kept<QHash<QString, double>> known({u"MTP2"_s});
    const QString id =
        Mtp2::GetId(machine.Id, state, record.product, VarnekUtiCommon::DateToStamp(record.when));
    const auto seconds = known.now();
    double found = 0;
    if (const auto kept = seconds->constFind(id); kept != seconds->constEnd()) {
        found = *kept;
    } else if (Mtp2 standard; !id.isEmpty() && standard.GetRecordById(id)) {
        found = modCommon::SafeDivide(standard.CycleT, standard.CycleQ);
        seconds->insert(id, found);
    }
    return found > 0 ? found : cycleOf(machine);
}

// Seconds a piece of the machine's orders that have a cycle of their own.
static QHash<QString, double> cyclesOf(const QString &machine, QStringList orders) {
    orders.removeAll(QString());
    orders.removeDuplicates();
    QHash<QString, double> cycles;
    if (orders.isEmpty())
        return cycles;
    const auto rows = database::query(
        u"SELECT OrderId,CycleT/CycleQ FROM z9sche WHERE %1 AND CycleT>0 AND CycleQ>0 AND OrderId IN (%2)"_s
            .arg(machineRange(machine, {}), sqlTextList(orders)));
    for (int row = 0; row < rows->rowCount(); ++row)
        cycles.insert(rows->text(row, 0), rows->text(row, 1).toDouble());
    return cycles;
}

QList<Record> records(const Mach &machine, const QList<Tstu> &periods, const QHash<QString, int> &types,
                      const QString &from, const QString &to) {
    QStringList orders;
    QList<Record> found = readRecords(machine.Id, from, to, &orders);
    const QHash<QString, double> cycles = cyclesOf(machine.Id, orders);
    auto period = periods.begin();
    QString state = machine.State.Id_TU_Prod; // of the latest production
    for (qsizetype i = 0; i < found.size(); ++i) {
        Record &record = found[i];
        const QString when = VarnekUtiCommon::DateToStamp(record.when);
        for (; period != periods.end() && period->StartTime() <= when; ++period) {
            if (types.value(period->Id_TU, Tius::Failure) == Tius::Production)
                state = period->Id_TU;
        }
        if (record.isGood)
            record.secondsPerPiece =
                cycles.contains(orders[i]) ? cycles[orders[i]] : standardAt(machine, record, state);
    }
    return found;
}

double piecesMadeIn(const Record &record, const QDateTime &begin, const QDateTime &end) {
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

Sums sums(const Mach &machine, const QList<Tstu> &periods, const QHash<QString, int> &types,
          const QList<Record> &records, const QDateTime &begin, const QDateTime &end) {
    Sums sums;
    const Tstu *failure = nullptr; // the last one; an order may have parted it
    for (const Tstu &period : periods) {
        const QDateTime until = period.EndTime.isEmpty() ? end : VarnekUtiCommon::StampToDate(period.EndTime);
        const qint64 part =
            std::max(VarnekUtiCommon::StampToDate(period.StartTime()), begin).secsTo(std::min(until, end));
        const int type = types.value(period.Id_TU, Tius::Failure);
        if (part <= 0 || type > Tius::Unscheduled)
            continue;
        sums.seconds[size_t(type)] += double(part);
        if (type < Tius::Unscheduled) {
            const QDateTime since = std::max(VarnekUtiCommon::StampToDate(period.StartTime()), begin);
            sums.possiblePieces += possibleIn(machine, records, since, since.addSecs(part));
        }
        if (type != Tius::Failure)
            continue;
        sums.failures += !failure || failure->Id_TU != period.Id_TU || failure->EndTime != period.StartTime();
        failure = &period;
    }
    // The first record of a shift may stand for time before it.
    for (const Record &record : records) {
        if (record.isGood) {
            const double pieces = piecesMadeIn(record, begin, end);
            sums.made += pieces;
            sums.secondsNeeded += pieces * record.secondsPerPiece;
        }
        if (record.when < begin || record.when >= end)
            continue;
        sums.pieces += record.isGood ? record.quantity : 0;
        sums.goodPieces += record.isGood ? record.quantity : -record.quantity;
    }
    return sums;
}

Sums &Sums::operator+=(const Sums &more) {
    for (size_t type = 0; type < seconds.size(); ++type)
        seconds[type] += more.seconds[type];
    failures += more.failures;
    made += more.made;
    secondsNeeded += more.secondsNeeded;
    pieces += more.pieces;
    goodPieces += more.goodPieces;
    possiblePieces += more.possiblePieces;
    return *this;
}

Figures::Figures(const Sums &sums)
    : failures(sums.failures), failureSeconds(sums.seconds[Tius::Failure]), pieces(sums.pieces),
      goodPieces(sums.goodPieces), possiblePieces(sums.possiblePieces) {
    const double production = sums.seconds[Tius::Production];
    const double lineStop = sums.seconds[Tius::LineStop];
    base = production + sums.seconds[Tius::Waiting] + lineStop + failureSeconds;
    availability = modCommon::SafeDivide(production, base);
    operativeAvailability = modCommon::SafeDivide(production, base - lineStop);
    performance = modCommon::SafeDivide(sums.secondsNeeded, production);
    speed = modCommon::SafeDivide(sums.made * 3600, production);
    quality = std::max(0.0, modCommon::SafeDivide(goodPieces, pieces));
}

Figures together(const QList<Figures> &machines) {
    double production = 0, operativeBase = 0, needed = 0, good = 0; // seconds
    Figures all;
    for (const Figures &one : machines) {
        all.base += one.base;
        production += one.production();
        operativeBase += modCommon::SafeDivide(one.production(), one.operativeAvailability);
        needed += one.production() * one.performance;
        good += one.production() * one.performance * one.quality;
    }
    all.availability = modCommon::SafeDivide(production, all.base);
    all.operativeAvailability = modCommon::SafeDivide(production, operativeBase);
    all.performance = modCommon::SafeDivide(needed, production);
    all.quality = modCommon::SafeDivide(good, needed);
    return all;
}

} // namespace machineFigures

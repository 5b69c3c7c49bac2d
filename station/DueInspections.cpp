#include "station/DueInspections.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/fields/PrFi.h"
#include "data/fields/ProF.h"
#include "data/fields/fieldChecks.h"
#include "data/quality/Ctrl.h"
#include "data/record/Tstu.h"
#include "data/record/modExceptions.h"
#include "platform/clock.h"
#include "station/database.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;
using VarnekUtiCommon::StampAfter;

namespace {

constexpr int minute = 60;
constexpr int toMinute = 12;                             // digits of a stamp
const QString begunInspections = u"BEGUN INSPECTIONS"_s; // in the place of a device; its variables are tasks

QString firstTime(const Caut &task) {
    return task.ScheDate.isEmpty()
               ? QString()
               : task.ScheDate + (task.ScheTime.isEmpty() ? u"0000"_s : task.ScheTime) + u"00"_s;
}

// Some begin a little before their time.
QString latest(const Caut &task, const QString &now) {
    constexpr double percent = 100;
    return StampAfter(now, qint64(std::min(task.BToler / percent, 1.0) * minute * task.EvM));
}

bool isOnWeekDay(const Caut &task, const QString &stamp) {
    constexpr int days = 7; // bit 0 is Sunday
    return task.WDays == 0 || VarnekUtiCommon::IsBitSet(
                                  task.WDays, VarnekUtiCommon::StampToDate(stamp).date().dayOfWeek() % days);
}

// Is there one for this round? Those that were moved to a later time belong to others.
bool isThere(const Mach &machine, const Caut &task, const QString &due) {
    const QString same = u"Id_Task=%1 AND MachDate=%2"_s.arg(sqlText(task.Id), sqlText(machine.Id + due));
    return database::query(u"SELECT 1 FROM z9ctrl WHERE %1 UNION SELECT 1 FROM z9ctrl_h WHERE %1"_s.arg(same))
               ->rowCount() > 0;
}

// Its results begin with what their definitions propose, links among it.
void createValues(const Ctrl &control) {
    const QList<ProF> fields = record::load<ProF>(
        {.table = u"CAuF"_s, .where = u"Id2="_s + sqlText(control.Id_Task), .orderBy = u"`Order`,Id"_s});
    requireAnswer();
    for (const ProF &field : fields) {
        ChangeRecord insertion = ChangeRecord::insert(u"CtFi"_s);
        record::addValues(insertion, PrFi{.Id = modCommon::MakeUniqueName(u"CENTRAL"_s),
                                          .MachDate = control.MachDate,
                                          .Id2 = control.Id,
                                          .Id_Field = field.Id,
                                          .Val = modFields::resultText(field.Values, field.FType),
                                          .Id_Author = control.Id_Author,
                                          .Created = control.Created});
        database::write(insertion);
    }
}

void keepBegun(const Caut &task, const QString &due) {
    database::execute(
        u"INSERT INTO z9conf (Id_Devi,Var,Val) VALUES (?,?,?) ON DUPLICATE KEY UPDATE Val=VALUES(Val)"_s,
        {begunInspections, task.Id, due});
}

void create(const Mach &machine, const Caut &task, const QString &due, const QString &now) {
    const Ctrl control{.Id = modCommon::MakeUniqueName(u"CENTRAL"_s),
                       .MachDate = machine.Id + due,
                       .Id_Task = task.Id,
                       .Id_Author = u"CENTRAL"_s,
                       .Created = now,
                       .PN = machine.State.PN};
    DbTransaction transaction;
    keepBegun(task, due);
    if (!isThere(machine, task, due)) {
        database::write(record::insertion(control));
        createValues(control);
        database::write(ChangeRecord::update(u"Ctrl"_s)
                            .set(u"Status"_s, int(Ctrl::Lapsed))
                            .where(u"Id_Task"_s, task.Id)
                            .where(u"Status"_s, int(Ctrl::Attention)));
    }
    transaction.commit();
}

struct Due {
    Caut task;
    QString round;
};

// Dates are those of the day on which it is due; state and order those of now.
void leaveOutExceptions(QList<Due> &due, const Mach &machine, const QString &now) {
    QStringList ids;
    for (const Due &one : std::as_const(due))
        ids << one.task.Id;
    const auto rules = modExceptions::LoadRules(u"CAuE"_s, u"Id_Task"_s, ids);
    due.removeIf([&](const Due &one) {
        return !rules || !modExceptions::AllowMoment(rules->value(one.task.Id.toUpper()),
                                                     {.machine = machine.Id,
                                                      .date = VarnekUtiCommon::StampToDate(now),
                                                      .timeUsage = machine.State.Id_TU,
                                                      .day = VarnekUtiCommon::StampToDate(one.round).date()});
    });
}

} // namespace

// After the first moment, up to the second one; also of what is in history, since some come round once in a
// thousand hours. In this order of tables: the server would rather begin with each product's records of all
// machines.
double DueInspections::amountOf(Amount what, const Caut &task, const QString &machine, const QString &from,
                                const QString &to) {
    const auto fromBoth = [](const QString &columns, const QString &table, const QString &condition) {
        const QString live = u"(SELECT "_s + columns + u" FROM "_s + table;
        const QString where = u" WHERE "_s + condition + u')';
        return live + where + u" UNION ALL "_s + live + u"_h"_s + where;
    };
    const auto sumOf = [](const QString &sum, const QString &records, const QString &join) {
        return database::query(u"SELECT STRAIGHT_JOIN SUM("_s + sum + u") FROM ("_s + records + u") r "_s +
                               join)
            ->text(0, 0)
            .toDouble();
    };
    if (what == Pieces)
        return sumOf(u"r.QT"_s,
                     fromBoth(u"Id_Prod,QT"_s, u"z9tspr"_s,
                              machineRange(machine, StampAfter(from, 1), StampAfter(to, 1))),
                     u"JOIN z9prod p ON p.Id=r.Id_Prod WHERE p.ProdType=0 AND "_s +
                         Caut::IsForProduct(sqlText(task.Id), u"p.Id"_s));
    const auto periods = [&](const QString &condition) {
        return fromBoth(u"Id_TU,RIGHT(MachDate,14) Since,EndTime"_s, u"z9tstu"_s, condition);
    };
    // Of those that began earlier only the last one can reach into the time.
    return sumOf(
        u"GREATEST(0,TIMESTAMPDIFF(SECOND,GREATEST(r.Since,%1),LEAST(IF(r.EndTime='',%2,r.EndTime),%2)))"_s
            .arg(sqlText(from), sqlText(to)),
        periods(machineRange(machine, from, to)) + u" UNION ALL "_s +
            periods(Tstu::BegunUntil(machine, StampAfter(from, -1)) + u" ORDER BY MachDate DESC LIMIT 1"_s),
        u"JOIN z9tius t ON t.Id=r.Id_TU WHERE t.TUType=0"_s);
}

void DueInspections::changed(const QString &machine, const QString &stamp) {
    if (const auto sums = m_sums.find(machine); sums != m_sums.end())
        std::erase_if(*sums, [&](const auto &sum) { return stamp <= sum.second.until; });
}

bool DueInspections::hasReached(double wanted, Amount what, const Mach &machine, const Caut &task,
                                const QString &since, const QString &now) {
    constexpr int settled = 60 * minute, most = 3 * settled;
    Sum &sum = m_sums[machine.Id][{task.Id, what}];
    if (sum.definition != task.LastUpdate || sum.since != since || sum.until > now)
        sum = {task.LastUpdate, since, since};
    const qint64 open = SecondsBetween(sum.until, now);
    if (what == ProductionSeconds && sum.amount + double(open) < wanted)
        return false; // whatever it did
    if (open > most) {
        const QString until = StampAfter(now, -settled);
        sum.amount += amountOf(what, task, machine.Id, sum.until, until);
        sum.until = until;
    }
    constexpr double dust = 1e-6; // is lost when many small quantities are added
    return sum.amount + amountOf(what, task, machine.Id, sum.until, now) + dust >= wanted;
}

// What a wrong clock has put further ahead than any begins doesn't count.
QString DueInspections::begun(const Caut &task, const QString &now) const {
    const QString last = m_begun.value(task.Id);
    return last > latest(task, now) ? QString() : last;
}

// When it was last done, or due; before the first one, since when it is defined.
QString DueInspections::lastOne(const Mach &machine, const Caut &task, const QString &now) const {
    const QString done = Ctrl::LoadLastDateTime(machine.Id, {}, StampAfter(now, 1), task.Id);
    requireAnswer();
    // One that was moved to a later date may be done before it.
    const QString early =
        database::query(u"SELECT MAX(Ended) FROM z9ctrl WHERE Id_Task=? AND Ended<=? AND "_s +
                            machineRange(machine.Id, StampAfter(now, 1)),
                        {task.Id, now})
            ->text(0, 0);
    const QString last = std::max({done, early, begun(task, now)});
    return last.isEmpty() ? task.LastUpdate : last;
}

// Dates keep their time of day and week whenever the one before was done. Of those that were missed only the
// last one begins. Who plans the first one for now saves it some seconds late.
QString DueInspections::dueByTime(const Mach &machine, const Caut &task, const QString &now) {
    const qint64 interval = qint64(minute * task.EvM);
    const QString planned = firstTime(task);
    const QString first = planned.isEmpty() ? lastOne(machine, task, now) : planned;
    if (interval <= 0 || first.isEmpty() || latest(task, now) < first)
        return {};
    const qint64 rounds = SecondsBetween(first, latest(task, now)) / interval;
    if (planned.isEmpty() && rounds < 1)
        return {};
    const QString due = StampAfter(first, rounds * interval);
    const QString last = begun(task, now);
    const bool isNew = last.isEmpty() ? due.left(toMinute) >= task.LastUpdate.left(toMinute) : due > last;
    const bool isDue = isNew && isOnWeekDay(task, due) &&
                       (task.EvMinProdM <= 0 || hasReached(minute * task.EvMinProdM, ProductionSeconds,
                                                           machine, task, lastOne(machine, task, now), now));
    return isDue ? due : QString();
}

QString DueInspections::dueByAmount(const Mach &machine, const Caut &task, const QString &now) {
    if ((task.EvProdM <= 0 && task.EvQ <= 0) || firstTime(task) > now || !isOnWeekDay(task, now))
        return {};
    const QString since = std::max(lastOne(machine, task, now), firstTime(task));
    const auto reaches = [&](double wanted, Amount what) {
        return wanted > 0 && hasReached(wanted, what, machine, task, since, now);
    };
    const bool isDue =
        !since.isEmpty() && (reaches(minute * task.EvProdM, ProductionSeconds) || reaches(task.EvQ, Pieces));
    return isDue ? now : QString();
}

void DueInspections::readBegun() {
    const auto begun = database::query(u"SELECT Var,Val FROM z9conf WHERE Id_Devi=?"_s, {begunInspections});
    m_begun.clear();
    for (int row = 0; row < begun->rowCount(); ++row)
        m_begun.insert(begun->text(row, 0), begun->text(row, 1));
}

void DueInspections::begin(const QList<Mach> &machines) {
    readBegun();
    const QString now = VarnekUtiCommon::GetNowStamp();
    const QStringList concerned =
        database::query(u"SELECT DISTINCT SUBSTRING_INDEX(Id,'-',1) FROM z9caut WHERE Active=1 AND "
                        "(EvQ>0 OR EvM>0 OR EvProdM>0)"_s)
            ->texts(0);
    // The first count of long intervals takes time, and everybody waits: the next look goes on from there.
    constexpr qint64 longest = 1'000;
    const qint64 start = clockwork::tickCount();
    for (qsizetype seen = 0; seen < machines.size() && clockwork::tickCount() - start < longest; ++seen) {
        const Mach &machine = machines[m_next++ % machines.size()];
        if (VarnekUtiCommon::IsBitSet(machine.ProcessType, Caut::NotOnMachine) ||
            !concerned.contains(machine.Id, Qt::CaseInsensitive))
            continue;
        QList<Due> due;
        for (const Caut &task : Caut::PeriodicTasks(machine.Id, machine.State.Id_Prod)) {
            QString round = dueByTime(machine, task, now);
            if (round.isEmpty())
                round = dueByAmount(machine, task, now);
            if (!round.isEmpty())
                due.append({task, round});
        }
        if (!due.isEmpty())
            leaveOutExceptions(due, machine, now);
        for (const auto &[task, round] : std::as_const(due))
            create(machine, task, task.EvMinProdM > 0 ? std::max(round, now) : round, now);
    }
}

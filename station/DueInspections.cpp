#include "station/DueInspections.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/fields/PrFi.h"
#include "data/fields/ProF.h"
#include "data/quality/Ctrl.h"
#include "data/realTime.h"
#include "data/record/timeUsageAt.h"
#include "station/database.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;
using VarnekUtiCommon::StampAfter;

namespace {

constexpr int minute = 60;
const QString begunInspections = u"BEGUN INSPECTIONS"_s; // in the place of a device; its variables are tasks

QString firstTime(const Caut &task) {
    return task.ScheDate.isEmpty()
               ? QString()
               : task.ScheDate + (task.ScheTime.isEmpty() ? u"0000"_s : task.ScheTime) + u"00"_s;
}

bool isOnWeekDay(const Caut &task, const QString &stamp) {
    constexpr int days = 7; // bit 0 is Sunday
    return task.WDays == 0 || VarnekUtiCommon::IsBitSet(
                                  task.WDays, VarnekUtiCommon::StampToDate(stamp).date().dayOfWeek() % days);
}

bool hasProduced(const QString &machine, const QString &since, const QString &now, double minutes) {
    modMain::TypeSeconds seconds{};
    return SecondsBetween(since, now) >= minute * minutes &&
           modMain::SumTimeUsageSecs(machine, now, {.from = since, .limitMinutes = int(minutes)}, seconds) &&
           seconds[0] >= minute * minutes;
}

bool hasMade(const QString &machine, const QString &since, const QString &now, double pieces) {
    return database::query(u"SELECT COALESCE(SUM(t.QT),0) FROM z9tspr t JOIN z9prod p ON p.Id=t.Id_Prod "
                           "WHERE p.ProdType=0 AND "_s +
                           machineRange(machine, StampAfter(since, 1), StampAfter(now, 1), u"t.MachDate"_s))
               ->text(0, 0)
               .toDouble() >= pieces;
}

bool isThere(const Mach &machine, const Caut &task, const QString &due) {
    const QString since = machineRange(machine.Id, due) + u" AND Id_Task="_s + sqlText(task.Id);
    return database::query(
               u"SELECT 1 FROM z9ctrl WHERE %1 UNION SELECT 1 FROM z9ctrl_h WHERE %1"_s.arg(since))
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
                                          .Val = field.Values,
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
    database::write(record::insertion(control));
    createValues(control);
    database::write(ChangeRecord::update(u"Ctrl"_s)
                        .set(u"Status"_s, int(Ctrl::Lapsed))
                        .where(u"Id_Task"_s, task.Id)
                        .where(u"Status"_s, int(Ctrl::Attention)));
    transaction.commit();
}

} // namespace

// When it was last done, or due; else since when it is defined.
QString DueInspections::lastOne(const Mach &machine, const Caut &task, const QString &now) const {
    const QString last =
        Ctrl::LoadLastDateTime(machine.Id, realTime::before(now), StampAfter(now, 1), task.Id);
    requireAnswer();
    return std::max({last, m_begun.value(task.Id), last.isEmpty() ? task.LastUpdate : QString()});
}

// Dates keep their time of day and week whenever the one before was done. Of those that were missed only the
// last one begins.
QString DueInspections::dueByTime(const Mach &machine, const Caut &task, const QString &now) const {
    const qint64 interval = qint64(minute * task.EvM);
    const QString planned = firstTime(task);
    const QString first = planned.isEmpty() ? lastOne(machine, task, now) : planned;
    if (interval <= 0 || first.isEmpty())
        return {};
    constexpr double percent = 100;
    const QString latest = StampAfter(now, qint64(std::min(task.BToler / percent, 1.0) * double(interval)));
    const qint64 rounds = SecondsBetween(first, latest) / interval;
    if (latest < first || (planned.isEmpty() && rounds < 1))
        return {};
    const QString due = StampAfter(first, rounds * interval);
    if (due < task.LastUpdate || due <= m_begun.value(task.Id) || !isOnWeekDay(task, due))
        return {};
    if (task.EvMinProdM <= 0)
        return due;
    return hasProduced(machine.Id, lastOne(machine, task, now), now, task.EvMinProdM) ? std::max(due, now)
                                                                                      : QString();
}

QString DueInspections::dueByAmount(const Mach &machine, const Caut &task, const QString &now) const {
    if ((task.EvProdM <= 0 && task.EvQ <= 0) || firstTime(task) > now || !isOnWeekDay(task, now))
        return {};
    const QString since = std::max(lastOne(machine, task, now), firstTime(task));
    const bool isDue =
        !since.isEmpty() && ((task.EvProdM > 0 && hasProduced(machine.Id, since, now, task.EvProdM)) ||
                             (task.EvQ > 0 && hasMade(machine.Id, since, now, task.EvQ)));
    return isDue ? now : QString();
}

void DueInspections::readBegun() {
    const auto begun = database::query(u"SELECT Var,Val FROM z9conf WHERE Id_Devi=?"_s, {begunInspections});
    for (int row = 0; row < begun->rowCount(); ++row)
        m_begun.insert(begun->text(row, 0), begun->text(row, 1));
    m_isRead = true;
}

void DueInspections::begin(const QList<Mach> &machines) {
    if (!m_isRead)
        readBegun();
    const QString now = VarnekUtiCommon::GetNowStamp();
    const QStringList concerned =
        database::query(u"SELECT DISTINCT SUBSTRING_INDEX(Id,'-',1) FROM z9caut WHERE Active=1 AND "
                        "(EvQ>0 OR EvM>0 OR EvProdM>0)"_s)
            ->texts(0);
    for (const Mach &machine : machines) {
        if (VarnekUtiCommon::IsBitSet(machine.ProcessType, Caut::NotOnMachine) ||
            !concerned.contains(machine.Id, Qt::CaseInsensitive))
            continue;
        const Macs &state = machine.State;
        for (const Caut &task : Caut::PeriodicTasks({now, machine.Id, state.Id_Prod, state.Id_TU})) {
            QString due = dueByTime(machine, task, now);
            if (due.isEmpty())
                due = dueByAmount(machine, task, now);
            if (due.isEmpty())
                continue;
            if (!isThere(machine, task, due))
                create(machine, task, due, now);
            m_begun[task.Id] = due;
        }
    }
}

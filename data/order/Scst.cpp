/*
 * Answers which status a work order had at a moment, on which machine and with what quantities,
 * and changes those periods. Questions about the latest period build on lastOf, as no row stores
 * its own end. Stamps are texts that sort as times, so they are compared as strings. Changes of
 * several steps, or with a read before the write, run in a transaction. The questions that are not
 * static load into the object itself.
 */
#include "data/order/Scst.h"

#include "core/common/modCommon.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/order/Prod.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// Every row but the last has a successor, so the last one counts.
QString lastOf(const QString &columns, const QString &condition) {
    // Id decides between periods with the same Created, so the same row is found each time. Both
    // texts go into one call of arg, which leaves a percent sign with a digit inside them as it
    // is.
    return u"SELECT %1 FROM z9scst WHERE %2 ORDER BY Created DESC,Id DESC LIMIT 1"_s.arg(columns, condition);
}

bool loadLast(const QString &condition, Scst &target) {
    const QList<Scst> found = record::loadFrom<Scst>(lastOf(u"*"_s, condition));
    // Without a row the target keeps what it had.
    if (found.isEmpty())
        return false;
    target = found.first();
    return true;
}

QString dueText(const QString &dueDate) {
    // Only a text of exactly 14 digits counts as a stamp and is formatted; an empty or other text
    // is shown as it stands.
    static const QRegularExpression stamp(u"^\\d{14}$"_s);
    return stamp.match(dueDate).hasMatch() ? modMain::DateWithMidnight(dueDate) : dueDate;
}

QString rowText(const Scst &period, bool inPercent) {
    const auto quantity = [&](double value) { return modCommon::FormatNumberText(value, inPercent); };
    // The list knows a field by its place, so the order here is fixed. An IFlag of 4 gives "! 4 "
    // and its stamp, 0 an empty first field.
    const QStringList fields{
        period.IFlag == 0 ? QString() : u"! "_s + QString::number(period.IFlag) + u' ' + period.IDateTime,
        period.Id,
        period.Id2,
        period.Id_Mach,
        QString::number(period.Status),
        Scst::StatusText(period.Status),
        quantity(period.Qt),
        quantity(period.Qt_Scrap),
        quantity(period.Qt_Rework),
        period.Id_Author,
        modMain::DateWithMidnight(period.Created),
        period.Id_Mod,
        modMain::DateWithMidnight(period.Modified),
        QString::number(period.NeedGoodQt),
        dueText(period.DueDate),
        u"0"_s};
    return fields.join(u'\t') + u'\t';
}

} // namespace

QString Scst::StatusText(int status) {
    return VarnekLan::TranslateText(u"Sche_Status_"_s + QString::number(status));
}

// --- Questions

bool Scst::getLastByMachineAndStatus(const QString &order, const QString &machine, int status) {
    return loadLast(u"Id2=%1 AND Id_Mach=%2 AND Status=%3"_s.arg(sqlText(order), sqlText(machine),
                                                                 QString::number(status)),
                    *this);
}

bool Scst::OrderWasWorkingAt(const QString &order, const QString &machine, const QString &dateTime) {
    // Machine and status are compared after the load, not in the condition, or an older period
    // could answer. With work from 08:00 and a pause from 09:00, the question for 10:00 loads the
    // pause and gives false.
    return loadLast(u"Id2=%1 AND Created<=%2"_s.arg(sqlText(order), sqlText(dateTime)), *this) &&
           Id_Mach.compare(machine, Qt::CaseInsensitive) == 0 && Status == Working;
}

bool Scst::OrderWasStoppedAfter(const QString &order, const QString &dateTime) {
    const EdbRows next({.table = u"Scst"_s,
                        .fields = u"Status"_s,
                        .where = u"Id2=%1 AND Created>%2"_s.arg(sqlText(order), sqlText(dateTime)),
                        .limit = 1});
    const int status = next ? next.integer("Status") : Draft;
    // Paused, Prefinished and Ended (3 to 5) count as stopped. Draft, taken when there is no row,
    // lies below that range and gives false.
    return status > Working && status < Cancelled;
}

QStringList Scst::MachinesOf(const QString &order, const QString &present) {
    QStringList machines{present};
    const EdbQuery worked{.table = u"Scst"_s,
                          .fields = u"Id_Mach"_s,
                          .where = u"Id2=%1 AND Status=%2"_s.arg(sqlText(order), QString::number(Working))};
    for (const QString &machine : columnTexts(worked, "Id_Mach")) {
        // Ids that differ only in case are one machine, and the spelling found first stays.
        if (!machines.contains(machine, Qt::CaseInsensitive))
            machines << machine;
    }
    return machines;
}

// Only periods of work have the mark: with their status the index answers.
QString Scst::MachNeedGoodQtSche(const QString &machine, QString *created) {
    const auto last = edb().query(lastOf(u"Id2,Created"_s, u"Id_Mach=? AND Status=? AND NeedGoodQt<>0"_s),
                                  {machine, int(Working)});
    // Without a row the caller's created stays untouched.
    if (!last || last->rowCount() == 0)
        return {};
    if (created)
        *created = last->text(0, 1);
    return last->text(0, 0);
}

QStringList Scst::LoadById(const QString &order, const QString &product, QList<Scst> *periods) {
    Prod made;
    // A product that is not found counts as one without percent.
    const bool inPercent = made.GetRecord(product) && made.InPct != 0;
    const QList<Scst> found = record::load<Scst>({.table = u"Scst"_s, .where = u"Id2="_s + sqlText(order)});
    QStringList rows;
    for (const Scst &period : found)
        rows << rowText(period, inPercent);
    // The records have the same order as the rows, so one index serves both.
    if (periods)
        *periods = found;
    return rows;
}

// --- Changes

bool Scst::Insert(QString *error) {
    // An Id that the caller has set is replaced.
    Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    // Only work gets its Target here, with 0 when the order could not be read; in another status
    // the field goes out as the caller left it.
    if (Status == Working) {
        const EdbRows order({.table = u"Sche"_s, .fields = u"Target"_s, .where = u"Id="_s + sqlText(Id2)});
        Target = order ? order.real("Target") : 0;
    }
    return record::sendNew(*this, error);
}

bool Scst::Update(const QString &id, ChangeRecord assignments, QString *error) {
    assignments.setKey(u"Id_Mod"_s, program().person.Id).set(u"Modified"_s, VarnekUtiCommon::GetNowStamp());
    return record::sendUpdate<Scst>(id, assignments, error);
}

bool Scst::UpdateQuantity(const QString &order, const QString &dateTime, double quantity, int kind,
                          const QString &machine, QString *error) {
    static const QStringList columns{u"Qt"_s, u"Qt_Scrap"_s, u"Qt_Rework"_s};
    // The kind picks the column: 0 good, 1 scrap, 2 rework. Another number gives false and no
    // error text. The name comes from this fixed list because it is joined into the SQL, where a ?
    // cannot stand for a column.
    if (kind < 0 || kind >= columns.size())
        return false;
    return runInTransaction(
        [&] {
            // FOR UPDATE holds the row until the transaction ends, so reports made at once add up:
            // 10 with 5 and 3 becomes 18, while two that both read 10 would lose one. The status
            // stands in the condition, so a pause begun before dateTime does not hide the work
            // before it.
            const auto period = edb().query(
                lastOf(u"Id,"_s + columns[kind], u"Id2=? AND Id_Mach=? AND Status=? AND Created<=?"_s) +
                    u" FOR UPDATE"_s,
                {order, machine, Working, dateTime});
            return period && period->rowCount() > 0 &&
                   VarnekCom::SendChange(u"Upd Scst "_s + order,
                                         ChangeRecord::update(u"Scst"_s)
                                             .set(columns[kind], period->text(0, 1).toDouble() + quantity)
                                             .where(u"Id"_s, period->text(0, 0)),
                                         error);
        },
        error);
}

bool Scst::UpdateCreatedAndStatus(const QString &order, const QString &before, const QString &after,
                                  int status) {
    const bool moved = runInTransaction([&] {
        // Both bounds are strict, so the moved period itself and one at exactly the new start
        // stay. A move from 10:00 to 08:00 removes a period of 09:00.
        const ChangeRecord overrun = ChangeRecord::remove(u"Scst"_s)
                                         .where(u"Id2"_s, order)
                                         .where(u"Created"_s, after, u">"_s)
                                         .where(u"Created"_s, before, u"<"_s);
        // An equal or later start removes nothing. The update finds the period by its old start,
        // so before must be the exact stamp.
        return (after >= before || VarnekCom::SendChange(u"Del Scst"_s, overrun)) &&
               VarnekCom::SendChange(u"Upd Scst "_s + order, ChangeRecord::update(u"Scst"_s)
                                                                 .set(u"Status"_s, status)
                                                                 .set(u"Created"_s, after)
                                                                 .where(u"Id2"_s, order)
                                                                 .where(u"Created"_s, before));
    });
    if (!moved)
        record::tellRefused(VarnekLan::TranslateText(u"ScheduleStatuses"_s));
    return moved;
}

bool Scst::AdvanceStarting(const QString &id, const QString &order, const QString &newStart,
                           const QString &oldStart, QString &error) {
    error.clear();
    if (newStart >= oldStart)
        return true;
    return runInTransaction(
        [&] {
            // Below Working are Draft and Scheduled. When a start goes from 10:00 to 08:00, a
            // Scheduled period of 09:00 is removed and a Paused one stays. The start's own row is
            // not moved here.
            const EdbQuery between{.table = u"Scst"_s,
                                   .fields = u"Id"_s,
                                   .where =
                                       u"Id<>%1 AND Id2=%2 AND Status<%3 AND Created>%4 AND Created<%5"_s.arg(
                                           sqlText(id), sqlText(order), QString::number(Working),
                                           sqlText(newStart), sqlText(oldStart))};
            EdbRows periods(between);
            // A failed read has no rows either and would otherwise pass for nothing to remove.
            if (periods.failed()) {
                error = u"No answer from the database"_s;
                return false;
            }
            for (; periods; periods.next()) {
                if (!VarnekCom::SendChange(u"Del Scst"_s,
                                           ChangeRecord::remove(u"Scst"_s)
                                               .where(u"Id2"_s, order)
                                               .where(u"Id"_s, periods.text("Id")),
                                           &error))
                    return false;
            }
            return true;
        },
        &error);
}

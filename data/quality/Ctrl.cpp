/*
 * Creates inspections together with their field values and answers questions about stored ones.
 * Creation is one transaction: the new record, its values, then the lapsing of earlier ones of the
 * same task. Questions about dates and counts go to the current table and to its history, since an
 * inspection may stand in either; the text search leaves that choice to its caller, who names the
 * table of values.
 */
#include "data/quality/Ctrl.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/fields/fieldChecks.h"
#include "data/fields/fieldTexts.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

// Adds the task to whatever conditions the change already has, so callers give only the state that
// is to lapse.
static bool lapse(const QString &task, ChangeRecord change, QString *error) {
    return VarnekCom::SendChange(u"Upd Ctrl "_s + task, change.where(u"Id_Task"_s, task), error);
}

static ChangeRecord lapsed() {
    return ChangeRecord::update(u"Ctrl"_s).set(u"Status"_s, int(Ctrl::Lapsed));
}

bool Ctrl::TaskGen(const NewTask &task, const modFieldsGen::EnteredValues &fields, QString *error) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    // Status keeps its default, Pending, so the lapsing of those with Attention below can't hit
    // the new record.
    const Ctrl record{.Id = task.id,
                      .MachDate = task.machine + task.due,
                      .Id_Task = task.task,
                      .Id_Author = program().person.Id,
                      .Created = now,
                      .PN = task.orderId};
    const modFieldsGen::NewValuesRequest values{{.definitions = u"CAuF"_s,
                                                 .values = u"CtFi"_s,
                                                 .owner = task.task,
                                                 .record = task.id,
                                                 .kind = modFields::AllKinds},
                                                {},
                                                record.MachDate};
    const modFields::KeepFieldSet others;
    return runInTransaction(
        [&] {
            // The steps are chained with &&, so the first that fails keeps the later ones from
            // being sent. The new record is itself pending and not started; only the strict
            // comparison of Created with its own stamp keeps it from lapsing at once.
            return record::sendNew(record, error) && modFieldsGen::InsertFieldValues(values, fields) &&
                   (!task.lapsePending || lapse(task.task,
                                                lapsed()
                                                    .where(u"Status"_s, int(Pending))
                                                    .where(u"Started"_s, QString())
                                                    .where(u"Created"_s, now, u"<"_s),
                                                error)) &&
                   lapse(task.task, lapsed().where(u"Status"_s, int(Attention)), error);
        },
        error);
}

QString Ctrl::LoadMachDate(const QString &id) {
    const QString same = u" WHERE Id="_s + sqlText(id);
    // UNION drops equal rows, so an id that stands in both tables with the same MachDate gives
    // one. A query without a result ends like an unknown id, with an empty text.
    const auto found = edb().query(u"SELECT MachDate FROM z9ctrl"_s + same +
                                   u" UNION SELECT MachDate FROM z9ctrl_h"_s + same);
    return found && found->rowCount() > 0 ? found->text(0, 0) : QString();
}

QString Ctrl::LoadLastDateTime(const QString &machine, const QString &from, const QString &to,
                               const QString &task) {
    const QString latest = u" ORDER BY MachDate DESC,Id DESC LIMIT 1"_s;
    // Each table gives its latest row, and the outer order picks the later of the two. The
    // brackets bind ORDER BY and LIMIT to their own SELECT. Within one machine the order of
    // MachDate is that of the due stamps.
    const auto latestOf = [&](const QString &table) {
        return u"(SELECT * FROM %1 WHERE Id_Task=%2 AND "_s.arg(sqlTable(table), sqlText(task)) +
               machineRange(machine, from, to) + latest + u')';
    };
    const Ctrl last =
        record::loadFrom<Ctrl>(latestOf(u"Ctrl"_s) + u" UNION ALL "_s + latestOf(u"Ctrl_h"_s) + latest)
            .value(0);
    // An end at or after the upper stamp doesn't count yet. Due at 08:00 and ended at 09:30, it
    // gives 09:30 for a range up to 12:00, but 08:00 for one up to 09:00. Without a row, Ended is
    // empty and is returned as it is.
    const bool isDone = !last.Ended.isEmpty() && last.Ended < to;
    return isDone || last.MachDate.isEmpty() ? last.Ended : VarnekUtiCommon::StampOf(last.MachDate);
}

int Ctrl::CountAnswered(const QStringList &tasks) {
    // An empty list would make IN (), which is no valid SQL.
    if (tasks.isEmpty())
        return 0;
    int count = 0;
    for (const QString &table : {u"Ctrl"_s, u"Ctrl_h"_s}) {
        // The numbers are Done, Marked2 and Marked3, the same states as in IsAnswered; both places
        // must change together.
        const auto rows =
            edb().query(u"SELECT COUNT(*) FROM %1 WHERE Id_Task IN (%2) AND Status IN (1,2,3)"_s.arg(
                sqlTable(table), sqlTextList(tasks)));
        // Has to come before the result is used, as it throws when there was no answer.
        requireAnswer();
        count += rows->text(0, 0).toInt();
    }
    return count;
}

QSet<QString> Ctrl::TextIsInFields(const QString &task, const QStringList &ids, const QString &searched,
                                   const QString &label, const QString &values) {
    auto sets = modFields::ReadFieldValuesOf(
        ids, modFields::ownerFieldDefs(u"CAuF"_s, task, {}, modFields::AllKinds), u"CAuF"_s, values);
    // People look for what they see, or for what they have typed: entries take both decimal symbols.
    const auto withPoint = [](QString text) { return text.replace(u',', u'.'); };
    QSet<QString> found;
    // The texts are overwritten in the local copy, and the searched text is converted likewise, so
    // 2,5 finds 2.5 and the other way round.
    for (auto record = sets.begin(); record != sets.end(); ++record) {
        for (Field &field : *record) {
            for (QString &text : field.ValueTexts)
                text = withPoint(modFields::shownText(field, text));
        }
        if (modFields::MatchFieldValues(withPoint(searched), label, *record))
            found << record.key();
    }
    return found;
}

/*
 * Writes the field values of the current set to a table of values, and copies, moves, deletes and
 * compares what belongs to the fields. A save first reads which values and definitions the
 * database has, then goes through the set field by field and sends inserts, updates or deletes.
 * The keys of inserted values are written back into the set, so that the next save updates them.
 * Refusals are gathered on the way and told when the run ends. The current set and the pushed one
 * are shared state: they must be loaded for the right record before a save begins.
 */
#include "data/fields/fieldChanges.h"

#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/fields/PrFi.h"
#include "data/fields/fieldChecks.h"
#include "data/fields/fieldTexts.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace modFields {

// Empty until something is assigned to it, so it is tested before it is called.
MeasureCheck checkMeasure;

namespace {

QString newId() {
    return modCommon::MakeUniqueName(program().device.CurrentDeviceId);
}

QString fieldsText() {
    return VarnekLan::TranslateText(u"cmdFields"_s);
}

// Missing places are filled with empty texts: place 2 in a list of one entry makes it three long.
void setAt(QStringList &list, qsizetype place, const QString &text) {
    if (place >= list.size())
        list.resize(place + 1);
    list[place] = text;
}

// One save of the current set. What is refused is told at its end.
class Save {
public:
    Save(const QString &values, const QString &record) : m_values(values), m_record(record) {}

    QString machine;
    QString copyOwner;
    QString machDate; // of all values; empty: each one keeps its stamp
    bool stopsAtRefusal = false;

    // Nothing is written unless the set was read and the stored keys could be loaded. With
    // ReplaceAllValues the deletions and the new values share one transaction; otherwise the
    // fields are saved one by one.
    bool run() {
        if (isUnread() || !findStoredKeys())
            refuse(m_values);
        else if (fieldsState().ReplaceAllValues)
            allOrNothing([this] { return deleteLoaded() && saveFields(); });
        else
            saveFields();
        // A stopped run keeps the flag, so that the next save replaces everything again.
        if (!m_stopped)
            fieldsState().ReplaceAllValues = false;
        return tellAll();
    }

private:
    // What wasn't read can't be told from what is empty; a standard would get its definitions twice.
    bool isUnread() const {
        const FieldsState &state = fieldsState();
        // The pushed set matters only with a copyOwner, because only then are definitions that it
        // lacks copied.
        const bool hasTarget = !copyOwner.isEmpty() && !state.copies.isEmpty();
        return state.isUnread || (hasTarget && state.copies.last().isUnread);
    }

    static QSet<QString> idsOf(const QString &table, const QString &where) {
        const QStringList ids = columnTexts({.table = table, .fields = u"Id"_s, .where = where});
        return {ids.begin(), ids.end()};
    }

    // Keys of other records, and of values that somebody has deleted, can't be updated. A value whose
    // definition is gone would never be seen again.
    bool findStoredKeys() {
        // PrFi is just the shape of a row here: the table that is read is m_values, which may also
        // be CtFi.
        const QList<PrFi> stored =
            record::load<PrFi>({.table = m_values, .where = u"Id2="_s + sqlText(m_record)});
        // A missing answer gives an empty list as well. Taken for a result, it would make every
        // value count as new and be inserted a second time.
        if (!wasAnswered())
            return stop();
        for (const PrFi &value : stored)
            m_stored.insert(value.Id, {value.Id_Field, value.MachDate});
        QStringList definitions;
        // The pushed definitions are included because definitionFor may return the id of one of
        // them.
        for (const FieldSet &set : {fields(), pushedFieldSet() ? *pushedFieldSet() : FieldSet()}) {
            for (const Field &field : set)
                definitions << field.Id;
        }
        m_definitions = idsOf(m_values == u"CtFi" ? u"CAuF"_s : u"ProF"_s,
                              u"Id IN ("_s + sqlTextList(definitions) + u')');
        return wasAnswered() || stop();
    }

    // The values that a new record takes over stay with the one that they come from.
    bool deleteLoaded() {
        for (Field &field : fields()) {
            for (QString &id : field.ValueIds) {
                if (id.isEmpty() || !m_stored.contains(id))
                    continue;
                if (!send("Del", id, ChangeRecord::remove(m_values).where(u"Id"_s, id), m_values))
                    return stop();
                // Without an id, saveValues inserts the text instead of updating a row that is
                // gone.
                id.clear();
            }
        }
        return true;
    }

    // Values are deleted only together with what takes their place.
    template <typename Steps>
    void allOrNothing(const Steps &steps) {
        // The steps change the set and this object, which a rollback in the database doesn't undo.
        // Both are kept here and put back before each run of the steps, so that a repeated run
        // starts from the same state.
        const FieldsState before = fieldsState();
        const Save begun = *this;
        bool isDone = false;
        const auto stepsAnew = [&] {
            fieldsState() = before;
            *this = begun;
            return isDone = steps();
        };
        if (runInTransaction(stepsAnew))
            return;
        // The set gets its former ids back, while m_refused and m_stopped stay as the last run
        // left them: run still needs them.
        fieldsState() = before;
        if (isDone) { // the server refused the whole
            refuse(fieldsText());
            stop();
        }
    }

    bool saveFields() {
        for (int i = 0; i < fields().size() && !m_stopped; ++i)
            saveField(i);
        return !m_stopped;
    }

    // Takes one of three ways: untouched values of this record have at most their keys moved, some
    // types are deleted and inserted anew, and the rest is updated or inserted value by value. The
    // definition comes first because each way needs it, and finding it may stop the save.
    void saveField(int index) {
        const Field &field = fields()[index];
        const QString definition = definitionFor(field);
        if (m_stopped)
            return;
        // Values taken over from another record are saved even if nobody has changed them, since
        // this record doesn't have them yet.
        const bool isOfRecord = field.ValueRecord.isEmpty() || field.ValueRecord == m_record;
        if (isOfRecord && !field.isChanged() && !fieldsState().ReplaceAllValues)
            return moveValues(field, definition);
        if (!field.ValueTexts.isEmpty() && !m_definitions.contains(definition))
            return refuse(fieldsText());
        // Counters look for the largest number among new values only.
        const bool isRewritten = (field.FType == VarnekUtiCommon::MultipleChoiceValue ||
                                  field.FType == VarnekUtiCommon::AutoNumberValue) &&
                                 !fieldsState().ReplaceAllValues;
        // saveValues deletes nothing: a multiple choice cut from three values to two would keep
        // its third row. Such fields are therefore removed first. With ReplaceAllValues
        // deleteLoaded has already removed the loaded rows.
        if (!isRewritten)
            return saveValues(index, definition);
        allOrNothing([&] {
            const ChangeRecord removal =
                ChangeRecord::remove(m_values).where(u"Id2"_s, m_record).where(u"Id_Field"_s, field.Id);
            if (!send("Del", m_record, removal, m_values))
                return false;
            // The removed ids are still in m_stored. If they stayed in the field, saveValues would
            // try to update rows that no longer exist.
            fields()[index].ValueIds.clear();
            saveValues(index, definition);
            return !m_stopped;
        });
    }

    // Nobody has touched them: another person may have corrected them meanwhile. Only the machine or the
    // definition may be others now.
    void moveValues(const Field &field, const QString &definition) {
        for (qsizetype i = 0; i < field.ValueIds.size(); ++i) {
            const QString &id = field.ValueIds[i];
            const auto stored = m_stored.constFind(id);
            // Nobody has entered anything here, so the value is passed over without a refusal.
            if (stored == m_stored.constEnd() || !m_definitions.contains(definition))
                continue;
            // A value stored for machine A and now saved for B keeps its text and its stamp; only
            // the machine in MachDate changes. When both keys agree, nothing is sent.
            const StoredKeys moved{definition, machDateOf(field, i)};
            if (*stored != moved)
                send("Upd", id,
                     ChangeRecord::update(m_values)
                         .setKey(u"Id_Field"_s, moved.definition)
                         .setKey(u"MachDate"_s, moved.machDate)
                         .where(u"Id"_s, id),
                     fieldsText());
        }
    }

    // The definition that the values refer to from now on.
    QString definitionFor(const Field &field) {
        // Only a standard's field saved to PrFi is redirected, and only with a pushed set. A match
        // needs the same Var and FClass. Without one the definition is copied to copyOwner, and
        // without an owner the field keeps its own.
        const FieldSet *loaded = pushedFieldSet();
        if (m_values != u"PrFi" || !field.belongsToStandard() || !loaded)
            return field.Id;
        for (const Field &other : *loaded) {
            if (other.belongsToStandard() && other.Var == field.Var && other.FClass == field.FClass)
                return other.Id;
        }
        if (copyOwner.isEmpty())
            return field.Id;
        // The copies are numbered 0, 1, 2 in the order in which they are made.
        const QString copy = CopyFieldDef(field, copyOwner, m_copies++);
        if (copy.isEmpty()) {
            refuse(fieldsText());
            stop();
        }
        // Otherwise saveField would refuse the values, as the copy wasn't there when the
        // definitions were read.
        m_definitions.insert(copy);
        return copy;
    }

    void saveValues(int index, const QString &definition) {
        // The operator &= doesn't short-circuit: after a refused update the next values are still
        // sent, unless the save was stopped.
        bool areSaved = true;
        for (qsizetype i = 0; i < fields()[index].ValueTexts.size() && !m_stopped; ++i) {
            const QString id = fields()[index].ValueIds.value(i);
            areSaved &= m_stored.contains(id) ? updateValue(fields()[index], i, definition)
                                              : insertValue(index, i, definition);
        }
        Field &field = fields()[index];
        // After a refusal ValueRecord and LoadedTexts stay as they were, so that a further save
        // takes up the field again.
        if (!areSaved)
            return;
        field.ValueRecord = m_record;
        field.LoadedTexts = field.ValueTexts;
    }

    // Machine and stamp in one text. A loaded value keeps its stamp under the present machine, and
    // one without a stamp gets the present moment. A given machDate overrides both.
    QString machDateOf(const Field &field, qsizetype value) const {
        if (!machDate.isEmpty())
            return machDate;
        const QString loaded = field.ValueMachDates.value(value);
        return machine +
               (loaded.isEmpty() ? VarnekUtiCommon::GetNowStamp() : VarnekUtiCommon::StampOf(loaded));
    }

    bool updateValue(const Field &field, qsizetype value, const QString &definition) {
        const QString &id = field.ValueIds[value];
        const bool sent = send("Upd", id,
                               ChangeRecord::update(m_values)
                                   .setKey(u"Id_Field"_s, definition)
                                   .setKey(u"MachDate"_s, machDateOf(field, value))
                                   .set(u"Val"_s, field.ValueTexts[value])
                                   .set(u"Id_Mod"_s, program().person.Id)
                                   .set(u"Modified"_s, VarnekUtiCommon::GetNowStamp())
                                   .where(u"Id"_s, id),
                               fieldsText());
        // Without stopsAtRefusal the remaining values are still sent after a refused update.
        if (!sent && stopsAtRefusal)
            stop();
        return sent;
    }

    bool insertValue(int index, qsizetype value, const QString &definition) {
        Field &field = fields()[index];
        PrFi added;
        added.Id = newId();
        added.MachDate = machDateOf(field, value);
        added.Id2 = m_record;
        added.Id_Field = definition;
        added.Val = field.ValueTexts[value];
        added.Id_Author = program().person.Id;
        added.Created = VarnekUtiCommon::GetNowStamp();
        ChangeRecord insertion = ChangeRecord::insert(m_values);
        record::addValues(insertion, added);
        // A refused insertion stops the save whatever stopsAtRefusal says.
        if (!send("New", added.Id, insertion, fieldsText()))
            return stop();
        // From here on the value counts as stored. With its keys in the set, saving again updates
        // this row instead of adding a second one.
        m_stored.insert(added.Id, {added.Id_Field, added.MachDate});
        keepKeys(field, value, added);
        FieldSet *loaded = pushedFieldSet();
        // The pushed set gets the keys too, but only where the same variable stands at the same
        // place.
        if (loaded && index < loaded->size() && loaded->at(index).Var == field.Var)
            keepKeys((*loaded)[index], value, added);
        return true;
    }

    static void keepKeys(Field &field, qsizetype value, const PrFi &stored) {
        setAt(field.ValueIds, value, stored.Id);
        setAt(field.ValueMachDates, value, stored.MachDate);
    }

    // Only notes the refusal; whether the save stops is up to the caller.
    bool send(const char *what, const QString &id, const ChangeRecord &change, const QString &refusedText) {
        const QString subject = QLatin1StringView(what) + u' ' + m_values + u' ' + id;
        if (VarnekCom::SendChange(subject, change))
            return true;
        refuse(refusedText);
        return false;
    }

    // Each text is kept once, so several refused values lead to one message.
    void refuse(const QString &what) {
        if (!m_refused.contains(what))
            m_refused << what;
    }
    // Called when the transactions of run have ended, so that no message holds one of them open.
    bool tellAll() const {
        for (const QString &what : m_refused)
            record::tellRefused(what);
        return m_refused.isEmpty();
    }
    // Returns false so that a step can stop the save and fail in one statement.
    bool stop() {
        m_stopped = true;
        return false;
    }

    QString m_values;
    QString m_record;
    struct StoredKeys {
        QString definition;
        QString machDate;
        // For moveValues: a difference in either key leads to an update.
        bool operator==(const StoredKeys &) const = default;
    };
    QHash<QString, StoredKeys> m_stored; // values of the record
    QSet<QString> m_definitions;         // that there are
    QStringList m_refused;
    bool m_stopped = false;
    int m_copies = 0;
};

// An alert asks the operator for a word: never within a transaction.
void checkMeasures(const QString &machine, const QString &record) {
    // The set is captured as a copy, since the current one may be another by the time this runs.
    VarnekCom::AfterTransaction([machine, record, set = fields()] {
        for (const Field &field : set) {
            for (const QString &text : field.ValueTexts) {
                if (checkMeasure && !field.Var.isEmpty() && !text.isEmpty())
                    checkMeasure(productOf(field.Id2), machine, field.Var, text, {.record = record});
            }
        }
    });
}

} // namespace

bool SaveFieldValues(const QString &values, const QString &machine, const QString &copyOwner,
                     const QString &record) {
    Save save(values, record);
    save.machine = machine;
    save.copyOwner = copyOwner;
    const bool isSaved = save.run();
    checkMeasures(machine, record);
    return isSaved;
}

bool SaveControlFieldValues(const QString &values) {
    for (Field &field : fields()) {
        if (!field.isChanged())
            continue;
        // Must come before the save, which sends the texts as they stand.
        for (QString &text : field.ValueTexts)
            text = resultText(text, field.FType);
    }
    const QString &control = fieldOwner().ValueOwnerId;
    Save save(values, control);
    // All values that are written get the MachDate of the control record instead of a stamp of
    // their own.
    save.machDate = VarnecPDB::LookupFieldValue(u"Ctrl"_s, u"Id="_s + control, u"MachDate"_s, true);
    save.stopsAtRefusal = true;
    return save.run();
}

bool DeleteOwnerFieldValues(const QString &values, const QString &record) {
    if (record.isEmpty())
        return true;
    if (VarnekCom::SendChange(u"Del "_s + values + u' ' + record,
                              ChangeRecord::remove(values).where(u"Id2"_s, record)))
        return true;
    record::tellRefused(values);
    return false;
}

// --- Copies

QString CopyFieldDef(const ProF &definition, const QString &owner, int order) {
    // Takes only the ProF part of a Field, so no values come along.
    ProF copy = definition;
    copy.Id = newId();
    copy.Id2 = owner;
    copy.Order = qint16(order);
    return record::sendNew(copy) ? copy.Id : QString();
}

bool CopyFieldDefsToOwner(const QString &owner) {
    // The place in the set becomes the Order of the copy. Copies made before a failure aren't
    // taken back here.
    for (int i = 0; i < fields().size(); ++i) {
        if (CopyFieldDef(fields()[i], owner, i).isEmpty()) {
            record::tellRefused(fieldsText());
            return false;
        }
    }
    return true;
}

// Is no record of another table called so?
static bool areOnlyIts(const QString &owner, const QString &table) {
    const QStringList tables{u"Prod"_s, u"Mach"_s, u"Line"_s};
    return std::none_of(tables.begin(), tables.end(), [&](const QString &other) {
        const bool isThere = other != table && edb().ExistsRecordById(other, owner);
        // No answer would look like no such record, and shared definitions would then be moved or
        // deleted.
        requireAnswer();
        return isThere;
    });
}

bool MoveOwnerFieldDefs(const QString &former, const QString &owner, const QString &table, QString *error) {
    // Example: the former owner has A and B, the new one has B. A is moved under its old id, so
    // its recorded values still find it, and B stays where it is. If the former id is shared, A is
    // copied under a new id instead.
    const bool areMoved = areOnlyIts(former, table);
    const QList<ProF> definitions = record::load<ProF>(
        {.table = u"ProF"_s, .where = u"Id2 IN ("_s + sqlTextList({former, owner}) + u')'});
    requireAnswer();
    return std::ranges::all_of(definitions, [&](ProF moved) {
        // The new owner's own definitions are in the list too; they match themselves here and are
        // passed over.
        const bool isThere = std::ranges::any_of(
            definitions, [&](const ProF &other) { return other.Id2 == owner && other.Var == moved.Var; });
        if (isThere) // of another record with the new id
            return true;
        if (areMoved)
            return record::sendUpdate<ProF>(moved.Id, ChangeRecord::update(u"ProF"_s).setKey(u"Id2"_s, owner),
                                            error);
        moved.Id = newId();
        moved.Id2 = owner;
        return record::sendNew(moved, error);
    });
}

bool DeleteOwnerFieldDefs(const QString &owner, const QString &table, QString *error) {
    // Shared definitions are left alone, and that counts as success.
    return !areOnlyIts(owner, table) || DeleteUnusedFieldDefs(owner, error);
}

int CountRecordedValues(const QString &definitions, const QStringList &ids) {
    const QString values = definitions == u"CAuF" ? u"CtFi"_s : u"PrFi"_s;
    int count = 0;
    // CAuF leads to CtFi and CtFi_h, any other table to PrFi and PrFi_h.
    for (const QString &table : {values, values + u"_h"_s}) {
        const auto rows = edb().query(
            u"SELECT COUNT(*) FROM %1 WHERE Id_Field IN (%2)"_s.arg(sqlTable(table), sqlTextList(ids)));
        requireAnswer();
        count += rows ? rows->text(0, 0).toInt() : 0;
    }
    return count;
}

bool DeleteUnusedFieldDefs(const QString &owner, QString *error) {
    const QStringList ids =
        columnTexts({.table = u"ProF"_s, .fields = u"Id"_s, .where = u"Id2="_s + sqlText(owner)});
    // Without an answer the list would be empty, and the deletion would look done.
    requireAnswer();
    // Each id is counted by itself, so a definition in use doesn't keep the others. The first
    // refused removal ends the loop.
    return std::all_of(ids.begin(), ids.end(), [&](const QString &id) {
        return CountRecordedValues(u"ProF"_s, {id}) > 0 || record::sendRemoval<ProF>(id, error);
    });
}

bool CopyFieldValuesFromOwner(const QString &source, const QString &target) {
    const auto load = [](const QString &record) {
        LoadFieldValues(u"ProF"_s, u"PrFi"_s, record, {.matching = true});
    };
    // The source is loaded first and copied, because loading the target replaces the current set.
    // If the source has no values, the current set remains the source's.
    load(source);
    const FieldSet lent = fields();
    if (fieldsState().isUnread)
        return true; // to be refused by the save
    if (std::all_of(lent.begin(), lent.end(), [](const Field &field) { return field.ValueTexts.isEmpty(); }))
        return false;
    load(target);
    for (Field &field : fields()) {
        // Paired by variable. A source value 12 leaves a target value AB12 alone, while 13
        // replaces it. A source field without a value replaces nothing.
        const auto lender = std::find_if(lent.begin(), lent.end(),
                                         [&](const Field &other) { return other.Var == field.Var; });
        // A value may be written with something before it: it is the same then.
        if (lender->hasValue() && !field.firstValue().endsWith(lender->firstValue()))
            field.ValueTexts = lender->ValueTexts;
    }
    // A save then goes by the differences instead of deleting and inserting everything.
    fieldsState().ReplaceAllValues = false;
    return true;
}

// --- Comparing with what is stored

namespace {

// By variable. Nothing when the question could not be asked.
std::optional<QHash<QString, QStringList>> storedTexts(const QString &values, const QString &record) {
    const auto rows =
        edb().query(u"SELECT d.Var,v.Val FROM %1 v JOIN %2 d ON d.Id=v.Id_Field WHERE v.Id2=%3"_s.arg(
            sqlTable(values), sqlTable(values == u"CtFi" ? u"CAuF"_s : u"ProF"_s), sqlText(record)));
    if (!rows)
        return std::nullopt;
    QHash<QString, QStringList> texts;
    for (int row = 0; row < rows->rowCount(); ++row)
        texts[rows->text(row, 0)] << rows->text(row, 1);
    return texts;
}

} // namespace

bool HaveWatchedValuesChanged(const QString &values, const QString &record, const FieldAnswers &answers,
                              const QString &watched) {
    const auto stored = storedTexts(values, record);
    requireAnswer();
    if (!stored)
        return false;
    // The text A;;B gives A and B. An empty one gives no variables, which lets every answer
    // through below.
    const QStringList variables = watched.split(u';', Qt::SkipEmptyParts);
    QHash<QString, QStringList> answered; // a product and its standard may have a field of the same variable
    for (const FieldAnswer &answer : answers) {
        if (variables.isEmpty() || variables.contains(answer.variable))
            answered[answer.variable] += answer.values;
    }
    // Goes by the answers: a variable that is stored but wasn't answered is no change, and one
    // that isn't stored is compared with an empty list.
    for (auto answer = answered.cbegin(); answer != answered.cend(); ++answer) {
        if (comparable(*answer) != comparable(stored->value(answer.key())))
            return true;
    }
    return false;
}

} // namespace modFields

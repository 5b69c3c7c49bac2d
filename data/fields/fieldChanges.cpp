#include "data/fields/fieldChanges.h"

#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/fields/PrFi.h"
#include "data/fields/fieldTexts.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace modFields {

MeasureCheck checkMeasure;

namespace {

QString newId() {
    return modCommon::MakeUniqueName(program().device.CurrentDeviceId);
}

QString fieldsText() {
    return VarnekLan::TranslateText(u"cmdFields"_s);
}

void setAt(QStringList &list, qsizetype place, const QString &text) {
    if (place >= list.size())
        list.resize(place + 1);
    list[place] = text;
}

// The third part of a standard's id, or the second of a relation's; else the owner is the product.
QString productOf(const Field &field) {
    const QStringList parts = field.Id2.split(u'-');
    return parts.value(std::min<qsizetype>(parts.size() - 1, 2));
}

// One save of the current set. What is refused is told at its end.
class Save {
public:
    Save(const QString &values, const QString &record) : m_values(values), m_record(record) {}

    QString machine;
    QString copyOwner;
    QString machDate; // of all values; empty: each one keeps its stamp
    bool stopsAtRefusal = false;

    bool run() {
        if (!findStoredKeys())
            refuse(m_values);
        else if (fieldsState().ReplaceAllValues)
            allOrNothing([this] { return deleteLoaded(true) && saveFields(); });
        else
            saveFields();
        if (!m_stopped)
            fieldsState().ReplaceAllValues = false;
        return tellAll();
    }

    bool runDeletes() {
        deleteLoaded(false);
        return tellAll();
    }

private:
    static QSet<QString> idsOf(const QString &table, const QString &where) {
        const QStringList ids = columnTexts({.table = table, .fields = u"Id"_s, .where = where});
        return {ids.begin(), ids.end()};
    }

    // Keys of other records, and of values that somebody has deleted, can't be updated. A value whose
    // definition is gone would never be seen again.
    bool findStoredKeys() {
        m_stored = idsOf(m_values, u"Id2="_s + sqlText(m_record));
        if (!wasAnswered())
            return stop();
        QStringList definitions;
        for (const FieldSet &set : {fields(), pushedFieldSet() ? *pushedFieldSet() : FieldSet()}) {
            for (const Field &field : set)
                definitions << field.Id;
        }
        m_definitions = idsOf(m_values == u"CtFi" ? u"CAuF"_s : u"ProF"_s,
                              u"Id IN ("_s + sqlTextList(definitions) + u')');
        return wasAnswered() || stop();
    }

    // The values that a new record takes over stay with the one that they come from.
    bool deleteLoaded(bool onlyOfRecord) {
        for (Field &field : fields()) {
            for (QString &id : field.ValueIds) {
                if (id.isEmpty() || (onlyOfRecord && !m_stored.contains(id)))
                    continue;
                if (!send("Del", id, ChangeRecord::remove(m_values).where(u"Id"_s, id), m_values))
                    return stop();
                id.clear();
            }
        }
        return true;
    }

    // Values are deleted only together with what takes their place.
    template <typename Steps>
    void allOrNothing(const Steps &steps) {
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

    void saveField(int index) {
        const Field &field = fields()[index];
        const QString definition = definitionFor(field);
        if (m_stopped)
            return;
        if (!field.ValueTexts.isEmpty() && !m_definitions.contains(definition))
            return refuse(fieldsText());
        const bool isRewritten =
            field.FType == VarnekUtiCommon::MultipleChoiceValue && !fieldsState().ReplaceAllValues;
        if (!isRewritten)
            return saveValues(index, definition);
        allOrNothing([&] {
            const ChangeRecord removal =
                ChangeRecord::remove(m_values).where(u"Id2"_s, m_record).where(u"Id_Field"_s, field.Id);
            if (!send("Del", m_record, removal, m_values))
                return false;
            fields()[index].ValueIds.clear();
            saveValues(index, definition);
            return !m_stopped;
        });
    }

    // The definition that the values refer to from now on.
    QString definitionFor(const Field &field) {
        const FieldSet *loaded = pushedFieldSet();
        if (m_values != u"PrFi" || !field.belongsToStandard() || !loaded)
            return field.Id;
        for (const Field &other : *loaded) {
            if (other.belongsToStandard() && other.Var == field.Var && other.FClass == field.FClass)
                return other.Id;
        }
        if (copyOwner.isEmpty())
            return field.Id;
        const QString copy = CopyFieldDef(field, copyOwner, m_copies++);
        if (copy.isEmpty()) {
            refuse(fieldsText());
            stop();
        }
        m_definitions.insert(copy);
        return copy;
    }

    void saveValues(int index, const QString &definition) {
        for (qsizetype i = 0; i < fields()[index].ValueTexts.size() && !m_stopped; ++i) {
            const QString id = fields()[index].ValueIds.value(i);
            if (m_stored.contains(id))
                updateValue(fields()[index], i, definition);
            else
                insertValue(index, i, definition);
        }
    }

    QString machDateOf(const Field &field, qsizetype value) const {
        if (!machDate.isEmpty())
            return machDate;
        const QString loaded = field.ValueMachDates.value(value);
        return machine +
               (loaded.isEmpty() ? VarnekUtiCommon::GetNowStamp() : VarnekUtiCommon::StampOf(loaded));
    }

    // Choices may show a quantity that is no part of the value.
    static QString textOf(const Field &field, qsizetype value) {
        const QString &text = field.ValueTexts[value];
        return field.isChoice() ? StripBracketSuffix(text) : text;
    }

    void updateValue(const Field &field, qsizetype value, const QString &definition) {
        const QString &id = field.ValueIds[value];
        const bool sent = send("Upd", id,
                               ChangeRecord::update(m_values)
                                   .setKey(u"Id_Field"_s, definition)
                                   .setKey(u"MachDate"_s, machDateOf(field, value))
                                   .set(u"Val"_s, textOf(field, value))
                                   .set(u"Id_Mod"_s, program().person.Id)
                                   .set(u"Modified"_s, VarnekUtiCommon::GetNowStamp())
                                   .where(u"Id"_s, id),
                               fieldsText());
        if (!sent && stopsAtRefusal)
            stop();
    }

    void insertValue(int index, qsizetype value, const QString &definition) {
        Field &field = fields()[index];
        PrFi added;
        added.Id = newId();
        added.MachDate = machDateOf(field, value);
        added.Id2 = m_record;
        added.Id_Field = definition;
        added.Val = textOf(field, value);
        added.Id_Author = program().person.Id;
        added.Created = VarnekUtiCommon::GetNowStamp();
        ChangeRecord insertion = ChangeRecord::insert(m_values);
        record::addValues(insertion, added);
        if (!send("New", added.Id, insertion, fieldsText())) {
            stop();
            return;
        }
        m_stored.insert(added.Id);
        keepKeys(field, value, added);
        FieldSet *loaded = pushedFieldSet();
        if (loaded && index < loaded->size() && loaded->at(index).Var == field.Var)
            keepKeys((*loaded)[index], value, added);
    }

    static void keepKeys(Field &field, qsizetype value, const PrFi &stored) {
        setAt(field.ValueIds, value, stored.Id);
        setAt(field.ValueMachDates, value, stored.MachDate);
    }

    bool send(const char *what, const QString &id, const ChangeRecord &change, const QString &refusedText) {
        const QString subject = QLatin1StringView(what) + u' ' + m_values + u' ' + id;
        if (VarnekCom::SendChange(subject, change))
            return true;
        refuse(refusedText);
        return false;
    }

    void refuse(const QString &what) {
        if (!m_refused.contains(what))
            m_refused << what;
    }
    bool tellAll() const {
        for (const QString &what : m_refused)
            record::tellRefused(what);
        return m_refused.isEmpty();
    }
    bool stop() {
        m_stopped = true;
        return false;
    }

    QString m_values;
    QString m_record;
    QSet<QString> m_stored;      // values of the record
    QSet<QString> m_definitions; // that there are
    QStringList m_refused;
    bool m_stopped = false;
    int m_copies = 0;
};

// An alert asks the operator for a word: never within a transaction.
void checkMeasures(const QString &machine) {
    VarnekCom::AfterTransaction([machine, set = fields()] {
        for (const Field &field : set) {
            for (const QString &text : field.ValueTexts) {
                if (checkMeasure && !field.Var.isEmpty() && !text.isEmpty())
                    checkMeasure(productOf(field), machine, field.Var, text);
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
    checkMeasures(machine);
    return isSaved;
}

bool SaveControlFieldValues(const QString &values) {
    const QString &control = fieldOwner().ValueOwnerId;
    Save save(values, control);
    save.machDate = VarnecPDB::LookupFieldValue(u"Ctrl"_s, u"Id="_s + control, u"MachDate"_s, true);
    save.stopsAtRefusal = true;
    return save.run();
}

bool SendFieldValueDeletes(const QString &values) {
    return Save(values, {}).runDeletes();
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
    ProF copy = definition;
    copy.Id = newId();
    copy.Id2 = owner;
    copy.Order = qint16(order);
    return record::sendNew(copy) ? copy.Id : QString();
}

bool CopyFieldDefsToOwner(const QString &owner) {
    for (int i = 0; i < fields().size(); ++i) {
        if (CopyFieldDef(fields()[i], owner, i).isEmpty()) {
            record::tellRefused(fieldsText());
            return false;
        }
    }
    return true;
}

bool HasOwnFieldDefs(const QString &owner, const QString &table) {
    const QStringList tables{u"Prod"_s, u"Mach"_s, u"Line"_s};
    return std::none_of(tables.begin(), tables.end(), [&](const QString &other) {
        const bool isThere = other != table && edb().ExistsRecordById(other, owner);
        requireAnswer();
        return isThere;
    });
}

bool DeleteOwnerFieldDefs(const QString &owner, const QString &table, QString *error) {
    return !HasOwnFieldDefs(owner, table) ||
           VarnekCom::SendChange(u"Del ProF "_s + owner,
                                 ChangeRecord::remove(u"ProF"_s).where(u"Id2"_s, owner), error);
}

bool CopyFieldValuesFromOwner(const QString &source, const QString &target) {
    const auto load = [](const QString &record) {
        LoadFieldValues(u"ProF"_s, u"PrFi"_s, record, {.matching = true});
    };
    load(source);
    const FieldSet lent = fields();
    if (std::all_of(lent.begin(), lent.end(), [](const Field &field) { return field.ValueTexts.isEmpty(); }))
        return false;
    load(target);
    for (Field &field : fields()) {
        const auto lender = std::find_if(lent.begin(), lent.end(),
                                         [&](const Field &other) { return other.Var == field.Var; });
        // A value may be written with something before it: it is the same then.
        if (lender->hasValue() && !field.firstValue().endsWith(lender->firstValue()))
            field.ValueTexts = lender->ValueTexts;
    }
    fieldsState().ReplaceAllValues = false;
    return true;
}

// --- What others have changed

namespace {

struct StoredText {
    QString variable;
    QString text;
};

// By id, in the order in which they were loaded; without a record those that the set has loaded. Nothing when
// the question could not be asked.
std::optional<QList<std::pair<QString, StoredText>>> storedTexts(const QString &values,
                                                                 const QString &record) {
    QStringList loaded;
    for (const Field &field : std::as_const(fields()))
        loaded << field.ValueIds;
    const auto rows = edb().query(
        u"SELECT v.Id,d.Var,v.Val FROM %1 v JOIN %2 d ON d.Id=v.Id_Field WHERE %3 ORDER BY v.MachDate,v.Id"_s
            .arg(sqlTable(values), sqlTable(values == u"CtFi" ? u"CAuF"_s : u"ProF"_s),
                 record.isEmpty() ? u"v.Id IN ("_s + sqlTextList(loaded) + u')'
                                  : u"v.Id2="_s + sqlText(record)));
    if (!rows)
        return std::nullopt;
    QList<std::pair<QString, StoredText>> texts;
    for (int row = 0; row < rows->rowCount(); ++row)
        texts.append({rows->text(row, 0), {rows->text(row, 1), rows->text(row, 2)}});
    return texts;
}

} // namespace

bool HaveStoredValuesChanged(const QString &values, const QString &record) {
    const auto stored = storedTexts(values, record);
    if (!stored)
        return false;
    const QHash<QString, StoredText> byId(stored->begin(), stored->end());
    for (const Field &field : std::as_const(fields())) {
        for (qsizetype i = 0; i < field.ValueIds.size(); ++i) {
            if (field.ValueIds[i].isEmpty())
                continue;
            const auto found = byId.find(field.ValueIds[i]);
            if (found == byId.end() ||
                (found->variable == field.Var && found->text != field.ValueTexts.value(i)))
                return true;
        }
    }
    return false;
}

bool HaveWatchedValuesChanged(const QString &values, const QString &record, const QList<QStringList> &kept,
                              const QString &watched) {
    const auto stored = storedTexts(values, record);
    if (!stored)
        return false;
    QHash<QString, QStringList> byVariable;
    for (const auto &[id, value] : *stored)
        byVariable[value.variable] << value.text;
    const QStringList variables = watched.split(u';', Qt::SkipEmptyParts);
    for (qsizetype i = 0; i < fields().size(); ++i) {
        const QString &variable = fields()[i].Var;
        const bool isWatched = variables.isEmpty() || variables.contains(variable);
        // A second field of the variable has no values of its own.
        if (isWatched && byVariable.take(variable) != kept.value(i))
            return true;
    }
    return false;
}

} // namespace modFields

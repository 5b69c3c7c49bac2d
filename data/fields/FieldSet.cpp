/*
 * Keeps the user-defined fields of a record as a current set and reads their definitions and
 * stored values into it. PrepareOwnerFields notes owner and request, loads the definitions under a
 * new serial and then attaches the stored values to the fields. The current set, its copies and
 * the noted request share fieldsState(), while ownerFieldDefs, ReadFieldValuesInto and
 * ReadFieldValuesOf work on sets of their own or their caller's. When PrepareOwnerFields gets no
 * answer, the set stays empty and marked as unread, and ReadMissingFields repeats the request.
 */
#include "data/fields/FieldSet.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/sides.h"

#include <atomic>

using namespace Qt::StringLiterals;

bool Field::isChanged() const {
    // A default that was filled in for an empty stored value counts as a change: the loaded texts
    // {""} compare as {}, the shown {"5"} as {"5"}.
    return modFields::comparable(ValueTexts) != modFields::comparable(LoadedTexts);
}

namespace modFields {

FieldsState &fieldsState() {
    static sides::Own<FieldsState> state;
    return *state;
}

Field &field(int index) {
    FieldSet &set = fields();
    if (index < 0 || index >= set.size())
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    return set[index];
}

int FindField(int fieldClass, const QString &variable) {
    const FieldSet &set = fields();
    for (int i = 0; i < set.size(); ++i) {
        // Class 0 is shared by all generic fields, so there the variable decides. For class 4 the
        // first field of that class is taken and the variable is ignored.
        const bool isGeneric = fieldClass == 0 && set[i].FClass == 0;
        if (isGeneric ? set[i].Var.compare(variable, Qt::CaseInsensitive) == 0 : set[i].FClass == fieldClass)
            return i;
    }
    return -1;
}

void SetFieldValues(int index, const QStringList &texts, bool replaceAll) {
    field(index).ValueTexts = texts;
    // The flag belongs to the whole state and not to the field: a later call without replaceAll
    // takes it back.
    fieldsState().ReplaceAllValues = replaceAll;
}

QString productOf(const QString &owner) {
    const QStringList parts = owner.split(u'-');
    // "A-B-C" gives "C", "A-B" gives "B" and "A" gives "A". Further parts are ignored, and an
    // empty owner gives an empty text.
    return parts.value(std::min<qsizetype>(parts.size() - 1, 2));
}

void ClearFieldSet() {
    static std::atomic<quint64> latest = 0; // for both sides
    // Request, owner and copies stay as they are. ReadMissingFields needs the request after a
    // failed read, which also comes through here.
    fields().clear();
    fieldsState().serial = ++latest;
    fieldsState().isUnread = false;
}

// Half a set would look like a record without values.
static void leaveUnread() {
    ClearFieldSet();
    // Must follow ClearFieldSet, which resets the flag.
    fieldsState().isUnread = true;
}

// The definition's id goes before the variable. An answer found by its variable counts only when
// its own definition is no longer in the current set; otherwise a product's field could take the
// answer meant for the field of the same variable in the standard.
std::optional<QStringList> answerFor(const Field &field, const FieldAnswers &answers) {
    for (const FieldAnswer &answer : answers) {
        if (answer.field == field.Id)
            return answer.values;
    }
    const auto isDefined = [](const FieldAnswer &answer) {
        return std::any_of(fields().begin(), fields().end(),
                           [&](const Field &other) { return other.Id == answer.field; });
    };
    for (const FieldAnswer &answer : answers) {
        if (answer.variable == field.Var && !isDefined(answer))
            return answer.values;
    }
    return std::nullopt;
}

FieldAnswers enteredAnswers() {
    FieldAnswers answers;
    for (const Field &field : std::as_const(fields())) {
        if (field.isChanged())
            answers.append({field.Id, field.Var, field.ValueTexts});
    }
    return answers;
}

QStringList comparable(QStringList texts) {
    // Empty and null texts are equal in Qt, so both go: {"b", "", "a"} becomes {"a", "b"}.
    // Duplicates stay and count as a difference.
    texts.removeAll(QString());
    texts.sort();
    return texts;
}

void PushFieldSet(const void *holder) {
    QList<FieldsState::Copy> &copies = fieldsState().copies;
    // A holder's older copy goes and the new one becomes the latest. Copies without a holder pile
    // up until they are popped or the stack is cleared.
    if (holder)
        copies.removeIf([holder](const FieldsState::Copy &copy) { return copy.holder == holder; });
    copies.append({holder, fields(), fieldsState().serial, fieldsState().isUnread});
}

void PopFieldSet() {
    FieldsState &state = fieldsState();
    if (state.copies.isEmpty())
        return;
    // Only set, serial and unread mark come back. Owner, request and ReplaceAllValues stay those
    // of the set that was current before the call.
    const FieldsState::Copy copy = state.copies.takeLast();
    state.set = copy.set;
    state.serial = copy.serial;
    state.isUnread = copy.isUnread;
}

void ClearFieldSetStack() {
    fieldsState().copies.clear();
}

FieldSet *pushedFieldSet() {
    QList<FieldsState::Copy> &copies = fieldsState().copies;
    // The pointer goes into the list of copies, so it holds only until a copy is added or removed.
    return copies.isEmpty() ? nullptr : &copies.last().set;
}

// --- Definitions

// Does a definition of that kind apply to what is asked for?
static bool applies(int defined, int asked) {
    // A definition of kind 3 serves a request for input or for output, but not one for order.
    // Asking for OrderAndOutputFields finds just kinds 6 and 4, since the broader request isn't
    // split into its parts.
    if (defined == asked || asked == AllKinds)
        return true;
    switch (defined) {
    case 3:
        return asked == InputFields || asked == OutputFields;
    case 4:
        return true;
    case 5:
        return asked == OrderFields || asked == InputFields;
    case OrderAndOutputFields:
        return asked == OrderFields || asked == OutputFields;
    default:
        return false;
    }
}

static Field defined(const ProF &definition) {
    Field field;
    static_cast<ProF &>(field) = definition;
    return field;
}

// By owner, until the table changes. The database doesn't tell letter cases apart; owners are. Nothing: there
// was no answer.
static std::optional<QHash<QString, QList<ProF>>> definitionsOf(const QStringList &owners,
                                                                const QString &table) {
    using ByOwner = QHash<QString, QList<ProF>>;
    static VarnecPDB::Kept<ByOwner> products({u"ProF"_s}), inspections({u"CAuF"_s});
    const auto known = (table == "ProF"_L1 ? products : inspections).now();
    ByOwner found;
    QStringList unknown;
    for (const QString &owner : owners) {
        if (const auto kept = known->constFind(owner); kept != known->constEnd())
            found.insert(owner, *kept);
        else
            unknown << owner;
    }
    if (unknown.isEmpty())
        return found;
    const QList<ProF> read =
        record::load<ProF>({.table = table, .where = u"Id2 IN ("_s + sqlTextList(unknown) + u')'});
    if (!wasAnswered())
        return {};
    for (const QString &owner : std::as_const(unknown)) {
        // The subscript makes an entry even for an owner without definitions. The empty list is
        // then kept too, and the owner isn't queried again until the table changes.
        QList<ProF> &own = found[owner];
        std::copy_if(read.begin(), read.end(), std::back_inserter(own),
                     [&](const ProF &definition) { return definition.Id2 == owner; });
        known->insert(owner, own);
    }
    return found;
}

void LoadOwnerFieldDefs(const QString &definitions, const QString &owner, const QString &owner2, int kind,
                        const QString &machine) {
    ClearFieldSet();
    const Answers answers;
    fields() = ownerFieldDefs(definitions, owner, owner2, kind, machine);
    if (!answers.areAll())
        leaveUnread();
}

FieldSet ownerFieldDefs(const QString &definitions, const QString &owner, const QString &owner2, int kind,
                        const QString &machine) {
    QStringList owners{owner, owner2, machine};
    owners.removeAll(QString());
    // A machine alone gives no fields: it only lends default values to those of the two owners.
    if (owner.isEmpty() && owner2.isEmpty())
        return {};
    auto byOwner = definitionsOf(owners, definitions);
    if (!byOwner)
        return {};
    // The lists share their data with the kept ones and detach when something is removed, so the
    // kept ones stay complete for requests of another kind. The machine's list is filtered as
    // well: a definition that doesn't apply lends nothing.
    for (QList<ProF> &own : *byOwner)
        own.removeIf([kind](const ProF &definition) { return !applies(definition.IO, kind); });
    const QList<ProF> lenders = byOwner->value(machine);
    FieldSet set;
    for (const QString &each : {owner, owner2}) {
        for (const ProF &definition : each.isEmpty() ? QList<ProF>() : byOwner->value(each)) {
            Field field = defined(definition);
            const auto lender = std::find_if(lenders.begin(), lenders.end(), [&](const ProF &other) {
                return other.Var == field.Var && other.FClass == field.FClass;
            });
            // Only an empty default is replaced; one that the owner defines itself goes before the
            // machine's.
            if (field.Values.isEmpty() && lender != lenders.end())
                field.Values = lender->Values;
            set.append(field);
        }
    }
    return set;
}

void LoadAllFieldDefs(const QString &definitions, int kind, bool withButtons) {
    ClearFieldSet();
    QSet<QString> variables;
    // Without an owner they only keep the last number of a counter.
    for (const ProF &definition : record::load<ProF>({.table = definitions, .where = u"Id2<>''"_s})) {
        const bool isButton = definition.FType == VarnekUtiCommon::ButtonValue;
        // A variable is marked as seen only after its definition has passed the other tests, so a
        // definition of another kind doesn't hide a later one that applies.
        if ((isButton && !withButtons) || !applies(definition.IO, kind) || variables.contains(definition.Var))
            continue;
        variables.insert(definition.Var);
        fields().append(defined(definition));
    }
}

void SetFieldOwner(const FieldsRequest &request) {
    fieldsState().owner = {request.definitions, request.owner, request.owner2,
                           request.record,      request.kind,  request.stockMode};
}

bool PrepareOwnerFields(const FieldsRequest &request) {
    SetFieldOwner(request);
    fieldsState().request = request;
    LoadOwnerFieldDefs(request.definitions, request.owner, request.owner2, request.kind, request.machine);
    // When the definitions couldn't be read, the set is empty here. A matching load then returns
    // before its query, and the unread mark remains.
    return LoadFieldValues(
        request.definitions, request.values, request.record,
        {.matching = true, .keep = true, .fillDefaults = request.fillDefaults, .proposesAnew = true});
}

bool ReadMissingFields() {
    FieldsState &state = fieldsState();
    if (!state.isUnread)
        return true;
    // Taken before the read, which gives the state a new serial. By the old one the copies of the
    // same unread set are found.
    const quint64 unread = state.serial;
    // Passes a copy of the request, because PrepareOwnerFields assigns to the one in the state.
    PrepareOwnerFields(FieldsRequest(state.request));
    for (FieldsState::Copy &copy : state.copies) {
        // The copies take over the new serial even when there was no answer again, so the next
        // attempt still finds them.
        if (copy.serial == unread)
            copy = {copy.holder, state.set, state.serial, state.isUnread};
    }
    return !state.isUnread;
}

// --- Values

namespace {

struct StoredValue {
    QString record;
    QString definition;
    QString id;
    QString machDate;
    QString text;
    QString created;
    QString variable;
    int type = 0;
    QString proposal; // of its definition
    QString owner;    // of that
};

// Nothing: there was no answer.
std::optional<QList<StoredValue>> storedValues(const QStringList &records, const QString &definitions,
                                               const QString &values) {
    QList<StoredValue> stored;
    // The inner join leaves out values whose definition is gone. The order decides which value is
    // the last one, and with it the field's Created.
    const auto rows = edb().query(
        u"SELECT v.Id2,d.Id,v.Id,v.MachDate,v.Val,v.Created,d.Var,d.FType,d.`Values`,d.Id2 FROM %1 v JOIN "
        "%2 d ON d.Id=v.Id_Field WHERE v.Id2 IN (%3) ORDER BY v.MachDate,v.Id"_s.arg(
            sqlTable(values), sqlTable(definitions), sqlTextList(records)));
    if (!rows)
        return {};
    for (int row = 0; row < rows->rowCount(); ++row)
        stored.append({rows->text(row, 0), rows->text(row, 1), rows->text(row, 2), rows->text(row, 3),
                       rows->text(row, 4), rows->text(row, 5), rows->text(row, 6), rows->text(row, 7).toInt(),
                       rows->text(row, 8), rows->text(row, 9)});
    return stored;
}

// A product and its standard may have a field of the same variable.
Field *fieldOf(const StoredValue &value, FieldSet &set, const ValueLoad &load) {
    // The same definition goes first. The variable comes second, so that values entered under
    // another product's definition reach the matching field of this one. The pointer holds only
    // until the set grows.
    for (Field &field : set) {
        if (field.Id == value.definition)
            return &field;
    }
    for (Field &field : set) {
        if (field.Var == value.variable)
            return &field;
    }
    if (load.matching)
        return nullptr;
    Field added;
    added.Id = value.record;
    added.Var = value.variable;
    set.append(added);
    return &set.last();
}

// True: the value is a link.
bool addValue(const StoredValue &value, FieldSet &set, const ValueLoad &load) {
    Field *field = fieldOf(value, set, load);
    if (!field)
        return false;
    // The four lists grow together, so one index means the same stored value in each until
    // ValueTexts is edited.
    field->ValueIds << value.id;
    field->ValueMachDates << value.machDate;
    // If product A proposes "10" and "10" is stored, a record that now belongs to product B with
    // the proposal "12" shows "12". LoadedTexts keeps "10", so the field counts as changed. Owners
    // "A" and "X-Y-A" are the same product, and there the stored text stays.
    const bool isProposedAnew =
        load.proposesAnew && value.text == value.proposal && productOf(value.owner) != productOf(field->Id2);
    const bool isDefault = isProposedAnew || (value.text.isEmpty() && load.fillDefaults);
    field->ValueTexts << (isDefault ? field->Values : value.text);
    field->LoadedTexts << value.text;
    field->ValueRecord = value.record;
    field->Created = value.created;
    return value.type == VarnekUtiCommon::PairListValue;
}

void clearValues(FieldSet &set) {
    for (Field &field : set) {
        field.ValueIds.clear();
        field.ValueMachDates.clear();
        field.ValueTexts.clear();
        field.LoadedTexts.clear();
        field.Created.clear();
        field.ValueRecord.clear();
    }
}

} // namespace

bool LoadFieldValues(const QString &definitions, const QString &values, const QString &record,
                     const ValueLoad &load) {
    const Answers answers;
    const bool hasLink = ReadFieldValuesInto(fields(), definitions, values, record, load);
    if (!answers.areAll())
        leaveUnread();
    return hasLink;
}

bool ReadFieldValuesInto(FieldSet &set, const QString &definitions, const QString &values,
                         const QString &record, const ValueLoad &load) {
    if (!load.keep)
        clearValues(set);
    if ((set.isEmpty() && load.matching) || record.isEmpty())
        return false;
    const auto stored = storedValues({record}, definitions, values);
    if (!stored) {
        // Drops the fields too, not just their values, so that no field looks as if nothing were
        // stored for it.
        set.clear();
        return false;
    }
    bool hasLink = false;
    for (const StoredValue &value : *stored) {
        // The query may match ids in another letter case; only values of exactly this record are
        // taken.
        if (value.record == record)
            hasLink |= addValue(value, set, load);
    }
    return hasLink;
}

QHash<QString, FieldSet> ReadFieldValuesOf(const QStringList &records, const FieldSet &set,
                                           const QString &definitions, const QString &values) {
    // Serves as a template: each record gets the fields without the values of the set passed in,
    // also when nothing is stored for it.
    FieldSet empty = set;
    clearValues(empty);
    QHash<QString, FieldSet> sets;
    for (const QString &record : records)
        sets.insert(record, empty);
    if (records.isEmpty() || set.isEmpty())
        return sets;
    const auto stored = storedValues(records, definitions, values);
    requireAnswer();
    for (const StoredValue &value : stored.value_or(QList<StoredValue>())) {
        if (const auto found = sets.find(value.record); found != sets.end())
            addValue(value, *found, {.matching = true});
    }
    return sets;
}

} // namespace modFields

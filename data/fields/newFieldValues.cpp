/*
 * Finds the values that a new record starts with, asks the operator where a field demands it, and
 * stores the answers. AskFields loads the definitions, lets Proposals weigh typed, inherited,
 * copied and former values field by field, and puts the open questions through AskFieldValue to
 * the keypad. InsertFieldValues and ReplaceFieldValues then write the entered values. Nearly
 * everything works on the shared current field set, whose order matters: an answer limits the
 * choices of later fields. Code that opens windows or loads other records in between keeps the set
 * with KeepFieldSet. The end of a production has its own round of questions, whose answers are
 * only collected here.
 */
#include "data/fields/newFieldValues.h"

#include "comm/trace.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/sides.h"
#include "data/fields/Calcs.h"
#include "data/fields/PrFi.h"
#include "data/fields/fieldCalculations.h"
#include "data/fields/fieldChanges.h"
#include "data/fields/fieldChecks.h"
#include "data/fields/fieldChoices.h"
#include "data/fields/fieldNumbers.h"
#include "data/fields/fieldTexts.h"
#include "data/fields/fieldsAddOn.h"
#include "data/record/activeProduction.h"
#include "data/record/tsio.h"
#include "data/recordChanges.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

namespace modFieldsGen {

FieldKeypad keypad;

// Types that aren't listed have no key. AskFields relies on this: a type without a name is never
// asked for.
QString FieldTypeName(int type) {
    static const QHash<int, QString> keys = {{NumberValue, u"RealNumber"_s},
                                             {DigitsValue, u"IntNumber"_s},
                                             {AutoNumberValue, u"IntNumber"_s},
                                             {DateValue, u"Date"_s},
                                             {DateFromTodayValue, u"Date"_s},
                                             {DateTimeValue, u"DateTime"_s},
                                             {DateTimeFromNowValue, u"DateTime"_s},
                                             {DateTimeWithSecondsValue, u"DateTimeSecs"_s},
                                             {DateTimeWithSecondsFromNowValue, u"DateTimeSecs"_s},
                                             {TimeValue, u"Time"_s},
                                             {TimeWithSecondsValue, u"Time"_s},
                                             {TimeFromNowValue, u"Time"_s},
                                             {TimeWithSecondsFromNowValue, u"Time"_s},
                                             {TextValue, u"VAL_TYPE004"_s},
                                             {ChoiceValue, u"VAL_TYPE004"_s},
                                             {MultipleChoiceValue, u"VAL_TYPE004"_s},
                                             {PairListValue, u"VAL_TYPE008"_s}};
    return VarnekLan::TranslateText(keys.value(type));
}

// --- Generic fields

QList<GenericField> &GetGenericLists() {
    static sides::Own<QList<GenericField>> lists;
    return *lists;
}

void ResetGenericFields() {
    GetGenericLists() = QList<GenericField>(modFields::fields().size());
}

void LoadGenericFields() {
    ResetGenericFields();
    for (int i = 0; i < modFields::fields().size(); ++i) {
        const Field &field = modFields::fields()[i];
        // A field without values still gets one empty entry, so its variable is known and the list
        // has the same positions as the set.
        if (field.ValueTexts.isEmpty())
            AddGenericValue(i, {}, {}, field.Var);
        // There may be fewer ids than values; a missing one becomes empty, and the two lists stay
        // equally long.
        for (qsizetype j = 0; j < field.ValueTexts.size(); ++j)
            AddGenericValue(i, field.ValueTexts[j], field.ValueIds.value(j), field.Var);
    }
}

void AddGenericValue(int index, const QString &value, const QString &valueId, const QString &variable) {
    QList<GenericField> &lists = GetGenericLists();
    // Grows on demand, so a caller may add values for an index beyond the last reset.
    if (index >= lists.size())
        lists.resize(index + 1);
    lists[index].values << value;
    // Without a variable only the value is added. The ids then fall behind the values, and
    // GetGenericValues can't find the entry unless another call names it.
    if (variable.isEmpty())
        return;
    lists[index].variable = variable;
    lists[index].valueIds << valueId;
}

QStringList GetGenericValues(const QString &variable) {
    // The first entry of that name wins. An empty name finds nothing, even though entries without
    // a variable can exist.
    for (const GenericField &generic : std::as_const(GetGenericLists())) {
        if (!variable.isEmpty() && generic.variable == variable)
            return generic.values;
    }
    return {};
}

bool AnyFieldInherits() {
    const FieldSet &set = modFields::fields();
    return std::any_of(set.begin(), set.end(), [](const Field &field) { return field.Inherits != 0; });
}

// --- Proposals

namespace {

enum AskRule { IfEmpty = 0, Always = 1, WithOrderOrOutput = 3, AtEnd = 4, Forced = 5 }; // ProF.Mandat

// What a new record proposes for the fields of the current set.
class Proposals {
public:
    // Has to be built after the definitions are loaded, because the former record is read into a
    // copy of the current set. The request is kept by reference and must outlive the object.
    explicit Proposals(const NewValuesRequest &request) : m_request(request) {
        if (!request.ownerBefore.isEmpty())
            modFields::ReadFieldValuesInto(m_ownerBefore, request.definitions, request.values,
                                           request.ownerBefore);
        if (request.previousRecord.isEmpty())
            return;
        m_previous = modFields::fields();
        modFields::ReadFieldValuesInto(m_previous, request.definitions, request.values,
                                       request.previousRecord, {.matching = true});
    }

    // The texts that are proposed for a field. Must the operator be asked?
    bool prepare(int index, QStringList &texts) const {
        // A copy, since SetFieldValues below changes the field in the set while its definition is
        // still needed afterwards.
        const Field field = modFields::fields()[index];
        const bool isTyped = modFields::answerFor(field, m_request.typed).has_value();
        texts = found(field);
        // First the rule of the definition decides; copied values, open lots and ruled out choices
        // below can still change both the texts and the answer.
        bool ask = isAsked(field, texts);
        const auto copied = isTyped ? std::nullopt : modFields::answerFor(field, m_request.copied);
        if (copied) {
            // An empty copy doesn't erase what was found. In a confirmed request a copied value
            // also spares the question, whatever the rule says.
            if (!copied->isEmpty())
                texts = *copied;
            ask &= !m_request.isConfirmed;
        }
        if (const QString lot = m_request.openLots.value(field.Id); !lot.isEmpty() && !isTyped) {
            texts = QStringList(lot);
            // Judged as if nothing had been found, so the open lot is only a proposal: a field
            // that asks when empty asks here too, with the lot already in the entry.
            ask = isAsked(field, {});
        }
        // A value that earlier answers exclude is dropped, and the question comes even if the rule
        // wouldn't ask.
        if (!isPossible(index, texts)) {
            texts.clear();
            ask = true;
        }
        // What is settled goes into the set at once, because the next fields are narrowed down by
        // it. For a question, the former record may supply the proposal, unless a copy already did
        // or the field has no default and isn't one that asks when empty.
        if (!ask || isTyped)
            modFields::SetFieldValues(index, texts, true);
        else if (const Field *previous = copied ? nullptr : previousOf(field);
                 previous && (!field.Values.isEmpty() || field.Mandat == IfEmpty))
            ask = takePrevious(index, *previous, texts);
        // The default of the definition is the last resort, and only while the values before still
        // allow it.
        if (texts.isEmpty() && !field.Values.isEmpty() && isPossible(index, {field.Values}))
            texts << field.Values;
        return ask;
    }

private:
    // An answer before may have ruled out a choice. Texts are free, and nobody could enter a locked one anew.
    static bool isPossible(int index, const QStringList &texts) {
        const Field &field = modFields::fields()[index];
        return !field.isChoice() || field.Locked != 0 || modFields::AreAllowed(index, texts);
    }

    QStringList found(const Field &field) const {
        // The sequence is the priority: what was typed, then what is inherited, then what the
        // field holds already, then its default.
        if (const auto typed = modFields::answerFor(field, m_request.typed))
            return *typed;
        if (field.Inherits != 0 || m_request.force || m_request.isPlanned) {
            const QStringList inherited = m_request.inherits ? GetGenericValues(field.Var) : QStringList();
            // The piece's own value, which differs from that of the owner before, holds against an
            // inherited one. Only a lot can still be taken over, after the user has agreed in
            // mayBeOfLot.
            if (!inherited.value(0).isEmpty() && (!isOwn(field) || mayBeOfLot(field, inherited)))
                return inherited;
            if (!field.ValueTexts.isEmpty())
                return field.ValueTexts;
        }
        return field.Values.isEmpty() ? QStringList() : QStringList(field.Values);
    }

    bool isOwn(const Field &field) const {
        return !m_request.ownerBefore.isEmpty() && hasOwnValue(field, m_ownerBefore);
    }

    // The pieces go on with another lot, and only who has typed it knows whether their material does.
    bool mayBeOfLot(const Field &field, const QStringList &lot) const {
        const auto former = std::ranges::find(m_ownerBefore, field.Var, &Field::Var);
        const auto isOther = [&](const Field &one) {
            return one.hasValue() && modFields::comparable(one.ValueTexts) != modFields::comparable(lot);
        };
        // The checks that cost nothing come first, the query of hasStayed last. The question is
        // needed only if the field won't be asked anyway, and if both the owner before and the
        // field hold a lot other than the new one. In all other cases the field keeps its own
        // value.
        if (!m_request.asksForLots || field.FClass != modFields::Lot || isAsked(field, field.ValueTexts) ||
            former == m_ownerBefore.end() || !isOther(*former) || !isOther(field) || hasStayed(field))
            return false;
        const modFields::KeepFieldSet asked; // windows go on reading
        return VarnekLan::ShowMessage(u"MaterialOfNewLot"_s, m_request.owner, field.firstValue(),
                                      lot.first()) == VarnekLan::Yes;
    }

    // Pieces of several lots were made of this one: somebody has said so, and isn't asked again.
    bool hasStayed(const Field &field) const {
        constexpr int farEnough = 1000; // the machine's history is long
        // Takes the latest 1000 records of this owner on the machine up to the given time. They
        // are the base for the join below, which would otherwise run through the whole history.
        const QString latest = u"SELECT Id,Id2 FROM z9tsio WHERE %1 AND Id_Prod=%2 ORDER BY MachDate DESC "
                               "LIMIT %3"_s.arg(machineUntil(m_request.machine, StampOf(m_request.machDate)),
                                                sqlText(m_request.owner), QString::number(farEnough));
        // From the records that carry the present value it goes to the records they belong to and
        // collects their differing values of the same variable. Two are enough to know that there
        // are several, hence the limit.
        const auto lots = edb().query(
            u"SELECT DISTINCT p.Val FROM (%1) t JOIN z9prfi v ON v.Id2=t.Id JOIN z9prfi p ON p.Id2=t.Id2 AND "
            "p.Val<>v.Val JOIN z9prof f ON f.Id=p.Id_Field AND f.Var=%2 WHERE v.Id_Field=%3 AND v.Val=%4 "
            "LIMIT 2"_s.arg(latest, sqlText(field.Var), sqlText(field.Id), sqlText(field.firstValue())));
        // A failed query counts as "has stayed", so no question rests on an unknown history.
        return !lots || lots->rowCount() > 1;
    }

    bool isAsked(const Field &field, const QStringList &found) const {
        if (m_request.isPlanned && field.FClass == modFields::Lot)
            return false; // who makes the pieces knows it
        // A confirmation counts only for inherited requests and only if there is a value that
        // could have been confirmed.
        const bool isConfirmed = m_request.inherits && m_request.isConfirmed && !found.isEmpty();
        switch (field.Mandat) {
        case IfEmpty:
            return found.value(0).isEmpty();
        case Always:
            return !isConfirmed;
        case WithOrderOrOutput:
            // Such a field is asked when order or output fields are handled, not when the input
            // fields or all kinds are.
            return m_request.kind != modFields::InputFields && m_request.kind != modFields::AllKinds &&
                   !m_request.skipsOrderFields;
        case Forced:
            return m_request.force && !isConfirmed;
        // AtEnd ends up here: those fields are left to askAtEnd when the production finishes.
        default:
            return false;
        }
    }

    const Field *previousOf(const Field &field) const {
        // Compared by the id of the definition, not by the variable. The pointer leads into
        // m_previous and stays valid as long as this object.
        const auto same = std::find_if(m_previous.begin(), m_previous.end(),
                                       [&](const Field &other) { return other.Id == field.Id; });
        return same == m_previous.end() ? nullptr : &*same;
    }

    bool takePrevious(int index, const Field &previous, QStringList &texts) const {
        const Field &field = modFields::fields()[index];
        texts.clear();
        // A former value that the new answers exclude isn't proposed, and the operator has to
        // choose again.
        if (!isPossible(index, previous.ValueTexts))
            return true;
        if (previous.hasValue()) {
            texts = previous.ValueTexts;
            // Goes into the set even if the question follows, so the choices and the proposal
            // already start from the former value.
            modFields::SetFieldValues(index, texts, true);
        }
        if (field.FType == AutoNumberValue)
            return previous.hasNoNumber() ||
                   (field.Mandat == WithOrderOrOutput && !m_request.skipsOrderFields);
        // Whoever planned the order wasn't asked for its lot.
        const bool isOpen = m_request.beginsOrder && field.FClass == modFields::Lot && !previous.hasValue();
        // A field that asks only when empty stays unasked even if the former record has no value:
        // it was left empty there. The lot at the beginning of an order is the exception.
        return field.Mandat != IfEmpty || isOpen;
    }

    const NewValuesRequest &m_request;
    FieldSet m_previous;
    FieldSet m_ownerBefore;
};

// The plant's add-on goes first. Without it, the field's own calculation tells what follows from the values
// before.
bool hasOwnResult(const Field &field) {
    return field.Calculated != 0 && !field.Id_Calc.isEmpty() && !hasAddOn();
}

QString ownResult(const Field &field, const QString &machDate) {
    Calcs calculation;
    // The calculation is evaluated for the machine and the time that the request's MachDate holds
    // together. WithoutStamp and StampOf take it apart.
    record::loadById(field.Id_Calc, calculation);
    modFields::FoundCycle cycle;
    const float result = modFields::CalculateFieldValues({.machine = WithoutStamp(machDate),
                                                          .dateTime = StampOf(machDate),
                                                          .variables = calculation.Vars,
                                                          .formula = calculation.Alg,
                                                          .referenceDate = StampOf(machDate)},
                                                         cycle);
    // Without an evaluation the proposal is empty, not zero, so a missing result can't be taken
    // for a measured 0.
    return cycle.isEvaluated ? localform::numberText(result, 7) : QString();
}

// What stands in the entry when the question comes. A counter hands out its next number.
QString proposalFor(const Field &field, const QString &text, const NewValuesRequest &request,
                    modFields::ReservedNumber &number) {
    const QDateTime now = Regional::SafeNow();
    // The field's own calculation has to be tried first, because the next line sends every
    // remaining calculated field to the add-on. If that has no result, the text found so far
    // stays.
    if (hasOwnResult(field))
        return ownResult(field, request.machDate);
    if (field.Calculated != 0)
        return FieldCalculate(WithoutStamp(request.machDate), field.Var, text).value_or(text);
    switch (field.FType) {
    case DateFromTodayValue:
        // These types propose the present moment and ignore the text, so a former or default date
        // never shows up as "now".
        return localform::shortDate(now);
    case TimeFromNowValue:
        return localform::shortTime(now);
    case TimeWithSecondsFromNowValue:
        return localform::longTime(now);
    case DateTimeFromNowValue:
        return localform::shortDate(now) + u' ' + localform::shortTime(now);
    case DateTimeWithSecondsFromNowValue:
        return localform::shortDate(now) + u' ' + localform::longTime(now);
    case DateValue:
    case DateTimeValue:
    case DateTimeWithSecondsValue:
        return modFields::shownText(field, text);
    case AutoNumberValue: {
        // No new number is wanted: the field's present one stays unless it is just the template.
        if (!request.nextNumbers)
            return field.hasValue() && field.firstValue() != field.Values ? field.firstValue() : text;
        // A text that differs from the template is a number already. Only the bare template, such
        // as "(LOT)000", makes the counter move on.
        if (text != field.Values)
            return text;
        number = modFields::GetNextAutoIncrementValue(field.Var);
        return number.text;
    }
    default:
        return text;
    }
}

// Dates are stored as stamps; what is one already stays.
QStringList storedTexts(QStringList texts, const Field &field) {
    for (QString &text : texts) {
        const QString stored = modFields::storedText(text, field.FType);
        // An empty result means that the text couldn't be read as the type demands or was empty
        // itself. The text is then kept instead of being lost.
        if (!stored.isEmpty())
            text = stored;
    }
    return texts;
}

} // namespace

// Nothing when the operator cancelled.
static std::optional<QStringList> askFor(int index, const QStringList &texts,
                                         const NewValuesRequest &request) {
    const modFields::FieldChoices choices =
        modFields::FilterFieldChoices(index, WithoutStamp(request.machDate));
    // A copy, so that the narrowed value list holds for this question only and the field in the
    // set keeps its full one.
    Field field = modFields::fields()[index];
    field.Id_Comb = choices.valueList;
    modFields::ReservedNumber number;
    // A multiple choice needs all its texts to tick them; every other type has one entry and uses
    // the first text alone.
    const QStringList proposal = field.FType == MultipleChoiceValue
                                     ? texts
                                     : QStringList(proposalFor(field, texts.value(0), request, number));
    const auto answer = modGUI_Uti::AskFieldValue(request.owner, field, proposal, choices.shownTexts(),
                                                  request.title, request.subject);
    // A reserved number goes back when the operator cancels or enters something else. If none was
    // reserved, its record id is empty and the call does nothing.
    if (!answer || answer->value(0) != number.text)
        modFields::ReturnAutoIncrementValue(number);
    if (!answer)
        return {};
    QStringList values;
    for (const QString &text : *answer)
        values << choices.valueOf(text);
    return values;
}

// Then nobody knows what to ask for.
static bool tellUnread(const Answers &answers = {}) {
    // Tells the user about the lost connection, so callers only have to stop.
    const bool isUnread = modFields::fieldsState().isUnread || !answers.areAll();
    if (isUnread)
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    return isUnread;
}

bool AskFields(const NewValuesRequest &request, EnteredValues &entered) {
    entered.clear();
    // Created before the first load, so that the queries from here on are covered when tellUnread
    // checks it.
    const Answers answers;
    modFields::SetFieldOwner(request);
    if (request.reload)
        modFields::LoadOwnerFieldDefs(request.definitions, request.owner, request.owner2, request.kind,
                                      WithoutStamp(request.machDate));
    if (request.inherits && !request.previousRecord.isEmpty()) {
        // The inherited lists are filled from the former record before Proposals is built, because
        // its found() reads them through GetGenericValues.
        modFields::LoadFieldValues(u"ProF"_s, u"PrFi"_s, request.previousRecord, {.matching = true});
        LoadGenericFields();
    }
    const Proposals proposals(request);
    // With definitions or values missing, the questions would be incomplete and defaults might
    // pass for real values, so nothing is asked.
    if (tellUnread(answers))
        return false;
    bool hasAnswers = false; // a result that was kept no longer fits then
    for (int i = 0; i < modFields::fields().size(); ++i) {
        QStringList texts;
        // Must run in the order of the set: each step puts its values into the set, and the next
        // field's choices depend on them.
        const bool mustAsk = proposals.prepare(i, texts);
        const Field &prepared = modFields::fields()[i];
        // A calculated value may depend on answers given just now, so it is worked out again after
        // the first question. What was typed for the field itself still goes before it.
        if (hasAnswers && hasOwnResult(prepared) && !modFields::answerFor(prepared, request.typed))
            texts = QStringList(ownResult(prepared, request.machDate));
        if (mustAsk && !FieldTypeName(prepared.FType).isEmpty()) {
            const auto answer = askFor(i, texts, request);
            // On a cancel, entered still holds the fields handled so far; only the result false
            // tells that it is incomplete.
            if (!answer)
                return false;
            texts = *answer;
            hasAnswers = true;
            // A planned record has no real measurement yet, so its values aren't checked against
            // limits.
            for (const QString &text : request.isPlanned ? QStringList() : texts)
                CheckMeasureValue(request.owner, request.machDate, modFields::fields()[i].Var, text);
        }
        // Fetched again from the set, because the question may have opened windows that read other
        // fields meanwhile.
        Field &field = modFields::fields()[i];
        field.ValueTexts = storedTexts(texts, field); // the choices of the next fields depend on it
        // A field without a text is entered with one empty text, so that InsertFieldValues finds
        // an answer and doesn't fall back to the default.
        entered.append(
            {field.Id, field.Var, field.ValueTexts.isEmpty() ? QStringList(QString()) : field.ValueTexts});
    }
    return true;
}

EnteredValues ValuesOf(const QStringList &records, const NewValuesRequest &request) {
    EnteredValues values;
    // The base part of the request is copied, since the record is changed in each round.
    // PrepareOwnerFields loads that record into the current set, which afterwards belongs to the
    // last one read.
    modFields::FieldsRequest source = request;
    for (const QString &record : records) {
        if (record.isEmpty())
            continue;
        source.record = record;
        modFields::PrepareOwnerFields(source);
        for (const Field &field : std::as_const(modFields::fields())) {
            // The first record with a value for a field wins, so the order of the records is their
            // priority.
            if (field.hasValue() && !modFields::answerFor(field, values))
                values.append({field.Id, field.Var, field.ValueTexts});
        }
    }
    return values;
}

bool hasOwnValue(const Field &material, const FieldSet &pieces) {
    // True also when the pieces don't have the variable at all. An empty value of the material is
    // never its own.
    const auto theirs = std::ranges::find(pieces, material.Var, &Field::Var);
    return material.hasValue() && (theirs == pieces.end() || modFields::comparable(theirs->ValueTexts) !=
                                                                 modFields::comparable(material.ValueTexts));
}

static bool insertValue(const NewValuesRequest &request, const Field &field, const QString &text) {
    PrFi value;
    value.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    value.MachDate = request.machDate;
    value.Id2 = request.record;
    value.Id_Field = field.Id;
    // Results of inspections are converted to their stored form here; all other values must arrive
    // in it already, as AskFields delivers them.
    value.Val = request.values == u"CtFi" ? modFields::resultText(text, field.FType) : text;
    value.Id_Author = program().person.Id;
    value.Created = GetNowStamp();
    ChangeRecord insertion = ChangeRecord::insert(request.values);
    record::addValues(insertion, value);
    return VarnekCom::SendChange(u"New "_s + request.values + u' ' + value.Id, insertion);
}

bool InsertFieldValues(const NewValuesRequest &request, const EnteredValues &entered) {
    if (request.reload)
        modFields::LoadOwnerFieldDefs(request.definitions, request.owner, request.owner2, request.kind,
                                      WithoutStamp(request.machDate));
    // An unread set looks like one without fields, and the end of this function would then report
    // success without storing anything.
    if (modFields::fieldsState().isUnread)
        return false;
    const auto insertAll = [&] {
        for (int i = 0; i < modFields::fields().size(); ++i) {
            const Field &field = modFields::fields()[i];
            // Fields missing from the entered values get their default. An answer with an empty
            // list inserts no record at all, one with an empty text inserts an empty value.
            const QStringList texts =
                modFields::answerFor(field, entered).value_or(QStringList(field.Values));
            // Each text becomes a record of its own, so a multiple choice has several. The first
            // refusal ends the whole insertion.
            if (!std::ranges::all_of(texts,
                                     [&](const QString &text) { return insertValue(request, field, text); }))
                return false;
            // Brings the current set in line with what was just written.
            modFields::SetFieldValues(i, texts);
        }
        return true;
    };
    return modFields::fields().isEmpty() || runInTransaction(insertAll);
}

bool ReplaceFieldValues(const NewValuesRequest &request, const EnteredValues &entered) {
    // Deleting and inserting belong together: without the common transaction a failed insertion
    // would leave the record without values. The deletion has to come first, or it would remove
    // the new values too.
    return runInTransaction([&] {
        return modFields::DeleteOwnerFieldValues(request.values, request.record) &&
               InsertFieldValues(request, entered);
    });
}

// --- The end of a production

// Those fields of one input or output; false when the operator cancelled.
static bool askAtEnd(const tsio &movement, QList<FinishAnswer> &answers) {
    modFields::PrepareOwnerFields({.owner = movement.Id_Prod,
                                   .record = movement.Id,
                                   .kind = modFields::InputFields,
                                   .machine = movement.Machine()});
    if (tellUnread())
        return false;
    for (const Field &field : std::as_const(modFields::fields())) {
        if (field.Mandat != AtEnd)
            continue;
        // Proposes what the record holds, or the default if there is nothing, in the form the user
        // reads. storedTexts turns the answer back before it is kept.
        QStringList known = field.ValueTexts.isEmpty() ? QStringList(field.Values) : field.ValueTexts;
        for (QString &text : known)
            text = modFields::shownText(field, text);
        const auto answer = modGUI_Uti::AskFieldValue(movement.Id_Prod, field, known, {},
                                                      VarnekLan::TranslateText(u"cmdProdChange"_s));
        if (!answer)
            return false;
        answers.append({movement.Id, field.Id, field.Var, storedTexts(*answer, field)});
    }
    return true;
}

bool AskFieldsOnFinish(const QString &machine, const QString &product, const QString &dateTime,
                       QList<FinishAnswer> &answers, bool &cancelled) {
    answers.clear();
    cancelled = false;
    const QString production = modMain::GetMachineActiveProduction(machine, dateTime).Id;
    if (production.isEmpty()) {
        VarnekCom::SendTrace(u"OnFinishFields_GUI"_s, u"No active production record found for process "_s +
                                                          machine + u" at "_s + dateTime);
        // Without an active production there is nothing to ask, which is no obstacle to finishing,
        // so the result is true.
        return true;
    }
    // askAtEnd loads the fields of each movement into the current set; this brings the caller's
    // set back at the end.
    const modFields::KeepFieldSet others;
    for (const tsio &movement :
         record::load<tsio>({.table = u"TSIO"_s, .where = u"Id2="_s + sqlText(production)})) {
        // An empty product stands for all inputs and outputs of the production.
        if (!product.isEmpty() && movement.Id_Prod != product)
            continue;
        if (!askAtEnd(movement, answers)) {
            // An unread database arrives here like a cancel by the operator. Answers collected
            // before it remain in the list.
            cancelled = true;
            return false;
        }
    }
    // True if no field had to be asked. Otherwise at least one answer must hold a list that isn't
    // empty.
    return answers.isEmpty() || std::any_of(answers.begin(), answers.end(), [](const FinishAnswer &answer) {
               return !answer.values.isEmpty();
           });
}

// --- Definitions and measures

bool CopyMissingFieldDefs(const QString &owner, const QString &machine) {
    // Expects the fields to be copied in the current set. The owner's definitions are loaded only
    // to collect their variables; after PopFieldSet the loop runs over the set that is current
    // again, so the two steps can't change places.
    modFields::LoadOwnerFieldDefs(u"ProF"_s, owner, {}, modFields::AllKinds, machine);
    QSet<QString> variables;
    for (const Field &field : std::as_const(modFields::fields()))
        variables.insert(field.Var);
    modFields::PopFieldSet();
    for (int i = 0; i < modFields::fields().size(); ++i) {
        const Field &field = modFields::fields()[i];
        // A variable that the owner already has is left alone, even if its definition differs. An
        // empty id from CopyFieldDef means that the copy failed, and copies made before it stay.
        if (variables.contains(field.Var) || !modFields::CopyFieldDef(field, owner, i).isEmpty())
            continue;
        record::tellRefused(u"ProF"_s);
        return false;
    }
    return true;
}

void CheckMeasureValue(const QString &product, const QString &machDate, const QString &variable,
                       const QString &value) {
    // The check is a hook that need not be set, and an empty value is no measurement.
    if (modFields::checkMeasure && !value.isEmpty())
        modFields::checkMeasure(product, WithoutStamp(machDate), variable, value,
                                {.stamp = StampOf(machDate)});
}

} // namespace modFieldsGen

namespace modGUI_Uti {

static QString promptFor(const QString &product, const Field &field, const QString &subject) {
    // The description is looked up in the language of the person logged in. If there is none, the
    // product isn't mentioned at all.
    const QString description =
        VarnecPDB::LookupFieldValue(u"Prod"_s, u"Id="_s + product, u"Desc_"_s + program().person.Lang);
    QString about = subject;
    if (!description.isEmpty()) {
        // With the subject "Order 5", the product "P1" and the description "Bolt", the first line
        // reads "Order 5 - P1 - Bolt". Without a subject the translated word for product takes its
        // place. The field's own description follows on a new line.
        about += subject.isEmpty() ? VarnekLan::TranslateText(u"Product"_s) + u": "_s : u" - "_s;
        about += product + u" - "_s + description;
    }
    return about + (about.isEmpty() ? QString() : u"\r\n"_s) + field.Desc + u": "_s;
}

std::optional<QStringList> AskFieldValue(const QString &product, const Field &field,
                                         const QStringList &proposal, const QStringList &choices,
                                         const QString &title, const QString &subject) {
    // Locked fields and programs without a keypad accept the proposal as the answer, so callers
    // can't tell this from a confirmed entry. Counters are excepted, because their number may
    // still have to be fetched.
    if ((field.Locked != 0 && field.FType != AutoNumberValue) || !modFieldsGen::keypad)
        return proposal;
    const bool isRequired = field.Mandat == modFieldsGen::Always;
    const QString proposed = proposal.value(0);
    // A counter that has only its template has no number: the keypad fetches the one that must be there.
    const bool lacksNumber = isRequired && field.FType == AutoNumberValue && proposed == field.Values;
    const modFields::KeepFieldSet asked; // windows go on reading while the keypad waits
    // The single proposal and the whole list of chosen texts both go along, since a multiple
    // choice needs the list. No result means that the operator cancelled.
    return modFieldsGen::keypad({.prompt = promptFor(product, field, subject),
                                 .title = title,
                                 .type = field.FType,
                                 .variable = field.Var,
                                 .proposal = lacksNumber ? QString() : proposed,
                                 .chosen = proposal,
                                 .valueList = field.Id_Comb,
                                 .choices = choices,
                                 .maxLength = field.MaxLength,
                                 .mandatory = isRequired});
}

} // namespace modGUI_Uti

/*
 * Gives out the next number of a counter and stores it in the database before anybody sees it.
 * GetNextAutoIncrementValue takes a lock for the variable and lets a Counter work inside a
 * transaction: find the record given out last, find the largest number in use, add one, store.
 * Template joins the digits with the value of another field, which it reads from the current set,
 * so that field must be filled before. ReturnAutoIncrementValue puts the former text back when the
 * number isn't used.
 */
#include "data/fields/fieldNumbers.h"

#include "core/common/Evaluator.h"
#include "core/common/modCommon.h"
#include "core/db/NamedLock.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/fields/Comv.h"
#include "data/fields/FieldSet.h"
#include "data/fields/PrFi.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace modFields {
namespace {

// "(LOT)000": the value of another field and the first number behind it, or the other way round.
struct Template {
    explicit Template(const QString &text) {
        // With LOT holding "L7", "(LOT)000" gives the value "L7", the first number "000" and
        // isPrefix true. A text without a reference leaves all members empty, and the counter then
        // works with digits alone.
        const auto reference = modCommon::ExtractDelimited(text, u"("_s, u")"_s);
        if (!reference || reference->inner.isEmpty())
            return;
        variable = reference->inner;
        isPrefix = reference->atStart;
        for (const Field &field : std::as_const(fields())) {
            if (field.Var == variable) {
                value = field.firstValue();
                break;
            }
        }
        // Without a value of the other field there is no first number either, and counting starts
        // from "0".
        if (!value.isEmpty())
            firstNumber = reference->rest;
    }

    QString numberOf(const QString &text) const {
        // Cuts by length alone and doesn't check that the value is really there: with "L7", both
        // "L7012" and "X9012" give "012". Callers must compare or select by the value themselves.
        // A text shorter than the value leaves nothing, which isDigits refuses.
        return isPrefix ? text.mid(value.size()) : text.chopped(std::min(value.size(), text.size()));
    }
    QString withNumber(const QString &number) const { return isPrefix ? value + number : number + value; }

    QString variable;
    QString value;
    QString firstNumber;
    bool isPrefix = true;
};

bool isDigits(const QString &text) {
    return !text.isEmpty() && std::all_of(text.begin(), text.end(), [](QChar character) {
        return character >= u'0' && character <= u'9';
    });
}

// Of any length; leading zeros stay.
QString increased(QString digits) {
    // Adds by carrying from the right, so no integer type limits the length: "099" becomes "100".
    // Only when all digits are nines does the text grow, from "999" to "1000".
    for (qsizetype i = digits.size(); i-- > 0;) {
        if (digits[i] != u'9') {
            digits[i] = QChar(digits[i].unicode() + 1);
            return digits;
        }
        digits[i] = u'0';
    }
    return u'1' + digits;
}

QString withoutLeadingZeros(const QString &digits) {
    const auto first = std::find_if(digits.begin(), digits.end(), [](QChar digit) { return digit != u'0'; });
    // At least one digit remains: "000" becomes "0".
    return first == digits.end() ? u"0"_s : digits.mid(first - digits.begin());
}

// A counter of one variable. Everything here happens while no other station counts it.
class Counter {
public:
    Counter(const QString &variable, const QString &numberTemplate, const QString &valueList)
        : m_variable(variable), m_templateText(numberTemplate), m_template(numberTemplate),
          m_conditions(Comv::Load(valueList)) {}

    // The next number, stored; false when that is not possible.
    bool reserve(ReservedNumber &number) {
        // No result means that the query failed, and nothing may be given out then. A Last with an
        // empty id is a valid answer: the counter has no record yet.
        const std::optional<Last> last = lastNumber();
        const std::optional<QString> largest = last ? largestNumber(*last) : std::nullopt;
        if (!largest)
            return false;
        const QString next = increased(*largest);
        // Behind or before a value the width is kept: "009" becomes "010" and, with "L7", "L7010".
        // Without a value the zeros go, and "010" is given out as "10".
        number.text = m_template.withNumber(m_template.value.isEmpty() ? withoutLeadingZeros(next) : next);
        number.recordId = last->id;
        // This is what ReturnAutoIncrementValue writes back. For a new record it is the largest
        // number found, so that the record still holds a countable text after a return.
        number.former = last->id.isEmpty() ? m_template.withNumber(*largest) : last->text;
        return store(number);
    }

private:
    // What was given out last. It stands beside the definition, once for each value of the other field: when
    // that one comes back after months, its records are history.
    struct Last {
        QString id = {}; // empty: none yet
        QString text = {};
        QString modified = {};
    };
    std::optional<Last> lastNumber() const {
        // The definition with an empty Id2 belongs to the counter itself, not to an owner. Its
        // newest record with the present value of the other field comes first.
        const auto rows =
            edb().query(u"SELECT v.Id,v.Val,v.Modified FROM z9prfi v JOIN z9prof d ON d.Id=v.Id_Field WHERE "
                        "d.Var=? AND d.Id2='' AND %1 ORDER BY v.Id DESC"_s.arg(hasValue()),
                        {m_variable, m_template.value});
        if (!rows)
            return std::nullopt;
        for (int row = 0; row < rows->rowCount(); ++row) {
            // The value may also begin a longer one: with "L7", the text "L7-A12" is selected too,
            // but its rest isn't digits, so the row is skipped.
            if (isDigits(m_template.numberOf(rows->text(row, 1))))
                return Last{rows->text(row, 0), rows->text(row, 1), rows->text(row, 2)};
        }
        return Last();
    }

    // The number that was given out last was the largest one then, and there may be a million by now. A day
    // for those that come late.
    QString whereLargestIs(const Last &last) const {
        // With conditions, the number given out last says nothing about the largest one that meets
        // them, so all records are searched. An empty time of change, as left by a returned
        // number, has the same effect.
        if (!m_conditions.isEmpty() || last.modified.isEmpty())
            return u"TRUE"_s;
        // The limit lies 86400 seconds before the last change. Record ids are compared with a
        // stamp here, so this relies on ids that sort by their time. The counter's own record is
        // named separately, because its id can be much older than its last change.
        return u"(v.Id>=%1 OR v.Id=%2)"_s.arg(sqlText(VarnekUtiCommon::StampAfter(last.modified, -86'400)),
                                              sqlText(last.id));
    }

    // With the value as a parameter.
    QString hasValue() const {
        // An empty value compares zero characters, which fits every text, so a counter without
        // another field needs no query of its own.
        return (m_template.isPrefix ? u"LEFT(v.Val,%1)=?"_s : u"RIGHT(v.Val,%1)=?"_s)
            .arg(m_template.value.size());
    }

    // Its digits alone. The first one to count from when there is none yet; nothing without an answer.
    std::optional<QString> largestNumber(const Last &last) const {
        constexpr int page = 100;
        // SQL counts characters from 1: behind a value of two characters the digits begin at the
        // third.
        const QString digits = m_template.isPrefix
                                   ? u"SUBSTRING(v.Val,%1)"_s.arg(m_template.value.size() + 1)
                                   : u"LEFT(v.Val,CHAR_LENGTH(v.Val)-%1)"_s.arg(m_template.value.size());
        for (int from = 0;; from += page) {
            // Sorted as numbers, since as text "999" would come before "1000". The cast also
            // accepts texts that merely begin with digits, so each row is checked again below.
            // Pages keep the usual case short, where one of the first rows already fits.
            const auto rows =
                edb().query(u"SELECT v.Val FROM z9prfi v JOIN z9prof d ON d.Id=v.Id_Field WHERE d.Var=? AND "
                            "%1 AND %2 ORDER BY CAST(%3 AS UNSIGNED) DESC,v.Val DESC LIMIT %4 OFFSET %5"_s
                                .arg(hasValue(), whereLargestIs(last), digits)
                                .arg(page)
                                .arg(from),
                            {m_variable, m_template.value});
            if (!rows)
                return std::nullopt;
            for (int row = 0; row < rows->rowCount(); ++row) {
                const QString text = rows->text(row, 0);
                if (isDigits(m_template.numberOf(text)) && meetsConditions(text))
                    return m_template.numberOf(text);
            }
            // A page that isn't full was the last one, and no record fitted. Counting then starts
            // from the template's first number, so "000" leads to "001" as the first one given
            // out.
            if (rows->rowCount() < page)
                return isDigits(m_template.firstNumber) ? m_template.firstNumber : u"0"_s;
        }
    }

    bool meetsConditions(const QString &text) const {
        Evaluator evaluator;
        return std::all_of(m_conditions.begin(), m_conditions.end(), [&](QString condition) {
            // The candidate stands in for its own variable and the value of the other field for
            // the other one. An empty condition counts as met; one that can't be evaluated counts
            // as not met, and the search goes on with the next smaller number.
            condition = modCommon::FillQuotedNames(condition, m_variable, {text});
            if (!m_template.value.isEmpty())
                condition = modCommon::FillQuotedNames(condition, m_template.variable, {m_template.value});
            double result = 0;
            QString error;
            return condition.isEmpty() ||
                   (evaluator.Evaluate(condition, result, error) == Evaluator::NoError && result != 0);
        });
    }

    bool store(ReservedNumber &number) const {
        const QString definition = counterDefinition();
        if (definition.isEmpty())
            return false;
        // An existing record is overwritten, so a value of the other field keeps one counter
        // record. Its new time of change moves the limit of the next search.
        if (!number.recordId.isEmpty())
            return record::sendUpdate<PrFi>(number.recordId,
                                            ChangeRecord::update(u"PrFi"_s)
                                                .setKey(u"Id_Field"_s, definition)
                                                .setKey(u"Id2"_s, {})
                                                .set(u"Val"_s, number.text)
                                                .set(u"Id_Mod"_s, program().person.Id)
                                                .set(u"Modified"_s, VarnekUtiCommon::GetNowStamp()));
        PrFi value;
        // The new id also goes into the number, because ReturnAutoIncrementValue finds the record
        // by it.
        value.Id = number.recordId = newId();
        value.Id_Field = definition;
        value.Val = number.text;
        value.Id_Author = program().person.Id;
        value.Created = VarnekUtiCommon::GetNowStamp();
        return record::sendNew(value);
    }

    QString counterDefinition() const {
        const auto found =
            edb().query(u"SELECT Id FROM z9prof WHERE Var=? AND Id2='' LIMIT 1"_s, {m_variable});
        if (!found)
            return {};
        if (found->rowCount() > 0)
            return found->text(0, 0);
        // The first number of a variable also creates the definition that the counter records hang
        // on. An empty result tells store to give up.
        ProF definition;
        definition.Id = newId();
        definition.Var = m_variable;
        definition.Values = m_templateText;
        return record::sendNew(definition) ? definition.Id : QString();
    }

    static QString newId() { return modCommon::MakeUniqueName(program().device.CurrentDeviceId); }

    QString m_variable;
    QString m_templateText;
    Template m_template;
    QStringList m_conditions;
};

} // namespace

ReservedNumber GetNextAutoIncrementValue(const QString &variable) {
    // Owners may define the same variable several times; the first by owner and order supplies the
    // template and the value list for all.
    const auto definition = edb().query(
        u"SELECT `Values`,Id_Comb FROM z9prof WHERE Var=? AND Id2<>'' ORDER BY Id2,`Order` LIMIT 1"_s,
        {variable});
    // An unknown variable gives an empty number without a message. A failed query goes on to the
    // refusal below instead.
    if (definition && definition->rowCount() == 0)
        return {};
    // One lock for each variable, taken before the transaction begins and held until after it has
    // ended. Otherwise another station could read the largest number before this one is stored.
    const NamedLock lock(u"counter "_s + variable);
    ReservedNumber number;
    const bool isStored =
        definition && lock && runInTransaction([&] {
            return Counter(variable, definition->text(0, 0), definition->text(0, 1)).reserve(number);
        });
    if (isStored)
        return number;
    record::tellRefused(VarnekLan::TranslateText(u"cmdFields"_s));
    return {};
}

bool IsCounterText(const QString &variable, const QString &text) {
    if (isDigits(text))
        return true;
    const FieldSet &set = fields();
    const auto counter = std::find_if(set.begin(), set.end(), [&](const Field &field) {
        return field.FType == VarnekUtiCommon::AutoNumberValue && field.Var == variable;
    });
    if (counter == set.end())
        return false;
    // Putting the text together again proves that the value is there: with "L7", "X9012" gives
    // "012" and then "L7012", which differs, so it is refused.
    const Template form(counter->Values);
    return isDigits(form.numberOf(text)) && form.withNumber(form.numberOf(text)) == text;
}

// The former one needn't be the largest any more: without a time of change the next search is for all.
void ReturnAutoIncrementValue(const ReservedNumber &number) {
    if (number.recordId.isEmpty())
        return;
    // The condition on Val makes this harmless after a later number: the record no longer holds
    // this text, and nothing is changed.
    VarnekCom::SendChange(u"Upd PrFi "_s + number.recordId, ChangeRecord::update(u"PrFi"_s)
                                                                .set(u"Val"_s, number.former)
                                                                .set(u"Modified"_s, QString())
                                                                .where(u"Id"_s, number.recordId)
                                                                .where(u"Val"_s, number.text));
}

} // namespace modFields

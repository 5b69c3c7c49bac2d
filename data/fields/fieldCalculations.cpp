/*
 * Evaluates the formulas of calculated fields and finds the factors that weigh quantities.
 * CalculateFieldValues makes sure that the calculations named by the set's fields are loaded, then
 * lets a Formula put the field values into the text and hand it to the Evaluator, which also
 * yields cycle time and quantity. The factor functions combine the equivalence of a machine and
 * product with the value of a factor field, either as stored for a record or as entered in the
 * current set. Calculations and equivalences are kept between calls.
 */
#include "data/fields/fieldCalculations.h"

#include "core/common/Evaluator.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "data/fields/Calcs.h"
#include "data/fields/fieldChecks.h"
#include "data/fields/fieldTexts.h"
#include "data/people/Tspe.h"
#include "data/recordsById.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace modFields {
namespace {

QString numberText(float number) {
    return localform::numberText(number, 7);
}

// One formula over a set. A field that is calculated itself gives its result, one level deep.
class Formula {
public:
    // Set, calculation and known calculations are held by reference or pointer and must outlive
    // the object. The cycle is copied, so evaluate may write its result into the very object that
    // was passed as known.
    Formula(const FieldSet &fields, const Calculation &calculation, const FoundCycle &known,
            const QHash<QString, Calcs> *calculations)
        : m_fields(fields), m_calculation(calculation), m_cycle(known), m_calculations(calculations) {}

    float evaluate(FoundCycle &cycle) {
        QStringList values;
        // One value for each name in the same order, because FillQuotedNames gets both lists side
        // by side. Upper case matches the names that valueOf compares.
        for (const QString &variable : m_calculation.variables.toUpper().split(u','))
            values << valueOf(variable);
        Evaluator evaluator;
        double result = 0;
        QString error;
        const bool isGood = evaluator.Evaluate(modCommon::FillQuotedNames(m_calculation.formula,
                                                                          m_calculation.variables, values),
                                               result, error) == Evaluator::NoError;
        cycle.isEvaluated = isGood;
        if (isGood)
            cycle.isDatesBased = evaluator.BolDatesBased();
        // A result of 0.5 gives a cycle time of 2 for a quantity of 1. Zero has no reciprocal, so
        // the cycle found so far stays.
        if (isGood && evaluator.BolDatesBased() && result != 0) { // the time that one piece took
            m_cycle.cycleTime = float(1 / result);
            m_cycle.cycleQuantity = 1;
            m_isTimeFound = m_isQuantityFound = true;
        }
        cycle.cycleTime = m_cycle.cycleTime;
        cycle.cycleQuantity = m_cycle.cycleQuantity;
        // Both must have come from a field, a cycle variable or the result; values that the caller
        // merely passed in don't count.
        cycle.bothKnown = m_isTimeFound && m_isQuantityFound;
        // A formula that fails also gives 0; isEvaluated tells it from a real zero.
        return isGood ? float(result) : 0;
    }

private:
    QString valueOf(const QString &variable) {
        for (const Field &field : m_fields) {
            const QString name = field.Var.toUpper();
            // Cycle fields are picked up on the way to the wanted one, even if the formula doesn't
            // name them. The search ends at the first match, so those behind it aren't seen in
            // this pass.
            takeCycle(field, name, u"CYCLET"_s, m_cycle.cycleTime, m_isTimeFound);
            takeCycle(field, name, u"CYCLEQ"_s, m_cycle.cycleQuantity, m_isQuantityFound);
            if (name != variable)
                continue;
            const QString text = field.ValueTexts.isEmpty() ? QString() : textOf(field);
            // A number without a text counts as zero, while an empty date stays empty.
            return text.isEmpty() && !isDateType(field.FType) ? u"0"_s : text;
        }
        if (variable == u"DATEASREF")
            return m_calculation.referenceDate;
        if (variable == u"CREATED")
            return m_fields.value(0).Created;
        if (variable == u"NUMOPERS")
            return personsText();
        // Reached only when no field has this name: a field of the set goes before the built-in
        // variables. What is known of the cycle so far stands in.
        if (variable == u"CYCLET") {
            m_isTimeFound = true;
            return numberText(m_cycle.cycleTime);
        }
        if (variable == u"CYCLEQ") {
            m_isQuantityFound = true;
            return numberText(m_cycle.cycleQuantity);
        }
        return u"0"_s;
    }

    void takeCycle(const Field &field, const QString &name, const QString &wanted, float &value,
                   bool &isFound) {
        // The first field with a text wins; later ones of the same name don't replace it.
        if (isFound || name != wanted || field.ValueTexts.isEmpty())
            return;
        const QString text = textOf(field);
        if (text.isEmpty())
            return;
        value = Regional::CSafeSng(text);
        isFound = true;
    }

    QString textOf(const Field &field) {
        const auto found = m_calculations ? m_calculations->find(field.Id_Calc.toUpper())
                                          : QHash<QString, Calcs>::const_iterator();
        if (!m_calculations || found == m_calculations->end())
            return field.firstValue();
        Calculation inner = m_calculation;
        inner.variables = found->Vars;
        inner.formula = found->Alg;
        FoundCycle ignored = m_cycle;
        // The inner formula gets no calculations and so reads plain field values. That ends the
        // nesting after one level, even if two calculations refer to each other. Its cycle is
        // dropped, so that it doesn't overwrite the outer one.
        return numberText(Formula(m_fields, inner, m_cycle, nullptr).evaluate(ignored));
    }

    QString personsText() const {
        const QString persons = m_calculation.persons
                                    ? *m_calculation.persons
                                    : Tspe().ProcessActPersons(m_calculation.machine, m_calculation.dateTime);
        // Counts the commas: "12,15,20" gives 3, and an empty list still counts as one person.
        return QString::number(persons.count(u',') + 1);
    }

    const FieldSet &m_fields;
    const Calculation &m_calculation;
    FoundCycle m_cycle;
    const QHash<QString, Calcs> *m_calculations; // nullptr: within another calculation
    bool m_isTimeFound = false;
    bool m_isQuantityFound = false;
};

} // namespace

float CalculateFieldValues(const Calculation &calculation, FoundCycle &cycle, const FieldSet &set) {
    static VarnecPDB::Kept<QHash<QString, Calcs>> known({u"Calc"_s}); // figures ask for thousands of records
    const auto calculations = known.now();
    QStringList ids;
    for (const Field &field : set) {
        // The key is in upper case, as in textOf. An id that isn't found there leaves the field
        // with its entered value.
        if (!field.Id_Calc.isEmpty() && !calculations->contains(field.Id_Calc.toUpper()))
            ids << field.Id_Calc;
    }
    calculations->insert(record::loadByIds<Calcs>(ids));
    return Formula(set, calculation, cycle, &*calculations).evaluate(cycle);
}

// --- Factors

// Of a product on a machine, as long as neither is changed.
static double keptEquivalence(const QString &machine, const QString &product) {
    static VarnecPDB::Kept<QHash<QString, double>> factors({u"MaPr"_s, u"Prod"_s});
    const auto known = factors.now();
    const QString pair = machine + u'-' + product;
    if (const auto kept = known->constFind(pair); kept != known->constEnd())
        return *kept;
    // The inner select of one constant gives a row even when neither record exists. The pair's
    // record goes before the product's as soon as it exists, whatever its factor is.
    const auto rows = edb().query(u"SELECT m.Id,m.Equiv,p.Equiv FROM (SELECT 1) one LEFT JOIN z9mapr m ON "
                                  "m.Id=? LEFT JOIN z9prod p ON p.Id=?"_s,
                                  {pair, product});
    requireAnswer();
    enum Column { PairId, OfPair, OfProduct };
    const double factor = rows->utf8(0, rows->isNull(0, PairId) ? OfProduct : OfPair).toDouble();
    known->insert(pair, factor);
    return factor;
}

double GetEquivalenceFactor(const QString &machine, const QString &product, const QString &standard,
                            const QString &record, bool useEquivalence) {
    const double factor = useEquivalence ? keptEquivalence(machine, product) : 1;
    return record.isEmpty() ? factor : ReadFactorFieldValue(product, standard, record, factor);
}

static double factorOf(const QString &text) {
    const double factor = Regional::CSafeDbl(text);
    return factor == 0 ? 1 : factor;
}

double withFactor(double equivalence, const QString &factor) {
    // Equivalence 2 and factor "3" give 6; equivalence 0 counts as 1 and gives 3. An empty or zero
    // factor leaves the equivalence as it is, even 0.
    return Regional::CSafeDbl(factor) == 0 ? equivalence
                                           : factorOf(factor) * (equivalence == 0 ? 1 : equivalence);
}

double EnteredFactor() {
    const Field *chosen = nullptr;
    for (const Field &field : std::as_const(fields())) {
        // A standard's field replaces a product's, wherever it stands in the set.
        if (field.FClass == EquivalenceFactor && (!chosen || field.belongsToStandard()))
            chosen = &field;
    }
    return chosen ? factorOf(chosen->firstValue()) : 1;
}

double ReadFactorFieldValue(const QString &product, const QString &standard, const QString &record,
                            double factor) {
    // The left join also gives the fields that have no value for this record. A standard's field
    // is therefore chosen even when it is empty, and the factor passed in then stays unchanged.
    const auto rows =
        edb().query(u"SELECT d.Id2,v.Val FROM z9prof d LEFT JOIN z9prfi v ON v.Id_Field=d.Id AND v.Id2=? "
                    "WHERE d.Id2 IN (?,?) AND d.FClass=%1"_s.arg(int(EquivalenceFactor)),
                    {record, product, standard});
    requireAnswer();
    int chosen = -1;
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        const bool isStandards = !standard.isEmpty() && rows->text(row, 0) == standard;
        if (chosen < 0 || (isStandards && rows->text(chosen, 0) != standard))
            chosen = row;
    }
    return chosen < 0 ? factor : withFactor(factor, rows->text(chosen, 1));
}

} // namespace modFields

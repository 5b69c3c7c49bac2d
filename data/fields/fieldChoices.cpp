/*
 * Narrows down what a field of the current set may hold, either from the stock or from value
 * hierarchies between fields. FilterFieldChoices decides which source counts: with a linked stock
 * it asks choicesInStock, otherwise allowedByParents. Where neither has anything to say, the
 * field's own value list stays in force. RuledOut and AreAllowed use the same hierarchy to judge
 * values that are already there. All of it reads the shared current set and its owner, so both
 * must be loaded first, and the values of earlier fields must be filled in.
 */
#include "data/fields/fieldChoices.h"

#include "core/system/ProgramState.h"
#include "data/fields/FiFi.h"
#include "data/fields/fieldCalculations.h"
#include "data/fields/fieldTexts.h"
#include "data/record/productStock.h"
#include "data/record/stockFields.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace modFields {

QStringList FieldChoices::shownTexts() const {
    QStringList shown = texts;
    // Stops at the shorter list, so texts without quantities come back unchanged. A quantity of
    // zero or less gets no bracket either.
    for (qsizetype i = 0; i < std::min(texts.size(), quantities.size()); ++i) {
        if (quantities[i] > 0)
            shown[i] = AppendBracketNumber(texts[i], quantities[i]);
    }
    return shown;
}

QString FieldChoices::valueOf(const QString &shownText) const {
    // A text that isn't among the shown ones gives index -1, and value() then returns the text
    // itself. That way free input passes through unchanged.
    return texts.value(shownTexts().indexOf(shownText), shownText);
}

namespace {

// Does any value of another field narrow this one down?
bool hasParent(const Field &child) {
    const QList<FieldRelation> relations =
        record::load<FieldRelation>({.table = u"FiFP"_s, .where = u"Var="_s + sqlText(child.Var)});
    return std::any_of(relations.begin(), relations.end(), [&](const FieldRelation &relation) {
        return relation.Var == child.Var &&
               std::any_of(fields().begin(), fields().end(),
                           [&](const Field &parent) { return parent.Var == relation.Var_Parent; });
    });
}

// What the stock has, in the unit of the product on the machine. The record itself gives back what it took.
FieldChoices stockFor(int index, const QString &machine) {
    const FieldOwnerContext &owner = fieldOwner();
    // Only the fields before this one count, without the order fields: the stock is asked for what
    // goes with the answers so far.
    const VarsAndValues before = GetFieldVarsAndFirstValues(index, true);
    const StockQuestion question = {.product = owner.DefOwnerKey,
                                    .owner2 = owner.DefOwnerKey2,
                                    .variables = before.variables,
                                    .values = before.values};
    double factor = GetEquivalenceFactor(machine, owner.DefOwnerKey, {}, owner.ValueOwnerId, true);
    // A factor of zero would make the division below fail, so the quantities then stay in the unit
    // of the stock.
    if (factor == 0)
        factor = 1;
    QList<StockQuantity> records;
    for (const StockRecord::Lot &record : productStock(question.product, owner.ValueOwnerId))
        records.append({record.id, record.quantity, record.DateTime, record.isOld});
    StockTotals offered = stockByNextField(question, records, InputFields);
    for (double &quantity : offered.quantities)
        quantity = std::nearbyint(quantity / factor * 1000) / 1000;
    return {offered.keys, offered.quantities, {}};
}

bool usesStock() {
    const LinkState &link = program().link;
    return fieldOwner().StockMode && VarnekUtiCommon::IsBitSet(link.Integration, 0) &&
           !link.IntegrationURL.isEmpty();
}

// Needs an index of at least 1, because it looks at the field before. It may change the field in
// the current set: its type, or its value when there is a single lot.
FieldChoices choicesInStock(int index, const QString &machine) {
    FieldSet &set = fields();
    Field &chosen = set[index];
    const FieldChoices all{{}, {}, chosen.Id_Comb};
    const bool isNarrowed = hasParent(chosen);
    // Without a parent relation the stock is asked only when the field before has exactly one
    // value.
    if (!isNarrowed && set[index - 1].ValueTexts.size() != 1)
        return all;
    const FieldChoices offered = stockFor(index, machine);
    if (offered.texts.isEmpty()) // what the stock doesn't know can still be used
        return all;
    if (isNarrowed) {
        // Free text becomes a choice in the set itself, so whoever reads the field afterwards sees
        // a choice as well.
        if (chosen.FType == VarnekUtiCommon::TextValue)
            chosen.FType = VarnekUtiCommon::ChoiceValue;
        return offered;
    }
    // The only lot there is needs no question.
    if (offered.texts.size() == 1 && !chosen.hasValue()) {
        chosen.ValueTexts.resize(std::max<qsizetype>(1, chosen.ValueTexts.size()));
        chosen.ValueTexts[0] = offered.texts[0];
    }
    return offered;
}

// What the first of the other fields that says anything about this one allows.
QStringList allowedByParents(int index) {
    for (const Field &parent : std::as_const(fields())) {
        if (parent.ValueTexts.isEmpty())
            continue;
        // The first field with an answer decides alone; the lists of several parents are not
        // intersected. Only the first value of a parent counts.
        const QStringList allowed = FiFi::FilterUponHierarchy(fieldOwner().definitions, parent.Var,
                                                              parent.firstValue(), field(index).Var);
        if (!allowed.isEmpty())
            return allowed;
    }
    return {};
}

} // namespace

FieldChoices FilterFieldChoices(int index, const QString &machine) {
    FieldChoices choices{{}, {}, field(index).Id_Comb};
    if (index == 0) // nothing before it narrows it down
        return choices;
    if (usesStock())
        return choicesInStock(index, machine);
    // Several values in the field before give no single direction to narrow by, so the whole value
    // list is offered, except in stock mode.
    if (fields()[index - 1].ValueTexts.size() > 1 && !fieldOwner().StockMode)
        return choices;
    choices.texts = allowedByParents(index);
    // Exactly one source remains filled: the texts, or the value list when no parent restricts the
    // field.
    if (!choices.texts.isEmpty())
        choices.valueList.clear();
    return choices;
}

QList<int> RuledOut(int parent) {
    const FieldSet &set = fields();
    QList<int> ruledOut;
    for (int i = 0; i < set.size(); ++i) {
        // Passing no parent value asks whether the two variables are related at all. The verdict
        // itself comes from AreAllowed, where the first field with a say decides, which may be
        // another one than this parent.
        const bool isChild =
            i != parent && set[i].Locked == 0 &&
            !FiFi::FilterUponHierarchy(fieldOwner().definitions, set[parent].Var, std::nullopt, set[i].Var)
                 .isEmpty();
        if (isChild && !AreAllowed(i, set[i].ValueTexts))
            ruledOut << i;
    }
    return ruledOut;
}

bool AreAllowed(int index, const QStringList &texts) {
    // An empty list means no restriction, not that nothing is allowed. That is also the result for
    // the first field and whenever the stock is in use.
    const QStringList allowed = index == 0 || usesStock() ? QStringList() : allowedByParents(index);
    return allowed.isEmpty() || std::all_of(texts.begin(), texts.end(), [&](const QString &text) {
               return text.isEmpty() || allowed.contains(text);
           });
}

} // namespace modFields

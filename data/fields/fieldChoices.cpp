#include "data/fields/fieldChoices.h"

#include "core/system/ProgramState.h"
#include "data/fields/FiFi.h"
#include "data/fields/fieldCalculations.h"
#include "data/fields/fieldTexts.h"
#include "data/record/Tsst.h"
#include "data/record/tssv.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace modFields {

QStringList FieldChoices::shownTexts() const {
    QStringList shown = texts;
    for (qsizetype i = 0; i < std::min(texts.size(), quantities.size()); ++i) {
        if (quantities[i] > 0)
            shown[i] = AppendBracketNumber(texts[i], quantities[i]);
    }
    return shown;
}

namespace {

bool isParent(const Field &parent, const std::optional<QString> &value, const Field &child,
              QStringList *values = nullptr) {
    const QStringList allowed =
        FiFi::FilterUponHierarchy(fieldOwner().definitions, parent.Var, value, child.Var);
    if (values)
        *values = allowed;
    return !allowed.isEmpty();
}

// What both stocks have, in the unit of the product on the machine.
FieldChoices stockFor(int index, const QString &machine) {
    const FieldOwnerContext &owner = fieldOwner();
    const VarsAndValues before = GetFieldVarsAndFirstValues(index, true);
    const StockQuestion question = {.product = owner.DefOwnerKey,
                                    .owner2 = owner.DefOwnerKey2,
                                    .variables = before.variables,
                                    .values = before.values};
    double factor = GetEquivalenceFactor(machine, owner.DefOwnerKey, {}, owner.ValueOwnerId, true);
    if (factor == 0)
        factor = 1;
    StockTotals offered;
    const auto add = [&](const StockTotals &stock, bool alsoEmpty) {
        for (qsizetype i = 0; i < stock.keys.size(); ++i) {
            const QString text = stock.keys[i].toUpper();
            const double quantity = std::nearbyint(stock.quantities[i] / factor * 1000) / 1000;
            if (quantity != 0 || alsoEmpty || offered.keys.contains(text))
                offered.add(text, quantity);
        }
    };
    add(Tsst::FilterUponStock(question), true);
    add(tssv::FilterUponStock(question), false);
    return {offered.keys, offered.quantities, {}};
}

bool usesStock() {
    const LinkState &link = program().link;
    return fieldOwner().StockMode && VarnekUtiCommon::IsBitSet(link.Integration, 0) &&
           !link.IntegrationURL.isEmpty();
}

FieldChoices choicesInStock(int index, const QString &machine) {
    FieldSet &set = fields();
    Field &chosen = set[index];
    const FieldChoices all{{}, {}, chosen.Id_Comb};
    const bool hasParent = std::any_of(
        set.begin(), set.end(), [&](const Field &parent) { return isParent(parent, std::nullopt, chosen); });
    if (!hasParent && (index == 0 || set[index - 1].ValueTexts.size() != 1))
        return all;
    const FieldChoices offered = stockFor(index, machine);
    if (hasParent) {
        if (chosen.FType == VarnekUtiCommon::TextValue)
            chosen.FType = VarnekUtiCommon::ChoiceValue;
        return offered;
    }
    // The only lot there is needs no question.
    if (offered.texts.size() == 1 && !chosen.hasValue()) {
        chosen.ValueTexts.resize(std::max<qsizetype>(1, chosen.ValueTexts.size()));
        chosen.ValueTexts[0] = offered.texts[0];
    }
    return offered.texts.isEmpty() ? all : offered;
}

} // namespace

FieldChoices FilterFieldChoices(int index, const QString &machine) {
    FieldChoices choices{{}, {}, field(index).Id_Comb};
    if (usesStock())
        return choicesInStock(index, machine);
    const FieldSet &set = fields();
    const qsizetype before = index > 0 ? set[index - 1].ValueTexts.size() : 0;
    if (before == 0 || (before > 1 && !fieldOwner().StockMode))
        return choices;
    for (const Field &parent : set) {
        if (!parent.ValueTexts.isEmpty() &&
            isParent(parent, parent.firstValue(), set[index], &choices.texts)) {
            choices.valueList.clear();
            break;
        }
    }
    return choices;
}

} // namespace modFields

#include "data/fields/fieldChoices.h"

#include "data/fields/FiFi.h"
#include "data/fields/fieldTexts.h"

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

FieldChoices FilterFieldChoices(int index, const QString &) {
    const FieldSet &set = fields();
    FieldChoices choices{{}, {}, field(index).Id_Comb};
    const qsizetype before = index > 0 ? set[index - 1].ValueTexts.size() : 0;
    if (before == 0 || (before > 1 && !fieldOwner().StockMode))
        return choices;
    for (const Field &parent : set) {
        if (parent.ValueTexts.isEmpty())
            continue;
        choices.texts = FiFi::FilterUponHierarchy(u"ProF"_s, parent.Var, parent.firstValue(), set[index].Var);
        if (!choices.texts.isEmpty()) {
            choices.valueList.clear();
            break;
        }
    }
    return choices;
}

} // namespace modFields

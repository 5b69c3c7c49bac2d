/*
 * Checks a typed product id against what the person may see, and shows the outcome in the entry
 * and its label. Both ways out colour the two controls anew, so no colour stays behind from the
 * product before.
 */
#include "app/productEntries.h"

#include "core/common/capitals.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/colors.h"

using namespace Qt::StringLiterals;

void modMain::SetSelectPrompt(const ProductEntry &entry) {
    ui::setByName(*entry.label, u"Caption"_s, VarnekLan::TranslateText(u"CLICTOSELECT"_s));
    SetControlColors(NoProduct, entry.id, entry.label);
}

void modMain::SetControlColors(int prodType, ui::Widget *first, ui::Widget *second) {
    const int color = modCommon::PresentColor(modCommon::ProductStateColorRole(prodType));
    for (ui::Widget *control : {first, second}) {
        control->setBackColor(color);
        // Follows the back colour, because the text has to stand out against the new one.
        modGUI_Uti::SetContrastForeColor(control);
    }
}

std::optional<int> modMain::ValidateProductInput(const ProductEntry &entry, const ProductCheck &check,
                                                 quint8 *inPercent) {
    entry.id->setText(inCapitals(entry.id->text()));
    const VisibleProduct product = UserCanSeeProduct(entry.id->text(), check);
    if (!product.isFound) {
        SetSelectPrompt(entry);
        return product.isUnknown ? std::nullopt : std::optional<int>(NoProduct);
    }
    ui::setByName(*entry.label, u"Caption"_s, product.description);
    SetControlColors(product.type, entry.id, entry.label);
    // Written only for a product that was found; otherwise the caller's value stays as it was.
    if (inPercent)
        *inPercent = product.inPercent;
    return product.type;
}

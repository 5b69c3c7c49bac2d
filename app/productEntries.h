// An entry for a product's id and the label beside it, which shows the product or asks for a choice.
#pragma once
#include "data/order/productTypes.h"
#include "platform/ui/TextBox.h"

#include <optional>

namespace modMain {

// The label: any control with a caption.
struct ProductEntry {
    ui::TextBox *id;
    ui::Widget *label;
};
// Back to asking for a choice.
void SetSelectPrompt(const ProductEntry &entry);
// In the colour of a type of product; NoProduct for none.
void SetControlColors(int prodType, ui::Widget *first, ui::Widget *second);

// Shows the product that was typed, or asks for a choice. Its type; NoProduct when the person can't use such
// a one; nothing when there was no answer. Windows ask again only then, or for another product.
std::optional<int> ValidateProductInput(const ProductEntry &entry, const ProductCheck &check,
                                        quint8 *inPercent = nullptr);
inline bool isProduct(const std::optional<int> &type) {
    return type.value_or(NoProduct) != NoProduct;
}

} // namespace modMain

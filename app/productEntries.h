// An entry for a product's id and the label beside it, which shows the product or asks for a choice.
#pragma once
#include "data/order/productTypes.h"
#include "platform/ui/TextBox.h"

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
// a one.
int ValidateProductInput(const ProductEntry &entry, const ProductCheck &check, quint8 *inPercent = nullptr);

} // namespace modMain

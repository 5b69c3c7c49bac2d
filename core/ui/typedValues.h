// What screens do with typed values.
#pragma once
#include "platform/ui/TextBox.h"

namespace modMain {

// Replaces the characters that the company's ERP system does not take by those that its options name.
void FilterTextChars(ui::TextBox &box);
QString valueTypeName(int type); // VarnekUtiCommon::ValueType in the person's words
// Tells the user which type of value belongs into a box.
void GetValueTypeText(int type);
// "1.600" is read as a fraction, but may be meant as thousands: "1600". Empty for what can't be meant so.
QString asThousands(const QString &number);

} // namespace modMain

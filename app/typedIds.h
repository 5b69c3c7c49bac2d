// Comma lists of ids that were typed.
#pragma once
#include "platform/ui/TextBox.h"

namespace modMain {

// True: there is no machine, or area, of an id; the person was told of the first one. Else the list is stored
// without blanks.
bool ValidateMachineList(ui::TextBox *ids);
bool ValidateLineList(ui::TextBox *ids);
// True: all persons are there; the list in capitals, in order and each one once. False for an empty list, and
// after telling of the first that isn't there.
bool ValidateOperatorList(const QString &ids, QString &known);

} // namespace modMain

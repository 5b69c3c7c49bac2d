// What the list of monitors shows. Passwords are not among it.
#pragma once
#include "data/machine/Moni.h"
#include "platform/ui/ListView.h"

namespace console {

// The records must live as long as the list.
std::vector<ui::ListView::Column> monitorColumns(const QList<Moni> &monitors);

} // namespace console

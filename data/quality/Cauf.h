// Definitions of the result fields of self-inspection tasks (table CAuF). They are records like those of
// products (ProF); OwnedField shows and edits them.
#pragma once
#include "data/quality/taskParts.h"

namespace Cauf {

QStringList GetFields(); // the labels of all of them, each once
bool CheckEqualFields(const QStringList &tasks);
// Their definitions without place and ids.
taskParts::ByTask partsOf(const QStringList &tasks);

} // namespace Cauf

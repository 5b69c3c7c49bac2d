// Where changes of shared data go that data classes make.
#pragma once
#include "core/common/ChangeRecord.h"

#include <functional>

namespace VarnekCom {

// The station has its own way to write; without one changes are sent as terminals do.
extern std::function<bool(const ChangeRecord &change, QString *error)> changeWriter;

} // namespace VarnekCom

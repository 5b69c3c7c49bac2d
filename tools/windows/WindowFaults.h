// What a user would see as a fault of a window's layout.
#pragma once
#include "platform/ui/Form.h"

// One line for each control that overlaps another one (declared layers aside), leaves its container or shows
// only a part of its text. The window must be loaded; hidden controls don't count.
QStringList windowFaults(const ui::Form &form);

// The boxes that show what the figures of a machine or an area are measured by: OEE, operative OEE and OCE,
// as yellow and green limits.
#pragma once
#include "config/frmConfOEEObjs.h"

namespace targetBoxes {

using Boxes = ui::ControlArray<ui::TextBox>;

void show(const Targets &targets, const Boxes &yellow, const Boxes &green);
// A press on one of them opens the window that changes them. The targets are the window's own.
void connectTo(ui::Form *window, const Targets &targets, const Boxes &yellow, const Boxes &green,
               const frmConfOEEObjs::Taker &take);

} // namespace targetBoxes

// What runs on the server: its services as cards, and a list of all programs, devices and tasks.
#pragma once
#include "console/document/DocumentPart.h"
#include "console/words.h"
#include "platform/ui/Frame.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/Shape.h"

namespace console {

class ActivityPage : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    layout::Item content();

private:
    ui::Frame *Frame6 = nullptr; // ports, devices and tasks
    ui::ListView *lstProcs = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert, scrHoriz;
    ui::Shape *shaMonitorCentralFrame = nullptr;
    ui::Shape *shaMonitorCentral = nullptr;
};

} // namespace console

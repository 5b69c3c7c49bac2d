// The signals of the machines: a list of monitors, the entries of one, and what holds for all of them.
#pragma once
#include "console/document/DocumentPart.h"
#include "console/words.h"
#include "platform/ui/Frame.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/TabStrip.h"

namespace console {

class MonitorPage : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    layout::Item content();
    void connectControls() override;
    void showPage(int number);

private:
    ui::Frame *Frame14 = nullptr;
    ui::ListView *lstTopics = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert, scrHoriz;
    ui::TabStrip *sstMonitor = nullptr;
    ui::ControlArray<ui::Frame> picMonitorPage;
};

} // namespace console

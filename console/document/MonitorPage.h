// The signals of the machines: a list of monitors, the entries of one, and what holds for all of them.
#pragma once
#include "console/words.h"
#include "platform/ui/Frame.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/TabStrip.h"

namespace console {

class frmDocument;

class MonitorPage : public QObject {
    Q_OBJECT
public:
    explicit MonitorPage(frmDocument &document) : m_document(document) {}
    layout::Item content();
    void connectControls();
    void showPage(int number);

private:
    frmDocument &m_document;
    ui::Frame *Frame14 = nullptr;
    ui::ListView *lstTopics = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert, scrHoriz;
    ui::TabStrip *sstMonitor = nullptr;
    ui::ControlArray<ui::Frame> picMonitorPage;
};

} // namespace console

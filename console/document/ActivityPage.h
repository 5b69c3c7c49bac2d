// What runs on the server: its services as cards, and a list of all programs, devices and tasks.
#pragma once
#include "console/words.h"
#include "platform/ui/Frame.h"
#include "platform/ui/Label.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/Shape.h"

namespace console {

class frmDocument;

class ActivityPage : public QObject {
    Q_OBJECT
public:
    explicit ActivityPage(frmDocument &document) : m_document(document) {}
    layout::Item content();

private:
    layout::Item serviceCard(int number, const char *name);

    frmDocument &m_document;
    ui::Frame *Frame5 = nullptr; // services
    ui::ControlArray<ui::Shape> shaService;
    ui::ControlArray<ui::Label> lblServiceName;
    ui::ControlArray<ui::Label> imgOff, imgStopped, imgStarted, imgWait; // one of them is visible
    ui::ControlArray<TarskButton> cmdSrvStart, cmdSrvInstall;
    ui::Label *lblNimbraStatus = nullptr;
    ui::Frame *Frame6 = nullptr; // ports, devices and tasks
    ui::ListView *lstProcs = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert, scrHoriz;
    ui::Shape *shaMonitorCentralFrame = nullptr;
    ui::Shape *shaMonitorCentral = nullptr;
};

} // namespace console

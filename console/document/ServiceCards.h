// The services of the company as cards, and the state of the Nimbra synchronisation.
#pragma once
#include "console/document/DocumentPart.h"
#include "console/words.h"
#include "platform/ui/Frame.h"
#include "platform/ui/Label.h"
#include "platform/ui/Shape.h"

namespace console {

class ServiceCards : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    layout::Item content();

    enum State { Off, Stopped, Waiting, Started };
    void show(int row, State state);

private:
    layout::Item serviceCard(int number, const char *name);

    ui::Frame *Frame5 = nullptr;
    ui::ControlArray<ui::Shape> shaService;
    ui::ControlArray<ui::Label> lblServiceName;
    ui::ControlArray<ui::Label> imgOff, imgStopped, imgStarted, imgWait; // one of them is visible
    ui::ControlArray<TarskButton> cmdSrvStart, cmdSrvInstall;
    ui::Label *lblNimbraStatus = nullptr;
};

} // namespace console
